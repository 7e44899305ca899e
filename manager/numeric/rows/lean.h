#pragma once

#include "numeric/rows/matrix_row.h"

// How a direction leans out of an axis.
class HXL3_lean {
 public:
  HXL3_lean(const HXL3_dir_3d& direction, const HXL3_dir_3d& axis);

  // How far it does so towards another direction that is perpendicular to the axis. It is an angle for a
  // direction between the two, and else its share of the angle. Stated for both perpendiculars of an axis it
  // means that the direction is that of the axis, and not the opposite one.
  struct part {
    double angle;
    HXL3_vec_3d by_direction;  // its derivatives
    HXL3_vec_3d by_axis;
    HXL3_vec_3d by_towards;
  };
  part towards(const HXL3_dir_3d& perpendicular) const;

  // For directions that turn with their ends: the axis and what is perpendicular to it with the first.
  void state(HXL3_equation& equation, const HXL3_row_end& first, const HXL3_dir_3d& perpendicular,
             const HXL3_row_end& second) const;

 private:
  const HXL3_vec_3d direction_, axis_;
  HXL3_vec_3d leaning_;  // the direction, but never the opposite one
  double scale_;         // of what the projection tells
  double scale_change_;
};
