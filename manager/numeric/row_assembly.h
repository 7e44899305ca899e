#pragma once

#include <span>

class HXL3_equation_system;
class HXL3_v_node;

// Adds the row that goes with each constraint. What can't be changed by anything that is solved for needs
// none.
void HXL3_add_rows(HXL3_equation_system& system, std::span<HXL3_v_node* const> constraints);
