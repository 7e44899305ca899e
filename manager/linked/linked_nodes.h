#pragma once

#include <functional>
#include <span>
#include <unordered_set>
#include <vector>

#include "linked/linked_bodies.h"

class HXL3_basic_g_node;
class HXL3_g_node;
class HXL3_v_node;
struct HXL3_node_lists;

// Free bodies and variables that hang together by anything that the application asks for: also by equations,
// and by radii that are equal.
struct HXL3_linked_nodes {
  std::vector<HXL3_basic_g_node*> nodes;
  std::vector<HXL3_v_node*> constraints;

  HXL3_linked_bodies with_numbers() const;  // sorted by what they are
  double size() const;                      // of all that they hang on
  double usual_size() const;                // of what one constraint joins, on average
  double reach() const;                     // where what is asked leads: it may be far longer than all
  // With the nodes that these join.
  HXL3_linked_nodes with_only(std::vector<HXL3_v_node*> some) const;
  // Shapes among these nodes go on following others, whatever is left out.
  std::vector<HXL3_v_node*> with_dependences(std::vector<HXL3_v_node*> some) const;
  void stay_on_sides();  // where they hold: that may be on other sides than they were drawn
};

// The free bodies and variables that it ties together.
std::vector<HXL3_basic_g_node*> HXL3_nodes_at(HXL3_v_node& v);
std::unordered_set<HXL3_basic_g_node*> HXL3_nodes_at(const std::vector<HXL3_v_node*>& some);

bool HXL3_do_all_hold(const HXL3_node_lists& lists);

// The connected components of the constraint graph. What no constraint touches is in none, nor is what is
// said to be known. Some constraints may not count.
using HXL3_known_nodes = std::function<bool(HXL3_basic_g_node&)>;
using HXL3_counting_constraints = std::function<bool(HXL3_v_node*)>;
std::vector<HXL3_linked_nodes> HXL3_find_connected_components(
    const HXL3_node_lists& lists, const HXL3_known_nodes& is_known = {},
    const HXL3_counting_constraints& does_count = {});
// Of those that the bodies belong to, without looking at the rest of the model. Nor does it go on from
// variables.
std::vector<HXL3_linked_nodes> HXL3_find_connected_components(
    std::span<HXL3_g_node* const> around, const HXL3_known_nodes& is_known,
    const HXL3_counting_constraints& does_count = {});
// In one, these bodies and all that hangs on them.
HXL3_linked_nodes HXL3_find_linked_with(std::span<HXL3_g_node* const> bodies, const HXL3_node_lists& lists);
