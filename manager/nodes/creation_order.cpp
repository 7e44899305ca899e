#include "nodes/creation_order.h"

#include <algorithm>
#include <functional>
#include <tuple>
#include <utility>
#include <vector>

#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"

namespace {

// Each node is then looked at once: where many lie far apart, that is what takes long.
class newest_first {
 public:
  newest_first() { nodes_.reserve(HXL3_few); }

  // Also brings what hangs on the nodes into their order.
  template <typename Node, typename Owner>
  void restore(const HXL3_typed_list<Node, Owner>& list, auto bring_along) {
    nodes_.clear();
    for (Node& node : list) nodes_.emplace_back(node.number, &node);
    const bool is_in_order = std::ranges::is_sorted(nodes_, std::greater(), &placed::first);
    if (!is_in_order) std::ranges::sort(nodes_, std::greater(), &placed::first);
    for (const auto& [number, node] : nodes_) {
      if (!is_in_order) node->move_to_back();
      bring_along(static_cast<Node&>(*node));
    }
  }

 private:
  using placed = std::pair<int, HXL3_node*>;
  std::vector<placed> nodes_;
};

// They come with the newer geometry that they join, and few with each: these are soon sorted.
void restore_constraints(const HXL3_node_lists& lists) {
  std::vector<HXL3_d_node*> there;
  there.reserve(HXL3_few);
  for (HXL3_basic_g_node& node : lists.unknown_g_nodes) {
    const HXL3_g_node* const newer = node.as_any_g_node();
    if (!newer) continue;
    there.clear();
    for (const HXL3_h_node& half : newer->h_nodes)
      if (half.partner()->owner()->number <= newer->number) there.push_back(&half.d_node());
    if (there.size() > 1)
      std::ranges::sort(there, std::greater(), [](const HXL3_d_node* d) { return HXL3_place_in_order(*d); });
    for (HXL3_d_node* d : there) {
      d->move_to_back();
      for (HXL3_h_node* half : {&d->h_node_1(), &d->h_node_2()}) half->move_to_back();
    }
  }
}

}  // namespace

std::tuple<int, int, int, int> HXL3_place_in_order(const HXL3_d_node& d) {
  const int number1 = d.g_node_1()->number, number2 = d.g_node_2()->number;
  return {std::max(number1, number2), std::min(number1, number2), d.dimension_type(), d.number};
}

void HXL3_restore_creation_order(HXL3_node_lists& lists) {
  newest_first order;
  order.restore(lists.unknown_g_nodes, [](HXL3_basic_g_node& node) {
    if (const HXL3_g_node* member = node.as_any_g_node(); member && member->set_entry)
      member->set_entry->move_to_back();
  });
  restore_constraints(lists);
  order.restore(lists.r_nodes, [](HXL3_r_node& r) { r.entry().move_to_back(); });
  order.restore(lists.e_nodes, [](HXL3_e_node&) {});
}
