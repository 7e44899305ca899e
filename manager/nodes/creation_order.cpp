#include "nodes/creation_order.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/entry_nodes.h"
#include "nodes/set_g_node.h"

namespace {

template <typename List, typename Key>
bool is_newest_first(const List& list, Key key_of) {
  std::optional<decltype(key_of(*list.first()))> last;
  for (auto& node : list) {
    const auto key = key_of(node);
    if (last && *last < key) return false;
    last = key;
  }
  return true;
}

template <typename List, typename Key>
void sort_newest_first(const List& list, Key key_of) {
  if (is_newest_first(list, key_of)) return;  // as mostly
  std::vector<std::pair<decltype(key_of(*list.first())), HXL3_node*>> keyed;
  for (auto& node : list) keyed.emplace_back(key_of(node), &node);
  std::ranges::sort(keyed, std::greater());
  for (const auto& [key, node] : keyed) node->move_to_back();
}

}  // namespace

std::tuple<int, int, int, int> HXL3_place_in_order(const HXL3_d_node& d) {
  const int number1 = d.g_node_1()->number, number2 = d.g_node_2()->number;
  return {std::max(number1, number2), std::min(number1, number2), d.dimension_type(), d.number};
}

void HXL3_restore_creation_order(HXL3_node_lists& lists) {
  const auto number_of = [](const auto& node) { return node.number; };
  sort_newest_first(lists.unknown_g_nodes, number_of);
  sort_newest_first(lists.d_nodes, HXL3_place_in_order);
  sort_newest_first(lists.r_nodes, number_of);
  sort_newest_first(lists.e_nodes, number_of);
  // The entries of a geometry keep to their order, too.
  for (HXL3_basic_g_node& node : lists.unknown_g_nodes) {
    const HXL3_g_node* g = node.as_any_g_node();
    if (!g) continue;
    sort_newest_first(g->h_nodes, [](const HXL3_h_node& half) { return HXL3_place_in_order(half.d_node()); });
    sort_newest_first(g->radius_entries, [](const HXL3_hr_node& entry) { return entry.r_node.number; });
    if (const HXL3_set_g_node* set = node.as_set_g_node())
      sort_newest_first(set->member_list, [](const HXL3_si_node& entry) { return entry.member.number; });
  }
}
