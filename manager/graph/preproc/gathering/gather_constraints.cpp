#include <algorithm>
#include <map>
#include <tuple>
#include <vector>

#include "foundation/timer.h"
#include "graph/preproc/classes/relation_tidying.h"
#include "graph/preproc/preproc.h"
#include "nodes/dimensions/d_node.h"

namespace {

// Fixed directions go first, then those with the most fixed neighbours.
auto rank(const HXL3_g_node& node) {
  const auto is_fixed = [](const HXL3_g_node& g) { return g.level() == HXL3_level::fixed; };
  if (is_fixed(node)) return std::tuple(true, 0, 0);
  int fixed_neighbours = 0;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node))
    fixed_neighbours += is_fixed(*half.partner()->owner());
  return std::tuple(false, fixed_neighbours, node.h_count);
}

}  // namespace

// What is perpendicular to several parallels says together what none of it says alone. So in each component
// of a class the member of the highest rank, of equals the first, carries it for all.
void HXL3_preproc::replace_parallel() {
  const HXL3_timer timer("HXL3_preproc::replace_parallel");
  for (const HXL3_parallel_class& parallels : HXL3_current_globals().relations->parallel.classes) {
    if (!parallels.relates_anything()) continue;
    std::map<int, std::vector<HXL3_g_node*>> components;
    for (const HXL3_parallel_node& member : parallels.members)
      components[member.g_node().component_number()].push_back(&member.g_node());
    for (const auto& [number, members] : components) {
      HXL3_g_node* chosen =
          *std::ranges::max_element(members, {}, [](const auto* node) { return rank(*node); });
      for (HXL3_g_node* member : members)
        if (member != chosen) HXL3_move_perpendicular_constraints(*member, *chosen);
    }
  }
}

void HXL3_preproc::restore_reassigned() {
  const HXL3_timer timer("HXL3_preproc::restore_reassigned");
  for (const auto* list : {&node_lists.d_nodes, &node_lists.extra_d_nodes})
    for (HXL3_d_node& d : *list)
      if (!d.is_set_aside()) d.restore_ends();
}
