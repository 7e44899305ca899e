#pragma once

#include <span>

class HXL3_d_node;

// Geometry that shall have a distance from a plane may lie in that plane. Its side is then assumed to be the
// front, unless the application has chosen one. A search may still change an assumed side.
void HXL3_assume_open_sides(std::span<HXL3_d_node* const> constraints);
