#pragma once

// A small alternative solver, as another company might deliver it. It makes points coincide, and records its
// calls.

#include <string>
#include <vector>

std::vector<std::string>& calls_of_back_end();
