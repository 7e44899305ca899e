#pragma once

class HXL3_construction_plan;
struct HXL3_model_part;
struct HXL3_node_lists;

// Makes a construction plan for a model. This also places the bodies: whether constraints determine a body is
// only known once it is placed. False when some bodies have no solution. These are back where they were, and
// the plan isn't complete.
bool HXL3_place_by_new_plan(HXL3_construction_plan& plan, const HXL3_node_lists& lists);

// The same for bodies that have lost their steps. Bodies with steps stay.
bool HXL3_extend_plan(HXL3_construction_plan& plan, const HXL3_model_part& part);
