/*
 * Checks constraints that exist twice, as two nodes joined in a ring. The tests make a pair of
 * members over points or lines, join them with join_ring, and then solve, reopen, move or destroy
 * one and look at what that does to the other. Solving one member passes its part to the remaining
 * one: that one's measured value becomes the value required of the pair, and its h nodes are used
 * up. The state of the h nodes is what most steps here change and check, so the order of
 * note_solved, reopen_last_member and the moves matters.
 */
#include "nodes/dimensions/renormalise_d_node.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "support/graph.h"

namespace {

// One constraint, made on both sides of a cut.
class renormalised_pairs : public testing::Test, protected graph {
 protected:
  // The node is made with new and handed the graph's list of d nodes. The tests keep only
  // references to it, which end with destroy().
  HXL3_renormalise_d_node& member(std::int32_t type, HXL3_g_node& a, HXL3_g_node& b) {
    auto* d = new HXL3_renormalise_d_node(HXL3_int_dim_tv(type), a, b, lists.d_nodes);
    d->reset();
    return *d;
  }
  // The directions lie in the xy plane, so the angle between two such lines is the difference of
  // their arguments.
  HXL3_g_node& line_at(double angle) {
    return line({{}, HXL3_dir_3d({std::cos(angle), std::sin(angle), 0}, 0)});
  }
};

TEST_F(renormalised_pairs, have_the_value_that_the_remaining_member_measures) {
  HXL3_renormalise_d_node& here = member(HXL3_DISTANCE, point(), point({2, 0, 0}));
  HXL3_renormalise_d_node& there = member(HXL3_DISTANCE, point(), point({0, 7, 0}));
  here.join_ring(there);
  double value = 0.0;
  // Nothing is solved yet, so this member asks for the 7 between the points of the other one, and
  // the other one for the 2 between these.
  EXPECT_TRUE(here.required_value(value, false));
  EXPECT_EQ(value, 7);  // while both are active, each follows the other
  EXPECT_TRUE(there.required_value(value, false));
  EXPECT_EQ(value, 2);

  // From here on only the second member is left to measure, so both report its 7.
  here.note_solved();
  for (HXL3_renormalise_d_node* d : {&here, &there}) {
    EXPECT_TRUE(d->required_value(value, false));
    EXPECT_EQ(value, 7);
  }
  // With both solved no member is left to measure. The call then returns false and also sets the
  // value to 0, instead of leaving the 7 from before.
  there.note_solved();
  EXPECT_FALSE(here.required_value(value, false));
  EXPECT_EQ(value, 0);
}

TEST_F(renormalised_pairs, have_no_distance_where_points_coincide) {
  HXL3_renormalise_d_node &here = member(HXL3_COINCIDENT, point(), point()),
                          &there = member(HXL3_COINCIDENT, point(), point());
  here.join_ring(there);
  // Starting from 1 shows that the 0 below was written by the call.
  double value = 1.0;
  EXPECT_TRUE(here.required_value(value, false));
  EXPECT_EQ(value, 0);
}

TEST_F(renormalised_pairs, turn_with_an_end_that_looks_the_other_way) {
  for (const std::int32_t type : {HXL3_ANGLE, HXL3_PARALLEL}) {
    HXL3_g_node &a = line_at(0.0), &b = line_at(0.0), &opposite = line_at(std::numbers::pi);
    // The marks differ in sign, which tells that the new end looks the other way than b does. The
    // remaining member measures 0 between a and b, and the turned end makes that pi.
    b.geometry->set_geometry_mark(1);
    opposite.geometry->set_geometry_mark(-1);
    HXL3_renormalise_d_node &here = member(type, a, b), &there = member(type, a, b);
    here.join_ring(there);
    here.note_solved();
    // Only the solved member is moved; the one that still measures keeps a and b.
    here.h_node_2().move_to_g_node(opposite);
    double value = 0.0;
    EXPECT_TRUE(here.required_value(value, false));
    EXPECT_DOUBLE_EQ(value, std::numbers::pi);
  }
}

TEST_F(renormalised_pairs, are_solved_once) {
  HXL3_renormalise_d_node &here = member(HXL3_DISTANCE, point(), point()),
                          &there = member(HXL3_DISTANCE, point(), point());
  here.join_ring(there);
  there.use_last_member();  // there is no last one yet
  EXPECT_EQ(there.h_node_1().state(), HXL3_h_state::open);

  here.note_solved();
  EXPECT_TRUE(there.is_solved());
  EXPECT_EQ(there.h_node_1().state(), HXL3_h_state::used);
  EXPECT_EQ(here.h_node_1().state(), HXL3_h_state::open);
  // Called on the solved member, this opens the h nodes of the other one, which is the last.
  here.reopen_last_member();
  EXPECT_EQ(there.h_node_2().state(), HXL3_h_state::open);
}

// Both members of each pair hang on one line. When it is held, the last ones go behind the others in its
// list.
TEST_F(renormalised_pairs, are_held_all_together) {
  HXL3_g_node& shared = line();
  std::vector<HXL3_renormalise_d_node*> last;
  for (int i = 0; i < 3; ++i) {
    HXL3_renormalise_d_node &there = member(HXL3_ANGLE, shared, line()),
                            &here = member(HXL3_ANGLE, shared, line());
    here.join_ring(there);
    here.note_solved();
    // Solving one member has used up the h nodes of the last one, so they are opened again here
    // for the shared line to hold.
    there.reopen_last_member();
    here.h_nodes_to_used();
    here.reset_h_nodes();  // and stands before the last one now
    last.push_back(&there);
  }
  shared.hold_dimensions();
  for (const HXL3_renormalise_d_node* d : last) EXPECT_EQ(d->h_node_1().state(), HXL3_h_state::used);
  shared.release_dimensions();
  for (const HXL3_renormalise_d_node* d : last) EXPECT_EQ(d->h_node_1().state(), HXL3_h_state::open);
}

TEST_F(renormalised_pairs, know_which_way_an_angle_opens_on_the_other_side) {
  HXL3_g_node &a = line_at(0.0), &b = line_at(0.5);
  HXL3_renormalise_d_node& here = member(HXL3_ANGLE, a, b);
  HXL3_renormalise_d_node& there = member(HXL3_ANGLE, a, b);
  here.join_ring(there);
  // On this side b is 0.5 ahead of a. The copy of a is at 1.0, so 1.5 is ahead as well (+0.5), 0.5
  // is behind (-0.5), 4.0 is still ahead (+3.0), and 4.5 is 3.5 ahead, which is more than pi and
  // so counts as behind. At 1.0 both coincide, and nothing is reversed.
  for (const auto& [angle, is_reversed] :
       {std::pair{1.5, false}, {0.5, true}, {4.0, false}, {4.5, true}, {1.0, false}}) {
    SCOPED_TRACE(angle);
    HXL3_g_node &copy_a = line_at(1.0), &copy_b = line_at(angle);
    there.h_node_1().move_to_g_node(copy_a);
    there.h_node_2().move_to_g_node(copy_b);
    EXPECT_EQ(here.angle_reversed_for(a), is_reversed);
    // Asked about its own end on the other side the answer stays false, also at the angles where
    // it is true for a.
    EXPECT_FALSE(here.angle_reversed_for(copy_a));
  }
}

TEST_F(renormalised_pairs, survive_the_end_of_one) {
  HXL3_renormalise_d_node &here = member(HXL3_DISTANCE, point(), point()),
                          &there = member(HXL3_DISTANCE, point(), point());
  here.join_ring(there);
  // The ring must close around the survivor, which then is its own next member. Solving it
  // afterwards must not reach for the destroyed node.
  there.destroy();
  EXPECT_EQ(here.next_renormalised(), &here);
  here.note_solved();
}

}  // namespace
