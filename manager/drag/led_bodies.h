#pragma once

#include <span>
#include <unordered_map>
#include <vector>

class HXL3_d_node;
class HXL3_g_node;
class HXL3_subdiagram;
struct HXL3_linked_bodies;

// Super sets among those that a hand may move, such as a frame that is welded of many parts. Each goes as
// one body, behind one of them that leads the others.
class HXL3_led_bodies {
 public:
  void find(const HXL3_linked_bodies& linked);
  void forget();
  bool are_none() const { return super_sets_.empty(); }

  // The body with all that go with it. It leads them from now on.
  std::vector<HXL3_g_node*> led_by(HXL3_g_node* body);
  HXL3_g_node* representative_of(HXL3_g_node* body) const;  // itself, where it goes alone
  bool leads(const HXL3_g_node& body) const;
  bool are_joined_by(const HXL3_d_node& d) const;  // then that holds wherever they go

  // To where the system has taken their leaders.
  void follow(std::span<HXL3_g_node* const> bodies, HXL3_subdiagram& system) const;

 private:
  std::vector<std::vector<HXL3_g_node*>> super_sets_;  // their leaders first
  std::unordered_map<const HXL3_g_node*, std::size_t> super_set_of_;
};
