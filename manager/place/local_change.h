#pragma once

#include <functional>
#include <limits>
#include <optional>
#include <span>
#include <vector>

class HXL3_d_node;
class HXL3_g_node;

// Where few constraints don't hold, few bodies have to move. Answers these once all constraints on them hold.
// None when that isn't found near by, or somebody would have to go farther than wanted: then nothing has
// moved. The size is that of the model.
std::optional<std::vector<HXL3_g_node*>> HXL3_correct_nearby(
    std::span<HXL3_d_node* const> unmet, const std::function<bool(HXL3_g_node&)>& may_move,
    const std::function<bool(HXL3_d_node&)>& counts, double size,
    double most_way = std::numeric_limits<double>::infinity());
