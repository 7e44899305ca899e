/*
 * The state that a constraint carries besides its value: the status it reports, whether it is set
 * aside, how many freedoms it removes, and the alignment read from present geometry. Each test
 * builds a small graph, sets flags or options by hand and reads the result without an evaluation.
 */
#include <gtest/gtest.h>

#include "application/application.h"
#include "nodes/dimensions/make_d_node.h"
#include "support/graph.h"

namespace {

// --- Status ---

TEST(constraint_status, is_as_detailed_as_the_option) {
  // by_option is indexed by the option's value, 0 to 2. The higher it is, the more is told:
  // inconsistent dimensions are plainly inconsistent at 0 and named as such from 1 on.
  const struct {
    HXL3_d_node_status found, by_option[3];
  } cases[] = {
      {HXL3_D_BETWEEN_FIXED, {HXL3_D_NOT_CHANGED, HXL3_D_NOT_CHANGED, HXL3_D_BETWEEN_FIXED}},
      {HXL3_D_BETWEEN_SET_MEMBERS, {HXL3_D_NOT_CHANGED, HXL3_D_NOT_CHANGED, HXL3_D_BETWEEN_SET_MEMBERS}},
      {HXL3_D_NOT_CONSISTENT_DIMENSIONS,
       {HXL3_D_NOT_CONSISTENT, HXL3_D_NOT_CONSISTENT_DIMENSIONS, HXL3_D_NOT_CONSISTENT_DIMENSIONS}},
      {HXL3_D_NOT_SOLVED, {HXL3_D_NOT_CHANGED, HXL3_D_NOT_CHANGED, HXL3_D_NOT_SOLVED}},
      {HXL3_D_SOLVED, {HXL3_D_SOLVED, HXL3_D_SOLVED, HXL3_D_SOLVED}},
  };
  // Not used by name, but it has to live while the current globals are written and read.
  const graph g;
  for (const auto& [found, by_option] : cases)
    for (int option = 0; option < 3; ++option) {
      HXL3_current_globals().op_status_option = static_cast<HXL3_option>(option);
      EXPECT_EQ(HXL3_reported_status(found), by_option[option]) << found << " with option " << option;
    }
}

// --- Constraints that are set aside ---

TEST(dimension_state, is_set_aside_while_both_ends_are_fixed) {
  graph g;
  HXL3_g_node &a = g.point(), &b = g.point();
  HXL3_d_node& d = g.dimension(HXL3_DISTANCE, a, b);
  a.is_itself_fixed = b.is_itself_fixed = true;
  // Setting the flags on the ends doesn't reach the constraint by itself; this call draws the
  // conclusion, here and again after b is released.
  d.update_internal_status();
  EXPECT_TRUE(d.between_known);
  EXPECT_TRUE(d.is_set_aside());
  EXPECT_EQ(d.reported.current, HXL3_D_BETWEEN_FIXED);

  b.is_itself_fixed = false;
  d.update_internal_status();
  EXPECT_FALSE(d.is_set_aside());
  EXPECT_EQ(d.reported.current, HXL3_D_UNKNOWN);
}

struct dof_case {
  std::int32_t type;
  int freedoms, of_direction;
};

TEST(dimension_state, removes_rotational_freedoms) {
  graph g;
  // A direction in space has two freedoms. Parallelism removes both, while an angle removes one
  // and lets the line turn on a cone. Coincidence and distance remove freedoms too, but none that
  // count as direction.
  const dof_case cases[] = {{HXL3_ANGLE, 1, 1},
                            {HXL3_PARALLEL, 2, 2},
                            {HXL3_PERPENDICULAR, 1, 1},
                            {HXL3_COINCIDENT, 2, 0},
                            {HXL3_DISTANCE, 1, 0}};
  for (const dof_case& c : cases) {
    const HXL3_d_node& d = g.dimension(c.type, g.line(), g.line());
    EXPECT_EQ(d.dof(), c.freedoms) << c.type;
    EXPECT_EQ(d.direction_dof(), c.of_direction) << c.type;
  }
}

// --- Internal dimensions ---

TEST(make_d_node, reads_the_present_alignment) {
  graph g;
  HXL3_g_node& up = g.line();
  HXL3_g_node& down = g.line({{1, 0, 0}, {0, 0, -1}});
  HXL3_g_node& plane = g.plane();
  EXPECT_EQ(HXL3_current_alignment(up, down, HXL3_PARALLEL), HXL3_ALIGNMENT_ANTI_ALIGN);
  EXPECT_EQ(HXL3_current_alignment(up, up, HXL3_COINCIDENT), HXL3_ALIGNMENT_ALIGN);
  // The line runs along the normal here, yet a distance between a plane and a line has no
  // alignment to report.
  EXPECT_EQ(HXL3_current_alignment(plane, up, HXL3_DISTANCE), HXL3_ALIGNMENT_NOT_SPECIFIED);
}

}  // namespace
