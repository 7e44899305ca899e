#pragma once

#include <cstdint>

class HXL3_g_node;
class HXL3_node_list;
class HXL3_set_g_node;

// Whether a dimension of this type between two members of a set would say what is known without it when they
// leave the set: other constraints tie both to one body, where they stand to each other as in the set. To
// find out, such a dimension is made in the list for a moment.
bool HXL3_link_is_implied(HXL3_g_node& a, HXL3_g_node& b, std::int32_t type, const HXL3_set_g_node& set,
                          HXL3_node_list& dimensions);
