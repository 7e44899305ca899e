/*
 * Checks the search for a motion that takes each first piece of geometry in a list of pairs to its
 * second one. A figure makes such pairs from random geometry and a known motion, so that a
 * solution exists. The last test uses two points that no motion can place together.
 */
#include "driver/placing_transform.h"

#include <gtest/gtest.h>

#include <vector>

#include "model/geometry.h"
#include "support/current_system.h"
#include "support/random_values.h"

namespace {

using kind = HXL3_g_node_type;

// Geometry of a body, and the same geometry after the body has moved.
struct figure {
  explicit figure(random_values& random) : motion(random.motion()) {
    constexpr kind kinds[] = {kind::point, kind::line,     kind::circle,
                              kind::plane, kind::cylinder, kind::sphere};
    const int count = 1 + static_cast<int>(random.number(0, 3));
    for (int i = 0; i < count; ++i) {
      const HXL3_geometry_data data({random.point(), random.direction()}, 2.0);
      const kind type = kinds[static_cast<int>(random.number(0, 6))];
      before.emplace_back(type, data);
      after.emplace_back(type, data.moved(motion));
      // A pair of which only the turn counts needs a direction.
      only_turned.push_back(random.number(0, 1) < 0.2 && before.back().has_direction());
    }
  }
  // The pairs point into the vectors of this figure, which has to outlive them.
  std::vector<HXL3_placing_pair> pairs() {
    std::vector<HXL3_placing_pair> result;
    for (std::size_t i = 0; i < before.size(); ++i) result.push_back({&before[i], &after[i], only_turned[i]});
    return result;
  }

  HXL3_transform_3d motion;
  std::vector<HXL3_geometry> before, after;
  std::vector<bool> only_turned;
};

// The motion that is found is checked against the pairs before it is answered.
TEST(placing_transform, takes_any_figure_to_where_it_was_moved) {
  const current_system system;
  for (random_values random : {random_values(), random_values::special(), random_values(10, 300)})
    for (int i = 0; i < 5000; ++i) {
      figure body(random);
      HXL3_transform_3d found;
      ASSERT_TRUE(HXL3_find_placing_transform(found, body.pairs())) << i;
      ASSERT_TRUE(HXL3_find_placing_transform(found, body.pairs(), body.motion)) << i;
      // One point or line leaves many motions open. Given the true one, the search must return
      // just that.
      ASSERT_TRUE((found * body.motion.inverse()).is_identity())
          << "what the motion places stays there: " << i;
    }
}

// The points are 1 apart and their targets 2, so both can't be reached. With a flag to report it,
// b may miss its target, while a still gets to 5.
TEST(placing_transform, leaves_points_apart_only_where_they_may_be) {
  const current_system system;
  const auto point = [](double x) { return HXL3_geometry(kind::point, HXL3_geometry_data({{x, 0, 0}, {}})); };
  HXL3_geometry a = point(0), b = point(1), a_there = point(5), b_there = point(7);
  bool is_apart = false;
  HXL3_transform_3d motion;
  EXPECT_FALSE(
      HXL3_find_placing_transform(motion, std::vector<HXL3_placing_pair>{{&a, &a_there}, {&b, &b_there}}));
  EXPECT_TRUE(HXL3_find_placing_transform(
      motion, std::vector<HXL3_placing_pair>{{&b, &b_there, false, &is_apart}, {&a, &a_there}}));
  EXPECT_TRUE(is_apart);
  EXPECT_LT(distance(motion.apply_to_point({0, 0, 0}), {5, 0, 0}), 1e-12);
}

}  // namespace
