#pragma once

#include <span>

class HXL3_d_node;

// A geometry may lie in a plane from which it shall have a distance. Its side is then assumed to be the
// front, unless the application has chosen one. A search may still change an assumed side.
void HXL3_assume_open_sides(std::span<HXL3_d_node* const> constraints);
