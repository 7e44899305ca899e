/*
 * Decides whether dimensions, equations and rigid sets are satisfied by measuring the current
 * coordinates, and words an objection where they aren't. A dimension passes through `holds`, which
 * picks the test by type. For a distance, and for tangency between simple shapes, both ends become
 * shapes whose possible values are collected and compared with what was asked. Equations draw on
 * the same measurements through `value_of`, while sets compare the present distances and angles of
 * their members with those in the stored coordinates of the set.
 */
#include "application/check.h"

#include <algorithm>
#include <numbers>
#include <optional>
#include <span>
#include <sstream>

#include "application/measure.h"
#include "interface/enumeration_names.h"

namespace in_memory {

namespace {

// An absolute bound, whatever the size of the model: 5.000001 instead of 5 is off by 1e-6, ten
// times too much.
constexpr double length_tolerance = 1e-7;
// Bounds sines and cosines between unit directions as well as differences in radians.
constexpr double angle_tolerance = 1e-9;

bool is_near(double a, double b) { return std::abs(a - b) < length_tolerance; }

// Tells whether `along` may be compared. A type that falls to the default passes the alignment
// test unseen, and its direction is left out of the rigidity test.
bool has_direction(const geometry& g) {
  switch (g.type) {
    case HXL3_LINE:
    case HXL3_CIRCLE:
    case HXL3_PLANE:
    case HXL3_CYLINDER:
    case HXL3_SWEEP_SURFACE:
    case HXL3_TORUS:
    case HXL3_CONE:
    case HXL3_ELLIPSE: return true;
    default: return false;
  }
}

bool is_curve(const geometry& g) {
  return g.type == HXL3_LINE || g.type == HXL3_CIRCLE || g.type == HXL3_ELLIPSE ||
         g.type == HXL3_PARAMETRIC_CURVE || g.type == HXL3_SPLINE_CURVE;
}

// The length of the cross product is the sine of the angle, so opposite directions count as
// parallel too. Both directions need unit length.
bool are_parallel(const geometry& a, const geometry& b) {
  return length(cross(a.along, b.along)) < angle_tolerance;
}
bool are_perpendicular(const geometry& a, const geometry& b) {
  return std::abs(dot(a.along, b.along)) < angle_tolerance;
}

// A plane only has a distance from parallel planes, and from lines and cylinders that run along it.
bool stand_apart(const geometry& a, const geometry& b) {
  if (a.type != HXL3_PLANE && b.type != HXL3_PLANE) return true;
  const geometry& other = a.type == HXL3_PLANE ? b : a;
  if (other.type == HXL3_PLANE) return are_parallel(a, b);
  // The plane's `along` is its normal, so a line runs along the plane if the two directions are
  // perpendicular.
  return (other.type != HXL3_LINE && other.type != HXL3_CYLINDER) || are_perpendicular(a, b);
}

// A distance makes planes parallel, but no other geometry.
bool is_aligned(const dimension& d) {
  const bool are_planes = d.first.on->type == HXL3_PLANE && d.second.on->type == HXL3_PLANE;
  if (d.alignment == HXL3_ALIGNMENT_NOT_SPECIFIED || !has_direction(*d.first.on) ||
      !has_direction(*d.second.on) || (d.type == HXL3_DISTANCE && !are_planes)) {
    return true;
  }
  // Perpendicular directions are neither aligned nor opposed, so they satisfy either setting.
  // Otherwise the sign of the product decides: opposite normals give -1 and fail if alignment is
  // asked.
  return are_perpendicular(*d.first.on, *d.second.on) ||
         (dot(d.first.on->along, d.second.on->along) > 0) == (d.alignment == HXL3_ALIGNMENT_ALIGN);
}

// Distances from a torus, cone or ellipse are always measured at the boundary.
bool ends_at_centre(const dimension_end& end) {
  const bool has_centre =
      end.on->type == HXL3_CIRCLE || end.on->type == HXL3_CYLINDER || end.on->type == HXL3_SPHERE;
  return has_centre && end.meets == HXL3_DIM_TO_CENTRE;
}

// The positive side is the one that a plane's normal points to, or the outside of round geometry. The point
// where the dimension meets the other end counts: at the distance `away`, towards the other centre.
bool is_on_side(const dimension_end& of, const geometry& other, double away) {
  if (of.half_space == HXL3_HALF_SPACE_NOT_SPECIFIED || ends_at_centre(of)) return true;
  double outward = 0;
  if (of.on->type == HXL3_PLANE) {
    // The position of the other geometry only selects the sign, and `away` gives the amount. A
    // plane at x = 4 and a ball of radius 2 around x = 5 give 3 and -1 for `away`. The negative
    // side keeps -1, so the distance is 1.
    outward = dot(other.at - of.on->at, of.on->along) < 0 ? -away : away;
  } else if (of.on->type == HXL3_CYLINDER || of.on->type == HXL3_SPHERE) {
    // Here `away` counts from the centre, so that a point 5 away from the centre of a ball of
    // radius 2 is 3 outside.
    outward = std::abs(away) - of.on->radius;
  }
  // For other types `outward` is still 0, which passes on both sides.
  return of.half_space == HXL3_HALF_SPACE_POSITIVE ? outward > -length_tolerance : outward < length_tolerance;
}

// If a circle is parallel to a plane, the distance of its centre counts, since its axis intersects the plane.
shape end_shape(const dimension_end& end, const geometry& other) {
  const bool to_centre = ends_at_centre(end);
  if (to_centre && end.on->type == HXL3_CIRCLE && other.type == HXL3_PLANE && are_parallel(*end.on, other))
    return {.core = {element::a_point, end.on->at, {}}};
  return shape_of(*end.on, to_centre);
}

// Without a specified help point and side, the distance is measured between the closest points.
bool ends_where_nearest(const dimension& d) {
  const auto is_free = [](const dimension_end& end) {
    return ends_at_centre(end) || (end.half_space == HXL3_HALF_SPACE_NOT_SPECIFIED &&
                                   end.meets != HXL3_DIM_TO_HELP_POINT && !end.is_given);
  };
  return d.type == HXL3_DISTANCE && is_free(d.first) && is_free(d.second);
}

// The distance if all of the other geometry lies on the specified side. Only for curves and curved surfaces.
std::optional<double> gap_on_asked_side(const dimension& d) {
  if (d.type != HXL3_DISTANCE) return std::nullopt;
  const auto is_simple = [](const geometry& g) {
    return g.type == HXL3_PLANE || g.type == HXL3_CYLINDER || g.type == HXL3_SPHERE;
  };
  for (const auto& [of, other] : {std::pair{&d.first, &d.second}, {&d.second, &d.first}}) {
    const bool is_asked = of->half_space != HXL3_HALF_SPACE_NOT_SPECIFIED && !ends_at_centre(*of);
    // Points and lines opposite a plane, cylinder or sphere are left to the enumeration of radii
    // in `possible_values`.
    const bool is_thin = other->on->type == HXL3_POINT || other->on->type == HXL3_LINE;
    const bool is_bent = !is_simple(*of->on) || (!is_simple(*other->on) && !is_thin);
    // The other end must be free to move to its closest point, or the least distance on one side
    // would not be the one asked for.
    if (!is_asked || !is_bent || ends_at_centre(*other) ||
        other->half_space != HXL3_HALF_SPACE_NOT_SPECIFIED || other->is_given)
      continue;
    return gap_on_side(shape_of(*of->on), of->half_space == HXL3_HALF_SPACE_POSITIVE ? 1 : -1,
                       shape_of(*other->on));
  }
  return std::nullopt;
}

// The distances that satisfy a dimension, since radii count on either side of the centres.
std::vector<double> possible_values(const dimension& d) {
  const geometry& a = *d.first.on;
  const geometry& b = *d.second.on;
  const shape shape_a = end_shape(d.first, b), shape_b = end_shape(d.second, a);
  if (ends_where_nearest(d)) return {gap(shape_a, shape_b)};
  if (const std::optional<double> on_side = gap_on_asked_side(d)) return {*on_side};
  // If an axis intersects a surface, their distance isn't the radius of the cylinder around it.
  const bool may_cross = d.type != HXL3_TANGENT && shape_a.radius + shape_b.radius == 0;
  std::vector<double> values;
  for (const approach& each : approaches(shape_a, shape_b)) {
    if (each.is_abrupt && !may_cross) continue;
    // Spheres of radius 2 and 1 with centres 3 apart give 6, 4, 2 and 0, and with centres 1 apart
    // 4, 2, 0 and 2, so that contact from outside and from inside both yield zero. A zero radius
    // just repeats values. Each side is tested with the radius of the other end, since that is
    // where the dimension arrives.
    for (double r : {shape_a.radius, -shape_a.radius})
      for (double s : {shape_b.radius, -shape_b.radius})
        if (is_on_side(d.first, b, each.distance + s) && is_on_side(d.second, a, each.distance + r))
          values.push_back(std::abs(each.distance + r + s));
  }
  return values;
}

// An end of the angle can't be its axis.
const geometry* hinge_of(const dimension& d) {
  return d.hinge == d.first.on || d.hinge == d.second.on ? nullptr : d.hinge;
}

double angle_of(const dimension& d) {
  const geometry* hinge = hinge_of(d);
  const vec& a = d.first.on->along;
  const vec& b = d.second.on->along;
  const vec normal = cross(a, b);
  // The hinge gives a sense of rotation only if it is perpendicular to both directions. Otherwise
  // the angle is measured without one, from 0 to pi.
  const auto leans_to_hinge = [hinge](const vec& along) { return std::abs(dot(along, hinge->along)) > 1e-6; };
  if (hinge == nullptr || leans_to_hinge(a) || leans_to_hinge(b))
    return std::atan2(length(normal), dot(a, b));
  // The normal is parallel to the hinge here, so the product is the signed sine. From z to x about
  // y, the normal is y and the angle is +pi/2; about -y it would be -pi/2.
  return std::atan2(dot(normal, hinge->along), dot(a, b));
}

// The measured value, in the interpretation that is closest to the target value.
double measured(const dimension& d) {
  if (d.type == HXL3_ANGLE) return angle_of(d);
  if (d.type == HXL3_RADIUS) return d.first.on->radius;
  // A driven dimension is compared with its variable, not with its own value. The sign is dropped
  // because the candidates are absolute values.
  const double asked = std::abs(d.driven_by != nullptr ? d.driven_by->value : d.value);
  const auto error = [asked](double value) { return std::abs(value - asked); };
  const std::vector<double> values = possible_values(d);
  // Without any candidate the result is NaN, which fails a comparison with a tolerance, so the
  // constraint counts as violated instead of satisfied by accident.
  return values.empty() ? std::nan("") : std::ranges::min(values, {}, error);
}

// A variable that stands for a dimension is measured anew, so that equations are checked against
// the geometry and not against a stored number.
double value_of(const variable& v) { return v.of != nullptr ? measured(*v.of) : v.value; }

bool lies_on(const geometry& inner, const geometry& outer) {
  const shape boundary = shape_of(outer);
  return std::ranges::all_of(samples(shape_of(inner)), [&](const vec& point) {
    return distance_to(boundary, point) < length_tolerance;
  });
}

// Whether the geometry with fewer dimensions lies on the other.
bool coincide(const geometry& a, const geometry& b) {
  if (a.type == HXL3_TORUS && b.type == HXL3_TORUS)  // the samples of one torus needn't lie on the other
    return is_near(length(a.at - b.at), 0) && are_parallel(a, b) && is_near(a.radius, b.radius) &&
           is_near(a.minor_radius, b.minor_radius);
  const auto extent = [](const geometry& g) { return g.type == HXL3_POINT ? 0 : is_curve(g) ? 1 : 2; };
  // For equal extents just the samples of `a` are tested, so a caller that needs both directions
  // has to call twice, as the symmetry test does.
  return extent(a) <= extent(b) ? lies_on(a, b) : lies_on(b, a);
}

bool are_concentric(const geometry& a, const geometry& b) {
  const bool have_axes = has_direction(a) && has_direction(b);
  if (have_axes && (a.type == HXL3_PLANE || b.type == HXL3_PLANE)) return coincide(a, b);
  // Seen from the centre, axes are lines and balls are points. Such a pair has a single distance,
  // so the first approach is enough.
  return (!have_axes || are_parallel(a, b)) &&
         is_near(approaches(shape_of(a, true), shape_of(b, true))[0].distance, 0);
}

geometry mirrored(const geometry& original, const geometry& plane) {
  // Reflects a direction. A position must first be made relative to the plane: with the plane at z
  // = 3, a centre at z = 0 has the offset -3, which becomes +3 and leads to z = 6.
  const auto reflect = [&](const vec& v) { return v - (2 * dot(v, plane.along)) * plane.along; };
  geometry image = original;
  image.at = plane.at + reflect(original.at - plane.at);
  image.along = reflect(original.along);
  image.major = reflect(original.major);
  return image;
}

// Three points of the frame represent the position of a curve or surface.
std::vector<geometry> landmarks(const geometry& of) {
  // Geometry without a frame of its own is compared directly, including its direction.
  if (!of.curve && !of.surface && !of.as_spline) return {of};
  std::vector<geometry> points;
  for (const vec& p : {vec{0, 0, 0}, vec{1, 0, 0}, vec{0, 1, 0}})
    points.push_back({.at = of.placement(p), .at_in_set = of.placement_in_set(p)});
  return points;
}

// Whether distance and angle are the same as when the set was created.
bool is_rigid(const geometry& a, const geometry& b) {
  // Takes a copy, so that the stored coordinates can replace the present ones without touching the
  // model.
  const auto before = [](geometry g) {
    g.at = g.at_in_set;
    g.along = g.along_in_set;
    return g;
  };
  const auto distance = [](const geometry& x, const geometry& y) {
    return approaches(shape_of(x, true), shape_of(y, true))[0].distance;
  };
  const auto cosine = [](const geometry& x, const geometry& y) { return dot(x.along, y.along); };
  for (const geometry& x : landmarks(a))
    for (const geometry& y : landmarks(b)) {
      const geometry old_x = before(x), old_y = before(y);
      if (!is_near(distance(x, y), distance(old_x, old_y))) return false;
      const bool have_directions = has_direction(x) && has_direction(y);
      if (have_directions && std::abs(cosine(x, y) - cosine(old_x, old_y)) >= angle_tolerance) return false;
    }
  return true;
}

bool holds(const dimension& d) {
  // If a variable drives the dimension, no fixed value is demanded here. Alignment and the
  // relative position of planes are still tested.
  const auto asked = [&](double value) {
    return d.driven_by != nullptr || is_near(value, std::abs(d.value));
  };
  switch (d.type) {
    case HXL3_RADIUS: return asked(d.first.on->radius);
    case HXL3_EQUAL_PARAMETER: {
      const dimension_end& a = d.parameters[0]->of->end(d.parameters[0]->on);
      const dimension_end& b = d.parameters[1]->of->end(d.parameters[1]->on);
      return is_near(a.u, b.u) && (!d.parameters[0]->on->surface || is_near(a.v, b.v));
    }
    case HXL3_DEPENDENCE: return true;
    default: break;
  }

  // From here on both ends are dereferenced, so a type that may lack one has to return from the
  // switch above.
  const geometry& a = *d.first.on;
  const geometry& b = *d.second.on;
  switch (d.type) {
    case HXL3_DISTANCE: return stand_apart(a, b) && is_aligned(d) && asked(measured(d));
    // The remainder treats angles a full turn apart as equal: 3 pi / 2 about an axis matches a
    // measured -pi / 2. Without an axis the target is folded into 0 to pi, so -pi / 2 is satisfied
    // by pi / 2.
    case HXL3_ANGLE:
      // Without an axis, the angle between two directions isn't directed.
      return d.driven_by != nullptr ||
             std::abs(std::remainder(
                 (hinge_of(d) != nullptr ? d.value
                                         : std::abs(std::remainder(d.value, 2 * std::numbers::pi))) -
                     angle_of(d),
                 2 * std::numbers::pi)) < angle_tolerance;
    case HXL3_CONCENTRIC: return are_concentric(a, b) && is_aligned(d);
    case HXL3_PARALLEL: return are_parallel(a, b) && is_aligned(d);
    case HXL3_PERPENDICULAR: return are_perpendicular(a, b);
    case HXL3_COINCIDENT: return coincide(a, b) && is_aligned(d);
    case HXL3_TANGENT:
      // Zero distance alone can't tell contact from intersection if a surface is involved, so a
      // common normal is sought. Pairs of curves, and pairs without a family of members, continue
      // below.
      if ((!is_curve(a) || !is_curve(b)) && (shape_of(a).member || shape_of(b).member))
        return touch(shape_of(a), shape_of(b));
      // Coinciding circles have distance zero all along, where rounding could pass for an
      // intersection.
      if (a.type == HXL3_CIRCLE && b.type == HXL3_CIRCLE && coincide(a, b)) return true;
      return stand_apart(a, b) &&
             std::ranges::any_of(possible_values(d), [](double gap) { return is_near(gap, 0); });
    case HXL3_EQUAL_RADIUS: return is_near(a.radius, b.radius);
    case HXL3_SYMMETRIC: {
      const geometry image = mirrored(a, *d.mirror);
      return coincide(image, b) && coincide(b, image);
    }
    default: return true;
  }
}

std::ostream& operator<<(std::ostream& out, const vec& v) {
  return out << '(' << v.x << ", " << v.y << ", " << v.z << ')';
}

std::ostream& operator<<(std::ostream& out, const geometry& g) {
  out << HXL3_name_of(g.type) << " at " << g.at;
  if (has_direction(g)) out << " along " << g.along;
  if (g.radius != 0) out << " of radius " << g.radius;
  return out;
}

}  // namespace

std::string objections_to(const dimension& asked) {
  // Refusal takes precedence: the dimension is reported even if the coordinates happen to satisfy
  // it.
  const bool is_refused = asked.is_added && asked.node == nullptr && asked.r_node == nullptr;
  if (asked.is_erased || (!is_refused && holds(asked))) return {};
  std::ostringstream out;
  // With the default six digits, 5.000001 would be printed as 5 and the message would seem to
  // contradict itself.
  out.precision(12);
  out << HXL3_name_of(asked.type) << (is_refused ? " was refused" : " doesn't hold");
  if (asked.first.on != nullptr) out << ": " << *asked.first.on;
  if (asked.second.on != nullptr) out << ", " << *asked.second.on;
  if (asked.type == HXL3_DISTANCE || asked.type == HXL3_ANGLE || asked.type == HXL3_RADIUS) {
    out << "; " << measured(asked) << " instead of " << asked.value;
  }
  out << '\n';
  return out.str();
}

std::string objections_to(const equation& asked) {
  if (asked.is_erased) return {};
  double residual = asked.constant;
  // A residual function receives the values in the order of the terms and replaces the weighted
  // sum, including the constant.
  if (asked.residual) {
    std::vector<double> values;
    for (const term& each : asked.terms) values.push_back(value_of(*each.of));
    residual = asked.residual(values);
  } else {
    for (const term& each : asked.terms) residual += each.coefficient * value_of(*each.of);
  }
  return is_near(residual, 0) ? "" : "an equation is off by " + std::to_string(residual) + '\n';
}

std::string objections_to(const geometry& asked) {
  std::ostringstream out;
  if (asked.is_moved_while_fixed) out << asked << " was moved although it is fixed\n";
  for (const geometry* member : asked.members) {
    // Three members determine the positions of all others.
    for (const geometry* anchor :
         std::span(asked.members).first(std::min<std::size_t>(3, asked.members.size()))) {
      // A member that moved can be named up to three times, once for each anchor.
      if (!is_rigid(*anchor, *member)) out << *member << " has moved within its rigid set\n";
    }
  }
  return out.str();
}

}  // namespace in_memory
