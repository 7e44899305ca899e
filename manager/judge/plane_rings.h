#pragma once

#include <vector>

class HXL3_basic_g_node;
class HXL3_d_node;
class HXL3_g_node;
class HXL3_v_node;

// Planes that coincide or are kept at distances stay parallel, and so do those of each body between them.
// Where such a ring leads back to a body, what lies between its planes has to add up to nothing. Answers the
// constraints of one around the body that can't, on whichever side of each other the planes are.
std::vector<HXL3_d_node*> HXL3_find_impossible_ring(HXL3_g_node& body,
                                                    const std::vector<HXL3_v_node*>& constraints);
bool HXL3_is_on_impossible_ring(HXL3_basic_g_node& node, const std::vector<HXL3_v_node*>& constraints);
