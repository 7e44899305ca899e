#include "search/drag_visitor.h"

#include "drag/drag_node.h"
#include "nodes/dimensions/renormalise_d_node.h"

int HXL3_transform_for_drag_data::dragged_rank(const HXL3_g_node& node) const {
  const int number = node.component_number();
  return number >= 1 && number <= static_cast<int>(order_table_.size()) ? order_table_[number - 1] : 0;
}

bool HXL3_transform_for_drag_data::moves(HXL3_g_node& node) const {
  if (!node.as_set_g_node() && node.is_in_rigid_set()) return false;
  const HXL3_basic_g_node* placed = &node;
  if (const HXL3_drag_node* gathered = node.drag_node()) placed = gathered;
  const bool is_dragged_itself = node.is_dragged() && !(exempt_ && node.geometry->undo_enabled());
  return is_dragged_itself || placed->rank >= dragged_rank(node);
}

bool HXL3_transform_for_drag_data::visit(HXL3_g_node& node) {
  const HXL3_level level = node.level();
  if (level == HXL3_level::fixed) return false;
  if (&node == exempt_ || dragged_rank(node) == 0) return true;
  if (moves(node)) node.geometry->apply_change(place_, motion_);
  return level != HXL3_level::dragged_fixed;
}

bool HXL3_transform_for_drag_data::cross_edge(HXL3_h_node& half) {
  const HXL3_h_node& partner = *half.partner();
  const HXL3_d_node& d = half.d_node();
  if (partner.owner()->level_not_0()) return false;
  if (half.state() == HXL3_h_state::used &&
      (partner.state() == HXL3_h_state::used || partner.owner()->is_in_rigid_set()))
    return false;
  return (with_angles_ || !d.is_purely_angular()) && d.links_dragged_sets();
}

HXL3_g_node* HXL3_transform_for_drag_data::edge_target(HXL3_h_node& half) {
  HXL3_renormalise_d_node* next = half.d_node().next_renormalised();
  if (!next || !next->marker || next->marker->rank < dragged_rank(*next->marker)) return nullptr;
  for (HXL3_g_node* end : {next->g_node_1(), next->g_node_2()})
    if (!end->level_not_0()) return end;
  return nullptr;
}
