/*
 * Vectors are plain values, and a motion stores its rotation as the rows of a matrix, with a shift
 * added afterwards. Points are rotated and shifted, directions only rotated. Products of motions
 * apply from right to left, like matrices.
 */
#pragma once

// The application's own vectors and motions, independent of the solver.

#include <array>
#include <cmath>

struct vec {
  double x = 0.0;
  double y = 0.0;
  double z = 0.0;

  bool operator==(const vec&) const = default;
};

inline vec operator+(const vec& a, const vec& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline vec operator-(const vec& a, const vec& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline vec operator-(const vec& a) { return {-a.x, -a.y, -a.z}; }
inline vec operator*(double s, const vec& a) { return {s * a.x, s * a.y, s * a.z}; }
inline double dot(const vec& a, const vec& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline vec cross(const vec& a, const vec& b) {
  return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double length(const vec& a) { return std::hypot(a.x, a.y, a.z); }
// The vector must not be zero: the division would give NaN.
inline vec unit(const vec& a) { return (1.0 / length(a)) * a; }

// A vector perpendicular to a.
inline vec across(const vec& a) {
  // Avoids an axis nearly parallel to a. For a unit vector, the cross product has at least length
  // 0.8 with the x axis, and 0.6 with the y axis.
  return unit(cross(a, std::abs(a.x) < 0.6 * length(a) ? vec{1, 0, 0} : vec{0, 1, 0}));
}

// A rigid motion: a rotation, then a translation.
struct motion {
  std::array<vec, 3> rows = {vec{1, 0, 0}, vec{0, 1, 0}, vec{0, 0, 1}};
  vec shift;

  vec turn(const vec& direction) const {
    return {dot(rows[0], direction), dot(rows[1], direction), dot(rows[2], direction)};
  }
  vec operator()(const vec& point) const { return turn(point) + shift; }
  motion operator*(const motion& first) const {
    // Turning a column of the first rotation gives the same column of the product; the return
    // statement transposes the columns into rows.
    const auto column = [&](double vec::*part) {
      return turn({first.rows[0].*part, first.rows[1].*part, first.rows[2].*part});
    };
    const vec x = column(&vec::x), y = column(&vec::y), z = column(&vec::z);
    return {{vec{x.x, y.x, z.x}, vec{x.y, y.y, z.y}, vec{x.z, y.z, z.z}}, (*this)(first.shift)};
  }

  static motion translation(const vec& by) { return {.shift = by}; }
  static motion rotation(const vec& point, const vec& axis, double angle) {
    const vec a = unit(axis);
    // Rodrigues' formula; the turned unit vectors are the columns of the matrix.
    const auto turned = [&](const vec& v) {
      return std::cos(angle) * v + std::sin(angle) * cross(a, v) + ((1 - std::cos(angle)) * dot(a, v)) * a;
    };
    const vec x = turned({1, 0, 0}), y = turned({0, 1, 0}), z = turned({0, 0, 1});
    motion result{{vec{x.x, y.x, z.x}, vec{x.y, y.y, z.y}, vec{x.z, y.z, z.z}}, {}};
    // Keeps the given point in place. For a quarter turn about z through (1, 0, 0), the point
    // turns to (0, 1, 0), so the shift is (1, -1, 0).
    result.shift = point - result.turn(point);
    return result;
  }
};
