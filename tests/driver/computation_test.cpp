// The passes of an evaluation over geometry that knows by itself where it belongs.

#include <gtest/gtest.h>

#include <filesystem>
#include <optional>
#include <sstream>

#include "foundation/journal.h"
#include "nodes/dimensions/symmetric_d_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "support/application_graph.h"
#include "support/journal_text.h"

namespace {

// A geometry that constraints hold at a place, or one that stays wherever it is.
class placed_node : public HXL3_g_node {
 public:
  // Spheres and lines get a node type of their own, and whatever else comes in is treated as a
  // point. Without held_at the node leaves its geometry where it is.
  placed_node(in_memory::geometry* of, HXL3_g_node_list& list, std::optional<HXL3_vec_3d> held_at = {})
      : HXL3_g_node(of, &list,
                    of->type == HXL3_SPHERE ? HXL3_g_node_type::sphere
                    : of->type == HXL3_LINE ? HXL3_g_node_type::line
                                            : HXL3_g_node_type::point),
        place(held_at) {}

  // The answer doesn't depend on dimensions, so a node that nothing holds is ready as well.
  HXL3_resolvability mark_resolved(bool) override { return HXL3_resolvability::now; }
  // Uses up the dimensions at the node before it changes lists. The loop takes the first entry
  // again and again, so it ends only if mark_used_and_solved lowers h_count.
  bool try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list&, HXL3_node_list&) override {
    solve_state = HXL3_solve_state::solved;
    while (h_count > 0) h_nodes.first()->d_node().mark_used_and_solved();
    move_to_list(&resolved);
    return true;
  }
  bool compute_position(bool) override {
    // The translation starts at the point in source_data. For held, drawn at (1, 0, 0) and placed
    // at (1, 2, 3), the first evaluation moves it by (0, 2, 3).
    if (place)
      geometry->set_transform(HXL3_transform_3d::translation_between(geometry->source_data().point, *place));
    if (radius) geometry->move_radius_to(*radius);
    return true;
  }

  std::optional<HXL3_vec_3d> place;
  // Set by a test after construction. While it is empty the radius isn't touched.
  std::optional<double> radius;
};

// A variable that can have one value only.
class placed_number : public HXL3_variable_g_node {
 public:
  placed_number(in_memory::variable* of, HXL3_g_node_list& list, double right_value)
      : HXL3_variable_g_node(of, list), value_(right_value) {}

  HXL3_resolvability mark_resolved(bool) override { return HXL3_resolvability::now; }
  bool compute_position(bool) override {
    set_value(value_);
    return true;
  }

 private:
  const double value_;
};

// The nodes go straight into the list of unknown geometry and place themselves, so a test knows
// beforehand where all ends up and can look at what the driver adds: statuses, undo and reports.
class computation : public testing::Test, protected application_graph {
 protected:
  // Goes through the passes by hand and from scratch. Resolution needs the graph that
  // initialise_graph sets up after the reset, and compute works on the order which resolution has
  // found.
  void evaluate() {
    driver.building.update_cache();
    driver.evaluation.reset();
    driver.evaluation.initialise_graph();
    driver.resolution_loop.resolve_geometries();
    driver.evaluation.compute();
  }

  // Declared before the nodes, because members are initialised in this order and the constructor
  // of a node reads the type of its geometry.
  in_memory::geometry *held = app.point({1, 0, 0}), *loose = app.point({5, 5, 5}),
                      *anchor = app.point({0, 0, 0});
  placed_node& held_node = *new placed_node(held, lists.unknown_g_nodes, HXL3_vec_3d{1, 2, 3});
  placed_node& loose_node = *new placed_node(loose, lists.unknown_g_nodes);
  placed_node& anchor_node = *new placed_node(anchor, lists.unknown_g_nodes);
};

TEST_F(computation, tells_where_geometry_went) {
  driver.building.fix(&anchor_node);
  evaluate();
  EXPECT_EQ(held->at, (vec{1, 2, 3}));
  EXPECT_EQ(loose->at, (vec{5, 5, 5}));
  EXPECT_EQ(held->status, HXL3_G_UNDER_DEFINED);  // no constraint holds it there
  EXPECT_EQ(anchor->status, HXL3_G_FIXED);
}

TEST_F(computation, turns_axes_that_cross_where_they_should_be_one) {
  // Both pass through the origin at right angles. Neither node has a place to go to, so the turn
  // has to come from the evaluation itself.
  in_memory::geometry *a = app.line({0, 0, 0}, {1, 0, 0}), *b = app.line({0, 0, 0}, {0, 1, 0});
  auto &a_node = *new placed_node(a, lists.unknown_g_nodes),
       &b_node = *new placed_node(b, lists.unknown_g_nodes);
  in_memory::dimension* together = app.concentric(a, b);
  new HXL3_d_node(nullptr, a_node, b_node, lists.d_nodes, together);
  evaluate();
  EXPECT_EQ(together->status, HXL3_D_SOLVED);
  EXPECT_TRUE(app.satisfied(together));
}

TEST_F(computation, can_be_undone_and_redone) {
  evaluate();
  // The same call goes both ways: the first one leads back to the drawing and its unknown status,
  // the second one returns to the result.
  driver.evaluation.undo_evaluation(HXL3_UNDO_TO_INITIAL);
  EXPECT_EQ(held->at, (vec{1, 0, 0}));
  EXPECT_EQ(held->status, HXL3_G_UNKNOWN);
  driver.evaluation.undo_evaluation(HXL3_UNDO_TO_INITIAL);
  EXPECT_EQ(held->at, (vec{1, 2, 3}));
  EXPECT_EQ(held->status, HXL3_G_UNDER_DEFINED);
}

TEST_F(computation, goes_on_from_the_last_one) {
  evaluate();
  held_node.place = {1, 2, 4};
  driver.building.update_cache();
  lists.changes.lose_sight();  // the application wouldn't know of this one
  EXPECT_EQ(driver.evaluation.re_evaluate(true, HXL3_EVALUATE_STANDARD), HXL3_INCREMENTAL);
  EXPECT_EQ(held->at, (vec{1, 2, 4}));
  // Back by one evaluation, to z = 3, and not to the drawing at (1, 0, 0).
  driver.evaluation.undo_evaluation(HXL3_UNDO_TO_PREVIOUS);
  EXPECT_EQ(held->at, (vec{1, 2, 3}));
}

TEST_F(computation, leaves_what_lies_between_known_geometry) {
  HXL3_g_node* ball = driver.building.add_g(app.sphere({0, 0, 0}, 2));
  in_memory::dimension* size = app.radius(app.sphere({0, 0, 0}, 2), 2);
  driver.building.fix(ball);
  const HXL3_r_node* node = driver.building.add_r(size, ball);
  // There is no reset and no resolution here. The ball is put among the unresolved by hand, and
  // compute takes the lists as they are.
  ball->move_to_list(&lists.unresolved_g_nodes);
  driver.evaluation.compute();
  EXPECT_EQ(driver.enquiries.status_d(node), HXL3_D_BETWEEN_FIXED);
}

TEST_F(computation, stands_until_the_model_changes) {
  evaluate();
  const auto is_evaluated = [this] { return driver.state == HXL3_driver_state::computed; };
  in_memory::dimension* gap = app.distance(held, loose, 1);
  // Both ends are the same node, which is why it is refused.
  EXPECT_EQ(driver.building.add_d(gap, &held_node, &held_node), nullptr);
  EXPECT_TRUE(is_evaluated()) << "a refused dimension is no change";
  HXL3_g_node* late = driver.building.add_g(app.point({7, 0, 0}));
  HXL3_g_node* body = driver.building.add_g(app.set({}));
  EXPECT_TRUE(is_evaluated()) << "free geometry without constraints disturbs nothing";
  driver.building.erase_g(late);
  driver.building.erase_g(body);
  EXPECT_TRUE(is_evaluated());
  // The same gap between two different nodes is accepted, and that alone makes the result out of
  // date.
  EXPECT_NE(driver.building.add_d(gap, &held_node, &loose_node), nullptr);
  EXPECT_FALSE(is_evaluated());
}

TEST_F(computation, reports_how_it_was_done_if_asked) {
  // A lambda without captures can count only in something static. As that outlives the test, it is
  // set to zero before use.
  static int reports;
  reports = 0;
  driver.report_statistics = [](int, int, int, int, int, int) { ++reports; };
  evaluate();
  driver.evaluation.undo_evaluation(HXL3_UNDO_TO_INITIAL);
  EXPECT_EQ(reports, 2);
}

TEST_F(computation, leaves_a_value_that_can_be_read_after_every_undo) {
  in_memory::variable* number = app.number(1);
  HXL3_variable_g_node& node = *new placed_number(number, lists.unknown_g_nodes, 3);
  evaluate();
  EXPECT_EQ(driver.enquiries.enquire_value(&node), 3);
  driver.evaluation.undo_evaluation(HXL3_UNDO_TO_INITIAL);
  EXPECT_EQ(driver.enquiries.enquire_value(&node), 1);
  // With nothing left to go back to, the value must stay at 1 and not become unreadable.
  driver.evaluation.undo_evaluation(HXL3_UNDO_TO_PREVIOUS);  // which there is none of
  EXPECT_EQ(driver.enquiries.enquire_value(&node), 1);
  EXPECT_EQ(number->value, 1);
}

TEST_F(computation, tells_where_dimensions_end_then_where_things_are_and_then_what_became_of_them) {
  in_memory::geometry* ball = app.sphere({9, 2, 3}, 1);
  placed_node& ball_node = *new placed_node(ball, lists.unknown_g_nodes, HXL3_vec_3d{6, 2, 3});
  ball_node.radius = 2;
  new placed_number(app.number(1), lists.unknown_g_nodes, 3);
  // As drawn, the near side of the ball is at 9 - 1 = 8. Once placed it is at 6 - 2 = 4, which is
  // 3 from held at x = 1, so the distance holds.
  in_memory::dimension* gap = app.distance(held, ball, 3)->to_point(ball, {8, 2, 3});
  new HXL3_d_node(nullptr, held_node, ball_node, lists.d_nodes, gap);

  const std::string path = "order.jou";
  ASSERT_TRUE(HXL3_journal_acquire(path.c_str()));
  evaluate();
  // Closed before it is read, so that the journal is complete on disk.
  HXL3_journal_release();

  std::istringstream calls(journal_calls(path));
  std::string told;
  for (std::string line; std::getline(calls, line);) {
    std::istringstream items(line);
    std::string number, name;
    items >> number >> name;
    const bool is_told = name.ends_with("_update") || name.ends_with("_status") || name == "HXL3_transform" ||
                         name == "HXL3_set_radius" || name == "HXL3_variable_new_value";
    // A run of equal calls counts as one, so the order is compared and not how many geometries or
    // variables there are. A name that returns after another one is listed again, as
    // HXL3_transform is.
    if (is_told && !told.ends_with(name + '\n')) told += name + '\n';
  }
  EXPECT_EQ(told,
            "HXL3_dimension_point_update\n"
            "HXL3_variable_new_value\nHXL3_transform\nHXL3_set_radius\nHXL3_transform\n"
            "HXL3_v_status\nHXL3_g_status\nHXL3_d_status\n");
  std::filesystem::remove(path);
}

}  // namespace
