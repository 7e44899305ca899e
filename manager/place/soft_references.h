#pragma once

#include <span>

class HXL3_g_node;
struct HXL3_linked_bodies;

// Bodies that hang together have their places, but constraints leave open where they are as a whole. Takes
// them back as one, as far as what is known lets them: the references stand where they did when the step
// began, the first before the others.
void HXL3_apply_soft_references(const HXL3_linked_bodies& group, std::span<HXL3_g_node* const> references);
