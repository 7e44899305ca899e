/*
 * Restates constraints as a list of nodes, replacing or supplementing those that wouldn't show by
 * themselves all that they hold. For each constraint, state() chooses between passing on the
 * original, putting another kind in its place, and copying it along with the directions it
 * implies. state_radii() and state_held_members() add radii and the places of fixed members.
 * Results go into nodes_, and originals_ leads from each back to the constraint it stands for.
 * Nodes made here belong to lists_ and go with it; originals that are passed on don't.
 */
#include "linked/stated_constraints.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "foundation/globals.h"
#include "linked/linked_bodies.h"
#include "model/copy_geometry.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/copy_d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"

namespace {

constexpr std::uint32_t point_like =
    HXL3_kind_bit(HXL3_g_node_type::point) | HXL3_kind_bit(HXL3_g_node_type::sphere);

// The circle's axis runs through the centre of the sphere.
bool is_section_of_sphere(const HXL3_d_node& d) {
  const auto is_sphere = [](const HXL3_g_node* end) { return end->type == HXL3_g_node_type::sphere; };
  return d.is_circle_on_plane_or_sphere() && (is_sphere(d.g_node_1()) || is_sphere(d.g_node_2()));
}

// How far the centres of two round geometries are apart when one lies inside the other. None where both have
// the same radius.
std::optional<double> eccentricity(const HXL3_d_node& d) {
  // With radii of 10 and 6, a tangent leaves the centres 4 apart, a distance of 1 leaves 3, and a
  // distance of 4 leaves 0. An end that is measured to its centre counts with radius 0.
  const bool is_tangent = d.is_dimension(HXL3_TANGENT);
  const HXL3_dimension_data* data = d.dimension_data();
  double gap = 0.0;
  if (!data || (!is_tangent && !(d.is_dimension(HXL3_DISTANCE) && d.stated_value(gap)))) return {};
  const auto radius_of = [&](const HXL3_g_node* end) {
    const HXL3_geometry& g = *end->geometry;
    return is_tangent || !data->is_to_centre(g) ? g.radius_or_none() : 0.0;
  };
  const double room = std::abs(radius_of(d.g_node_1()) - radius_of(d.g_node_2()));
  if (room <= HXL3_linear_resolution()) return {};
  return room - std::abs(gap);
}

// The centres coincide, and the constraint holds them there: any displacement would change the distance in
// the same sense. That counts as long as neither radius is free.
bool rest_in_middle(const HXL3_d_node& d) {
  const std::optional<double> apart = eccentricity(d);
  const auto may_change = [](HXL3_g_node* end) {
    HXL3_g_node* body = HXL3_free_body_of(*end);
    return body && HXL3_may_have_any_radius(*body);
  };
  HXL3_g_node *end1 = d.g_node_1(), *end2 = d.g_node_2();
  double now = 0.0;
  // Stated values alone aren't enough: the geometries must also lie that way now. The measured
  // distance is read only if measuring succeeded.
  return apart && HXL3_is_zero_length(*apart) && end1->has_type(point_like | HXL3_axial_kinds) &&
         end2->has_type(point_like | HXL3_axial_kinds) && !may_change(end1) && !may_change(end2) &&
         HXL3_closest_distance(*end1->geometry, *end2->geometry, now, true, true) && HXL3_is_zero_length(now);
}

// A satisfied angle of 0 or 180 degrees takes two freedoms, but its gradient is 0.
bool is_closed(const HXL3_d_node& d) {
  // An angle with a variable or an axis of its own is left to its ordinary equation. For the
  // others, the sense must fit as well: 180 degrees has a cosine of -1, so the directions must be
  // opposed now, not merely parallel.
  double angle = 0.0;
  if (!d.is_dimension(HXL3_ANGLE) || d.variable_link || d.angle_axis() || !d.stated_value(angle))
    return false;
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  return HXL3_is_zero_angle(std::sin(angle)) && HXL3_directions_parallel(g1, g2) &&
         (std::cos(angle) > 0.0) == (HXL3_direction_cosine(g1, g2) > 0.0);
}

}  // namespace

// A distance counts only if one end is a point or a sphere. For two axes, centres together would
// say nothing about their directions; state() deals with those when they lie flat, and adds a
// parallel constraint.
bool HXL3_brings_centres_together(const HXL3_d_node& d) {
  double value = 0.0;
  if (d.brings_centres_together()) return true;
  return d.is_dimension(HXL3_DISTANCE) && !d.variable_link && d.stated_value(value) &&
         (d.g_node_1()->has_type(point_like) || d.g_node_2()->has_type(point_like)) && rest_in_middle(d);
}

// Tells how the two lie at present. As the axes are parallel, the distance from one axis to any
// point of the other will do.
bool HXL3_lies_within_other(const HXL3_d_node& d) {
  const HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
  if (!end1.has_type(HXL3_axial_kinds) || !end2.has_type(HXL3_axial_kinds)) return false;
  const HXL3_geometry &g1 = *end1.geometry, &g2 = *end2.geometry;
  const std::optional<double> apart = eccentricity(d);
  // A line on the wall of the bore can rotate in the tangent plane.
  const double widest = std::max(g1.radius_or_none(), g2.radius_or_none());
  // A line of radius 0 touching a bore of radius 10 has its axis 10 away, as far as the widest
  // radius, and is ruled out. A shaft of radius 6 is 4 away and counts.
  return apart && !HXL3_equal_lengths(*apart, widest) && parallel(g1.direction(), g2.direction()) &&
         HXL3_equal_lengths(HXL3_ray_3d(g1).distance_to_point(g2.position()), *apart);
}

HXL3_stated_constraints::~HXL3_stated_constraints() {
  for (HXL3_d_node& d : lists_.d_nodes) d.variable_link = nullptr;  // it belongs to the original
  lists_.unknown_g_nodes.destroy_nodes();                           // the places of fixed members
  lists_.d_nodes.destroy_nodes();
}

// The order of the cases matters, as the early ones return before a copy is made. One constraint
// can enter several nodes, all with the same original.
void HXL3_stated_constraints::state(HXL3_d_node& d, HXL3_alignment sense, bool lies_flat) {
  if (d.implies_equal_radii())
    enter(HXL3_make_d_node(*d.g_node_1(), *d.g_node_2(), HXL3_EQUAL_RADIUS, lists_.d_nodes), d);
  // Equal radii leave no room between the two, so coincidence takes the place of the tangent.
  if (d.is_dimension(HXL3_TANGENT) && d.implies_equal_radii())
    return enter(HXL3_make_d_node(*d.g_node_1(), *d.g_node_2(), HXL3_COINCIDENT, lists_.d_nodes), d);
  if (d.symmetry_plane() || d.is_dependence()) return state_as_it_is(d);
  if (d.is_dimension(HXL3_PARALLEL) || is_closed(d)) return make_implied_parallel(d, sense);
  if (d.is_dimension(HXL3_EQUAL_PARAMETER)) return state_as_it_is(d);
  // A distance at its extreme has no slope to hold the centres by, so a concentric constraint
  // replaces it. Where the two lie flat, it needs the parallel one beside it to hold the direction
  // too.
  const bool keeps_axis = lies_flat && rest_in_middle(d);
  if (keeps_axis || HXL3_brings_centres_together(d)) {
    enter(HXL3_make_d_node(*d.g_node_1(), *d.g_node_2(), HXL3_CONCENTRIC, lists_.d_nodes), d);
    if (keeps_axis) make_implied_parallel(d, sense);
    return;
  }
  if (HXL3_dimension_data* record = d.dimension_data(); lies_flat && record)
    record->contact = std::nullopt;  // it touches all along, not in one place
  auto* copy = new HXL3_copy_d_node(d, lists_.d_nodes);
  // Only borrowed from the original, which is why the destructor clears it before the copies are
  // destroyed.
  copy->variable_link = d.variable_link;
  enter(*copy, d);
  if (is_section_of_sphere(d))
    enter(HXL3_make_d_node(*d.g_node_1(), *d.g_node_2(), HXL3_CONCENTRIC, lists_.d_nodes), d);
  make_implied_directions(d, sense, lies_flat);
  // These are entered themselves, not as copies, but are traced back to the constraint that holds
  // them.
  for (HXL3_d_node* held : d.fixed_parameter_dimensions()) {
    nodes_.push_back(held);
    originals_[held] = &d;
  }
}

// At most one direction is added, and lying flat takes precedence over a perpendicular.
void HXL3_stated_constraints::make_implied_directions(HXL3_d_node& d, HXL3_alignment sense, bool lies_flat) {
  if (d.symmetry_plane()) return;
  if (lies_flat || d.implies_parallel())
    make_implied_parallel(d, sense);
  else if (d.implies_perpendicular())
    enter(HXL3_make_d_node(*d.g_node_1(), *d.g_node_2(), HXL3_PERPENDICULAR, lists_.d_nodes), d);
}

// A sign that the constraint itself asks for overrides the sense that the caller passes.
void HXL3_stated_constraints::make_implied_parallel(HXL3_d_node& d, HXL3_alignment sense) {
  const HXL3_alignment asked = d.symmetry_sign();
  enter(HXL3_make_d_node(*d.g_node_1(), *d.g_node_2(), HXL3_PARALLEL, lists_.d_nodes, asked ? asked : sense),
        d);
}

// Made in lists_ but not entered in nodes_, so it is there without being among the stated
// constraints. The destructor removes it with the others.
void HXL3_stated_constraints::measure_as_parallel(HXL3_d_node& d) {
  HXL3_make_d_node(*d.g_node_1(), *d.g_node_2(), HXL3_PARALLEL, lists_.d_nodes);
}

void HXL3_stated_constraints::state_radii(HXL3_g_node& body) {
  for (HXL3_hr_node& entry : body.radius_entries) state_as_it_is(entry.r_node);
}

// A fixed member of a set is tied to a fixed copy of its geometry, which stays where the member is
// now while the set may move. The present alignment is stated with it, so that the member can't
// satisfy the constraint turned round. No given constraint lies behind this one, so it is its own
// original.
void HXL3_stated_constraints::state_held_members(HXL3_set_g_node& set) {
  for (HXL3_g_node* member : set.own_members()) {
    if (!member->is_fixed()) continue;
    auto& place =
        *new HXL3_g_node(&lists_.unknown_g_nodes, std::make_unique<HXL3_copy_geometry>(*member->geometry));
    place.is_itself_fixed = true;
    const HXL3_alignment sense = HXL3_current_alignment(*member, place, HXL3_COINCIDENT);
    HXL3_d_node& stay = HXL3_make_d_node(*member, place, HXL3_COINCIDENT, lists_.d_nodes, sense);
    enter(stay, stay);
    make_implied_directions(stay, sense);
  }
}

// The node stays with its owner, not in lists_, and is its own original, so a lookup in originals_
// works for it as for the made ones.
void HXL3_stated_constraints::state_as_it_is(HXL3_v_node& v) {
  nodes_.push_back(&v);
  originals_[&v] = &v;
}

void HXL3_stated_constraints::enter(HXL3_d_node& made, HXL3_d_node& original) {
  nodes_.push_back(&made);
  originals_[&made] = &original;
}
