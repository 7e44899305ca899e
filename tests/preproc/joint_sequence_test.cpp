/*
 * Closes chains of joints into a ring, asks HXL3_move_closed for a small motion of each joint, and
 * checks these against what the ring can do. The motions must belong to their joints and add up to
 * nothing, and one of them must be noticeable exactly where the ring moves. Each `ring` is one run
 * of the test, under its own name.
 */
#include "preproc/joint_sequence.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "foundation/random.h"

namespace {

// Through a place, along a direction.
HXL3_motion_space hinge(const HXL3_vec_3d& at, const HXL3_dir_3d& axis) {
  // The second part is how the origin moves when turning about the axis: a hinge about z at (0, 2,
  // 0) gives (2, 0, 0).
  const HXL3_small_motion turn{axis, cross(at, axis)};
  return HXL3_motion_space(std::span(&turn, 1));
}

constexpr HXL3_dir_3d x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);

struct ring {
  const char* name;
  std::vector<HXL3_motion_space> joints;
  std::optional<bool> moves;  // none where only equations tell
};

class closed_loop : public testing::TestWithParam<ring> {};

}  // namespace

TEST_P(closed_loop, moves_unless_it_locks) {
  HXL3_random random;
  const auto motions = HXL3_move_closed(GetParam().joints, random);
  // Stops here if only one of the two has a value, so `moves` can be read without asking below.
  ASSERT_EQ(motions.has_value(), GetParam().moves.has_value());
  if (!motions) return;
  HXL3_small_motion sum;
  double longest = 0.0;
  for (std::size_t i = 0; i < motions->size(); ++i) {
    // A joint that stands still has no direction to compare, so it is let through.
    EXPECT_TRUE(length((*motions)[i]) < 1e-9 || GetParam().joints[i].contains((*motions)[i]));
    sum = sum + (*motions)[i];
    longest = std::max(longest, length((*motions)[i]));
  }
  EXPECT_NEAR(length(sum), 0.0, 1e-9);
  EXPECT_EQ(longest > 1e-6, *GetParam().moves);
}

INSTANTIATE_TEST_SUITE_P(
    all, closed_loop,
    testing::Values(ring{"four_bars",
                         {hinge({}, z), hinge({0, 2, 0}, z), hinge({5, 3, 0}, z), hinge({4, 0, 0}, z)},
                         true},
                    ring{"three_bars", {hinge({}, z), hinge({0, 2, 0}, z), hinge({5, 3, 0}, z)}, false},
                    // It can only begin to move.
                    ring{"flat_bars", {hinge({}, z), hinge({2, 0, 0}, z), hinge({5, 0, 0}, z)}, {}},
                    ring{"nearly_flat_bars", {hinge({}, z), hinge({2, 5e-6, 0}, z), hinge({5, 0, 0}, z)}, {}},
                    // Two more hinges than a chain with all freedoms needs.
                    ring{"loose_chain",
                         {hinge({}, x), hinge({0, 1, 0}, y), hinge({1, 2, 3}, z), hinge({3, 0, 1}, x),
                          hinge({2, 5, 0}, y), hinge({1, 1, 4}, z), hinge({6, 1, 2}, x)},
                         true}),
    [](const auto& each) { return each.param.name; });
