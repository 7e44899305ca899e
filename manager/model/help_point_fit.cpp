/*
 * Finds the parameters that belong to a point in space without iterating, by taking an evaluated
 * curve for an ellipse and an evaluated surface for a torus. recompute() picks the fit, or else
 * sets the point itself. The torus fit samples the surface to get two circles, first the spine and
 * then the tube, and reads an angle on each.
 */
#include <cmath>
#include <numbers>

#include "model/geometry.h"
#include "values/help_point.h"

namespace {

double quarter(const HXL3_parameter_range& range) { return 0.75 * range.low + 0.25 * range.high; }
double middle(const HXL3_parameter_range& range) { return (range.low + range.high) / 2.0; }

// The circle through points at the start, at a quarter and in the middle of its parameter range. Its radius
// is zero if they don't lie on one.
HXL3_cir_3d circle_through(const HXL3_vec_3d& start, const HXL3_vec_3d& at_quarter,
                           const HXL3_vec_3d& half_way) {
  // Half the range is half a turn, so start and half_way are opposite each other. (1, 0, 0), (0,
  // 1, 0) and (-1, 0, 0) give the origin and radius 1. If the three are in a line, e1 and e2 are
  // parallel and the radius is zero.
  const HXL3_vec_3d centre = (start + half_way) / 2.0;
  const HXL3_dir_3d e1 = unit(start - centre);
  const HXL3_dir_3d e2 = unit(at_quarter - centre);
  HXL3_dir_3d axis;
  const bool is_circle = unit_normal(e1, e2, axis) > HXL3_angular_resolution();
  return {{centre, axis}, is_circle ? distance(start, centre) : 0.0, e1, e2};
}

// A quarter turn on a range from 2 to 10 gives 4.
double parameter_on(const HXL3_cir_3d& circle, const HXL3_vec_3d& point, const HXL3_parameter_range& range) {
  return range.low + circle.angle_of(point) / (2.0 * std::numbers::pi) * range.length();
}

// Reads the parameters of a point off a torus. `surface` answers its point for a parameter along the spine
// and one around the tube; false when the surface runs otherwise, or the point isn't on it.
template <typename Surface>
bool read_off_torus(const Surface& surface, const HXL3_parameter_range& along,
                    const HXL3_parameter_range& around, const HXL3_vec_3d& point, double& t_along,
                    double& t_around) {
  const double resolution = HXL3_linear_resolution();
  const auto tube_centre = [&](double t) {
    return (surface(t, around.low) + surface(t, middle(around))) / 2.0;
  };
  const HXL3_cir_3d spine =
      circle_through(tube_centre(along.low), tube_centre(quarter(along)), tube_centre(middle(along)));
  const double tube_radius =
      distance(surface(along.low, around.low), surface(along.low, middle(around))) / 2.0;
  // With along and around mixed up, the supposed tube centres fall on the axis of the torus, in a
  // line, so the spine has radius zero. The results are then left untouched.
  if (spine.radius <= resolution || std::abs(spine.distance_to_point(point) - tube_radius) >= resolution)
    return false;

  t_along = parameter_on(spine, point, along);
  const HXL3_cir_3d tube = circle_through(surface(t_along, around.low), surface(t_along, quarter(around)),
                                          surface(t_along, middle(around)));
  t_around = parameter_on(tube, point, around);
  return true;
}

}  // namespace

void HXL3_help_point::recompute(const HXL3_vec_3d& point) {
  const bool is_evaluated = geometry() && geometry()->declared_kind() == geometry()->solving_kind();
  if (is_evaluated && place_ == place::curve)
    fit_ellipse(point);
  else if (is_evaluated && place_ == place::surface)
    fit_torus(point);
  else
    set_point(point);
}

void HXL3_help_point::fit_ellipse(const HXL3_vec_3d& point) {
  const HXL3_vec_3d start = curve_point(0.0);
  const HXL3_vec_3d centre = (start + curve_point(std::numbers::pi)) / 2.0;
  const HXL3_vec_3d a = start - centre;
  const HXL3_vec_3d b = curve_point(std::numbers::pi / 2.0) - centre;
  const HXL3_vec_3d normal = cross(a, b);
  const HXL3_vec_3d offset = point - centre;
  // With offset = a cos u + b sin u, the two products are sin u and cos u times the same positive
  // factor, so a and b needn't be perpendicular.
  parameters_.u = std::atan2(dot(normal, cross(a, offset)), dot(normal, cross(offset, b)));
}

void HXL3_help_point::fit_torus(const HXL3_vec_3d& point) {
  HXL3_parameter_range u, v;
  geometry()->parametric_surface_limits(u, v);
  if (!u.periodic || !v.periodic) return;
  const auto at = [this](double s, double t) { return geometry()->evaluate_surface(s, t).point; };
  const auto transposed = [&at](double t, double s) { return at(s, t); };
  // The second try swaps the results along with the ranges, so u and v still end up in their own
  // places.
  if (!read_off_torus(at, u, v, point, parameters_.u, parameters_.v))
    read_off_torus(transposed, v, u, point, parameters_.v, parameters_.u);
}
