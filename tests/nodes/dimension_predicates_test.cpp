#include <gtest/gtest.h>

#include <string>

#include "application/application.h"
#include "support/graph.h"

namespace {

using kind = HXL3_g_node_type;

struct with_application {
  application app;
};

// One node of every kind that is solved. The application must outlive the graph.
class every_kind : public testing::Test, protected with_application, protected graph {
 protected:
  HXL3_g_node& of_application(in_memory::geometry& g, kind type) {
    return *new HXL3_g_node(&g, &lists.unknown_g_nodes, type);
  }

  const std::vector<HXL3_g_node*> nodes = {
      &point(),
      &line(),
      &circle(),
      &plane(),
      &node(std::make_unique<HXL3_internal_cylinder>(HXL3_cyl_3d{})),
      &node(std::make_unique<HXL3_internal_sphere>(HXL3_sph_3d{})),
      &of_application(*app.curve([](double t) {
        return in_memory::curve_point{{t, 0, 0}, {1, 0, 0}, {}};
      }),
                      kind::parametric_curve),
      &of_application(*app.sweep(
                          [](double t) {
                            return in_memory::curve_point{{t, 0, 0}, {1, 0, 0}, {}};
                          },
                          {0, 0, 1}),
                      kind::sweep_surface),
  };

  // A row for every kind of the first end, a letter for every kind of the second.
  template <typename Letter>
  std::string table(Letter letter_of) {
    std::string rows;
    for (HXL3_g_node* a : nodes) {
      for (HXL3_g_node* b : nodes) rows += letter_of(*a, *b);
      rows += '\n';
    }
    return "\n" + rows;
  }

  std::string directions(std::int32_t type) {
    return table([&](HXL3_g_node& a, HXL3_g_node& b) {
      const HXL3_d_node& d = dimension(type, a, b);
      return d.implies_parallel()        ? d.implies_perpendicular() ? '?' : '|'
             : d.implies_perpendicular() ? 'T'
                                         : '.';
    });
  }
};

TEST_F(every_kind, coincidence_may_say_that_centres_coincide) {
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

TEST_F(every_kind, concentricity_may_say_that_geometries_coincide) {
  EXPECT_EQ(table([&](HXL3_g_node& a, HXL3_g_node& b) {
              return dimension(HXL3_CONCENTRIC, a, b).is_coincident() ? 'x' : '.';
            }),
            R"(
xx.x..xx
xx.x...x
........
xx.x....
........
........
x.......
xx......
)");
  // A circle lies on a cylinder of its radius.
  HXL3_g_node &circle = *nodes[2], &cylinder = *nodes[4];
  const HXL3_d_node& d = dimension(HXL3_CONCENTRIC, circle, cylinder);
  circle.geometry->relations().radius_class = cylinder.geometry->relations().radius_class = 1;
  EXPECT_TRUE(d.is_coincident());
}

// | makes the directions parallel, T perpendicular. The direction of a plane is its normal.
TEST_F(every_kind, what_lies_together_has_related_directions) {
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

TEST_F(every_kind, distance_fixes_directions_only_against_a_plane) {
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
}

// Lines have a distance only within a plane that holds both.
TEST_F(every_kind, distance_of_lines_in_one_plane_makes_them_parallel) {
  HXL3_g_node &a = line(), &b = line(), &plane1 = plane(), &plane2 = plane();
  const HXL3_d_node& d = dimension(HXL3_DISTANCE, a, b, 1);
  dimension(HXL3_COINCIDENT, a, plane1);
  dimension(HXL3_COINCIDENT, b, plane2);
  EXPECT_FALSE(d.implies_parallel());
  dimension(HXL3_COINCIDENT, plane2, plane1);
  EXPECT_EQ(d.common_coplanar_plane(), &plane1);
  EXPECT_TRUE(d.implies_parallel());
}

}  // namespace
