/*
 * Constraints made through the in-memory application are judged by the manager's node and compared
 * with what the application measures or expects. The fixture turns a constraint of the application
 * into its node and puts a question to it while the system is entered. Further tests change or
 * erase things on the application's side and look at what the node, or the application's own
 * object, then says.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "application/application.h"
#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "nodes/dimensions/d_node.h"

namespace {

using std::numbers::pi;

class application_dimension : public testing::Test {
 protected:
  // The system is current, as during a call of the interface.
  template <typename Ask>
  auto ask(application::dimension* of, Ask question) {
    // The answer is returned by value, since plain auto drops references, so it stays usable after
    // the scope has ended.
    HXL3_d_node* node = app.node(of);
    const HXL3_api_entry_scope entry(*app.system());
    return question(*node);
  }

  application app;
};

// Compared with the independent check of the application.
TEST_F(application_dimension, is_satisfied_if_the_application_measures_the_same) {
  auto* ball = app.sphere({0, 0, 0}, 2);
  auto* pipe = app.cylinder({10, 0, 0}, {0, 0, 1}, 3);
  auto* table = app.plane({0, 0, -5}, {0, 0, 1});
  auto* far_point = app.point({7, 0, 0});
  auto* ring = app.circle({0, 0, 0}, {0, 0, 1}, 3);
  auto* hinge = app.line({}, {0, 0, 1});

  // The rows come in near pairs, one that fits the geometry and one that just misses. The ball of
  // radius 2 is 7 from far_point by its centre and 5 by its boundary; between ball and pipe the
  // gap is 10 - 2 - 3 = 5. The ring meets the line through (3, 7, 0) at (3, 0, 0), where both run
  // along y. The circles of radius 5 also pass through that point, but only the one about x runs
  // along y there; the others cross the ring.
  application::dimension* const cases[] = {
      app.distance(ball, far_point, 7),
      app.distance(ball, far_point, 5),
      app.distance(ball, far_point, 5)->to_boundary(),
      app.distance(ball, far_point, 7)->to_boundary(),
      app.distance(ball, pipe, 5)->to_boundary(),
      app.distance(ball, table, 3)->to_boundary(),
      app.distance(ball, table, 3)->to_boundary()->on_side(table, HXL3_HALF_SPACE_POSITIVE),
      app.distance(ball, table, 3)->to_boundary()->on_side(table, HXL3_HALF_SPACE_NEGATIVE),
      app.distance(app.point({0, 0, -7}), table, 2)->on_side(table, HXL3_HALF_SPACE_POSITIVE),
      app.tangent(pipe, app.plane({7, 0, 0}, {1, 0, 0})),
      app.tangent(pipe, app.plane({6, 0, 0}, {1, 0, 0})),
      app.tangent(ball, app.sphere({5, 0, 0}, 3)),
      app.tangent(ring, app.line({9, 0, 0}, {0, 1, 0})),
      app.tangent(ring, app.line({3, 7, 0}, {0, 1, 0})),
      app.tangent(ring, app.line({3, 0, 0}, {0, 1, 1})),  // skew: they don't touch
      app.tangent(ring, app.circle({3, 0, 5}, {1, 0, 0}, 5)),
      app.tangent(ring, app.circle({3, 5, 0}, {0, 0, 1}, 5)),
      app.tangent(ring, app.circle({3, 0, 5}, {0, 1, 0}, 5)),
      app.distance(ring, far_point, 4)->to_boundary(),
      app.distance(ring, far_point, 5)->to_boundary(),
      app.distance(ring, table, 5),
      app.distance(pipe, app.plane({}, {1, 0, 1}), 0),  // intersects it
      app.coincident(app.point({2, 0, 0}), ball),
      app.coincident(app.point({1, 0, 0}), ball),
      app.parallel(table, app.plane({0, 0, 1}, {0, 0, -1}))->aligned(HXL3_ALIGNMENT_ANTI_ALIGN),
      app.parallel(table, app.plane({0, 0, 1}, {0, 0, -1}))->aligned(),
      app.angle(app.line({}, {1, 0, 0}), app.line({}, {0, -1, 0}), 1.5 * pi)->about(hinge),
      app.angle(app.line({}, {1, 0, 0}), app.line({}, {0, -1, 0}), 0.5 * pi)->about(hinge),
  };
  int row = 0;
  for (application::dimension* d : cases) {
    // The rows carry no names, so a failure is found by its index, counted from 0, and by the
    // application's objections.
    SCOPED_TRACE("row " + std::to_string(row++) + ": " + app.satisfied(d).objections);
    EXPECT_EQ(ask(d, [](const HXL3_d_node& node) { return node.is_satisfied(); }), bool(app.satisfied(d)));
  }
}

TEST_F(application_dimension, is_satisfied_with_the_requested_surface_orientation) {
  auto* floor = app.plane({0, 0, 0}, {0, 0, 1});
  auto* ceiling = app.plane({0, 0, 6}, {0, 0, -1});
  for (const auto how : {HXL3_SURFACE_ORIENTATION_ALIGN, HXL3_SURFACE_ORIENTATION_ANTI_ALIGN}) {
    // The distance of 6 is right in both rounds. The normals point at each other, so only the
    // opposite orientation can be met.
    const bool is_met = ask(app.distance(floor, ceiling, 6)->oriented(how),
                            [](const HXL3_d_node& node) { return node.is_satisfied(); });
    EXPECT_EQ(is_met, how == HXL3_SURFACE_ORIENTATION_ANTI_ALIGN);
  }
}

// Two lines at a distance only have an alignment while both are in a common plane.
TEST_F(application_dimension, keeps_the_requested_alignment_while_it_does_not_apply) {
  auto *a = app.line({}, {1, 0, 0}), *b = app.line({0, 1, 0}, {-1, 0, 0}), *floor = app.plane({}, {0, 0, 1});
  app.coincident(a, floor);
  auto* held = app.coincident(b, floor);
  auto* d = app.distance(a, b, 1)->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
  // Reads the request anew before looking, so a value left over from an earlier reading can't hide
  // a lost alignment.
  const auto asked_again = [](HXL3_d_node& node) {
    node.update_from_application();
    return node.dimension_data()->alignment();
  };
  EXPECT_EQ(ask(d, asked_again), HXL3_ALIGNMENT_ANTI_ALIGN);
  // Without this, b is no longer known to lie in the floor. The lines haven't moved, but nothing
  // now says that they have a common plane, so the distance stops implying that they are parallel.
  app.erase(held);
  EXPECT_FALSE(ask(d, [](const HXL3_d_node& node) { return node.implies_parallel(); }));
  EXPECT_EQ(ask(d, asked_again), HXL3_ALIGNMENT_ANTI_ALIGN);
}

TEST_F(application_dimension, reports_that_it_is_erased) {
  auto *a = app.point({}), *b = app.point({1, 0, 0});
  auto* d = app.distance(a, b, 1);
  // The result is dropped: the call is there so that the manager has a node for the constraint
  // before its end is erased.
  app.node(d);
  app.erase(a);
  EXPECT_TRUE(d->is_erased);
  EXPECT_FALSE(b->is_erased);
}

TEST_F(application_dimension, between_fixed_geometry_reports_its_status_at_once) {
  auto *a = app.fixed(app.point({})), *b = app.fixed(app.point({1, 0, 0}));
  auto* d = app.distance(a, b, 1);
  // No evaluation follows. The status has to arrive while the node is being made.
  app.node(d);
  EXPECT_EQ(d->status, HXL3_D_BETWEEN_FIXED);
}

}  // namespace
