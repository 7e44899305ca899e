#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"
#include "nodes/quantities/r_node.h"

// What the graph learns when a geometry was not placed as its constraints ask.

// --- The state of the node, which its radius nodes share as far as it concerns them ---

void HXL3_g_node::lower_radius_statuses(HXL3_solve_state state) {
  for (HXL3_hr_node& entry : radius_entries)
    if (!entry.r_node.between_known) entry.r_node.lower_status(state);
}

bool HXL3_g_node::lower_solve_state(HXL3_solve_state state) {
  for (const HXL3_h_node& half : HXL3_open_h_nodes(*this))
    if (half.given_g_node() == this && half.d_node().depends_on(*this)) lower_radius_statuses(state);
  return HXL3_basic_g_node::lower_solve_state(state);
}

void HXL3_g_node::discard_change() {
  if (level() != HXL3_level::fixed || move_record) geometry->clear_change();  // else it is where it was put
  if (move_record) add_move_record();
  lower_radius_statuses(HXL3_solve_state::not_changed);
  HXL3_basic_g_node::lower_solve_state(HXL3_solve_state::not_changed);
}

void HXL3_g_node::mark_unsolved() {
  HXL3_basic_g_node::lower_solve_state(HXL3_solve_state::unsolved);
  lower_radius_statuses(HXL3_solve_state::unsolved);
  for (HXL3_h_node& half : HXL3_open_h_nodes(*this))
    if (!half.d_node().between_known) half.d_node().lower_status(HXL3_solve_state::unsolved);
}

// --- Constraints that form groups: the last one is left out until the geometry is placed ---

namespace {

// One may open or close another one of the same node, so they are looked up beforehand.
std::vector<HXL3_d_node*> grouped_dimensions(const HXL3_g_node& node) {
  std::vector<HXL3_d_node*> found;
  for (HXL3_h_node& half : HXL3_open_h_nodes(node))
    if (half.d_node().is_renormalised() || half.d_node().as_equal_para_d_node())
      found.push_back(&half.d_node());
  return found;
}

}  // namespace

void HXL3_g_node::reopen_dimensions() {
  for (HXL3_d_node* d : grouped_dimensions(*this)) d->reopen_paired_member();
}

void HXL3_g_node::hold_dimensions() {
  for (HXL3_d_node* d : grouped_dimensions(*this)) d->use_last_member();
}

void HXL3_g_node::release_dimensions() {
  for (HXL3_d_node* d : grouped_dimensions(*this)) d->reopen_last_member();
}

void HXL3_g_node::mark_not_changed() { discard_change(); }
