#pragma once

#include "linked/linked_bodies.h"

// The bodies that were drawn in place, with the constraints between them. Such a body satisfies its
// constraints to most of its neighbours, and all constraints to other bodies of this kind.
HXL3_linked_bodies HXL3_find_consistent_bodies(const HXL3_linked_bodies& linked);
