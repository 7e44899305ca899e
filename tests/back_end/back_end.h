#pragma once

// A small alternative solver, as another company might deliver it: it lays points on points, and remembers
// what it was asked to do.

#include <string>
#include <vector>

std::vector<std::string>& calls_of_back_end();
