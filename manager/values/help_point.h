#pragma once

#include <variant>

#include "values/cir_3d.h"
#include "values/curve_3d.h"
#include "values/evaluation.h"

class HXL3_geo_3d;
class HXL3_geometry;

// The point of a geometry at which a dimension ends. How it is stored depends on the geometry:
//
//   point, line, plane, cylinder, sphere   a point
//   circle                                 a parameter and the point there
//   sweep surface                          the parameter of a ruling and a point on it
//   other curves                           a parameter
//   other surfaces                         (u, v)
//
// For an ellipse, a torus or a cone, set_point finds the parameters in closed form. Other data that isn't
// stored is ignored, and read as zero. The geometry must outlive its help points.
class HXL3_help_point {
 public:
  HXL3_help_point() = default;  // on no geometry
  // With `centre` it lies on the axis of a circle or cylinder, or at the centre of a sphere.
  explicit HXL3_help_point(const HXL3_geometry& geometry, bool centre = false);
  explicit HXL3_help_point(const HXL3_geo_3d& value, bool centre = false);

  bool is_placed() const { return place_ != place::none; }
  bool has_vector() const {
    return place_ == place::free || place_ == place::circle || place_ == place::ruling;
  }
  bool has_parameter() const {
    return place_ == place::curve || place_ == place::circle || place_ == place::ruling;
  }
  bool has_uv() const { return place_ == place::surface; }

  HXL3_vec_3d point() const;
  double parameter() const { return has_parameter() ? parameters_.u : 0.0; }
  HXL3_surface_parameters uv() const { return has_uv() ? parameters_ : HXL3_surface_parameters{}; }
  const HXL3_geometry* geometry() const;  // of the parameters, if any

  void set_point(const HXL3_vec_3d& point);
  void set_parameter(double t);  // and updates a stored point
  void set_uv(double u, double v);
  void place_near(const HXL3_help_point& other);  // copies the data that both store

  // Whether both are the same point of one geometry. On a sweep surface, points of one ruling are equal.
  bool equal(const HXL3_help_point& other, bool use_size_tolerance = false) const;

 private:
  enum class place { none, free, curve, circle, ruling, surface };

  static place place_on(HXL3_g_node_type kind);
  HXL3_vec_3d curve_point(double t) const;  // on the profile, for a sweep
  double normalise_parameter(double t) const;

  place place_ = place::none;
  HXL3_surface_parameters parameters_;  // a curve's parameter is u
  HXL3_vec_3d point_;
  // Evaluates the parameters. A circle is evaluated by value, since it may have no geometry.
  std::variant<const HXL3_geometry*, HXL3_cir_3d> evaluator_;
};
