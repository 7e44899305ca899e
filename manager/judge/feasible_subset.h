#pragma once

#include <cstddef>
#include <vector>

class HXL3_v_node;
struct HXL3_kept_state;
struct HXL3_linked_nodes;

// A conflict is searched for around each unmet constraint only if there are no more. Of many, most hold again
// once a few conflicts are resolved.
inline constexpr std::size_t HXL3_most_searched = 5;

// Takes the bodies to where as many constraints as possible hold (a maximal feasible subset), near where they
// were drawn. They come from where they were placed. Answers the unmet constraints.
std::vector<HXL3_v_node*> HXL3_go_to_feasible_subset(const HXL3_linked_nodes& component,
                                                     const HXL3_kept_state& drawn);

std::vector<HXL3_v_node*> HXL3_find_unmet(const HXL3_linked_nodes& component);
// To where all others hold. False when there is no such place nearby: then the bodies stay.
bool HXL3_descend_without(HXL3_v_node& one, HXL3_linked_nodes component);
