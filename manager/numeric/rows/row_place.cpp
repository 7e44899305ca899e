/*
 * Builds the help points of dimensions and the parts of equations that depend on them. A row first
 * makes a place from an end and its unknown numbers. HXL3_located_place then evaluates the
 * geometry there, keeping a derivative by each number beside the point and directions. The
 * functions that state equations write a residual from these and hand its derivatives to push and
 * turn, which divide them between the motion of the geometry and the numbers.
 */
#include "numeric/rows/row_place.h"

#include "foundation/tolerance.h"
#include "nodes/dimensions/d_node.h"
#include "values/pole.h"

using extent = HXL3_row_place::extent;

int HXL3_place_parameter_count(const HXL3_d_node& d, const HXL3_g_node& end) {
  return end.type == HXL3_g_node_type::circle && d.depends_on(end) ? 1 : end.n_parameters();
}

HXL3_row_place HXL3_matrix_row::place(HXL3_d_node& d, HXL3_g_node& g_node) {
  const HXL3_geometry& geometry = *g_node.geometry;
  const HXL3_row_end at = end_at_place(d, g_node);
  // Slots without an unknown stay constant, so later code can go through all three without asking
  // for the kind.
  std::array<HXL3_row_value, 3> numbers{constant(0.0), constant(0.0), constant(0.0)};
  const int n = HXL3_place_parameter_count(d, g_node);
  for (int i = 0; i < n; ++i) numbers[i] = parameter(d, g_node, i);
  if (n == 0)
    return {at,
            geometry.is_plane()   ? extent::plane
            : geometry.has_axis() ? extent::line
                                  : extent::point,
            numbers};
  if (n == 2) return {at, extent::surface, numbers};
  if (g_node.type == HXL3_g_node_type::circle) numbers[2] = radius(at);
  return {at, g_node.type == HXL3_g_node_type::sweep_surface ? extent::sweep : extent::curve, numbers};
}

// --- Present state ---

namespace {

using vector = HXL3_located_place::vector;

// Returns its length before.
double make_unit(vector& v) {
  // Callers compare the returned length with HXL3_singular, since a vector of almost no length has
  // no usable direction.
  HXL3_dir_3d direction;
  const double size = normalise(v.now, direction);
  for (HXL3_vec_3d& change : v.by_number) change = HXL3_project_out_direction(direction, size, change);
  v.now = direction;
  return size;
}

}  // namespace

vector cross(const vector& a, const vector& b) {
  vector result{cross(a.now, b.now)};
  // The product rule, once for each number.
  for (int i = 0; i < 3; ++i)
    result.by_number[i] = cross(a.by_number[i], b.now) + cross(a.now, b.by_number[i]);
  return result;
}

// Keeps a reference, so the place must outlive this. Points, lines and planes have no derivatives
// by number; the direction serves as tangent of a line and as normal of a plane.
HXL3_located_place::HXL3_located_place(const HXL3_row_place& place) : place_(place) {
  switch (place.kind) {
    case extent::curve:
    case extent::sweep: locate_on_curve(); break;
    case extent::surface: locate_on_surface(); break;
    default: point.now = place.end->point; tangents[0].now = normal.now = place.end->direction;
  }
}

void HXL3_located_place::locate_on_curve() {
  const HXL3_geometry_eval_cache& geometry = *place_.end;
  const HXL3_curve_tangent at = geometry.curve_at(place_.numbers[0].value(), place_.numbers[0].side());
  point = {at.point, {at.first}};
  // A larger radius moves the point straight away from the centre. With the centre at the origin
  // and the point at (3, 4, 0), the derivative is (0.6, 0.8, 0).
  if (geometry.kind() == HXL3_g_node_type::circle) point.by_number[2] = unit(at.point - geometry.point);
  tangents[0] = {at.tangent, {at.tangent_change}};
  is_defined_ = at.is_defined();
  if (place_.is_surface()) {
    tangents[1].now = geometry.direction;
    find_normal();
  }
  along[0] = tangents[0];
}

void HXL3_located_place::locate_on_surface() {
  const auto& [u, v, none] = place_.numbers;
  const HXL3_surface_evaluation at = place_.end->surface_at(u.value(), v.value(), u.side(), v.side());
  point = {at.point, {at.u, at.v}};
  tangents = {vector{at.u, {at.uu, at.uv}}, vector{at.v, {at.uv, at.vv}}};
  // At a pole one parameter no longer moves the point, so its tangent is derived from the other
  // tangent and the mixed derivative. Only its derivative by its own parameter is kept. If both
  // tangents vanish, the second stays without length and the place is marked undefined below.
  if (!(length(at.u) > HXL3_singular)) {
    const HXL3_pole_tangent beside(at.v, at.uv, v.value(), v.range());
    tangents[0] = vector{beside.now, {beside.by_own_parameter}};
  } else if (!(length(at.v) > HXL3_singular)) {
    const HXL3_pole_tangent beside(at.u, at.uv, u.value(), u.range());
    tangents[1] = vector{beside.now, {HXL3_vec_3d(), beside.by_own_parameter}};
  }
  for (vector& each : tangents)
    if (!(make_unit(each) > HXL3_singular)) is_defined_ = false;
  // Must come before find_normal(), which replaces the first tangent.
  along = tangents;
  find_normal();
}

// Expects unit tangents; if they are parallel, there is no normal. The first is then turned within
// the tangent plane until it is perpendicular to the second: (0.6, 0.8, 0) beside (0, 1, 0) gives
// the normal (0, 0, 1) and becomes (1, 0, 0).
void HXL3_located_place::find_normal() {
  normal = cross(tangents[0], tangents[1]);
  if (!(make_unit(normal) > HXL3_singular)) is_defined_ = false;
  tangents[0] = cross(tangents[1], normal);
}

// --- Derivatives of an equation ---

void HXL3_located_place::change(HXL3_equation& equation, const vector& v, const HXL3_vec_3d& by) const {
  for (int i = 0; i < 3; ++i) equation.change(place_.numbers[i], dot(by, v.by_number[i]));
}

void HXL3_located_place::push(HXL3_equation& equation, const HXL3_vec_3d& by_point) const {
  equation.push(place_.end, point.now, by_point);
  change(equation, point, by_point);
}

void HXL3_located_place::turn(HXL3_equation& equation, const vector& direction,
                              const HXL3_vec_3d& by_direction) const {
  // A small rotation w changes the direction d by w x d. Its dot product with the derivative
  // equals w dotted with d x by_direction, which is the torque passed here.
  equation.turn(place_.end, cross(direction.now, by_direction));
  change(equation, direction, by_direction);
}

// Equations stated earlier keep their derivatives by this parameter, so hold it before stating
// those that shall not depend on it.
void HXL3_located_place::hold(int parameter) {
  for (vector* each : {&point, &tangents[0], &tangents[1], &normal, &along[0], &along[1]})
    each->by_number[parameter] = {};
}

// --- Equations ---

bool HXL3_state_edge(HXL3_equation& equation, const HXL3_row_place& place, HXL3_located_place& now,
                     int parameter, double pull) {
  const HXL3_row_value& t = place.numbers[parameter];
  if (!place.has_parameters() || t.range().periodic) return false;
  // The speed turns a parameter difference into a length, and must be read before hold() clears
  // it. With a speed of 10 and a range from 0 to 1, t = 0.5 is 5 short of the upper end, so no
  // edge is stated.
  const double speed = length(now.point.by_number[parameter]);
  const double beyond = speed * (t.value() - (pull > 0.0 ? t.range().high : t.range().low));
  if (!HXL3_is_zero_length(beyond)) return false;
  equation.residual = beyond;
  equation.change(t, speed);
  now.hold(parameter);
  return true;
}

void HXL3_state_offset(HXL3_equation& equation, const HXL3_located_place& from, const HXL3_located_place& to,
                       const HXL3_vector_at& along, double sign) {
  // From (0, 0, 0) to (3, 4, 0) along (0, 1, 0), the residual is 4, or -4 with sign -1.
  const HXL3_vec_3d offset = sign * (to.point.now - from.point.now), by_point = sign * along.vector.now;
  equation.residual = dot(offset, along.vector.now);
  to.push(equation, by_point);
  from.push(equation, -by_point);
  along.place.turn(equation, along.vector, offset);
}

void HXL3_state_offset_across(HXL3_equation& equation, const HXL3_located_place& from,
                              const HXL3_located_place& to, const HXL3_vector_at& a,
                              const HXL3_vector_at& b) {
  // The cross product isn't made a unit vector, so the residual is the offset times the sine
  // between a and b. The turns below follow from the triple product, which stays the same when its
  // factors are rotated.
  const HXL3_vec_3d offset = to.point.now - from.point.now, along = cross(a.vector.now, b.vector.now);
  equation.residual = dot(offset, along);
  to.push(equation, along);
  from.push(equation, -along);
  a.place.turn(equation, a.vector, cross(b.vector.now, offset));
  b.place.turn(equation, b.vector, cross(offset, a.vector.now));
}

void HXL3_state_cosine(HXL3_equation& equation, const HXL3_vector_at& a, const HXL3_vector_at& b) {
  equation.residual = dot(a.vector.now, b.vector.now);
  a.place.turn(equation, a.vector, b.vector.now);
  b.place.turn(equation, b.vector, a.vector.now);
}
