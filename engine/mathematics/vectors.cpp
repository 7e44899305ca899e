/*
 * Converts vectors between engine and host and measures angles in radians. Angles come from the
 * cross and dot products through atan2, so lengths cancel out and a zero vector gives 0.
 */
#include "engine/mathematics/vectors.h"

#include <cmath>
#include <numbers>

#include "engine/host.h"

HXL3_vec_3d read_vector(const vector_3D& v) { return {v.x, v.y, v.z}; }
vector_3D host_vector(const HXL3_vec_3d& v) { return {v.x, v.y, v.z}; }

double angle_between(const HXL3_vec_3d& a, const HXL3_vec_3d& b) {
  return std::atan2(length(cross(a, b)), dot(a, b));
}

double angle_about(const HXL3_vec_3d& axis, const HXL3_vec_3d& a, const HXL3_vec_3d& b) {
  // The sine of equal directions is a rounding error, and must not give a full turn.
  constexpr double rounding = 1e-12;
  const HXL3_vec_3d normal = cross(a, b);
  const double sine = length(normal), cosine = dot(a, b);
  // Nearly parallel vectors get exactly 0 or π, whatever the axis.
  if (sine <= rounding * std::abs(cosine)) return cosine < 0 ? std::numbers::pi : 0;
  const double angle = std::atan2(sine, cosine);
  return dot(normal, axis) < 0 ? 2 * std::numbers::pi - angle : angle;
}

HXL3_vec_3d across(const HXL3_vec_3d& z) {
  constexpr double nearly_equal = 1e-4;  // components of a unit vector
  // The usual result is z × (1, 1, 1), which vanishes when z lies along that diagonal; the x axis
  // replaces it there.
  const bool is_diagonal = std::abs(z.y - z.x) < nearly_equal && std::abs(z.z - z.y) < nearly_equal;
  const HXL3_vec_3d x =
      is_diagonal ? HXL3_vec_3d{0, -z.z, z.y} : HXL3_vec_3d{z.y - z.z, z.z - z.x, z.x - z.y};
  return unit(x);
}
