#include <gtest/gtest.h>

#include <numbers>
#include <string>

#include "support/application_graph.h"

namespace {

using kind = HXL3_g_node_type;

// One node of every kind that is solved. The application must outlive the graph.
class every_kind : public testing::Test, protected application_graph {
 protected:
  const std::vector<HXL3_g_node*> nodes = {
      &point(),
      &line(),
      &circle({HXL3_ray_3d{{}, HXL3_dir_3d::x_axis()}, 1}),
      &plane(),
      &node(std::make_unique<HXL3_internal_cylinder>(HXL3_cyl_3d{})),
      &node(std::make_unique<HXL3_internal_sphere>(HXL3_sph_3d{})),
      &of_application(app.curve(in_memory::along_x), kind::parametric_curve),
      &of_application(app.sweep(in_memory::along_x, {0, 0, 1}), kind::sweep_surface),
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
  EXPECT_FALSE(dimension(HXL3_DISTANCE, circle(), plane()).implies_perpendicular())
      << "a circle that lies flat";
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

TEST(dimension_meaning, is_said_once_more_as_a_parallel_constraint) {
  graph g;
  const HXL3_d_node& d = g.dimension(HXL3_DISTANCE, g.plane(), g.plane(), 1);
  const HXL3_d_node* parallel = d.make_implied_parallel(g.lists.d_nodes, true);
  ASSERT_TRUE(parallel);
  EXPECT_EQ(d.find_parallel_twin(false), parallel);
  EXPECT_FALSE(d.make_implied_parallel(g.lists.d_nodes, true));
  EXPECT_FALSE(g.dimension(HXL3_DISTANCE, g.line(), g.plane()).make_implied_parallel(g.lists.d_nodes, true));
}

TEST(dimension_meaning, may_hold_an_end_in_its_relation_to_a_plane) {
  graph g;
  HXL3_g_node &plane = g.plane(), &line = g.line(), &point = g.point();
  EXPECT_TRUE(g.dimension(HXL3_COINCIDENT, point, plane).constrains_against_plane(point));
  EXPECT_TRUE(g.dimension(HXL3_DISTANCE, line, plane).constrains_against_plane(line));
  HXL3_g_node& circle = g.circle();
  EXPECT_TRUE(g.dimension(HXL3_CONCENTRIC, circle, plane).constrains_against_plane(circle));
  EXPECT_TRUE(g.dimension(HXL3_DISTANCE, g.plane(), plane).constrains_against_plane(plane));
  EXPECT_FALSE(g.dimension(HXL3_DISTANCE, point, plane).constrains_against_plane(point));
  EXPECT_FALSE(g.dimension(HXL3_DISTANCE, line, plane).constrains_against_plane(plane));
}

TEST(dimension_meaning, may_let_one_end_slide_along_the_other) {
  graph g;
  const HXL3_vec_3d up{0, 0, 1}, aside{1, 0, 0};
  HXL3_g_node &point = g.point(), &line = g.line(), &plane = g.plane();
  const struct {
    const HXL3_d_node& d;
    bool lets_up, lets_aside;
  } cases[] = {{g.dimension(HXL3_DISTANCE, point, plane), false, true},
               {g.dimension(HXL3_DISTANCE, line, point), true, false},
               {g.dimension(HXL3_PERPENDICULAR, line, plane), true, true},
               {g.dimension(HXL3_DISTANCE, point, g.point()), false, false}};
  for (const auto& c : cases) {
    EXPECT_EQ(c.d.is_compatible_with_direction(up), c.lets_up);
    EXPECT_EQ(c.d.is_compatible_with_direction(aside), c.lets_aside);
  }
}

// The manager may count on a value that the application can't vary.
TEST(dimension_meaning, implies_a_value_or_asks_for_one) {
  graph g;
  double value;
  EXPECT_TRUE(g.dimension(HXL3_PERPENDICULAR, g.line(), g.plane()).known_value(&value));
  EXPECT_DOUBLE_EQ(value, std::numbers::pi / 2);
  EXPECT_TRUE(g.dimension(HXL3_CONCENTRIC, g.line(), g.line()).known_value(&value));
  EXPECT_EQ(value, 0);
  EXPECT_FALSE(g.dimension(HXL3_DISTANCE, g.point(), g.point(), 5).known_value(nullptr));
}

// Where one end touches the other is known only when both are placed.
TEST(dimension_meaning, may_place_one_end_and_not_the_other) {
  graph g;
  HXL3_g_node &line = g.line(), &plane = g.plane(), &circle = g.circle();
  const struct {
    std::int32_t type;
    HXL3_g_node& other;
    bool places_circle, places_other;
  } cases[] = {{HXL3_CONCENTRIC, plane, true, true},
               {HXL3_COINCIDENT, plane, false, true},
               {HXL3_TANGENT, line, false, false},
               {HXL3_MEETING, line, true, true},
               {HXL3_BOUNDARY_MEETING, line, false, true}};
  for (const auto& c : cases) {
    const HXL3_d_node& d = g.dimension(c.type, circle, c.other);
    EXPECT_EQ(d.can_solve_end(circle), c.places_circle) << c.type;
    EXPECT_EQ(d.can_solve_end(c.other), c.places_other) << c.type;
  }
  EXPECT_FALSE(g.dimension(HXL3_TANGENT, circle, line).can_solve_end(plane));
}

// A line in a plane is perpendicular to its normal. Others may say so too.
class line_in_plane : public testing::Test, protected graph {
 protected:
  HXL3_g_node& parallel_to(HXL3_g_node& end, const HXL3_dir_3d& along, bool is_fixed = true) {
    HXL3_g_node& made = line({{}, along});
    if (is_fixed) made.raw_level = HXL3_level::fixed;
    dimension(HXL3_PARALLEL, made, end);
    return made;
  }

  const HXL3_dir_3d x = HXL3_dir_3d::x_axis(), z{};
  HXL3_g_node &axis = line(), &base = plane();
  const HXL3_d_node& d = dimension(HXL3_COINCIDENT, axis, base);
};

TEST_F(line_in_plane, is_held_by_what_fixes_its_direction) {
  parallel_to(axis, x);
  EXPECT_TRUE(d.perpendicular_is_supported());
  parallel_to(base, z);
  EXPECT_TRUE(d.perpendicular_is_supported());
}

TEST_F(line_in_plane, is_held_by_a_right_angle_elsewhere) {
  dimension(HXL3_PERPENDICULAR, parallel_to(axis, x, false), parallel_to(base, z, false));
  EXPECT_TRUE(d.perpendicular_is_supported());
}

TEST_F(line_in_plane, is_not_held_by_directions_that_are_not_perpendicular) {
  parallel_to(axis, x);
  parallel_to(base, x);
  EXPECT_FALSE(d.perpendicular_is_supported());
}

}  // namespace
