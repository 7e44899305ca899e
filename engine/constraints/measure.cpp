#include "engine/constraints/measure.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "engine/constraints/constraint.h"
#include "engine/constraints/constraint_type.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/mathematics/distances.h"
#include "engine/mathematics/vectors.h"
#include "engine/root.h"
#include "foundation/thresholds.h"

namespace {

constexpr double pi = std::numbers::pi;

HXL3_ray_3d ray_of(const dimension_end& end) { return {end.point, unit(end.direction)}; }

// A cylinder is represented by its axis, a sphere by its centre.
dimension_end simple_end(eng_n* element) {
  double definition[9] = {};
  element->getbmat(definition);
  const ZYR_type_elem kind = element->identify();
  dimension_end end{kind == ZYR_CYLINDER ? ZYR_LINE
                    : kind == ZYR_SPHERE ? ZYR_POINT
                                         : kind,
                    read_vector(definition),
                    {}};
  if (end.kind != ZYR_POINT) end.direction = read_vector(definition + 3);
  return end;
}

// Like the solver, treats lines as parallel that are almost parallel and cross far outside of the model.
nearest_points closest_points(const HXL3_ray_3d& a, const HXL3_ray_3d& b) {
  const engine_tolerances tolerance = tolerances();
  const nearest_points crossing = where_closest(a, b, tolerance.angular());
  const bool are_parallel = length(cross(a.direction, b.direction)) < HXL3_nearly_parallel &&
                            distance(crossing.on_first, a.point) > 10.0 * tolerance.size;
  return are_parallel ? nearest_points{a.point, b.project(a.point)} : crossing;
}

// The closest points of two points, lines or planes. When they intersect, the projected point counts.
nearest_points closest_points(const dimension_end& a, const dimension_end& b) {
  const auto foot = [](const HXL3_vec_3d& p, const dimension_end& on) {
    return on.kind == ZYR_PLANE  ? HXL3_pla_3d(on.point, unit(on.direction)).project(p)
           : on.kind == ZYR_LINE ? ray_of(on).project(p)
                                 : on.point;
  };
  if (a.kind == ZYR_LINE && b.kind == ZYR_LINE) return closest_points(ray_of(a), ray_of(b));
  if (a.kind >= b.kind) return {foot(b.point, a), b.point};
  return {a.point, foot(a.point, b)};
}
double distance_between(const dimension_end& a, const dimension_end& b) {
  const auto at_contact = [](dimension_end end) {
    if (end.is_curved) end.kind = ZYR_POINT;
    return end;
  };
  const auto [on_a, on_b] = closest_points(at_contact(a), at_contact(b));
  return distance(on_a, on_b);
}

// Whether the directions are parallel, or a line is parallel to a plane. Points always fit.
bool do_directions_fit(const measurement& m) {
  const dimension_end &a = m.first, &b = m.second;
  if (a.kind == ZYR_POINT || b.kind == ZYR_POINT) return true;
  const double divergence =
      a.kind == b.kind ? length(cross(a.direction, b.direction)) : std::abs(dot(a.direction, b.direction));
  return divergence <= angular_tolerance(m);
}

// Replaces a value by a special value within the tolerance.
double snapped(double value, double special, double tolerance) {
  return std::abs(value - special) <= tolerance ? special : value;
}

}  // namespace

// --- Dimensions ---

// The angle at which the farthest end deviates by the linear tolerance. A curve or surface still touches an
// element at the square root of this angle.
double angular_tolerance(const measurement& m) {
  const engine_tolerances tolerance = tolerances();
  const double farthest = std::max(length(m.first.point), length(m.second.point));
  const double angle = tolerance.linear / std::clamp(farthest, 1e-3 * tolerance.size, tolerance.size);
  return m.is_contact ? std::sqrt(angle) : angle;
}

measurement measure(eng_d& dimension) {
  measurement result;
  eng_n *const first = dimension.as_dimension->first, *const second = dimension.as_dimension->second;
  if (first == nullptr || second == nullptr) return result;
  ZYR_type_cst type = dimension.UTexceptCone();
  // The cylinder or sphere of an axis or centre, unless the dimension refers to the axis or centre itself.
  eng_n *const a = first->user(3, &dimension), *const b = second->user(3, &dimension);

  const ZYR_type_cst requested = type;
  const auto read = [&](eng_n* element, eng_n* user, eng_n* other) {
    if (element->class_elem() != ZYR_EVALUATED) {
      dimension_end end = simple_end(element);
      end.represents_round = is_round(user);
      return end;
    }
    ZYR_type_cst type_here = requested;
    dimension_end end;
    vector_3D point, direction;
    std::array<double, 2> parameters = parameters_on(&dimension, element);
    element->equivaut(other->identify(), parameters.data(), type_here, end.kind, point, direction);
    end.point = read_vector(point);
    end.direction = unit(read_vector(direction));
    end.is_curved = element->identify() != ZYR_SWEPT_SURFACE;
    if (type_here != requested) type = type_here;
    result.is_contact |= requested == ZYR_TANGENCY;
    result.is_special = true;
    return end;
  };
  result.first = read(first, a, b);
  result.second = read(second, b, a);
  result.is_special = result.is_special || result.first.represents_round || result.second.represents_round;
  result.kind = type;
  const constraint_type& properties = constraint_type::of(type);
  if (properties.has_value || (type == ZYR_TANGENCY && !result.is_special)) result.target = dimension.value();
  result.is_possible = properties.measure == nullptr || properties.measure(dimension, result);
  return result;
}

bool measure_length(eng_d&, measurement& m) {
  m.measured = snapped(distance_between(m.first, m.second), 0, tolerances().linear);
  const bool may_cross = m.first.kind == ZYR_LINE && m.second.kind == ZYR_LINE;
  return may_cross || do_directions_fit(m);
}

// An element that lies on a cylinder or sphere keeps the distance of its radius to the axis or centre.
bool measure_coincidence(eng_d& dimension, measurement& m) {
  const auto [first, second] = selected_ends(&dimension);
  const double gap = dimension.de_type_extra1() == 0 ? std::abs(first->radius() - second->radius()) : 0;
  m.measured = snapped(distance_between(m.first, m.second), gap, tolerances().linear);
  const bool are_same_size =
      !m.first.represents_round || !m.second.represents_round || gap <= tolerances().linear;
  return do_directions_fit(m) && m.measured == gap && are_same_size;
}

bool measure_angle(eng_d& dimension, measurement& m) {
  const double tolerance = angular_tolerance(m);
  eng_ln* const hinge = dimension.get_hinge();
  double angle = hinge == nullptr
                     ? angle_between(m.first.direction, m.second.direction)
                     : angle_about(read_vector(hinge->direction()), m.first.direction, m.second.direction);
  if (angle > 2 * pi - tolerance) angle = 0;
  for (const double special : {0.0, pi / 2, pi}) angle = snapped(angle, special, tolerance);
  m.measured = angle;
  return true;
}
bool measure_right_angle(eng_d& dimension, measurement& m) {
  return measure_angle(dimension, m) && m.measured == pi / 2;
}
bool measure_parallelism(eng_d& dimension, measurement& m) {
  return measure_angle(dimension, m) && (m.measured == 0 || m.measured == pi);
}

// --- Elements ---

namespace {

// The value of a contact between a cone, sphere and circle follows from their sizes.
std::optional<double> value_by_sizes(eng_n* point, eng_n* plane) {
  eng_n *const a = composite_of(point), *const b = composite_of(plane);
  const ZYR_type_elem ka = a->identify(), kb = b->identify();
  if (ka == ZYR_CONE && kb == ZYR_CIRCLE) return b->radius() / std::tan(a->angle());
  if (ka == ZYR_CONE && kb == ZYR_SPHERE) return b->radius() / std::sin(a->angle());
  if (ka == ZYR_SPHERE && kb == ZYR_CONE) return a->radius() / std::sin(b->angle());
  if (ka != ZYR_SPHERE || kb != ZYR_CIRCLE) return std::nullopt;
  // A larger circle can't lie on the sphere.
  return std::sqrt(std::max(a->radius() * a->radius() - b->radius() * b->radius(), 0.0));
}

}  // namespace

double eng_a::calcul_dim_value(ZYR_type_cst type, eng_n* e1, eng_n* e2) {
  if (e1 == nullptr) return 0;
  const engine_tolerances tolerance = tolerances();
  dimension_end a = simple_end(e1), b = e2 == nullptr ? dimension_end{} : simple_end(e2);
  if (a.kind > b.kind && e2 != nullptr) {
    std::swap(a, b);
    std::swap(e1, e2);
  }
  if (a.kind > ZYR_PLANE || b.kind > ZYR_PLANE) return 0;
  if (e2 == nullptr) return a.kind == ZYR_POINT ? snapped(length(a.point), 0, tolerance.linear) : 0;

  if (a.kind == ZYR_POINT || type == ZYR_DISTANCE) {
    const auto by_sizes = a.kind == ZYR_POINT && b.kind == ZYR_PLANE ? value_by_sizes(e1, e2) : std::nullopt;
    return snapped(by_sizes ? *by_sizes : distance_between(a, b), 0, tolerance.linear);
  }
  if (a.kind == ZYR_PLANE && type != ZYR_ANGLE) return 0;
  const double angle = angle_between(a.direction, b.direction);
  return type == ZYR_ANGLE ? snapped(snapped(angle, 0, tolerance.angular()), pi / 2, tolerance.angular())
                           : angle;
}

// The points where the common normal of both elements meets them; a cylinder or sphere has two. The points of
// the first element come first. The number is negative when only the first element has two points, and when
// only the second is a plane.
int eng_a::characteristic_points(eng_n* e1, eng_n* e2, double* a, double* b, double* c, double* d) {
  if (e1 == nullptr || e2 == nullptr) return 0;
  const dimension_end first = simple_end(round_surface_of(e1)), second = simple_end(round_surface_of(e2));
  if (first.kind > ZYR_PLANE || second.kind > ZYR_PLANE) return 0;

  const auto [on_first, on_second] = closest_points(first, second);
  HXL3_vec_3d normal = on_second - on_first;
  if (first.kind == ZYR_PLANE || second.kind == ZYR_PLANE)
    normal = first.kind == ZYR_PLANE ? first.direction : second.direction;
  else if (length(normal) < tolerances().linear)
    normal = {1, 0, 0};
  else if (first.kind == ZYR_LINE && second.kind == ZYR_POINT)
    normal = -normal;
  normal = unit(normal);

  double* const outputs[] = {a, b, c, d};
  int n = 0;
  const auto write = [&](const HXL3_vec_3d& point, eng_n* element) {
    const HXL3_vec_3d radius = round_surface_of(element)->radius() * normal;
    write_vector(point - radius, outputs[n++]);
    if (is_round(round_surface_of(element))) write_vector(point + radius, outputs[n++]);
  };
  write(on_first, e1);
  const int n_of_first = n;
  write(on_second, e2);
  return (second.kind == ZYR_PLANE && first.kind != ZYR_PLANE) || (n == 3 && n_of_first == 2) ? -n : n;
}
