#include "closed_forms/closed_form.h"

#include <algorithm>
#include <cmath>

#include "closed_forms/branch_record.h"
#include "closed_forms/direct_placement.h"
#include "closed_forms/point_resolver.h"
#include "linked/linked_bodies.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"

namespace {

// Whose radius a body takes over, because both are one circle, cylinder or ball.
const HXL3_geometry* same_round(const HXL3_g_node& body, std::span<HXL3_d_node* const> constraints) {
  const auto same = std::ranges::find_if(constraints, &HXL3_d_node::implies_equal_radii);
  return same == constraints.end() ? nullptr : (*same)->other_end(&body)->geometry.get();
}

// What is round and shall have some radius has it from now on. False where that can't be, or where two are
// asked for.
bool place_radius(HXL3_g_node& body) {
  for (const HXL3_hr_node& entry : body.radius_entries)
    if (const HXL3_r_node& asked = entry.r_node;
        body.geometry->has_radius() && !asked.variable_link && !asked.is_set_aside())
      body.geometry->move_radius_to(asked.required_value());
  for (const HXL3_hr_node& entry : body.radius_entries)
    if (!entry.r_node.is_satisfied()) return false;
  return true;
}

// What may be loose only grows where nothing else leads to its place.
std::optional<HXL3_placed> place(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                                 bool may_be_loose, bool may_be_far) {
  if (!body.as_set_g_node() && !place_radius(body)) return {};
  bool may_grow = HXL3_may_have_any_radius(body);
  if (const HXL3_geometry* const same = may_grow ? same_round(body, constraints) : nullptr) {
    body.geometry->move_radius_to(same->radius());
    may_grow = false;
  }
  if (!may_grow) return HXL3_place_directly(body, constraints, may_be_loose, may_be_far);
  if (may_be_loose)
    if (const auto found = HXL3_place_directly(body, constraints, true, may_be_far)) return found;
  return HXL3_place_and_grow(body, constraints, may_be_loose, may_be_far);
}

void turn_over(HXL3_geometry& g) {
  const HXL3_vec_3d at = g.position();
  const HXL3_dir_3d now = g.direction();
  g.apply_current(HXL3_transform_3d::align(at, now, at, -now));
}

}  // namespace

std::optional<HXL3_placed> HXL3_place_in_closed_form(HXL3_g_node& body,
                                                     std::span<HXL3_d_node* const> constraints,
                                                     bool may_be_loose, bool may_be_far) {
  const HXL3_geometry_change before = body.geometry->current_change();
  std::optional<HXL3_point_resolver> point = HXL3_point_resolver::read(body, constraints);
  const bool is_led = !point && !may_be_loose && std::ranges::any_of(constraints, [](const HXL3_d_node* d) {
    return HXL3_comes_side_by_side(*d);
  });
  std::optional<HXL3_placed> found =
      point ? point->place(may_be_loose) : place(body, constraints, may_be_loose, may_be_far);
  // What was only led side by side may lean again.
  if (is_led && found == HXL3_placed::there) found = place(body, constraints, false, false);
  const auto is_met = [&](HXL3_d_node* d) {
    if (!HXL3_asks_for_more(*d)) {
      d->remember_met_by_ends();
      return true;
    }
    if (!d->is_satisfied()) return false;
    d->remember_met();
    return true;
  };
  const bool is_somewhere =  // a distance may be without end
      std::isfinite(length(body.geometry->current_transform().translation));
  if (found == HXL3_placed::there && is_somewhere && std::ranges::all_of(constraints, is_met)) return found;
  HXL3_put(body, before);
  if (found != HXL3_placed::there) return found;
  return point ? std::optional(HXL3_placed::lost) : std::nullopt;
}

bool HXL3_visit_places(HXL3_g_node& g, std::span<HXL3_d_node* const> constraints,
                       const std::function<void()>& visit) {
  if (HXL3_may_have_any_radius(g)) return false;
  const HXL3_geometry_change start = g.geometry->current_change();
  HXL3_branch_record branches;
  do {
    g.geometry->set_change(start);
    if ((g.type == HXL3_g_node_type::plane || g.type == HXL3_g_node_type::circle) && branches.takes_other())
      turn_over(*g.geometry);
    std::optional<HXL3_point_resolver> point = HXL3_point_resolver::read(g, constraints);
    const bool is_there = point ? point->place(false, &branches) == HXL3_placed::there
                                : HXL3_place_by_choice(g, constraints, branches);
    if (!branches.knows_all()) return false;
    if (is_there) visit();
  } while (branches.begin_next_run());
  return true;
}

bool HXL3_asks_for_more(const HXL3_d_node& d) {
  if (d.joins_points() && d.type_class() == HXL3_DISTANCE_LIKE) return d.variable_link;
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  const auto has_no_direction = [](const HXL3_geometry& g) {
    if (!g.has_direction()) return false;
    const HXL3_dir_3d& drawn = g.source_data().direction;
    return !(dot(drawn, drawn) > 0.5);  // or it is no number
  };
  if (d.variable_link || d.dimension_data()->surface_orientation() || has_no_direction(g1) ||
      has_no_direction(g2) || g1.n_parameters() > 0 || g2.n_parameters() > 0)
    return true;
  switch (d.dimension_type()) {
    case HXL3_PARALLEL:
    case HXL3_CONCENTRIC: return false;
    case HXL3_COINCIDENT: return d.is_radius_coincidence() || d.is_curved_coincidence();
    case HXL3_DISTANCE: {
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
