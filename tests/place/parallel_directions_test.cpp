
#include <gtest/gtest.h>

#include <cmath>

#include "place/joint_search.h"
#include "support/application_graph.h"

// Two rails are parallel but for 5 degrees. Turned over, one of the bodies would keep the distance of the
// pipes with a shorter way along the rails.
TEST(parallel_directions, turn_no_body_over_where_it_only_has_to_lean) {
  application_graph g;
  const auto line = [&g](const HXL3_vec_3d& at, const HXL3_dir_3d& along) -> HXL3_g_node& {
    return g.line({at, along});
  };
  HXL3_g_node &pipe = line({0, 0, 0}, HXL3_dir_3d::z_axis()),
              &rail = line({-1, 1, -1.6}, HXL3_dir_3d::y_axis()),
              &other_pipe = line({0, 4.5, 0}, HXL3_dir_3d::z_axis()),
              &other_rail = line({-1, 4.8, -1.6}, HXL3_dir_3d::y_axis());
  HXL3_set_g_node &body = g.rigid_set({&pipe, &rail}), &other = g.rigid_set({&other_pipe, &other_rail});
  HXL3_linked_bodies linked{.bodies = {&body, &other}};
  linked.constraints = {&g.dimension(HXL3_COINCIDENT, rail, other_rail),
                        &g.dimension(HXL3_PARALLEL, pipe, other_pipe),
                        &g.dimension(HXL3_DISTANCE, pipe, other_pipe, 4.5)};
  for (HXL3_d_node* d : linked.constraints) d->update_from_application(), d->reset();
  other.geometry->apply_current(
      HXL3_transform_3d::translation_by({0, -0.4, 0}) *
      HXL3_transform_3d::rotation_about({}, HXL3_dir_3d::z_axis(), std::sin(0.08), std::cos(0.08)));
  other.rebase_free_members();
  EXPECT_TRUE(HXL3_search_joint_place({.linked = linked}));
  EXPECT_GT(dot(pipe.geometry->direction(), other_pipe.geometry->direction()), 0.9);
}

// The head of a bolt was drawn below its place on a washer. It would have a shorter way if the washer turned
// over.
TEST(parallel_directions, turn_no_body_over_between_two_others) {
  application_graph g;
  const auto face = [&g](const HXL3_vec_3d& at, double sense) -> HXL3_g_node& {
    return g.plane({at, HXL3_dir_3d(0, 0, sense)});
  };
  HXL3_g_node &top = face({0, 0, 0}, 1), &under = face({0, 0, -1}, -1), &above = face({0, 0, -0.5}, 1),
              &head = face({0, 0, -0.9}, -1);
  HXL3_linked_bodies linked{.bodies = {&g.rigid_set({&under, &above}), &g.rigid_set({&head})}};
  linked.constraints = {&g.dimension(HXL3_COINCIDENT, top, under),
                        &g.dimension(HXL3_COINCIDENT, above, head)};
  for (HXL3_d_node* d : linked.constraints) d->update_from_application(), d->reset();
  EXPECT_TRUE(HXL3_search_joint_place({.linked = linked}));
  EXPECT_LT(dot(top.geometry->direction(), under.geometry->direction()), 0.0);
}
