#pragma once

#include <span>
#include <vector>

#include "foundation/transform_3d.h"

class HXL3_d_node;
class HXL3_g_node;

// All places that constraints leave to a geometry, which are mirror images of each other, while all that
// holds it stays: the motions that lead there from where it is. They come in the same order wherever that is.
// Empty when there are so many that it must be able to move.
std::vector<HXL3_transform_3d> HXL3_find_mirror_images(HXL3_g_node& g, std::span<HXL3_d_node* const> holding);
