/*
 * Checks how the solver constrains curves and surfaces, by building small models through the host
 * and measuring where their parts end up. A test creates bodies with geometry, fixes some, adds
 * constraints and then solves or drags. Shapes are plain functions that return a position with its
 * derivatives. Most results are judged without asking the solver: the same functions are evaluated
 * again, at the present position of their body where that has moved, and the least error over the
 * parameter range must be almost zero. Other tests check what the host collected in its reports,
 * or how often an object was moved.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "host/host.h"

namespace {

constexpr double pi = std::numbers::pi;

// The point comes first, then the first and second derivatives by t. They have to agree with each
// other, so a change to the radius of 2 must be made in all three.
curve_place helix(double t) {
  const double c = std::cos(t), s = std::sin(t);
  return {{2 * c, 2 * s, t}, {-2 * s, 2 * c, 1}, {-2 * c, -2 * s, 0}};
}
curve_place arch(double t) { return {{t, 0, 4 - t * t}, {1, 0, -2 * t}, {0, 0, -2}}; }
// After the point come the derivatives by u and by v, then the second ones by uu, uv and vv. The
// mixed one is empty because no term contains both u and v.
surface_place saddle(double u, double v) {
  return {{u, v, 0.2 * (u * u - v * v)}, {1, 0, 0.4 * u}, {0, 1, -0.4 * v}, {0, 0, 0.4}, {}, {0, 0, -0.4}};
}

// The least value of a function on a rectangle, by repeated sampling of a grid that gets finer.
template <typename Function>
double least(Function function, double u1, double u2, double v1 = 0, double v2 = 0) {
  // The result is the function's value at some sample, so it is never below the true least value.
  // A valley narrower than the first spacing can be missed, and then a test for a small error
  // fails rather than passes.
  constexpr int steps = 40;
  double best = function(u1, v1), at_u = u1, at_v = v1;
  // The next window reaches five of the present spacings to both sides of the best sample. For a
  // range of 0 to 6, the spacing starts at 0.15, the second window reaches 0.75 to each side, and
  // the search ends after 15 rounds.
  for (double size_u = u2 - u1, size_v = v2 - v1; std::max(size_u, size_v) > 1e-12;
       size_u /= 8, size_v /= 8) {
    // The corner is computed before the loops because these change at_u and at_v while they run.
    const double from_u = at_u - size_u, from_v = at_v - size_v;
    // The middle sample, i = 40, is the best one so far. A range without extent in v, as for
    // curves, needs a single j.
    for (int i = 0; i <= 2 * steps; ++i)
      for (int j = 0; j <= (size_v == 0 ? 0 : 2 * steps); ++j) {
        // In the first round the window is centred on u1, so half of its samples fall outside and
        // are clamped to u1.
        const double u = std::clamp(from_u + i * size_u / steps, u1, u2);
        const double v = std::clamp(from_v + j * size_v / steps, v1, v2);
        if (function(u, v) >= best) continue;
        best = function(u, v);
        at_u = u;
        at_v = v;
      }
  }
  return best;
}

// The result is positive on the side to which the plane's normal points. It is a length only if
// that normal has length 1.
double height(const object& plane, const vec& p) { return dot(p - plane.at, plane.along); }

// A tangent line of the wave mostly also crosses it, and a search may begin at the crossing.
TEST(curves, keep_a_contact_that_was_drawn) {
  const auto wave = [](double t) {
    return curve_place{{t, std::sin(t), 0}, {1, std::cos(t), 0}, {0, -std::sin(t), 0}};
  };
  for (int i = 1; i < 20; ++i) {
    host cad;
    object *const wall = cad.body(), *const rod = cad.body();
    cad.fix(wall);
    const curve_place at = wave(0.5 * i);
    // The line is exactly tangent already, but its base point lies away from the contact, so the
    // contact cannot simply be read from the base point.
    object* const line = cad.line(rod, at.point + 0.7 * at.first, unit(at.first));
    cad.constrain(ZYR_CODE_TANGENCY, line, cad.curve(wall, 0, 10, wave));
    cad.solve();
    EXPECT_TRUE(cad.reported.empty()) << i;
    // A move would mean that the solver left the drawn contact for another one.
    EXPECT_EQ(line->n_moves, 0) << i;
  }
}

// The curve has moved before the constraint is added. The host still evaluates it at its first position.
TEST(curves, are_constrained_at_their_present_position) {
  const struct {
    const char* what;
    ZYR_code_cst code;
    double value;
    object* (*other)(host& cad, object* owner);
    // Gives zero where the constraint holds at the curve point p. Conditions are added up as
    // absolute values, so that all of them must hold at the same parameter.
    double (*off)(const object& other, const vec& p, const vec& tangent);
  } table[] = {
      {"a bead on a wire", ZYR_CODE_COINCIDENCE, 0,
       [](host& cad, object* o) {
         return cad.point(o, {0, 3, 2});
       },
       [](const object& other, const vec& p, const vec&) { return length(p - other.at); }},
      {"a lamp beside it", ZYR_CODE_DISTANCE, 1.5,
       [](host& cad, object* o) {
         return cad.point(o, {0, 3, 2});
       },
       [](const object& other, const vec& p, const vec& tangent) {
         // The distance alone would not do: a lamp only 1 away from the wire also has points of
         // the wire at 1.5. The second term demands that the connection to the lamp is
         // perpendicular to the wire.
         return std::abs(length(p - other.at) - 1.5) + std::abs(dot(unit(tangent), p - other.at));
       }},
      {"a board that touches it", ZYR_CODE_TANGENCY, 0,
       [](host& cad, object* o) {
         return cad.plane(o, {0, 3, 2}, {0.2, 1, 0.1});
       },
       [](const object& other, const vec& p, const vec& tangent) {
         // The first term is also zero where the curve merely crosses the plane. The second one is
         // zero only if the tangent lies parallel to the plane.
         return std::abs(height(other, p)) + std::abs(dot(unit(tangent), other.along));
       }},
  };
  for (const auto& [what, code, value, make, off] : table) {
    host cad;
    object *wall = cad.body(), *wire = cad.body(), *thing = cad.body();
    object* curve = cad.curve(wire, 0, 6, helix);
    cad.fix(wall);
    // These two constraints carry the start of the helix from (2, 0, 0) to (9, 9, 9) and tilt its
    // axis direction from z to (0, 1, 1), so the curve is both shifted and turned.
    cad.coincide(cad.point(wire, {2, 0, 0}), cad.point(wall, {9, 9, 9}));
    cad.coincide(cad.line(wire, {2, 0, 0}, {0, 0, 1}), cad.line(wall, {9, 9, 9}, {0, 1, 1}));
    EXPECT_TRUE(cad.solve()) << what;
    // With the wall and the wire fixed, only the thing is left to satisfy the next constraint.
    cad.fix(wire);
    object* other = make(cad, thing);
    cad.constrain(code, other, curve)->dimension->value(value);
    cad.solve();
    EXPECT_TRUE(cad.reported.empty() && cad.ignored.empty()) << what;
    EXPECT_EQ(other->n_moves, 1) << what;
    // The second parameter is unused but needed, because least passes two. The point takes the
    // whole motion of the curve, while the tangent is a direction and is only turned.
    const auto error = [&](double t, double) {
      const curve_place at = curve->curve(t);
      return off(*other, curve->moved(at.point), curve->moved.turn(at.first));
    };
    EXPECT_LT(least(error, 0, 6), 1e-5) << what;
  }
}

// Both ends are fixed, and the constraint is satisfied.
TEST(curves, satisfy_constraints_between_fixed_parts) {
  host cad;
  object *const frame = cad.body(), *const bead = cad.body();
  cad.fix(frame);
  cad.fix(bead);
  // The third body is free, and its plane has to come from z = 5 to z = 0. The first solve thus
  // has work to do before the constraint between the fixed parts is added.
  cad.coincide(cad.plane(frame, {}, {0, 0, 1}), cad.plane(cad.body(), {3, 4, 5}, {0, 0, 1}));
  EXPECT_TRUE(cad.solve());
  cad.coincide(cad.point(bead, helix(1).point), cad.curve(frame, 0, 6, helix));
  cad.solve();
  EXPECT_TRUE(cad.reported.empty());
}

// The host undoes its own motion and that of the solve. The next solve must move nothing.
TEST(curves, are_constrained_after_the_host_has_undone_motions) {
  host cad;
  setMODE_SOLVE(1);
  object *const wire = cad.body(), *const bead = cad.body();
  object* const hole = cad.point(bead, helix(1).point);
  cad.coincide(hole, cad.curve(wire, 0, 6, helix));
  const auto is_solved = [&cad] {
    cad.solve();
    return cad.reported.empty();
  };
  // The element and the host's own object receive the same translation, since otherwise their
  // positions would disagree. The matrix holds the shift in its last column.
  const auto put = [](object* body, const vec& by) {
    double matrix[4][4] = {{1, 0, 0, by.x}, {0, 1, 0, by.y}, {0, 0, 1, by.z}, {0, 0, 0, 1}};
    body->element->move_opt(matrix);
    body->move(motion::translation(by));
  };
  EXPECT_TRUE(is_solved());
  put(wire, {0, 0, 3});
  EXPECT_TRUE(is_solved());
  // The shift contains the motions of the solves as well as the 3 from above, so both are taken
  // back at once.
  put(wire, -wire->moved.shift);
  put(hole, -hole->moved.shift);
  // Makes sure that the point is back where it was drawn, on the helix at t = 1, before the last
  // solve is judged.
  EXPECT_LT(length(hole->at - helix(1).point), 1e-9);
  EXPECT_TRUE(is_solved());
}

TEST(curves, of_a_chain_form_one_curve) {
  const auto straight = [](double t) { return curve_place{{t, 0, 0}, {1, 0, 0}, {}}; };
  const auto round = [](double t) {  // traversed backwards towards the corner
    const double c = std::cos(t), s = std::sin(t);
    return curve_place{{5 + s, 1 - c, 0}, {c, s, 0}, {-s, c, 0}};
  };
  // This piece starts at (6, 9, 0) and reaches the end of the bend, (6, 1, 0), at t = 8. The chain
  // therefore gives its range as 8 to 0, against the direction of its derivative.
  const auto upwards = [](double t) { return curve_place{{6, 9 - t, 0}, {0, -1, 0}, {}}; };
  // Each start is closest to a different piece: the first line, the bend, and the last line. All
  // lie 1 above the plane of the chain.
  for (const vec& start : {vec{2, -1, 1}, vec{6, 0, 1}, vec{7, 6, 1}}) {
    host cad;
    object *track = cad.body(), *train = cad.body();
    object* rail = cad.chain(track, {{0, 5, straight}, {0, pi / 2, round}, {8, 0, upwards}});
    object* wheel = cad.point(train, start);
    cad.fix(track);
    cad.coincide(wheel, rail);
    cad.solve();
    EXPECT_TRUE(cad.reported.empty());
    // One parameter from 0 to 8 serves all three pieces. It is clamped to 5 and to pi / 2 for the
    // shorter ones, so that no point beyond their ends counts as part of the chain.
    const auto off = [&](double t, double) {
      return std::min({length(straight(std::min(t, 5.0)).point - wheel->at),
                       length(round(std::min(t, pi / 2)).point - wheel->at),
                       length(upwards(t).point - wheel->at)});
    };
    EXPECT_LT(least(off, 0, 8), 1e-5);
  }
}

// The parameter is the length travelled from the first point. The second point gives only the
// direction, so the caller's range must end at the distance between them.
curve_function straight(vec from, vec to) {
  const vec along = unit(to - from);
  // The values are captured by copy because the function outlives the arguments.
  return [=](double t) { return curve_place{from + t * along, along, {}}; };
}

// An arc in a plane of constant z, with the angle as its parameter. The first derivative is the
// radius vector turned by 90 degrees, so its length is the radius and not 1.
curve_function bend(vec centre, double radius) {
  return [=](double t) {
    const vec out = {radius * std::cos(t), radius * std::sin(t), 0}, on = {-out.y, out.x, 0};
    return curve_place{centre + out, on, -out};
  };
}

TEST(curves, place_a_pin_at_the_nearest_point) {
  for (const vec& start : {vec{-8, 1, 0}, vec{7, -2, 0}, vec{11, 9, 0}}) {
    host cad;
    object *plate = cad.body(), *pin = cad.body(), *centre = cad.point(pin, start);
    cad.fix(plate);
    cad.coincide(centre, cad.chain(plate, {{0, 20, straight({-10, 0, 0}, {10, 0, 0})},
                                           {0, 20, straight({10, 0, 0}, {10, 20, 0})}}));
    cad.solve();
    // Only the third start has y above 5, and it belongs to the upright line at x = 10. The others
    // drop onto the line y = 0.
    const vec nearest = start.y > 5 ? vec{10, start.y, 0} : vec{start.x, 0, 0};
    EXPECT_LT(length(centre->at - nearest), 1e-5) << start.x;
  }
}

// A pin is dragged around a whole slot, past every joint, in both directions.
TEST(curves, let_a_dragged_pin_follow_a_slot) {
  const vec a = {-3, -2, 0}, b = {3, -2, 0}, c = {3, 2, 0}, d = {-3, 2, 0};
  // Both slots are closed and share the corners a to d. The half circles join the lines smoothly,
  // whereas the direction jumps by 90 degrees at each corner of the frame.
  const std::vector<host::piece> oblong = {{0, 6, straight(a, b)},
                                           {-pi / 2, pi / 2, bend({3, 0, 0}, 2)},
                                           {0, 6, straight(c, d)},
                                           {pi / 2, 3 * pi / 2, bend({-3, 0, 0}, 2)}},
                                 frame = {{0, 6, straight(a, b)},
                                          {0, 4, straight(b, c)},
                                          {0, 6, straight(c, d)},
                                          {0, 4, straight(d, a)}};
  for (const auto& slot : {oblong, frame})
    for (const int sense : {1, -1}) {
      host cad;
      object *plate = cad.body(), *pin = cad.body();
      cad.fix(plate);
      // The tens of i select the piece and the units a tenth of its range. In the oblong, 15 is
      // the middle of the first bend, (5, 0, 0).
      const auto place = [&slot](int i) {
        const auto& [t1, t2, curve] = slot[i / 10];
        return curve(t1 + (i % 10) * (t2 - t1) / 10).point;
      };
      object* centre = cad.point(pin, place(5));
      cad.coincide(centre, cad.chain(plate, slot));
      ASSERT_TRUE(cad.solve());
      for (int i = 1; i <= 40; ++i) {
        // Counting from 45 instead of 5 keeps the index from becoming negative: backwards, the
        // last step gives (45 - 40) % 40 = 5, the starting place again.
        const vec next = place((45 + sense * i) % 40);
        cad.drag({pin}, motion::translation(next - place((45 + sense * (i - 1)) % 40)));
        EXPECT_LT(length(centre->at - next), 1e-5) << i << ' ' << sense;
      }
      cad.end_drag();
    }
}

TEST(curves, keep_a_dragged_pin_at_their_end_until_the_hand_returns) {
  host cad;
  object *plate = cad.body(), *pin = cad.body(), *centre = cad.point(pin, {18, 0, 0});
  cad.fix(plate);
  cad.coincide(centre, cad.chain(plate, {{0, 20, straight({0, 0, 0}, {20, 0, 0})}}));
  const auto drag = [&](double by, double to) {
    for (int i = 0; i < 5; ++i) cad.drag({pin}, motion::translation({by, 0, 0}));
    EXPECT_LT(length(centre->at - vec{to, 0, 0}), 1e-5) << to;
  };
  cad.solve();
  // The hand goes from 18 to 23, 28, 23 and back to 18, while the pin has to stay at 20 until the
  // hand is on the rail again. The steps beyond the end therefore must not be forgotten, or the
  // pin would return too early.
  drag(1, 20);
  drag(1, 20);
  drag(-1, 20);
  drag(-1, 18);
  cad.end_drag();
}

// On both sides of the corner. On the inner side, both walls are equally close; on the outer side, the part
// has to move around the corner.
TEST(curves, let_a_part_at_a_distance_pass_a_corner) {
  for (const bool is_ball : {false, true})
    for (const double side : {1.5, -1.5}) {
      host cad;
      object *plate = cad.body(), *part = cad.body();
      cad.fix(plate);
      object* rail = cad.chain(
          plate, {{0, 20, straight({-20, 0, 0}, {0, 0, 0})}, {0, 20, straight({0, 0, 0}, {0, 20, 0})}});
      const vec start{-5, side, 0};
      // A ball of radius 1.5 that touches the rail and a point at distance 1.5 have the same path
      // for their centre, so one expectation serves both.
      object* centre = is_ball ? cad.sphere(part, start, 1.5) : cad.point(part, start);
      // Keeps the centre in the plane of the rail, where it can pass the corner only on its own
      // side or around it.
      cad.coincide(cad.plane(plate, {0, 0, 0}, {0, 0, 1}), cad.plane(part, start, {0, 0, 1}));
      is_ball ? cad.constrain(ZYR_CODE_TANGENCY, centre, rail) : cad.distance(centre, rail, 1.5);
      cad.solve();
      for (int i = 0; i < 10; ++i) cad.drag({part}, motion::translation({0.5, 0, 0}));
      for (int i = 0; i < 10; ++i) cad.drag({part}, motion::translation({0, 1, 0}));
      cad.end_drag();
      cad.solve();
      // The hand ends at x = 0 and y = 10 + side. The upright wall then holds the centre at x =
      // -1.5 on the inner side, and at x = 1.5 on the outer side.
      EXPECT_LT(length(centre->at - vec{-side, 10 + side, 0}), 1e-5) << is_ball << side;
    }
}

// The parameter of the bend is an angle, so the parameter range of the chain is short there.
TEST(curves, keep_a_distance_on_a_bend) {
  host cad;
  object *plate = cad.body(), *lamp = cad.body();
  cad.fix(plate);
  object* rail = cad.chain(plate, {{0, 20, straight({-20, -10, 0}, {0, -10, 0})},
                                   {-pi / 2, 0, bend({0, 0, 0}, 10)},
                                   {0, 20, straight({10, 0, 0}, {10, 20, 0})}});
  object* bulb = cad.point(lamp, {11.5, 0, 0});
  cad.distance(bulb, rail, 1.5);
  cad.solve();
  for (int i = 0; i < 8; ++i) {
    cad.drag({lamp}, motion::translation({0, -0.3, 0}));
    // The bulb starts beside the joint at (10, 0, 0) and is pulled down onto the bend. There, 1.5
    // outside of a radius of 10 means 11.5 from the origin.
    EXPECT_NEAR(length(bulb->at), 11.5, 1e-5) << i;
  }
  cad.end_drag();
}

curve_place wave(double t) { return {{t, std::sin(t), 0}, {1, std::cos(t), 0}, {0, -std::sin(t), 0}}; }

// The line also crosses the wave, or almost, at other parameters.
TEST(curves, are_checked_at_the_contact_of_the_solve) {
  for (int i = 0; i < 20; ++i) {
    host cad;
    object *const frame = cad.body(), *const rod = cad.body();
    cad.fix(frame);
    cad.constrain(ZYR_CODE_TANGENCY, cad.line(rod, {0.5 * i, 1, -1}, {1, 0.1 * i - 1, 0.5}),
                  cad.curve(frame, 0, 10, wave));
    cad.solve();
    EXPECT_TRUE(cad.reported.empty()) << i;
  }
}

// After the rod touches the curve, the solver tries whether the arm could have kept its position.
TEST(curves, are_checked_at_the_contact_after_alternatives_were_tried) {
  for (int i = 0; i < 10; ++i) {
    host cad;
    object *const frame = cad.body(), *const rod = cad.body(), *const arm = cad.body();
    cad.fix(frame);
    // The arm can still slide and turn in its plane, so the point that it shares with the rod
    // stays at z = 1, above the plane of the wave.
    cad.coincide(cad.plane(arm, {0, 0, -2}, {0, 0, 1}), cad.plane(frame, {0, 0, -2}, {0, 0, 1}));
    cad.coincide(cad.point(arm, {9.5, 2, 1}), cad.point(rod, {9.5, 2, 1}));
    cad.solve();
    cad.constrain(ZYR_CODE_TANGENCY, cad.line(rod, {9.5, 1, 0.1 * i - 1}, {1, 0.1 * i - 1.5, 0.2}),
                  cad.curve(frame, 0, 10, wave));
    cad.solve();
    EXPECT_TRUE(cad.reported.empty()) << i;
  }
}

TEST(surfaces, are_constrained_at_their_present_position) {
  for (const bool is_swept : {false, true})
    for (const ZYR_code_cst code : {ZYR_CODE_COINCIDENCE, ZYR_CODE_TANGENCY}) {
      host cad;
      object *ground = cad.body(), *roof = cad.body(), *thing = cad.body();
      object* surface =
          is_swept ? cad.sweep(roof, -2, 2, arch, -5, 5, {0, 1, 0}) : cad.surface(roof, -3, 3, -3, 3, saddle);
      cad.fix(ground);
      // Lifts and tilts the roof after its surface was created, so that its first and its present
      // position differ.
      cad.coincide(cad.plane(roof, {0, 0, 0}, {0, 0, 1}), cad.plane(ground, {0, 0, 7}, {0, 0.3, 1}));
      EXPECT_TRUE(cad.solve());
      cad.fix(roof);
      object* other = code == ZYR_CODE_COINCIDENCE ? cad.point(thing, {1, 1, 15})
                                                   : cad.plane(thing, {1, 1, 15}, {0, 0.1, 1});
      cad.constrain(code, other, surface);
      cad.solve();
      EXPECT_TRUE(cad.reported.empty()) << is_swept << " " << code;
      EXPECT_EQ(other->n_moves, 1);
      const auto error = [&](double u, double v) {
        surface_place at;
        if (is_swept) {
          const curve_place profile = arch(u);
          // The second derivatives stay empty because the error uses only the point and the two
          // tangents.
          at = {profile.point + v * vec{0, 1, 0}, profile.first, {0, 1, 0}, {}, {}, {}};
        } else {
          at = saddle(u, v);
        }
        const vec p = surface->moved(at.point), normal = unit(surface->moved.turn(cross(at.u, at.v)));
        if (code == ZYR_CODE_COINCIDENCE) return length(p - other->at);
        // The cross product vanishes for parallel and for opposite normals, so the plane may touch
        // from either side.
        return std::abs(height(*other, p)) + length(cross(normal, other->along));
      };
      EXPECT_LT(is_swept ? least(error, -2, 2, -5, 5) : least(error, -3, 3, -3, 3), 1e-5)
          << is_swept << " " << code;
    }
}

surface_place pipe(double u, double v) {
  const double c = 3 * std::cos(u), s = 3 * std::sin(u);
  return {{c, v, s}, {-s, 0, c}, {0, 1, 0}, {-c, 0, -s}, {}, {}};
}

// The plane extends far beyond the contact, where its distance from the tangent plane is greater.
TEST(surfaces, are_checked_near_the_contact) {
  host cad;
  object *const stand = cad.body(), *const board = cad.body();
  object* const face = cad.plane(board, {3, 0, 500}, {1, 0, 0});
  constraint* const touches = cad.constrain(ZYR_CODE_TANGENCY, face, cad.surface(stand, 0, pi, -4, 4, pipe));
  // The contact is put 1e-7 away from the exact one at u = 0. The tangent plane is then tilted by
  // 1e-7, which makes about 5e-5 at the plane's base point 500 away, but only about 1.5e-14 at the
  // contact.
  double u = 1e-7, v = 1, value, measured;
  int direction, side, converted;
  touches->dimension->setpoon(touches->second->element.get(), &u, &v);
  EXPECT_EQ(touches->dimension->isnotchecked(value, measured, direction, side, converted), 0);
}

TEST(surfaces, may_touch_a_cylinder_at_their_edge) {
  for (int i = 0; i < 10; ++i) {
    host cad;
    object *const stand = cad.body(), *const roller = cad.body();
    cad.fix(stand);
    object* const drum = cad.cylinder(roller, {1, 4.5, 2.5 + 0.1 * i}, {1, 0.1 * i, 0.2}, 0.5);
    cad.constrain(ZYR_CODE_TANGENCY, drum, cad.surface(stand, 0, pi, -4, 4, pipe));
    cad.solve();
    EXPECT_TRUE(cad.reported.empty()) << i;
    // Measures from a point of the pipe to the drum's endless axis, provided that the axis
    // direction has length 1.
    const auto apart = [drum](double u, double v) {
      return length(cross(pipe(u, v).point - drum->at, drum->along));
    };
    // The drum is drawn at y = 4.5, beyond the pipe's end at 4. A least distance equal to the
    // radius shows that it touches the bounded surface without entering it, also if the contact is
    // on the edge.
    EXPECT_NEAR(least(apart, 0, pi, -4, 4), 0.5, 1e-5) << i;
  }
}

// The beam becomes almost parallel to the roof. Then an exact contact would be far outside of the model.
TEST(surfaces, stay_close_to_a_dragged_cylinder) {
  const curve_function arch = [](double t) {
    return curve_place{{t, 0, -0.2 * t * t}, {1, 0, -0.4 * t}, {0, 0, -0.4}};
  };
  for (const double side : {1, -1}) {
    host cad;
    object *const house = cad.body(), *const beam = cad.body();
    cad.fix(house);
    object* const roof = cad.sweep(house, -4, 4, arch, -5, 5, {0, 1, 0});
    object* const roller = cad.cylinder(beam, {0, 0, 0.5}, {0.35, 1, 0}, 0.5);
    cad.constrain(ZYR_CODE_TANGENCY, roller, roof);
    // This point lies on the roof as drawn, since -0.2 * 2 * 2 = -0.8, and the roller touches the
    // ridge at the origin.
    cad.coincide(cad.point(beam, {2, 1, -0.8}), roof);
    cad.solve();
    const auto apart = [&](double u, double v) {
      return length(cross(arch(u).point + vec{0, v, 0} - roller->at, roller->along));
    };
    for (int i = 0; i < 12; ++i) {
      cad.drag({beam}, motion::translation({0.15, 0.26 * side, 0}));
      // The range of v goes far beyond the roof's own -5 to 5, so the roller is measured against
      // the continued roof. The tolerance is wide because an exact contact is not demanded here.
      EXPECT_NEAR(least(apart, -4, 4, -60, 60), 0.5, 0.05) << side << " " << i;
    }
    cad.end_drag();
  }
}

// A bowl, 40 wide, touches the floor with its bottom, and then shall touch it with the other side of that.
TEST(surfaces, turn_over_where_they_touch) {
  host cad;
  object *const room = cad.body(), *const bowl = cad.body();
  cad.fix(room);
  object* const bottom = cad.surface(bowl, -20, 20, -20, 20, [](double u, double v) {
    return surface_place{{u, v, 2 + 0.02 * (u * u + v * v)},
                         {1, 0, 0.04 * u},
                         {0, 1, 0.04 * v},
                         {0, 0, 0.04},
                         {},
                         {0, 0, 0.04}};
  });
  object* const middle = cad.point(bowl, {0, 0, 6});
  eng_d& contact =
      *cad.constrain(ZYR_CODE_TANGENCY, bottom, cad.plane(room, {0, 0, 0}, {0, 0, 1}))->dimension;
  for (const int orientation : {ZYR_ORIENTATION_ALIGNED, ZYR_ORIENTATION_ANTI_ALIGNED}) {
    contact.set_orientation(orientation);
    cad.solve();
    EXPECT_TRUE(cad.reported.empty());
    // The middle is 4 above the lowest point of the bowl, so it must end 4 above or below the
    // floor. Comparing x and y as well shows that the bowl turned over on the spot.
    EXPECT_LT(length(middle->at - vec{0, 0, 4.0 * orientation}), 1e-5) << middle->at.x << " " << middle->at.y;
  }
}

// The position of the contact along the line is undetermined. The motion of the hand is never exactly
// tangential.
TEST(surfaces, may_touch_a_plane_along_a_line) {
  for (int i = 0; i < 30; ++i) {
    host cad;
    object *const stand = cad.body(), *const board = cad.body();
    cad.fix(stand);
    const double turn = 0.5 + 0.07 * i;
    // The board is drawn 5 from the pipe's axis instead of 3, and its normal leans along the axis
    // by a little more each time.
    object* const face = cad.plane(board, {5 * std::cos(turn), i - 15.0, 5 * std::sin(turn)},
                                   {std::cos(turn), 0.01 * i, std::sin(turn)});
    cad.constrain(ZYR_CODE_TANGENCY, face, cad.surface(stand, 0, pi, -4, 4, pipe));
    cad.solve();
    EXPECT_TRUE(cad.reported.empty()) << i;
    // A plane that touches the pipe along a line is 3 from the axis, on which the origin lies, and
    // its normal has no part along y.
    EXPECT_NEAR(std::abs(dot(face->at, face->along)), 3, 1e-5) << i;
    EXPECT_NEAR(face->along.y, 0, 1e-5) << i;
    // The step of 0.3 lies within the plane and keeps it tangent, so little more than the 0.01
    // along the normal has to be taken back. A greater deviation means that the board slipped
    // along the undetermined direction.
    const vec before = face->at, step = 0.3 * cross(face->along, {0, 1, 0}) + 0.01 * face->along;
    cad.drag({board}, motion::translation(step));
    EXPECT_LT(length(face->at - before - step), 0.05) << i;
  }
}

}  // namespace
