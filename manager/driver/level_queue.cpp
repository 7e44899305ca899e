/*
 * Chooses the node to take out of the graph next. A push enters it in the list, which decides what
 * is still waiting, and in the heap with its measure at that time. Both comparisons fall back on
 * the node number, so ties don't depend on the order of pushes.
 */
#include "driver/level_queue.h"

#include <cmath>

#include "driver/idimension_system.h"
#include "nodes/set_g_node.h"

void HXL3_level_queue::push(HXL3_basic_g_node& node) {
  // Entries left over are all stale, and next doesn't pop them while the list is empty.
  if (nodes.is_empty()) heap_.clear();
  heap_.push({&node, node.measure});
  node.move_to_list(&nodes);
}

HXL3_basic_g_node* HXL3_level_queue::next() {
  const double tolerance = HXL3_angular_resolution();
  while (!nodes.is_empty() && !heap_.is_empty()) {
    const auto [node, measure] = heap_.pop();
    if (node->list() != &nodes || std::abs(node->measure - measure) > tolerance) continue;
    node->move_to_front();
    break;
  }
  return nodes.first();
}

// --- The order of the nodes. Each rule answers 0 when it has no preference ---

namespace {

// For true and false this is 0 - 1 = -1: a comes first.
int first_if(bool a, bool b) { return b - a; }

// Near what is moved before far from it; what can't be reached from there comes last.
int compare_tags(const HXL3_basic_g_node& a, const HXL3_basic_g_node& b) {
  if (a.tag == b.tag) return 0;
  if (a.tag == -1 || b.tag == -1) return a.tag == -1 ? 1 : -1;
  return a.tag < b.tag ? -1 : 1;
}

}  // namespace

int HXL3_compare_level_two(HXL3_level_queue::entry a, HXL3_level_queue::entry b) {
  if (const int order = b.node->compare_resolution_order(*a.node)) return order;
  return (a.node->number > b.node->number) - (a.node->number < b.node->number);
}

int HXL3_compare_level_one(HXL3_level_queue::entry a, HXL3_level_queue::entry b) {
  const HXL3_idimension_system& driver = *HXL3_current_globals().driver;
  constexpr std::uint32_t sets_and_values =
      HXL3_kind_bit(HXL3_g_node_type::set) | HXL3_kind_bit(HXL3_g_node_type::variable);
  if (const int order = first_if(a.node->has_type(sets_and_values), b.node->has_type(sets_and_values)))
    return order;
  const bool nearest_first = driver.mode_is_minimum_move();
  if (nearest_first)
    if (const int order = compare_tags(*a.node, *b.node)) return order;
  // Of the measures 3 and 1, 1 comes first for a minimum move, otherwise 3.
  if (std::abs(a.measure - b.measure) >= HXL3_angular_resolution())
    return (a.measure > b.measure) == nearest_first ? 1 : -1;
  return HXL3_compare_level_two(a, b);
}
