/*
 * Applies steps to the place of a rigid body: shifts go to the pivot and turns to the rotation,
 * while axes that turn are derived anew from their start, so that rounding doesn't build up in
 * them.
 */
#include "numeric/body.h"

#include <algorithm>

double HXL3_body_place::motion_length(double length_per_radian) const {
  double longest = length(pivot - start);
  // Two axes suffice, since a rotation that leaves both in place leaves the third too.
  for (const HXL3_vec_3d& axis : {HXL3_vec_3d(1, 0, 0), HXL3_vec_3d(0, 1, 0)})
    longest = std::max(longest, length_per_radian * length(turn * axis - axis));
  return longest;
}

void HXL3_body::go_to(const HXL3_body_place& place) {
  now_ = place;
  if (!axes_turn_) return;
  for (int i = 0; i < freedom_count_; ++i) freedoms_[i].axis = now_.turn * start_axes_[i];
}

void HXL3_body::take_step(const double* columns) {
  HXL3_vec_3d shift, turn;
  for (const freedom& f : *this) (f.is_turn() ? turn : shift) += columns[f.column] * f.axis;
  now_.pivot += shift;
  if (!can_turn()) return;

  HXL3_dir_3d axis;
  const double angle = normalise(turn, axis);
  if (angle == 0.0) return;
  go_to({now_.start, now_.pivot,
         HXL3_rotation_from_axis_angle(axis, -std::sin(angle), std::cos(angle)) * now_.turn});
}

void HXL3_body::slide_back() {
  // With free shifts along y and z and a displacement of (5, 2, 1), only the 5 is undone.
  HXL3_vec_3d back = now_.start - now_.pivot;
  int shifts = 0;
  for (const freedom& f : *this)
    if (!f.is_turn()) back -= dot(back, f.axis) * f.axis, ++shifts;
  if (shifts < 3) now_.pivot += back;
}
