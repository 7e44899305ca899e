#pragma once

#include <span>

class HXL3_d_node;

// What lies in the plane that it shall be away from goes to the front, until it finds no place there, unless
// somebody has told the side.
void HXL3_assume_open_sides(std::span<HXL3_d_node* const> constraints);
