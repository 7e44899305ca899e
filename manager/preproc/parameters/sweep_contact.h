#pragma once

#include "nodes/dimensions/d_node.h"

// Whether a contact runs along a whole ruling of a sweep surface, so that the parameter of the ruling is all
// there is to say about it.
bool HXL3_is_sweep_contact(const HXL3_d_node& contact);
