/*
 * Checks values that keep a current change apart from their total, so that commit(), undo() and
 * merge() can move between states. The steps build on each other, and their order is part of what
 * is tested. The last test does the same with motions, which are composed instead of added.
 */
#include "foundation/undoable_transform.h"

#include <gtest/gtest.h>

#include "support/current_system.h"
#include "support/random_values.h"

namespace {

class undoable : public testing::Test, protected current_system {
 protected:
  random_values random;
};

// Two motions agree if one followed back by the other is the identity within the resolutions,
// which allows for rounding in the products.
bool same_place(const HXL3_transform_3d& a, const HXL3_transform_3d& b) {
  return (a * b.inverse()).is_identity();
}

TEST_F(undoable, the_phase_selects_the_copy) {
  HXL3_undoable_real value;
  value.set(1);
  {
    HXL3_phase_scope second(2);
    value.set(2);
    EXPECT_EQ(value.current(), 2);
  }
  EXPECT_EQ(value.current(), 1);
  // While this view exists, current() gives 0, although both phases hold a change.
  const HXL3_as_drawn view;
  EXPECT_EQ(value.current(), 0);
}

TEST_F(undoable, undo_returns_to_the_initial_state_and_back) {
  HXL3_undoable_real value;
  value.set(3);
  value.commit();
  value.set(2);
  value.undo();
  // The state was 3 + 2 = 5, so the change back to the start is -5. The second undo turns it into
  // 5 again, and the commit makes this the total.
  EXPECT_EQ(value.current(), -5);
  value.undo();
  EXPECT_EQ(value.current(), 5);
  value.commit();
  EXPECT_EQ(value.total(), 5);
}

TEST_F(undoable, merge_returns_to_the_previous_state) {
  HXL3_undoable<HXL3_vec_3d> value;
  value.set({3, 0, 0});
  value.commit();
  value.set({0, 2, 0});
  ASSERT_TRUE(value.merge());
  value.commit();
  // The change by (0, 2, 0) has been taken back, and the first commit remains.
  EXPECT_EQ(length(value.total() - HXL3_vec_3d{3, 0, 0}), 0);
  value.undo();
  EXPECT_FALSE(value.merge());
}

TEST_F(undoable, changes_of_a_geometry_are_composed) {
  const HXL3_transform_3d first = random.motion(), second = random.motion();
  HXL3_undoable_transform geometry;
  geometry.apply_current(first);
  geometry.add_to_value(2);
  geometry.commit();
  geometry.clear_change();
  geometry.apply_current(second);
  EXPECT_TRUE(same_place(geometry.full_transform(), second * first));
  EXPECT_EQ(geometry.growth_since_start(), 2);
}

}  // namespace
