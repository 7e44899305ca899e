/*
 * Decides which dimensions the application may make between two geometries, or between two and a
 * mirror plane. Sets of kinds, held as bits, answer most questions by a single lookup. The general
 * check first rules out nulls and unsuitable nodes, then matches the dimension type with the pair
 * of kinds, and last asks the application where the dimension ends on each side. Nothing is stored
 * or changed here, so the checks can run in any number and order.
 */
#include "driver/accepted_dimensions.h"

#include "model/dimension_help_points.h"
#include "model/frustum.h"
#include "nodes/g_node.h"

namespace {

using enum HXL3_g_node_type;

// A geometry counts here as what the application declared it to be.
class kind_set {
 public:
  // The fold over | needs at least one kind; an empty list doesn't compile.
  constexpr explicit kind_set(auto... kinds) : bits((HXL3_kind_bit(kinds) | ...)) {}
  constexpr bool has(HXL3_g_node_type kind) const { return (bits & HXL3_kind_bit(kind)) != 0; }
  bool has(const HXL3_g_node& g) const { return has(g.geometry->declared_kind()); }
  bool has_both(const HXL3_g_node& a, const HXL3_g_node& b) const { return has(a) && has(b); }

 private:
  std::uint32_t bits;
};

constexpr kind_set curves(line, circle, ellipse, parametric_curve, spline_curve);
constexpr kind_set surfaces(plane, cylinder, sphere, torus, cone, sweep_surface, parametric_surface);
constexpr kind_set flat(line, plane);
constexpr kind_set directed(line, circle, ellipse, plane, cylinder, torus, cone, sweep_surface);
constexpr kind_set centred(point, sphere, line, circle, ellipse, cylinder, cone);
constexpr kind_set with_radius(circle, ellipse, cylinder, sphere, torus, cone);
// Two of the same kind from this set can't be made coincident, though a point can still lie on
// either.
constexpr kind_set evaluated(parametric_curve, spline_curve, sweep_surface, parametric_surface);
constexpr kind_set mirrored(point, line, circle, ellipse, plane, cylinder, sphere, torus, cone);

bool is_geometric(const HXL3_g_node* g) {
  return g && (curves.has(*g) || surfaces.has(*g) || g->geometry->declared_kind() == point);
}

// The order of arguments matters: a surface given first falls to the default and is refused, so
// callers try both orders.
bool can_lie_in(HXL3_g_node_type curve, HXL3_g_node_type surface) {
  switch (curve) {
    case line: return kind_set(plane, cylinder, sweep_surface).has(surface);
    case circle: return kind_set(plane, cylinder, sphere).has(surface);
    default: return false;
  }
}

// Two planes pass by the second test, two spline curves fail there. A sphere and a circle pass
// only by the last call, with the circle as the curve.
bool can_coincide(HXL3_g_node_type a, HXL3_g_node_type b) {
  if (a == point || b == point) return true;
  if (a == b) return !evaluated.has(a);
  return can_lie_in(a, b) || can_lie_in(b, a);
}

bool can_touch(const HXL3_g_node& a, const HXL3_g_node& b) {
  const auto has_extent = [](const HXL3_g_node& g) { return curves.has(g) || surfaces.has(g); };
  return has_extent(a) && has_extent(b) && !flat.has_both(a, b);
}

// An angle without an axis is accepted; one that has an axis needs a direction from it.
bool has_directed_axis(void* application_pointer) {
  const HXL3_g_node* axis = HXL3_frustum::HXL3_angle_axis(application_pointer);
  return !axis || directed.has(*axis);
}

bool are_kinds_accepted(void* application_pointer, const HXL3_g_node& g1, const HXL3_g_node& g2,
                        HXL3_d_type type) {
  switch (type) {
    case HXL3_DISTANCE: return true;
    case HXL3_ANGLE: return directed.has_both(g1, g2) && has_directed_axis(application_pointer);
    case HXL3_CONCENTRIC: return centred.has_both(g1, g2);
    case HXL3_PARALLEL:
    case HXL3_PERPENDICULAR: return directed.has_both(g1, g2);
    case HXL3_COINCIDENT: return can_coincide(g1.geometry->declared_kind(), g2.geometry->declared_kind());
    case HXL3_TANGENT: return can_touch(g1, g2);
    case HXL3_EQUAL_RADIUS: return with_radius.has_both(g1, g2);
    // Only the first node is asked for parameters, so swapping the two can change the answer.
    case HXL3_DEPENDENCE: return g1.n_parameters() > 0;
    default: return false;
  }
}

// Where the two must touch, the dimension can't end at a centre.
bool can_end_on(void* application_pointer, const HXL3_g_node& end, HXL3_d_type type,
                const HXL3_g_node& other) {
  // The choice goes by the solving kinds, unlike the kind sets, which use the declared ones. The
  // point itself is dropped; only the returned status counts.
  switch (HXL3_help_point_class(end.geometry->solving_kind(), type, other.geometry->solving_kind())) {
    case HXL3_help_need::ruling_point:
    case HXL3_help_need::contact_point: {
      HXL3_vec_3d where;
      return HXL3_frustum::HXL3_dimension_point(where, application_pointer, end.application_pointer()) !=
             HXL3_DIM_TO_CENTRE;
    }
    default: return true;
  }
}

}  // namespace

bool HXL3_dimension_is_valid(void* application_pointer, const HXL3_g_node* g1, const HXL3_g_node* g2,
                             HXL3_d_type type) {
  // The null tests must stay in front, as the later calls dereference both nodes. The end test
  // runs once for each side, with the roles exchanged.
  return application_pointer && is_geometric(g1) && is_geometric(g2) && g1 != g2 &&
         are_kinds_accepted(application_pointer, *g1, *g2, type) &&
         can_end_on(application_pointer, *g1, type, *g2) && can_end_on(application_pointer, *g2, type, *g1);
}

bool HXL3_symmetric_dimension_is_valid(const HXL3_g_node* g1, const HXL3_g_node* g2,
                                       const HXL3_g_node* mirror, HXL3_d_type type) {
  // Testing the first against the mirrored kinds is enough, since the second must be of the same
  // kind: two circles pass, a circle and an ellipse don't.
  return type == HXL3_SYMMETRIC && g1 && g2 && mirror && g1 != g2 && g1 != mirror && g2 != mirror &&
         mirror->geometry->declared_kind() == plane && mirrored.has(*g1) &&
         g1->geometry->declared_kind() == g2->geometry->declared_kind();
}
