#include "values/motion_space.h"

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

std::vector<HXL3_small_motion> images(const std::vector<HXL3_small_motion>& motions,
                                      const HXL3_motion_space::linear_map& map) {
  std::vector<HXL3_small_motion> result;
  for (const HXL3_small_motion& each : motions) result.push_back(map(each));
  return result;
}

HXL3_small_motion combine(const std::vector<HXL3_small_motion>& motions, const double* factors) {
  HXL3_small_motion sum;
  for (const HXL3_small_motion& each : motions) sum = sum + *factors++ * each;
  return sum;
}

}  // namespace

HXL3_motion_space::HXL3_motion_space(std::span<const HXL3_small_motion> motions, double tolerance) {
  if (motions.empty()) return;
  const HXL3_svd svd = decompose(motions);
  for (int k = 0; k < svd.values.size() && svd.values.at(k) > tolerance; ++k) {
    const double* axis = svd.left.row(k);
    basis_.push_back({{axis[0], axis[1], axis[2]}, {axis[3], axis[4], axis[5]}});
  }
}

HXL3_small_motion HXL3_motion_space::part_within(const HXL3_small_motion& motion) const {
  HXL3_small_motion part;
  for (const HXL3_small_motion& each : basis_) part = part + dot(each, motion) * each;
  return part;
}

HXL3_motion_space HXL3_motion_space::seen_by(const linear_map& map) const {
  return HXL3_motion_space(images(basis_, map), 1e-9);
}

HXL3_motion_space HXL3_motion_space::where_vanishes(const linear_map& map, double tolerance) const {
  HXL3_motion_space result;
  if (is_empty()) return result;
  const HXL3_svd svd = decompose(images(basis_, map));
  for (int k = 0; k < freedoms(); ++k)
    if (svd.values.at(k) <= tolerance) result.basis_.push_back(combine(basis_, svd.right.row(k)));
  return result;
}

HXL3_motion_space HXL3_motion_space::translations() const {
  return where_vanishes([](const HXL3_small_motion& m) { return HXL3_small_motion{m.turn, {}}; });
}

HXL3_motion_space HXL3_motion_space::common_with(const HXL3_motion_space& other, double tolerance) const {
  return where_vanishes([&other](const HXL3_small_motion& m) { return m - other.part_within(m); }, tolerance);
}

HXL3_motion_space HXL3_motion_space::at_right_angles_to(const HXL3_motion_space& other) const {
  return where_vanishes([&other](const HXL3_small_motion& m) { return other.part_within(m); });
}

HXL3_small_motion HXL3_motion_space::longest_under(const linear_map& map) const {
  return is_empty() ? HXL3_small_motion{} : combine(basis_, decompose(images(basis_, map)).right.row(0));
}
