#pragma once

#include <span>
#include <vector>

#include "preproc/feature_relations.h"

class HXL3_d_node;

// A mate may turn a part over, or lead it to the other side of a plane, but a changed value may not: one that
// fits only there is wrong. Answers whether the constraints hold only by such a flip. For the value of a new
// constraint, bodies may flip that weren't rigidly joined as drawn, unless these have to stay as well.
bool HXL3_have_turned_over_for_value(std::span<HXL3_d_node* const> constraints, bool may_flip_loose = true);

// The feature relations of the constraints, with the senses and sides that mustn't flip for a value.
std::vector<HXL3_feature_relation> HXL3_find_lasting_ties(const HXL3_linked_bodies& linked,
                                                          bool may_turn_over = false);
