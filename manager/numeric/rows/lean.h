#pragma once

#include "numeric/rows/matrix_row.h"

// The tangent vector of the unit sphere that leads from an axis to a direction, as long as the angle between
// them (the logarithmic map). Unlike the cross product, it doesn't vanish where they are opposite.
class HXL3_lean {
 public:
  HXL3_lean(const HXL3_dir_3d& direction, const HXL3_dir_3d& axis);

  // The component towards a perpendicular of the axis, and its derivatives.
  struct part {
    double angle;
    HXL3_vec_3d by_direction;
    HXL3_vec_3d by_axis;
    HXL3_vec_3d by_towards;
  };
  part towards(const HXL3_dir_3d& perpendicular) const;

  // For directions that turn with their ends: the axis and the perpendicular with the first.
  void state(HXL3_equation& equation, const HXL3_row_end& first, const HXL3_dir_3d& perpendicular,
             const HXL3_row_end& second) const;

 private:
  const HXL3_vec_3d direction_, axis_;
  HXL3_vec_3d leaning_;  // the direction, unless it is the opposite one
  double scale_;         // of the projection
  double scale_change_;
};
