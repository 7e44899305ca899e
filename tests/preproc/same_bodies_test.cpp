/*
 * Checks that sets which cannot move against each other get the same representative, also when
 * this follows from several sets together. Each block is a set of three perpendicular planes, and
 * the mates between their faces are handed to HXL3_same_bodies after an evaluation.
 */
#include "preproc/same_bodies.h"

#include <gtest/gtest.h>

#include <vector>

#include "application/application.h"

namespace {

// Two blocks that are one together hold a lid. A slider can still move.
TEST(same_bodies, cannot_move_against_each_other) {
  application app;
  const vec normals[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  struct block {
    in_memory::geometry *faces[3], *set;
  };
  const auto make = [&] {
    block made{};
    for (int i = 0; i < 3; ++i) made.faces[i] = app.plane({}, normals[i]);
    made.set = app.set({made.faces[0], made.faces[1], made.faces[2]});
    return made;
  };
  const block base = make(), wall = make(), lid = make(), slider = make();
  std::vector<in_memory::dimension*> mates;
  const auto mate = [&](const block& a, const block& b, int face) {
    mates.push_back(app.coincident(a.faces[face], b.faces[face]));
  };
  // Three perpendicular faces leave no freedom, so base and wall are one.
  for (int face : {0, 1, 2}) mate(base, wall, face);
  mate(lid, base, 2);
  // The lid has face 2 on the base and faces 0 and 1 on the wall. Neither block holds it alone,
  // but as one body they do.
  for (int face : {0, 1}) mate(lid, wall, face);
  // Two faces leave the slider free along z.
  for (int face : {0, 1}) mate(slider, lid, face);
  app.evaluate();

  std::vector<HXL3_d_node*> constraints;
  for (in_memory::dimension* each : mates) constraints.push_back(app.node(each));
  const HXL3_same_bodies same(constraints, 1);
  const auto leader = [&](const block& of) { return same.representative_of(app.node(of.set)); };
  EXPECT_EQ(leader(wall), leader(base));
  EXPECT_EQ(leader(lid), leader(base));
  EXPECT_NE(leader(slider), leader(base));
}

}  // namespace
