#pragma once

#include <cmath>

#include "foundation/tolerance.h"

class HXL3_geometry;

// A point or a free vector.
struct HXL3_vec_3d {
  double x = 0.0;
  double y = 0.0;
  double z = 0.0;

  constexpr HXL3_vec_3d() = default;
  constexpr HXL3_vec_3d(double x_, double y_, double z_) : x(x_), y(y_), z(z_) {}
  explicit HXL3_vec_3d(const HXL3_geometry& geometry);  // its position

  static constexpr HXL3_vec_3d origin() { return {}; }

  constexpr HXL3_vec_3d& operator+=(const HXL3_vec_3d& v) { return *this = {x + v.x, y + v.y, z + v.z}; }
  constexpr HXL3_vec_3d& operator-=(const HXL3_vec_3d& v) { return *this = {x - v.x, y - v.y, z - v.z}; }
  constexpr HXL3_vec_3d& operator*=(double s) { return *this = {x * s, y * s, z * s}; }
  constexpr HXL3_vec_3d& operator/=(double s) { return *this = {x / s, y / s, z / s}; }
};

// A unit vector.
struct HXL3_dir_3d : HXL3_vec_3d {
  constexpr HXL3_dir_3d() : HXL3_vec_3d(0.0, 0.0, 1.0) {}
  constexpr HXL3_dir_3d(double x_, double y_, double z_) : HXL3_vec_3d(x_, y_, z_) {}
  explicit constexpr HXL3_dir_3d(const HXL3_vec_3d& unit_vector) : HXL3_vec_3d(unit_vector) {}

  static constexpr HXL3_dir_3d x_axis() { return {1.0, 0.0, 0.0}; }
  static constexpr HXL3_dir_3d y_axis() { return {0.0, 1.0, 0.0}; }
  static constexpr HXL3_dir_3d z_axis() { return {0.0, 0.0, 1.0}; }
};

// --- Arithmetic ---

constexpr HXL3_vec_3d operator+(HXL3_vec_3d a, const HXL3_vec_3d& b) { return a += b; }
constexpr HXL3_vec_3d operator-(HXL3_vec_3d a, const HXL3_vec_3d& b) { return a -= b; }
constexpr HXL3_vec_3d operator-(const HXL3_vec_3d& v) { return {-v.x, -v.y, -v.z}; }
constexpr HXL3_vec_3d operator*(double s, HXL3_vec_3d v) { return v *= s; }
constexpr HXL3_vec_3d operator/(HXL3_vec_3d v, double s) { return v /= s; }
constexpr HXL3_dir_3d operator-(const HXL3_dir_3d& d) { return {-d.x, -d.y, -d.z}; }

constexpr double dot(const HXL3_vec_3d& a, const HXL3_vec_3d& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr HXL3_vec_3d cross(const HXL3_vec_3d& a, const HXL3_vec_3d& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double length(const HXL3_vec_3d& v) { return std::sqrt(dot(v, v)); }
inline double distance(const HXL3_vec_3d& a, const HXL3_vec_3d& b) { return length(a - b); }

// --- Points and vectors within the resolutions of the current system ---

inline bool is_zero(const HXL3_vec_3d& v) {
  const double resolution = HXL3_linear_resolution();
  return dot(v, v) < resolution * resolution;
}
inline bool coincident(const HXL3_vec_3d& a, const HXL3_vec_3d& b) {
  return HXL3_is_zero_length(distance(a, b));
}

// --- Directions ---

// The direction of a vector of any length; that of a zero vector is the z axis. Returns the length.
inline double normalise(const HXL3_vec_3d& v, HXL3_dir_3d& direction) {
  const double size = length(v);
  direction = size == 0.0 ? HXL3_dir_3d::z_axis() : HXL3_dir_3d(v / size);
  return size;
}
inline HXL3_dir_3d unit(const HXL3_vec_3d& v) {
  HXL3_dir_3d direction;
  normalise(v, direction);
  return direction;
}
// The direction of a vector, or the substitute when it is zero within the resolution.
inline HXL3_dir_3d unit_or(const HXL3_vec_3d& v, const HXL3_dir_3d& substitute) {
  return is_zero(v) ? substitute : unit(v);
}

inline HXL3_dir_3d oriented(bool flip, const HXL3_dir_3d& d) { return flip ? -d : d; }
inline bool equal(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  const HXL3_vec_3d difference = a - b;
  const double resolution = HXL3_angular_resolution();
  return dot(difference, difference) < resolution * resolution;
}
// Or opposite.
inline bool parallel(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  return dot(a, b) > 0.0 ? equal(a, b) : equal(a, -b);
}
inline bool perpendicular(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  return HXL3_is_zero_angle(dot(a, b));
}

// The direction of a × b. Returns the sine of the angle. Accurate for nearly parallel directions.
double unit_normal(const HXL3_dir_3d& a, const HXL3_dir_3d& b, HXL3_dir_3d& normal);
// The same, or any perpendicular of parallel directions.
HXL3_dir_3d common_normal(const HXL3_dir_3d& a, const HXL3_dir_3d& b);
// Deterministic.
HXL3_dir_3d any_perpendicular(const HXL3_vec_3d& d);
// Completes d to a right-handed orthonormal frame.
void complete_frame(const HXL3_dir_3d& d, HXL3_dir_3d& e1, HXL3_dir_3d& e2);
