#pragma once

#include <span>
#include <vector>

class HXL3_e_node;
class HXL3_variable_g_node;

// Variables, and the equations between them.
struct HXL3_linked_variables {
  std::vector<HXL3_variable_g_node*> variables;
  std::vector<HXL3_e_node*> equations;
};
// The connected components of these equations.
HXL3_linked_variables HXL3_find_linked_variables(std::span<HXL3_e_node* const> equations);

// Determines variables as long as an equation has a single unknown one. Variables that depend on geometry
// remain unknown. False when the equations contradict each other.
bool HXL3_propagate_equations(std::span<HXL3_e_node* const> equations);
