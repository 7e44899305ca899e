#pragma once

#include <array>
#include <optional>
#include <span>

#include "foundation/transform_3d.h"
#include "values/g_node_type.h"

// How a body gets to where several things hold it: first it is turned, then shifted.

// A direction of the body, and the one that it shall have.
struct HXL3_direction_pair {
  HXL3_dir_3d from, to;
  bool may_look_back = false;  // the opposite one would do as well
};

// Turns the first pair onto each other, and as far as that leaves the body free, the one that leads most
// across it.
HXL3_rotation HXL3_find_rotation(std::span<const HXL3_direction_pair> turns);

// A place where something of the body shall be: a point, or no more than somewhere on a line or in a plane,
// which has this direction. The way leads there from where it is.
struct HXL3_held_place {
  HXL3_g_node_type on;
  HXL3_dir_3d direction;
  HXL3_vec_3d way;

  bool is_reached_by(const HXL3_vec_3d& shift) const;
};

// Goes to one place after the other, each time only in directions in which the earlier ones leave it free.
class HXL3_shift {
 public:
  // What has less than this share of a direction to itself is held by the others.
  explicit HXL3_shift(double least_share) : least_share_(least_share) {}

  void go_to(const HXL3_held_place& place);

  const HXL3_vec_3d& way() const { return way_; }
  bool is_held() const { return held_count_ == 3; }
  HXL3_vec_3d free_part(HXL3_vec_3d of) const;
  std::optional<HXL3_dir_3d> last_free_way() const;  // where only one is left
  std::optional<HXL3_dir_3d> any_free_way() const;

 private:
  void reach(const HXL3_dir_3d& along, double distance);

  const double least_share_;
  std::array<HXL3_vec_3d, 3> held_;  // across one another
  int held_count_ = 0;
  HXL3_vec_3d way_;
};

struct HXL3_moved_place {
  HXL3_vec_3d from, to;
};
// The rigid motion that takes places as near as it can to others.
HXL3_transform_3d HXL3_rigid_fit(std::span<const HXL3_moved_place> places);
