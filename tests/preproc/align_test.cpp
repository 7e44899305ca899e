// Which way parallel geometry must look.

#include <gtest/gtest.h>

#include "preproc/align_inference.h"
#include "preproc/prepared_application.h"

namespace {

class parallel_senses : public testing::Test, protected prepared_application {
 protected:
  using geometry = in_memory::geometry;

  void infer() {
    HXL3_preproc& preproc = prepare();
    classify();
    HXL3_infer_alignments(preproc.node_lists);
  }
  // Equal marks count as looking the same way, whatever directions were drawn.
  bool look_the_same_way(geometry* a, geometry* b) {
    return app.node(a)->geometry->geometry_mark() == app.node(b)->geometry->geometry_mark();
  }
  bool is_at_fault(geometry* g) { return app.node(g)->solve_state == HXL3_solve_state::over_defined; }

  geometry* up = app.line({}, {0, 0, 1});
  geometry* down = app.line({1, 0, 0}, {0, 0, -1});
  geometry* floor = app.plane({0, 0, 1}, {0, 0, 1});
  geometry* ceiling = app.plane({0, 0, 4}, {0, 0, -1});
};

// Down and floor are drawn opposite but asked to agree, so one of them changes sense. Its other
// neighbour must change with it, as the remaining pairs keep their drawn relation.
TEST_F(parallel_senses, stay_unless_a_constraint_asks_for_others) {
  app.parallel(up, down);
  app.parallel(down, floor)->aligned();
  app.distance(floor, ceiling, 3);
  infer();
  EXPECT_FALSE(look_the_same_way(up, down));
  EXPECT_TRUE(look_the_same_way(down, floor));
  EXPECT_FALSE(look_the_same_way(floor, ceiling));
}

// Opposite half spaces mean that one normal points at the other plane and the other points away,
// so floor and ceiling agree although drawn opposite. Shelf and board are drawn alike and differ
// in the orientation asked for.
TEST_F(parallel_senses, follow_from_the_sides_and_orientations_of_planes) {
  geometry *shelf = app.plane({0, 0, 2}, {0, 0, -1}), *board = app.plane({0, 0, 3}, {0, 0, -1});
  app.distance(floor, ceiling, 3)
      ->on_side(floor, HXL3_HALF_SPACE_POSITIVE)
      ->on_side(ceiling, HXL3_HALF_SPACE_NEGATIVE);
  app.distance(floor, shelf, 1)->oriented(HXL3_SURFACE_ORIENTATION_ALIGN);
  app.distance(floor, board, 2)->oriented(HXL3_SURFACE_ORIENTATION_ANTI_ALIGN);
  infer();
  EXPECT_TRUE(look_the_same_way(floor, ceiling));
  EXPECT_TRUE(look_the_same_way(floor, shelf));
  EXPECT_FALSE(look_the_same_way(floor, board));
}

// The set holds up and down in opposite senses. The third line can follow down, since its tie to
// up names no sense.
TEST_F(parallel_senses, of_what_is_held_together_win) {
  geometry* other = app.line({2, 0, 0}, {0, 0, 1});
  app.set({up, down});
  app.parallel(up, other);
  app.parallel(other, down)->aligned();
  infer();
  EXPECT_FALSE(look_the_same_way(up, down));
  EXPECT_TRUE(look_the_same_way(other, down));
  EXPECT_FALSE(is_at_fault(up));
}

// Both ends are fixed and opposite, so the line between can match just one. It matches up, and the
// tie that fails puts both its ends at fault.
TEST_F(parallel_senses, that_cannot_be_as_asked_are_at_fault) {
  geometry* between = app.line({2, 0, 0}, {0, 0, 1});
  app.fixed(up), app.fixed(down);
  app.parallel(up, between)->aligned();
  app.parallel(between, down)->aligned();
  infer();
  EXPECT_FALSE(look_the_same_way(up, down));
  EXPECT_TRUE(look_the_same_way(up, between));
  EXPECT_TRUE(is_at_fault(between));
  EXPECT_TRUE(is_at_fault(down));
}

}  // namespace
