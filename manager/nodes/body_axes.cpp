/*
 * Finds main axes of a body or of the whole model from the directions of their geometry, and uses
 * them to choose an axis where a rotation leaves it open. HXL3_shortest_rotation asks for such an
 * axis only for opposite directions; the search then goes from the body to the model.
 */
#include "nodes/body_axes.h"

#include <vector>

#include "foundation/main_axes.h"
#include "model/frustum.h"
#include "nodes/node_lists.h"
#include "nodes/set_g_node.h"

namespace {

HXL3_main_axes axes_of(HXL3_set_g_node& set) {
  std::vector<HXL3_dir_3d> directions;
  // The application's axes are converted by from_application first, so that they can be compared
  // with the directions of the members.
  if (void* const known = set.application_pointer())
    for (const HXL3_dir_3d& each : HXL3_frustum::HXL3_axes_of_set(known))
      directions.push_back(set.geometry->from_application(each));
  for (const HXL3_si_node& entry : set.member_list)
    if (entry.member.geometry->has_direction()) directions.push_back(entry.member.geometry->direction());
  return HXL3_main_axes(directions);
}

}  // namespace

HXL3_main_axes HXL3_axes_of_model() {
  constexpr std::size_t enough = 100;  // of the directions in a large model, to know how it lies
  std::vector<HXL3_dir_3d> directions;
  std::vector<HXL3_set_g_node*> sets;
  for (HXL3_g_node_list* list : HXL3_current_graph().g_node_lists())
    for (HXL3_basic_g_node& node : *list) {
      // This leaves only the inner loop, but the directions stay full, so each remaining list ends
      // at its first node.
      if (directions.size() == enough) break;
      const HXL3_g_node* const g = node.as_g_node();
      if (g && g->geometry->has_direction()) directions.push_back(g->geometry->direction());
      if (HXL3_set_g_node* const set = node.as_set_g_node(); set && sets.size() < enough) sets.push_back(set);
    }
  const HXL3_main_axes of_geometry(directions);
  if (of_geometry.are_known()) return of_geometry;
  // Only parallel faces have been mated so far. The application may know more faces of a part.
  for (HXL3_set_g_node* set : sets)
    if (const HXL3_main_axes own = axes_of(*set); own.are_known()) return own;
  // These axes aren't known, so callers have to be prepared for that.
  return of_geometry;
}

HXL3_dir_3d HXL3_half_turn_axis(HXL3_g_node& body, const HXL3_dir_3d& direction) {
  if (HXL3_set_g_node* const set = body.as_set_g_node())
    if (const HXL3_main_axes own = axes_of(*set); own.are_known()) return own.perpendicular_to(direction);
  return HXL3_axes_of_model().perpendicular_to(direction);
}

HXL3_rotation HXL3_shortest_rotation(HXL3_g_node& body, const HXL3_dir_3d& from, const HXL3_dir_3d& to) {
  // Opposite directions have no common plane, so any perpendicular axis would give half a turn and
  // one has to be chosen.
  if (!equal(from, -to)) return HXL3_rotation_between(from, to);
  const HXL3_dir_3d axis = HXL3_half_turn_axis(body, from);
  return HXL3_rotation_between(from, to, &axis);
}
