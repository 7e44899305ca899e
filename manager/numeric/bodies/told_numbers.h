#pragma once

struct HXL3_node_lists;

// Gives variables their values, one after the other, as long as an equation tells the next one: mostly
// equations drive geometry, and not the other way round. Others are left, which only geometry can tell. False
// when the equations contradict each other.
bool HXL3_find_told_numbers(const HXL3_node_lists& lists);
