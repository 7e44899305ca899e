#include "values/place_line.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "support/current_system.h"
#include "support/random_values.h"
#include "values/cir_3d.h"
#include "values/freedom_status.h"
#include "values/pla_3d.h"
#include "values/ray_3d.h"

namespace {

constexpr double rounding = 1e-10;

double signed_distance(const HXL3_ray_3d& line, const HXL3_ray_3d& other) {
  return dot(line.point - other.point, unit(cross(line.direction, other.direction)));
}

class place_line : public testing::Test, protected current_system {
 protected:
  HXL3_ray_3d line() { return {random.point(), random.direction()}; }
  HXL3_ray_3d parallel_to(const HXL3_ray_3d& other) { return {random.point(), other.direction}; }

  // A line that solves its constraints is moved away and placed again, first with the choice that its side
  // test gave and then with the other.
  template <typename Place, typename Side, typename Holds>
  void expect_both_solutions(const HXL3_ray_3d& solution, Place place, Side side, Holds holds) {
    HXL3_ray_3d placed = parallel_to(solution);
    const HXL3_vec_3d start = placed.point;
    const HXL3_freedom_status choice = side(solution);
    ASSERT_EQ(place(placed, choice), 2);
    EXPECT_LT(solution.distance_to_point(placed.point), rounding);
    EXPECT_NEAR(dot(placed.point - start, solution.direction), 0, rounding);

    const HXL3_freedom_status other = HXL3_freedom_status().set(1 - choice.code);
    ASSERT_EQ(place(placed, other), 2);
    EXPECT_GT(solution.distance_to_point(placed.point), rounding);
    EXPECT_EQ(side(placed).code, other.code);
    EXPECT_TRUE(holds(placed));
  }

  random_values random;
};

TEST_F(place_line, at_distances_from_two_points) {
  for (int i = 0; i < 50; ++i) {
    const HXL3_ray_3d solution = line();
    const HXL3_vec_3d a = random.point(), b = random.point();
    const double to_a = solution.distance_to_point(a), to_b = solution.distance_to_point(b);
    expect_both_solutions(
        solution,
        [&](HXL3_ray_3d& placed, const HXL3_freedom_status& choice) {
          return HXL3_place_line_at_distances_from_two_points(placed, a, b, to_a, -to_b, choice);
        },
        [&](const HXL3_ray_3d& placed) { return HXL3_two_points_side(placed, a, b); },
        [&](const HXL3_ray_3d& placed) {
          return std::abs(placed.distance_to_point(a) - to_a) + std::abs(placed.distance_to_point(b) - to_b) <
                 rounding;
        });
  }
}

TEST_F(place_line, between_two_parallel_lines_or_beside_one) {
  for (int i = 0; i < 50; ++i) {
    const HXL3_ray_3d solution = line();
    const HXL3_ray_3d a = parallel_to(solution);
    const HXL3_ray_3d parallel_b = parallel_to(solution), crossing_b = line();
    const double to_a = solution.distance_to_line(a);
    for (const HXL3_ray_3d& b : {parallel_b, crossing_b}) {
      const bool is_parallel = parallel(b.direction, a.direction);
      const double to_b = is_parallel ? solution.distance_to_line(b) : signed_distance(solution, b);
      const auto holds = [&](const HXL3_ray_3d& placed) {
        const double now = is_parallel ? placed.distance_to_line(b) : signed_distance(placed, b);
        return std::abs(placed.distance_to_line(a) - to_a) + std::abs(now - to_b) < rounding;
      };
      expect_both_solutions(
          solution,
          [&](HXL3_ray_3d& placed, const HXL3_freedom_status& choice) {
            return HXL3_place_line_at_distances_from_two_lines(placed, a, b, to_a, to_b, &choice);
          },
          [&](const HXL3_ray_3d& placed) { return HXL3_two_lines_side(placed, a, true, b, is_parallel); },
          holds);
      expect_both_solutions(
          solution,
          [&](HXL3_ray_3d& placed, const HXL3_freedom_status& choice) {
            return HXL3_place_line_at_distances_from_two_lines(placed, b, a, to_b, to_a, &choice);
          },
          [&](const HXL3_ray_3d& placed) { return HXL3_two_lines_side(placed, b, is_parallel, a, true); },
          holds);
    }
  }
}

TEST_F(place_line, at_distances_from_two_crossing_lines) {
  for (int i = 0; i < 50; ++i) {
    const HXL3_ray_3d solution = line(), a = line(), b = line();
    HXL3_ray_3d placed = parallel_to(solution);
    ASSERT_EQ(HXL3_place_line_at_distances_from_two_lines(placed, a, b, signed_distance(solution, a),
                                                          signed_distance(solution, b)),
              2);
    EXPECT_LT(solution.distance_to_point(placed.point), 1e-8);
  }
}

TEST_F(place_line, at_distances_from_a_line_and_a_point) {
  for (int i = 0; i < 50; ++i) {
    const HXL3_ray_3d solution = line(), other = line();
    const HXL3_vec_3d point = random.point();
    const double to_line = signed_distance(solution, other), to_point = solution.distance_to_point(point);
    expect_both_solutions(
        solution,
        [&](HXL3_ray_3d& placed, const HXL3_freedom_status& choice) {
          return HXL3_place_line_at_distances_from_line_and_point(placed, other, point, to_line, to_point,
                                                                  choice, false);
        },
        [&](const HXL3_ray_3d& placed) { return HXL3_line_and_point_side(placed, other, point); },
        [&](const HXL3_ray_3d& placed) {
          return std::abs(signed_distance(placed, other) - to_line) +
                     std::abs(placed.distance_to_point(point) - to_point) <
                 rounding;
        });
  }
}

TEST_F(place_line, at_distances_from_a_line_and_a_plane) {
  for (int i = 0; i < 50; ++i) {
    const HXL3_ray_3d solution = line();
    const HXL3_pla_3d plane(random.point(), unit(cross(solution.direction, random.direction())));
    const auto height = [&plane](const HXL3_ray_3d& placed) {
      return dot(placed.point - plane.point, plane.normal);
    };
    for (const HXL3_ray_3d& other : {line(), parallel_to(solution)}) {
      const double to_line = solution.distance_to_line(other), to_plane = height(solution);
      expect_both_solutions(
          solution,
          [&](HXL3_ray_3d& placed, const HXL3_freedom_status& choice) {
            return HXL3_place_line_at_distances_from_line_and_plane(placed, other, plane, to_line, to_plane,
                                                                    choice);
          },
          [&](const HXL3_ray_3d& placed) { return HXL3_line_and_plane_side(placed, other, plane); },
          [&](const HXL3_ray_3d& placed) {
            return std::abs(placed.distance_to_line(other) - to_line) + std::abs(height(placed) - to_plane) <
                   rounding;
          });
    }
  }
}

TEST_F(place_line, knows_its_side_in_models_of_any_size) {
  const HXL3_vec_3d origin{0, 0, 0};
  const HXL3_dir_3d x{1, 0, 0}, z{0, 0, 1}, almost_z = unit({0, 1e-4, 1});
  for (const double size : {1e-6, 1.0, 1e6}) {
    const HXL3_vec_3d next{5 * size, 0, 0};
    const auto sides_at = [&](double y) {
      const HXL3_ray_3d line({3 * size, y, 0}, z);
      return std::vector{
          HXL3_two_points_side(line, origin, next).code,
          HXL3_two_lines_side(line, {origin, z}, true, {next, z}, true).code,
          HXL3_two_lines_side(line, {origin, z}, true, {origin, almost_z}, false).code,
          HXL3_line_and_point_side(line, {origin, almost_z}, next).code,
          HXL3_circle_tangent_side(line, HXL3_cir_3d(HXL3_ray_3d(origin, x), size)).code,
      };
    };
    EXPECT_EQ(sides_at(size), (std::vector{0, 1, 1, 1, 1}));
    EXPECT_EQ(sides_at(-size), (std::vector{1, 0, 0, 0, 0}));
  }
}

TEST_F(place_line, distances_that_touch_or_cannot_hold) {
  const HXL3_vec_3d origin{0, 0, 0};
  const struct {
    HXL3_vec_3d b;
    double to_a, to_b;
    int freedoms;
  } cases[] = {
      {{10, 0, 3}, 6, 8, 2},                   // two solutions
      {{10, 0, 3}, 4, 6, 2},                   // between them
      {{10, 0, 3}, 14, 4, 2},                  // beyond the second
      {{10, 0, 3}, 10, 0, 2},                  // through the second
      {{10, 0, 3}, 3, 4, HXL3_no_placement},   // too far apart
      {{10, 0, 3}, 15, 4, HXL3_no_placement},  // one around the other
      {{0, 0, 7}, 5, 5, 1},                    // the same condition twice
      {{0, 0, 7}, 0, 0, 2},                    // through both
      {{0, 0, 7}, 5, 6, HXL3_no_placement},
  };
  for (const auto& c : cases) {
    const HXL3_ray_3d start({1, 2, 5}, {0, 0, 1});
    HXL3_ray_3d from_points = start, from_lines = start, from_both = start;
    EXPECT_EQ(HXL3_place_line_at_distances_from_two_points(from_points, origin, c.b, c.to_a, c.to_b, {}),
              c.freedoms);
    EXPECT_EQ(HXL3_place_line_at_distances_from_two_lines(from_lines, {origin, {0, 0, 1}}, {c.b, {0, 0, -1}},
                                                          c.to_a, c.to_b),
              c.freedoms);
    EXPECT_EQ(HXL3_place_line_at_distances_from_line_and_point(from_both, {origin, {0, 0, 1}}, c.b, c.to_a,
                                                               c.to_b, {}, false),
              c.freedoms);
    if (c.freedoms == HXL3_no_placement) continue;
    for (const HXL3_ray_3d& placed : {from_points, from_lines, from_both}) {
      EXPECT_NEAR(placed.distance_to_point(origin), c.to_a, rounding);
      EXPECT_NEAR(placed.distance_to_point(c.b), c.to_b, rounding);
      EXPECT_EQ(placed.point.z, 5);
    }
  }
}

TEST_F(place_line, keeps_one_distance_where_both_cannot_hold) {
  const HXL3_vec_3d point{0, 0, 0};
  for (const HXL3_ray_3d& other : {HXL3_ray_3d({0, 9, 0}, {1, 0, 0}), HXL3_ray_3d({0, 9, 0}, {0, 0, 1})}) {
    HXL3_ray_3d beside_point({1, 2, 5}, {0, 0, 1});
    HXL3_ray_3d beside_line = beside_point;
    EXPECT_EQ(HXL3_place_line_at_distances_from_line_and_point(beside_point, other, point, 2, 3, {}, true),
              HXL3_no_placement);
    EXPECT_EQ(HXL3_place_line_at_distances_from_line_and_point(beside_line, other, point, 2, 3, {}, false),
              HXL3_no_placement);
    EXPECT_LT(distance(beside_point.point, {0, 3, 5}), rounding);
    EXPECT_NEAR(beside_line.distance_to_line(other), 2, rounding);
  }
}

TEST_F(place_line, at_one_distance) {
  const HXL3_ray_3d start({3, 0, 5}, {0, 0, 1});
  const HXL3_dir_3d x{1, 0, 0}, y{0, 1, 0}, minus_x{-1, 0, 0};

  HXL3_ray_3d placed = start;
  EXPECT_EQ(HXL3_place_line_at_distance_from_point(placed, {0, 0, 9}, 7), 1);
  EXPECT_LT(distance(placed.point, {7, 0, 5}), rounding);
  EXPECT_EQ(HXL3_place_line_at_distance_from_point(placed, {0, 0, 9}, 7, &y), 1);
  EXPECT_LT(distance(placed.point, {0, 7, 5}), rounding);
  EXPECT_EQ(HXL3_place_line_at_distance_from_point(placed, {1, 0, 9}, 0), 2);
  EXPECT_LT(distance(placed.point, {1, 0, 5}), rounding);

  const HXL3_ray_3d parallel_line({0, 0, 0}, {0, 0, -1}), crossing_line({0, 0, 0}, {0, 1, 0});
  placed = start;
  EXPECT_EQ(HXL3_place_line_at_distance_from_line(placed, parallel_line, 2), 1);
  EXPECT_LT(distance(placed.point, {2, 0, 5}), rounding);
  EXPECT_EQ(HXL3_place_line_at_distance_from_line(placed, parallel_line, 2, &minus_x), 1);
  EXPECT_LT(distance(placed.point, {-2, 0, 5}), rounding);
  EXPECT_EQ(HXL3_place_line_at_distance_from_line(placed, parallel_line, 0), 2);
  EXPECT_LT(distance(placed.point, {0, 0, 5}), rounding);
  EXPECT_EQ(HXL3_place_line_at_distance_from_line(placed, crossing_line, 2), 1);
  EXPECT_NEAR(signed_distance(placed, crossing_line), 2, rounding);

  HXL3_offset_line_from_line(placed, parallel_line, 4, x);
  EXPECT_LT(distance(placed.point, {4, 0, 5}), rounding);
  HXL3_offset_line_from_line(placed, crossing_line, -4, x);
  EXPECT_LT(distance(placed.point, {-4, 0, 5}), rounding);
}

TEST_F(place_line, tangent_to_a_circle) {
  for (int i = 0; i < 50; ++i) {
    const HXL3_cir_3d circle(line(), random.number(1, 5));
    const HXL3_dir_3d& axis = circle.axis.direction;
    const HXL3_ray_3d start = line();
    for (const int bit : {0, 1}) {
      HXL3_ray_3d placed = start;
      EXPECT_EQ(HXL3_place_line_tangent_to_circle(placed, circle, {bit, 0, 0, 1}), 3);
      EXPECT_NEAR(placed.distance_to_point(circle.axis.point), circle.radius, rounding);
      EXPECT_NEAR(dot(placed.direction, axis), 0, rounding);
      EXPECT_NEAR(dot(placed.direction, cross(axis, start.direction)), 0, rounding);
      EXPECT_EQ(HXL3_circle_tangent_side(placed, circle).code, bit);
      const HXL3_vec_3d before = placed.point;
      HXL3_place_line_tangent_to_circle(placed, circle, {bit, 0, 0, 1});
      EXPECT_LT(distance(placed.point, before), rounding);
    }
  }
}

TEST_F(place_line, tangent_to_two_circles) {
  const auto circle = [](const HXL3_vec_3d& centre, double radius) {
    return HXL3_cir_3d(HXL3_ray_3d(centre, {0, 0, 1}), radius);
  };
  const HXL3_cir_3d a = circle({0, 0, 0}, 2), b = circle({7, 4, 0}, 1);
  for (int code = 0; code < 8; ++code) {
    HXL3_ray_3d placed = line();
    EXPECT_EQ(HXL3_place_line_tangent_to_two_circles(placed, a, b, {code, 0, 0, 3}), 4);
    EXPECT_NEAR(placed.distance_to_point(a.axis.point), a.radius, rounding);
    EXPECT_NEAR(placed.distance_to_point(b.axis.point), b.radius, rounding);
    EXPECT_EQ(HXL3_two_circles_tangent_side(placed, a, b).code, code);
  }
  HXL3_ray_3d placed = line();
  EXPECT_EQ(HXL3_place_line_tangent_to_two_circles(placed, a, circle({0.5, 0, 0}, 5), {}), HXL3_no_placement);
  EXPECT_EQ(HXL3_place_line_tangent_to_two_circles(placed, a, circle({1e-9, 0, 0}, 2), {}), 3);
}

}  // namespace
