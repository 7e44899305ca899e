#include "place/place_body.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "closed_forms/closed_form.h"
#include "foundation/bounding_box.h"
#include "foundation/strategies.h"
#include "linked/kept_places.h"
#include "linked/linked_bodies.h"
#include "linked/trial.h"
#include "model/dimension_help_points.h"
#include "nodes/body_axes.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "place/closed_form_starts.h"
#include "place/common_contact.h"
#include "place/local_subdiagram.h"
#include "place/open_sides.h"
#include "place/shift_across.h"
#include "preproc/too_large.h"

namespace {

// The length that compares rotations with translations: the size of the constrained geometry of the body,
// however large the model is. For a single point, it is the distance to the known geometry, except planes,
// whose point may lie anywhere.
double lever_of(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints) {
  HXL3_bounding_box own(HXL3_current_graph().reference_axes), near(own), all(own);
  for (const HXL3_d_node* d : constraints)
    for (HXL3_g_node* end : {d->g_node_1(), d->g_node_2()}) {
      const bool is_own = end->set_or_self() == &body;
      end->geometry->bounding_box(all);
      if (is_own || !end->geometry->is_plane()) end->geometry->bounding_box(near);
      if (is_own) end->geometry->add_to_size(own);
    }
  const auto is_wide = [](const HXL3_bounding_box& box) {
    return box.largest_extent() > HXL3_linear_resolution();
  };
  return HXL3_characteristic_length(is_wide(own) ? own : is_wide(near) ? near : all);
}

// Solves the equations by Newton's method, if there is no closed form.
HXL3_placed iterate(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, bool may_be_loose) {
  const auto place = [&] {
    HXL3_local_subdiagram alone(body, constraints, lever_of(body, constraints));
    return may_be_loose ? alone.place_loose() : alone.place();
  };
  // Constraints determine fewer freedoms once axes are parallel. So these are counted again at the solution.
  const bool is_counted_again = !may_be_loose && std::ranges::any_of(constraints, [](const HXL3_d_node* d) {
    return HXL3_comes_side_by_side(*d);
  });
  HXL3_placed found = place();
  if (found == HXL3_placed::there && is_counted_again) found = place();
  if (found != HXL3_placed::there) return found;
  if (HXL3_set_g_node* const set = body.as_set_g_node()) set->rebase_free_members();
  // A solution of the equations may lie on a wrong side.
  for (HXL3_d_node* d : constraints) {
    if (!d->is_satisfied()) return HXL3_placed::lost;
    d->mark_satisfied();
  }
  HXL3_note_strategy("least motion", true);
  return HXL3_placed::there;
}

// On the present sides.
HXL3_placed place_on_sides(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, bool may_be_loose) {
  static const HXL3_linked_bodies alone;
  const auto is_too_large = [](HXL3_d_node* d) { return !HXL3_find_too_large(*d, alone).empty(); };
  if (std::ranges::any_of(constraints, is_too_large)) return HXL3_placed::lost;
  HXL3_assume_open_sides(constraints);
  const std::optional<HXL3_placed> found = HXL3_place_in_closed_form(body, constraints, may_be_loose);
  if (found == HXL3_placed::there) HXL3_assume_open_sides(constraints);  // a face may have turned over
  if (found && found != HXL3_placed::stuck) return *found;
  // A joint search will try closed forms from several starts. Newton's method finds no more solutions than
  // these.
  if (found && HXL3_has_closed_form_starts(body, constraints)) return HXL3_placed::lost;
  return iterate(body, constraints, may_be_loose);
}

// The normal at the contact of a curved face that has to touch with its other side.
std::optional<HXL3_ray_3d> normal_to_reverse(const HXL3_g_node& body,
                                             std::span<HXL3_d_node* const> constraints) {
  if (constraints.size() != 1) return {};
  const HXL3_d_node& d = *constraints.front();
  if (!d.is_dimension(HXL3_TANGENT) || !d.has_surface_orientation()) return {};
  const HXL3_dimension_data& contact = *d.dimension_data();
  const int own = d.g_node_1()->set_or_self() == &body ? 0 : 1;
  const HXL3_geometry &face = *d.ends()[own]->geometry, &other = *d.ends()[1 - own]->geometry;
  HXL3_help_point here(face), there(other);
  if (!contact.surface_orientation() || face.n_parameters() == 0 ||
      !HXL3_help_point_location(face, contact, here))
    return {};
  if (!HXL3_help_point_location(other, contact, there)) there.set_point(here.point());
  const HXL3_dir_3d normal = face.surface_normal(here);
  const bool is_aligned = dot(normal, other.surface_normal(there)) > 0.0;
  if (is_aligned == (contact.surface_orientation() == HXL3_SURFACE_ORIENTATION_ALIGN)) return {};
  return HXL3_ray_3d{here.point(), normal};
}

// A torus can touch with its other side somewhere else. But a shell would have to roll over its edge. So half
// a turn at the contact is tried as well, and the nearer place is kept.
HXL3_placed place_reversed(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                           const HXL3_ray_3d& normal, bool may_be_loose) {
  const HXL3_linked_bodies alone{{&body}, {constraints.begin(), constraints.end()}};
  const HXL3_kept_state drawn(alone);
  const HXL3_transform_3d to_start = body.geometry->current_transform().inverse();
  const double size = lever_of(body, constraints);
  const auto measure_motion = [&] {
    return HXL3_motion_length(body.geometry->current_transform() * to_start, body, size);
  };
  const HXL3_placed found = place_on_sides(body, constraints, may_be_loose);
  const double most =
      found == HXL3_placed::there ? measure_motion() : std::numeric_limits<double>::infinity();

  HXL3_trial turned(alone);
  drawn.put_back();
  const HXL3_dir_3d axis = HXL3_half_turn_axis(body, normal.direction);
  body.geometry->apply_current(HXL3_transform_3d::rotation_about(normal.point, axis, 0.0, -1.0));
  HXL3_let_members_follow(alone.bodies);
  const bool is_there = place_on_sides(body, constraints, may_be_loose) == HXL3_placed::there;
  return turned.keep(is_there && measure_motion() < most) ? HXL3_placed::there : found;
}

}  // namespace

void HXL3_flip_back(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                    const HXL3_transform_3d& start) {
  HXL3_geometry& g = *body.geometry;
  if (body.as_set_g_node() || !g.has_direction()) return;
  const HXL3_dir_3d now = g.direction();
  const HXL3_dir_3d drawn = g.current_transform().inverse().apply_to_direction(now),
                    before = start.apply_to_direction(drawn);
  if (dot(now, before) >= 0.0) return;  // has turned by less than a right angle
  const HXL3_linked_bodies alone{{&body}, {constraints.begin(), constraints.end()}};
  HXL3_trial flipped(alone);
  g.apply_current(HXL3_transform_3d::rotation_about(g.position(), common_normal(now, before), 0.0, -1.0));
  for (HXL3_d_node* d : constraints) HXL3_read_sides(*d);
  flipped.keep(alone.hold());
}

// A body that had to rotate, or has no solution, may have been drawn on the wrong side of a plane.
HXL3_placed HXL3_place_body(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, bool may_be_loose) {
  const HXL3_geometry_change before = body.geometry->current_change();
  const std::optional<HXL3_ray_3d> reversed = normal_to_reverse(body, constraints);
  const HXL3_placed found = reversed ? place_reversed(body, constraints, *reversed, may_be_loose)
                                     : place_on_sides(body, constraints, may_be_loose);
  const bool is_there = found == HXL3_placed::there;
  if (is_there) {
    HXL3_g_node* const bodies[] = {&body};
    HXL3_refine_common_contacts(bodies, constraints);
    HXL3_flip_back(body, constraints, before.motion);
  }
  if (found == HXL3_placed::loose || (is_there && !HXL3_has_turned(body, before))) return found;
  if (!HXL3_shift_across({{&body}, {constraints.begin(), constraints.end()}}, {&before, 1}, is_there))
    return found;
  HXL3_note_strategy("shift across a plane", true);
  return HXL3_placed::there;
}

bool HXL3_place_as_one(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints) {
  const HXL3_linked_bodies linked{{bodies.begin(), bodies.end()}, {constraints.begin(), constraints.end()}};
  const HXL3_kept_places start(linked);
  const HXL3_transform_3d before = bodies.front()->geometry->current_transform();
  HXL3_assume_open_sides(constraints);
  HXL3_local_subdiagram whole(bodies, constraints, linked.size());
  if (whole.place_loose() != HXL3_placed::there && !whole.descend()) return false;
  const HXL3_transform_3d motion = bodies.front()->geometry->current_transform() * before.inverse();
  for (HXL3_g_node* body : bodies.subspan(1)) body->geometry->apply_current(motion);
  HXL3_let_members_follow(bodies);
  if (std::ranges::all_of(constraints, &HXL3_d_node::is_satisfied)) return true;
  start.put_back();
  return false;
}
