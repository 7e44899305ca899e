#pragma once

#include <algorithm>
#include <functional>
#include <iterator>
#include <ranges>
#include <span>
#include <unordered_set>
#include <vector>

#include "linked/linked_bodies.h"

class HXL3_basic_g_node;
class HXL3_g_node;
class HXL3_v_node;
struct HXL3_node_lists;

// A part of the constraint graph: free bodies and variables, with the constraints, radii and equations
// between them.
struct HXL3_linked_nodes {
  std::vector<HXL3_basic_g_node*> nodes;
  std::vector<HXL3_v_node*> constraints;

  HXL3_linked_bodies as_bodies() const;  // sorted by kind
  double size() const;                   // of all geometry that the constraints join
  double usual_size() const;             // of what one constraint joins, on average
  double reach() const;                  // the size, or the longest target length
  // The subgraph of these constraints.
  HXL3_linked_nodes with_only(std::vector<HXL3_v_node*> some) const;
  // Adds the constraints by which curves and surfaces in this subgraph depend on others.
  std::vector<HXL3_v_node*> with_dependences(std::vector<HXL3_v_node*> some) const;
  void stay_on_sides();  // updates the sides of all satisfied constraints
};

// The free bodies and variables that a constraint joins.
std::vector<HXL3_basic_g_node*> HXL3_nodes_at(HXL3_v_node& v);
std::unordered_set<HXL3_basic_g_node*> HXL3_nodes_at(const std::vector<HXL3_v_node*>& some);

bool HXL3_all_satisfied(const HXL3_node_lists& lists);
// The unsatisfied ones of some constraints. Constraints between known geometry don't count.
template <std::ranges::range Constraints>
auto HXL3_find_unsatisfied(const Constraints& some) {
  std::vector<std::ranges::range_value_t<Constraints>> unsatisfied;
  std::ranges::copy_if(some, std::back_inserter(unsatisfied),
                       [](const auto* v) { return !v->between_known && !v->is_satisfied(); });
  return unsatisfied;
}

// The connected components of the constraint graph, without isolated nodes. The functions can exclude further
// nodes as known, and constraints.
using HXL3_known_nodes = std::function<bool(HXL3_basic_g_node&)>;
using HXL3_counting_constraints = std::function<bool(HXL3_v_node*)>;
std::vector<HXL3_linked_nodes> HXL3_find_connected_components(
    const HXL3_node_lists& lists, const HXL3_known_nodes& is_known = {},
    const HXL3_counting_constraints& does_count = {});
// Only the components of some bodies, in a time that doesn't depend on the rest of the model. No path leads
// through variables.
std::vector<HXL3_linked_nodes> HXL3_find_connected_components(
    std::span<HXL3_g_node* const> around, const HXL3_known_nodes& is_known,
    const HXL3_counting_constraints& does_count = {});
// The components of these bodies, as one.
HXL3_linked_nodes HXL3_find_linked_with(std::span<HXL3_g_node* const> bodies, const HXL3_node_lists& lists);
