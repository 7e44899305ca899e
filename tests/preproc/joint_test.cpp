#include "preproc/joint.h"

#include <gtest/gtest.h>

#include <functional>

#include "application/application.h"
#include "linked/linked_bodies.h"
#include "nodes/g_node.h"

namespace {

using in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

struct part {
  geometry *foot, *side, *edge, *corner;
};
struct mates {
  const char* what;
  int freedoms;
  std::function<void(application&, const part&)> add;
};

TEST(joint, is_what_faces_directions_and_heights_leave_together) {
  const auto lie_flat = [](application& app, const part& p) {
    app.coincident(p.foot, app.fixed(app.plane({}, z)));
  };
  const auto lean = [](application& app, const part& p) {
    app.angle(p.side, app.fixed(app.plane({}, unit(x + y))), 0.7853981633974483);
  };
  const mates cases[] = {
      {"on a floor", 3, lie_flat},
      {"upright on it anyway", 3,
       [&](application& app, const part& p) {
         lie_flat(app, p);
         app.perpendicular(p.side, app.fixed(app.plane({}, z)));
       }},
      {"turned to a wall", 2, [&](application& app, const part& p) { lie_flat(app, p), lean(app, p); }},
      {"and away from another one", 1,
       [&](application& app, const part& p) {
         lie_flat(app, p), lean(app, p);
         app.distance(p.corner, app.fixed(app.plane({}, y)), 3);
       }},
      {"with an edge in a wall", 1, [&](application& app, const part& p) {
         lie_flat(app, p);
         app.coincident(p.edge, app.fixed(app.plane({}, y)));
       }}};
  for (const mates& each : cases) {
    SCOPED_TRACE(each.what);
    application app;
    const part p{app.plane({}, z), app.plane({}, x), app.line(2 * z, x), app.point({5, 3, 1})};
    geometry* const body = app.set({p.foot, p.side, p.edge, p.corner});
    each.add(app, p);
    app.evaluate();
    ASSERT_TRUE(app.satisfied());
    HXL3_g_node& node = *app.node(body);
    HXL3_linked_bodies alone;
    alone.add_with_constraints(node);
    const auto joint = HXL3_find_joint(node, alone.constraints, node.centroid(), 10.0);
    ASSERT_TRUE(joint);
    EXPECT_EQ(joint->freedoms(), each.freedoms);
  }
}

}  // namespace
