#pragma once

#include "linked/linked_bodies.h"

// Where a model was drawn in place but for some parts, most bodies are consistent: they hold most of their
// neighbours as they are, and nothing between them is unmet. With all constraints between them.
HXL3_linked_bodies HXL3_find_consistent_bodies(const HXL3_linked_bodies& linked);
