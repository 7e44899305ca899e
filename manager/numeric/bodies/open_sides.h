#pragma once

#include <span>

class HXL3_d_node;
class HXL3_g_node;

// Whether it lies in the plane that it shall be away from, and nobody has told to which side it goes.
bool HXL3_has_open_side(const HXL3_d_node* d);

// Chooses these sides before the bodies are placed. The other constraints tell them where they lead off the
// plane; where they don't, it is the front.
void HXL3_choose_open_sides(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints);
