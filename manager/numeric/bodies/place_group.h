#pragma once

#include <span>

#include "numeric/bodies/place_body.h"

class HXL3_equation_system;
class HXL3_normal_equations;

// Takes bodies that hold each other to the nearest places that the constraints allow, while all others stay
// where they are. When that isn't answered with `there`, they haven't gone anywhere.
HXL3_placed HXL3_place_group(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints,
                             double size, bool may_be_loose);

// Turns everything to where it looks the way that it should, nearly, as far as places have no say in that.
// The system is evaluated before and after.
void HXL3_turn_first(HXL3_equation_system& system, HXL3_normal_equations& normal, double nearly);
