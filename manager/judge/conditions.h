#pragma once

#include <functional>
#include <map>
#include <utility>
#include <vector>

class HXL3_v_node;

// All that decides whether these can hold together: what is asked, the shape of each body where they meet it,
// who is fixed, and on which sides they lie. It is the same wherever a body is led. Where it can't be told,
// it isn't equal to itself.
std::vector<double> HXL3_conditions_of(const std::vector<HXL3_v_node*>& constraints);
// What others ask of the bodies that these join, by their numbers: the value, and how many they join.
using HXL3_asked_there = std::map<int, std::pair<double, std::size_t>>;
HXL3_asked_there HXL3_asked_beside(const std::vector<HXL3_v_node*>& constraints,
                                   const std::function<bool(HXL3_v_node&)>& is_left_out);
