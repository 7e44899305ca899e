/*
 * Moves one body so that its constraints to known geometry are met, or puts it back where it was.
 * HXL3_place_in_closed_form tries to read the body as a point and intersect its loci; otherwise it
 * settles the radius, states the constraints as conditions and runs a table of strategies on them.
 * The strategies move the geometry in place, so whoever compares places must note the start first.
 * After a placement the constraints are checked, and a single unmet one undoes it.
 * HXL3_visit_places instead repeats the forms that don't iterate, to go through the combinations
 * of branches.
 */
#include "closed_forms/closed_form.h"

#include <algorithm>
#include <cmath>

#include "closed_forms/body_conditions.h"
#include "closed_forms/branch_record.h"
#include "closed_forms/motion_iteration.h"
#include "closed_forms/point_resolver.h"
#include "closed_forms/rigid_placement.h"
#include "foundation/strategies.h"
#include "linked/linked_bodies.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"

namespace {

using answer = std::optional<HXL3_placed>;  // none: the next form may find a place

// The strategies share this. The first one may leave a far place, which the iteration has to beat
// and the last one falls back on.
struct problem {
  const HXL3_body_conditions& conditions;
  std::optional<HXL3_transform_3d> far_place = {};
};

void move(HXL3_g_node& body, const HXL3_transform_3d& motion) {
  if (!motion.is_identity(HXL3_strict)) body.geometry->apply_current(motion);
  HXL3_let_members_follow({{&body}});
}

// --- The closed forms ---

// Of a point.
answer intersect_loci(HXL3_g_node& point, HXL3_point_resolver& loci, bool may_have_freedom,
                      HXL3_branch_record* branches = nullptr) {
  // Read before the search, because afterwards the same call gives the place that was found.
  const HXL3_vec_3d start = loci.point();
  const HXL3_placed found = loci.find(may_have_freedom, branches);
  if (found == HXL3_placed::there)
    point.geometry->apply_current(HXL3_transform_3d::translation_between(start, loci.point()));
  return found;
}

answer rotate_then_translate(problem& p) {
  const auto [found, motion, is_far] = HXL3_find_rigid_placement(p.conditions);
  if (found == HXL3_placed::there) move(p.conditions.body, motion);
  // Kept as a whole transform and not as a motion, so it still holds after the iteration has moved
  // the body.
  if (is_far && p.conditions.reach == HXL3_reach::anywhere)
    p.far_place = motion * p.conditions.body.geometry->current_transform();
  return found;
}

// A place with another rotation has to be clearly nearer than one that a translation alone reaches.
answer iterate_motion(problem& p) {
  HXL3_g_node& body = p.conditions.body;
  // Taken before the iteration moves the body, so that a place times this is the motion from the
  // start.
  const HXL3_transform_3d back = body.geometry->current_transform().inverse();
  const answer found = HXL3_iterate_motion(p.conditions);
  if (found == HXL3_placed::there) HXL3_let_members_follow({{&body}});
  const auto way = [&](const HXL3_transform_3d& place) {
    return HXL3_motion_length(place * back, body, p.conditions.greatest_distance_to_known());
  };
  // With a far place in hand, even a failed iteration becomes an empty answer, which leads on to
  // the far place. The body needn't be put back for that, since its transform is then set as a
  // whole. Without a far place the result of the iteration stands as it is.
  const bool is_worse =
      p.far_place && (found != HXL3_placed::there ||
                      way(body.geometry->current_transform()) >= HXL3_clearly_less * way(*p.far_place));
  return is_worse ? std::nullopt : found;
}

answer translate_far(problem& p) {
  p.conditions.body.geometry->set_transform(*p.far_place);
  HXL3_let_members_follow({{&p.conditions.body}});
  return HXL3_placed::there;
}

// Neither a radius nor parameters of contacts.
bool is_only_motion_unknown(const problem& p) {
  // If either is unknown, the first form is skipped. Then there is no far place either, and only
  // the iteration is left.
  return !p.conditions.has_free_radius && p.conditions.contacts.empty();
}
bool has_far_place(const problem& p) { return p.far_place.has_value(); }

// The order matters: the last entry depends on what the first has stored, and the iteration
// compares itself with it.
constexpr HXL3_strategy<problem, answer> closed_forms[] = {
    // Directions and points determine the rotation. Then planes, lines and distances determine the
    // translation.
    {"rotation, then translation", is_only_motion_unknown, rotate_then_translate},
    // Rotation and translation depend on each other.
    {"iteration of the motion", HXL3_always, iterate_motion},
    {"distant translation", has_far_place, translate_far},
};

bool is_placed(const answer& found) { return found == HXL3_placed::there; }

answer place_by_forms(const HXL3_body_conditions& conditions) {
  // A new problem for each call, so a far place found with the axes as they were can't be taken
  // for one with parallel axes.
  problem p{conditions};
  return HXL3_run_strategies(closed_forms, p, is_placed);
}

// Nearly parallel axes pass each other far away. So there may be a nearer place, or a place at all, where
// they are parallel. It is preferred unless it is clearly farther.
answer place_nearest(HXL3_body_conditions& conditions) {
  if (!conditions.has_nearly_parallel_axes()) return place_by_forms(conditions);
  HXL3_g_node& body = conditions.body;
  const HXL3_geometry_change start = body.geometry->current_change();
  const double size = conditions.greatest_distance_to_known();
  const auto way = [&] {
    return HXL3_motion_length(body.geometry->current_transform() * start.motion.inverse(), body, size);
  };
  const answer found = place_by_forms(conditions);
  // A definite answer other than a place ends the search; only an empty one or a place is worth a
  // second try.
  if (found && found != HXL3_placed::there) return found;
  // The length that the parallel place has to keep to: that of the first place, or without one a
  // share of the size.
  const double longest = found ? way() : HXL3_clearly_less * size;
  // A body that has hardly moved can't be placed any nearer.
  if (longest <= HXL3_linear_resolution()) return found;
  const HXL3_geometry_change reached = body.geometry->current_change();
  // The second try must begin where the first did, since the forms move the body from where it is.
  HXL3_put(body, start);
  conditions.make_axes_parallel();
  // The margin lets the parallel place win a tie: if both ways are 10 long, it is taken.
  if (place_by_forms(conditions) == HXL3_placed::there && way() < (1.0 + HXL3_small_fraction) * longest)
    return HXL3_placed::there;
  HXL3_put(body, reached);
  return found;
}

// --- The radius comes first, since distances depend on it ---

// Returns false if the radius can't have its target value, or has two.
bool take_stated_radius(HXL3_g_node& body) {
  for (const HXL3_hr_node& entry : body.radius_entries)
    if (const HXL3_r_node& asked = entry.r_node;
        body.geometry->has_radius() && !asked.variable_link && !asked.is_set_aside())
      body.geometry->move_radius_to(asked.required_value());
  // A second pass, because a later entry may have undone an earlier one. Entries that ask for 5
  // and 8 leave the radius at 8, and the first is then found unsatisfied.
  for (const HXL3_hr_node& entry : body.radius_entries)
    if (!entry.r_node.is_satisfied()) return false;
  return true;
}

// From a circle, cylinder or sphere with which it shall coincide.
bool take_equal_radius(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints) {
  const auto equal = std::ranges::find_if(constraints, &HXL3_d_node::implies_equal_radii);
  if (equal == constraints.end()) return false;
  body.geometry->move_radius_to((*equal)->other_end(&body)->geometry->radius());
  return true;
}

answer place(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, HXL3_reach reach) {
  if (!body.as_set_g_node() && !take_stated_radius(body)) return {};
  // The order counts: take_equal_radius changes the radius, so it may only run if the radius is
  // free. Once it has taken one, the radius is no longer an unknown.
  const bool is_radius_free = HXL3_may_have_any_radius(body) && !take_equal_radius(body, constraints);
  // The radius of a body that may be loose only changes if there is no place otherwise.
  for (const bool does_grow : {false, true}) {
    // A fixed radius gets only the first pass, and a free one with only_place just the second. A
    // free one with a wider reach gets both, the unchanged radius first.
    if (does_grow ? !is_radius_free : is_radius_free && reach == HXL3_reach::only_place) continue;
    HXL3_body_conditions conditions(body, constraints, reach);
    if (!conditions.read() || (does_grow && !conditions.add_radius())) return {};
    if (const answer found = place_nearest(conditions)) return found;
  }
  return {};
}

bool place_on_branch(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                     HXL3_branch_record& branches) {
  HXL3_body_conditions conditions(body, constraints, HXL3_reach::only_place);
  if (!conditions.read() || !conditions.contacts.empty()) {
    // Contacts would need an iteration, so the list of places can't be complete. This makes
    // HXL3_visit_places give up.
    branches.miss_some();
    return false;
  }
  const HXL3_rigid_placement found = HXL3_find_rigid_placement(conditions, &branches);
  if (found.found == HXL3_placed::there) move(body, found.motion);
  return found.found == HXL3_placed::there;
}

// The position stays and only the direction is reversed, so a plane or circle covers the same
// points as before.
void turn_over(HXL3_geometry& g) {
  const HXL3_vec_3d at = g.position();
  const HXL3_dir_3d now = g.direction();
  g.apply_current(HXL3_transform_3d::align(at, now, at, -now));
}

}  // namespace

std::optional<HXL3_placed> HXL3_place_in_closed_form(HXL3_g_node& body,
                                                     std::span<HXL3_d_node* const> constraints,
                                                     bool may_be_loose, bool may_be_far) {
  const HXL3_reach reach = may_be_far     ? HXL3_reach::anywhere
                           : may_be_loose ? HXL3_reach::near
                                          : HXL3_reach::only_place;
  const HXL3_geometry_change before = body.geometry->current_change();
  std::optional<HXL3_point_resolver> point = HXL3_point_resolver::read(body, constraints);
  // Asked before anything moves, since the test only holds while the axes aren't parallel yet.
  const bool makes_parallel = !point && !may_be_loose && std::ranges::any_of(constraints, [](const auto* d) {
    return HXL3_comes_side_by_side(*d);
  });
  answer found = point ? intersect_loci(body, *point, may_be_loose) : place(body, constraints, reach);
  // Once axes are parallel, the body may have to rotate again.
  if (makes_parallel && found == HXL3_placed::there) found = place(body, constraints, reach);
  // Constraints that the placement of the ends already settles are marked without being measured;
  // the others have to prove satisfied.
  const auto is_met = [&](HXL3_d_node* d) {
    if (!HXL3_asks_for_more(*d)) {
      d->mark_satisfied_by_ends();
      return true;
    }
    if (!d->is_satisfied()) return false;
    d->mark_satisfied();
    return true;
  };
  // Needs its own test, as constraints that aren't measured would pass at an infinite place too.
  const bool is_somewhere =  // a distance may be without end
      std::isfinite(length(body.geometry->current_transform().translation));
  if (is_placed(found) && is_somewhere && std::ranges::all_of(constraints, is_met)) {
    if (point) HXL3_note_strategy("intersection of loci", true);
    return found;
  }
  HXL3_put(body, before);
  if (found != HXL3_placed::there) return found;
  // Here a place was found but didn't pass the checks. For a point that is final; for other bodies
  // the answer stays open.
  return point ? std::optional(HXL3_placed::lost) : std::nullopt;
}

// Calls visit with the body at each place found. False means that there may be more places than
// were visited. The body isn't put back at the end.
bool HXL3_visit_places(HXL3_g_node& g, std::span<HXL3_d_node* const> constraints,
                       const std::function<void()>& visit) {
  if (HXL3_may_have_any_radius(g)) return false;
  const HXL3_geometry_change start = g.geometry->current_change();
  HXL3_branch_record branches;
  do {
    // Each run starts from the same place, so that the nearer and the other branch mean the same
    // in all runs. With two choices the runs take nearer-nearer, nearer-other, other-nearer and
    // other-other.
    g.geometry->set_change(start);
    if ((g.type == HXL3_g_node_type::plane || g.type == HXL3_g_node_type::circle) && branches.takes_other())
      turn_over(*g.geometry);
    std::optional<HXL3_point_resolver> point = HXL3_point_resolver::read(g, constraints);
    const bool is_there = point ? intersect_loci(g, *point, false, &branches) == HXL3_placed::there
                                : place_on_branch(g, constraints, branches);
    if (!branches.knows_all()) return false;
    if (is_there) visit();
  } while (branches.begin_next_run());
  return true;
}

// True if a constraint has to be measured after the placement, false if placing its ends is
// enough.
bool HXL3_asks_for_more(const HXL3_d_node& d) {
  if (d.joins_points() && d.type_class() == HXL3_DISTANCE_LIKE) return d.variable_link;
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  const auto has_no_direction = [](const HXL3_geometry& g) {
    if (!g.has_direction()) return false;
    const HXL3_dir_3d& drawn = g.source_data().direction;
    // A unit direction gives 1 and a zero one 0. The comparison is negated so that a NaN, which
    // fails it, also counts as no direction.
    return !(dot(drawn, drawn) > 0.5);  // or it is no number
  };
  if (d.variable_link || d.dimension_data()->surface_orientation() || has_no_direction(g1) ||
      has_no_direction(g2) || g1.n_parameters() > 0 || g2.n_parameters() > 0)
    return true;
  switch (d.dimension_type()) {
    case HXL3_PARALLEL:
    case HXL3_CONCENTRIC: return d.dimension_data()->alignment();  // an iteration may end at either sense
    case HXL3_COINCIDENT: return d.is_radius_coincidence() || d.is_curved_coincidence();
    case HXL3_DISTANCE: {
      // Two planes at a plain distance need no measuring, but they do once a half space is given
      // for either.
      const bool are_planes = g1.is_plane() && g2.is_plane();
      const bool has_sides = d.dimension_data()->half_space(g1) || d.dimension_data()->half_space(g2);
      const bool lean = g1.has_axis() && g2.has_axis() && !HXL3_directions_parallel(g1, g2);
      return lean || g1.has_radius() || g2.has_radius() || d.common_plane() ||
             (g1.is_surface() && g2.is_surface() && (!are_planes || has_sides));
    }
    default: return true;
  }
}

bool HXL3_comes_side_by_side(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  return (d.is_dimension(HXL3_DISTANCE) || d.is_dimension(HXL3_TANGENT)) && g1.has_axis() && g2.has_axis() &&
         !HXL3_directions_parallel(g1, g2) && d.implies_parallel();
}
