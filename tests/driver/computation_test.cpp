// The passes of an evaluation over geometry that knows by itself where it belongs.

#include <gtest/gtest.h>

#include <optional>

#include "application/model.h"
#include "foundation/cycle_factor.h"
#include "support/graph.h"

namespace {

// A point that constraints hold at a place, or one that stays wherever it is.
class placed_point : public HXL3_g_node {
 public:
  placed_point(in_memory::geometry& point, HXL3_g_node_list& list, std::optional<HXL3_vec_3d> held_at)
      : HXL3_g_node(&point, &list, HXL3_g_node_type::point), place(held_at) {}

  HXL3_resolvability mark_resolved(bool, HXL3_ptr_array<HXL3_basic_g_node>*, bool, bool) override {
    return HXL3_resolvability::now;
  }
  bool try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list&, HXL3_node_list*, int& taken) override {
    solve_state = HXL3_solve_state::solved;
    enable_undo();
    move_to_list(&resolved);
    taken = place ? 3 : 0;
    return true;
  }
  bool perturb(HXL3_cycle_factor& factor) override {
    if (!level_not_0()) geometry->apply_current(HXL3_transform_3d::translation_by({factor.value(), 0, 0}));
    return !level_not_0();
  }
  HXL3_placement compute_position(bool, bool) override {
    if (place)
      geometry->set_transform(HXL3_transform_3d::translation_between(geometry->source_data().point, *place));
    return HXL3_placement::placed;
  }

  std::optional<HXL3_vec_3d> place;
};

class computation : public testing::Test, protected graph {
 protected:
  void evaluate() {
    driver.update_cache();
    driver.reset();
    driver.initialise_graph();
    driver.resolve_geometries(0);
    driver.compute(true);
  }

  in_memory::geometry held{.at = {1, 0, 0}}, loose{.at = {5, 5, 5}}, anchor{.at = {0, 0, 0}};
  placed_point& held_node = *new placed_point(held, lists.unknown_g_nodes, HXL3_vec_3d{1, 2, 3});
  placed_point& loose_node = *new placed_point(loose, lists.unknown_g_nodes, {});
  placed_point& anchor_node = *new placed_point(anchor, lists.unknown_g_nodes, {});
};

TEST_F(computation, tells_where_geometry_went_and_whether_it_could_be_elsewhere) {
  driver.fix(&anchor_node);
  evaluate();
  EXPECT_EQ(held.at, (vec{1, 2, 3}));
  EXPECT_EQ(loose.at, (vec{5, 5, 5}));
  EXPECT_EQ(held.status, HXL3_G_WELL_DEFINED);
  EXPECT_EQ(loose.status, HXL3_G_UNDER_DEFINED);
  EXPECT_EQ(anchor.status, HXL3_G_FIXED);
  EXPECT_EQ(lists.resolution_tally.resolution_count, 3);
}

TEST_F(computation, can_be_undone_and_redone) {
  evaluate();
  driver.undo_evaluation(HXL3_UNDO_TO_INITIAL);
  EXPECT_EQ(held.at, (vec{1, 0, 0}));
  EXPECT_EQ(held.status, HXL3_G_UNKNOWN);
  driver.undo_evaluation(HXL3_UNDO_TO_INITIAL);
  EXPECT_EQ(held.at, (vec{1, 2, 3}));
  EXPECT_EQ(held.status, HXL3_G_WELL_DEFINED);
}

TEST_F(computation, goes_on_from_the_last_one) {
  evaluate();
  held_node.place = {1, 2, 4};
  driver.update_cache();
  EXPECT_EQ(driver.re_evaluate(true, HXL3_EVALUATE_STANDARD), HXL3_INCREMENTAL);
  EXPECT_EQ(held.at, (vec{1, 2, 4}));
  driver.undo_evaluation(HXL3_UNDO_TO_PREVIOUS);
  EXPECT_EQ(held.at, (vec{1, 2, 3}));
}

}  // namespace
