/*
 * Holds geometry as plain data with a kind. The base class keeps both and changes the data in
 * place, by a motion, a new point or a growth of the radius. The derived classes just choose the
 * kind and pack their shape into the data on construction. The kind has no setter, so it stays as
 * constructed.
 */
#pragma once

#include <memory>

#include "model/geometry.h"
#include "values/cir_3d.h"
#include "values/cyl_3d.h"
#include "values/pla_3d.h"
#include "values/sph_3d.h"

// Geometry that the manager makes itself: the points of a spline, the planes that lines span.
class HXL3_internal_geometry {
 public:
  HXL3_internal_geometry(HXL3_g_node_type kind, const HXL3_geometry_data& value)
      : value_(value), kind_(kind) {}
  // Lets an owner delete a derived object through a pointer to the base.
  virtual ~HXL3_internal_geometry() = default;

  HXL3_g_node_type g_type() const { return kind_; }
  const HXL3_geometry_data& value() const { return value_; }
  // Direction, reference and radius stay as they are.
  void set_value_point(const HXL3_vec_3d& point) { value_.point = point; }

  void apply_transform(const HXL3_transform_3d& motion) { value_ = value_.moved(motion); }
  // Relative to the present radius, so a negative growth shrinks it: radius 5 and growth -2 give
  // 3.
  void add_to_radius(double growth) { value_.radius += growth; }

 protected:
  HXL3_geometry_data value_;

 private:
  HXL3_g_node_type kind_;
};

class HXL3_internal_point : public HXL3_internal_geometry {
 public:
  explicit HXL3_internal_point(const HXL3_vec_3d& position = {})
      : HXL3_internal_geometry(HXL3_g_node_type::point, HXL3_geometry_data({position, {}})) {}
};

class HXL3_internal_line : public HXL3_internal_geometry {
 public:
  explicit HXL3_internal_line(const HXL3_ray_3d& line = {})
      : HXL3_internal_geometry(HXL3_g_node_type::line, HXL3_geometry_data(line)) {}
};

class HXL3_internal_plane : public HXL3_internal_geometry {
 public:
  explicit HXL3_internal_plane(const HXL3_pla_3d& plane = {})
      : HXL3_internal_geometry(HXL3_g_node_type::plane, HXL3_geometry_data({plane.point, plane.normal})) {}
};

class HXL3_internal_circle : public HXL3_internal_geometry {
 public:
  explicit HXL3_internal_circle(const HXL3_cir_3d& circle)
      : HXL3_internal_geometry(HXL3_g_node_type::circle, HXL3_geometry_data(circle.axis, circle.radius)) {
    // The data is constructed from axis and radius alone, so the circle's own e1 has to be added
    // here, or it would be lost.
    value_.reference = circle.e1;
  }
};

class HXL3_internal_cylinder : public HXL3_internal_geometry {
 public:
  explicit HXL3_internal_cylinder(const HXL3_cyl_3d& cylinder)
      : HXL3_internal_geometry(HXL3_g_node_type::cylinder,
                               HXL3_geometry_data(cylinder.axis, cylinder.radius)) {}
};

class HXL3_internal_sphere : public HXL3_internal_geometry {
 public:
  // A sphere has no direction, so that is left at its default.
  explicit HXL3_internal_sphere(const HXL3_sph_3d& sphere)
      : HXL3_internal_geometry(HXL3_g_node_type::sphere,
                               HXL3_geometry_data({sphere.centre, {}}, sphere.radius)) {}
};

// Of a rigid set that isn't the application's.
class HXL3_internal_set : public HXL3_internal_geometry {
 public:
  HXL3_internal_set() : HXL3_internal_geometry(HXL3_g_node_type::set, {}) {}
};
