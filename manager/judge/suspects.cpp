#include "judge/suspects.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "foundation/thresholds.h"
#include "judge/contradictions.h"
#include "judge/impossible_few.h"
#include "linked/kept_places.h"
#include "linked/linked_blocks.h"
#include "linked/linked_bodies.h"
#include "linked/linked_nodes.h"
#include "linked/mobility.h"
#include "nodes/dimensions/d_node.h"
#include "place/joint_search.h"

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

namespace {

// The shortest way round through a constraint, with all that only its bodies have to do with. Where known
// geometry is one of them, that is shorter.
std::vector<HXL3_v_node*> find_ring_through(HXL3_v_node& v, const HXL3_linked_nodes& linked, bool by_known) {
  const auto ends_of = [](HXL3_v_node& each) {
    std::vector<HXL3_basic_g_node*> ends = HXL3_nodes_at(each);
    if (ends.size() == 1) ends.push_back(nullptr);  // known geometry is one
    return ends;
  };
  std::unordered_map<const HXL3_basic_g_node*, std::vector<HXL3_v_node*>> on;
  for (HXL3_v_node* each : linked.constraints)
    if (each != &v)
      for (const HXL3_basic_g_node* node : ends_of(*each)) on[node].push_back(each);
  const HXL3_basic_g_node *const first = ends_of(v)[0], *const last = ends_of(v)[1];
  std::unordered_map<const HXL3_basic_g_node*, const HXL3_basic_g_node*> reached_from{{first, first}};
  std::vector<const HXL3_basic_g_node*> reached{first};
  for (std::size_t next = 0; next < reached.size() && !reached_from.contains(last); ++next)
    if (reached[next] || by_known)
      for (HXL3_v_node* each : on[reached[next]])
        for (const HXL3_basic_g_node* node : ends_of(*each))
          if (reached_from.try_emplace(node, reached[next]).second) reached.push_back(node);
  if (!reached_from.contains(last)) return {};
  std::unordered_set<const HXL3_basic_g_node*> own{first};
  for (const HXL3_basic_g_node* node = last; node != first; node = reached_from[node]) own.insert(node);
  std::vector<HXL3_v_node*> ring;
  std::ranges::copy_if(linked.constraints, std::back_inserter(ring), [&own](HXL3_v_node* each) {
    return std::ranges::all_of(HXL3_nodes_at(*each), [&own](auto* node) { return own.contains(node); });
  });
  return ring;
}

// Far fewer than all others may already leave it no place.
std::vector<HXL3_v_node*> find_impossible_ring(HXL3_v_node& suspect, const HXL3_linked_nodes& linked) {
  HXL3_impossible_few impossible;
  for (const bool by_known : {true, false}) {
    std::vector<HXL3_v_node*> ring = find_ring_through(suspect, linked, by_known);
    if (2 * ring.size() > linked.constraints.size() || impossible.have_place(ring, linked, HXL3_look::first))
      continue;
    std::vector<HXL3_v_node*> pulling = HXL3_mobility(linked.with_only(ring)).find_contradicting();
    if (!pulling.empty()) return pulling;
    if (ring.size() <= HXL3_impossible_few::most) return ring;
  }
  return {};
}

// Mostly all only have to go into line. But circles that touch each other would all go to one place.
bool find_place_in_line(const HXL3_linked_nodes& linked) {
  const auto is_tangent = [](HXL3_v_node* v) {
    const HXL3_d_node* d = v->as_d_node();
    return d && d->is_dimension(HXL3_TANGENT);
  };
  return !std::ranges::all_of(linked.constraints, HXL3_is_about_points) &&
         std::ranges::none_of(linked.constraints, is_tangent) &&
         HXL3_find_place_in_line(linked.with_numbers());
}

// The same where all of these hold each other.
std::vector<HXL3_v_node*> bring_into_ring(HXL3_v_node& suspect, const HXL3_linked_nodes& linked) {
  if (find_place_in_line(linked)) return {};
  HXL3_impossible_few impossible;
  std::vector<HXL3_v_node*> few = find_impossible_ring(suspect, linked);
  if (few.size() > HXL3_impossible_few::most) return few;
  if (few.empty()) few = HXL3_mobility(linked).bring_together();
  if (few.empty()) return few;
  if (few.size() <= HXL3_impossible_few::most) {
    std::vector<HXL3_v_node*> found = few;
    if (!impossible.find(found, linked, true)) return {};
    // More than that, which forbid them other places, would take too long to find.
    if (found.size() <= HXL3_impossible_few::most) return found;
  }
  if (linked.constraints.size() <= HXL3_many_for_a_search && !impossible.find_many(few, linked)) return {};
  return few;
}

}  // namespace

std::vector<HXL3_v_node*> HXL3_bring_in(HXL3_v_node& suspect, const HXL3_linked_nodes& linked) {
  const HXL3_linked_bodies all = linked.with_numbers();
  const HXL3_kept_places start(all);
  const HXL3_linked_nodes ring = HXL3_find_ring_around(suspect, linked);
  std::vector<HXL3_v_node*> few = bring_into_ring(suspect, ring);
  if (few.empty()) HXL3_bring_along(all, ring.with_numbers(), start);
  return few;
}
