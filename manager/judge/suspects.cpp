#include "judge/suspects.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <unordered_map>

#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/linked_nodes.h"
#include "linked/mobility.h"
#include "nodes/v_node.h"

std::vector<HXL3_v_node*> HXL3_find_suspects(const HXL3_linked_nodes& linked) {
  constexpr std::size_t some = 100;  // of fewer, several wrong ones are soon found among all, too
  if (linked.constraints.size() < some) return {};
  const HXL3_kept_places here(linked.with_numbers());
  here.go_as_drawn();
  std::vector<HXL3_v_node*> odd;
  std::ranges::copy_if(linked.constraints, std::back_inserter(odd), std::not_fn(HXL3_does_hold));
  if (odd.size() != 1) odd = HXL3_mobility(linked, linked.usual_size()).find_odd_ones();
  here.put_back();
  // A body that was moved away is far from most that holds it, and then none of that is wrong.
  const auto count_at_nodes = [](const std::vector<HXL3_v_node*>& counted) {
    std::unordered_map<const HXL3_basic_g_node*, int> counts;
    for (HXL3_v_node* v : counted)
      for (const HXL3_basic_g_node* node : HXL3_nodes_at(*v)) ++counts[node];
    return counts;
  };
  const auto odd_at = count_at_nodes(odd), all_at = count_at_nodes(linked.constraints);
  std::erase_if(odd, [&](HXL3_v_node* v) {
    return std::ranges::any_of(HXL3_nodes_at(*v), [&](auto* node) {
      return odd_at.at(node) > 1 && 2 * odd_at.at(node) >= all_at.at(node);
    });
  });
  // Beside equations, no number is known before all have their places.
  const auto is_equation = [](HXL3_v_node* v) { return v->as_e_node() != nullptr; };
  if (odd.size() == 1 && linked.constraints.size() < HXL3_many &&
      std::ranges::none_of(linked.constraints, is_equation))
    odd.clear();
  return odd;
}
