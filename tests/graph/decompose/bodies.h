/*
 * Draws random placements, builds a block of named geometry at such a place, and lists ways to
 * mate two blocks. A test makes an application, builds its blocks in it, may fix one of them, and
 * then calls `make` with the part first and the base second. An entry only adds constraints, and
 * sometimes loose geometry, to the application: evaluating and checking are left to the test. The
 * numbers in the tables refer to the coordinates in which a block is built, before it is moved.
 */
#pragma once

#include <functional>
#include <ostream>
#include <random>

#include "application/application.h"

// The results depend on the seed and on the order of the calls, so one more draw changes what
// later calls return. The standard leaves the algorithm of uniform_real_distribution open, so a
// seed may give other places with another standard library.
class random_places {
 public:
  explicit random_places(unsigned seed) : random_(seed) {}

  // The limit must not be 0, as it divides. A limit of 3 gives 0, 1 or 2, so the result can index
  // an array of that size.
  int below(std::size_t limit) { return static_cast<int>(random_() % limit); }
  double number(double most) { return std::uniform_real_distribution(-most, most)(random_); }
  motion any() { return near(10, 3); }
  // Turns first, by at most `turn` radians about an axis through (1, 2, 3), and then shifts by at
  // most `shift` along each coordinate. The point lies off the origin, so that even the turn alone
  // displaces what is drawn there.
  motion near(double shift, double turn) {
    // Initializers in braces are evaluated from left to right, which keeps the order of the draws
    // the same for each compiler.
    const vec by{number(shift), number(shift), number(shift)}, axis{number(1), number(1), number(1)};
    return motion::translation(by) * motion::rotation({1, 2, 3}, axis, number(turn));
  }

 private:
  std::mt19937 random_;
};

// A block with a hole and a pin, and the ways to mate two of them.
struct block {
  // The bottom lies at z = 0 and the top at z = 2, with normals that point out of the block. The
  // side is the plane y = 0 and the end is x = 0, so these two, the bottom and the foot meet in
  // the origin.
  explicit block(application& app, const motion& place = {}) {
    bottom = app.plane({0, 0, 0}, {0, 0, -1});
    top = app.plane({0, 0, 2}, {0, 0, 1});
    side = app.plane({0, 0, 0}, {0, -1, 0});
    end = app.plane({0, 0, 0}, {-1, 0, 0});
    hole = app.line({2, 3, 0}, {0, 0, 1});
    edge = app.line({0, 0, 0}, {1, 0, 0});
    // The axis of the pin runs parallel to that of the hole, 4 away from it. Tests that build
    // rings of blocks rely on this length.
    pin = app.cylinder({6, 3, 0}, {0, 0, 1}, 0.5);
    corner = app.point({4, 6, 2});
    foot = app.point({0, 0, 0});
    rim = app.circle({2, 3, 2}, {0, 0, 1}, 1);
    groove = app.curve(bow);
    rail = app.sweep(bow, {0, 0, 1});
    // Everything is built in the same coordinates and then carried by one motion, so the members
    // keep their distances and angles to each other. A new member has to be added here and to the
    // set below as well.
    for (application::geometry* g :
         {bottom, top, side, end, hole, edge, pin, corner, foot, rim, groove, rail})
      g->move(place);
    body = app.set({bottom, top, side, end, hole, edge, pin, corner, foot, rim, groove, rail});
  }

  // A flat arch at height 1, with its first and second derivatives by t. It starts in (0, 0, 1),
  // is highest at t = 0.5 in (4, 2, 1), and comes down in (8, 0, 1). The derivatives must be
  // changed along with the position.
  static in_memory::curve_point bow(double t) {
    return {{8 * t, 8 * t * (1 - t), 1}, {8, 8 - 16 * t, 0}, {0, -16, 0}};
  }

  application::geometry *bottom, *top, *side, *end, *hole, *edge, *pin, *corner, *foot, *rim, *groove, *rail,
      *body;
};

struct mate {
  const char* what;
  std::function<void(application&, block& part, block& base)> make;
  // The default suits mates that leave the part some freedom. An entry that takes all six has to
  // say so.
  HXL3_g_node_status status = HXL3_G_UNDER_DEFINED;  // of the part, on a base that is fixed
};

// GoogleTest finds this by the type of its argument and prints the words instead of the bytes of
// the struct.
inline void PrintTo(const mate& m, std::ostream* out) { *out << m.what; }

// Tests also pick from these by index: one takes the entries 11 to 13, and another draws an index
// below the size. An entry put in between changes what they build.
inline const mate mates[] = {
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
       // The axis leaves a slide and a turn, and the stop takes the slide. The turn remains, so
       // the part is still under-defined.
       app.coincident(a.hole, b.hole);
       app.coincident(a.bottom, b.top);
     }},
    {"pin with a stop at a distance",
     [](application& app, block& a, block& b) {
       app.coincident(a.hole, b.hole);
       app.distance(a.bottom, b.top, 4);
     }},
    {"two faces",
     [](application& app, block& a, block& b) {
       // Two faces that aren't parallel leave a slide along the line in which they meet.
       app.coincident(a.bottom, b.top);
       app.coincident(a.side, b.side);
     }},
    {"three faces",
     [](application& app, block& a, block& b) {
       // Side and end change places here, so the part has to be turned against the base and not
       // just shifted.
       app.coincident(a.bottom, b.top);
       app.coincident(a.side, b.end);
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
       // Takes the turn about the hole, the last freedom that the two mates above leave.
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
       // Corner and foot are apart, so both on one edge make the line through them lie along it.
       // The part can still slide along the edge and turn about it.
       app.coincident(a.corner, b.edge);
       app.coincident(a.foot, b.edge);
     }},
    {"a point and a face",
     [](application& app, block& a, block& b) {
       app.coincident(a.foot, b.foot);
       // The foot lies in the side, and the other foot in the other end, so the faces already
       // share a point. Only directions are new here, and a turn about the normal is left.
       app.coincident(a.side, b.end);
     }},
    {"an edge in a face and a point on it",
     [](application& app, block& a, block& b) {
       app.coincident(a.edge, b.top);
       // The foot of the base is 2 below its top. The corner is √40, about 6.3, from the edge, so
       // the part can tilt about the edge until the corner gets there.
       app.coincident(a.corner, b.foot);
     }},
    {"an angle about the axis of the hole",
     [](application& app, block& a, block& b) {
       // The angle below has a sign, which means something only with a known sense of the axis. So
       // the two lines are aligned first.
       app.coincident(a.hole, b.hole)->aligned();
       app.coincident(a.bottom, b.top);
       app.angle(a.side, b.side, -0.5)->about(b.hole);
     },
     HXL3_G_WELL_DEFINED},
    {"rim in a face", [](application& app, block& a, block& b) { app.coincident(a.rim, b.top); }},
    {"rim on rim", [](application& app, block& a, block& b) { app.coincident(a.rim, b.rim); }},
    {"a face that touches a rim, and another one",
     [](application& app, block& a, block& b) {
       app.coincident(a.bottom, b.end);
       app.tangent(a.side, b.rim);
     }},
    {"rim around a pin", [](application& app, block& a, block& b) { app.concentric(a.rim, b.pin); }},
    {"point on a curve", [](application& app, block& a, block& b) { app.coincident(a.corner, b.groove); }},
    {"curve through a point",
     [](application& app, block& a, block& b) { app.coincident(a.groove, b.corner); }},
    {"point on a sweep", [](application& app, block& a, block& b) { app.coincident(a.corner, b.rail); }},
    {"face on a sweep", [](application& app, block& a, block& b) { app.tangent(a.side, b.rail); }},
    {"sweep on a face", [](application& app, block& a, block& b) { app.tangent(a.rail, b.side); }},
    {"point held by a free point",
     [](application& app, block& a, block& b) {
       // The point belongs to neither block and starts off the corner, so it has to be moved
       // itself and pass the position on to the part.
       auto* free = app.point({1, 2, 9});
       app.coincident(free, b.corner);
       app.coincident(a.foot, free);
     }},
    {"faces held by free planes",
     [](application& app, block& a, block& b) {
       const std::pair<application::geometry*, application::geometry*> pairs[] = {
           {a.bottom, b.top}, {a.side, b.end}, {a.end, b.side}};
       for (auto [face, other] : pairs) {
         // Each pair gets a plane of its own, drawn in a slanted direction that fits none of the
         // faces. Part and base are never mated directly, yet the part ends up without freedom.
         auto* free = app.plane({1, 2, 9}, {1, 2, 3});
         app.distance(free, other, 1);
         app.coincident(face, free);
       }
     },
     HXL3_G_WELL_DEFINED},
    {"axis held by a free line",
     [](application& app, block& a, block& b) {
       auto* free = app.line({1, 2, 9}, {1, 2, 3});
       // These two mates make the line parallel to the edge in which top and side of the base
       // meet. The part can then slide along it and turn about it.
       app.coincident(free, b.top);
       app.distance(free, b.side, 1);
       app.coincident(a.hole, free);
     }},
    {"corners mirrored",
     [](application& app, block& a, block& b) { app.symmetric(a.corner, b.corner, b.end); }},
    {"faces mirrored in a free plane",
     [](application& app, block& a, block& b) {
       // Drawn a little askew, so that the distance to the end has to straighten the plane before
       // it can serve as a mirror.
       auto* mirror = app.plane({-5, 0, 1}, {1, 0.1, 0});
       app.distance(mirror, b.end, 3);
       app.symmetric(a.end, b.end, mirror);
     }},
};

// They hold where the part stands on the base.
inline const std::function<void(application&, block& part, block& base)> mates_of_a_pile[] = {
    [](application& app, block& a, block& b) { app.coincident(a.bottom, b.top); },
    [](application& app, block& a, block& b) { app.coincident(a.side, b.side); },
    [](application& app, block& a, block& b) { app.coincident(a.end, b.end); },
    [](application& app, block& a, block& b) { app.coincident(a.hole, b.hole); },
    [](application& app, block& a, block& b) { app.concentric(a.pin, b.pin); },
    [](application& app, block& a, block& b) { app.distance(a.top, b.top, 2); },
    [](application& app, block& a, block& b) { app.distance(a.bottom, b.bottom, 2); },
    [](application& app, block& a, block& b) { app.coincident(a.foot, b.side); },
    [](application& app, block& a, block& b) { app.coincident(a.foot, b.top); },
    [](application& app, block& a, block& b) { app.parallel(a.edge, b.edge); },
    [](application& app, block& a, block& b) { app.perpendicular(a.side, b.end); },
    [](application& app, block& a, block& b) { app.coincident(a.edge, b.top); },
    [](application& app, block& a, block& b) { app.distance(a.foot, b.corner, std::sqrt(52.0)); },
};
