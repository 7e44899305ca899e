/*
 * Decides how far a motion spreads from a geometry to what is linked to it. The walk asks `visit`
 * about nodes and the `cross_` methods about links; nodes that `visit` accepts go into the
 * caller's array, and a refusal ends the walk there. `stays` supplies the rule for free geometry.
 * Motion and array are held by reference, so both must outlive the visitor.
 */
#include "search/piece_visitors.h"

#include "model/copy_geometry.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"

namespace {

using kind = HXL3_g_node_type;

bool takes_from_its_place(const HXL3_transform_3d& motion, const HXL3_g_node& node) {
  // The motion is tried on a copy, so the node's own geometry isn't changed by the test.
  HXL3_copy_geometry moved(*node.geometry);
  moved.apply_current(motion);
  return !HXL3_lies_on(moved, false, *node.geometry, false);
}

bool centre_lies_on(const HXL3_g_node& a, const HXL3_g_node& b) {
  return HXL3_lies_on(*a.geometry, true, *b.geometry, true);
}

// Not only meant to be parallel or perpendicular, but placed so.
bool lies_parallel(const HXL3_g_node& a, const HXL3_g_node& b) {
  return a.is_parallel(b) && HXL3_directions_parallel(*a.geometry, *b.geometry);
}
bool lies_perpendicular(const HXL3_g_node& a, const HXL3_g_node& b) {
  return a.is_perpendicular(b) && HXL3_directions_perpendicular(*a.geometry, *b.geometry);
}

}  // namespace

void HXL3_piece_data::keep_unaffected(bool strict) {
  // If the motion also turns, `translation_` stays empty and `cross_edge` rules out no dimension
  // on its account.
  if (motion_.rotation_is_identity(strict)) translation_ = motion_.translation;
}

bool HXL3_piece_data::visit(HXL3_g_node& node) {
  if (node.solve_state == HXL3_solve_state::solved) return false;
  if (!node.as_set_g_node()) {
    if (node.level_not_0()) {
      // Nothing here sets `ok` back to true: one known geometry that would be displaced spoils the
      // whole motion.
      if (takes_from_its_place(motion_, node)) ok = false;
      return false;
    }
    if (stays(node)) return false;
  }
  nodes_.append(&node);
  return true;
}

bool HXL3_piece_data::keeps_angle(const HXL3_h_node& half) const {
  if (only_translates_) return true;
  if (!direction_) return false;
  const HXL3_g_node &near = *half.owner(), &far = *half.partner()->owner();
  // One end along the kept direction is enough. If the other end stands at 30 degrees to that
  // direction, it still does after the motion, however far it has turned.
  return lies_parallel(near.is_parallel(*direction_) ? near : far, *direction_);
}

bool HXL3_piece_data::cross_edge(HXL3_h_node& half) {
  const HXL3_h_node& partner = *half.partner();
  HXL3_d_node& d = half.d_node();
  // Both halves must be used to bar the way; one alone doesn't.
  if (half.state() == HXL3_h_state::used && partner.state() == HXL3_h_state::used) return false;
  if (partner.owner()->solve_state == HXL3_solve_state::solved) return false;
  if (d.is_purely_angular() && keeps_angle(half)) return false;
  return !d.marker_split_done() && !(translation_ && d.is_compatible_with_direction(*translation_));
}

bool HXL3_piece_data::cross_to_outer(HXL3_g_node& copy) { return copy.split_done(); }
bool HXL3_piece_data::cross_to_member(HXL3_g_node& copy) { return copy.split_done(); }

// --- Behind split geometry ---

HXL3_two_point_data::HXL3_two_point_data(const HXL3_transform_3d& motion, bool only_translates,
                                         const HXL3_g_node* direction, const HXL3_g_node* orientation,
                                         const HXL3_g_node* position, bool keeps_unaffected,
                                         HXL3_ptr_array<HXL3_g_node>& nodes)
    : HXL3_piece_data(motion, only_translates, direction, nodes),
      orientation_(orientation),
      position_(position) {
  if (keeps_unaffected) keep_unaffected(HXL3_strict);
}

bool HXL3_two_point_data::stays(const HXL3_g_node& node) {
  const bool is_plane = node.type == kind::plane;
  if (orientation_) {
    const bool runs_along =
        node.type == kind::line || node.type == kind::cylinder || node.type == kind::sweep_surface;
    if (runs_along && lies_parallel(node, *orientation_)) return true;
    if (is_plane && lies_perpendicular(node, *orientation_)) return true;
  }
  // With an orientation alone, a point has no reason to stay and goes along with the motion.
  if (!position_) return false;
  const bool has_centre = node.type == kind::point || node.type == kind::sphere || node.geometry->has_axis();
  // What has a centre is judged by that centre alone, without its radius; a plane only has to be
  // parallel. Other kinds move.
  return has_centre ? centre_lies_on(node, *position_) : is_plane && lies_parallel(node, *position_);
}
