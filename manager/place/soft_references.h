#pragma once

#include <span>

class HXL3_g_node;
struct HXL3_linked_bodies;

// Connected bodies may be loose as a whole. Moves them as one body, as far as constraints to known geometry
// allow, so that the references return to their places at the start of the step. Earlier references have
// priority.
void HXL3_apply_soft_references(const HXL3_linked_bodies& group, std::span<HXL3_g_node* const> references);
