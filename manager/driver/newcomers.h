#pragma once

#include <cstdint>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

#include "linked/kept_places.h"
#include "linked/kept_sides.h"

class HXL3_d_node;
class HXL3_g_node;

// Who is mated comes to the others: where constraints are new, the bodies that were mated last go to a place
// beside those that stand, and these stay.
class HXL3_newcomers {
 public:
  static bool is_new(const HXL3_d_node& d);

  // False when nobody has to come, or not all that is new holds then. In that case nobody has moved.
  bool come(std::span<HXL3_d_node* const> some);
  void go_back();
  bool are_in(const HXL3_linked_bodies& linked) const;

 private:
  // Since when a body has been mated; then since when it has been there.
  using seniority = std::pair<std::int32_t, std::int32_t>;
  seniority seniority_of(HXL3_g_node& body);
  bool bring(HXL3_g_node& body);

  std::vector<HXL3_g_node*> moved_;
  std::vector<HXL3_kept_places> drawn_;
  HXL3_kept_sides sides_;
  std::unordered_map<HXL3_g_node*, seniority> known_;
};
