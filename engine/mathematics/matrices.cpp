/*
 * Builds motions and judges how far they move a model. The tests turn a length tolerance into an
 * angle by dividing it by the size of the model, so the size must not be zero. ray_onto_ray
 * combines the smallest rotation between two directions with the translation that fits it.
 */
#include "engine/mathematics/matrices.h"

#include <algorithm>

#include "engine/mathematics/vectors.h"

namespace {

// The greatest angle by which a coordinate axis is rotated.
double greatest_rotation(const HXL3_rotation& rotation) {
  // This can be less than the angle of the rotation itself: 120° about (1, 1, 1) swaps the axes
  // and moves each by only 90°.
  double angle = 0;
  for (const HXL3_vec_3d& axis : {HXL3_vec_3d{1, 0, 0}, {0, 1, 0}, {0, 0, 1}})
    angle = std::max(angle, angle_between(axis, rotation * axis));
  return angle;
}

HXL3_rotation rotation_between(const HXL3_dir_3d& from, const HXL3_dir_3d& to) {
  constexpr double opposite = 1e-12;  // sine
  HXL3_dir_3d axis;
  const double sine = unit_normal(to, from, axis);
  const double cosine = dot(from, to);
  if (sine == 0 && cosine > 0) return {};
  // Opposite directions give no usable axis, so the half turn below goes about any normal of
  // "from". The result nearly equals "to", and the second call corrects the remainder; its cosine
  // is positive, so the recursion ends there.
  const bool are_opposite = sine <= opposite && cosine < 0;
  if (!are_opposite) return HXL3_rotation_from_axis_angle(axis, sine, cosine);
  const HXL3_rotation half_turn = HXL3_rotation_from_axis_angle(unit(across(from)), 0, -1);
  return rotation_between(HXL3_rotate_direction(half_turn, from), to) * half_turn;
}

}  // namespace

double* new_matrix(const HXL3_transform_3d& motion) {
  double* const matrix = new double[16];
  write_motion(motion, matrix);
  return matrix;
}

bool is_translation(const HXL3_transform_3d& motion, double tolerance, double size) {
  // At the distance "size", this angle moves a point by about the tolerance: 0.001 for a size of
  // 1000 allows 1e-6 radians.
  return greatest_rotation(motion.rotation) <= tolerance / size;
}

bool moves_nothing(const HXL3_transform_3d& motion, double tolerance, double size) {
  return is_translation(motion, tolerance, size) && length(motion.translation) <= tolerance;
}

HXL3_transform_3d ray_onto_ray(const HXL3_vec_3d& from, const HXL3_vec_3d& from_direction,
                               const HXL3_vec_3d& to, const HXL3_vec_3d& to_direction) {
  HXL3_transform_3d motion{rotation_between(unit(from_direction), unit(to_direction))};
  // The translation depends on the rotation, so it is set last.
  motion.place_point(from, to);
  return motion;
}
