#pragma once

#include <optional>
#include <vector>

#include "foundation/transform_3d.h"

class HXL3_d_node;
class HXL3_geometry;
class HXL3_h_node;

// Holds one rigid set to another: together, the dimensions between the two leave it no freedom there. Some of
// them place it; the others only have to agree.
class HXL3_rigid_mate {
 public:
  // From the halves of all these dimensions, on the members of the set that is to be moved. None when they
  // leave it some freedom.
  static std::optional<HXL3_rigid_mate> find(std::vector<HXL3_h_node*> ends);
  // It takes such dimensions to place a set. Others only turn it, or have to agree.
  static bool can_hold_in_place(const HXL3_d_node& d);

  // What takes the set to its place beside the other one, as that stands now. None when there is no such
  // place.
  std::optional<HXL3_transform_3d> fit() const;
  // To all such places, that of fit() first. They differ by senses and sides.
  std::vector<HXL3_transform_3d> places() const { return find_places(false); }
  // The set may lie on other sides of the other one, and isn't in such a place yet.
  bool leaves_sides_open() const;

 private:
  explicit HXL3_rigid_mate(std::vector<HXL3_h_node*> ends);
  bool choose_placing();
  std::vector<HXL3_transform_3d> find_places(bool only_first) const;
  bool is_met() const;
  bool is_met_after(const HXL3_transform_3d& motion) const;

  std::vector<HXL3_h_node*> ends_;
  std::vector<HXL3_h_node*> placing_;
  std::vector<HXL3_geometry*> moving_;  // all that the dimensions know of the set that is to be moved
};
