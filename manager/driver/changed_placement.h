#pragma once

#include "driver/driver_part.h"

class HXL3_d_node;
class HXL3_v_node;
struct HXL3_evaluated;

// Places the bodies that depend on the changes. Returns why the whole model has to be placed anew instead;
// null when it needn't.
const char* HXL3_place_changed(HXL3_idimension_system& system, HXL3_evaluated& found,
                               HXL3_g_node_span listed);

// Whether a constraint only affects the bodies that it joins: no equation relates it to other constraints,
// and it doesn't end on an evaluated curve or surface.
bool HXL3_has_local_effect(HXL3_v_node& v);
bool HXL3_ends_on_evaluated(const HXL3_d_node& d);
