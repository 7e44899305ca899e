#include "preproc/closed_joints.h"

#include "foundation/random.h"
#include "foundation/thresholds.h"

namespace {

// Motions that lead to no others, however far and in which order they are made (a Lie algebra).
bool is_group(const HXL3_motion_space& motions) {
  const auto leads_out = [&motions](const HXL3_small_motion& a, const HXL3_small_motion& b) {
    const HXL3_small_motion apart{cross(a.turn, b.turn), cross(a.turn, b.shift) - cross(b.turn, a.shift)};
    return length(apart - motions.part_within(apart)) > HXL3_hardly_any;
  };
  for (const HXL3_small_motion& a : motions.basis())
    for (const HXL3_small_motion& b : motions.basis())
      if (&a < &b && leads_out(a, b)) return false;
  return true;
}

}  // namespace

std::optional<HXL3_motion_space> HXL3_add_up_joints(std::span<const HXL3_motion_space> joints) {
  const auto all = HXL3_motion_space::of_free_body();
  HXL3_motion_space none_can = all;
  for (const HXL3_motion_space& each : joints) none_can = none_can.at_right_angles_to(each);
  const HXL3_motion_space sum = all.at_right_angles_to(none_can);
  return is_group(sum) ? std::optional(sum) : std::nullopt;
}

std::optional<std::vector<HXL3_small_motion>> HXL3_move_closed(std::span<const HXL3_motion_space> joints,
                                                               HXL3_random& random) {
  if (!HXL3_add_up_joints(joints)) return {};
  std::vector<HXL3_small_motion> ways;
  HXL3_small_motion open;  // where they lead, and not back
  for (const HXL3_motion_space& each : joints) {
    HXL3_small_motion& way = ways.emplace_back();
    for (const HXL3_small_motion& one : each.basis()) way = way + (2.0 * random.uniform() - 1.0) * one;
    open = open + way;
  }
  // What closes the ring is shared by conjugate gradients (Hestenes and Stiefel 1952), in six steps at most.
  HXL3_small_motion step = open;
  for (int i = 0; i < 6 && length(open) > HXL3_only_rounding; ++i) {
    HXL3_small_motion led;
    for (const HXL3_motion_space& each : joints) led = led + each.part_within(step);
    const double before = dot(open, open), part = before / dot(step, led);
    for (std::size_t k = 0; k < joints.size(); ++k) ways[k] = ways[k] - part * joints[k].part_within(step);
    open = open - part * led;
    step = open + dot(open, open) / before * step;
  }
  return ways;
}
