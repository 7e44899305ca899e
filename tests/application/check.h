#pragma once

#include <string>

#include "application/model.h"

// The independent check: measures a constraint from the application's own coordinates. The answer says what
// is wrong, a line for each fault, and is empty when the constraint holds.
namespace in_memory {

std::string objections_to(const dimension& asked);
std::string objections_to(const equation& asked);
std::string objections_to(
    const geometry& asked);  // it stayed where it was fixed, and in place within its rigid set

}  // namespace in_memory
