#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/parameter.h"
#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"

// Classification of dimensions, mostly by the kinds of geometry at their ends.

namespace {

using kind = HXL3_g_node_type;

constexpr std::uint32_t bits(std::same_as<kind> auto... kinds) { return (HXL3_kind_bit(kinds) | ...); }

constexpr std::uint32_t has_radius = bits(kind::circle, kind::cylinder, kind::sphere);
constexpr std::uint32_t has_direction =
    bits(kind::line, kind::circle, kind::plane, kind::cylinder, kind::sweep_surface);

// Whether one is of the first kinds and the other of the second kinds.
bool are(const HXL3_g_node& a, std::uint32_t kinds1, const HXL3_g_node& b, std::uint32_t kinds2) {
  return (a.has_type(kinds1) && b.has_type(kinds2)) || (a.has_type(kinds2) && b.has_type(kinds1));
}
bool are_both(const HXL3_g_node& a, const HXL3_g_node& b, std::uint32_t kinds) {
  return are(a, kinds, b, kinds);
}

// Without radii, concentric geometry is coincident.
bool is_concentric_coincident(const HXL3_g_node& a, const HXL3_g_node& b) {
  if (a.has_type(has_radius) || b.has_type(has_radius)) return false;
  return are(a, bits(kind::point), b, ~0u) ||
         are(a, bits(kind::line), b, bits(kind::line, kind::plane, kind::sweep_surface)) ||
         are_both(a, b, bits(kind::plane));
}

// Coincident geometry has a common centre or axis, unless it touches round geometry.
bool is_coincident_concentric(const HXL3_g_node& a, const HXL3_g_node& b) {
  return is_concentric_coincident(a, b) || are_both(a, b, bits(kind::circle, kind::cylinder)) ||
         are_both(a, b, bits(kind::sphere));
}

bool have_directions(const HXL3_g_node& a, const HXL3_g_node& b) {
  return a.has_type(has_direction) && b.has_type(has_direction);
}

}  // namespace

// --- Coincident and concentric ---

bool HXL3_d_node::is_coincident() const {
  return is_dimension(HXL3_COINCIDENT) ||
         (is_dimension(HXL3_CONCENTRIC) && is_concentric_coincident(*g_node_1(), *g_node_2()));
}

bool HXL3_d_node::is_concentric() const {
  return is_dimension(HXL3_CONCENTRIC) ||
         (is_dimension(HXL3_COINCIDENT) && is_coincident_concentric(*g_node_1(), *g_node_2()));
}

bool HXL3_d_node::brings_centres_together() const {
  double value = 0.0;
  if (!is_dimension(HXL3_DISTANCE) || variable_link || !stated_value(value) || !HXL3_is_zero_length(value))
    return false;
  bool has_point = false;
  for (const HXL3_g_node* end : ends()) {
    const kind centre = end->geometry->centre_kind();
    if ((centre != kind::point && centre != kind::line) || !can_solve_end(*end)) return false;
    has_point |= centre == kind::point;
  }
  return has_point;
}

bool HXL3_d_node::joins_evaluated_axes() const {
  return HXL3_joins_evaluated_axes(dimension_type(), *g_node_1()->geometry, *g_node_2()->geometry);
}

// --- Contact with round geometry ---

bool HXL3_d_node::is_radius_coincidence() const {
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  return is_dimension(HXL3_COINCIDENT) && are_both(g1, g2, has_radius) &&
         !are(g1, bits(kind::cylinder), g2, bits(kind::sphere));
}

bool HXL3_d_node::is_curved_coincidence() const {
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  return is_dimension(HXL3_COINCIDENT) &&
         (are(g1, bits(kind::line), g2, bits(kind::circle, kind::sphere)) ||
          are(g1, bits(kind::plane), g2, bits(kind::cylinder, kind::sphere)) ||
          are(g1, bits(kind::cylinder), g2, bits(kind::sphere)));
}

bool HXL3_d_node::is_circle_on_plane_or_sphere() const {
  return is_coincident() &&
         are(*g_node_1(), bits(kind::circle), *g_node_2(), bits(kind::plane, kind::sphere));
}

// Apart from the axes or centres: a circle on a sphere has to be a section of the sphere. All others have
// equal radii, and circles lie in a common plane.
bool HXL3_d_node::radius_coincidence_ok() const {
  if (!is_radius_coincidence()) return true;
  const HXL3_geometry *g1 = g_node_1()->geometry.get(), *g2 = g_node_2()->geometry.get();
  if (g1->solving_kind() == kind::sphere) std::swap(g1, g2);
  const HXL3_vec_3d between_centres = g2->position() - g1->position();
  if (g1->solving_kind() != kind::sphere && g2->solving_kind() == kind::sphere)
    return is_zero(cross(g1->direction(), between_centres)) &&
           HXL3_equal_lengths(std::hypot(g1->radius(), length(between_centres)), g2->radius());
  const bool are_circles = g1->solving_kind() == kind::circle && g2->solving_kind() == kind::circle;
  return HXL3_equal_lengths(g1->radius(), g2->radius()) && (!are_circles || is_zero(between_centres));
}

double HXL3_d_node::circle_on_plane_or_sphere_distance() const {
  const bool circle_is_first = g_node_1()->has_type(bits(kind::circle));
  const HXL3_geometry &g1 = *g_node_1()->geometry, &g2 = *g_node_2()->geometry;
  const HXL3_geometry &circle = circle_is_first ? g1 : g2, &other = circle_is_first ? g2 : g1;
  if (other.is_plane()) return distance(circle.position(), other.closest_point_to(circle.position()));
  return radius_coincidence_ok() ? 0.0 : 3.0 * HXL3_linear_resolution();
}

// --- Values ---

bool HXL3_d_node::has_value() const { return HXL3_dimension_type::of(dimension_type()).has_value; }
bool HXL3_d_node::is_logical() const { return HXL3_dimension_type::of(dimension_type()).is_logical; }

// --- Implied relations between the directions of its ends ---

namespace {

using directions = HXL3_implied_directions;

// The relation for coincident and concentric geometry. The direction of a plane is its normal, so geometry in
// a plane is perpendicular to it, except for a circle, which has the same normal.
directions directions_if_coincident(const HXL3_d_node& d) {
  const HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
  const bool is_coincident = d.is_coincident();
  if (!is_coincident && !d.is_concentric()) return directions::free;
  if (g1.has_type(bits(kind::plane)) == g2.has_type(bits(kind::plane))) return directions::parallel;
  const bool has_circle = g1.has_type(bits(kind::circle)) || g2.has_type(bits(kind::circle));
  return is_coincident && has_circle ? directions::parallel : directions::perpendicular;
}

// Whether an angle dimension fixes the circle at an angle to the plane. If another one makes them parallel,
// the two are in conflict, and neither counts.
bool has_fixed_angle(const HXL3_g_node& circle, const HXL3_g_node& plane) {
  bool has_angle = false;
  for (const HXL3_h_node& half_edge : circle.h_nodes) {
    const HXL3_d_node& d = half_edge.d_node();
    double value = 0.0;
    if (half_edge.partner()->owner() != &plane || !d.is_dimension(HXL3_ANGLE) || !d.stated_value(value))
      continue;
    if (HXL3_is_zero_angle(std::sin(value))) return false;
    has_angle = true;
  }
  return has_angle;
}

// At a distance from a plane, the axis of a circle runs along the plane. But the circle is parallel to the
// plane if another constraint demands it, or if it already is, or nearly.
directions directions_at_distance(const HXL3_d_node& d, const HXL3_g_node& circle, const HXL3_g_node& plane) {
  if (d.depends_on(circle)) return directions::free;
  const bool has_angle = has_fixed_angle(circle, plane);
  const double sine = HXL3_direction_sine(*circle.geometry, *plane.geometry);
  const bool is_flat = HXL3_is_zero_angle(sine) || (!has_angle && sine < HXL3_small_fraction);
  return is_flat ? directions::parallel : directions::perpendicular;
}

// Nearly parallel axes may have their shortest distance far from the geometry. If a large translation would
// be needed to correct that distance, but only a small rotation to make the axes parallel, they become
// parallel.
bool become_parallel(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  HXL3_dir_3d normal;
  const double sine = normalise(cross(g1.direction(), g2.direction()), normal);
  if (sine > HXL3_small_fraction || sine <= HXL3_angular_resolution()) return false;
  double target = 0.0;
  if (!d.required_value(target, true)) return false;
  target = std::abs(target);
  const HXL3_vec_3d offset = g2.position() - g1.position();
  const double parallel_distance = length(HXL3_offset_between_axes(g1, g2));
  const double correction = std::abs(std::abs(dot(offset, normal)) - target);
  return std::abs(parallel_distance - target) < HXL3_clearly_less * correction &&
         sine * parallel_distance < HXL3_small_fraction * correction;
}

}  // namespace

bool HXL3_d_node::fixes_direction() const {
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  const auto is_directed = [](const HXL3_g_node& g) {
    return g.has_type(has_direction) || HXL3_has_evaluated_axis(*g.geometry);
  };
  if (!is_directed(g1) || !is_directed(g2)) return false;
  if (is_dimension(HXL3_PARALLEL) || joins_evaluated_axes()) return true;
  if (!have_directions(g1, g2)) return false;
  if (const directions known = directions_if_coincident(*this); known != directions::free)
    return known == directions::parallel;
  return type_class() == HXL3_DISTANCE_LIKE && are_both(g1, g2, bits(kind::plane));
}

HXL3_implied_directions HXL3_d_node::implied_directions() const {
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  if (!have_directions(g1, g2)) return directions::free;
  if (const directions known = directions_if_coincident(*this); known != directions::free) return known;
  return type_class() == HXL3_DISTANCE_LIKE ? directions_implied_by_distance() : directions::free;
}

HXL3_implied_directions HXL3_d_node::directions_implied_by_distance() const {
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  if (are(g1, bits(kind::circle), g2, bits(kind::plane)))
    return directions_at_distance(*this, g1.geometry->is_plane() ? g2 : g1,
                                  g1.geometry->is_plane() ? g1 : g2);
  if (are(g1, HXL3_axial_kinds | bits(kind::sweep_surface), g2, bits(kind::plane)))
    return directions::perpendicular;
  const auto counts_as_axis = [this](const HXL3_g_node& end) {
    return end.has_type(HXL3_axial_kinds) || (end.has_type(bits(kind::circle)) && !depends_on(end));
  };
  if (counts_as_axis(g1) && counts_as_axis(g2) && become_parallel(*this)) return directions::parallel;
  // A distance between two planes, or between two lines in a common plane, requires that they are parallel.
  const bool are_planes = are_both(g1, g2, bits(kind::plane));
  if ((!are_planes && !are_both(g1, g2, HXL3_axial_kinds)) || !can_solve_end(g1) || !can_solve_end(g2))
    return directions::free;
  const HXL3_dimension_data* record = dimension_data();
  const bool are_parallel = are_planes || common_plane() || (record && record->runs_side_by_side);
  return are_parallel ? directions::parallel : directions::free;
}

bool HXL3_d_node::can_become_parallel() const {
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  return type_class() == HXL3_DISTANCE_LIKE && !is_coincident() && !is_concentric() &&
         (are(g1, bits(kind::circle), g2, bits(kind::plane)) || are_both(g1, g2, HXL3_axial_kinds));
}

namespace {

bool have_concentric_constraint(const HXL3_g_node& a, const HXL3_g_node& b) {
  for (const HXL3_h_node& half_edge : a.h_nodes)
    if (half_edge.partner()->owner() == &b && half_edge.d_node().brings_axes_together()) return true;
  return false;
}

}  // namespace

bool HXL3_d_node::brings_axes_together() const {
  const HXL3_dimension_data* record = dimension_data();
  return is_concentric() || (record && record->images_coincide);
}

// Concentric geometry only touches if the radii are equal. The exception is a circle and a sphere: the sphere
// can rest on the circle. Congruent ellipses and tori have equal radii, too, but the radius of a cone depends
// on the point of its axis by which it is given.
bool HXL3_d_node::implies_equal_radii() {
  const HXL3_g_node &end1 = *g_node_1(), &end2 = *g_node_2();
  if (is_dimension(HXL3_TANGENT))
    return are_both(end1, end2, has_radius) && !are(end1, bits(kind::circle), end2, bits(kind::sphere)) &&
           have_concentric_constraint(end1, end2);
  const HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
  return (is_dimension(HXL3_COINCIDENT) || symmetry_plane()) && g1.has_declared_radius() &&
         g1.declared_kind() == g2.declared_kind() && g1.declared_kind() != kind::cone;
}

HXL3_alignment HXL3_d_node::symmetry_sign() const {
  const HXL3_dimension_data* record = dimension_data();
  const HXL3_alignment requested = record ? record->alignment() : HXL3_ALIGNMENT_NOT_SPECIFIED;
  const HXL3_geometry& first = *g_node_1()->geometry;
  const bool has_sense =
      requested && (is_dimension(HXL3_SYMMETRIC) ? first.has_axis() || first.is_plane() : fixes_direction());
  return has_sense ? requested : HXL3_ALIGNMENT_NOT_SPECIFIED;
}

bool HXL3_d_node::is_planar_angle() const {
  const HXL3_g_node* axis = is_dimension(HXL3_ANGLE) ? angle_axis() : nullptr;
  if (!axis) return false;
  // The ends have to lie in the plane of rotation. The tolerance is wide: a slight inclination hardly changes
  // the angle, but would change its sense.
  return std::ranges::all_of(ends(), [axis](const HXL3_g_node* end) {
    return std::abs(HXL3_direction_cosine(*axis->geometry, *end->geometry)) < HXL3_negligible;
  });
}

bool HXL3_d_node::turns_beyond_half() const {
  if (!is_dimension(HXL3_ANGLE) || !angle_axis() || variable_link) return false;
  const double resolution = HXL3_angular_resolution();
  return HXL3_wrap_periodic(dimension_data()->value(), 0.0, 2.0 * std::numbers::pi, resolution) >
         std::numbers::pi + resolution;
}

// --- What it constrains of an end ---

bool HXL3_d_node::depends_on(const HXL3_g_node& node) const {
  if ((&node != g_node_1() && &node != g_node_2()) || !depends_on_help_points()) return false;
  return is_dimension(HXL3_TANGENT) || is_dimension(HXL3_COINCIDENT) ||
         !dimension_data()->is_to_centre(*node.geometry);
}

bool HXL3_d_node::is_redundant_to(const HXL3_g_node& circle) const {
  return circle.has_type(bits(kind::circle)) && is_coincident() &&
         other_end(&circle)->has_type(bits(kind::plane, kind::circle, kind::sphere));
}

bool HXL3_d_node::can_solve_end(const HXL3_g_node& node) const {
  if (depends_on(node) || is_redundant_to(node)) return false;
  return !depends_on_help_points() || &node == g_node_1() || &node == g_node_2();
}
