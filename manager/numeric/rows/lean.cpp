#include "numeric/rows/lean.h"

#include <cmath>

HXL3_lean::HXL3_lean(const HXL3_dir_3d& direction, const HXL3_dir_3d& axis)
    : direction_(direction), axis_(axis), leaning_(direction) {
  double cosine = dot(direction, axis), sine = length(cross(axis, direction));
  if (cosine < 0.0 && sine < 1e-8) {
    // The opposite direction has no unique tangent vector. This one is the same for all perpendiculars.
    sine = 1e-8;
    leaning_ = -axis + sine * any_perpendicular(axis);
  }
  // The angle between both, as a multiple of its projection. Near 0 by a series.
  const bool is_small = cosine > 0.0 && sine < 1e-3;
  const double size = is_small ? sine : std::atan2(sine, cosine);
  scale_ = is_small ? 1.0 + sine * sine / 6.0 : size / sine;
  scale_change_ =
      is_small ? -1.0 / 3.0 - sine * sine * 2.0 / 15.0 : (size * cosine / sine - 1.0) / (sine * sine);
}

HXL3_lean::part HXL3_lean::towards(const HXL3_dir_3d& perpendicular) const {
  const double projected = dot(leaning_, perpendicular);
  return {scale_ * projected, scale_ * perpendicular + scale_change_ * projected * axis_,
          scale_change_ * projected * leaning_, scale_ * leaning_};
}

void HXL3_lean::state(HXL3_equation& equation, const HXL3_row_end& first, const HXL3_dir_3d& perpendicular,
                      const HXL3_row_end& second) const {
  const part lean = towards(perpendicular);
  equation.residual = lean.angle;
  equation.turn_apart(first, second, cross(direction_, lean.by_direction));
}
