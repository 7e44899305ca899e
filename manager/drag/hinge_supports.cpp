// What supports a dragged part that turns on a hinge.

#include <algorithm>
#include <iterator>
#include <optional>
#include <ranges>
#include <unordered_map>
#include <vector>

#include "drag/mechanism.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "preproc/joint.h"

namespace {

// A hinge, which may also let the body slide along its axis.
bool is_hinge(const std::optional<HXL3_motion_space>& joint) {
  const int slides = joint ? joint->translations().freedoms() : 0;
  return joint && slides <= 1 && joint->freedoms() - slides == 1;
}

}  // namespace

std::vector<HXL3_dragged_mechanism::support> HXL3_dragged_mechanism::find_supports() const {
  if (linked_.bodies.size() < 2 || dragged_.size() != 1 || !dragged_.front()->as_set_g_node()) return {};
  std::unordered_map<const HXL3_g_node*, std::size_t> index;
  for (HXL3_g_node* body : linked_.bodies) index.emplace(body, index.size());
  const auto bodies_at = [&index](HXL3_d_node* d) {
    HXL3_short_list<std::size_t, 3> bodies;
    for (HXL3_g_node* body : HXL3_free_bodies_at(*d))
      if (const auto found = index.find(body); found != index.end()) bodies.push_back(found->second);
    return bodies;
  };
  std::vector<support> found(linked_.bodies.size());
  const auto is_dragged = [this](std::size_t i) { return levels_[i] == 0; };  // with its super set
  const auto is_support = [&found](std::size_t i) { return found[i] != support::none; };

  bool has_fixed_geometry = false;
  for (HXL3_d_node* d : linked_.constraints)
    if (const auto bodies = bodies_at(d); bodies.size() == 1) {  // between the body and fixed geometry
      has_fixed_geometry = true;
      if (!is_dragged(bodies.front())) found[bodies.front()] = support::base;
    }
  if (!has_fixed_geometry)
    for (std::size_t i = 0; i < found.size(); ++i)
      if (levels_[i] == levels_.back()) found[i] = support::base;

  // The constraints are in the order of their distance from the hand. So one pass from the last to the first
  // finds most carriers.
  for (bool has_grown = true; has_grown;) {
    has_grown = false;
    for (HXL3_d_node* d : linked_.constraints | std::views::reverse) {
      const auto bodies = bodies_at(d);
      if (std::ranges::none_of(bodies, is_support)) continue;
      for (const std::size_t i : bodies)
        if (!is_dragged(i) && !is_support(i)) {
          found[i] = support::carrier;
          has_grown = true;
        }
    }
  }
  std::vector<HXL3_d_node*> hinge;
  std::ranges::copy_if(linked_.constraints, std::back_inserter(hinge), [&](HXL3_d_node* d) {
    const auto bodies = bodies_at(d);
    return std::ranges::any_of(bodies, is_dragged) && std::ranges::any_of(bodies, is_support);
  });
  HXL3_g_node& body = *dragged_.front();
  return is_hinge(HXL3_find_joint(body, hinge, body.centroid(), size_)) ? found : std::vector<support>();
}
