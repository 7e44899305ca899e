#pragma once

#include "foundation/short_list.h"
#include "nodes/g_node.h"

// What the neighbours of a geometry did in this step. The geometry starts from where they would carry it, so
// that it is placed at the solution which is nearest to its present one.
class HXL3_neighbour_motion {
 public:
  explicit HXL3_neighbour_motion(HXL3_g_node& node);

  bool has_parameters() const { return has_parameters_; }  // some neighbour is a curve or a general surface
  void carry(HXL3_geometry& geometry, int parts) const;

 private:
  static constexpr int most_told = 3;

  HXL3_short_list<HXL3_transform_3d, most_told> motions_;
  bool has_parameters_ = false;
};
