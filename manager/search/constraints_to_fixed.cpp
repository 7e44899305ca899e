#include "search/constraints_to_fixed.h"

#include "nodes/dimensions/d_node.h"

bool HXL3_constraints_to_fixed_data::shares_centre(const HXL3_g_node& node) const {
  return centre_ && node.type != HXL3_g_node_type::star && HXL3_g_node::same_centre(node, *centre_);
}

bool HXL3_constraints_to_fixed_data::visit(HXL3_g_node& node) {
  const bool is_fixed = node.level() == HXL3_level::fixed;
  if (!is_fixed && shares_centre(node)) return false;
  (is_fixed ? fixed : free).append(&node);
  return !is_fixed;
}

bool HXL3_constraints_to_fixed_data::cross_edge(HXL3_h_node& half) {
  if (!centre_) return true;
  HXL3_d_node& d = half.d_node();
  const bool is_open = half.is_open() && half.partner()->is_open();
  if (!is_open || !d.is_logical() || shares_centre(*half.partner()->owner())) return false;
  if (enter(d)) edges_.append(&d);
  return true;
}
