// Constraints that others make superfluous.

#include <gtest/gtest.h>

#include "preproc/prepared_application.h"
#include "support/graph.h"

namespace {

class single_constraints : public testing::Test, protected graph {};

TEST_F(single_constraints, of_direction_say_nothing_beside_a_dependence) {
  HXL3_g_node &a = line(), &b = line();
  dimension(HXL3_DEPENDENCE, a, b);
  // The parallel names its ends in the other order than the dependence, which must make no
  // difference.
  HXL3_d_node &parallel = dimension(HXL3_PARALLEL, b, a), &distance = dimension(HXL3_DISTANCE, a, b, 1);
  driver.initialise_graph();
  HXL3_preproc(driver.node_lists).process_dependence_duplicates(true);
  EXPECT_TRUE(parallel.ends_not_open());
  EXPECT_FALSE(distance.ends_not_open());
  // The distance still counts, but it is marked, since the dependence relates the same two lines.
  EXPECT_TRUE(distance.beside_dependence);
}

class redundant_constraints : public testing::Test, protected prepared_application {
 protected:
  // The constraints that still count, of these.
  std::vector<int> open(const std::vector<in_memory::dimension*>& constraints) {
    // Answers positions in the given list, not nodes, so expected results read as indices into
    // `all`.
    std::vector<int> found;
    for (std::size_t i = 0; i < constraints.size(); ++i)
      if (!app.node(constraints[i])->ends_not_open()) found.push_back(static_cast<int>(i));
    return found;
  }
  using numbers = std::vector<int>;
};

TEST_F(redundant_constraints, that_say_the_same_leave_the_one_that_says_most) {
  auto *a = app.line({}, {0, 0, 1}), *b = app.line({1, 0, 0}, {0, 0, 1}), *c = app.line({}, {1, 0, 0});
  const std::vector all{app.parallel(a, b), app.parallel(b, a), app.parallel(a, b), app.perpendicular(a, c)};
  // Tells the second one from the two other parallels: it also says which way the lines point. So
  // it stays, though it is neither the first nor the last, and the perpendicular to another line
  // is not touched.
  all[1]->aligned();
  prepare().make_multiple_constraints_redundant();
  EXPECT_EQ(open(all), (numbers{1, 3}));
}

TEST_F(redundant_constraints, close_a_loop_of_points_and_axes) {
  auto *axis = app.line({}, {0, 0, 1}), *hole = app.cylinder({}, {0, 0, 1}, 2);
  auto *other = app.line({}, {1, 0, 0}), *point = app.point({});
  const std::vector all{app.concentric(axis, hole), app.concentric(point, axis), app.concentric(point, hole),
                        app.concentric(point, other)};
  HXL3_preproc& preproc = prepare();
  classify();
  preproc.make_excess_concentrics_redundant();
  const numbers left = open(all);
  // Each of the first three follows from the other two, so just one is dropped. Which of the two
  // at the point goes is left open.
  EXPECT_EQ(left.size(), 3u);
  EXPECT_EQ(left.front(), 0) << "it makes the axes one";
  EXPECT_EQ(left.back(), 3) << "the point is where two lines cross";
}

TEST_F(redundant_constraints, touch_what_lies_together) {
  // Radii of 1 and 2 with centres 3 apart: the circles touch, and the line at y = 1 touches the
  // first one.
  auto *disc1 = app.circle({}, {0, 0, 1}, 1), *disc2 = app.circle({3, 0, 0}, {0, 0, 1}, 2);
  auto *roll1 = app.cylinder({}, {0, 0, 1}, 1), *roll2 = app.cylinder({3, 0, 0}, {0, 0, 1}, 2);
  app.coincident(disc1, roll1);
  app.coincident(disc2, roll2);
  app.parallel(disc1, disc2);
  auto* line = app.line({0, 1, 0}, {1, 0, 0});
  const std::vector all{app.tangent(disc1, disc2), app.tangent(roll1, roll2), app.tangent(roll1, line),
                        app.tangent(disc1, line)};
  HXL3_preproc& preproc = prepare();
  preproc.add_implied_except_same_centre();
  classify();
  preproc.make_excess_tangents_redundant();
  // The rolls lie on the discs, so each tangency of a roll repeats one of a disc. One of each pair
  // stays, here that of the discs.
  EXPECT_EQ(open(all), (numbers{0, 3}));
}

TEST_F(single_constraints, by_which_axes_meet_follow_from_a_common_point) {
  HXL3_g_node &a = line(), &b = line({{}, HXL3_dir_3d::x_axis()}), &c = line(), &d = line(),
              &centre = point();
  dimension(HXL3_CONCENTRIC, centre, a);
  dimension(HXL3_CONCENTRIC, centre, b);
  dimension(HXL3_PARALLEL, c, d);
  // The first is between lines that share the centre point, so they meet anyway. Nothing else
  // joins b and c, so the second must stay. The third is between parallel lines.
  HXL3_d_node &implied = dimension(HXL3_MEETING, a, b), &needed = dimension(HXL3_MEETING, b, c),
              &joins = dimension(HXL3_MEETING, c, d);
  driver.initialise_graph();
  HXL3_preproc preproc(driver.node_lists);
  // These steps come before the last one, which needs to know by then what shares a centre and
  // what is parallel.
  preproc.number_components();
  preproc.tidy_centre();
  preproc.tidy_radius();
  preproc.tidy_identity();
  preproc.tidy_parallel();
  preproc.make_excess_intersects_redundant();
  EXPECT_TRUE(implied.ends_not_open());
  EXPECT_FALSE(needed.ends_not_open());
  EXPECT_TRUE(joins.ends_not_open());
  EXPECT_TRUE(HXL3_g_node::same_centre(c, d)) << "parallel lines that meet are one";
}

}  // namespace
