#include "place/place_body.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "foundation/bounding_box.h"
#include "linked/kept_places.h"
#include "linked/linked_bodies.h"
#include "linked/trial.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "place/direct_placement.h"
#include "place/open_sides.h"
#include "place/shift_across.h"
#include "place/single_body.h"
#include "place/single_point.h"

namespace {

bool are_axes_apart(const HXL3_d_node* d) {
  return (d->is_dimension(HXL3_DISTANCE) || d->is_dimension(HXL3_TANGENT)) &&
         d->g_node_1()->geometry->has_axis() && d->g_node_2()->geometry->has_axis();
}
bool are_parallel(const HXL3_d_node* d) {
  return HXL3_directions_parallel(*d->g_node_1()->geometry, *d->g_node_2()->geometry);
}

// Axes that lie side by side stay so if they can: as soon as they lean, they pass each other far off.
HXL3_placed place_alone(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size,
                        bool may_be_loose) {
  if (std::optional<HXL3_single_point> point = HXL3_single_point::read(body, constraints))
    return point->place(may_be_loose);
  if (!may_be_loose) return HXL3_single_body(body, constraints, size).place();
  std::vector<HXL3_d_node*> beside;
  std::ranges::copy_if(constraints, std::back_inserter(beside), [](const HXL3_d_node* d) {
    return are_axes_apart(d) && are_parallel(d) && !d->implies_parallel();
  });
  if (!beside.empty() &&
      HXL3_single_body(body, constraints, size, beside).place_loose() == HXL3_placed::there)
    return HXL3_placed::there;
  return HXL3_single_body(body, constraints, size).place_loose();
}

// Of where it is held: however large the model is, what is small turns on a short lever. What is held in one
// place has one as long as the way to those that hold it, if not only planes do: these have their point
// anywhere.
double size_of(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints) {
  HXL3_bounding_box own, near, all;
  for (const HXL3_d_node* d : constraints)
    for (HXL3_g_node* end : {d->g_node_1(), d->g_node_2()}) {
      const bool is_own = end->set_or_self() == &body;
      end->geometry->bounding_box(all);
      if (is_own || !end->geometry->is_plane()) end->geometry->bounding_box(near);
      if (is_own) end->geometry->bounding_box(own);
    }
  const auto is_wide = [](const HXL3_bounding_box& box) {
    return box.largest_extent() > HXL3_linear_resolution();
  };
  return HXL3_size_of(is_wide(own) ? own : is_wide(near) ? near : all);
}

// Axes that are led side by side aren't held there by that.
bool comes_side_by_side(const HXL3_d_node* d) {
  return are_axes_apart(d) && !are_parallel(d) && d->implies_parallel();
}

// Lines and planes, and what is round and has the radius that it shall have: from now on. Points have a way
// of their own.
bool become_rigid(HXL3_g_node& body) {
  if (body.type == HXL3_g_node_type::point || body.geometry->n_parameters() > 0 ||
      HXL3_may_have_any_radius(body))
    return false;
  bool is_as_large = true;
  for (const HXL3_hr_node& entry : body.radius_entries) {
    const HXL3_r_node& asked = entry.r_node;
    if (!asked.variable_link && !asked.is_set_aside()) body.geometry->move_radius_to(asked.required_value());
    is_as_large &= asked.is_met();
  }
  return is_as_large;
}

}  // namespace

bool HXL3_asks_for_more(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  if (d.variable_link || d.dimension_data()->surface_orientation()) return true;
  switch (d.dimension_type()) {
    case HXL3_PARALLEL:
    case HXL3_CONCENTRIC: return false;
    case HXL3_COINCIDENT: return d.is_radius_coincidence() || d.is_curved_coincidence();
    case HXL3_DISTANCE: {
      const bool are_planes = g1.is_plane() && g2.is_plane();
      const bool has_sides = d.dimension_data()->half_space(g1) || d.dimension_data()->half_space(g2);
      return g1.has_radius() || g2.has_radius() || d.common_plane() ||
             (g1.is_surface() && g2.is_surface() && (!are_planes || has_sides));
    }
    default: return true;
  }
}

namespace {

HXL3_placed place_from_here(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, bool may_be_loose) {
  HXL3_assume_open_sides(constraints);
  const bool is_led = !may_be_loose && std::ranges::any_of(constraints, comes_side_by_side);
  HXL3_set_g_node* const set = body.as_set_g_node();
  const HXL3_geometry_change before = body.geometry->current_change();
  if (!is_led && (set || (!may_be_loose && become_rigid(body))))
    if (const std::optional<HXL3_placed> direct = HXL3_place_directly(body, constraints, may_be_loose))
      return *direct;
  body.geometry->set_change(before);
  const double size = size_of(body, constraints);
  HXL3_placed found = place_alone(body, constraints, size, may_be_loose);
  if (found == HXL3_placed::there && is_led) found = place_alone(body, constraints, size, false);
  if (found != HXL3_placed::there) return found;
  if (set) set->rebase_free_members();
  // Sides and senses may be asked that it doesn't have here.
  for (HXL3_d_node* d : constraints) {
    if (!d->is_met_as_given()) return HXL3_placed::lost;
    d->remember_met();
  }
  return HXL3_placed::there;
}

}  // namespace

void HXL3_look_back(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints) {
  HXL3_geometry& g = *body.geometry;
  if (body.as_set_g_node() || !g.has_direction()) return;
  const HXL3_dir_3d now = g.direction(), drawn = g.step_motion().inverse().apply_to_direction(now);
  if (dot(now, drawn) >= 0.0) return;
  const HXL3_linked_bodies alone{{&body}, {constraints.begin(), constraints.end()}};
  HXL3_trial back(alone);
  g.apply_current(HXL3_transform_3d::rotation_about(
      g.position(), unit_or(cross(now, drawn), any_perpendicular(now)), 0.0, -1.0));
  for (HXL3_d_node* d : constraints) HXL3_read_sides(*d);
  back.keep(alone.hold());
}

// What had to turn, or found no place, may only have been drawn on the wrong side of a plane.
HXL3_placed HXL3_place_body(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, bool may_be_loose) {
  const HXL3_geometry_change before = body.geometry->current_change();
  const HXL3_placed found = place_from_here(body, constraints, may_be_loose);
  if (found == HXL3_placed::there) HXL3_look_back(body, constraints);
  if (found == HXL3_placed::loose || (found == HXL3_placed::there && !HXL3_has_turned(body, before)))
    return found;
  return HXL3_shift_across({{&body}, {constraints.begin(), constraints.end()}}, {&before, 1},
                           found == HXL3_placed::there)
             ? HXL3_placed::there
             : found;
}

bool HXL3_place_as_one(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints) {
  const HXL3_linked_bodies linked{{bodies.begin(), bodies.end()}, {constraints.begin(), constraints.end()}};
  const HXL3_kept_places start(linked);
  const HXL3_transform_3d before = bodies.front()->geometry->current_transform();
  HXL3_assume_open_sides(constraints);
  HXL3_single_body whole(bodies, constraints, linked.size());
  if (whole.place_loose() != HXL3_placed::there && !whole.descend()) return false;
  const HXL3_transform_3d motion = bodies.front()->geometry->current_transform() * before.inverse();
  for (HXL3_g_node* body : bodies.subspan(1)) body->geometry->apply_current(motion);
  HXL3_let_members_follow(bodies);
  if (std::ranges::all_of(constraints, &HXL3_d_node::is_met_as_given)) return true;
  start.put_back();
  return false;
}
