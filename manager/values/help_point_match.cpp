#include "model/geometry.h"
#include "values/help_point.h"

// Searches from different starts have found the same solution when their help points agree within a length
// tolerance: the parameters differ by less than the step that covers this length, and the tangents or normals
// by less than they change over it.

namespace {

// On straight or flat geometry, directions still agree up to this angle.
double angular_tolerance() { return HXL3_angular_resolution(); }

double mean_length(const HXL3_vec_3d& a, const HXL3_vec_3d& b) { return (length(a) + length(b)) / 2.0; }

bool are_parameters_close(const HXL3_parameter_range& range, double t1, double t2, const HXL3_vec_3d& first1,
                          const HXL3_vec_3d& first2, double tolerance) {
  const double speed = mean_length(first1, first2);
  return speed == 0.0 || std::abs(range.difference(t1, t2)) < tolerance / speed;
}

// Whether the tangents differ by less than the curve bends over the tolerance.
bool are_tangents_parallel(const HXL3_curve_evaluation& a, const HXL3_curve_evaluation& b, double tolerance) {
  const double bend = tolerance * mean_length(a.second, b.second) / mean_length(a.first, b.first);
  return length(cross(unit(a.first), unit(b.first))) < std::max(bend, angular_tolerance());
}

// The same for normals, after a step of the tolerance in u and v. At a pole there is no normal.
bool are_normals_parallel(const HXL3_surface_evaluation& a, const HXL3_surface_evaluation& b,
                          double tolerance) {
  const HXL3_vec_3d normal_a = cross(a.u, a.v), normal_b = cross(b.u, b.v);
  if (is_zero(normal_a) || is_zero(normal_b)) return true;
  const HXL3_vec_3d u = (a.u + b.u) / 2.0;
  const HXL3_vec_3d v = (a.v + b.v) / 2.0;
  const HXL3_vec_3d uv = (a.uv + b.uv) / 2.0;
  const double step_u = tolerance / mean_length(a.u, b.u);
  const double step_v = tolerance / mean_length(a.v, b.v);
  const HXL3_vec_3d next_u = u + step_u * (a.uu + b.uu) / 2.0 + step_v * uv;
  const HXL3_vec_3d next_v = v + step_u * uv + step_v * (a.vv + b.vv) / 2.0;
  const double bend = length(cross(unit(cross(u, v)), unit(cross(next_u, next_v))));
  return length(cross(unit(normal_a), unit(normal_b))) < std::max(bend, angular_tolerance());
}

// A vanishing derivative has no direction.
bool have_same_sense(const HXL3_vec_3d& first1, const HXL3_vec_3d& first2) {
  return is_zero(first1) || is_zero(first2) || dot(first1, first2) > 0.0;
}

bool same_curve_parameter(const HXL3_geometry& curve, double t1, double t2, double tolerance) {
  const HXL3_curve_evaluation a = curve.evaluate(t1);
  const HXL3_curve_evaluation b = curve.evaluate(t2);
  return are_parameters_close(curve.parameter_limits(), t1, t2, a.first, b.first, tolerance) &&
         have_same_sense(a.first, b.first) &&
         (is_zero(a.first) || is_zero(b.first) || are_tangents_parallel(a, b, tolerance));
}

bool same_surface_parameters(const HXL3_geometry& surface, const HXL3_surface_parameters& at,
                             const HXL3_surface_parameters& other, double tolerance) {
  const HXL3_surface_evaluation a = surface.evaluate_surface(at.u, at.v);
  const HXL3_surface_evaluation b = surface.evaluate_surface(other.u, other.v);
  HXL3_parameter_range range_u, range_v;
  surface.parametric_surface_limits(range_u, range_v);
  const bool same_u =
      are_parameters_close(range_u, at.u, other.u, a.u, b.u, tolerance) && have_same_sense(a.u, b.u);
  const bool same_v =
      are_parameters_close(range_v, at.v, other.v, a.v, b.v, tolerance) && have_same_sense(a.v, b.v);
  if (!are_normals_parallel(a, b, tolerance)) return false;
  return same_u && same_v && distance(a.point, b.point) < tolerance;
}

}  // namespace

bool HXL3_help_point::equal(const HXL3_help_point& other, bool use_size_tolerance) const {
  const HXL3_globals& settings = HXL3_current_globals();
  const double tolerance =
      use_size_tolerance ? settings.numeric_length_tolerance : settings.linear_resolution;
  const double sine = use_size_tolerance ? HXL3_singular : settings.angular_resolution;

  const HXL3_vec_3d offset = other.point() - point();
  const bool same_point = length(offset) < tolerance;
  if (place_ == place::free || place_ == place::circle) return other.has_vector() && same_point;

  const HXL3_geometry* on = geometry();
  if (!on || !other.geometry() || on->app_pointer() != other.geometry()->app_pointer()) return false;
  switch (place_) {
    case place::curve:
      return other.has_parameter() && same_point &&
             same_curve_parameter(*on, parameter(), other.parameter(), tolerance);
    case place::ruling: {
      const bool along_ruling =
          length(cross(offset, on->direction())) < std::max(tolerance, sine * length(offset));
      return along_ruling && same_curve_parameter(*on, parameter(), other.parameter(), tolerance);
    }
    case place::surface: return other.has_uv() && same_surface_parameters(*on, uv(), other.uv(), tolerance);
    default: return false;
  }
}
