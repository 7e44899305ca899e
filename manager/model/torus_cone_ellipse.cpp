/*
 * Evaluates tori, cones and ellipses in closed form from their source data, and finds the
 * parameters of a given point. Evaluation and inversion use the same frame, made of the reference
 * direction and its cross product with the axis, so they agree on where an angle starts and which
 * way it grows. A change to one side has to be made on the other too. Angles found for a point are
 * wrapped into one full turn.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "model/evaluated_geometry.h"

namespace {

constexpr HXL3_parameter_range full_turn{0.0, 2.0 * std::numbers::pi, true};

double wrapped(double angle) { return HXL3_clamp_or_wrap_parameter(full_turn, angle); }

// The third direction of a right-handed frame with the axis and the reference direction.
HXL3_vec_3d second_reference(const HXL3_geometry_data& data) { return cross(data.direction, data.reference); }

// A point of the unit circle about the axis: its direction from the centre, and the tangent.
struct circle_point {
  HXL3_vec_3d outward;
  HXL3_vec_3d tangent;
};

circle_point circle_point_at(const HXL3_geometry_data& data, double angle) {
  const HXL3_vec_3d e1 = data.reference, e2 = second_reference(data);
  // The tangent is the derivative of the outward direction by the angle; the surface derivatives
  // below rely on this. Angle 0 gives e1 and e2, a quarter turn gives e2 and -e1.
  return {std::cos(angle) * e1 + std::sin(angle) * e2, std::cos(angle) * e2 - std::sin(angle) * e1};
}

double angle_of(const HXL3_geometry_data& data, const HXL3_vec_3d& from_centre) {
  // Both reference vectors are perpendicular to the axis, so the part of the vector along the axis
  // drops out. A point on the axis gives atan2(0, 0), which is 0.
  return std::atan2(dot(from_centre, second_reference(data)), dot(from_centre, data.reference));
}

}  // namespace

// --- Torus ---

void HXL3_torus::parametric_surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const {
  u = v = full_turn;
}

HXL3_surface_evaluation HXL3_torus::source_surface(double u, double v, HXL3_discontinuity_side,
                                                   HXL3_discontinuity_side) const {
  const HXL3_geometry_data& data = source_data();
  const auto [outward, tangent] = circle_point_at(data, u);
  // The vector from the centre of the tube to the point, and the tangent about the tube.
  const HXL3_vec_3d across = data.minor_radius * (std::cos(v) * outward + std::sin(v) * data.direction);
  const HXL3_vec_3d around = data.minor_radius * (std::cos(v) * data.direction - std::sin(v) * outward);
  // The distance of the point from the axis, which scales the derivatives by u. With radii 5 and 2
  // it is 7 at v = 0 and 3 at half a turn.
  const double reach = data.radius + data.minor_radius * std::cos(v);
  return {.point = data.point + data.radius * outward + across,
          .u = reach * tangent,
          .v = around,
          .uu = -reach * outward,
          .uv = -data.minor_radius * std::sin(v) * tangent,
          .vv = -across};
}

HXL3_surface_parameters HXL3_torus::source_parameters(const HXL3_vec_3d& point) const {
  const HXL3_geometry_data& data = source_data();
  const HXL3_vec_3d from_centre = point - data.point;
  const double u = angle_of(data, from_centre);
  // Signed: negative if the point is nearer to the axis than the centre of the tube. With radius
  // 5, a point in the centre plane at 3 from the axis gives -2, so v is half a turn.
  const double from_tube = dot(from_centre, circle_point_at(data, u).outward) - data.radius;
  return {wrapped(u), wrapped(std::atan2(dot(from_centre, data.direction), from_tube))};
}

// --- Cone ---

void HXL3_cone::parametric_surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const {
  const HXL3_geometry_data& data = source_data();
  const HXL3_globals& settings = HXL3_current_globals();
  // The cone ends at the model size. On the other side it starts near its apex, or at the model size if the
  // apex is further away.
  const double reach = settings.model_size, slope = data.sin_alpha / data.cos_alpha;
  // The radius at u is data.radius + u * slope, so at the second bound it equals the linear
  // resolution. With radius 10 and slope 0.5 this lies just above -20, and a model size of 15
  // limits it to -15.
  u = {std::max(-reach, (settings.linear_resolution - data.radius) / slope), reach, false};
  v = full_turn;
}

HXL3_surface_evaluation HXL3_cone::source_surface(double u, double v, HXL3_discontinuity_side,
                                                  HXL3_discontinuity_side) const {
  const HXL3_geometry_data& data = source_data();
  // v runs clockwise about the axis, so the circle is taken at -v and its tangent changes sign by
  // the chain rule. source_parameters negates the angle to match.
  const auto [outward, counterclockwise] = circle_point_at(data, -v);
  const HXL3_vec_3d tangent = -counterclockwise;
  const double slope = data.sin_alpha / data.cos_alpha;
  // beyond the apex, the cone is reduced to its axis
  const double radius = std::max(0.0, data.radius + u * slope);
  // u is measured along the axis and not along the slanted side, so the derivative by u is longer
  // than 1: a slope of 0.75 gives 1.25.
  return {.point = data.point + u * data.direction + radius * outward,
          .u = data.direction + slope * outward,
          .v = radius * tangent,
          .uu = {},
          .uv = slope * tangent,
          .vv = -radius * outward};
}

HXL3_surface_parameters HXL3_cone::source_parameters(const HXL3_vec_3d& point) const {
  const HXL3_geometry_data& data = source_data();
  const HXL3_vec_3d from_base = point - data.point;
  // A point off the cone gets the u of its own height on the axis, not that of the nearest point
  // on the surface.
  return {dot(from_base, data.direction), wrapped(-angle_of(data, from_base))};
}

// --- Ellipse ---

HXL3_parameter_range HXL3_ellipse::parameter_limits() const { return full_turn; }

HXL3_curve_evaluation HXL3_ellipse::source_curve(double t, HXL3_discontinuity_side) const {
  const HXL3_geometry_data& data = source_data();
  const HXL3_vec_3d major = data.radius * data.reference, minor = data.minor_radius * second_reference(data);
  const HXL3_vec_3d from_centre = std::cos(t) * major + std::sin(t) * minor;
  return {data.point + from_centre, std::cos(t) * minor - std::sin(t) * major, -from_centre};
}

HXL3_surface_parameters HXL3_ellipse::source_parameters(const HXL3_vec_3d& point) const {
  const HXL3_geometry_data& data = source_data();
  const HXL3_vec_3d from_centre = point - data.point;
  const double along = dot(from_centre, data.reference), across = dot(from_centre, second_reference(data));
  // t isn't the polar angle, so each component is multiplied by the other radius to undo the
  // stretching. With radii 4 and 2, t = 45 degrees lies at about (2.83, 1.41): both products are
  // 5.66, which gives 45 degrees again, while the polar angle is about 27. A curve has no second
  // parameter, hence the 0.
  return {wrapped(std::atan2(data.radius * across, data.minor_radius * along)), 0.0};
}
