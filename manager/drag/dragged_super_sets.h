#pragma once

#include <span>
#include <unordered_map>
#include <vector>

class HXL3_d_node;
class HXL3_g_node;
class HXL3_subdiagram;
struct HXL3_linked_bodies;

// Super sets among the bodies of a drag, such as a frame that is welded of many parts. Each moves as one
// body: the first of its bodies is its leader, and has the only unknowns.
class HXL3_dragged_super_sets {
 public:
  void find(const HXL3_linked_bodies& linked);
  void clear();
  bool are_none() const { return super_sets_.empty(); }

  // Makes the body the leader of its super set. Returns all bodies of the super set.
  std::vector<HXL3_g_node*> led_by(HXL3_g_node* body);
  HXL3_g_node* leader_of(HXL3_g_node* body) const;  // itself if it is in no super set
  bool is_leader(const HXL3_g_node& body) const;
  bool is_within_one(const HXL3_d_node& d) const;  // so the constraint holds wherever that moves

  // Moves the followers by the motions of their leaders in the system.
  void move_followers(std::span<HXL3_g_node* const> bodies, HXL3_subdiagram& system) const;

 private:
  std::vector<std::vector<HXL3_g_node*>> super_sets_;  // their leaders first
  std::unordered_map<const HXL3_g_node*, std::size_t> super_set_of_;
};
