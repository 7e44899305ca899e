#include "model/internal_geometry.h"

#include <gtest/gtest.h>

#include "support/current_system.h"

namespace {

using kind = HXL3_g_node_type;
constexpr HXL3_dir_3d x = HXL3_dir_3d::x_axis(), y = HXL3_dir_3d::y_axis(), z = HXL3_dir_3d::z_axis();

class internal_geometry : public testing::Test, protected current_system {
 protected:
  static HXL3_geometry made(kind of, const HXL3_vec_3d& at, const HXL3_dir_3d& along = {}) {
    return {of, HXL3_geometry_data({at, along})};
  }
  static HXL3_geometry point(const HXL3_vec_3d& at) { return made(kind::point, at); }
  static HXL3_geometry line(const HXL3_vec_3d& at, const HXL3_dir_3d& along) {
    return made(kind::line, at, along);
  }
  static HXL3_geometry plane(const HXL3_vec_3d& at, const HXL3_dir_3d& normal) {
    return made(kind::plane, at, normal);
  }
  static HXL3_geometry circle(const HXL3_vec_3d& at, const HXL3_dir_3d& axis) {
    return made(kind::circle, at, axis);
  }

  // What each case is defined by, what must come out of it, and how good it is.
  struct definition {
    std::vector<HXL3_geometry> by;
    double quality = 1;
    HXL3_ray_3d value = {};
    HXL3_internal_plane::variant how = HXL3_internal_plane::variant::contained;
  };

  template <class Internal>
  static void check(const std::vector<definition>& cases) {
    for (const definition& c : cases) {
      SCOPED_TRACE(&c - cases.data());
      const auto by = [&c](std::size_t i) { return i < c.by.size() ? &c.by[i] : nullptr; };
      Internal made;
      const HXL3_ray_3d before(made.value().point, made.value().direction);
      double quality = 0;
      if constexpr (std::is_same_v<Internal, HXL3_internal_plane>)
        quality = made.define(by(0), by(1), by(2), c.how);
      else
        quality = made.define(by(0), by(1), by(2));
      EXPECT_NEAR(quality, c.quality, 1e-7);
      const HXL3_ray_3d& expected = quality == 0 ? before : c.value;
      EXPECT_TRUE(coincident(made.value().point, expected.point));
      EXPECT_TRUE(parallel(made.value().direction, expected.direction));
    }
  }
};

TEST_F(internal_geometry, points) {
  const HXL3_dir_3d slope = unit({0.6, 0, 0.8});
  check<HXL3_internal_point>({
      {{}, 0},
      {{circle({1, 2, 3}, x), plane({9, 9, 9}, y)}, 1, {{1, 2, 3}, {}}},
      {{line({5, 0, 0}, x), line({2, 5, 1}, y)}, 1, {{2, 0, 0}, {}}},
      {{line({5, 0, 0}, x), line({2, 5, 1}, x)}, 0},
      {{line({5, 0, 3}, slope), plane({0, 0, 0}, x)}, 0.6, {{0, 0, 3 - 5 * 0.8 / 0.6}, {}}},
      {{plane({0, 0, 1}, z), line({0, 0, 0}, x)}, 0},
      {{plane({1, 0, 0}, x), plane({0, 2, 0}, y), plane({0, 0, 3}, z)}, 1, {{1, 2, 3}, {}}},
      {{plane({1, 0, 0}, x), plane({0, 2, 0}, y), plane({0, 0, 3}, x)}, 0},
      {{plane({1, 0, 0}, x), plane({0, 2, 0}, y)}, 0},
      {{plane({1, 2, 3}, x)}, 1, {{1, 2, 3}, {}}},
      {{point({1, 2, 3}), plane({1, 0, 0}, x)}, 1, {{1, 2, 3}, {}}},
  });
}

TEST_F(internal_geometry, lines) {
  check<HXL3_internal_line>({
      {{circle({1, 2, 3}, x)}, 1, {{1, 2, 3}, x}},
      {{point({1, 0, 0}), point({1, 4, 0})}, 1, {{1, 0, 0}, y}},
      {{point({1, 0, 0}), point({1, 0, 0})}, 0},
      {{point({1, 0, 0}), plane({5, 5, 5}, y)}, 1, {{1, 0, 0}, y}},
      {{line({5, 5, 5}, y), point({1, 0, 0})}, 1, {{1, 0, 0}, y}},
      {{line({5, 0, 0}, x), line({2, 5, 1}, y)}, 1, {{2, 0, 0}, z}},
      {{line({5, 0, 0}, x), line({2, 5, 0}, x)}, 1, {{5, 0, 0}, y}},
      {{line({5, 0, 0}, x), line({2, 0, 0}, x)}, 0},
      {{plane({0, 2, 0}, y), plane({0, 0, 4}, z)}, 1, {{0, 2, 4}, x}},
      {{plane({0, 2, 0}, y), plane({0, 4, 0}, y)}, 0},
  });
}

TEST_F(internal_geometry, planes) {
  using enum HXL3_internal_plane::variant;
  check<HXL3_internal_plane>({
      {{circle({1, 2, 3}, x)}, 1, {{1, 2, 3}, x}},
      {{line({1, 2, 3}, x)}, 0},
      {{point({1, 0, 0}), point({0, 0, 0}), point({0, 1, 0})}, 1, {{1, 0, 0}, z}},
      {{point({1, 0, 0}), point({2, 0, 0}), point({4, 0, 0})}, 0},
      {{point({1, 0, 0}), line({0, 0, 9}, x), line({0, 0, 7}, y)}, 1, {{1, 0, 0}, z}},
      {{point({0, 3, 0}), line({1, 0, 0}, x)}, 1, {{1, 0, 0}, z}},
      {{line({1, 0, 0}, x), point({7, 0, 0})}, 0},
      {{line({0, 0, 0}, x), line({0, 0, 2}, y)}, 1, {{0, 0, 1}, z}},
      {{line({0, 0, 0}, x), line({0, 2, 0}, x)}, 1, {{0, 0, 0}, z}},
      {{line({0, 0, 0}, x), line({0, 2, 0}, x)}, 1, {{0, 1, 0}, y}, beside},
      {{line({0, 0, 0}, x), line({2, 0, 0}, x)}, 0},
      {{plane({0, 0, 0}, x), plane({0, 0, 2}, y)}, 1, {{0, 0, 1}, z}},
      {{point({1, 0, 0}), line({0, 0, 9}, x)}, 1, {{1, 0, 0}, x}, normal},
      {{line({1, 0, 0}, y), plane({0, 0, 9}, x)}, 1, {{1, 0, 0}, x}, normal},
      {{line({1, 0, 0}, x), plane({0, 0, 9}, x)}, 0, {}, normal},
  });
}

TEST_F(internal_geometry, follows_its_defining_geometries) {
  HXL3_geometry a = plane({0, 2, 0}, y), b = plane({0, 0, 4}, z);
  HXL3_internal_line cut;
  cut.define(&a, &b);
  HXL3_geometry g(nullptr, &cut);
  EXPECT_EQ(g.solving_kind(), kind::line);
  a.apply_current(HXL3_transform_3d::translation_by({0, 5, 0}));
  g.refresh_internal_geometry();
  EXPECT_TRUE(HXL3_ray_3d(g).contains_point({0, 7, 4}));
}

TEST_F(internal_geometry, takes_the_result_of_an_evaluation) {
  HXL3_internal_sphere ball({{1, 0, 0}, 2});
  HXL3_geometry g(nullptr, &ball);
  g.apply_current(HXL3_transform_3d::translation_by({0, 5, 0}));
  g.move_radius_to(3);
  g.output_to_application();
  EXPECT_TRUE(coincident(ball.value().point, {1, 5, 0}));
  EXPECT_EQ(ball.value().radius, 3);
}

}  // namespace
