#pragma once

#include <vector>

#include "foundation/transform_3d.h"

class HXL3_g_node;

// The point with the least sum of squared distances from all geometry of the body. Where their directions
// leave it open, it is the one nearest to the mean position.
HXL3_vec_3d HXL3_middle_of(HXL3_g_node& body);

// The places of a body's geometry, to measure how far a motion takes it. The application may name any point
// of an axis or plane, also one that is far away. So such geometry counts where it is nearest to the middle
// of the body.
class HXL3_body_places {
 public:
  explicit HXL3_body_places(HXL3_g_node& body);

  double size() const { return size_; }  // the diameter of a ball around all places
  double longest_displacement(const HXL3_transform_3d& motion) const;
  // The greatest displacement of a place, and for rotations that of a point on the ball.
  double way_by(const HXL3_transform_3d& motion) const;

 private:
  void find_size();

  std::vector<HXL3_vec_3d> places_;
  double size_ = 0.0;
};
