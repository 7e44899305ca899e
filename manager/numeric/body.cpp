#include "numeric/body.h"

void HXL3_body::move_like(const HXL3_body& other) {
  pivot_ = start_ + (other.pivot_ - other.start_);
  turn_ = other.turn_;
  if (!axes_turn_) return;
  for (int i = 0; i < freedom_count_; ++i) freedoms_[i].axis = turn_ * freedoms_[i].axis;
}

void HXL3_body::take_step(const double* columns) {
  HXL3_vec_3d shift, turn;
  for (const freedom& f : *this) (f.is_turn() ? turn : shift) += columns[f.column] * f.axis;
  pivot_ += shift;

  HXL3_dir_3d axis;
  const double angle = normalise(turn, axis);
  if (angle == 0.0) return;
  const HXL3_rotation rotation = HXL3_rotation_from_axis_angle(axis, -std::sin(angle), std::cos(angle));
  turn_ = rotation * turn_;
  if (!axes_turn_) return;
  for (int i = 0; i < freedom_count_; ++i) freedoms_[i].axis = rotation * freedoms_[i].axis;
}
