#pragma once

#include <span>

class HXL3_d_node;
class HXL3_equation_system;
class HXL3_v_node;

// Adds the row that goes with each constraint. What can't be changed by anything that is solved for needs
// none.
void HXL3_add_rows(HXL3_equation_system& system, std::span<HXL3_v_node* const> constraints);

// What a dimension of the application implies about directions: its own row doesn't say it, since elsewhere
// that is stated apart.
void HXL3_add_implied_rows(HXL3_equation_system& system, HXL3_d_node& d);
