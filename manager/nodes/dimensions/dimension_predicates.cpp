#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/parameter.h"
#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"

// What a dimension means for the geometry at its ends. Nearly all of it follows from the kinds of the two
// ends.

namespace {

using kind = HXL3_g_node_type;

constexpr std::uint32_t bits(std::same_as<kind> auto... kinds) { return (HXL3_kind_bit(kinds) | ...); }

constexpr std::uint32_t has_radius = bits(kind::circle, kind::cylinder, kind::sphere);
constexpr std::uint32_t has_direction =
    bits(kind::line, kind::circle, kind::plane, kind::cylinder, kind::sweep_surface);

// Whether the two are of these kinds, in either order.
bool are(const HXL3_g_node& a, std::uint32_t kinds1, const HXL3_g_node& b, std::uint32_t kinds2) {
  return (a.has_type(kinds1) && b.has_type(kinds2)) || (a.has_type(kinds2) && b.has_type(kinds1));
}
bool are_both(const HXL3_g_node& a, const HXL3_g_node& b, std::uint32_t kinds) {
  return are(a, kinds, b, kinds);
}

// Geometry without a radius that fits into one another lies together where its centres do.
bool HXL3_concentricity_counts_as_coincident(const HXL3_g_node& a, const HXL3_g_node& b) {
  if (a.has_type(has_radius) || b.has_type(has_radius)) return false;
  return are(a, bits(kind::point), b, ~0u) ||
         are(a, bits(kind::line), b, bits(kind::line, kind::plane, kind::sweep_surface)) ||
         are_both(a, b, bits(kind::plane));
}

// What lies together has one centre, unless the radii come between.
bool HXL3_coincidence_counts_as_concentric(const HXL3_g_node& a, const HXL3_g_node& b) {
  return HXL3_concentricity_counts_as_coincident(a, b) ||
         are_both(a, b, bits(kind::circle, kind::cylinder)) || are_both(a, b, bits(kind::sphere));
}

bool have_directions(const HXL3_g_node& a, const HXL3_g_node& b) {
  return a.has_type(has_direction) && b.has_type(has_direction);
}

}  // namespace

// --- Coincident and concentric ---

bool HXL3_d_node::is_coincident() const {
  return is_dimension(HXL3_COINCIDENT) ||
         (is_dimension(HXL3_CONCENTRIC) && HXL3_concentricity_counts_as_coincident(*g_node_1(), *g_node_2()));
}

bool HXL3_d_node::is_concentric() const {
  return is_dimension(HXL3_CONCENTRIC) ||
         (is_dimension(HXL3_COINCIDENT) && HXL3_coincidence_counts_as_concentric(*g_node_1(), *g_node_2()));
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

// Besides the axes or centres. A circle lies on a sphere where it is a section of it; all others have equal
// radii, and circles lie in one plane.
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

// --- A constraint without a value ---

bool HXL3_d_node::has_value() const { return HXL3_dimension_type::of(dimension_type()).has_value; }
bool HXL3_d_node::is_logical() const { return HXL3_dimension_type::of(dimension_type()).is_logical; }

// --- What it says about the directions of its ends ---

namespace {

using directions = HXL3_implied_directions;

// Of what has directions, and lies together or has one centre. A plane is directed as its normal: what lies
// in it is perpendicular, except a circle, which then has the same normal.
directions directions_together(const HXL3_d_node& d) {
  const HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
  const bool lies_together = d.is_coincident();
  if (!lies_together && !d.is_concentric()) return directions::free;
  if (g1.has_type(bits(kind::plane)) == g2.has_type(bits(kind::plane))) return directions::parallel;
  const bool has_circle = g1.has_type(bits(kind::circle)) || g2.has_type(bits(kind::circle));
  return lies_together && has_circle ? directions::parallel : directions::perpendicular;
}

// Of several angles that contradict each other, it isn't up to one of them.
bool is_angled(const HXL3_g_node& circle, const HXL3_g_node& plane) {
  bool has_angle = false;
  for (const HXL3_h_node& half : circle.h_nodes) {
    const HXL3_d_node& d = half.d_node();
    double value = 0.0;
    if (half.partner()->owner() != &plane || !d.is_dimension(HXL3_ANGLE) || !d.stated_value(value)) continue;
    if (HXL3_is_zero_angle(std::sin(value))) return false;
    has_angle = true;
  }
  return has_angle;
}

// At a distance from a plane a circle counts as its axis, which runs along the plane. But it can also lie
// flat, if other constraints ask for that, or it does or nearly does now.
directions directions_apart(const HXL3_d_node& d, const HXL3_g_node& circle, const HXL3_g_node& plane) {
  if (d.depends_on(circle)) return directions::free;
  const bool is_upright = is_angled(circle, plane);
  const double sine = HXL3_direction_sine(*circle.geometry, *plane.geometry);
  const bool is_flat = HXL3_is_zero_angle(sine) || (!is_upright && sine < HXL3_small_fraction);
  return is_flat ? directions::parallel : directions::perpendicular;
}

// Axes that are nearly parallel cross each other far off, and may pass there at another distance than where
// they are. It would take a long way to change that, where a slight turn brings them side by side.
bool belong_side_by_side(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  HXL3_dir_3d normal;
  const double sine = normalise(cross(g1.direction(), g2.direction()), normal);
  if (sine > HXL3_small_fraction || sine <= HXL3_angular_resolution()) return false;
  double asked = 0.0;
  if (!d.required_value(asked, true)) return false;
  asked = std::abs(asked);
  const HXL3_vec_3d way = g2.position() - g1.position();
  const double beside = length(HXL3_offset_between_axes(g1, g2));
  const double shift = std::abs(std::abs(dot(way, normal)) - asked);
  return std::abs(beside - asked) < HXL3_clearly_less * shift && sine * beside < HXL3_small_fraction * shift;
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
  if (const directions known = directions_together(*this); known != directions::free)
    return known == directions::parallel;
  return type_class() == HXL3_DISTANCE_LIKE && are_both(g1, g2, bits(kind::plane));
}

HXL3_implied_directions HXL3_d_node::implied_directions() const {
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  if (!have_directions(g1, g2)) return directions::free;
  if (const directions known = directions_together(*this); known != directions::free) return known;
  return type_class() == HXL3_DISTANCE_LIKE ? directions_implied_by_distance() : directions::free;
}

HXL3_implied_directions HXL3_d_node::directions_implied_by_distance() const {
  const HXL3_g_node &g1 = *g_node_1(), &g2 = *g_node_2();
  if (are(g1, bits(kind::circle), g2, bits(kind::plane)))
    return directions_apart(*this, g1.geometry->is_plane() ? g2 : g1, g1.geometry->is_plane() ? g1 : g2);
  if (are(g1, HXL3_axial_kinds | bits(kind::sweep_surface), g2, bits(kind::plane)))
    return directions::perpendicular;
  const auto counts_as_axis = [this](const HXL3_g_node& end) {
    return end.has_type(HXL3_axial_kinds) || (end.has_type(bits(kind::circle)) && !depends_on(end));
  };
  if (counts_as_axis(g1) && counts_as_axis(g2) && belong_side_by_side(*this)) return directions::parallel;
  // Two planes, or two lines in a plane, have a distance only if they are parallel.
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

bool are_made_concentric(const HXL3_g_node& a, const HXL3_g_node& b) {
  for (const HXL3_h_node& half : a.h_nodes)
    if (half.partner()->owner() == &b && half.d_node().brings_axes_together()) return true;
  return false;
}

}  // namespace

bool HXL3_d_node::brings_axes_together() const {
  const HXL3_dimension_data* record = dimension_data();
  return is_concentric() || (record && record->images_coincide);
}

// What is concentric can only touch so, but for a ball: that rests on a ring above or below it.
bool HXL3_d_node::implies_equal_radii() {
  const HXL3_g_node &end1 = *g_node_1(), &end2 = *g_node_2();
  const HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
  if (!g1.has_declared_radius() || !g2.has_declared_radius()) return false;
  if (symmetry_plane()) return true;
  if (is_dimension(HXL3_TANGENT))
    return !are(end1, bits(kind::circle), end2, bits(kind::sphere)) && are_made_concentric(end1, end2);
  return is_dimension(HXL3_COINCIDENT) && g1.declared_kind() == g2.declared_kind();
}

HXL3_alignment HXL3_d_node::symmetry_sign() const {
  const HXL3_dimension_data* record = dimension_data();
  const HXL3_alignment asked = record ? record->alignment() : HXL3_ALIGNMENT_NOT_SPECIFIED;
  const bool has_sense = asked && (fixes_direction() || is_dimension(HXL3_SYMMETRIC));
  return has_sense ? asked : HXL3_ALIGNMENT_NOT_SPECIFIED;
}

bool HXL3_d_node::is_planar_angle() const {
  const HXL3_g_node* axis = is_dimension(HXL3_ANGLE) ? angle_axis() : nullptr;
  if (!axis) return false;
  // Nothing has turned the geometry out of the plane. The angle doesn't feel so small a lean, its sense
  // would.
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

// --- Which end can be placed by it ---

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
