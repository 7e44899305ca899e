#pragma once

#include <memory>

#include "model/geometry.h"
#include "values/cir_3d.h"
#include "values/cyl_3d.h"
#include "values/pla_3d.h"
#include "values/sph_3d.h"

// Geometry that the manager makes itself: the line in which two planes cut, the plane through three points.
//
// It can be defined by other geometries, and measured again when these have moved. Both answer how well they
// define it: 1 or the sine of an angle; 0 when they don't, and then the value stays as it was. Callers
// compare it with the angular resolution. The defining geometries must live until the last measurement.
class HXL3_internal_geometry {
 public:
  HXL3_internal_geometry(HXL3_g_node_type kind, const HXL3_geometry_data& value)
      : value_(value), kind_(kind) {}
  virtual ~HXL3_internal_geometry() = default;

  HXL3_g_node_type g_type() const { return kind_; }
  const HXL3_geometry_data& value() const { return value_; }
  void set_value_point(const HXL3_vec_3d& point) { value_.point = point; }

  void apply_transform(const HXL3_transform_3d& motion) { value_ = value_.moved(motion); }
  void add_to_radius(double growth) { value_.radius += growth; }

  double define(const HXL3_geometry* first, const HXL3_geometry* second = nullptr,
                const HXL3_geometry* third = nullptr);
  virtual double measure() { return 0.0; }

 protected:
  HXL3_internal_geometry(const HXL3_internal_geometry&) = default;
  HXL3_internal_geometry& operator=(const HXL3_internal_geometry&) = default;

  double set_value(const HXL3_ray_3d& axis, double quality = 1.0);  // answers the quality

  HXL3_geometry_data value_;
  const HXL3_geometry* first_ = nullptr;
  const HXL3_geometry* second_ = nullptr;
  const HXL3_geometry* third_ = nullptr;

 private:
  HXL3_g_node_type kind_;
};

// Where lines or planes meet; else a point or the centre of a circle that is given first, or the position of
// a single geometry.
class HXL3_internal_point : public HXL3_internal_geometry {
 public:
  explicit HXL3_internal_point(const HXL3_vec_3d& position = {})
      : HXL3_internal_geometry(HXL3_g_node_type::point, HXL3_geometry_data({position, {}})) {}

  double measure() override;
};

// Through two points, in two planes or across two lines; through a point along a direction; or an axis.
class HXL3_internal_line : public HXL3_internal_geometry {
 public:
  explicit HXL3_internal_line(const HXL3_ray_3d& line = {})
      : HXL3_internal_geometry(HXL3_g_node_type::line, HXL3_geometry_data(line)) {}

  double measure() override;
};

// Through points and lines; across two planes; or that of a circle.
class HXL3_internal_plane : public HXL3_internal_geometry {
 public:
  // What the defining geometries say.
  enum class variant : std::int32_t {
    contained = 1,
    beside = 2,  // of two parallel lines: the plane runs midway between them
    normal = 3,  // the first is contained, the second directed as the plane
  };

  explicit HXL3_internal_plane(const HXL3_pla_3d& plane = {})
      : HXL3_internal_geometry(HXL3_g_node_type::plane, HXL3_geometry_data({plane.point, plane.normal})) {}

  double define(const HXL3_geometry* first, const HXL3_geometry* second = nullptr,
                const HXL3_geometry* third = nullptr, variant how = variant::contained);
  double measure() override;

 private:
  double measure_lines(const HXL3_ray_3d& a, const HXL3_ray_3d& b);

  variant how_ = variant::contained;
};

class HXL3_internal_circle : public HXL3_internal_geometry {
 public:
  explicit HXL3_internal_circle(const HXL3_cir_3d& circle)
      : HXL3_internal_geometry(HXL3_g_node_type::circle, HXL3_geometry_data(circle.axis, circle.radius)) {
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
  explicit HXL3_internal_sphere(const HXL3_sph_3d& sphere)
      : HXL3_internal_geometry(HXL3_g_node_type::sphere,
                               HXL3_geometry_data({sphere.centre, {}}, sphere.radius)) {}
};

// Of a rigid set that isn't the application's.
class HXL3_internal_set : public HXL3_internal_geometry {
 public:
  HXL3_internal_set() : HXL3_internal_geometry(HXL3_g_node_type::set, {}) {}
};
