/*
 * Decides whether a dimension holds for the current geometry, and lists the values it could take
 * there. check() measures once, picks a check function by the measured kind and lets it fill the
 * result, while the function's return value becomes the fault. Cylinders and spheres are measured
 * at their axes and centres, so valuehxl() and value_for_check() first turn a distance between
 * surfaces into one between those. possible_values() goes the other way and gathers candidate
 * distances from characteristic points and from tangent planes of cones, in arrays of the caller.
 */
#include "engine/constraints/check.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "engine/cones/cone.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/constraint_type.h"
#include "engine/constraints/measure.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/mathematics/distances.h"
#include "engine/mathematics/vectors.h"
#include "engine/root.h"

namespace {

bool is_plane(const dimension_end& end) { return end.kind == ZYR_PLANE; }
// For lengths only; angles have tolerances of their own.
bool equal(double a, double b) { return std::abs(a - b) <= tolerances().linear; }

// 1 for equal directions, -1 for opposite ones.
int alignment_of(const measurement& m) { return dot(m.first.direction, m.second.direction) < 0 ? -1 : 1; }
// Only an explicit request can fail: ZYR_ALIGN rejects -1 and ZYR_ANTI_ALIGN rejects 1. Other
// settings accept both.
bool has_required_alignment(eng_d& dimension, int alignment) {
  const ZYR_ALIGNED requested = dimension.get_aligned();
  return !(requested == ZYR_ALIGN && alignment < 0) && !(requested == ZYR_ANTI_ALIGN && alignment > 0);
}

// The signed distance of the other end from a plane, 0 within the tolerance. Of two planes, the first one
// counts.
double height(const measurement& m) {
  const dimension_end& plane = is_plane(m.first) ? m.first : m.second;
  const dimension_end& other = is_plane(m.first) ? m.second : m.first;
  // The normal is scaled to length 1 first, so its stored length doesn't matter. A plane through
  // the origin with direction (0, 0, 2) and a point (1, 1, 5) give 5.
  const double result = dot(other.point - plane.point, unit(plane.direction));
  return equal(result, 0) ? 0 : result;
}

}  // namespace

// With an end missing, the result keeps its default fault and at most has its target set.
dimension_check check(eng_d& dimension) {
  dimension_check result;
  if (dimension.specified_value() != 0) result.target = dimension.value();
  if (dimension.as_dimension->first == nullptr || dimension.as_dimension->second == nullptr) return result;
  const measurement m = measure(dimension);
  // Chosen by the kind that was measured. A kind without a check function counts as satisfied as
  // long as its geometry is possible.
  const auto check_type = constraint_type::of(m.kind).check;
  result.fault = !m.is_possible          ? WRONG_GEOMETRY
                 : check_type == nullptr ? DIMENSION_SATISFIED
                                         : check_type(dimension, m, result);
  return result;
}

dimension_fault check_length(eng_d& dimension, const measurement& m, dimension_check& result) {
  const bool is_simple = !m.is_special;
  // For a special measurement, the user sees a distance between surfaces while m.measured belongs
  // to their axes or centres. That is why the fault differs, measured stays unset and is_converted
  // is reported.
  const dimension_fault wrong = is_simple                                  ? WRONG_VALUE
                                : dimension.get_UserType() == ZYR_DISTANCE ? WRONG_DISTANCE_OF_ROUND
                                                                           : WRONG_GEOMETRY;
  const std::optional<double> known =
      dimension.type_viewforhxl() == ZYR_DISTANCE ? host_value(dimension) : std::nullopt;
  // A value from the host is taken as it is; without one, a negative target becomes 0.
  result.target = known.value_or(std::max(m.target, 0.0));
  if (is_simple) result.measured = m.measured;
  result.is_converted = !is_simple;
  // The host's value is compared directly. Any other target goes through value_for_check(), which
  // adds or subtracts the radii where round surfaces are involved.
  bool is_correct = equal(known ? *known : dimension.value_for_check(result.target), m.measured);
  if (is_plane(m.first) && is_plane(m.second)) {
    result.direction = alignment_of(m);
    is_correct = is_correct && has_required_alignment(dimension, result.direction);
  }
  if (is_plane(m.first) || is_plane(m.second)) {
    eng_n* const plane = is_plane(m.first) ? dimension.as_dimension->first : dimension.as_dimension->second;
    const double side = height(m);
    if (side != 0) result.side = side < 0 ? -1 : 1;
    // Fails only for opposite signs: half space -1 and height 2.5 give -2.5. A half space of 0, or
    // a height within the tolerance, accepts either side.
    is_correct = is_correct && int{REFENGINE->get_space_hxl(&dimension, plane)} * side >= 0;
  }
  return is_correct ? DIMENSION_SATISFIED : wrong;
}

// Values are equal up to full turns. Without a hinge, an angle has no sign.
dimension_fault check_angle(eng_d& dimension, const measurement& m, dimension_check& result) {
  constexpr double full_turn = 2 * std::numbers::pi;
  const double target = result.target = host_value(dimension).value_or(m.target);
  result.measured = m.measured;
  // With a hinge, a target of 350 degrees matches a measured -10, as the remainder of 360 is 0.
  // Without one, the target is first folded to 0 to 180 degrees, so 350 becomes 10 and matches a
  // measured 10.
  const double difference = dimension.get_hinge() != nullptr
                                ? std::remainder(target - m.measured, full_turn)
                                : std::abs(std::remainder(target, full_turn)) - m.measured;
  return std::abs(difference) <= angular_tolerance(m) ? DIMENSION_SATISFIED : WRONG_VALUE;
}

dimension_fault check_alignment(eng_d& dimension, const measurement& m, dimension_check& result) {
  // Points have no direction, and elements of different kinds aren't compared. The direction in
  // the result then stays unset.
  if (m.first.kind != m.second.kind || m.first.kind == ZYR_POINT) return DIMENSION_SATISFIED;
  result.direction = alignment_of(m);
  return has_required_alignment(dimension, result.direction) ? DIMENSION_SATISFIED : WRONG_DIRECTION;
}

// Two round surfaces touch in two ways: aligned on the same side of the contact, anti-aligned on opposite
// sides.
dimension_fault check_tangency(eng_d& dimension, const measurement& m, dimension_check& result) {
  if (!m.first.represents_round && !m.second.represents_round) return check_length(dimension, m, result);
  // With radii 5 and 2, the axes must be 3 apart when aligned and 7 apart when anti-aligned.
  const auto touches = [&](int orientation) {
    return equal(dimension.valuehxl(0, orientation, 1), m.measured);
  };
  bool is_aligned = touches(1), is_opposite = touches(-1);
  const eng_d::dimension_data& ends = *dimension.as_dimension;
  // If the plane adds no radius, both distances are the same and both flags are true. The side of
  // the plane then separates them; a height of 0 leaves both.
  if (ends.first->identify() == ZYR_PLANE || ends.second->identify() == ZYR_PLANE) {
    // The normal of the plane decides between them.
    const double side = height(m);
    is_aligned = is_aligned && side <= 0;
    is_opposite = is_opposite && side >= 0;
  }
  // Reported only when exactly one way fits. If both do, the contact is ambiguous and either
  // request is accepted.
  if (is_aligned != is_opposite) result.direction = is_aligned ? 1 : -1;
  const ZYR_orientation_cst requested = dimension.get_orientation();
  // No contact at all is a fault of the geometry; contact in the way that wasn't requested is one
  // of direction.
  if (!is_aligned && !is_opposite) return WRONG_GEOMETRY;
  return (requested == ZYR_ORIENTATION_ALIGNED && !is_aligned) ||
                 (requested == ZYR_ORIENTATION_ANTI_ALIGNED && !is_opposite)
             ? WRONG_DIRECTION
             : DIMENSION_SATISFIED;
}

// Hands out the dimension_check through plain references and returns its fault as an int.
int eng_d::isnotchecked(double& value, double& measured, int& direction, int& side, int& converted) {
  const dimension_check result = check(*this);
  value = result.target;
  measured = result.measured;
  direction = result.direction;
  side = result.side;
  converted = result.is_converted;
  return result.fault;
}

void eng_d::read(int& code, double& value, double& measured, int& ok, vector_3D& p1, vector_3D& d1,
                 vector_3D& p2, vector_3D& d2, ZYR_type_elem& k1, ZYR_type_elem& k2, int& special) {
  const measurement m = measure(*this);
  // A dimension without a constraint is reported as -1 and isn't looked up.
  code = m.kind == ZYR_NO_CONSTRAINT ? -1 : int{constraint_type::of(m.kind).code};
  value = m.target;
  measured = m.measured;
  ok = m.is_possible;
  p1 = host_vector(m.first.point);
  d1 = host_vector(m.first.direction);
  p2 = host_vector(m.second.point);
  d2 = host_vector(m.second.direction);
  k1 = m.first.kind;
  k2 = m.second.kind;
  special = m.is_special;
}

// --- Distances of surfaces, and those of their axes and centres ---

double eng_d::valuehxl(double value, int s1, int s2) {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return 0;
  return std::abs((round_surface_of(first)->radius() - s1 * round_surface_of(second)->radius()) * s2 + value);
}

// Returns the value unchanged unless it is a length with a round end and a definite orientation.
// Otherwise it derives the signs for valuehxl() from the orientation and the half space.
double eng_d::value_for_check(double value) {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return 0;
  eng_n *const user = first->user(3, this), *const other = second->user(3, this);
  const bool is_length = type() == ZYR_DISTANCE || type() == ZYR_COINCIDENCE || type() == ZYR_TANGENCY;
  if (!is_length || (!is_round(user) && !is_round(other))) return value;

  const ZYR_orientation_cst orientation = get_orientation();
  if (orientation == ZYR_ANY_ORIENTATION) return value;
  // The half space of the first end counts; the one of a plane at the second end is only a
  // fallback.
  int side = REFENGINE == nullptr ? 0 : REFENGINE->get_space(this, user);
  // Some hosts specify only the half spaces of planes.
  if (side == 0 && REFENGINE != nullptr && other->identify() == ZYR_PLANE)
    side = -orientation * REFENGINE->get_space(this, other);
  const int sign = side == ZYR_BEHIND ? -1 : 1;
  // A plane without a specified orientation stays outside of the cylinder or sphere.
  const bool is_outside_plane = orientation == ZYR_ORIENTATION_NOT_SPECIFIED && user->identify() == ZYR_PLANE;
  // The two signs cancel for the plane, so the radius is always added. With a plane of radius 0, a
  // cylinder of radius 3 and value 5, sign 1 gives (0 + 3) * 1 + 5 = 8 and sign -1 gives (0 - 3) *
  // -1 + 5 = 8.
  const int alignment = is_outside_plane ? -sign : orientation == ZYR_ORIENTATION_ANTI_ALIGNED ? -1 : 1;
  // A contact has no distance, whatever value the dimension stores.
  const bool touches = get_UserType() == ZYR_TANGENCY || get_UserType() == ZYR_COINCIDENCE;
  return valuehxl(touches ? 0 : value, alignment, sign);
}

namespace {

// 1 when the direction leads from one point towards the other, else -1. The direction is that of a line
// through a cylinder or sphere.
int side_of(const HXL3_vec_3d& direction, const HXL3_vec_3d& from, const HXL3_vec_3d& to) {
  return dot(direction, to - from) < 0 ? -1 : 1;
}

// Fills three parallel arrays of the caller, one entry of each per candidate. possible_values()
// can add up to six: four from add_round() and two from add_cone().
class candidates {
 public:
  candidates(double* values, int* codes, int* sides) : values_(values), codes_(codes), sides_(sides) {}
  void add(double value, int code, int side) {
    values_[n_] = value;
    codes_[n_] = code;
    sides_[n_++] = side;
  }
  int size() const { return n_; }

 private:
  double* values_;
  int* codes_;
  int* sides_;
  int n_ = 0;
};

// Marks a candidate or configuration without an alignment, so it must differ from 1 and -1.
constexpr int no_alignment = 9;

void add_round(eng_d& dimension, candidates& list) {
  HXL3_vec_3d p[4];
  // The count tells which end has two points where the line through it meets the round surface:
  // the second for 3, the first for -3, both for 4. Any other count adds nothing. The points lie
  // in p without gaps.
  const int n = dimension.characteristic_pts(&p[0].x, &p[1].x, &p[2].x, &p[3].x);
  // An alignment makes sense only if the end with a single point is a plane.
  const auto code = [](eng_n* plane, int alignment) {
    return plane->identify() == ZYR_PLANE ? alignment : no_alignment;
  };
  eng_n *const first = dimension.as_dimension->first, *const second = dimension.as_dimension->second;
  if (n == 3) {
    const HXL3_vec_3d through = p[2] - p[1];
    const int flip = first->identify() == ZYR_PLANE ? 1 : -1;
    // With points at 0, 4 and 10 on a line, the distances are 4 and 10. Both sides are 1 if the
    // first end is a plane; otherwise the second one is -1.
    list.add(distance(p[0], p[1]), code(first, -1), side_of(through, p[0], p[1]));
    list.add(distance(p[0], p[2]), code(first, 1), flip * side_of(through, p[0], p[2]));
  } else if (n == -3) {
    const HXL3_vec_3d through = p[1] - p[0];
    list.add(distance(p[0], p[2]), code(second, -1), -side_of(through, p[0], p[2]));
    list.add(distance(p[1], p[2]), code(second, 1), side_of(through, p[1], p[2]));
  } else if (n == 4) {
    const HXL3_vec_3d through = p[1] - p[0];
    // With points at 0, 6, 10 and 14 on a line, the distances are 10, 14, 4 and 8. The facing
    // points 6 and 10 give the anti-aligned 4.
    list.add(distance(p[0], p[2]), 1, -side_of(through, p[0], p[2]));
    list.add(distance(p[0], p[3]), -1, -side_of(through, p[0], p[3]));
    list.add(distance(p[1], p[2]), -1, side_of(through, p[1], p[2]));
    list.add(distance(p[1], p[3]), 1, side_of(through, p[1], p[3]));
  }
}

// For a point, and for a plane that is parallel to a tangent plane of the cone.
void add_cone(eng_d& dimension, eng_n* cone_element, eng_n* other, candidates& list) {
  double definition[9] = {}, other_definition[9] = {};
  cone_element->getbmat(definition);
  other->getbmat(other_definition);
  const cone_value cone = read_cone(definition);
  const HXL3_vec_3d& apex = cone.axis.point;

  if (other->identify() == ZYR_POINT) {
    const HXL3_vec_3d point = read_vector(other_definition);
    // A point has two candidates, its distances from the tangent planes on the near and the far
    // side of the cone.
    const auto [near, far] = sides_towards(cone, point);
    for (const HXL3_pla_3d& plane : {near.tangent, far.tangent})
      list.add(plane.distance_to_point(point), no_alignment, side_of(plane.normal, plane.point, point));
    return;
  }
  if (other->identify() != ZYR_PLANE) return;
  const HXL3_pla_3d plane = read_plane(other_definition);
  const HXL3_vec_3d foot = foot_beside_axis(cone, plane);
  // A foot on the axis doesn't tell which side of the cone to take, so there is no candidate.
  if (cone.axis.distance_to_point(foot) < tolerances().linear) return;
  const auto [near, far] = sides_towards(cone, foot);
  for (const HXL3_pla_3d& tangent : {far.tangent, near.tangent}) {
    // The length of the cross product ignores the sign, so opposite normals count as parallel. The
    // first tangent that fits gives the only candidate.
    if (length(cross(plane.normal, tangent.normal)) >= tolerances().angular()) continue;
    // Every tangent plane of a cone contains the apex, so the apex measures the distance between
    // the two parallel planes.
    const HXL3_vec_3d on_plane = plane.project(apex);
    const bool is_second = dimension.as_dimension->second->identify() == ZYR_PLANE;
    list.add(distance(apex, on_plane), dot(tangent.normal, plane.normal) < 0 ? -1 : 1,
             is_second ? side_of(tangent.normal, apex, on_plane) : side_of(plane.normal, on_plane, apex));
    return;
  }
}

}  // namespace

// Returns 0 without calling the engine unless this is a distance or tangency with both ends
// present and at least one of them round. The sign of other results matters to add_round().
int eng_d::characteristic_pts(double* a1, double* a2, double* b1, double* b2) {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  const ZYR_type_cst requested = UTexceptCone();
  if ((requested != ZYR_DISTANCE && requested != ZYR_TANGENCY) || first == nullptr || second == nullptr ||
      REFENGINE == nullptr || (!is_round(round_surface_of(first)) && !is_round(round_surface_of(second))))
    return 0;
  return REFENGINE->characteristic_points(first, second, a1, a2, b1, b2);
}

int eng_d::possible_values(double* values, int* codes, int* sides) {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return 0;
  candidates list(values, codes, sides);
  eng_n *const a = composite_of(first), *const b = composite_of(second);
  const bool has_cone = a->identify() == ZYR_CONE || b->identify() == ZYR_CONE;
  // With a cone, the round candidates are added only for a distance; add_cone() then appends its
  // own. Of two cones, the second is taken as the cone, and the other adds nothing there.
  if (!has_cone || UTexceptCone() == ZYR_DISTANCE) add_round(*this, list);
  if (has_cone) add_cone(*this, b->identify() == ZYR_CONE ? b : a, b->identify() == ZYR_CONE ? a : b, list);
  return list.size();
}

// The four configurations of the axes of two cones that touch.
int eng_d::get_ta3_oa(int& orientation, int& alignment) {
  orientation = alignment = no_alignment;
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return 1;
  constexpr double pi = std::numbers::pi;
  double a[9] = {}, b[9] = {};
  first->getbmat(a);
  second->getbmat(b);
  const double angle = angle_between(read_vector(a + 3), read_vector(b + 3));
  const double sum = composite_of(first)->angle() + composite_of(second)->angle();
  const double difference = std::abs(composite_of(first)->angle() - composite_of(second)->angle());
  const struct {
    double angle;
    int orientation;
    int alignment;
  } configurations[] = {{sum, -1, 1}, {difference, 1, 1}, {pi - difference, -1, -1}, {pi - sum, 1, -1}};
  const double least = tolerances().angular();
  // Cone angles of 30 and 20 degrees give 50, 10, 170 and 130, so axes at 10 degrees are aligned
  // in both respects. The loop doesn't stop at a match, so the last one counts: for 45 and 45, an
  // angle of 90 fits the first and the last.
  for (const auto& each : configurations) {
    if (std::abs(angle - each.angle) > least) continue;
    orientation = each.orientation;
    alignment = each.alignment;
  }
  return std::abs(value() - angle) < least ? 0 : orientation == no_alignment ? 1 : 2;
}

// Returns 0 for equal dimensions and 1 otherwise, also when an end is missing. The order of the
// ends doesn't matter.
int eng_d::delta(eng_d* other) {
  if (other == nullptr || other->type() != type()) return 1;
  const auto same = [](eng_n* a, eng_n* b) { return a != nullptr && b != nullptr && a->delta(b, 1) == 0; };
  eng_n *const a1 = as_dimension->first, *const a2 = as_dimension->second;
  eng_n *b1 = other->as_dimension->first, *b2 = other->as_dimension->second;
  // Swaps only the local pointers, so that b1 belongs to a1 and b2 to a2 in the comparison of half
  // spaces below.
  if (!(same(a1, b1) && same(a2, b2))) std::swap(b1, b2);
  if (!(same(a1, b1) && same(a2, b2))) return 1;

  constexpr double rounding = 1e-14;
  if (std::abs(value() - other->value()) > rounding || get_aligned() != other->get_aligned()) return 1;
  // Of two planes, only the first is compared. Without a plane or an engine, the half spaces are
  // ignored and the dimensions count as equal.
  eng_n *const plane = a1->identify() == ZYR_PLANE ? a1 : a2, *const other_plane = plane == a1 ? b1 : b2;
  return plane->identify() == ZYR_PLANE && REFENGINE != nullptr &&
         REFENGINE->get_space(this, plane) != REFENGINE->get_space(other, other_plane);
}
