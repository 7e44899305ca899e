#include "numeric/rows/lean.h"

#include <cmath>

HXL3_lean::HXL3_lean(const HXL3_dir_3d& direction, const HXL3_dir_3d& axis, const HXL3_dir_3d& towards) {
  HXL3_vec_3d leaning = direction;
  double cosine = dot(leaning, axis), sine = length(cross(axis, leaning));
  if (cosine < 0.0 && sine < 1e-8) {
    // The opposite direction leans any way: let it be the same one for all that is perpendicular.
    sine = 1e-8;
    leaning = -axis + sine * any_perpendicular(axis);
  }
  // The angle is that between direction and axis, and its share what the projection tells.
  const bool is_small = cosine > 0.0 && sine < 1e-3;
  const double size = is_small ? sine : std::atan2(sine, cosine);
  const double scale = is_small ? 1.0 + sine * sine / 6.0 : size / sine;
  const double scale_change =
      is_small ? -1.0 / 3.0 - sine * sine * 2.0 / 15.0 : (size * cosine / sine - 1.0) / (sine * sine);
  const double projected = dot(leaning, towards);
  angle = scale * projected;
  by_direction = scale * towards + scale_change * projected * axis;
  by_axis = scale_change * projected * leaning;
  by_towards = scale * leaning;
}

void HXL3_lean::state(HXL3_equation& equation, const HXL3_row_end& first, const HXL3_dir_3d& axis,
                      const HXL3_dir_3d& towards, const HXL3_row_end& second, const HXL3_dir_3d& direction) {
  const HXL3_lean lean(direction, axis, towards);
  equation.residual = lean.angle;
  equation.turn_apart(first, second, cross(direction, lean.by_direction));
}
