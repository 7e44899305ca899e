#pragma once

#include <span>

class HXL3_d_node;
class HXL3_g_node;

// Whether all constraints join the body to known geometry, as closed forms require. On curves and sweeps, a
// descent from the start finds a nearer solution.
bool HXL3_has_closed_form_starts(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints);

// For a body without a solution near by, or without one on the sides as drawn. Closed forms place it from
// several starts: from its present place, rotated by right angles, and on the other side of each constraint.
// The nearest solution is taken. One where the body turns over for a value counts only if there is no other
// one. Returns false without a solution: then the body hasn't moved.
bool HXL3_solve_from_several_starts(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints);
