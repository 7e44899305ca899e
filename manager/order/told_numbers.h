#pragma once

#include <span>
#include <vector>

class HXL3_e_node;
class HXL3_variable_g_node;
struct HXL3_node_lists;

// Variables, and the equations among them.
struct HXL3_tied_numbers {
  std::vector<HXL3_variable_g_node*> numbers;
  std::vector<HXL3_e_node*> equations;
};
// All that hang together with some equations, by others.
HXL3_tied_numbers HXL3_find_tied_numbers(std::span<HXL3_e_node* const> around);

// Gives variables their values, one after the other, as long as an equation tells the next one: mostly
// equations drive geometry, and not the other way round. Others are left, which only geometry can tell. False
// when the equations contradict each other.
bool HXL3_find_told_numbers(std::span<HXL3_e_node* const> equations);
bool HXL3_find_told_numbers(const HXL3_node_lists& lists);
