#pragma once

#include <string>

#include "application/model.h"

// The independent check: measures a constraint with the application's own coordinates. Returns a line for
// each error, and an empty text if the constraint is satisfied.
namespace in_memory {

std::string objections_to(const dimension& asked);
std::string objections_to(const equation& asked);
std::string objections_to(
    const geometry& asked);  // checks that fixed geometry hasn't moved, and that a rigid set is unchanged

}  // namespace in_memory
