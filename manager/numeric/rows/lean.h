#pragma once

#include "numeric/rows/matrix_row.h"

// How far a direction leans out of an axis, towards another that is perpendicular to the axis. It is an angle
// for a direction between the two, and else its share of the angle. Stated for both perpendiculars of an axis
// it means that the direction is that of the axis, and not the opposite one.
struct HXL3_lean {
  double angle;
  HXL3_vec_3d by_direction;  // its derivatives
  HXL3_vec_3d by_axis;
  HXL3_vec_3d by_towards;

  HXL3_lean(const HXL3_dir_3d& direction, const HXL3_dir_3d& axis, const HXL3_dir_3d& towards);

  // For directions that turn with their ends: the axis and what is perpendicular to it with the first.
  static void state(HXL3_equation& equation, const HXL3_row_end& first, const HXL3_dir_3d& axis,
                    const HXL3_dir_3d& towards, const HXL3_row_end& second, const HXL3_dir_3d& direction);
};
