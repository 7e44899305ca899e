#pragma once

#include <span>
#include <vector>

#include "preproc/feature_relations.h"

class HXL3_d_node;

// What is mated may turn a part over, or lead it to the other side of a face. A value that fits only there is
// wrong: whether these have come to such a place for one. Of a new constraint that is told where two parts
// were drawn fast to each other, as by three faces; what is loose may turn over, or has to stay as well.
bool HXL3_have_turned_over_for_value(std::span<HXL3_d_node* const> constraints, bool may_loose_turn = true);

// The certain ties, with how their ends have to look and lie because nothing may turn over for a value.
std::vector<HXL3_feature_relation> HXL3_find_lasting_ties(const HXL3_linked_bodies& linked,
                                                          bool may_turn_over = false);
