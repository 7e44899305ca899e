/*
 * What a constraint means for its two ends is written out as tables over all pairs of solving
 * kinds. The fixture holds one node of each kind, and table() asks a question of each ordered pair
 * and draws the answers as letters, which are compared with a picture. A separate test asks which
 * end can be solved from the other.
 */
#include <gtest/gtest.h>

#include <string>

#include "support/application_graph.h"

namespace {

using kind = HXL3_g_node_type;

// One node of each solving kind. The application must outlive the graph.
class every_kind : public testing::Test, protected application_graph {
 protected:
  // The order fixes the rows and columns of the pictures below. The circle's axis is along x,
  // unlike the default, so that it stands at a right angle to the plane's normal.
  const std::vector<HXL3_g_node*> nodes = {
      &point(),
      &line(),
      &circle({{}, HXL3_dir_3d::x_axis()}, 1),
      &plane(),
      &node(kind::cylinder, {}, 0),
      &node(kind::sphere, {}, 0),
      &of_application(app.curve(in_memory::along_x), kind::parametric_curve),
      &of_application(app.sweep(in_memory::along_x, {0, 0, 1}), kind::sweep_surface),
  };

  // A row for each kind of the first end, a column for each kind of the second.
  template <typename Letter>
  std::string table(Letter letter_of) {
    std::string rows;
    for (HXL3_g_node* a : nodes) {
      for (HXL3_g_node* b : nodes) rows += letter_of(*a, *b);
      rows += '\n';
    }
    // A raw string that begins on the line after its opening bracket starts with a line break, so
    // the table needs one too.
    return "\n" + rows;
  }

  std::string directions(std::int32_t type) {
    return table([&](HXL3_g_node& a, HXL3_g_node& b) {
      const HXL3_d_node& d = dimension(type, a, b);
      // A question mark would show a pair that claims both at once; the expected tables have none.
      return d.implies_parallel()        ? d.implies_perpendicular() ? '?' : '|'
             : d.implies_perpendicular() ? 'T'
                                         : '.';
    });
  }
};

TEST_F(every_kind, can_be_coincident_and_concentric) {
  EXPECT_EQ(table([&](HXL3_g_node& a, HXL3_g_node& b) {
              return dimension(HXL3_COINCIDENT, a, b).is_concentric() ? 'x' : '.';
            }),
            R"(
xx.x..xx
xx.x...x
..x.x...
xx.x....
..x.x...
.....x..
x.......
xx......
)");
}

// | makes the directions parallel, T perpendicular. The direction of a plane is its normal.
TEST_F(every_kind, has_related_directions_if_coincident) {
  // A line in a plane is at a right angle to the normal (row 2, column 4: T), while a circle in a
  // plane has its axis along the normal (row 3, column 4: |).
  EXPECT_EQ(directions(HXL3_COINCIDENT), R"(
........
.||T|..|
.||||..|
.T||T..T
.||T|..|
........
........
.||T|..|
)");
  // Here the circle and the plane give T instead: the axis lies in the plane.
  EXPECT_EQ(directions(HXL3_CONCENTRIC), R"(
........
.||T|..|
.||T|..|
.TT|T..T
.||T|..|
........
........
.||T|..|
)");
}

TEST_F(every_kind, has_a_fixed_direction_only_at_a_distance_from_a_plane) {
  EXPECT_EQ(directions(HXL3_DISTANCE), R"(
........
...T....
...T....
.TT|T..T
...T....
........
........
...T....
)");
  // The circle in the table gives T. This one has the default axis, along the normal, so the
  // answer depends on how the circle stands at present and not on the kinds alone.
  EXPECT_FALSE(dimension(HXL3_DISTANCE, circle(), plane()).implies_perpendicular())
      << "a circle parallel to the plane";
}

// The contact is only known when both ends are placed.
TEST(dimension_meaning, can_be_solved_for_one_end_and_not_the_other) {
  graph g;
  HXL3_g_node &line = g.line(), &plane = g.plane(), &circle = g.circle();
  const struct {
    std::int32_t type;
    HXL3_g_node& other;
    // Whether the circle can be placed from the other end, and the other end from the circle. For
    // the coincidence with a plane these differ: the circle fixes its plane, but the plane leaves
    // the circle open.
    bool places_circle, places_other;
  } cases[] = {{HXL3_CONCENTRIC, plane, true, true},
               {HXL3_COINCIDENT, plane, false, true},
               {HXL3_TANGENT, line, false, false}};
  for (const auto& c : cases) {
    const HXL3_d_node& d = g.dimension(c.type, circle, c.other);
    EXPECT_EQ(d.can_solve_end(circle), c.places_circle) << c.type;
    EXPECT_EQ(d.can_solve_end(c.other), c.places_other) << c.type;
  }
  // The plane isn't an end of this constraint.
  EXPECT_FALSE(g.dimension(HXL3_TANGENT, circle, line).can_solve_end(plane));
}

}  // namespace
