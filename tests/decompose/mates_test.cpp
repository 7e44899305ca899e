// Rigid bodies that are mated to geometry outside, run through whole evaluations.

#include <gtest/gtest.h>

#include <functional>

#include "application/application.h"

namespace {

using geometry = application::geometry;

// The part is drawn shifted and turned by 0.7 about an oblique axis. That moves each coordinate
// axis by less than a right angle but by more than nothing, so no face of the part starts out
// parallel to a face of the base.
const motion askew = motion::translation({7, -3, 5}) * motion::rotation({1, 2, 0}, {1, 3, 2}, 0.7);

// A block with a hole.
struct block {
  // Draws the members around the origin and moves them by place before they become a set. The
  // normals of the faces point outwards: the body fills x >= 0, y >= 0 and 0 <= z <= 2. So the
  // foot lies in bottom, side and end and on the edge, and the corner lies in top.
  explicit block(application& app, const motion& place = {}) {
    bottom = app.plane({0, 0, 0}, {0, 0, -1});
    top = app.plane({0, 0, 2}, {0, 0, 1});
    side = app.plane({0, 0, 0}, {0, -1, 0});
    end = app.plane({0, 0, 0}, {-1, 0, 0});
    hole = app.line({2, 3, 0}, {0, 0, 1});
    edge = app.line({0, 0, 0}, {1, 0, 0});
    pin = app.cylinder({6, 3, 0}, {0, 0, 1}, 0.5);
    corner = app.point({4, 6, 2});
    foot = app.point({0, 0, 0});
    for (geometry* g : {bottom, top, side, end, hole, edge, pin, corner, foot}) g->move(place);
    body = app.set({bottom, top, side, end, hole, edge, pin, corner, foot});
  }
  geometry *bottom, *top, *side, *end, *hole, *edge, *pin, *corner, *foot, *body;
};

// What is made between the two bodies, and the status that the part must have afterwards while the
// base is fixed.
struct mate {
  const char* what;
  std::function<void(application&, block& part, block& base)> make;
  HXL3_g_node_status status = HXL3_G_UNDER_DEFINED;
};

// googletest finds this by argument-dependent lookup and names a failing case by it instead of
// printing the bytes of the struct.
void PrintTo(const mate& m, std::ostream* out) { *out << m.what; }

const mate mates[] = {
    {"face on face", [](application& app, block& a, block& b) { app.coincident(a.bottom, b.top); }},
    {"face at a distance", [](application& app, block& a, block& b) { app.distance(a.bottom, b.top, 3); }},
    {"axis in hole", [](application& app, block& a, block& b) { app.coincident(a.hole, b.hole); }},
    {"pin in hole", [](application& app, block& a, block& b) { app.concentric(a.pin, b.hole); }},
    {"point on face", [](application& app, block& a, block& b) { app.coincident(a.corner, b.top); }},
    {"point on point", [](application& app, block& a, block& b) { app.coincident(a.corner, b.foot); }},
    {"face through a point", [](application& app, block& a, block& b) { app.coincident(a.side, b.corner); }},
    {"parallel faces", [](application& app, block& a, block& b) { app.parallel(a.side, b.top); }},
    {"angle between faces", [](application& app, block& a, block& b) { app.angle(a.side, b.top, 1); }},
    {"tangent cylinder on face", [](application& app, block& a, block& b) { app.tangent(a.pin, b.top); }},
    {"pin with a stop",
     [](application& app, block& a, block& b) {
       app.coincident(a.hole, b.hole);
       // The hole leaves the part a slide along its axis and a turn about it. The stop takes the
       // slide, so the turn remains.
       app.coincident(a.bottom, b.top);
     }},
    {"pin with a stop at a distance",
     [](application& app, block& a, block& b) {
       app.coincident(a.hole, b.hole);
       app.distance(a.bottom, b.top, 4);
     }},
    {"two faces",
     [](application& app, block& a, block& b) {
       app.coincident(a.bottom, b.top);
       app.coincident(a.side, b.side);
     }},
    {"three faces",
     [](application& app, block& a, block& b) {
       app.coincident(a.bottom, b.top);
       app.coincident(a.side, b.end);
       // The side goes to the base's end and the end to the base's side, so the part also has to
       // turn about z. Three planes square to each other leave no freedom.
       app.coincident(a.end, b.side);
     },
     HXL3_G_WELL_DEFINED},
    {"three faces at distances",
     [](application& app, block& a, block& b) {
       app.distance(a.bottom, b.top, 1);
       app.distance(a.side, b.end, 2);
       app.distance(a.end, b.side, 3);
     },
     HXL3_G_WELL_DEFINED},
    {"pin with a stop, at an angle about its axis",
     [](application& app, block& a, block& b) {
       app.coincident(a.hole, b.hole);
       app.coincident(a.bottom, b.top);
       app.angle(a.side, b.side, 0.5);
     },
     HXL3_G_WELL_DEFINED},
    {"pin with a stop and a parallel face",
     [](application& app, block& a, block& b) {
       app.coincident(a.hole, b.hole);
       app.coincident(a.bottom, b.top);
       app.parallel(a.side, b.end);
     },
     HXL3_G_WELL_DEFINED},
    {"two points on a line",
     [](application& app, block& a, block& b) {
       app.coincident(a.corner, b.edge);
       app.coincident(a.foot, b.edge);
     }},
    {"a point and a face",
     [](application& app, block& a, block& b) {
       app.coincident(a.foot, b.foot);
       // This is compatible because the foot lies in that face on both bodies. A turn about the
       // normal of the face remains.
       app.coincident(a.side, b.end);
     }},
    {"an edge in a face and a point on it",
     [](application& app, block& a, block& b) {
       app.coincident(a.edge, b.top);
       // The corner is sqrt(36 + 4) = 6.3 from the edge, and the top is only 2 above the foot, so
       // the part can lean until both fit. A turn about the upright through the foot remains.
       app.coincident(a.corner, b.foot);
     }},
};

class mates_of_bodies : public testing::TestWithParam<mate> {};

TEST_P(mates_of_bodies, hold_a_free_body_to_a_fixed_one) {
  application app;
  block base(app), part(app, askew);
  // With the base held, the freedoms that the part has left are those against the base alone.
  app.fixed(base.body);
  GetParam().make(app, part, base);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(part.body), GetParam().status);
}

INSTANTIATE_TEST_SUITE_P(all, mates_of_bodies, testing::ValuesIn(mates));

}  // namespace
