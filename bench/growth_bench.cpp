// Growth of the evaluation time with the size of a model, for typical models of users. `each` is the time per
// geometry, constant for linear growth.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <numbers>
#include <random>
#include <utility>
#include <vector>

#include "application/application.h"
#include "keep_memory.h"

namespace {

using in_memory::geometry, in_memory::dimension, in_memory::variable;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// A model that is drawn part by part, until it has its size.
struct drawing {
  explicit drawing(int n) : app(1e-8, n), size(n) {}

  application app;
  int size;
  // Loops with has_more() number their parts from 1, and loops that write `parts++` from 0. The
  // positions below count on this.
  int parts = 0;

  // This is asked between parts, so the last part is always completed and may exceed the size.
  bool is_full() const { return std::ssize(app.geometries()) >= size; }
  // The count rises only if there is room for another part. After the loop it is therefore the
  // number of drawn parts, which equal_gaps uses to place its end.
  bool has_more() { return !is_full() && ++parts; }
  // Random errors of the drawn geometry.
  double number(double by = 1) { return std::uniform_real_distribution(-by, by)(random_); }
  // The braces evaluate the three calls from left to right, so the sequence of random numbers is
  // well defined.
  vec off(double by = 0.01) { return {number(by), number(by), number(by)}; }
  // Without an error in z, for geometry that has to stay in its plane.
  vec flat(double by = 0.01) { return {number(by), number(by), 0}; }

 private:
  // The seed is constant, so repeated iterations measure the same model.
  std::mt19937 random_{7};
};

// The position of the present part in a square grid.
vec in_grid(const drawing& d, double step) {
  // For a size of 100 the grid is 11 wide, and part 12 gets column 1 of row 1. Since has_more()
  // counts from 1, the place at the origin stays empty.
  const int width = 1 + static_cast<int>(std::sqrt(d.size));
  return {step * (d.parts % width), step * (d.parts / width), 0};
}

// --- Plates ---

// A plate with holes on the pins of a fixed plate.
void pins(drawing& d) {
  geometry *base = d.app.set({}), *plate = d.app.set({});
  // All holes share one error, so the plate is displaced as a whole and still fits. Errors of
  // their own would change the distances between holes in the rigid plate, and the mates would
  // contradict each other. As it is, the mates beyond the first two are redundant but consistent.
  const vec away = d.flat();
  while (d.has_more()) {
    const vec at = in_grid(d, 1);
    geometry *pin = d.app.cylinder(at, z, 0.2), *hole = d.app.cylinder(at + away, z, 0.2);
    d.app.move_to_set(pin, base);
    d.app.move_to_set(hole, plate);
    d.app.concentric(pin, hole);
  }
  d.app.fixed(base);
}

// Bolts through two plates.
void bolts(drawing& d) {
  geometry *base = d.app.set({}), *plate = d.app.set({}), *top = d.app.plane({0, 0, 1}, z);
  d.app.move_to_set(top, plate);
  // One error for all upper holes, as for the pins. It is horizontal, so the top of the plate is
  // already at its height of 1.
  const vec away = d.flat();
  while (d.has_more()) {
    // Pin and head get the same error, so each bolt keeps its shape and is merely misplaced.
    const vec at = in_grid(d, 2), off = d.off();
    geometry *lower = d.app.line(at, z), *upper = d.app.line(at + away, z), *pin = d.app.line(at + off, z),
             *head = d.app.plane(at + z + off, z);
    d.app.move_to_set(lower, base);
    d.app.move_to_set(upper, plate);
    // Every bolt is a body of its own. It closes another loop between base and plate, since its
    // pin has to match a hole in both.
    d.app.set({pin, head});
    d.app.coincident(pin, lower);
    d.app.coincident(pin, upper);
    d.app.coincident(head, top);
  }
  d.app.fixed(base);
}

// A ladder: two rails with hinged rungs.
void rungs(drawing& d) {
  geometry* rails[2];
  geometry* faces[2];
  for (int i : {0, 1}) {
    // The face is kept for the mates with the rungs and is put into the set of its rail at once.
    rails[i] = d.app.set({faces[i] = d.app.plane({3.0 * i, 0, 0}, y)});
  }
  d.app.fixed(rails[0]);
  // The second rail is drawn too high by this in all its pivots. Their spacing remains 1 as on the
  // first rail, so all rungs can have the same length of 3 and the ladder can swing as a
  // parallelogram.
  const vec away = 0.01 * z;
  while (d.has_more()) {
    const vec at{0, 0, 1.0 * d.parts}, off = d.off();
    geometry* ends[2];
    for (int i : {0, 1}) {
      geometry* pivot = d.app.line(at + 3.0 * i * x + i * away, y);
      d.app.move_to_set(pivot, rails[i]);
      ends[i] = d.app.line(at + 3.0 * i * x + off, y);
      d.app.concentric(ends[i], pivot);
    }
    geometry* face = d.app.plane(at + off, y);
    d.app.set({ends[0], ends[1], face});
    // The hinges leave a rung free to slide along their axes; this mate with the fixed rail stops
    // it.
    d.app.coincident(face, faces[0]);
  }
}

// --- Symmetry ---

motion small_motion(drawing& d) {
  // A shift of at most 0.01 along each axis and a turn of at most 0.01 radians. The 1 in the
  // direction of the axis ensures that there is a length to normalise.
  return motion::translation(d.off()) *
         motion::rotation({}, unit({d.number(), d.number(), 1}), d.number(0.01));
}

// Two symmetric bodies, by their points.
void mirrored_points(drawing& d) {
  geometry *left = d.app.set({}), *right = d.app.set({}), *mirror = d.app.plane({}, x);
  // The mirror is part of a set that isn't fixed, so the whole model floats.
  d.app.set({mirror, d.app.plane({}, y)});
  // A single motion for the right body, which thus remains an exact mirror image of the left one.
  // All pairs can then become symmetric together.
  const motion away = small_motion(d);
  while (d.has_more()) {
    // The first coordinate lies between 1 and 3, so no point falls on the mirror at 0, where it
    // would coincide with its image.
    const vec at{2 + d.number(), d.number(3), d.number(3)};
    geometry *a = d.app.point(at), *b = d.app.point(away({-at.x, at.y, at.z}));
    d.app.move_to_set(a, left);
    d.app.move_to_set(b, right);
    d.app.symmetric(a, b, mirror);
  }
}

// Pairs of symmetric bodies with a common plane.
void mirrored_bodies(drawing& d) {
  geometry* mirror = d.app.fixed(d.app.plane({}, x));
  while (d.has_more()) {
    // The shift by 5 keeps the bodies away from the mirror, on its positive side, and the images
    // lie opposite.
    const vec at = in_grid(d, 3) + 5 * x, image{-at.x, at.y, at.z};
    // Each pair has its own error, unlike the points above, since each pair is solved on its own.
    const motion away = small_motion(d);
    geometry *a[3], *b[3];
    for (int i = 0; i < 3; ++i) {
      const vec corner = i == 0 ? vec{} : i == 1 ? x : y;
      a[i] = d.app.point(at + corner);
      // The motion is applied to the corner before the image position is added. The body thus
      // turns about its own corner, and the error remains small however far it is from the origin.
      b[i] = d.app.point(image + away({-corner.x, corner.y, corner.z}));
      d.app.symmetric(a[i], b[i], mirror);
    }
    d.app.set({a[0], a[1], a[2]});
    d.app.set({b[0], b[1], b[2]});
  }
}

// Pairs of symmetric boxes, by their planes.
void mirrored_boxes(drawing& d) {
  geometry* mirror = d.app.fixed(d.app.plane({}, x));
  while (d.has_more()) {
    const vec at = in_grid(d, 3) + 5 * x, image{-at.x, at.y, at.z};
    // Only a shift: the normals are drawn in their final directions.
    const vec away = d.off();
    geometry *a[3], *b[3];
    for (int i = 0; i < 3; ++i) {
      const vec normal = i == 0 ? x : i == 1 ? y : z;
      a[i] = d.app.plane(at, normal);
      // Reflection reverses the normal across the mirror. The other two are parallel to the mirror
      // and keep their direction.
      b[i] = d.app.plane(image + away, i == 0 ? -1 * x : normal);
      d.app.symmetric(a[i], b[i], mirror);
    }
    d.app.set({a[0], a[1], a[2]});
    d.app.set({b[0], b[1], b[2]});
  }
}

// --- Mechanisms ---

// A row of circles, each tangent to the last.
void belt(drawing& d) {
  geometry *floor = d.app.fixed(d.app.plane({}, z)), *row = d.app.fixed(d.app.line({}, x)),
           *last = d.app.fixed(d.app.circle({}, z, 2));
  while (d.has_more()) {
    // Two radii of 2 make a step of 4. The first part is at 4 and touches the fixed circle at the
    // origin.
    const vec at = 4.0 * d.parts * x;
    geometry *circle = d.app.circle(at + d.off(), z, 2), *centre = d.app.point(at);
    d.app.coincident(circle, floor);
    d.app.coincident(centre, row);
    // The circle itself isn't mated with the row; its centre point carries this over.
    d.app.concentric(circle, centre);
    d.app.radius(circle, 2);
    d.app.tangent(circle, last);
    last = circle;
  }
}

// Bars on a table, with a hole at each end.
struct bar {
  geometry *set, *near, *far;
};
// Both holes get the same error, so the bar has exactly the length from `from` to `to` and loops
// of bars can close. The error is in the plane of the table, which the face already touches.
bar add_bar(drawing& d, geometry* table, const vec& from, const vec& to) {
  const vec off = d.flat();
  geometry *near = d.app.cylinder(from + off, z, 0.1), *far = d.app.cylinder(to + off, z, 0.1),
           *face = d.app.plane(from, z);
  geometry* set = d.app.set({near, far, face});
  d.app.coincident(face, table);
  return {set, near, far};
}

// A chain of four-bar loops, each hinged to the last.
void parallelograms(drawing& d) {
  geometry *table = d.app.fixed(d.app.plane({}, z)), *last = d.app.fixed(d.app.cylinder({}, z, 0.1));
  while (!d.is_full()) {
    // The corners of a loop are 0, 3, 4 + y and 1 + y along x: a leaning parallelogram with sides
    // of 3 and about 1.41. The next loop starts 3 further, at the far end of the first bar.
    const vec at = 3.0 * d.parts++ * x, corners[]{at, at + 3 * x, at + 3 * x + y + x, at + x + y};
    bar bars[4];
    for (int i = 0; i < 4; ++i) bars[i] = add_bar(d, table, corners[i], corners[(i + 1) % 4]);
    // The far end of each bar is hinged to the near end of the next, and the remainder brings the
    // fourth back to the first.
    for (int i = 0; i < 4; ++i) d.app.concentric(bars[i].far, bars[(i + 1) % 4].near);
    d.app.concentric(bars[0].near, last);
    last = bars[0].far;
  }
}

// A strip of triangles, made of bars.
void strip(drawing& d) {
  geometry *table = d.app.fixed(d.app.plane({}, z)), *lower = nullptr, *upper = nullptr;
  // From the lower left corner of a triangle to its apex.
  const vec up = 0.5 * x + 0.8 * y;
  while (!d.is_full()) {
    const vec at = 1.0 * d.parts++ * x;
    const bar rises = add_bar(d, table, at, at + up), runs = add_bar(d, table, at, at + x),
              falls = add_bar(d, table, at + x, at + up);
    // The first triangle has no predecessor to be hinged to. Its lower bar is fixed instead and
    // holds the whole strip.
    if (lower)
      d.app.concentric(rises.near, lower);
    else
      d.app.fixed(runs.set);
    d.app.concentric(runs.near, rises.near);
    d.app.concentric(falls.near, runs.far);
    d.app.concentric(falls.far, rises.far);
    // From the second triangle on, a bar joins the last apex to this one. The apex then follows
    // from two bars, `rises` and `joins`, and the next lower corner from `runs` and `falls`, so
    // nothing is left to move.
    if (upper) {
      const bar joins = add_bar(d, table, at - x + up, at + up);
      d.app.concentric(joins.near, upper);
      d.app.concentric(joins.far, rises.far);
    }
    lower = runs.far, upper = rises.far;
  }
}

// Rollers on a floor, each tangent to the last.
void rollers(drawing& d) {
  geometry *floor = d.app.fixed(d.app.plane({}, z)), *last = d.app.fixed(d.app.plane({}, x)),
           *wall = d.app.fixed(d.app.plane({}, y));
  while (d.has_more()) {
    // With a radius of 1, the centres are at height 1 and at 1, 3, 5 and so on. The first roller
    // touches the plane at 0, which takes the role of its predecessor.
    const vec at = (2.0 * d.parts - 1) * x + z;
    geometry *roller = d.app.cylinder(at + d.off(), y, 1), *face = d.app.plane(at + d.off(), y);
    d.app.set({roller, face});
    d.app.coincident(face, wall);
    d.app.tangent(roller, floor);
    d.app.tangent(roller, last);
    last = roller;
  }
}

// A scissor lift: pairs of crossed bars, hinged in the middle and at their ends. It has one freedom.
void scissors(drawing& d) {
  geometry* table = d.app.fixed(d.app.plane({}, z));
  const vec wide = 2 * x, high = y;
  bar last[2]{};
  while (!d.is_full()) {
    const vec at = 1.0 * d.parts++ * high;
    bar bars[2];
    geometry* middles[2];
    for (int i : {0, 1}) {
      // Bar 0 goes from the lower left to the upper right, bar 1 from the lower right to the upper
      // left.
      bars[i] = add_bar(d, table, at + (i ? wide : vec{}), at + high + (i ? vec{} : wide));
      // Taken from the holes as drawn, including their error, so that it is the exact middle of
      // its own bar.
      middles[i] = d.app.cylinder(0.5 * (bars[i].near->at + bars[i].far->at), z, 0.1);
      d.app.move_to_set(middles[i], bars[i].set);
    }
    d.app.concentric(middles[0], middles[1]);
    if (d.parts == 1) {
      d.app.concentric(bars[0].near, d.app.fixed(d.app.cylinder({}, z, 0.1)));
    } else {
      // The bars cross, so the left end of this pair meets the upper end of bar 1 below, and the
      // right end that of bar 0. Both hinges together close a loop per storey.
      d.app.concentric(bars[0].near, last[1].far);
      d.app.concentric(bars[1].near, last[0].far);
    }
    last[0] = bars[0], last[1] = bars[1];
  }
}

// Chains of ten bars between two fixed pins, a little longer than their distance.
void bridges(drawing& d) {
  constexpr int bars = 10;
  geometry* table = d.app.fixed(d.app.plane({}, z));
  while (d.has_more()) {
    // A bridge spans 9.8, so a step of 12 keeps neighbours apart.
    const vec at = in_grid(d, 12);
    geometry* last = d.app.fixed(d.app.cylinder(at, z, 0.1));
    for (int i = 0; i < bars; ++i) {
      const bar next = add_bar(d, table, at + 1.0 * i * x, at + 1.0 * (i + 1) * x);
      d.app.concentric(next.near, last);
      last = next.far;
    }
    // Ten bars of length 1 are to fit into 9.8. They are drawn straight, so the last hole is about
    // 0.2 beyond its pin, and the chain has to buckle sideways.
    d.app.concentric(last, d.app.fixed(d.app.cylinder(at + 0.98 * bars * x, z, 0.1)));
  }
}

// A robot arm: each link has an angle to the last.
void arm(drawing& d) {
  geometry *floor = d.app.fixed(d.app.plane({}, z)), *axis = d.app.fixed(d.app.line({}, z)),
           *side = d.app.fixed(d.app.plane({}, y));
  double turned = 0;
  vec at{};
  while (d.has_more()) {
    // Runs through -0.2, -0.1, 0, 0.1, 0.2, 0.3 and -0.3. Seven links add up to zero, so the arm
    // winds along but never curls up.
    const double angle = 0.1 * (d.parts % 7 - 3);
    turned += angle;
    const vec along{std::cos(turned), std::sin(turned), 0}, off = d.off();
    // The four geometries of a link share one error, which keeps the link rigid and its length at
    // 10.
    geometry *base = d.app.plane(at + off, z), *near = d.app.line(at + off, z),
             *far = d.app.line(at + 10 * along + off, z),
             *own_side = d.app.plane(at + off, {-along.y, along.x, 0});
    d.app.set({base, near, far, own_side});
    d.app.coincident(base, floor)->aligned();
    d.app.concentric(near, axis)->aligned();
    d.app.angle(side, own_side, angle)->about(axis);
    // The next link is placed from the exact end of this one, so the errors of the drawing don't
    // add up. In the solution, however, each link depends on all before it.
    axis = far, side = own_side, at = at + 10 * along;
  }
}

// A gear train: each angle is proportional to the last.
void gears(drawing& d) {
  geometry *side = d.app.fixed(d.app.plane({}, y)), *floor = d.app.fixed(d.app.plane({}, z));
  variable* last = nullptr;
  while (d.has_more()) {
    const vec at = 2.0 * d.parts * x;
    geometry *axis = d.app.fixed(d.app.line(at, z)), *own_axis = d.app.line(at + d.flat(), z),
             *mark = d.app.plane(at, {-0.1, 1, 0}), *base = d.app.plane(at, z);
    d.app.set({own_axis, mark, base});
    d.app.coincident(base, floor)->aligned();
    d.app.coincident(own_axis, axis)->aligned();
    variable* turn = d.app.value_of(d.app.angle(side, mark, 0.1)->about(axis));
    // Alternating with the reciprocal, the ratios of two successive gears multiply to 1. The
    // angles thus neither grow nor fade along the train.
    const double teeth = d.parts % 2 ? 0.9 : 1 / 0.9;
    // The terms and the constant add up to zero. The first angle becomes 0.15, and so does each
    // other one: 0.15 + teeth * 0.15 - 0.15 * (1 + teeth) = 0. All are drawn at 0.1, so a
    // correction passes through the whole train.
    last ? d.app.linear({{1, turn}, {teeth, last}}, -0.15 * (1 + teeth)) : d.app.linear({{1, turn}}, -0.15);
    last = turn;
  }
}

// --- Sketches ---

// A floating outline of perpendicular lines with points at the corners.
void outline(drawing& d) {
  geometry *paper = d.app.plane({}, z), *first = nullptr, *last = nullptr;
  // Mates the geometry with the paper and returns it, so that it can wrap the call that draws it.
  const auto to_paper = [&](geometry* drawn) { return d.app.coincident(drawn, paper), drawn; };
  vec at{};
  while (d.has_more()) {
    // Odd parts run along x and even ones along y, so the outline climbs like a staircase and
    // doesn't close.
    const vec along = d.parts % 2 ? x : y;
    geometry *line = to_paper(d.app.line(at, unit(along + d.flat()))),
             *corner = to_paper(d.app.point(at + d.flat()));
    d.app.coincident(corner, line);
    if (last) {
      // A corner lies on its own line and on the one before. The first corner has only its own.
      d.app.coincident(corner, last);
      d.app.perpendicular(last, line);
    }
    if (!first) first = line;
    last = line;
    at = at + (1.0 + d.parts % 3) * along;
  }
}

// A closed polygon with given side lengths.
void polygon(drawing& d) {
  geometry* paper = d.app.fixed(d.app.plane({}, z));
  // Half of the size, as each corner comes with a side. It must not be zero, since the angle is
  // divided by it.
  const int count = d.size / 2;
  // This radius makes a side about 1 long. With 50 corners the angle is 0.126, the radius 7.96 and
  // the side 0.999.
  const double turn = 2 * std::numbers::pi / count, radius = 1 / turn;
  const auto across = [](double angle) { return vec{std::cos(angle), std::sin(angle), 0}; };
  std::vector<geometry*> corners, sides;
  for (int i = 0; i < count; ++i) {
    const vec middle = across((i + 0.5) * turn);
    corners.push_back(d.app.point(radius * across(i * turn) + d.flat()));
    sides.push_back(d.app.line(radius * middle + d.flat(), {-middle.y, middle.x, 0}));
    for (geometry* each : {corners.back(), sides.back()}) d.app.coincident(each, paper);
  }
  for (int i = 0; i < count; ++i) {
    d.app.coincident(corners[i], sides[i]);
    d.app.coincident(corners[(i + 1) % count], sides[i]);
    // The side from the last corner back to the first gets no length. It is the one that closes
    // the polygon, and its line still passes through both corners.
    if (i > 0) d.app.distance(corners[i - 1], corners[i], 2 * radius * std::sin(0.5 * turn));
  }
}

// A triangulation of points with distances.
void net(drawing& d) {
  geometry* paper = d.app.fixed(d.app.plane({}, z));
  std::vector<geometry*> made;
  std::vector<vec> places;
  const int width = 1 + static_cast<int>(std::sqrt(d.size));
  while (!d.is_full()) {
    const int i = static_cast<int>(made.size());
    // `places` holds a valid solution, and the points are drawn with a further error. The
    // distances are measured between places, so they are consistent.
    places.push_back(vec{1.0 * (i % width), 1.0 * (i / width), 0} + d.flat(0.1));
    made.push_back(d.app.point(places.back() + d.flat()));
    // These two are fixed as drawn, not at their places, so a distance between them would
    // contradict. The condition `i > 1` below leaves it out.
    if (i < 2) d.app.fixed(made.back());
    d.app.coincident(made.back(), paper);
    const auto add_distance = [&](int other) {
      d.app.distance(made[i], made[other], length(places[i] - places[other]));
    };
    if (i % width != 0 && i > 1) add_distance(i - 1);
    if (i >= width) add_distance(i - width);
    // The first point of a row has no left neighbour and takes the next one below instead. So each
    // point above the first row has two distances, just enough in the plane.
    if (i >= width && i % width == 0) add_distance(i - width + 1);
  }
}

// Rows of coins, each tangent to two of the row below.
void coins(drawing& d) {
  geometry* paper = d.app.fixed(d.app.plane({}, z));
  const int width = 2 + static_cast<int>(std::sqrt(d.size));
  std::vector<geometry*> made;
  for (int i = 0; !d.is_full(); ++i) {
    // Odd rows are shifted by one radius into the gaps of the row below.
    const int row = i / width, column = i % width, shift = row % 2;
    // Rows are the square root of 3 apart. With the shift of 1, the centres of touching coins are
    // 2 apart, twice the radius.
    geometry* coin = d.app.circle(vec{2.0 * column + shift, std::sqrt(3) * row, 0} + d.flat(), z, 1);
    d.app.coincident(coin, paper);
    d.app.radius(coin, 1);
    if (row == 0 && column > 0) d.app.tangent(coin, made[i - 1]);
    if (row > 0) d.app.tangent(coin, made[i - width]);
    // The second coin below is on the right for odd rows and on the left for even ones. Coin 3 of
    // row 1, at 7, rests on coins 3 and 4 at 6 and 8. At one end of each row this coin doesn't
    // exist, and the tangency is left out.
    if (const int beside = column + 2 * shift - 1; row > 0 && beside >= 0 && beside < width)
      d.app.tangent(coin, made[(row - 1) * width + beside]);
    made.push_back(coin);
  }
}

// A floating strip of triangles, by their corners, sides and lengths.
void triangles(drawing& d) {
  geometry* paper = d.app.fixed(d.app.plane({}, z));
  std::vector<geometry*> corners;
  // Corners alternate between the lower and the upper edge, so any three in succession form a
  // triangle.
  const auto place = [](int i) { return vec{0.5 * i, i % 2 ? 0.9 : 0.0, 0}; };
  for (int i = 0; !d.is_full(); ++i) {
    corners.push_back(d.app.point(place(i) + d.flat()));
    d.app.coincident(corners[i], paper);
    // Connects the corner with the two before it, or with as many as there are. Each connection
    // has a line of its own and a length.
    for (int k = std::max(0, i - 2); k < i; ++k) {
      const vec side = place(i) - place(k);
      geometry* line = d.app.line(place(i) + d.flat(), unit(side + d.flat()));
      d.app.coincident(line, paper);
      for (int end : {i, k}) d.app.coincident(corners[end], line);
      // The length comes from the exact places rather than from the drawn corners, so that all
      // triangles fit together.
      d.app.distance(corners[i], corners[k], length(side));
    }
  }
}

// Points in space, each with distances from the last three.
void mast(drawing& d) {
  std::vector<geometry*> joints;
  // A helix that rises by 0.5 and turns by 2 radians per joint, so neighbouring joints don't line
  // up.
  const auto place = [](int i) { return vec{std::cos(2.0 * i), std::sin(2.0 * i), 0.5 * i}; };
  for (int i = 0; !d.is_full(); ++i) {
    joints.push_back(d.app.point(place(i) + d.off()));
    // Three distances determine a joint up to its reflection in the plane of the other three. The
    // first joints have fewer, and the mast floats.
    for (int k = std::max(0, i - 3); k < i; ++k)
      d.app.distance(joints[i], joints[k], length(place(i) - place(k)));
  }
}

// Elements of a sketch: horizontal and vertical lines, corners and arcs.
struct paper {
  explicit paper(drawing& drawn_on)
      : d(drawn_on),
        sheet(d.app.fixed(d.app.plane({}, z))),
        across(d.app.fixed(d.app.line({}, x))),
        up(d.app.fixed(d.app.line({}, y))) {}

  // Returns the drawn geometry, so that the functions below can chain it.
  geometry* on(geometry* drawn) const { return d.app.coincident(drawn, sheet), drawn; }
  geometry* point(const vec& at) const { return on(d.app.point(at + d.flat(roughly))); }
  // Only the direction is constrained, by the parallel to the fixed axis. The height remains free
  // until a distance or a tangent sets it.
  geometry* horizontal(const vec& at) const {
    geometry* line = on(d.app.line(at + d.flat(roughly), unit(x + d.flat(roughly))));
    return d.app.parallel(line, across), line;
  }
  geometry* vertical(const vec& at) const {
    geometry* line = on(d.app.line(at + d.flat(roughly), unit(y + d.flat(roughly))));
    return d.app.parallel(line, up), line;
  }
  geometry* corner(const vec& at, geometry* a, geometry* b) const {
    geometry* made = point(at);
    d.app.coincident(made, a);
    d.app.coincident(made, b);
    return made;
  }
  // The radius is off by at most half of `roughly`, in proportion. It stays free here; callers add
  // a constraint for it.
  geometry* arc(const vec& at, double radius) const {
    return on(d.app.circle(at + d.flat(roughly), z, radius * (1 + d.number(0.5 * roughly))));
  }

  // Must be declared before the geometries, since their initialisers draw with it and members are
  // initialised in this order.
  drawing& d;
  // The greatest error of a coordinate. draw_rectangles replaces it before anything but the fixed
  // sheet and axes is drawn.
  double roughly = 0.01;
  geometry *sheet, *across, *up;
};

// With `are_placed`, each has distances from the last one. Otherwise they are floating.
void draw_rectangles(drawing& d, double roughly, bool are_placed) {
  paper on(d);
  on.roughly = roughly;
  // The first rectangle is measured from the axes. Only the left side moves on with each
  // rectangle; heights are always taken from the horizontal axis.
  geometry *last_left = on.up, *last_bottom = on.across;
  while (d.has_more()) {
    const vec at = in_grid(d, 4) + x + y;
    geometry *bottom = on.horizontal(at), *top = on.horizontal(at + y), *left = on.vertical(at),
             *right = on.vertical(at + 2 * x);
    on.corner(at, bottom, left);
    on.corner(at + 2 * x, bottom, right);
    on.corner(at + y, top, left);
    on.corner(at + 2 * x + y, top, right);
    d.app.distance(bottom, top, 1);
    d.app.distance(left, right, 2);
    // Without distances to others, each rectangle keeps its size but can shift in the sheet.
    if (!are_placed) continue;
    // The last side is at its drawn position, with an error of up to 0.2 in the rough model. That
    // is below 0.5, so rounding restores the whole number of the grid: 5 for the first rectangle,
    // then 4. A new row gives a step back, hence the absolute value.
    const vec from = d.parts == 1 ? vec{} : last_left->at, way = at - from;
    d.app.distance(left, last_left, std::max(0.5, std::abs(std::round(way.x))));
    d.app.distance(bottom, last_bottom, std::max(0.5, std::abs(std::round(at.y))));
    last_left = left;
  }
}
// The table of models holds plain functions of a drawing, so each variant needs a function of its
// own.
void rectangles(drawing& d) { draw_rectangles(d, 0.01, true); }
void rough_rectangles(drawing& d) { draw_rectangles(d, 0.2, true); }
void loose_rectangles(drawing& d) { draw_rectangles(d, 0.01, false); }

// Slotted holes: two half circles with tangent lines.
void slots(drawing& d) {
  const paper on(d);
  while (d.has_more()) {
    const vec at = in_grid(d, 5) + x + y;
    geometry *left = on.arc(at, 0.5), *right = on.arc(at + 2 * x, 0.5);
    d.app.radius(left, 0.5);
    // Only the left radius has a value, and the right one follows it.
    d.app.equal_radius(left, right);
    for (const double side : {-0.5, 0.5}) {
      // The lines are half a unit above and below the centres, where they touch both arcs. No
      // distance is given between the arcs, so a slot can still change its length.
      geometry* line = on.horizontal(at + side * y);
      d.app.tangent(line, left);
      d.app.tangent(line, right);
    }
    d.app.distance(left, on.up, at.x);
    d.app.distance(left, on.across, at.y);
  }
}

// Plates with rounded corners, each at a distance from the last.
void rounded(drawing& d) {
  const paper on(d);
  geometry* last = on.up;
  while (d.has_more()) {
    const vec at = 5.0 * d.parts * x + y;
    // In the order bottom, right, top, left. Arc i lies between sides i and i + 1, so the centres
    // must be listed in the matching order, from the lower right corner around to the lower left.
    geometry* sides[] = {on.horizontal(at), on.vertical(at + 3 * x), on.horizontal(at + 2 * y),
                         on.vertical(at)};
    const vec centres[] = {at + vec{2.5, 0.5, 0}, at + vec{2.5, 1.5, 0}, at + vec{0.5, 1.5, 0},
                           at + vec{0.5, 0.5, 0}};
    for (int i = 0; i < 4; ++i) {
      geometry* arc = on.arc(centres[i], 0.5);
      d.app.radius(arc, 0.5);
      d.app.tangent(arc, sides[i]);
      d.app.tangent(arc, sides[(i + 1) % 4]);
    }
    d.app.distance(sides[0], sides[2], 2);
    d.app.distance(sides[1], sides[3], 3);
    d.app.distance(sides[0], on.across, 1);
    // The first plate starts at 5 from the axis. Plates are 3 wide and repeat every 5, which
    // leaves 2 to the right side of the last.
    d.app.distance(sides[3], last, d.parts == 1 ? 5 : 2);
    last = sides[1];
  }
}

// Alternating lines and arcs, each tangent to the last.
void contour(drawing& d) {
  geometry *paper = d.app.fixed(d.app.plane({}, z)), *last = nullptr;
  double at = 0;
  while (d.has_more()) {
    // A wave of half circles with vertical segments between them.
    geometry *arc = d.app.circle(vec{at, d.parts % 2 ? 1.0 : 0.0, 0} + d.flat(), z, 1),
             *line = d.app.line(vec{at + 1, 0, 0} + d.flat(), y);
    for (geometry* each : {arc, line}) d.app.coincident(each, paper);
    d.app.radius(arc, 1);
    // Each arc touches the line before it and the one after it, at 1 to either side of its centre.
    // This makes a single long chain.
    if (last) d.app.tangent(arc, last);
    d.app.tangent(arc, line);
    last = line;
    // Twice the radius, so that the next arc touches the same line from the other side.
    at += 2;
  }
}

// --- Assemblies ---

struct box {
  // The back isn't drawn, since no model needs it.
  geometry *set, *bottom, *top, *left, *right, *front;
};
// `at` is the corner with the smallest coordinates, and the normals point outwards. An error in
// `at` shifts the box as a whole.
box add_box(drawing& d, const vec& at, const vec& size) {
  box b{nullptr,
        d.app.plane(at, -1 * z),
        d.app.plane(at + size.z * z, z),
        d.app.plane(at, -1 * x),
        d.app.plane(at + size.x * x, x),
        d.app.plane(at, -1 * y)};
  b.set = d.app.set({b.bottom, b.top, b.left, b.right, b.front});
  return b;
}

// Stacked boxes, flush on two sides.
void stack(drawing& d) {
  box last = add_box(d, {}, {1, 1, 1});
  d.app.fixed(last.set);
  while (d.has_more()) {
    const box next = add_box(d, 1.0 * d.parts * z + d.off(), {1, 1, 1});
    // Three mates on perpendicular faces leave the box no freedom, so its place follows from the
    // last one, down to the fixed box.
    d.app.coincident(next.bottom, last.top);
    d.app.coincident(next.left, last.left);
    d.app.coincident(next.front, last.front);
    last = next;
  }
}

// A linear pattern of boxes, with distances from the first.
void pattern(drawing& d) {
  const box first = add_box(d, {}, {1, 1, 1});
  while (d.has_more()) {
    const box next = add_box(d, 2.0 * d.parts * x + d.off(), {1, 1, 1});
    // Measured from the first box, so the distances grow but no box depends on the one before it.
    // The first box isn't fixed, and the pattern floats.
    d.app.distance(next.left, first.left, 2.0 * d.parts);
    d.app.coincident(next.bottom, first.bottom);
    d.app.coincident(next.front, first.front);
  }
}

// A linear pattern in which each distance from the last box equals the first one.
void equal_steps(drawing& d) {
  const box first = add_box(d, {}, {1, 1, 1});
  d.app.fixed(first.set);
  box last = first;
  variable* step = nullptr;
  while (d.has_more()) {
    const box next = add_box(d, 2.0 * d.parts * x + d.off(), {1, 1, 1});
    // The distance becomes a variable that equations can refer to.
    variable* own = d.app.value_of(d.app.distance(next.left, last.left, 2));
    // The first step is set to 2.1 and the others equal it. Boxes are drawn 2 apart, so the shift
    // grows by 0.1 with each: box 50 has to move by 5.
    step ? d.app.linear({{1, own}, {-1, step}}) : d.app.linear({{1, own}}, -2.1);
    if (!step) step = own;
    d.app.coincident(next.bottom, first.bottom);
    d.app.coincident(next.front, first.front);
    last = next;
  }
}

// Boxes with equal gaps between two fixed ones.
void equal_gaps(drawing& d) {
  const box first = add_box(d, {}, {1, 1, 1});
  d.app.fixed(first.set);
  variable* gap = nullptr;
  const auto add_gap = [&](const box& from, const box& to) {
    variable* own = d.app.value_of(d.app.distance(to.left, from.left, 2));
    // The first gap becomes the reference and gets no equation. Its value is known only through
    // the fixed boxes at both ends.
    gap ? void(d.app.linear({{1, own}, {-1, gap}})) : void(gap = own);
  };
  box last = first;
  while (d.has_more()) {
    const box next = add_box(d, 2.0 * d.parts * x + d.off(), {1, 1, 1});
    add_gap(last, next);
    d.app.coincident(next.bottom, first.bottom);
    d.app.coincident(next.front, first.front);
    last = next;
  }
  // Ten boxes make 11 steps from 0 to 20.5, measured from left side to left side, so each becomes
  // about 1.86 instead of the drawn 2. No step can be found before the last one is added, which
  // couples the whole row.
  const box end = add_box(d, (2.0 * d.parts + 0.5) * x, {1, 1, 1});
  d.app.fixed(end.set);
  add_gap(last, end);
}

// Carriages on a rail, each in contact with the last.
void rail(drawing& d) {
  box last = add_box(d, {}, {1, 1, 1});
  geometry *guide = d.app.line({}, x), *floor = d.app.plane({}, -1 * z);
  // Only the rail is fixed. The row of carriages can still slide along it as a whole.
  d.app.fixed(d.app.set({guide, floor}));
  while (d.has_more()) {
    const vec at = 1.0 * d.parts * x + d.off();
    const box next = add_box(d, at, {1, 1, 1});
    geometry* groove = d.app.line(at, x);
    // Drawn at the corner of the carriage, with the same error, and added to its set, so it moves
    // with the box.
    d.app.move_to_set(groove, next.set);
    d.app.coincident(groove, guide);
    d.app.coincident(next.bottom, floor);
    d.app.coincident(next.left, last.right);
    last = next;
  }
}

// A row of doors, each hinged to the last.
void hinges(drawing& d) {
  geometry *axis = d.app.fixed(d.app.line({}, z)), *floor = d.app.fixed(d.app.plane({}, z));
  while (d.has_more()) {
    // The first door starts at the origin, on the fixed axis, hence the parts less one.
    const vec at = 1.0 * (d.parts - 1) * x, off = d.off();
    geometry *near = d.app.line(at + off, z), *far = d.app.line(at + off + x, z),
             *base = d.app.plane(at + off, z);
    d.app.set({near, far, base});
    d.app.coincident(near, axis);
    d.app.coincident(base, floor);
    axis = far;
  }
}

// A building of posts and beams.
void frame(drawing& d) {
  // Its top is at height 0 and its left side at -10, so the distance of 10 below puts the left
  // posts at 0.
  const box ground = add_box(d, {-10, 0, -1}, {100, 100, 1});
  d.app.fixed(ground.set);
  geometry* floor = ground.top;
  while (!d.is_full()) {
    // A storey is a post of 3 and a beam of 0.2.
    const double height = 3.2 * d.parts++;
    const box left = add_box(d, height * z + d.off(), {0.2, 0.2, 3}),
              right = add_box(d, height * z + 4 * x + d.off(), {0.2, 0.2, 3}),
              beam = add_box(d, (height + 3) * z + d.off(), {4.2, 0.2, 0.2});
    for (const box& post : {left, right}) {
      d.app.coincident(post.bottom, floor);
      // The posts of all storeys align with the ground rather than with the storey below, so the
      // ground takes part in many mates.
      d.app.coincident(post.front, ground.front);
    }
    d.app.distance(left.left, ground.left, 10);
    d.app.coincident(beam.bottom, left.top);
    // Both posts are 3 high and stand on the same floor, so this repeats the mate with the left
    // one without contradiction.
    d.app.coincident(beam.bottom, right.top);
    d.app.coincident(beam.left, left.left);
    // The right post has no distance of its own. It gets its place from the beam, whose length of
    // 4.2 covers both posts.
    d.app.coincident(beam.right, right.right);
    d.app.coincident(beam.front, left.front);
    floor = beam.top;
  }
}

// A wall of bricks, each on two of the row below and flush with its neighbour.
void wall(drawing& d) {
  const box floor = add_box(d, {0, 0, -1}, {100, 1, 1});
  d.app.fixed(floor.set);
  // A brick takes about six geometries, its five faces and their set. For a size of 600 that is
  // 100 bricks in rows of 13.
  const int width = 3 + static_cast<int>(std::sqrt(d.size / 6.0));
  std::vector<box> bricks;
  for (int i = 0; !d.is_full(); ++i) {
    const int row = i / width, column = i % width;
    // Odd rows are shifted by half a brick.
    const box next = add_box(d, vec{2.0 * column + row % 2, 0, 1.0 * row} + d.off(), {2, 1, 1});
    // Only the first brick of a row refers to the floor here, and the others pass its front along.
    // Their left sides do likewise, but the first has none to match, so a row can slide
    // lengthwise.
    d.app.coincident(next.front, column > 0 ? bricks[i - 1].front : floor.front);
    if (column > 0) d.app.coincident(next.left, bricks[i - 1].right);
    d.app.coincident(next.bottom, row > 0 ? bricks[i - width].top : floor.top);
    // The tops of a row are level, so a second one below adds a redundant but consistent mate. The
    // last column has no next brick.
    if (row > 0 && column + 1 < width) d.app.coincident(next.bottom, bricks[i - width + 1].top);
    bricks.push_back(next);
  }
}

// Steps, each on top of the last and behind it.
void stairs(drawing& d) {
  const box first = add_box(d, {}, {3, 1, 1});
  d.app.fixed(first.set);
  box last = first;
  while (d.has_more()) {
    const box next = add_box(d, 1.0 * d.parts * (y + z) + d.off(), {3, 1, 1});
    d.app.coincident(next.bottom, last.top);
    // Neighbouring steps determine height and depth, while the left side is matched with the first
    // step directly.
    d.app.distance(next.front, last.front, 1);
    d.app.coincident(next.left, first.left);
    last = next;
  }
}

// Stacked boxes without fixed geometry.
void loose_stack(drawing& d) {
  box last = add_box(d, {}, {1, 1, 1});
  while (d.has_more()) {
    // Ten times the usual error. The fronts aren't mated, so each box can also slide along y.
    const box next = add_box(d, 1.0 * d.parts * z + d.off(0.1), {1, 1, 1});
    d.app.coincident(next.bottom, last.top);
    d.app.coincident(next.left, last.left);
    last = next;
  }
}

// Stacked cups.
void cups(drawing& d) {
  geometry *axis = d.app.fixed(d.app.line({}, z)), *last = d.app.fixed(d.app.plane({}, z));
  while (d.has_more()) {
    const vec at = 1.0 * d.parts * z + d.off();
    // The rim is 1 above the bottom and is the seat of the next cup, so the cups repeat every 1.
    // The first bottom rests on the plane at 0.
    geometry *wall = d.app.cone(at, z, 1, 0.3), *bottom = d.app.plane(at - z, z), *rim = d.app.plane(at, z);
    d.app.set({wall, bottom, rim});
    d.app.concentric(wall, axis);
    d.app.coincident(bottom, last);
    last = rim;
  }
}

// Washers on fixed bolts, with equal radii.
void washers(drawing& d) {
  geometry *plate = d.app.fixed(d.app.plane({}, z)), *first = nullptr;
  while (d.has_more()) {
    const vec at = in_grid(d, 3);
    geometry *bolt = d.app.fixed(d.app.line(at, z)),
             *washer = d.app.circle(at + d.off(), z, 1 + d.number(0.01));
    d.app.concentric(washer, bolt);
    d.app.coincident(washer, plate);
    // Only the first washer has a radius in numbers. All others refer to it directly and not to
    // their neighbour, so it has as many equations as there are washers.
    first ? d.app.equal_radius(washer, first) : d.app.radius(washer, 1);
    if (!first) first = washer;
  }
}

// --- Measurement ---

struct kind {
  const char* name;
  void (*draw)(drawing&);
};
// Each entry is registered as a benchmark under its name. A new model needs only a drawing
// function and a line here.
constexpr kind kinds[] = {
    {"pins", pins},
    {"bolts", bolts},
    {"rungs", rungs},
    {"mirrored_points", mirrored_points},
    {"mirrored_bodies", mirrored_bodies},
    {"mirrored_boxes", mirrored_boxes},
    {"belt", belt},
    {"parallelograms", parallelograms},
    {"strip", strip},
    {"bridges", bridges},
    {"arm", arm},
    {"gears", gears},
    {"outline", outline},
    {"polygon", polygon},
    {"net", net},
    {"coins", coins},
    {"triangles", triangles},
    {"mast", mast},
    {"contour", contour},
    {"stack", stack},
    {"pattern", pattern},
    {"equal_steps", equal_steps},
    {"equal_gaps", equal_gaps},
    {"rail", rail},
    {"hinges", hinges},
    {"frame", frame},
    {"rectangles", rectangles},
    {"rough_rectangles", rough_rectangles},
    {"loose_rectangles", loose_rectangles},
    {"slots", slots},
    {"rounded", rounded},
    {"rollers", rollers},
    {"scissors", scissors},
    {"wall", wall},
    {"stairs", stairs},
    {"loose_stack", loose_stack},
    {"cups", cups},
    {"washers", washers},
};

void grow(benchmark::State& state, const kind& kind) {
  const int n = static_cast<int>(state.range(0));
  constexpr int most_checked = 1000;
  // Sizes 100 and 1000 are checked, and the larger ones aren't.
  bool must_check = n <= most_checked;  // once, since a check takes longer than the evaluation
  for (auto _ : state) {
    drawing d(n);
    kind.draw(d);
    // Hands the drawn model to the manager before the clock starts, so that only the evaluation is
    // timed.
    d.app.system();
    const std::clock_t start = std::clock();
    d.app.evaluate();
    const double taken = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
    // Processor time, reported in place of the measured one. Drawing and checking stay out of it,
    // and the registration has to ask for manual time.
    state.SetIterationTime(taken);
    // In seconds, by the requested size. The value of the last iteration remains.
    state.counters["each"] = taken / n;
    // The exchange comes first, so later iterations skip the costly check, and large models never
    // reach it.
    if (std::exchange(must_check, false) && !d.app.satisfied()) state.SkipWithError("isn't solved");
  }
}

// The initialiser runs before main and registers all models there. The constant exists only for
// this, and its value has no meaning.
const bool are_registered = [] {
  keep_memory();
  for (const kind& each : kinds)
    benchmark::RegisterBenchmark(each.name, grow, each)
        ->RangeMultiplier(10)
        ->Range(100, 30000)
        ->UseManualTime()
        ->Unit(benchmark::kMillisecond);
  return true;
}();

}  // namespace
