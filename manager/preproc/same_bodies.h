#pragma once

#include <span>
#include <unordered_map>

class HXL3_d_node;
class HXL3_g_node;

// Bodies that can't move against each other are one body, and so is all known geometry. Constraints between
// two of them are redundant, and those that join them to others join these to one body.
class HXL3_same_bodies {
 public:
  HXL3_same_bodies(std::span<HXL3_d_node* const> constraints, double size);

  // The same for all that are one. Null for those that are one with known geometry.
  HXL3_g_node* representative_of(HXL3_g_node* body) const;

 private:
  std::unordered_map<HXL3_g_node*, HXL3_g_node*> parents_;
};
