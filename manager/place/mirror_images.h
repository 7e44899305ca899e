#pragma once

#include <span>
#include <vector>

#include "foundation/transform_3d.h"

class HXL3_d_node;
class HXL3_g_node;

// All solutions of the constraints on a geometry, which are mirror images of each other, while all other
// geometry stays: the motions that lead there from where it is. Their order doesn't depend on that. Empty
// when there are so many that the geometry must be loose.
std::vector<HXL3_transform_3d> HXL3_find_mirror_images(HXL3_g_node& g, std::span<HXL3_d_node* const> holding);
