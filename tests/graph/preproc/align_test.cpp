// Which way parallel geometry must look.

#include <gtest/gtest.h>

#include "graph/preproc/prepared_application.h"
#include "graph/preproc/senses/align_inference.h"

namespace {

// Checks which way parallel lines and planes are made to look by constraints, rigid sets and fixed
// geometry. A test first adds all its constraints and sets, then calls infer() once, and last
// compares pairs with look_the_same_way(), which reads the marks that the inference leaves on the
// nodes. The four members are drawn in opposed pairs: up and floor look along z, down and ceiling
// against it. So each expectation shows whether a drawn sense was kept or turned.
class parallel_senses : public testing::Test, protected prepared_application {
 protected:
  using geometry = in_memory::geometry;

  // The model must be complete by now, as the nodes are made from it here. They are classified
  // before the inference goes through their lists.
  void infer() {
    HXL3_preproc& preproc = prepare();
    classify();
    HXL3_infer_alignments(preproc.node_lists);
  }
  bool look_the_same_way(geometry* a, geometry* b) {
    return app.node(a)->geometry->geometry_mark() == app.node(b)->geometry->geometry_mark();
  }

  geometry* up = app.line({}, {0, 0, 1});
  geometry* down = app.line({1, 0, 0}, {0, 0, -1});
  geometry* floor = app.plane({0, 0, 1}, {0, 0, 1});
  geometry* ceiling = app.plane({0, 0, 4}, {0, 0, -1});
};

TEST_F(parallel_senses, stay_unless_a_constraint_asks_for_others) {
  app.parallel(up, down);
  app.parallel(down, floor)->aligned();
  app.distance(floor, ceiling, 3);
  infer();
  EXPECT_FALSE(look_the_same_way(up, down));
  EXPECT_TRUE(look_the_same_way(down, floor));
  EXPECT_FALSE(look_the_same_way(floor, ceiling));
}

TEST_F(parallel_senses, follow_from_the_sides_and_orientations_of_planes) {
  geometry *shelf = app.plane({0, 0, 2}, {0, 0, -1}), *board = app.plane({0, 0, 3}, {0, 0, -1});
  // Going along its own normal, one plane finds the other ahead, while the other finds the first
  // behind. That is possible only if both normals look the same way, though they are drawn
  // opposed.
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

TEST_F(parallel_senses, of_what_is_held_together_win) {
  geometry* other = app.line({2, 0, 0}, {0, 0, 1});
  app.set({up, down});
  // Says nothing about the sense, so it gives way: the other line turns to match down, as the next
  // constraint asks, and ends up opposed to up.
  app.parallel(up, other);
  app.parallel(other, down)->aligned();
  infer();
  EXPECT_FALSE(look_the_same_way(up, down));
  EXPECT_TRUE(look_the_same_way(other, down));
}

// Each has the same directions as the other, but some of them look the other way.
TEST_F(parallel_senses, of_rigid_bodies_follow_from_one_another) {
  // Oblique directions fix each other's sense by the angle between them, square ones do not. A
  // body cannot be mirrored either, which settles one more sense when there are three directions.
  // So two oblique ones need one told, three square ones two, and three askew ones none.
  const struct {
    const char* name;
    std::vector<vec> directions;
    std::size_t told;  // so many of them are told by constraints
  } cases[] = {{"at an angle", {{1, 0, 0}, {1, 2, 0}}, 1},
               {"square", {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, 2},
               {"askew", {{1, 0, 0}, {1, 2, 0}, {1, 1, 3}}, 0}};
  for (const auto& [name, directions, told] : cases)
    for (unsigned turned = 0; turned < 1u << directions.size(); ++turned) {
      SCOPED_TRACE(name + std::to_string(turned));
      prepared_application model;
      std::vector<geometry*> a, b;
      for (std::size_t i = 0; i < directions.size(); ++i) {
        // The other body is turned, so that the present senses mislead.
        const vec& along = directions[i];
        // Swaps the axes as a proper rotation does, without mirroring: (1, 2, 0) becomes (-2, 0,
        // 1).
        const vec rotated{-along.y, -along.z, along.x};
        a.push_back(model.app.line({}, along));
        b.push_back(model.app.line({0, 0, 9}, turned >> i & 1 ? -1.0 * rotated : rotated));
      }
      const auto same = [&](std::size_t i) { return !(turned >> i & 1); };
      for (std::size_t i = 0; i < directions.size(); ++i) {
        // All pairs are parallel, but only the first few are told in which sense. The others have
        // to follow from the bodies.
        auto* parallel = model.app.parallel(a[i], b[i]);
        if (i < told) parallel->aligned(same(i) ? HXL3_ALIGNMENT_ALIGN : HXL3_ALIGNMENT_ANTI_ALIGN);
      }
      for (const auto& body : {a, b}) {
        geometry* set = model.app.set({});
        for (geometry* member : body) model.app.move_to_set(member, set);
      }
      HXL3_preproc& preproc = model.prepare();
      model.classify();
      HXL3_infer_alignments(preproc.node_lists);
      for (std::size_t i = 0; i < directions.size(); ++i)
        EXPECT_EQ(model.app.node(a[i])->geometry->geometry_mark() ==
                      model.app.node(b[i])->geometry->geometry_mark(),
                  same(i));
    }
}

TEST_F(parallel_senses, follow_from_two_places_that_bodies_share) {
  geometry* lines[] = {up, app.line({}, {0, 0, -1})};
  // Each body has a line and two points on it, 5 apart. With both pairs of points together,
  // neither body can be turned end for end, so the lines stay opposed although the constraint asks
  // for the contrary.
  geometry *low[] = {app.point({}), app.point({})}, *high[] = {app.point({0, 0, 5}), app.point({0, 0, 5})};
  for (int i : {0, 1}) app.set({lines[i], low[i], high[i]});
  app.coincident(low[0], low[1]);
  app.coincident(high[0], high[1]);
  app.parallel(lines[0], lines[1])->aligned();
  infer();
  EXPECT_FALSE(look_the_same_way(lines[0], lines[1]));
}

TEST_F(parallel_senses, that_cannot_be_as_asked_follow_the_first_that_asks) {
  geometry* between = app.line({2, 0, 0}, {0, 0, 1});
  app.fixed(up), app.fixed(down);
  // The fixed lines look opposite ways, so the one between them can match only one. The constraint
  // made first wins.
  app.parallel(up, between)->aligned();
  app.parallel(between, down)->aligned();
  infer();
  EXPECT_FALSE(look_the_same_way(up, down));
  EXPECT_TRUE(look_the_same_way(up, between));
}

}  // namespace
