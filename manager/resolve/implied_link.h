#pragma once

class HXL3_d_node;
class HXL3_set_g_node;

// Whether a dimension between two geometries that were cut off from a rigid set says what is known without
// it: other constraints tie both to one body, where they stand to each other as in the set.
bool HXL3_link_is_implied(HXL3_d_node& link, const HXL3_set_g_node& set);
