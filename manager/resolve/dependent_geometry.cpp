#include "resolve/dependent_geometry.h"

#include <algorithm>

namespace {

bool is_settled_with_dependants(const HXL3_g_node& node) {
  return (node.is_first_of_dependence() || node.solve_state == HXL3_solve_state::solved) &&
         HXL3_dependants_settled(node);
}

}  // namespace

bool HXL3_dependants_settled(const HXL3_g_node& node) {
  return std::ranges::all_of(node.children,
                             [](const HXL3_g_node* copy) { return is_settled_with_dependants(*copy); });
}

bool HXL3_node_dependants_settled(HXL3_basic_g_node& node) {
  const HXL3_g_node* g = node.as_basic_g_node()->as_g_node();
  return g && is_settled_with_dependants(*g);
}
