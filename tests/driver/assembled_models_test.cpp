// Small parts of assemblies, in which much follows from little: from a start that is a little off, everything
// is well defined.

#include <gtest/gtest.h>

#include <cmath>
#include <initializer_list>
#include <vector>

#include "application/application.h"
#include "interface/enumeration_names.h"

namespace {

using in_memory::dimension, in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// Holds its geometry where it is drawn.
class model : public application {
 public:
  using others = std::initializer_list<geometry*>;

  // Adds one dimension per listed geometry, so each pair gets a status of its own that
  // expect_solved can check.
  void coincident(geometry* a, others all) {
    for (geometry* b : all) add(application::coincident(a, b));
  }
  void parallel(geometry* a, others all) {
    for (geometry* b : all) add(application::parallel(a, b));
  }
  void concentric(geometry* a, geometry* b) { add(application::concentric(a, b)); }
  void radius(geometry* of) { add(application::radius(of, of->radius)); }
  // The value is measured as drawn, so ask for it before expect_solved moves anything. Against a
  // plane it is the part along the normal: (70, 90, 40) from a floor through (20, 100, 0) gives
  // 40. Otherwise it is the length between the two places, which suits points: (60, 0, 0) from
  // (20, 30, 0) gives 50.
  void distance(geometry* point, others all) {
    for (geometry* b : all) {
      const vec away = point->at - b->at;
      add(application::distance(point, b,
                                b->type == HXL3_PLANE ? std::abs(dot(away, b->along)) : length(away)));
    }
  }
  void add(dimension* asked) { asked_.push_back(asked); }

  // From a start that is a little off.
  void expect_solved(others free) {
    // The offsets are sines of a running count, so every run starts from the same places. No
    // component exceeds 0.2: the first geometry, with i = 4, shifts by about (0.17, -0.20, 0.19).
    // The small turn is about its own place.
    double i = 4;  // from other starts, some of these are easier
    for (geometry* each : free) {
      const vec off{std::sin(1 + 5 * i), std::sin(2 + 7 * i), std::sin(3 + 9 * i)};
      each->move(motion::translation(0.2 * off) * motion::rotation(each->at, off, 0.005));
      ++i;
    }
    // With a list, also what could be placed one after the other goes through the graph.
    HXL3_g_node* listed = node(*free.begin());
    // Only the first free geometry is listed, yet the statuses below are asked of all of them.
    HXL3_evaluate(system(), 1, &listed, HXL3_EVALUATE_STANDARD);
    EXPECT_TRUE(satisfied());
    for (dimension* each : asked_) EXPECT_EQ(status(each), HXL3_D_SOLVED) << HXL3_name_of(each->type);
    for (geometry* each : free) EXPECT_EQ(status(each), HXL3_G_WELL_DEFINED) << HXL3_name_of(each->type);
  }

 private:
  // Each dimension asked for, in order, so that a failure names the one that isn't solved.
  std::vector<dimension*> asked_;
};

// The manager makes a plane for itself that no stage places.
TEST(assembled_models, lines_in_a_plane_made_inside) {
  model m;
  auto *o = m.fixed(m.point({})), *p = m.fixed(m.point({70, 90, 0})), *q = m.fixed(m.point({20, 100, 0}));
  auto* upright = m.fixed(m.line(p->at, z));
  auto *a = m.line({}, p->at), *b = m.line({70, 90, 40}, p->at), *floor = m.plane(q->at, z),
       *top = m.point({70, 90, 40});
  m.coincident(a, {o, p});
  // A plane takes part in parallel with its normal: the floor, drawn with normal z, lies square to
  // the upright line.
  m.parallel(floor, {upright});
  m.coincident(floor, {q});
  m.coincident(top, {upright});
  m.distance(top, {floor});
  m.coincident(b, {top});
  m.parallel(b, {a});
  m.expect_solved({a, floor, top, b});
}

// Their planes share a line and a point each, and are different ones all the same.
TEST(assembled_models, lines_that_meet_in_a_point) {
  model m;
  auto *o = m.fixed(m.point({})), *a = m.fixed(m.point({30, 0, 0})), *b = m.fixed(m.point({20, 30, 0})),
       *c = m.fixed(m.point({0, 20, 30}));
  auto *to_a = m.line({}, a->at), *to_b = m.line({}, b->at), *to_c = m.line({}, c->at),
       *again = m.line({}, c->at);
  auto *beyond_a = m.point(2 * a->at), *beyond_b = m.point(2 * b->at), *beyond_c = m.point(2 * c->at);
  m.coincident(to_a, {o, a, beyond_a});
  m.coincident(to_b, {o, b, beyond_b});
  m.coincident(to_c, {o, c});
  // This line runs through the same two points as to_c. Each has both points for itself, so each
  // is well defined without the other.
  m.coincident(again, {o, c, beyond_c});
  // The distance places the point along its line. On the x axis both x = 60 and x = -20 are 50
  // away from b, and the start lies close to 60.
  m.distance(beyond_a, {b});
  m.distance(beyond_b, {c});
  m.distance(beyond_c, {a});
  m.expect_solved({to_a, to_b, to_c, again, beyond_a, beyond_b, beyond_c});
}

// What lies on the axis of the circle doesn't tell how it is turned.
TEST(assembled_models, circle_with_upright_lines_on_its_axis) {
  model m;
  auto *o = m.fixed(m.point({})), *p = m.fixed(m.point({20, 100, 0})), *floor = m.fixed(m.plane({}, z)),
       *upright = m.fixed(m.line({5, 5, 0}, z));
  auto *circle = m.circle(p->at, z, 7), *a = m.line(p->at, z), *b = m.line(p->at, z), *plane = m.plane({}, z);
  m.coincident(circle, {floor});
  m.concentric(circle, p);
  m.radius(circle);
  m.coincident(a, {p});
  // The plane gets its direction only through this line, and its place from o below.
  m.parallel(a, {upright, plane});
  m.coincident(plane, {o});
  m.coincident(b, {p});
  m.parallel(b, {upright});
  m.expect_solved({circle, a, plane, b});
}

TEST(assembled_models, plane_through_a_point_of_a_line) {
  model m;
  auto *p = m.fixed(m.point({})), *q = m.fixed(m.point({40, 0, 0})), *r = m.fixed(m.point({10, 40, 0})),
       *slope = m.fixed(m.plane({}, {1, 0, 1}));
  auto *line = m.line({}, x), *middle = m.point({20, 0, 0}), *pipe = m.cylinder({}, x, 5),
       *plane = m.plane({}, z);
  m.coincident(line, {p, q, middle});
  // On the x axis the points at 20 and -20 are equally far from the slope, and the start is near
  // 20.
  m.distance(middle, {slope});
  m.concentric(pipe, line);
  m.radius(pipe);
  // Both middle and p lie on the line, so they leave the plane a turn about it. It takes r, which
  // is off the line, to hold the plane.
  m.coincident(plane, {middle, r, p});
  m.expect_solved({line, middle, pipe, plane});
}

TEST(assembled_models, circle_below_a_point) {
  model m;
  auto *a = m.fixed(m.point({100, 0, 10})), *b = m.fixed(m.point({20, 100, 0})),
       *wall = m.fixed(m.plane({}, x)), *floor = m.fixed(m.plane({}, z)),
       *upright = m.fixed(m.line({5, 5, 0}, z));
  auto *point = m.point({47, 92, 68}), *low = m.plane(b->at, z), *high = m.plane(point->at, z),
       *circle = m.circle({47, 92, 0}, z, 5), *line = m.line(point->at, z);
  // Floor and wall give z = 68 and x = 47 on the drawn side, and the distance to a then settles y,
  // with 92 and -92 both possible.
  m.distance(point, {a, floor, wall});
  m.parallel(low, {upright});
  m.coincident(low, {b});
  m.coincident(circle, {low});
  // Concentric with a point means that the point is on the circle's axis, not that it is the
  // centre: the circle stays in the low plane, 68 below the point.
  m.concentric(circle, point);
  m.radius(circle);
  m.coincident(line, {point});
  m.parallel(line, {upright});
  m.parallel(high, {upright});
  m.coincident(high, {point});
  m.expect_solved({point, low, high, circle, line});
}

// All of one axis, and each with a radius of its own.
TEST(assembled_models, round_geometry_about_a_line) {
  model m;
  auto *a = m.fixed(m.point({20, 100, 0})), *b = m.fixed(m.point({85, 60, 85})),
       *floor = m.fixed(m.plane({}, z));
  // The common axis runs from the point to b, so the line is drawn through both points that hold
  // it below.
  const vec at{10, 15, 70}, along = b->at - at;
  auto *point = m.point(at), *line = m.line(at, along), *pipe = m.cylinder(at, along, 9),
       *other = m.line(at, along), *plane = m.plane(at, along), *circle = m.circle(at, along, 3),
       *ball = m.sphere(at, 7);
  m.distance(point, {b, floor, a});
  m.coincident(line, {point, b});
  m.concentric(pipe, line);
  m.radius(pipe);
  m.coincident(other, {point});
  // Only line has two points to hold its direction. The other line and the plane take theirs from
  // it, and the circle takes its own from the plane.
  m.parallel(line, {other, plane});
  m.coincident(plane, {point, circle});
  m.concentric(circle, point);
  m.radius(circle);
  m.concentric(ball, point);
  m.radius(ball);
  m.expect_solved({point, line, pipe, other, plane, circle, ball});
}

TEST(assembled_models, lines_that_cross_at_a_small_angle) {
  model m;
  auto *o = m.fixed(m.point({})), *a = m.fixed(m.point({100, 0, 10})), *wall = m.fixed(m.plane({}, y));
  // Both points are drawn on one line with a: q - p is (-5, 0, 8), a tenth of p - a. Seen from o
  // they are only about 4.4 degrees apart, which is the small angle between to_p and to_q.
  auto *p = m.point({50, 0, 90}), *q = m.point({45, 0, 98});
  auto *through_p = m.line(p->at, a->at - p->at), *pipe = m.cylinder(p->at, a->at - p->at, 2);
  auto *to_q = m.line({}, q->at), *across_q = m.plane({}, q->at), *to_p = m.line({}, p->at),
       *across_p = m.plane(p->at, p->at);
  m.coincident(p, {wall});
  // In the wall, two circles about a and o meet in two points. The start is near the one with z =
  // 90.
  m.distance(p, {a, o});
  m.coincident(through_p, {p, a, q});
  m.distance(q, {a});
  m.coincident(to_q, {q, o});
  m.parallel(across_q, {to_q});
  m.coincident(across_q, {o});
  m.concentric(pipe, through_p);
  m.radius(pipe);
  m.coincident(to_p, {o, p});
  m.parallel(across_p, {to_p});
  m.coincident(across_p, {p});
  m.expect_solved({p, through_p, q, to_q, across_q, pipe, to_p, across_p});
}

}  // namespace
