#include "graph/resolve/implied_link.h"

#include <algorithm>
#include <vector>

#include "graph/resolve/repeated_constraint.h"
#include "graph/resolve/resolving_trees.h"
#include "nodes/dimensions/renormalise_d_node.h"
#include "nodes/set_g_node.h"
#include "search/reached_nodes.h"

namespace {

// Geometry that stands for an end of the link in some other body. Fixed geometry is one body. What the set
// says of its members is no longer true when they leave it, nor may be what is only checked.
struct counterpart {
  const HXL3_set_g_node* body;
  HXL3_g_node* node;
};

// Looks for them one node after the other.
template <typename Joins>
class counterpart_search {
 public:
  counterpart_search(HXL3_g_node& end, Joins joins, const HXL3_set_g_node& set)
      : reached_(end, joins), next_(reached_.begin()), set_(set) {}

  // The next node, if it is one.
  const counterpart* step() {
    if (n_steps_++ > 0) ++next_;  // not earlier, since this looks at all constraints on the last node
    is_over = next_ == reached_.end() || n_steps_ > HXL3_most_relatives;
    if (is_over) return nullptr;
    HXL3_g_node& node = *next_;
    if (node.level_not_0()) reached_.turn_back();
    if (node.level() == HXL3_level::fixed) return &found.emplace_back(nullptr, &node);
    const bool is_elsewhere = node.is_in_rigid_set() && node.rigid_set() != &set_;
    return is_elsewhere ? &found.emplace_back(node.rigid_set(), &node) : nullptr;
  }
  bool is_in_vain() const { return is_over && found.empty(); }

  std::vector<counterpart> found;
  bool is_over = false;

 private:
  HXL3_reached_nodes<Joins> reached_;
  HXL3_reached_nodes<Joins>::iterator next_;
  const HXL3_set_g_node& set_;
  int n_steps_ = 0;
};

// Whether the geometry of the other body stands to each other as the ends of the link do in the set.
bool stand_alike(const HXL3_d_node& link, const HXL3_g_node& a, const HXL3_g_node& b) {
  if (link.is_logical()) return HXL3_constraint_satisfied(a, b, link);
  const HXL3_measured what = link.is_purely_angular() ? HXL3_measured::angle : HXL3_measured::distance;
  return HXL3_pairs_measure_alike(*link.g_node_1(), *link.g_node_2(), a, b, what);
}

// Searches from both ends at once: mostly a near body tells, or there is little on one side.
bool holds_in_common_body(const HXL3_d_node& link, const HXL3_set_g_node& set) {
  const auto joins = [&](const HXL3_h_node& half) {
    const HXL3_d_node& d = half.d_node();
    const HXL3_h_node& far = *half.partner();
    const bool is_inside = half.rigid_set() == &set && far.rigid_set() == &set;
    const bool is_only_checked =
        half.state() == HXL3_h_state::pending || far.state() == HXL3_h_state::pending;
    return &d != &link && !is_inside && !is_only_checked &&
           (link.is_purely_angular() ? d.fixes_direction() : d.makes_identical());
  };
  counterpart_search of_a(*link.g_node_1(), joins, set), of_b(*link.g_node_2(), joins, set);
  const auto are_alike = [&link](const counterpart& a, const counterpart& b) {
    return a.body == b.body && stand_alike(link, *a.node, *b.node);
  };
  while (!(of_a.is_over && of_b.is_over) && !of_a.is_in_vain() && !of_b.is_in_vain()) {
    const counterpart* a = of_a.is_over ? nullptr : of_a.step();
    if (a && std::ranges::any_of(of_b.found, [&](const counterpart& b) { return are_alike(*a, b); }))
      return true;
    const counterpart* b = of_b.is_over ? nullptr : of_b.step();
    if (b && std::ranges::any_of(of_a.found, [&](const counterpart& other) { return are_alike(other, *b); }))
      return true;
  }
  return false;
}

// What makes its ends parallel, or identical, would lead from one to the other itself.
bool is_repeated(HXL3_d_node& link) {
  const bool is_parallel = link.is_dimension(HXL3_PARALLEL);
  if (!is_parallel && !link.makes_identical())
    return HXL3_implied_through_group(link) != HXL3_repetition::none;
  const auto joins = [&](const HXL3_h_node& half) {
    const HXL3_d_node& d = half.d_node();
    return &d != &link && (is_parallel ? d.is_dimension(HXL3_PARALLEL) : d.makes_identical());
  };
  HXL3_reached_nodes group(*link.g_node_1(), joins, HXL3_h_state::open);
  int count = 0;
  for (const HXL3_g_node& node : group) {
    if (&node == link.g_node_2()) return true;
    if (node.level_not_0()) group.turn_back();
    if (++count > HXL3_most_relatives) break;
  }
  return false;
}

}  // namespace

bool HXL3_link_is_implied(HXL3_g_node& a, HXL3_g_node& b, std::int32_t type, const HXL3_set_g_node& set,
                          HXL3_node_list& dimensions) {
  HXL3_d_node& link = HXL3_make_renormalise_d_node(a, b, dimensions, type);
  link.set_quiet();
  const bool is_implied = is_repeated(link) || holds_in_common_body(link, set);
  link.destroy();
  return is_implied;
}
