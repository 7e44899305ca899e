#include "nodes/creation_order.h"

#include <algorithm>
#include <functional>
#include <tuple>
#include <utility>
#include <vector>

#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"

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
  // What hangs in a geometry follows them.
  for (HXL3_d_node& d : lists.d_nodes)
    for (HXL3_h_node* half : {&d.h_node_1(), &d.h_node_2()}) half->move_to_back();
  for (HXL3_r_node& r : lists.r_nodes) r.entry().move_to_back();
  for (HXL3_basic_g_node& node : lists.unknown_g_nodes)
    if (const HXL3_g_node* member = node.as_any_g_node(); member && member->set_entry)
      member->set_entry->move_to_back();
}
