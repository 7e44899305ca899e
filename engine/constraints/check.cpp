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
bool equal(double a, double b) { return std::abs(a - b) <= tolerances().linear; }

// 1 when the directions look the same way, -1 when they look opposite ways.
int sense_of(const measurement& m) { return dot(m.first.direction, m.second.direction) < 0 ? -1 : 1; }
// Nothing that wasn't asked for can be wrong.
bool looks_as_asked(eng_d& dimension, int sense) {
  const ZYR_ALIGNED asked = dimension.get_aligned();
  return !(asked == ZYR_ALIGN && sense < 0) && !(asked == ZYR_ANTI_ALIGN && sense > 0);
}

// How far the other end lies in front of a plane, 0 when it lies in it. Of two planes, the first counts.
double height(const measurement& m) {
  const dimension_end& plane = is_plane(m.first) ? m.first : m.second;
  const dimension_end& other = is_plane(m.first) ? m.second : m.first;
  const double result = dot(other.point - plane.point, unit(plane.direction));
  return equal(result, 0) ? 0 : result;
}

}  // namespace

dimension_check check(eng_d& dimension) {
  dimension_check result;
  if (dimension.specified_value() != 0) result.asked = dimension.value();
  if (dimension.as_dimension->first == nullptr || dimension.as_dimension->second == nullptr) return result;
  const measurement m = measure(dimension);
  const auto check_type = constraint_type::of(m.kind).check;
  result.fault = !m.is_possible          ? WRONG_GEOMETRY
                 : check_type == nullptr ? DIMENSION_HOLDS
                                         : check_type(dimension, m, result);
  return result;
}

dimension_fault check_length(eng_d& dimension, const measurement& m, dimension_check& result) {
  const bool is_simple = !m.is_special;
  const dimension_fault wrong = is_simple                                  ? WRONG_VALUE
                                : dimension.get_UserType() == ZYR_DISTANCE ? WRONG_DISTANCE_TO_ROUND
                                                                           : WRONG_GEOMETRY;
  const std::optional<double> known =
      dimension.type_viewforhxl() == ZYR_DISTANCE ? value_of_host(dimension) : std::nullopt;
  result.asked = known.value_or(std::max(m.asked, 0.0));
  if (is_simple) result.measured = m.measured;
  result.is_converted = !is_simple;
  bool holds = equal(known ? *known : dimension.value_for_check(result.asked), m.measured);
  if (is_plane(m.first) && is_plane(m.second)) {
    result.direction = sense_of(m);
    holds = holds && looks_as_asked(dimension, result.direction);
  }
  if (is_plane(m.first) || is_plane(m.second)) {
    eng_n* const plane = is_plane(m.first) ? dimension.as_dimension->first : dimension.as_dimension->second;
    const double side = height(m);
    if (side != 0) result.side = side < 0 ? -1 : 1;
    holds = holds && int{REFENGINE->get_space_hxl(&dimension, plane)} * side >= 0;
  }
  return holds ? DIMENSION_HOLDS : wrong;
}

// Up to full turns; and only about a hinge, angles have a sense.
dimension_fault check_angle(eng_d& dimension, const measurement& m, dimension_check& result) {
  constexpr double full_turn = 2 * std::numbers::pi;
  const double asked = result.asked = value_of_host(dimension).value_or(m.asked);
  result.measured = m.measured;
  const double difference = dimension.get_hinge() != nullptr
                                ? std::remainder(asked - m.measured, full_turn)
                                : std::abs(std::remainder(asked, full_turn)) - m.measured;
  return std::abs(difference) <= least_turn(m) ? DIMENSION_HOLDS : WRONG_VALUE;
}

dimension_fault check_sense(eng_d& dimension, const measurement& m, dimension_check& result) {
  if (m.first.kind != m.second.kind || m.first.kind == ZYR_POINT) return DIMENSION_HOLDS;
  result.direction = sense_of(m);
  return looks_as_asked(dimension, result.direction) ? DIMENSION_HOLDS : WRONG_DIRECTION;
}

// Round surfaces may touch in two ways: they lie on the same side of where they touch, or on opposite ones.
dimension_fault check_tangency(eng_d& dimension, const measurement& m, dimension_check& result) {
  if (!m.first.stands_for_round && !m.second.stands_for_round) return check_length(dimension, m, result);
  const auto touches = [&](int way) { return equal(dimension.valuehxl(0, way, 1), m.measured); };
  bool is_aligned = touches(1), is_opposite = touches(-1);
  const eng_d::dimension_data& ends = *dimension.as_dimension;
  if (ends.first->identify() == ZYR_PLANE || ends.second->identify() == ZYR_PLANE) {
    // The normal of a plane says which of the two it is.
    const double side = height(m);
    is_aligned = is_aligned && side <= 0;
    is_opposite = is_opposite && side >= 0;
  }
  if (is_aligned != is_opposite) result.direction = is_aligned ? 1 : -1;
  const ZYR_orientation_cst asked = dimension.get_orientation();
  if (!is_aligned && !is_opposite) return WRONG_GEOMETRY;
  return (asked == ZYR_ORIENTATION_ALIGNED && !is_aligned) ||
                 (asked == ZYR_ORIENTATION_ANTI_ALIGNED && !is_opposite)
             ? WRONG_DIRECTION
             : DIMENSION_HOLDS;
}

int eng_d::isnotchecked(double& value, double& measured, int& direction, int& side, int& converted) {
  const dimension_check result = check(*this);
  value = result.asked;
  measured = result.measured;
  direction = result.direction;
  side = result.side;
  converted = result.is_converted;
  return result.fault;
}

void eng_d::read(int& code, double& value, double& measured, int& ok, vector_3D& p1, vector_3D& d1,
                 vector_3D& p2, vector_3D& d2, ZYR_type_elem& k1, ZYR_type_elem& k2, int& special) {
  const measurement m = measure(*this);
  code = m.kind == ZYR_NO_CONSTRAINT ? -1 : int{constraint_type::of(m.kind).code};
  value = m.asked;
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

// --- Values between surfaces, and those between their axes and centres ---

double eng_d::valuehxl(double value, int s1, int s2) {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return 0;
  return std::abs((solved_as(first)->radius() - s1 * solved_as(second)->radius()) * s2 + value);
}

double eng_d::value_for_check(double value) {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return 0;
  eng_n *const user = first->user(3, this), *const other = second->user(3, this);
  const bool is_length = type() == ZYR_DISTANCE || type() == ZYR_COINCIDENCE || type() == ZYR_TANGENCY;
  if (!is_length || (!is_round(user) && !is_round(other))) return value;

  const ZYR_orientation_cst orientation = get_orientation();
  if (orientation == ZYR_ANY_ORIENTATION) return value;
  int side = REFENGINE == nullptr ? 0 : REFENGINE->get_space(this, user);
  // Hosts may only know the sides of planes.
  if (side == 0 && REFENGINE != nullptr && other->identify() == ZYR_PLANE)
    side = -orientation * REFENGINE->get_space(this, other);
  const int way = side == ZYR_BEHIND ? -1 : 1;
  // A face stays outside, unless somebody has said how it looks.
  const bool is_open_face = orientation == ZYR_ORIENTATION_NOT_SPECIFIED && user->identify() == ZYR_PLANE;
  const int sense = is_open_face ? -way : orientation == ZYR_ORIENTATION_ANTI_ALIGNED ? -1 : 1;
  // What touches has no distance, whatever stands for the contact.
  const bool touches = get_UserType() == ZYR_TANGENCY || get_UserType() == ZYR_COINCIDENCE;
  return valuehxl(touches ? 0 : value, sense, way);
}

namespace {

// Along a line that enters a cylinder or sphere and leaves it again: on which side of a place another one
// lies.
int side_of(const HXL3_vec_3d& way, const HXL3_vec_3d& from, const HXL3_vec_3d& to) {
  return dot(way, to - from) < 0 ? -1 : 1;
}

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

constexpr int no_sense = 9;

void add_round(eng_d& dimension, candidates& list) {
  HXL3_vec_3d p[4];
  const int n = dimension.characteristic_pts(&p[0].x, &p[1].x, &p[2].x, &p[3].x);
  const auto code = [](eng_n* plane, int sense) { return plane->identify() == ZYR_PLANE ? sense : no_sense; };
  eng_n *const first = dimension.as_dimension->first, *const second = dimension.as_dimension->second;
  if (n == 3) {
    const HXL3_vec_3d through = p[2] - p[1];
    const int flip = first->identify() == ZYR_PLANE ? 1 : -1;
    list.add(distance(p[0], p[1]), code(first, -1), side_of(through, p[0], p[1]));
    list.add(distance(p[0], p[2]), code(first, 1), flip * side_of(through, p[0], p[2]));
  } else if (n == -3) {
    const HXL3_vec_3d through = p[1] - p[0];
    list.add(distance(p[0], p[2]), code(second, -1), -side_of(through, p[0], p[2]));
    list.add(distance(p[1], p[2]), code(second, 1), side_of(through, p[1], p[2]));
  } else if (n == 4) {
    const HXL3_vec_3d through = p[1] - p[0];
    list.add(distance(p[0], p[2]), 1, -side_of(through, p[0], p[2]));
    list.add(distance(p[0], p[3]), -1, -side_of(through, p[0], p[3]));
    list.add(distance(p[1], p[2]), -1, side_of(through, p[1], p[2]));
    list.add(distance(p[1], p[3]), 1, side_of(through, p[1], p[3]));
  }
}

// Of planes that are parallel to one that touches a cone, and of points.
void add_cone(eng_d& dimension, eng_n* cone_element, eng_n* other, candidates& list) {
  double definition[9] = {}, other_definition[9] = {};
  cone_element->getbmat(definition);
  other->getbmat(other_definition);
  const cone_value cone = read_cone(definition);
  const HXL3_vec_3d& apex = cone.axis.point;

  if (other->identify() == ZYR_POINT) {
    const HXL3_vec_3d point = read_vector(other_definition);
    const auto [near, far] = sides_towards(cone, point);
    for (const HXL3_pla_3d& plane : {near.tangent, far.tangent})
      list.add(plane.distance_to_point(point), no_sense, side_of(plane.normal, plane.point, point));
    return;
  }
  if (other->identify() != ZYR_PLANE) return;
  const HXL3_pla_3d plane = read_plane(other_definition);
  const HXL3_vec_3d foot = foot_beside_axis(cone, plane);
  if (cone.axis.distance_to_point(foot) < tolerances().linear) return;
  const auto [near, far] = sides_towards(cone, foot);
  for (const HXL3_pla_3d& tangent : {far.tangent, near.tangent}) {
    if (length(cross(plane.normal, tangent.normal)) >= tolerances().angular()) continue;
    const HXL3_vec_3d on_plane = plane.project(apex);
    const bool is_second = dimension.as_dimension->second->identify() == ZYR_PLANE;
    list.add(distance(apex, on_plane), dot(tangent.normal, plane.normal) < 0 ? -1 : 1,
             is_second ? side_of(tangent.normal, apex, on_plane) : side_of(plane.normal, on_plane, apex));
    return;
  }
}

}  // namespace

int eng_d::characteristic_pts(double* a1, double* a2, double* b1, double* b2) {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  const ZYR_type_cst asked = UTexceptCone();
  if ((asked != ZYR_DISTANCE && asked != ZYR_TANGENCY) || first == nullptr || second == nullptr ||
      REFENGINE == nullptr || (!is_round(solved_as(first)) && !is_round(solved_as(second))))
    return 0;
  return REFENGINE->characteristic_points(first, second, a1, a2, b1, b2);
}

int eng_d::possible_values(double* values, int* codes, int* sides) {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return 0;
  candidates list(values, codes, sides);
  eng_n *const a = whole(first), *const b = whole(second);
  const bool has_cone = a->identify() == ZYR_CONE || b->identify() == ZYR_CONE;
  if (!has_cone || UTexceptCone() == ZYR_DISTANCE) add_round(*this, list);
  if (has_cone) add_cone(*this, b->identify() == ZYR_CONE ? b : a, b->identify() == ZYR_CONE ? a : b, list);
  return list.size();
}

// The ways in which the axes of two cones that touch can lie.
int eng_d::get_ta3_oa(int& orientation, int& alignment) {
  orientation = alignment = no_sense;
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return 1;
  constexpr double pi = std::numbers::pi;
  double a[9] = {}, b[9] = {};
  first->getbmat(a);
  second->getbmat(b);
  const double angle = angle_between(read_vector(a + 3), read_vector(b + 3));
  const double sum = whole(first)->angle() + whole(second)->angle();
  const double difference = std::abs(whole(first)->angle() - whole(second)->angle());
  const struct {
    double angle;
    int orientation;
    int alignment;
  } ways[] = {{sum, -1, 1}, {difference, 1, 1}, {pi - difference, -1, -1}, {pi - sum, 1, -1}};
  const double least = tolerances().angular();
  for (const auto& way : ways) {
    if (std::abs(angle - way.angle) > least) continue;
    orientation = way.orientation;
    alignment = way.alignment;
  }
  return std::abs(value() - angle) < least ? 0 : orientation == no_sense ? 1 : 2;
}

int eng_d::delta(eng_d* other) {
  if (other == nullptr || other->type() != type()) return 1;
  const auto same = [](eng_n* a, eng_n* b) { return a != nullptr && b != nullptr && a->delta(b, 1) == 0; };
  eng_n *const a1 = as_dimension->first, *const a2 = as_dimension->second;
  eng_n *b1 = other->as_dimension->first, *b2 = other->as_dimension->second;
  if (!(same(a1, b1) && same(a2, b2))) std::swap(b1, b2);
  if (!(same(a1, b1) && same(a2, b2))) return 1;

  constexpr double rounding = 1e-14;
  if (std::abs(value() - other->value()) > rounding || get_aligned() != other->get_aligned()) return 1;
  eng_n *const plane = a1->identify() == ZYR_PLANE ? a1 : a2, *const other_plane = plane == a1 ? b1 : b2;
  return plane->identify() == ZYR_PLANE && REFENGINE != nullptr &&
         REFENGINE->get_space(this, plane) != REFENGINE->get_space(other, other_plane);
}
