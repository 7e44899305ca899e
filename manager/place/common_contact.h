#pragma once

#include <span>

class HXL3_d_node;
class HXL3_g_node;

// Where bodies have their places, but some that touch each other in one place do so only almost
// (numeric/common_contact.h), they go the little way to where that is exact.
void HXL3_meet_in_one_place(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints);
