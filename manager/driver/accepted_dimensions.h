#pragma once

#include "interface/enumerations.h"

class HXL3_g_node;

// Which dimensions can be made between which geometry; each node may be null, and is then refused.

bool HXL3_dimension_is_valid(void* application_pointer, const HXL3_g_node* g1, const HXL3_g_node* g2,
                             HXL3_d_type type);
bool HXL3_symmetric_dimension_is_valid(const HXL3_g_node* g1, const HXL3_g_node* g2, const HXL3_g_node* plane,
                                       HXL3_d_type type);
