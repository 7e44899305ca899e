/*
 * Checks that geometry which drifts during an evaluation is brought back to where it stood, or to
 * where a move record asks it to be. process_soft_references turns a list of geometry into
 * reference nodes, which are counted in lists.soft_reference_nodes. The tests then shift the
 * current geometry with apply_current, and apply_soft_references has to undo that shift. The
 * references must be made before the drift, while the geometry is still in its starting place.
 */
#include "driver/soft_reference.h"

#include <gtest/gtest.h>

#include <vector>

#include "support/graph.h"

namespace {

const HXL3_rotation a_turn = HXL3_rotation_from_axis_angle(unit({1, 2, 3}), 0.6, 0.8);

// A free triangle of points, which an evaluation leaves somewhere else.
class soft_references : public testing::Test, protected graph {
 protected:
  // The links 0-1, 1-2 and 2-0 join the corners into one group. Nothing here solves them.
  soft_references() {
    for (std::size_t i = 0; i < 3; ++i) dimension(HXL3_DISTANCE, *corners[i], *corners[(i + 1) % 3], 3);
  }

  HXL3_g_node& fixed(const HXL3_vec_3d& at) {
    HXL3_g_node& made = point(at);
    made.is_itself_fixed = true;
    return made;
  }
  // Makes the references anew for the three corners. Some tests call it for that effect alone and
  // ignore the count.
  int reference_count() {
    driver.evaluation.process_soft_references(corners);
    return lists.soft_reference_nodes.count();
  }
  // Where the references put the triangle.
  std::vector<HXL3_vec_3d> corners_after(const HXL3_transform_3d& drift) {
    for (HXL3_g_node* corner : corners) corner->geometry->apply_current(drift);
    driver.evaluation.apply_soft_references();
    std::vector<HXL3_vec_3d> found;
    for (const HXL3_g_node* corner : corners) found.push_back(corner->geometry->position());
    return found;
  }

  const std::vector<HXL3_vec_3d> start = {{0, 0, 0}, {3, 0, 0}, {0, 3, 0}};
  // Declared after start, since members are initialised in the order of their declaration and the
  // corners are made from it.
  const std::vector<HXL3_g_node*> corners = {&point(start[0]), &point(start[1]), &point(start[2])};
};

void expect_equal(const std::vector<HXL3_vec_3d>& found, const std::vector<HXL3_vec_3d>& expected) {
  for (std::size_t i = 0; i < expected.size(); ++i) EXPECT_LT(distance(found[i], expected[i]), 1e-12);
}

TEST_F(soft_references, bring_a_drifting_group_back) {
  for (HXL3_g_node* corner : corners) corner->solve_state = HXL3_solve_state::placed;
  EXPECT_EQ(reference_count(), 2);  // to turn and to shift it
  expect_equal(corners_after({a_turn, {1, 2, 3}}), start);
}

TEST_F(soft_references, keep_to_the_geometry_that_is_fixed) {
  const HXL3_vec_3d pin{5, 5, 5};
  dimension(HXL3_DISTANCE, *corners[0], fixed(pin), 8);
  HXL3_transform_3d drift{a_turn};
  // Makes the drift a turn about the pin, so the corners keep their distances from the fixed
  // point.
  drift.place_point(pin, pin);
  reference_count();
  expect_equal(corners_after(drift), start);

  dimension(HXL3_DISTANCE, *corners[1], fixed({5, 0, 0}), 8);
  EXPECT_EQ(reference_count(), 2);
  dimension(HXL3_DISTANCE, *corners[1], fixed({9, 0, 0}), 8);
  EXPECT_EQ(reference_count(), 0);  // held on all sides
}

TEST_F(soft_references, bring_a_moved_group_where_it_was_asked_to_be) {
  const HXL3_vec_3d shift{0, 0, 10};
  const auto asked = std::make_shared<HXL3_move_record>();
  asked->transform = HXL3_transform_3d::translation_by(shift);
  // All corners share one record, so the target is the start plus {0, 0, 10}, not the start.
  for (HXL3_g_node* corner : corners) corner->move_record = asked;
  reference_count();
  expect_equal(corners_after({a_turn, {1, 2, 3}}), {start[0] + shift, start[1] + shift, start[2] + shift});
}

TEST_F(soft_references, move_a_rigid_set_as_one) {
  HXL3_g_node &held = point({5, 0, 0}), &idle = point({0, 5, 0});
  HXL3_set_g_node& set = rigid_set({&held, &idle});
  dimension(HXL3_DISTANCE, held, *corners[0], 5);
  // Only the set is listed. idle has no dimension of its own, yet it must come back with the set.
  const std::vector<HXL3_g_node*> listed = {&set};
  driver.evaluation.process_soft_references(listed);
  const HXL3_transform_3d drift{a_turn, {1, 2, 3}};
  for (HXL3_g_node* g : {&held, &idle, static_cast<HXL3_g_node*>(&set)}) g->geometry->apply_current(drift);
  driver.evaluation.apply_soft_references();
  expect_equal({held.geometry->position(), idle.geometry->position()}, {{5, 0, 0}, {0, 5, 0}});
}

TEST_F(soft_references, end_with_the_geometry_that_they_lead_to) {
  HXL3_g_node &lone = point({9, 9, 9}), &unlisted = point({8, 8, 8});
  const std::vector<HXL3_g_node*> listed = {corners[0], corners[1], corners[2], &lone};
  driver.evaluation.process_soft_references(listed);
  // Two for the triangle and two for the lone point; erasing that point must take away just its
  // own pair.
  EXPECT_EQ(lists.soft_reference_nodes.count(), 2 * 2);
  driver.state = HXL3_driver_state::reset;  // which would end what only the test knows
  driver.building.erase_g(&unlisted);
  EXPECT_EQ(lists.soft_reference_nodes.count(), 2 * 2);
  driver.building.erase_g(&lone);
  EXPECT_EQ(lists.soft_reference_nodes.count(), 2);
}

TEST_F(soft_references, are_made_for_each_group) {
  HXL3_g_node &lone = line(), &turned = line({{0, 0, 0}, {1, 0, 0}});
  // The null entry is passed over, and corners 1 and 0 count as one group although other geometry
  // stands between them.
  const std::vector<HXL3_g_node*> listed = {corners[1], nullptr, &lone, &turned, corners[0]};
  driver.evaluation.process_soft_references(listed);
  EXPECT_EQ(lists.soft_reference_nodes.count(), 2 * 3);
  dimension(HXL3_ANGLE, lone, turned, 1);  // which doesn't say how far they are apart
  driver.evaluation.process_soft_references(listed);
  // The triangle keeps its two. The lines now share one reference for turning but need one each
  // for shifting, which makes three.
  EXPECT_EQ(lists.soft_reference_nodes.count(), 2 + 3);
}

}  // namespace
