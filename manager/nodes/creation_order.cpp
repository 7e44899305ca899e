#include "nodes/creation_order.h"

#include <algorithm>
#include <functional>
#include <tuple>
#include <utility>
#include <vector>

#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/entry_nodes.h"
#include "nodes/set_g_node.h"

namespace {

using place_in_order = std::tuple<int, int, int, int>;

class newest_first {
 public:
  void sort(const auto& list, auto place_of) {
    nodes_.clear();
    for (auto& node : list) nodes_.emplace_back(place_of(node), &node);
    if (std::ranges::is_sorted(nodes_, std::greater(), &placed::first)) return;  // as mostly
    std::ranges::sort(nodes_, std::greater(), &placed::first);
    for (const auto& [place, node] : nodes_) node->move_to_back();
  }

 private:
  using placed = std::pair<place_in_order, HXL3_node*>;
  std::vector<placed> nodes_;
};

}  // namespace

std::tuple<int, int, int, int> HXL3_place_in_order(const HXL3_d_node& d) {
  const int number1 = d.g_node_1()->number, number2 = d.g_node_2()->number;
  return {std::max(number1, number2), std::min(number1, number2), d.dimension_type(), d.number};
}

void HXL3_restore_creation_order(HXL3_node_lists& lists) {
  newest_first order;
  const auto by_number = [](const auto& node) { return place_in_order{node.number, 0, 0, 0}; };
  order.sort(lists.unknown_g_nodes, by_number);
  order.sort(lists.d_nodes, HXL3_place_in_order);
  order.sort(lists.r_nodes, by_number);
  order.sort(lists.e_nodes, by_number);
  // The entries of a geometry keep to their order, too.
  for (HXL3_basic_g_node& node : lists.unknown_g_nodes) {
    const HXL3_g_node* g = node.as_any_g_node();
    if (!g) continue;
    order.sort(g->h_nodes, [](const HXL3_h_node& half) { return HXL3_place_in_order(half.d_node()); });
    order.sort(g->radius_entries, [&](const HXL3_hr_node& entry) { return by_number(entry.r_node); });
    if (const HXL3_set_g_node* set = node.as_set_g_node())
      order.sort(set->member_list, [&](const HXL3_si_node& entry) { return by_number(entry.member); });
  }
}
