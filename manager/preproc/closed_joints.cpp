/*
 * Finds small motions for a closed loop of joints, whose spaces of turns and shifts are added up
 * and accepted only if the sum is a group. Random motions are then drawn, one per joint, and
 * corrected until they cancel out round the loop.
 */
#include "preproc/closed_joints.h"

#include "foundation/random.h"
#include "foundation/thresholds.h"

namespace {

// A space of small motions generates a group if it contains all commutators (a Lie algebra).
bool is_group(const HXL3_motion_space& motions) {
  // Turns about x and y through one point have a turn about z as their commutator, so these two
  // alone are no group.
  const auto leads_out = [&motions](const HXL3_small_motion& a, const HXL3_small_motion& b) {
    const HXL3_small_motion commutator{cross(a.turn, b.turn),
                                       cross(a.turn, b.shift) - cross(b.turn, a.shift)};
    return length(commutator - motions.part_within(commutator)) > HXL3_hardly_any;
  };
  for (const HXL3_small_motion& a : motions.basis())
    for (const HXL3_small_motion& b : motions.basis())
      if (&a < &b && leads_out(a, b)) return false;
  return true;
}

}  // namespace

std::optional<HXL3_motion_space> HXL3_add_up_joints(std::span<const HXL3_motion_space> joints) {
  const auto all = HXL3_motion_space::of_free_body();
  HXL3_motion_space complement = all;
  // What is square to all joints is square to their sum, so the complement of this complement is
  // the sum.
  for (const HXL3_motion_space& each : joints) complement = complement.at_right_angles_to(each);
  const HXL3_motion_space sum = all.at_right_angles_to(complement);
  return is_group(sum) ? std::optional(sum) : std::nullopt;
}

std::optional<std::vector<HXL3_small_motion>> HXL3_move_closed(std::span<const HXL3_motion_space> joints,
                                                               HXL3_random& random) {
  if (!HXL3_add_up_joints(joints)) return {};
  std::vector<HXL3_small_motion> found;
  HXL3_small_motion gap;  // by which the loop is open
  for (const HXL3_motion_space& each : joints) {
    HXL3_small_motion& motion = found.emplace_back();
    for (const HXL3_small_motion& one : each.basis()) motion = motion + (2.0 * random.uniform() - 1.0) * one;
    gap = gap + motion;
  }
  // It is closed by conjugate gradients (Hestenes and Stiefel 1952), in at most as many steps as unknowns.
  constexpr int unknowns = 6;
  HXL3_small_motion step = gap;
  for (int i = 0; i < unknowns && length(gap) > HXL3_only_rounding; ++i) {
    HXL3_small_motion product;
    for (const HXL3_motion_space& each : joints) product = product + each.part_within(step);
    // Two joints about one axis that turn by 0.6 and 0.2 have gap 0.8 and product 1.6. The factor
    // 0.64 / 1.28 = 0.5 leaves 0.2 and -0.2.
    const double before = dot(gap, gap), factor = before / dot(step, product);
    // Corrections stay within their joint, and `gap` remains the sum of all motions.
    for (std::size_t k = 0; k < joints.size(); ++k)
      found[k] = found[k] - factor * joints[k].part_within(step);
    gap = gap - factor * product;
    step = gap + dot(gap, gap) / before * step;
  }
  return found;
}
