#pragma once

#include <span>

class HXL3_d_node;
class HXL3_g_node;

// Whether only known geometry holds the body, so that closed forms know how to look. Along curves and sweeps,
// the nearest solution is better followed from the start.
bool HXL3_has_closed_form_starts(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints);

// Such a body may have no solution near by, or none on the sides as drawn. Closed forms place it from several
// starts: as it is, turned by right angles, and across each constraint. It takes the nearest solution, and
// one where it turns over for a value only if there is no other. False where there is none: then it stays.
bool HXL3_solve_from_several_starts(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints);
