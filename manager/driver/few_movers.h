#pragma once

#include "driver/driver_part.h"

struct HXL3_linked_bodies;

// Bodies have moved until all constraints hold. Where fewer can go less far instead, these do: whoever could
// stay stays, and rather the many than the few. The bodies are given with all constraints on them, and
// whoever moves now is added.
void HXL3_let_few_move(HXL3_idimension_system& system, HXL3_linked_bodies& moved);
