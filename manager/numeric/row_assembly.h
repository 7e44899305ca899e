#pragma once

#include <span>

class HXL3_subdiagram;
class HXL3_v_node;

// Adds the rows that state the constraints. A constraint that no unknown can change needs none.
void HXL3_build_rows(HXL3_subdiagram& system, std::span<HXL3_v_node* const> constraints);

// The same for constraints as the application has made them, before anything is derived from them. So the
// parallel and perpendicular directions that they imply are stated, too.
void HXL3_build_rows_as_drawn(HXL3_subdiagram& system, std::span<HXL3_v_node* const> constraints);
