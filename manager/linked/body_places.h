#pragma once

#include <vector>

#include "foundation/transform_3d.h"

class HXL3_g_node;

// The point with the least sum of squared distances from all geometry of the body. If there are several, it
// is the one nearest to the mean position.
HXL3_vec_3d HXL3_middle_of(HXL3_g_node& body);

// Points of a body's geometry, to measure the length of a motion. The application may name any point of an
// axis or plane, also one that is far away. So the point that is nearest to the middle of the body counts.
class HXL3_body_places {
 public:
  explicit HXL3_body_places(HXL3_g_node& body);

  double size() const { return size_; }  // the diameter of a ball around all places
  double longest_displacement(const HXL3_transform_3d& motion) const;
  // The longest displacement, plus for rotations that of a point on the ball.
  double motion_length(const HXL3_transform_3d& motion) const;

 private:
  void find_size();

  std::vector<HXL3_vec_3d> places_;
  double size_ = 0.0;
};
