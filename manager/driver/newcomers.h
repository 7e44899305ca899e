#pragma once

#include <span>
#include <vector>

#include "linked/kept_places.h"
#include "linked/kept_sides.h"

class HXL3_d_node;
class HXL3_g_node;

// Who is mated comes to the others. What has hung together before comes as one body; of two such groups the
// smaller one comes, or that which was mated later, but none that holds to something fixed.
class HXL3_newcomers {
 public:
  static bool is_new(HXL3_d_node& d);

  // False when nobody has to come, or not all that is new holds then. In that case nobody has moved.
  bool come(std::span<HXL3_d_node* const> some);
  void go_back();
  bool are_in(const HXL3_linked_bodies& linked) const;

 private:
  bool bring_together(const HXL3_linked_bodies& all, std::span<HXL3_d_node* const> added);
  bool bring(const HXL3_linked_bodies& group);
  void let_others_give_way(const HXL3_linked_bodies& all, std::span<HXL3_d_node* const> added);

  std::vector<HXL3_g_node*> moved_;
  std::vector<HXL3_kept_places> drawn_;
  HXL3_kept_sides sides_;
};
