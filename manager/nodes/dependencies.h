#pragma once

#include <vector>

class HXL3_v_node;

// Which constraint came of which. What a stage derives from others (HXL3_v_node::derived_from) shares the
// verdict on it with them; what it found to say nothing new is implied by them (HXL3_v_node::implied_by, and
// `implies` the other way). A constraint that ends takes itself out of the lists of all others.

void HXL3_record_dependency(HXL3_v_node& derived, HXL3_v_node& source);
void HXL3_record_dependencies_of_list(HXL3_v_node& derived, const std::vector<HXL3_v_node*>& sources);
// For a constraint that is still to be made. A source that is the manager's own stands for what it was
// derived from.
void HXL3_add_dependent_bonds(std::vector<HXL3_v_node*>& sources, HXL3_v_node& source);

void HXL3_record_implication(HXL3_v_node& implying, HXL3_v_node& implied);

void HXL3_end_dependencies(HXL3_v_node& node);  // before the node is deleted
// When an evaluation is forgotten: only the records of this one, since all others forget theirs too.
void HXL3_forget_dependencies(HXL3_v_node& node);
