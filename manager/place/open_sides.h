#pragma once

#include <span>

class HXL3_d_node;

// Whether it lies in the plane that it shall be away from, and nobody has told to which side it goes.
bool HXL3_has_open_side(const HXL3_d_node* d);

// Then that is the front, until it finds no place there.
void HXL3_assume_open_sides(std::span<HXL3_d_node* const> constraints);
