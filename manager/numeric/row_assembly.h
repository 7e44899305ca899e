#pragma once

#include <span>

class HXL3_subdiagram;
class HXL3_v_node;

// Adds the row that goes with each constraint. What can't be changed by anything that is solved for needs
// none.
void HXL3_build_rows(HXL3_subdiagram& system, std::span<HXL3_v_node* const> constraints);

// The same for constraints of the application between its own geometry, of which nothing has been found out
// yet. What they imply about directions is stated, too: elsewhere that is done apart.
void HXL3_build_rows_as_drawn(HXL3_subdiagram& system, std::span<HXL3_v_node* const> constraints);
