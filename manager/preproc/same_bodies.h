#pragma once

#include <span>
#include <unordered_map>

class HXL3_d_node;
class HXL3_g_node;

// Bodies that leave each other no motion where these constraints hold: they are one body, and all that stands
// is one, too. What joins two of them says nothing new, and what joins others to several of them joins these
// to one.
class HXL3_same_bodies {
 public:
  HXL3_same_bodies(std::span<HXL3_d_node* const> constraints, double size);

  // Whom a body goes with: the same one for all of them, and null for those that can't leave what stands.
  HXL3_g_node* representative_of(HXL3_g_node* body) const;

 private:
  std::unordered_map<HXL3_g_node*, HXL3_g_node*> leaders_;  // each leads on to the next one
};
