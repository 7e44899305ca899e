/*
 * Builds rotation matrices from axes, angles or pairs of directions, and reads axes and angles
 * back from them. Rigid motions are put together on top of these: the rotation is set first, then
 * the translation that takes a chosen point to its place. Where an axis is poorly determined, near
 * no turn or a half turn, separate branches choose one.
 */
#include "foundation/transform_3d.h"

#include <cmath>

#include "foundation/globals.h"

namespace {

HXL3_rotation transposed(const HXL3_rotation& r) {
  return {{{r.row[0].x, r.row[1].x, r.row[2].x},
           {r.row[0].y, r.row[1].y, r.row[2].y},
           {r.row[0].z, r.row[1].z, r.row[2].z}}};
}

// The symmetric part of a rotation is cosine * I + (1 - cosine) * axis * axisᵀ. Without the first term, all
// columns are parallel to the axis, and the longest is the most exact. The last of equally long ones is
// chosen within a tolerance, since the sense of the axis mustn't depend on rounding.
HXL3_vec_3d axis_from_symmetric_part(const HXL3_rotation& rotation, double cosine) {
  // For a half turn about z, the cosine is -1 and the columns are 0, 0 and (0, 0, 4).
  const HXL3_rotation identity;
  const HXL3_rotation transpose = transposed(rotation);
  const double resolution = HXL3_angular_resolution();
  HXL3_vec_3d longest{0, 0, 0};
  for (int i = 0; i < 3; ++i) {
    const HXL3_vec_3d column = rotation.row[i] + transpose.row[i] - 2 * cosine * identity.row[i];
    if (length(column) > length(longest) - resolution) longest = column;
  }
  return longest;
}

// The trace of a rotation is 1 + 2 * cosine.
double cosine_of(const HXL3_rotation& r) { return 0.5 * (r.row[0].x + r.row[1].y + r.row[2].z - 1); }

// The sine vanishes for no turn as well, so the sign of the cosine decides.
bool is_half_turn(double sine, double cosine) { return HXL3_is_zero_angle(sine) && cosine < 0; }

}  // namespace

// --- Rotations ---

HXL3_rotation HXL3_rotation_inverse(const HXL3_rotation& rotation) {
  // The cross products of the rows, divided by the determinant, are the columns of the inverse.
  // The determinant mustn't be 0.
  const auto& [x, y, z] = rotation.row;
  const HXL3_vec_3d yz = cross(y, z);
  const double determinant = dot(x, yz);
  return transposed({{yz / determinant, cross(z, x) / determinant, cross(x, y) / determinant}});
}

// Only the ratio and signs of sine and cosine count, but they mustn't both be 0. A quarter turn
// about z has w = k = (0, 0, 1) and c = 0, which gives the rows (0, 1, 0), (-1, 0, 0), (0, 0, 1).
HXL3_rotation HXL3_rotation_from_axis_angle(const HXL3_dir_3d& axis, double sine, double cosine) {
  const double size = std::sqrt(sine * sine + cosine * cosine);
  const double c = cosine / size;
  const HXL3_vec_3d w = sine / size * axis;
  const HXL3_vec_3d k = (1 - c) * axis;
  return {{{c + k.x * axis.x, k.x * axis.y + w.z, k.x * axis.z - w.y},
           {k.y * axis.x - w.z, c + k.y * axis.y, k.y * axis.z + w.x},
           {k.z * axis.x + w.y, k.z * axis.y - w.x, c + k.z * axis.z}}};
}

HXL3_vec_3d HXL3_small_rotation_angles(const HXL3_rotation& rotation) {
  const auto& [x, y, z] = rotation.row;
  return 0.5 * HXL3_vec_3d(z.y - y.z, x.z - z.x, y.x - x.y);
}

HXL3_axis_angle HXL3_rotation_axis_angle(const HXL3_rotation& rotation) {
  const auto& [x, y, z] = rotation.row;
  // The signs are opposite to those in HXL3_small_rotation_angles, since the angle is left-handed
  // here.
  const HXL3_vec_3d twice_sine{y.z - z.y, z.x - x.z, x.y - y.x};
  const double sine = 0.5 * length(twice_sine);
  const double cosine = cosine_of(rotation);
  const bool is_straight = sine < HXL3_singular;

  // Near a half turn, the skew-symmetric part vanishes and doesn't determine the axis.
  if (cosine < 0) {
    const HXL3_dir_3d axis = unit(axis_from_symmetric_part(rotation, cosine));
    if (is_straight) return {axis, 0, -1};
    // The symmetric part is the same for an axis and its opposite. The skew-symmetric part tells
    // which of them goes with a positive sine.
    return {dot(axis, twice_sine) < 0 ? -axis : axis, sine, cosine};
  }
  // Without a turn, any axis will do.
  if (is_straight) return {HXL3_dir_3d::z_axis(), 0, 1};
  return {unit(twice_sine), sine, cosine};
}

HXL3_rotation HXL3_rotation_between(const HXL3_dir_3d& from, const HXL3_dir_3d& to,
                                    const HXL3_dir_3d* half_turn_axis) {
  HXL3_dir_3d axis;
  // `to` comes first because angles are left-handed: from x to -y, the axis is z.
  const double sine = unit_normal(to, from, axis);
  const double cosine = dot(from, to);
  if (is_half_turn(sine, cosine)) {
    // An exact half turn takes `from` to nearly `to`, and the second call adds the small rotation
    // that remains. A given axis must be about perpendicular to `from`: one along it would leave
    // `from` in place, and the calls would never end.
    const HXL3_rotation half_turn =
        HXL3_rotation_from_axis_angle(half_turn_axis ? *half_turn_axis : any_perpendicular(from), 0, -1);
    return HXL3_rotation_between(HXL3_rotate_direction(half_turn, from), to) * half_turn;
  }
  if (sine < HXL3_singular && cosine > 0) return {};
  return HXL3_rotation_from_axis_angle(axis, sine, cosine);
}

// --- Rigid motions ---

HXL3_transform_3d HXL3_transform_3d::align(const HXL3_vec_3d& from_point, const HXL3_dir_3d& from_direction,
                                           const HXL3_vec_3d& to_point, const HXL3_dir_3d& to_direction,
                                           const HXL3_dir_3d* half_turn_axis) {
  HXL3_transform_3d motion{HXL3_rotation_between(from_direction, to_direction, half_turn_axis)};
  // Needs the rotation, so it comes after it.
  motion.place_point(from_point, to_point);
  return motion;
}

HXL3_transform_3d HXL3_transform_3d::rotation_about(const HXL3_vec_3d& point, const HXL3_dir_3d& axis,
                                                    double sine, double cosine) {
  HXL3_transform_3d motion{HXL3_rotation_from_axis_angle(axis, sine, cosine)};
  // Keeps the point in place. For the point (1, 0, 0) and a quarter turn about z, the translation
  // is (1, 0, 0) - (0, -1, 0) = (1, 1, 0).
  motion.place_point(point, point);
  return motion;
}

// The fourth row isn't read, and the rotation is taken as it is, without making it orthogonal.
HXL3_transform_3d HXL3_transform_3d::from_4x4(const double (*rows)[4]) {
  HXL3_transform_3d motion;
  for (int i = 0; i < 3; ++i) motion.rotation.row[i] = {rows[i][0], rows[i][1], rows[i][2]};
  motion.translation = {rows[0][3], rows[1][3], rows[2][3]};
  return motion;
}

void HXL3_transform_3d::to_4x4(double (*rows)[4]) const {
  const auto write = [](double* row, const HXL3_vec_3d& v, double last) {
    row[0] = v.x, row[1] = v.y, row[2] = v.z, row[3] = last;
  };
  write(rows[0], rotation.row[0], translation.x);
  write(rows[1], rotation.row[1], translation.y);
  write(rows[2], rotation.row[2], translation.z);
  write(rows[3], {}, 1.0);
}

HXL3_transform_3d HXL3_transform_3d::inverse() const {
  const HXL3_rotation back = HXL3_rotation_inverse(rotation);
  // Solves q = rotation * p + translation for p.
  return {back, -(back * translation)};
}

bool HXL3_transform_3d::rotation_is_identity(bool strict) const {
  const double tolerance = strict ? HXL3_singular : HXL3_angular_resolution();
  const auto& [x, y, z] = rotation.row;
  // For a small angle, each of these two vectors is about as long as its sine.
  const HXL3_vec_3d after_diagonal{x.y, y.z, z.x};
  const HXL3_vec_3d before_diagonal{x.z, y.x, z.y};
  const auto is_small = [tolerance](const HXL3_vec_3d& v) { return dot(v, v) <= tolerance * tolerance; };
  // A half turn about a coordinate axis has zeros off the diagonal too, but two entries of -1 on
  // it.
  return is_small(after_diagonal) && is_small(before_diagonal) && x.x >= 0 && y.y >= 0 && z.z >= 0;
}

bool HXL3_transform_3d::translation_is_zero(bool strict) const {
  const HXL3_globals& settings = HXL3_current_globals();
  const double tolerance = strict ? settings.numeric_length_tolerance : settings.linear_resolution;
  return dot(translation, translation) < tolerance * tolerance;
}
