#include "nodes/creation_order.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <tuple>
#include <utility>
#include <vector>

#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"

namespace {

HXL3_age age_of(HXL3_basic_g_node& node) { return HXL3_age_of(node); }
HXL3_age age_of(const HXL3_v_node& node) { return {node.number, 0, 0}; }

// Most lists are in order already. Otherwise the numbers are copied and sorted, since the nodes may lie far
// apart in memory.
template <typename Node, typename Owner>
void sort_newest_first(const HXL3_typed_list<Node, Owner>& list) {
  bool is_in_order = true;
  HXL3_age last{std::numeric_limits<int>::max(), 0, 0};
  for (Node& node : list) {
    const HXL3_age its = age_of(node);
    is_in_order &= std::exchange(last, its) >= its;
  }
  if (is_in_order) return;
  std::vector<std::pair<HXL3_age, Node*>> nodes;
  for (Node& node : list) nodes.emplace_back(age_of(node), &node);
  std::ranges::sort(nodes, std::greater(), &std::pair<HXL3_age, Node*>::first);
  for (const auto& [number, node] : nodes) node->move_to_back();
}

// Puts members and constraints in the order of their geometry. A constraint follows the newer one of its two
// ends. Few constraints have the same newer end, so they are quickly sorted. False if the geometry itself
// isn't in order: then it has to be sorted first.
bool sort_members_and_constraints(const HXL3_g_node_list& geometry) {
  std::vector<HXL3_d_node*> constraints;
  HXL3_age last{std::numeric_limits<int>::max(), 0, 0};
  for (HXL3_basic_g_node& node : geometry) {
    const HXL3_age age = HXL3_age_of(node);
    if (std::exchange(last, age) < age) return false;
    const HXL3_g_node* const newer = node.as_any_g_node();
    if (!newer) continue;
    if (newer->set_entry) newer->set_entry->move_to_back();
    constraints.clear();
    for (const HXL3_h_node& half_edge : newer->h_nodes)
      if (HXL3_age_of(*half_edge.d_node().other_end(newer)) <= age)
        constraints.push_back(&half_edge.d_node());
    if (constraints.size() > 1)
      std::ranges::sort(constraints, std::greater(), [](const HXL3_d_node* d) { return HXL3_order_key(*d); });
    for (HXL3_d_node* d : constraints) {
      d->move_to_back();
      for (HXL3_h_node* half_edge : {&d->h_node_1(), &d->h_node_2()}) half_edge->move_to_back();
    }
  }
  return true;
}

}  // namespace

HXL3_age HXL3_age_of(HXL3_basic_g_node& node) {
  const HXL3_g_node* const g = node.as_any_g_node();
  const HXL3_set_g_node* const set = g ? g->rigid_set() : nullptr;
  return {set ? set->number : node.number, set ? 1 + static_cast<int>(g->type) : 0, node.number};
}

HXL3_order HXL3_order_key(const HXL3_d_node& d) {
  const auto [older, newer] = std::minmax({HXL3_age_of(*d.g_node_1()), HXL3_age_of(*d.g_node_2())});
  return {newer, older, d.dimension_type(), d.number};
}

void HXL3_restore_creation_order(HXL3_node_lists& lists) {
  while (!sort_members_and_constraints(lists.unknown_g_nodes)) sort_newest_first(lists.unknown_g_nodes);
  sort_newest_first(lists.r_nodes);
  for (HXL3_r_node& r : lists.r_nodes) r.radius_link().move_to_back();
  sort_newest_first(lists.e_nodes);
}
