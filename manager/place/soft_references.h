#pragma once

#include <span>

class HXL3_g_node;
struct HXL3_linked_bodies;

// Connected bodies hold each other, but may be loose as a whole. Moves them as one, as far as constraints to
// known geometry allow, so that the references are where they were when the step began. The first reference
// comes before the others.
void HXL3_apply_soft_references(const HXL3_linked_bodies& group, std::span<HXL3_g_node* const> references);
