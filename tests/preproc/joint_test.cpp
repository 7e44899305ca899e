/*
 * Holds one body by a few constraints to fixed geometry, and checks how many freedoms it is said
 * to keep or lose. Each case goes through for_mated_part(), which builds and solves a new model
 * and hands the node of the body and its constraints to the check. The cases differ in whether the
 * motions left form a joint, whether they can go on or exist only for an instant, and what one
 * constraint alone takes away.
 */
#include "preproc/joint.h"

#include <gtest/gtest.h>

#include <functional>
#include <span>

#include "application/application.h"
#include "linked/linked_bodies.h"
#include "nodes/g_node.h"
#include "place/local_subdiagram.h"

namespace {

using in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

struct part {
  geometry *foot, *side, *edge, *corner;
};
struct mates {
  const char* what;
  // What the body keeps in the first two tests, but what the constraint takes in the last one.
  int freedoms;
  std::function<void(application&, const part&)> add;
};

// If the model can't be solved, the assertion leaves this function only, and `judge` is not
// called. The constraints belong to a local object, so `judge` must not keep the span.
void for_mated_part(const mates& of, auto judge) {
  application app;
  const part p{app.plane({}, z), app.plane({}, x), app.line(2 * z, x), app.point({5, 3, 1})};
  geometry* const body = app.set({p.foot, p.side, p.edge, p.corner});
  of.add(app, p);
  app.evaluate();
  ASSERT_TRUE(app.satisfied());
  HXL3_linked_bodies alone;
  alone.add_with_constraints(*app.node(body));
  judge(*app.node(body), alone.constraints);
}

TEST(joint, is_what_planes_directions_and_heights_leave_together) {
  // Takes three freedoms: the height and two ways of tilting. Two shifts and a turn about z are
  // left.
  const auto lie_flat = [](application& app, const part& p) {
    app.coincident(p.foot, app.fixed(app.plane({}, z)));
  };
  // The side has normal x, which is at 45 degrees to x + y already. So this takes the turn about z
  // without moving the part.
  const auto lean = [](application& app, const part& p) {
    app.angle(p.side, app.fixed(app.plane({}, unit(x + y))), 0.7853981633974483);
  };
  const mates cases[] = {
      {"on a floor", 3, lie_flat},
      {"upright on it anyway", 3,
       [&](application& app, const part& p) {
         // A part that lies flat has an upright side in any case, so the count must stay at 3 and
         // not drop for a constraint that says nothing new.
         lie_flat(app, p);
         app.perpendicular(p.side, app.fixed(app.plane({}, z)));
       }},
      {"turned to a wall", 2, [&](application& app, const part& p) { lie_flat(app, p), lean(app, p); }},
      {"and away from another one", 1,
       [&](application& app, const part& p) {
         lie_flat(app, p), lean(app, p);
         // The corner has y = 3 from the start. With the turn taken by `lean`, only the shift
         // along x is left.
         app.distance(p.corner, app.fixed(app.plane({}, y)), 3);
       }},
      {"with an edge in a wall", 1, [&](application& app, const part& p) {
         lie_flat(app, p);
         // The edge is level already, so this takes the turn and the shift along y, and leaves the
         // slide along x.
         app.coincident(p.edge, app.fixed(app.plane({}, y)));
       }}};
  for (const mates& each : cases) {
    SCOPED_TRACE(each.what);
    for_mated_part(each, [&each](HXL3_g_node& node, std::span<HXL3_d_node* const> constraints) {
      const auto joint = HXL3_find_joint(node, constraints, node.centroid(), 10.0);
      ASSERT_TRUE(joint);
      EXPECT_EQ(joint->freedoms(), each.freedoms);
    });
  }
}

// A distance that is at its extreme may only allow an instantaneous motion.
TEST(joint, is_not_the_motion_that_distances_leave_for_an_instant) {
  struct held {
    mates by;
    bool can_go_on;
  };
  const auto lie_flat = [](application& app, const part& p) {
    app.coincident(p.foot, app.fixed(app.plane({}, z)));
  };
  const held cases[] = {{{"a corner on an axis, an edge over a floor", 2,
                          [](application& app, const part& p) {
                            app.coincident(p.corner, app.fixed(app.line({0, 3, 1}, x)));
                            app.distance(p.edge, app.fixed(app.plane({}, z)), 2);
                          }},
                         true},
                        {{"flat, a corner so far from a point", 2,
                          [&](application& app, const part& p) {
                            lie_flat(app, p);
                            // The corner is 3 and 4 away along x and y, and so at a distance of 5.
                            // That takes one of the three freedoms of a flat part.
                            app.distance(p.corner, app.fixed(app.point({2, -1, 1})), 5);
                          }},
                         true},
                        {{"right above it", 3,
                          [&](application& app, const part& p) {
                            lie_flat(app, p);
                            // The corner is at height 1 and can't come nearer. A shift by 0.1
                            // makes the distance 1.005, so at first no freedom seems to be taken,
                            // but no shift can go on.
                            app.distance(p.corner, app.fixed(app.point({5, 3, 0})), 1);
                          }},
                         false}};
  for (const held& each : cases) {
    SCOPED_TRACE(each.by.what);
    for_mated_part(each.by, [&each](HXL3_g_node& node, std::span<HXL3_d_node* const> constraints) {
      const auto open = HXL3_find_open_motions(node, constraints, node.centroid(), 10.0);
      ASSERT_TRUE(open);
      // A motion that can go on must not be taken for a joint in these cases, nor one that forms a
      // joint for one that can go on.
      EXPECT_FALSE(open->is_joint() && open->can_go_on);
      EXPECT_EQ(open->can_go_on, each.can_go_on);
      EXPECT_EQ(open->now.freedoms(), each.by.freedoms);
      EXPECT_EQ(HXL3_local_subdiagram(node, constraints, 10.0).freedoms_left(), each.by.freedoms);
    });
  }
}

// By a table, and by the equations where the part is.
TEST(joint, loses_freedoms_to_a_single_constraint) {
  // A distance of nothing takes more than another one: 3 from a point leaves the corner a sphere
  // and takes one freedom, while 0 leaves it a single place and takes three.
  const mates cases[] = {
      {"a corner so far from a point", 1,
       [](application& app, const part& p) { app.distance(p.corner, app.fixed(app.point({})), 3); }},
      {"nothing from it", 3,
       [](application& app, const part& p) { app.distance(p.corner, app.fixed(app.point({})), 0); }},
      {"nothing from an axis", 2,
       [](application& app, const part& p) { app.distance(p.corner, app.fixed(app.line({}, x)), 0); }},
      {"on a rim", 2,
       [](application& app, const part& p) { app.coincident(p.corner, app.fixed(app.circle({}, x, 2))); }},
      {"on a floor", 1,
       [](application& app, const part& p) { app.coincident(p.corner, app.fixed(app.plane({}, z))); }},
      {"an edge over it", 2,
       [](application& app, const part& p) { app.distance(p.edge, app.fixed(app.plane({}, z)), 2); }},
      {"a side turned from a wall by nothing", 2,
       [](application& app, const part& p) { app.angle(p.side, app.fixed(app.plane({}, y)), 0); }},
      {"a foot over it", 3,
       [](application& app, const part& p) { app.distance(p.foot, app.fixed(app.plane({}, z)), 2); }},
      {"an edge along another one", 4,
       [](application& app, const part& p) { app.coincident(p.edge, app.fixed(app.line({}, y))); }}};
  for (const mates& each : cases) {
    SCOPED_TRACE(each.what);
    for_mated_part(each, [&each](HXL3_g_node& node, std::span<HXL3_d_node* const> constraints) {
      EXPECT_EQ(HXL3_freedoms_taken(*constraints.front()), each.freedoms);
      // There is one constraint on a free body with six freedoms, so what is missing from six is
      // what that constraint took.
      EXPECT_EQ(6 - HXL3_freedoms_left(node, constraints, 10.0), each.freedoms);
    });
  }
}

}  // namespace
