#pragma once

#include <span>

class HXL3_d_node;
class HXL3_g_node;
struct HXL3_vec_3d;

// A constraint may have several branches of solutions: a distance from a plane holds in front of it and
// behind it, and a ball touches a cylinder from outside and from inside.
bool HXL3_has_sides(const HXL3_d_node& d);
// Whether any constraint may have sides. Those between points have none.
bool HXL3_have_sides(std::span<HXL3_d_node* const> constraints);

// The translation of a body to the other side of a constraint: to the back of a plane, and into round
// geometry or out of it.
HXL3_vec_3d HXL3_translation_across(const HXL3_d_node& d, HXL3_g_node& body);

// Whether its ends may also be parallel: axes have their distance where they cross or side by side, and a
// circle has it from a plane upright or flat, and from an axis across or along its own.
bool HXL3_may_be_parallel(const HXL3_d_node& d);
