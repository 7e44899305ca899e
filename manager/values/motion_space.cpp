#include "values/motion_space.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/dense_kernels.h"
#include "foundation/singular_values.h"

namespace {

// A motion in each column.
HXL3_svd decompose(std::span<const HXL3_small_motion> motions) {
  const int count = static_cast<int>(motions.size());
  HXL3_dense_matrix columns(std::max(6, count), count);
  for (int j = 0; j < count; ++j) {
    const auto& [turn, shift] = motions[j];
    const double parts[] = {turn.x, turn.y, turn.z, shift.x, shift.y, shift.z};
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

HXL3_small_motion HXL3_motion_space::part_within(const HXL3_small_motion& motion) const {
  HXL3_small_motion part;
  for (const HXL3_small_motion& each : basis_) part = part + dot(each, motion) * each;
  return part;
}

// The longest image tells next what doesn't vanish: the basis is reflected so that only its first motion is
// led that way, and goes without it (Householder 1958).
HXL3_motion_space HXL3_motion_space::without(HXL3_motion_basis led, double tolerance) const {
  HXL3_motion_space rest = *this;
  std::array<double, 6> normal;
  const auto reflect = [&normal](HXL3_motion_basis& motions, double factor) {
    const HXL3_small_motion sum = factor * combine(motions, normal.data());
    for (int i = 1; i < motions.size(); ++i) motions[i - 1] = motions[i] - normal[i] * sum;
    motions.pop_back();
  };
  while (!rest.is_empty()) {
    const auto square = [](const HXL3_small_motion& m) { return dot(m, m); };
    const HXL3_small_motion longest = *std::ranges::max_element(led, {}, square);
    const double size = length(longest);
    if (!(size > tolerance)) break;
    for (int i = 0; i < led.size(); ++i) normal[i] = dot(led[i], longest) / size;
    const double way = std::sqrt(HXL3_dot(normal.data(), normal.data(), rest.freedoms()));
    normal[0] += std::copysign(way, normal[0]);
    const double factor = 1.0 / (way * std::abs(normal[0]));
    reflect(rest.basis_, factor);
    reflect(led, factor);
  }
  return rest;
}

// As above, for a single one.
void HXL3_motion_space::withstand(const HXL3_small_motion& push, double tolerance) {
  std::array<double, 6> led;
  double square = 0.0;
  for (int i = 0; i < basis_.size(); ++i) {
    led[i] = dot(basis_[i], push);
    square += led[i] * led[i];
  }
  const double way = std::sqrt(square);
  if (!(way > tolerance)) return;
  led[0] += std::copysign(way, led[0]);
  const HXL3_small_motion sum = 1.0 / (way * std::abs(led[0])) * combine(basis_, led.data());
  for (int i = 1; i < basis_.size(); ++i) basis_[i - 1] = basis_[i] - led[i] * sum;
  basis_.pop_back();
}

HXL3_motion_space HXL3_motion_space::translations() const {
  HXL3_motion_space rest = *this;
  for (const HXL3_vec_3d& axis : {HXL3_vec_3d(1, 0, 0), HXL3_vec_3d(0, 1, 0), HXL3_vec_3d(0, 0, 1)})
    rest.withstand({axis, {}});
  return rest;
}

HXL3_motion_space HXL3_motion_space::common_with(const HXL3_motion_space& other, double tolerance) const {
  return where_vanishes([&other](const HXL3_small_motion& m) { return m - other.part_within(m); }, tolerance);
}

HXL3_motion_space HXL3_motion_space::at_right_angles_to(const HXL3_motion_space& other) const {
  HXL3_motion_space rest = *this;
  for (const HXL3_small_motion& each : other.basis_) rest.withstand(each);
  return rest;
}

HXL3_small_motion HXL3_motion_space::longest_where(const HXL3_motion_basis& led) const {
  return is_empty() ? HXL3_small_motion{} : combine(basis_, decompose(led).right.row(0));
}
