#pragma once

#include "linked/linked_bodies.h"

// Those that hold most of their neighbours as they stand, with all constraints between them. Where a model
// was drawn in place but for some parts, these are right, and the others belong beside them.
HXL3_linked_bodies HXL3_find_standing_bodies(const HXL3_linked_bodies& linked);
