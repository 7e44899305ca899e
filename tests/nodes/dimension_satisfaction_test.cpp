/*
 * Constraints between geometry with known coordinates are asked whether they hold, with no solving
 * in between. The helpers of the fixture build the ends and a constraint that has been reset and
 * can be asked at once. The last test does the same for a copy that shares the ends of its
 * original.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "nodes/dimensions/copy_d_node.h"
#include "support/graph.h"

namespace {

using std::numbers::pi;

class measured_dimension : public testing::Test, protected graph {
 protected:
  HXL3_g_node& ball(const HXL3_vec_3d& centre, double radius) {
    return node(HXL3_g_node_type::sphere, {centre, {}}, radius);
  }
  // The axis is left at its default, along z. The rows about sections of a ball rely on that.
  HXL3_g_node& ring(const HXL3_vec_3d& centre, double radius) { return circle({centre, {}}, radius); }
  // Through the origin in the plane z = 0, turned from the x axis by the angle in radians.
  HXL3_g_node& line_at(double angle) { return line({{}, {std::cos(angle), std::sin(angle), 0}}); }

  HXL3_d_node& ready(std::int32_t type, HXL3_g_node& a, HXL3_g_node& b, double value = 0.0) {
    HXL3_d_node& d = dimension(type, a, b, value);
    d.reset();
    return d;
  }
};

TEST_F(measured_dimension, is_satisfied_or_not) {
  struct {
    const char* what;
    HXL3_d_node& d;
    bool is_met;
  } const cases[] = {
      {"a distance of points", ready(HXL3_DISTANCE, point(), point({3, 4, 0}), 5), true},
      {"another one", ready(HXL3_DISTANCE, point(), point({3, 4, 0}), 6), false},
      {"a distance from a plane", ready(HXL3_DISTANCE, point({1, 2, 3}), plane(), 3), true},
      {"an angle of lines", ready(HXL3_ANGLE, line_at(0), line_at(pi / 6), pi / 6), true},
      {"more than half a turn", ready(HXL3_ANGLE, line_at(0), line_at(pi / 18), 35 * pi / 18), true},
      {"another angle", ready(HXL3_ANGLE, line_at(0), line_at(pi / 6), pi / 3), false},
      {"opposite lines", ready(HXL3_PARALLEL, line_at(0), line_at(pi)), true},
      {"crossing lines", ready(HXL3_PARALLEL, line_at(0), line_at(0.1)), false},
      {"a right angle", ready(HXL3_PERPENDICULAR, line_at(0), line_at(pi / 2)), true},
      {"a point in a plane", ready(HXL3_COINCIDENT, point({5, 5, 0}), plane()), true},
      {"a point beside a line", ready(HXL3_COINCIDENT, point({1, 0, 7}), line()), false},
      {"circles about one axis", ready(HXL3_CONCENTRIC, ring({}, 1), ring({}, 2)), true},
      {"a section of a ball", ready(HXL3_COINCIDENT, ring({0, 0, 4}, 3), ball({}, 5)), true},
      {"a circle within a ball", ready(HXL3_COINCIDENT, ring({0, 0, 4}, 3), ball({}, 6)), false},
      {"a circle beside the axis of its section", ready(HXL3_COINCIDENT, ring({4, 0, 0}, 3), ball({}, 5)),
       false},
      {"circles one above the other", ready(HXL3_COINCIDENT, ring({}, 2), ring({0, 0, 1}, 2)), false},
      {"circles of different size", ready(HXL3_COINCIDENT, ring({}, 2), ring({}, 3)), false},
      {"equal balls", ready(HXL3_COINCIDENT, ball({}, 2), ball({}, 2)), true},
      {"a ball on a line", ready(HXL3_COINCIDENT, line(), ball({0, 0, 4}, 2)), true},
      {"a ball beside a line that cuts it", ready(HXL3_COINCIDENT, line(), ball({1, 0, 0}, 2)), false},
      {"balls that cut", ready(HXL3_COINCIDENT, ball({}, 2), ball({1, 0, 0}, 2)), false},
  };
  for (const auto& c : cases) EXPECT_EQ(c.d.is_satisfied(), c.is_met) << c.what;
}

TEST_F(measured_dimension, copy_has_the_sides_of_its_original) {
  HXL3_d_node& original = ready(HXL3_DISTANCE, point({1, 2, 3}), plane(), 3);
  const auto* const copy = new HXL3_copy_d_node(original, lists.d_nodes);
  EXPECT_TRUE(copy->is_satisfied());
  // The same distance of 3 from the same kind of plane, but with the point on the other side, so
  // its pair of half-spaces is the opposite one.
  const HXL3_d_node& below = ready(HXL3_DISTANCE, point({1, 2, -3}), plane(), 3);
  // Only the original is changed. That the copy fails afterwards shows that it looks up the sides
  // in its original whenever it is asked.
  original.dimension_data()->half_space_pair = below.dimension_data()->half_space_pair;
  EXPECT_FALSE(copy->is_satisfied());
}

}  // namespace
