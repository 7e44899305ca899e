#pragma once

#include <functional>
#include <span>
#include <unordered_map>

class HXL3_d_node;
class HXL3_g_node;

// Finds bodies that can't move against each other. They count as one body, and so does all known geometry: a
// constraint within it is redundant, and constraints from it to a third body are one joint.
class HXL3_same_bodies {
 public:
  using known_bodies = std::function<bool(const HXL3_g_node&)>;
  // Free bodies for which `is_known` returns true count as known geometry.
  HXL3_same_bodies(std::span<HXL3_d_node* const> constraints, double size, const known_bodies& is_known = {});

  // The same body for all that count as one. Null if they count as known geometry.
  HXL3_g_node* representative_of(HXL3_g_node* body) const;

 private:
  std::unordered_map<HXL3_g_node*, HXL3_g_node*> parents_;
};
