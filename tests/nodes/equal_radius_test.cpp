/*
 * Geometry of equal radius is gathered in groups, which are nodes in the same list as the geometry
 * and give each member the radius it must have. The first tests work on the group directly: how
 * groups are made and merged, and which member leads. The later ones run whole models through the
 * application and ask only for the outcome.
 */
#include "nodes/quantities/equal_radius.h"

#include <gtest/gtest.h>

#include "application/application.h"
#include "support/graph.h"

namespace {

class equal_radii : public testing::Test, protected graph {
 protected:
  static constexpr double resolution = 1e-8;

  // Each circle gets a radius class of its own, so two can share one only by being grouped.
  HXL3_g_node& round(double radius) {
    HXL3_g_node& made = circle({{0, 0, 0}, {0, 0, 1}, radius});
    made.geometry->relations().radius_class = ++class_count;
    return made;
  }
  HXL3_g_node& fixed(double radius) {
    HXL3_g_node& made = round(radius);
    made.raw_level = HXL3_level::fixed;
    return made;
  }
  static double required_radius(const HXL3_g_node& node) {
    double required = 0.0;
    EXPECT_TRUE(HXL3_radius_entry_of(node)->required_value(required));
    return required;
  }
  int group_count() const {
    int count = 0;
    // Groups stand among the unknown geometry and are told apart by this conversion.
    for (HXL3_basic_g_node& node : lists.unknown_g_nodes) count += node.as_equal_size() != nullptr;
    return count;
  }

  std::int32_t class_count = 0;
};

TEST_F(equal_radii, are_gathered_in_one_group) {
  HXL3_g_node &a = round(1), &b = round(2), &c = round(3), &d = round(4), &e = round(5);
  EXPECT_EQ(HXL3_make_equal_radius_group(a, b).member_count(), 2);
  EXPECT_TRUE(a.same_radius_class(b));
  EXPECT_EQ(a.geometry->relations().radius_class, 1);

  HXL3_make_equal_radius_group(c, d);
  HXL3_make_equal_radius_group(e, d);
  EXPECT_EQ(group_count(), 2);
  // b is in the group of a, and e in that of c and d, so this joins the two groups. The next call
  // finds c and a together already and returns the same group.
  HXL3_equal_radius& group = HXL3_make_equal_radius_group(b, e);
  EXPECT_EQ(&HXL3_make_equal_radius_group(c, a), &group);
  EXPECT_EQ(group.member_count(), 5);
  EXPECT_EQ(group_count(), 1);
  EXPECT_TRUE(a.same_radius_class(c));

  group.refresh_value();
  // The mean of the radii 1 to 5.
  EXPECT_DOUBLE_EQ(group.value, 3);
  b.destroy();
  EXPECT_EQ(group.members.count(), 4);
}

TEST_F(equal_radii, follow_the_one_that_is_settled_last) {
  HXL3_g_node &a = round(1), &b = round(2), &c = round(3);
  HXL3_equal_radius& group = HXL3_make_equal_radius_group(a, b);
  HXL3_make_equal_radius_group(b, c);
  // b and c are still open, so the group can't be resolved yet. Once c is settled as well, only b
  // is left and the group can follow it.
  HXL3_radius_entry_of(a)->on_solved();
  EXPECT_EQ(group.mark_resolved(false), HXL3_resolvability::not_now);
  HXL3_radius_entry_of(c)->on_solved();
  group.resolve_group(nullptr);
  EXPECT_EQ(group.mark_resolved(false), HXL3_resolvability::now);

  group.try_resolve(lists.resolved_g_nodes, lists.unknown_g_nodes, lists.d_nodes);
  EXPECT_EQ(group.single_free_member(), HXL3_radius_entry_of(b));
  // a takes the radius that b has at present, 2, and not its own 1. When b grows to 7, the others
  // are asked for 7 without a further call on the group.
  EXPECT_EQ(required_radius(a), 2);
  b.geometry->move_radius_to(7);
  EXPECT_EQ(required_radius(c), 7);
}

// --- Whole models: one ball has the radius of another ---

TEST(balls_of_one_radius, follow_a_member_of_a_body) {
  application app;
  auto *ball = app.sphere({}, 3), *member = app.sphere({9, 0, 0}, 2);
  app.set({member});
  app.equal_radius(ball, member);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST(balls_of_one_radius, rest_on_two_rails) {
  application app;
  auto *ball = app.sphere({0, 0.1, 2.1}, 2), *other = app.sphere({9, 9, 9}, 2);
  app.tangent(ball, app.fixed(app.line({0, 2, 0}, {1, 0, 0})));
  app.tangent(ball, app.fixed(app.line({0, -2, 0}, {1, 0.3, 0})));
  app.equal_radius(ball, other);
  // The ball on the rails gets its 2.5 only by way of the other one. It starts about 2.83 from the
  // first rail, so it has to move as well as grow.
  app.radius(other, 2.5);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST(ball, has_a_radius_that_is_said_twice) {
  application app;
  auto* ball = app.sphere({}, 2.1);
  auto *radius = app.radius(ball, 2), *again = app.radius(ball, 2);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // The other constraint still says 2. Both are reported, not just the one that was changed.
  again->value = 3;
  app.re_evaluate();
  for (auto* each : {radius, again}) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED);
}

TEST(ball, keeps_its_radius_on_a_ring) {
  application app;
  // With radius 5 on a ring of radius 3, the centre must be 4 from the ring's plane, at z = 0 or z
  // = 8. The ball starts close to the first.
  auto *ring = app.fixed(app.circle({0, 0, 4}, {0, 0, 1}, 3)), *ball = app.sphere({0.1, 0, 0.1}, 5);
  app.radius(ball, 5);
  app.tangent(ball, ring);
  app.concentric(ball, ring);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

}  // namespace
