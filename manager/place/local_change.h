#pragma once

#include <functional>
#include <limits>
#include <optional>
#include <span>
#include <vector>

class HXL3_d_node;
class HXL3_g_node;

// Where few constraints don't hold, few bodies have to move. Corrects the bodies around these constraints,
// among those that may move, so that all constraints on them hold that count. Answers the bodies that have
// moved. None where it finds no solution near by, or a body would have to go farther than wanted: then
// nothing has moved. The size is that of the model.
std::optional<std::vector<HXL3_g_node*>> HXL3_correct_nearby(
    std::span<HXL3_d_node* const> unmet, const std::function<bool(HXL3_g_node&)>& may_move,
    const std::function<bool(HXL3_d_node&)>& counts, double size,
    double longest = std::numeric_limits<double>::infinity());
