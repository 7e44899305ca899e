#pragma once

#include <optional>
#include <unordered_set>
#include <vector>

#include "linked/mobility.h"
#include "values/motion_space.h"

// How everything else can still move as one when some geometry stays where it is: then all that is asked
// between the two holds on.
class HXL3_common_motion {
 public:
  HXL3_common_motion(const std::unordered_set<const HXL3_g_node*>& standing, double size);

  bool is_none() const { return !(length(motion_) > 0.0); }
  HXL3_felt_motion felt_by(const HXL3_geometry& g) const;
  bool moves(HXL3_g_node& body) const;  // or one of its members

 private:
  HXL3_vec_3d shift_at(const HXL3_small_motion& m, const HXL3_vec_3d& place) const;

  HXL3_vec_3d centre_;
  double size_;
  HXL3_small_motion motion_;  // of all that there are, one that is like no other
};

// Whatever hangs on a plane can still slide along it, all as one. Mostly that says already how each of some
// linked nodes can move, and its equations needn't be asked. Nothing where they must be.
std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_common_motion(const HXL3_linked_nodes& linked);
