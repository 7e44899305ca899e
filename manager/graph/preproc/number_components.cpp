/*
 * Numbers the connected components of the unknown geometry from 1 up. A walk goes from body to
 * body over open constraints, and what belongs to one body shares its number even without a
 * constraint.
 */
#include "graph/preproc/preproc.h"
#include "nodes/set_g_node.h"

namespace {

// What moves as one body: the outermost rigid set, or the node alone.
HXL3_g_node& body_of(HXL3_g_node& node) {
  HXL3_g_node& body = *node.set_or_self();
  const HXL3_set_g_node* set = body.as_set_g_node();
  return set && set->outer_set ? *set->outer_set : body;
}

void number_component(HXL3_g_node& start, int number) {
  HXL3_ptr_array<HXL3_g_node> ahead;
  const auto reach = [&](HXL3_g_node& node) {
    HXL3_g_node& body = body_of(node);
    // Zero means not reached yet. The number is set before the body is queued, so a loop of
    // constraints can't queue it twice.
    if (body.component_number() != 0) return;
    body.set_component_number(number);
    ahead.append(&body);
  };
  const auto visit = [&](HXL3_g_node& node) {
    node.set_component_number(number);
    for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) reach(*half.partner()->owner());
  };

  reach(start);
  while (HXL3_g_node* body = ahead.pop()) HXL3_for_each_in_body(*body, visit);
}

}  // namespace

void HXL3_preproc::number_components() {
  const auto geometry =
      HXL3_views(node_lists.unknown_g_nodes, [](HXL3_basic_g_node& node) { return node.as_any_g_node(); });
  // All are cleared before the first walk, or a number left from before would stop it.
  for (HXL3_g_node& node : geometry) node.set_component_number(0);
  component_count = 0;
  for (HXL3_g_node& node : geometry)
    if (node.component_number() == 0) number_component(node, ++component_count);
}
