#pragma once

#include "foundation/vec_3d.h"

// Argument of comparisons: up to rounding, instead of the resolutions of the current system.
inline constexpr bool HXL3_strict = true;

struct HXL3_axis_angle {
  HXL3_dir_3d axis;
  double sine = 0;  // never negative when read from a rotation
  double cosine = 1;
};

// A rotation matrix, by rows. It acts on column vectors: `a * b` applies b first.
//
// Angles are left-handed: a quarter turn about z takes x to -y.
struct HXL3_rotation {
  HXL3_vec_3d row[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

  friend HXL3_vec_3d operator*(const HXL3_rotation& r, const HXL3_vec_3d& v) {
    return {dot(r.row[0], v), dot(r.row[1], v), dot(r.row[2], v)};
  }
  friend HXL3_rotation operator*(const HXL3_rotation& a, const HXL3_rotation& b) {
    const auto combine = [&b](const HXL3_vec_3d& v) {
      return v.x * b.row[0] + v.y * b.row[1] + v.z * b.row[2];
    };
    return {{combine(a.row[0]), combine(a.row[1]), combine(a.row[2])}};
  }
};

// The exact inverse, also when rounding has made the matrix not quite orthogonal.
HXL3_rotation HXL3_rotation_inverse(const HXL3_rotation& rotation);
inline HXL3_dir_3d HXL3_rotate_direction(const HXL3_rotation& rotation, const HXL3_dir_3d& direction) {
  return unit(rotation * direction);
}

HXL3_rotation HXL3_rotation_from_axis_angle(const HXL3_dir_3d& axis, double sine, double cosine);
HXL3_axis_angle HXL3_rotation_axis_angle(const HXL3_rotation& rotation);
// The angles about the coordinate axes, right-handed, of a small rotation.
HXL3_vec_3d HXL3_small_rotation_angles(const HXL3_rotation& rotation);
// The rotation between two directions by the smallest angle. For opposite directions it is a half turn about
// the given axis, or else any perpendicular one.
HXL3_rotation HXL3_rotation_between(const HXL3_dir_3d& from, const HXL3_dir_3d& to,
                                    const HXL3_dir_3d* half_turn_axis = nullptr);

// A rigid motion: p becomes rotation * p + translation. `a * b` applies b first.
struct HXL3_transform_3d {
  HXL3_rotation rotation;
  HXL3_vec_3d translation{0, 0, 0};

  static HXL3_transform_3d translation_by(const HXL3_vec_3d& v) { return {{}, v}; }
  static HXL3_transform_3d translation_between(const HXL3_vec_3d& from, const HXL3_vec_3d& to) {
    return {{}, to - from};
  }
  // Takes one point to another, and rotates a direction to another by HXL3_rotation_between.
  static HXL3_transform_3d align(const HXL3_vec_3d& from_point, const HXL3_dir_3d& from_direction,
                                 const HXL3_vec_3d& to_point, const HXL3_dir_3d& to_direction,
                                 const HXL3_dir_3d* half_turn_axis = nullptr);
  static HXL3_transform_3d rotation_about(const HXL3_vec_3d& point, const HXL3_dir_3d& axis, double sine,
                                          double cosine);
  static HXL3_transform_3d from_4x4(const double (*rows)[4]);
  void to_4x4(double (*rows)[4]) const;

  friend HXL3_transform_3d operator*(const HXL3_transform_3d& a, const HXL3_transform_3d& b) {
    return {a.rotation * b.rotation, a.rotation * b.translation + a.translation};
  }
  [[nodiscard]] HXL3_transform_3d inverse() const;

  [[nodiscard]] HXL3_vec_3d apply_to_point(const HXL3_vec_3d& point) const {
    return rotation * point + translation;
  }
  [[nodiscard]] HXL3_vec_3d apply_to_vector(const HXL3_vec_3d& vector) const { return rotation * vector; }
  [[nodiscard]] HXL3_dir_3d apply_to_direction(const HXL3_dir_3d& direction) const {
    return HXL3_rotate_direction(rotation, direction);
  }

  // Sets the translation, so that `from` is taken to `to`.
  void place_point(const HXL3_vec_3d& from, const HXL3_vec_3d& to) { translation = to - rotation * from; }

  bool rotation_is_identity(bool strict = false) const;
  bool translation_is_zero(bool strict = false) const;
  bool is_identity(bool strict = false) const {
    return translation_is_zero(strict) && rotation_is_identity(strict);
  }
  bool equals(const HXL3_transform_3d& other) const { return (other * inverse()).is_identity(HXL3_strict); }
};
