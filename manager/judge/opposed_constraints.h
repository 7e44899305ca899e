#pragma once

#include <vector>

class HXL3_v_node;
struct HXL3_linked_nodes;

// What the equations of linked nodes tell where not all of their constraints hold together.

// To where all pulls are balanced, whether the constraints hold there or not.
void HXL3_go_where_balanced(const HXL3_linked_nodes& linked);
// To where most of them hold near by. Answers the others.
std::vector<HXL3_v_node*> HXL3_go_where_most_hold(const HXL3_linked_nodes& linked);
// Where all pulls are balanced: a few that pull against each other, around the one that is furthest from
// holding there. If nothing pulls any more, all has gone to where it holds.
std::vector<HXL3_v_node*> HXL3_find_opposed(const HXL3_linked_nodes& linked);
// Where all hold but one: with it, the constraints that hold its ends to each other, in the smallest split
// component that tells it. None where they leave it a freedom.
std::vector<HXL3_v_node*> HXL3_find_opposed_to_unmet(HXL3_v_node& unmet, const HXL3_linked_nodes& block);

// Whether some take a freedom that others of them take as well. Values don't matter for that.
bool HXL3_take_freedoms_twice(const HXL3_linked_nodes& linked);
// Whether the others leave this one no freedom that it could take, wherever they are.
bool HXL3_is_held_by_others(const HXL3_v_node& one, const HXL3_linked_nodes& linked);
