/*
 * Builds small models in the test application, asks which of their constraints follow from the
 * others, and compares the answer with what geometry demands. The tests with `mated` record bodies
 * and mates in lists as they are made; find_implied() then solves the model and answers one flag
 * per mate in the order of that list, so expected results are written as positions. Some tests go
 * on to change a value, erase constraints or move bodies and evaluate again: what was called
 * implied must hold without being asked for, and must count once those it followed from are gone.
 */
#include "preproc/implied.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <vector>

#include "application/application.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/common_plane.h"

namespace {

// A rhombus in a plane, with each constraint stated twice.
struct rhombus {
  // Only corners 2 and 3 can move. They start off their distances, such as 3.66 instead of 4
  // between corners 1 and 2, so evaluating has work to do.
  rhombus() {
    auto* paper = app.fixed(app.plane({}, {0, 0, 1}));
    const vec corners[] = {{0, 0, 0}, {4, 0, 0}, {6.1, 3, 0.1}, {2, 3.1, 0}};
    for (const vec& at : corners) points.push_back(app.point(at));
    app.fixed(points[0]);
    app.fixed(points[1]);
    for (int again : {0, 1}) {
      for (int i : {2, 3}) mates[again].push_back(app.coincident(points[i], paper));
      // Starts at 1, since corners 0 and 1 are fixed 4 apart already. The remainder closes the
      // figure: i = 3 gives the side from corner 3 to corner 0.
      for (int i : {1, 2, 3}) mates[again].push_back(app.distance(points[i], points[(i + 1) % 4], 4));
    }
  }

  application app;
  std::vector<in_memory::geometry*> points;
  // Both lists have the same order, so equal positions say the same thing. The last of each is the
  // distance from corner 3 to corner 0.
  std::vector<in_memory::dimension*> mates[2];
};

TEST(implied, duplicates_take_no_freedom_and_are_still_judged) {
  rhombus drawn;
  application& app = drawn.app;
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // Two points have six coordinates; two coincidences with the paper and three distances take
  // five, which leaves one. If the copies counted too, ten would be taken from six.
  for (int i : {2, 3}) EXPECT_EQ(app.status(drawn.points[i]), HXL3_G_UNDER_DEFINED);

  // The order matters: the first statements go in before their copies, and only the copies are
  // expected to be reported.
  std::vector<HXL3_v_node*> all;
  for (const auto& some : drawn.mates)
    for (in_memory::dimension* each : some) all.push_back(app.node(each));
  const auto repeated = HXL3_find_duplicate_constraints(all);
  for (int again : {0, 1})
    for (in_memory::dimension* each : drawn.mates[again])
      EXPECT_EQ(repeated.contains(app.node(each)), again == 1);

  // With another value, it contradicts the first one, whichever that is.
  for (int changed : {0, 1}) {
    in_memory::dimension *one = drawn.mates[changed].back(), *other = drawn.mates[1 - changed].back();
    one->value = 4.5;
    app.evaluate();
    // Which of the two is held is left open. Both can't be, as one side is not 4.5 and 4 long at
    // once, and both get the status of a contradiction.
    EXPECT_FALSE(app.satisfied(one) && app.satisfied(other));
    for (auto* each : {one, other}) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED);
    one->value = 4;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }

  // The duplicate is needed now.
  app.erase(drawn.mates[0].back());
  // Sides of 4, 4, 4 and 4.5 still close, so this can be solved as soon as nothing asks for 4 on
  // the last side.
  drawn.mates[1].back()->value = 4.5;
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// Constraints between bodies, and which of them are implied.
struct mated {
  explicit mated(double resolution = 1e-8) : app(resolution) {}

  application app;
  std::vector<in_memory::geometry*> bodies;
  std::vector<in_memory::dimension*> mates;

  // Tests find a body again by its order of adding. The list may be empty; members then come later
  // through move_to_set.
  in_memory::geometry* add(std::initializer_list<in_memory::geometry*> members) {
    return bodies.emplace_back(app.set(members));
  }
  // Evaluates first, so that the solved model is judged and not the places where parts were drawn.
  // Fixed bodies are not listed as movable, but mates to them are still passed on. Call it before
  // a mate is erased, since an erased one stays in `mates`.
  std::vector<bool> find_implied() {
    app.evaluate();
    HXL3_linked_bodies linked;
    for (in_memory::geometry* body : bodies)
      if (!body->is_fixed) linked.bodies.push_back(app.node(body));
    for (in_memory::dimension* mate : mates) linked.constraints.push_back(app.node(mate));
    HXL3_common_planes planes;
    const HXL3_implied implied = HXL3_find_implied(linked, planes);
    std::vector<bool> found;
    for (in_memory::dimension* mate : mates) found.push_back(implied.contains(app.node(mate)));
    return found;
  }
};

// Washers on each other, all about one axis. Only the last constraints close the loop.
TEST(implied, constraints_close_a_loop) {
  mated model;
  application& app = model.app;
  std::vector<in_memory::geometry*> axes, faces;
  for (int i = 0; i < 5; ++i) {
    axes.push_back(app.cylinder(1.0 * i * z, z, 1));
    // One face looks the other way, so that the sum of the distances must come out right whatever
    // the sides of the planes.
    faces.push_back(app.plane(1.0 * i * z, i == 2 ? -z : z));
    model.add({axes[i], faces[i]});
  }
  for (int i = 0; i < 5; ++i) {
    // The last step leads from washer 4 back to washer 0, whose faces are 1 + 1 + 1 + 1 = 4 apart.
    const int next = (i + 1) % 5;
    model.mates.push_back(app.concentric(axes[i], axes[next]));
    model.mates.push_back(app.distance(faces[i], faces[next], next == 0 ? 4 : 1));
  }
  const std::vector<bool> found = model.find_implied();
  // Each step adds two mates, so 8 and 9 are the concentric and the distance of the step that
  // closes the loop.
  for (std::size_t i = 0; i < found.size(); ++i) EXPECT_EQ(found[i], i >= 8) << i;

  // Whether it holds is judged all the same.
  model.mates.back()->value = 4.5;
  app.evaluate();
  EXPECT_FALSE(app.satisfied());
  // The first gap grows by the half that was lacking: 1.5 + 1 + 1 + 1 = 4.5.
  model.mates[1]->value = 1.5;
  app.evaluate();
  EXPECT_TRUE(app.satisfied());

  // Without one of the others, it is needed.
  app.erase(model.mates[1]);
  // The gap between washers 0 and 1 is free now. The other three take 3 of the 6, and it can take
  // up the rest.
  model.mates.back()->value = 6;
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// Three bodies about one axis. The third angle is implied if it is the sum of the others.
TEST(implied, angles_add_up_about_one_axis) {
  // 1.1 is 0.4 + 0.7, so it follows. 0.8 is neither that sum nor the difference 0.3: such an angle
  // contradicts the others, and must not be called implied.
  for (const double last : {1.1, 0.8}) {
    mated model;
    application& app = model.app;
    std::vector<in_memory::geometry*> pins, faces;
    for (const double turned : {0.0, 0.4, 1.1}) {
      pins.push_back(app.line({}, z));
      faces.push_back(app.plane({}, {std::cos(turned), std::sin(turned), 0}));
      model.add({pins.back(), faces.back()});
    }
    for (int i : {1, 2}) model.mates.push_back(app.coincident(pins[i], pins[i - 1]));
    model.mates.push_back(app.angle(faces[0], faces[1], 0.4));
    model.mates.push_back(app.angle(faces[1], faces[2], 0.7));
    model.mates.push_back(app.angle(faces[0], faces[2], last));
    const std::vector<bool> found = model.find_implied();
    for (std::size_t i = 0; i < found.size(); ++i) EXPECT_EQ(found[i], i == 4 && last > 1) << i << last;
  }
}

// Two bolts determine how two plates are placed relative to each other, and so the place of the third one.
// Bolts that nearly coincide don't.
TEST(implied, lines_follow_from_two_others) {
  // The third hole is 6 away. With bolts 0.1 apart, an error in where they are would be 60 times
  // as large there, so nothing should be concluded from them.
  for (const double apart : {10.0, 0.1}) {
    mated model;
    application& app = model.app;
    auto *base = model.add({}), *plate = model.add({});
    for (const vec& at : {vec{}, apart * x, 6 * y}) {
      auto *lower = app.line(at, z), *upper = app.line(at, z), *bolt = app.line(at, z);
      app.move_to_set(lower, base);
      app.move_to_set(upper, plate);
      model.add({bolt, app.plane(at, z)});
      model.mates.push_back(app.coincident(bolt, lower));
      model.mates.push_back(app.coincident(bolt, upper));
    }
    const std::vector<bool> found = model.find_implied();
    // Bolt i adds mates 2i and 2i + 1. The third bolt needs mate 4 to be placed in the base; only
    // mate 5, to the plate, can follow.
    for (std::size_t i = 0; i < found.size(); ++i) EXPECT_EQ(found[i], i == 5 && apart > 1) << i << apart;
  }
}

// Two plates that share two axes can only slide along these. That follows also at the tolerance of most
// hosts.
TEST(implied, directions_follow_from_two_lines) {
  for (const double resolution : {1e-8, 1e-3}) {
    mated model(resolution);
    application& app = model.app;
    // Has a part along each axis, so it is neither along the shared lines nor square to them.
    const vec slope = unit(x + 2 * y + 3 * z);
    for (const bool is_upper : {false, true}) {
      // The two differ in kind and point opposite ways. Only their directions have to agree, as
      // sliding along z changes places but no direction.
      in_memory::geometry* slanted = is_upper ? app.plane(x, -slope) : app.line(x, slope);
      model.add({app.line({}, z), app.line(4 * x, z), slanted});
    }
    const auto& lower = model.bodies[0]->members;
    const auto& upper = model.bodies[1]->members;
    for (int i : {0, 1}) model.mates.push_back(app.coincident(lower[i], upper[i]));
    model.mates.push_back(app.parallel(lower[2], upper[2]));
    EXPECT_EQ(model.find_implied(), std::vector({false, false, true})) << resolution;
  }
}

// The jaw of a vice and its spindle were read from a file. So the two axes of the spindle are one, and faces
// at right angles, only within a hundredth of the resolution.
TEST(implied, constraints_may_have_rounding_errors) {
  mated model(1e-6);
  application& app = model.app;
  // The second axis is shifted by 1e-8 each along y and z, where the resolution is 1e-6.
  const vec off = 1e-8 * (y + z), lean = 1e-11 * (x + y - z);
  // The same error is added to each normal before it is made a unit vector. So the first two faces
  // of the jaw are no longer quite square: their normals have a product of about 2e-11 instead of
  // 0.
  const auto add = [&](const vec& direction_error) {
    const auto along = [&](const vec& axis) { return unit(axis + direction_error); };
    model.add(
        {app.plane({}, along(x)), app.plane({}, along(y)), app.plane({}, along(z)), app.line(5 * z, x)});
    return model.bodies.back()->members;
  };
  const auto base = add({}), jaw = add(lean);
  auto *at_base = app.line(5 * z, x), *at_jaw = app.line(5 * z + off, unit(x + lean));
  model.add({at_base, at_jaw, app.point({1, 2, 3})});
  for (const int i : {0, 1, 2}) model.mates.push_back(app.coincident(base[i], jaw[i]));
  model.mates.push_back(app.coincident(at_base, base[3]));
  model.mates.push_back(app.coincident(at_jaw, jaw[3]));
  // Three faces hold the jaw to the base, and the fourth mate puts the spindle on the axis of the
  // base. Its other axis is then in the jaw already, up to the errors above.
  EXPECT_EQ(model.find_implied(), std::vector({false, false, false, false, true}));
}

// Each case answers the constraint that is implied. Without it, the model has the same solution.
TEST(implied, constraints_carry_over_to_coincident_geometry) {
  using in_memory::dimension;
  using in_memory::geometry;
  struct sketch : mated {
    // Neither this point nor its distance goes into the lists, so they are not among what the
    // cases compare.
    sketch() {
      app.distance(app.point(9 * x), paper, 1);
    }  // so that there are more than two bodies, which would move together
    geometry* paper = app.fixed(app.plane({}, z));
    // Hides the add() of `mated`, which makes a set: here each geometry is a body of its own.
    geometry* add(geometry* g) { return bodies.emplace_back(g); }
    geometry* on_paper(geometry* g) { return ask(app.coincident(g, paper)), add(g); }
    dimension* ask(dimension* d) { return mates.emplace_back(d); }
    // A line along y starts a little askew and has to be turned by evaluating; one along x keeps
    // its direction.
    geometry* line(const vec& at, const vec& along) { return on_paper(app.line(at, unit(along + 0.05 * x))); }
  };
  struct {
    const char* what;
    // Called once for each of two sketches, so it must add the same things in the same order both
    // times.
    std::function<dimension*(sketch&)> build;
  } const cases[] = {
      {"a line touches a circle and the cylinder about it",
       [](sketch& m) {
         geometry *edge = m.app.fixed(m.app.line({1, 0, 2}, y)),
                  *pipe = m.add(m.app.cylinder({0.1, 0.05, 0}, unit(z + 0.1 * x), 1.05)),
                  *rim = m.add(m.app.circle({0, 0.1, 2.1}, unit(z - 0.05 * x), 1));
         // The implied one comes first here. A rim on the pipe that touches the edge makes the
         // pipe touch it, but a rim on a touching pipe may still lie at another height.
         dimension* told = m.ask(m.app.tangent(pipe, edge));
         m.ask(m.app.coincident(rim, pipe));
         m.ask(m.app.tangent(rim, edge));
         return told;
       }},
      {"a plane touches two balls that are one",
       [](sketch& m) {
         geometry *ball = m.add(m.app.sphere({0, 0.05, 1.1}, 1)),
                  *other = m.add(m.app.sphere({0.1, 0, 0.9}, 1));
         m.ask(m.app.tangent(ball, m.paper));
         m.ask(m.app.coincident(ball, other));
         // Either tangency would follow from the other; the later one is expected to be told.
         return m.ask(m.app.tangent(other, m.paper));
       }},
      {"a point is on a line of the sketch",
       [](sketch& m) {
         geometry *edge = m.line({}, x), *corner = m.add(m.app.point({2, 0.1, 0.1}));
         // The reverse doesn't hold: a point on the paper need not be on the edge, whereas the
         // edge lies in the paper by its own mate.
         dimension* told = m.ask(m.app.coincident(corner, m.paper));
         m.ask(m.app.coincident(corner, edge));
         return told;
       }},
      {"three right angles of a sketch leave the fourth no choice",
       [](sketch& m) {
         geometry* const edges[] = {m.line({}, x), m.line({4, 0, 0}, y), m.line({0, 3, 0}, x), m.line({}, y)};
         for (int i = 0; i < 3; ++i) m.ask(m.app.perpendicular(edges[i], edges[i + 1]));
         // In a plane, edges 0 and 2 are both square to edge 1 and so parallel, and edge 3 is
         // square to both. In space this would not follow.
         return m.ask(m.app.perpendicular(edges[3], edges[0]));
       }},
      {"distances of a sketch add up",
       [](sketch& m) {
         geometry* const edges[] = {m.line({}, x), m.line({0, 3, 0}, x), m.line({0, 5, 0}, x)};
         m.ask(m.app.distance(edges[0], edges[1], 3));
         m.ask(m.app.distance(edges[1], edges[2], 2));
         // Distances of 3 and 2 could also leave 1. The edges are drawn at 0, 3 and 5, which puts
         // the second one between the others.
         return m.ask(m.app.distance(edges[0], edges[2], 5));
       }},
      {"a length leads to two points that are one",
       [](sketch& m) {
         geometry *end = m.add(m.app.point({5.1, 0, 0})), *other = m.add(m.app.point({5, 0.1, 0})),
                  *start = m.app.fixed(m.app.point({}));
         m.ask(m.app.distance(start, end, 5));
         m.ask(m.app.coincident(end, other));
         return m.ask(m.app.distance(start, other, 5));
       }},
      {"an angle leads to two parallel lines",
       [](sketch& m) {
         geometry *one = m.add(m.app.line({}, unit(x + y))), *other = m.add(m.app.line(z, unit(x + 1.1 * y)));
         geometry* start = m.app.fixed(m.app.line({}, x));
         m.ask(m.app.angle(start, one, 0.25 * std::numbers::pi));
         m.ask(m.app.parallel(one, other));
         return m.ask(m.app.angle(start, other, 0.25 * std::numbers::pi));
       }},
  };
  for (const auto& [what, build] : cases) {
    SCOPED_TRACE(what);
    sketch with, without;
    const dimension* told = build(with);
    // Erased before anything is evaluated, so it can't have had a part in the solution that is
    // compared below.
    without.app.erase(build(without));
    without.app.evaluate();
    const std::vector<bool> found = with.find_implied();
    for (std::size_t i = 0; i < found.size(); ++i) EXPECT_EQ(found[i], with.mates[i] == told) << i;
    EXPECT_TRUE(with.app.satisfied());
    // Both sketches were built alike, so equal positions are the same body. Only places are
    // compared, not directions.
    for (std::size_t i = 0; i < with.bodies.size(); ++i)
      EXPECT_LT(length(with.bodies[i]->at - without.bodies[i]->at), 1e-6) << i;
  }
}

// Bodies that fit into each other, with random constraints. They are moved without the implied ones.
TEST(implied, constraints_hold_wherever_the_others_do) {
  // The fixed seed gives the same numbers in each run, so a failing model can be found again by
  // its number.
  std::mt19937 random(1);
  const auto any = [&random](int n) { return static_cast<int>(random() % n); };
  const auto number = [&random](double by) { return std::uniform_real_distribution(-by, by)(random); };
  int told = 0;
  for (int model_number = 0; model_number < 60; ++model_number) {
    mated model;
    application& app = model.app;
    const vec ways[] = {x, y, z, unit(x + y + 2 * z)};
    vec places[4];
    for (vec& each : places) each = vec{number(3), number(3), number(3)};
    std::vector<std::vector<in_memory::geometry*>> parts;  // lines, planes and points of each body
    for (int body = 0; body < 4; ++body) {
      parts.emplace_back();
      in_memory::geometry* set = model.add({});
      for (int i = 0; i < 12; ++i) {
        // The four bodies get equal parts, so each mate between equal parts holds at the start.
        // The shift by i / 4 gives a plane another direction than the line at its place: at place
        // 1, part 1 is along y and part 5 has normal z.
        const vec &at = places[i % 4], &way = ways[(i + i / 4) % 4];
        parts[body].push_back(i < 4 ? app.line(at, way) : i < 8 ? app.plane(at, way) : app.point(at));
        app.move_to_set(parts[body][i], set);
      }
    }
    for (int i = 0; i < 12; ++i) {
      const int first = any(4), part = any(12);
      // Adds 1 to 3 before taking the remainder, so a body is never mated to itself.
      in_memory::geometry *a = parts[first][part], *b = parts[(first + 1 + any(3)) % 4][part];
      // Points, from 8 on, have no direction that could be parallel.
      model.mates.push_back(part < 8 && any(3) == 0 ? app.parallel(a, b) : app.coincident(a, b));
    }
    const std::vector<bool> implied = model.find_implied();
    struct pair {
      in_memory::geometry *a, *b;
      bool is_place;
    };
    std::vector<pair> left_out;
    for (std::size_t i = 0; i < implied.size(); ++i) {
      if (!implied[i]) continue;
      const in_memory::dimension& mate = *model.mates[i];
      // Copied before erasing, since `mate` refers to the dimension that goes away.
      left_out.push_back({mate.first.on, mate.second.on, mate.type != HXL3_PARALLEL});
      app.erase(model.mates[i]);
    }
    for (in_memory::geometry* body : model.bodies) {
      // The last component keeps the vector from being zero, which could not be made a unit
      // vector.
      const vec axis = unit(vec{number(1), number(1), 1.1});
      app.move_and_evaluate(body, motion::translation({number(1), 0, number(1)}) *
                                      motion::rotation(places[0], axis, number(0.3)));
    }
    // Where the remaining constraints were not met, nothing can be said about those that should
    // follow from them.
    if (!app.satisfied()) continue;
    for (const auto& [a, b, is_place] : left_out) {
      ++told;
      const vec way = b->at - a->at;
      const bool is_point = a->type == HXL3_POINT;
      EXPECT_LT(is_point ? 0 : length(cross(a->along, b->along)), 1e-6) << model_number;
      // Planes may differ by a shift within themselves and lines by one along themselves, so only
      // the part of the way across counts. For a parallel mate the gap is not judged at all.
      const double gap = is_point                ? length(way)
                         : a->type == HXL3_PLANE ? std::abs(dot(way, a->along))
                                                 : length(cross(way, a->along));
      EXPECT_LT(is_place ? gap : 0, 1e-5) << model_number;
    }
  }
  // Without this, the test would also pass if nothing were ever found implied.
  EXPECT_GT(told, 60);
}

}  // namespace
