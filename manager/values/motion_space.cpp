/*
 * Keeps a linear space of small motions as an orthonormal basis, and cuts it down by linear
 * conditions. Spans and largest images come from a singular value decomposition. Kernels and
 * removed directions come from reflections of the basis, each of which leaves one motion to drop.
 * Since the reflections keep the basis orthonormal, projections stay plain sums of dot products,
 * and intersections build on them.
 */
#include "values/motion_space.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/dense_kernels.h"
#include "foundation/singular_values.h"

namespace {

// Of the matrix that has a motion in each column.
HXL3_svd decompose(std::span<const HXL3_small_motion> motions) {
  const int count = static_cast<int>(motions.size());
  // There are at least as many rows as columns: eight motions give an 8 x 8 matrix, of which only
  // the first six rows are filled here.
  HXL3_dense_matrix columns(std::max(6, count), count);
  for (int j = 0; j < count; ++j) {
    const auto& [rotation, translation] = motions[j];
    const double parts[] = {rotation.x, rotation.y, rotation.z, translation.x, translation.y, translation.z};
    for (int i = 0; i < 6; ++i) columns.at(i, j) = parts[i];
  }
  HXL3_svd svd;
  HXL3_svd_decompose(columns, svd);
  return svd;
}

HXL3_small_motion combine(const HXL3_motion_basis& motions, const double* factors) {
  HXL3_small_motion sum;
  for (const HXL3_small_motion& each : motions) sum = sum + *factors++ * each;
  return sum;
}

}  // namespace

HXL3_motion_space::HXL3_motion_space(std::span<const HXL3_small_motion> motions, double tolerance) {
  if (motions.empty()) return;
  const HXL3_svd svd = decompose(motions);
  // This relies on descending singular values: the first one within the tolerance ends the basis.
  for (int k = 0; k < std::min(6, svd.values.size()) && svd.values.at(k) > tolerance; ++k) {
    const double* axis = svd.left.row(k);
    basis_.push_back({{axis[0], axis[1], axis[2]}, {axis[3], axis[4], axis[5]}});
  }
}

HXL3_motion_space HXL3_motion_space::of_free_body() {
  HXL3_motion_space all;
  for (const HXL3_vec_3d& along : {HXL3_vec_3d(1, 0, 0), HXL3_vec_3d(0, 1, 0), HXL3_vec_3d(0, 0, 1)}) {
    all.basis_.push_back({along, {}});
    all.basis_.push_back({{}, along});
  }
  return all;
}

HXL3_small_motion HXL3_motion_space::project(const HXL3_small_motion& motion) const {
  HXL3_small_motion part;
  for (const HXL3_small_motion& each : basis_) part = part + dot(each, motion) * each;
  return part;
}

// Householder reflections (1958) with pivoting. The basis is reflected until only its first motion has a
// component along the largest image, and that motion is removed. This repeats until all images vanish.
HXL3_motion_space HXL3_motion_space::kernel(HXL3_motion_basis images, double tolerance) const {
  // The images must be in the order of the basis. As the map is linear, reflecting both lists
  // alike keeps each image that of its motion.
  HXL3_motion_space rest = *this;
  std::array<double, 6> normal;
  const auto reflect = [&normal](HXL3_motion_basis& motions, double factor) {
    const HXL3_small_motion sum = factor * combine(motions, normal.data());
    for (int i = 1; i < motions.size(); ++i) motions[i - 1] = motions[i] - normal[i] * sum;
    motions.pop_back();
  };
  while (!rest.is_empty()) {
    const auto square = [](const HXL3_small_motion& m) { return dot(m, m); };
    const HXL3_small_motion longest = *std::ranges::max_element(images, {}, square);
    const double size = length(longest);
    if (!(size > tolerance)) break;
    // The components (3, 4) have the norm 5, and the mirror's normal becomes (8, 4). The factor 1
    // / (5 * 8) is 2 over its square, 80, and the reflection gives (-5, 0): only the first motion
    // still has a component. Adding the norm with the sign of the first component avoids
    // cancellation.
    for (int i = 0; i < images.size(); ++i) normal[i] = dot(images[i], longest) / size;
    const double norm = std::sqrt(HXL3_dot(normal.data(), normal.data(), rest.freedoms()));
    normal[0] += std::copysign(norm, normal[0]);
    const double factor = 1.0 / (norm * std::abs(normal[0]));
    reflect(rest.basis_, factor);
    reflect(images, factor);
  }
  return rest;
}

// One Householder reflection.
void HXL3_motion_space::remove_direction(const HXL3_small_motion& direction, double tolerance) {
  std::array<double, 6> normal;
  double square = 0.0;
  for (int i = 0; i < basis_.size(); ++i) {
    // Only the part of the direction that lies in the space counts. If that is within the
    // tolerance, the space stays as it is.
    normal[i] = dot(basis_[i], direction);
    square += normal[i] * normal[i];
  }
  const double norm = std::sqrt(square);
  if (!(norm > tolerance)) return;
  normal[0] += std::copysign(norm, normal[0]);
  const HXL3_small_motion sum = 1.0 / (norm * std::abs(normal[0])) * combine(basis_, normal.data());
  for (int i = 1; i < basis_.size(); ++i) basis_[i - 1] = basis_[i] - normal[i] * sum;
  basis_.pop_back();
}

HXL3_motion_space HXL3_motion_space::translations() const {
  HXL3_motion_space rest = *this;
  // What is orthogonal to all three rotations only translates. A screw motion is dropped whole,
  // not reduced to its translation.
  for (const HXL3_vec_3d& axis : {HXL3_vec_3d(1, 0, 0), HXL3_vec_3d(0, 1, 0), HXL3_vec_3d(0, 0, 1)})
    rest.remove_direction({axis, {}});
  return rest;
}

HXL3_motion_space HXL3_motion_space::intersection_with(const HXL3_motion_space& other,
                                                       double tolerance) const {
  // The map gives what sticks out of the other space, which is zero just for the motions that both
  // contain.
  return kernel_of([&other](const HXL3_small_motion& m) { return m - other.project(m); }, tolerance);
}

HXL3_motion_space HXL3_motion_space::orthogonal_to(const HXL3_motion_space& other, double tolerance) const {
  HXL3_motion_space rest = *this;
  for (const HXL3_small_motion& each : other.basis_) rest.remove_direction(each, tolerance);
  return rest;
}

HXL3_small_motion HXL3_motion_space::largest_of(const HXL3_motion_basis& images) const {
  // The first right singular vector has one factor for each basis motion. It has unit length, and
  // so has the sum, because the basis is orthonormal.
  return is_empty() ? HXL3_small_motion{} : combine(basis_, decompose(images).right.row(0));
}
