#pragma once

#include <variant>

#include "values/cir_3d.h"
#include "values/curve_3d.h"
#include "values/evaluation.h"

class HXL3_geo_3d;
class HXL3_geometry;

// Where something meets a geometry, when the geometry alone doesn't say. How it is stored depends on the
// geometry:
//
//   point, line, plane, cylinder, sphere   a point
//   circle                                 a parameter and the point there
//   sweep surface                          the parameter of a ruling and a point on it
//   other curves                           a parameter
//   other surfaces                         (u, v)
//
// A point given to a curve or surface that stores none is inverted where the geometry has a closed form for
// that (an ellipse, a torus, a cone); anything else that isn't stored is ignored, and answered with zero. A
// geometry that the help point lies on must outlive it.
class HXL3_help_point {
 public:
  HXL3_help_point() = default;  // on nothing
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
  const HXL3_geometry* geometry() const;  // that the parameters belong to, if any

  void set_point(const HXL3_vec_3d& point);
  void set_parameter(double t);  // the stored point follows
  void set_uv(double u, double v);
  void place_near(const HXL3_help_point& other);  // takes over what both of them store

  // Whether the two stand for the same place of one geometry. On a sweep that is the same ruling, along which
  // a contact slides freely.
  bool equal(const HXL3_help_point& other, bool use_size_tolerance = false) const;

 private:
  enum class place { none, free, curve, circle, ruling, surface };

  static place place_on(HXL3_g_node_type kind);
  HXL3_vec_3d curve_point(double t) const;  // on the profile, for a sweep
  double normalise_parameter(double t) const;

  place place_ = place::none;
  HXL3_surface_parameters parameters_;  // a curve's parameter is u
  HXL3_vec_3d point_;
  // What the parameters belong to: a circle is evaluated without a geometry of its own.
  std::variant<const HXL3_geometry*, HXL3_cir_3d> evaluator_;
};
