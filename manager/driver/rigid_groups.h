#pragma once

#include <cstddef>
#include <span>
#include <unordered_map>
#include <vector>

#include "linked/linked_bodies.h"

// Whether the constraint is satisfied and holds its ends together. Angles don't: a parallel body can be
// anywhere.
bool HXL3_holds_together(HXL3_d_node& d);

// The bodies of a connected component, in groups that satisfied constraints hold together. The ends of an
// unsatisfied constraint stay in two groups: any constraint that would join these groups is ignored.
//
// Groups are identified by their rank. Rank 0 is known geometry, with all bodies that are held to it. The
// other groups are sorted by size, the largest first, and then by their oldest body.
class HXL3_rigid_groups {
 public:
  HXL3_rigid_groups(const HXL3_linked_bodies& component, std::span<HXL3_d_node* const> unsatisfied);

  std::size_t count() const { return groups_.size(); }  // without rank 0
  std::size_t rank_of(HXL3_g_node& end) const;
  // Whether it is held to known geometry; without any, to the largest group.
  bool is_in_assembly(HXL3_g_node& end) const;
  // A group, with its constraints to groups of the ranks from `first` to before `end`.
  HXL3_linked_bodies joined_to(std::size_t rank, std::size_t first, std::size_t end) const;

 private:
  const HXL3_linked_bodies& component_;
  std::vector<std::vector<HXL3_g_node*>> groups_;
  std::unordered_map<const HXL3_g_node*, std::size_t> ranks_;
};
