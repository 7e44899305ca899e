#pragma once

#include <span>
#include <vector>

#include "preproc/feature_relations.h"

class HXL3_d_node;

// A new constraint without a value may turn a part over, or move it through a plane. A changed value may not:
// if it has a solution only there, it is wrong. Returns whether the constraints are only satisfied by such a
// flip. For the value of a new constraint, loose bodies may flip, which weren't rigidly joined as drawn,
// unless `may_flip_loose` is false.
bool HXL3_have_turned_over_for_value(std::span<HXL3_d_node* const> constraints, bool may_flip_loose = true);

// The feature relations of the constraints, with the senses and sides that mustn't flip for a value. Other
// parallel planes keep the sense with which they were drawn, unless bodies may turn over.
std::vector<HXL3_feature_relation> HXL3_find_lasting_ties(const HXL3_linked_bodies& linked,
                                                          bool may_turn_over);
