#pragma once

#include <functional>
#include <limits>
#include <optional>
#include <span>
#include <vector>

class HXL3_d_node;
class HXL3_g_node;

// For a model with few unsatisfied constraints. Moves bodies around these, as far as `may_move` allows it, so
// that all constraints on them are satisfied for which `counts` is true. Returns the bodies that have moved.
// Returns none without a solution near by, or if a body had to move farther than `longest`: then no body has
// moved. `size` is that of the model.
std::optional<std::vector<HXL3_g_node*>> HXL3_correct_nearby(
    std::span<HXL3_d_node* const> unsatisfied, const std::function<bool(HXL3_g_node&)>& may_move,
    const std::function<bool(HXL3_d_node&)>& counts, double size,
    double longest = std::numeric_limits<double>::infinity());
