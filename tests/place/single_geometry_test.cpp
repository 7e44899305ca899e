/*
 * Places a free geometry, or a few that depend on each other, by constraints to fixed ones, and
 * checks where it ends up. A test draws the geometry, adds constraints, evaluates, and then asks
 * whether they are satisfied, which status was given, or how far the geometry has moved or turned.
 * Evaluation changes the geometries in place, so a test that measures the way copies the drawn
 * position or direction first. Where several solutions exist, the bounds are chosen to tell the
 * near one from the others. Several tests repeat the same model in other units of length, with
 * limits that grow along.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>
#include <utility>

#include "place/grown_model.h"

namespace {

using geometry = in_memory::geometry;

TEST(single_geometry, places_a_point_where_three_distances_meet) {
  application app;
  auto* p = app.point({3, 3, 3});
  // Equal distances from the three corners give x = y = 2, and z² = 25 - 8 = 17. So z is about
  // 4.12 or -4.12, and the start above the corners decides for the first.
  for (const vec& corner : {vec{0, 0, 0}, vec{4, 0, 0}, vec{0, 4, 0}})
    app.distance(p, app.fixed(app.point(corner)), 5);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(p), HXL3_G_WELL_DEFINED);
  EXPECT_GT(p->at.z, 0);
}

// Either way round, a line or plane is in the same place.
TEST(single_geometry, looks_the_way_that_it_did) {
  // A generator without a seed gives the same numbers in each run, so the index in a message is
  // enough to find a failing case again.
  std::mt19937 random;
  const auto any = [&random] {
    std::uniform_real_distribution coordinate(-9.0, 9.0);
    return vec{coordinate(random), coordinate(random), coordinate(random)};
  };
  for (int i = 0; i < 50; ++i) {
    application app;
    const vec drawn = unit(any());
    geometry *line = app.line(any(), drawn), *plane = app.plane(any(), drawn);
    // Each is named twice to go through two points. That fixes the line, whereas the plane can
    // still turn about the line through its points.
    for (geometry* held : {line, line, plane, plane}) app.coincident(held, app.fixed(app.point(any())));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_GE(std::min(dot(line->along, drawn), dot(plane->along, drawn)), 0) << i;
  }
}

TEST(single_geometry, finds_its_place_however_it_was_drawn) {
  // A cone about the z axis, with radius 1 at the origin and opening upwards, fits: at height 1
  // its wall has the radius 1 + tan(0.4), about 1.42, where the point is. The plane's normal `out`
  // is at right angles to the wall's direction (sin, 0, cos) at (1, 0, 0).
  const double half = 0.4, wide = 1 + std::tan(half);
  const vec out{std::cos(half), 0, -std::sin(half)}, up{0, 0, 1};
  // The starts include the axis that is wanted, its opposite and directions square to it, each of
  // them near by and far off.
  for (const vec& drawn :
       {vec{1, 0, 0}, vec{0, 1, 0}, vec{0, 0, 1}, vec{-1, 0, 0}, vec{0, -1, 0}, vec{0, 0, -1}})
    for (const double far : {1, 10}) {
      application app;
      geometry* cone = app.cone(far * vec{-1, 0.3, 0.5}, drawn, 1, half);
      app.tangent(cone, app.fixed(app.plane({1, 0, 0}, out)));
      app.coincident(cone, app.fixed(app.point({wide * std::cos(2), wide * std::sin(2), 1})));
      app.parallel(cone, app.fixed(app.plane({5, 5, 5}, up)));
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << drawn.x << drawn.y << drawn.z << ' ' << far;
    }
}

// Anywhere along itself, a line is in the same place, too.
TEST(single_geometry, slides_along_itself_for_nothing) {
  std::mt19937 random;
  const auto any = [&random] {
    std::uniform_real_distribution coordinate(-6.0, 6.0);
    const double x = coordinate(random), y = coordinate(random);
    return vec{x, y, coordinate(random)};
  };
  for (int i = 0; i < 20; ++i) {
    application app;
    const vec drawn = any(), there = any(), along = unit(any()), edge = unit(any());
    geometry* line = app.line(drawn, unit(any()));
    app.coincident(line, app.fixed(app.point(there)));
    // The constraints are derived from a line through `there` in the direction `along`, so a
    // solution exists. If `across` gives a unit vector square to `along`, the centre is 2 beside
    // that line, which is the radius. The angle is measured from the same direction.
    app.tangent(line, app.fixed(app.sphere(there + 3 * along + 2 * across(along), 2)));
    app.angle(line, app.fixed(app.line(any(), edge)), std::acos(dot(edge, along)));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // The line must be reported at the foot of the perpendicular from its drawn point: its
    // position may have changed across the line found, but not along it.
    EXPECT_NEAR(dot(line->at - drawn, line->along), 0, 1e-9) << i;
  }
}

TEST(single_geometry, returns_to_where_a_model_was_measured) {
  for (unsigned seed = 0; seed < 200; ++seed) {
    SCOPED_TRACE(seed);
    grown_model model(seed);
    model.grow(10);
    model.draw();
    // The model is moved off by a tiny amount after it was drawn, so that the evaluation has
    // something to do and the place to return to is still the nearest.
    model.disturb(1e-6);
    model.app.evaluate();
    EXPECT_TRUE(model.app.satisfied());
    EXPECT_EQ(model.count_away(), 0);
  }
}

TEST(single_geometry, places_mirror_images_by_what_is_said_of_either) {
  for (unsigned seed = 0; seed < 200; ++seed) {
    SCOPED_TRACE(seed);
    grown_model model(seed);
    model.grow(5);
    model.draw_with_images();
    // The constraints are checked here, but not whether each member is back where it was, as in
    // the test above.
    model.disturb(1e-4);
    model.app.evaluate();
    EXPECT_TRUE(model.app.satisfied());
  }
}

// What it should be placed from keeps its own place, and what hangs on it is placed from where it is.
TEST(single_geometry, leaves_out_only_what_is_impossible) {
  application app;
  const auto corner = [&](const vec& at) { return app.fixed(app.point(at)); };
  auto *o = corner({0, 0, 0}), *x = corner({4, 0, 0}), *y = corner({0, 4, 0});
  const auto held = [&](const vec& start, std::initializer_list<std::pair<in_memory::geometry*, double>> by) {
    auto* p = app.point(start);
    std::vector<in_memory::dimension*> distances;
    for (const auto& [from, value] : by) distances.push_back(app.distance(p, from, value));
    return std::pair(p, distances);
  };
  // `before` goes to (2, 2, √17), and the points after it are placed from there. So it must keep
  // that place although `impossible` asks for something else of it.
  const auto [before, to_before] = held({3, 3, 3}, {{o, 5}, {x, 5}, {y, 5}});
  const auto [loose, to_loose] = held({2, 2, 2}, {{before, 2}});
  // `before` and `x` are 5 apart, too far for two distances of 1. `y` is 5 from `before` and about
  // 5.7 from `x`, too near for 9 and 1, which need at least 8.
  const auto [impossible, to_impossible] = held({5, 5, 5}, {{before, 1}, {x, 1}, {y, 9}});
  const auto [beside, to_beside] = held({1, 1, 1}, {{before, 4}, {x, 4}, {y, 4}});
  const auto [behind, to_behind] = held({6, 6, 7}, {{impossible, 5}, {x, 4}, {y, 4}});

  // The second round starts from the places found in the first, and must come to the same
  // statuses.
  for (int i = 0; i < 2; ++i) {
    app.evaluate();
    EXPECT_EQ(app.status(impossible), HXL3_G_NOT_CONSISTENT_DIMENSIONS);
    // No two of them can hold together. Those that hold `before` to its place have a part in that.
    for (auto* d : to_impossible) EXPECT_EQ(app.status(d), HXL3_D_NOT_CONSISTENT_DIMENSIONS);
    for (auto* p : {before, beside}) EXPECT_EQ(app.status(p), HXL3_G_WELL_DEFINED);
    for (auto* p : {loose, behind})
      EXPECT_EQ(app.status(p), HXL3_G_UNDER_DEFINED);  // `impossible` isn't held
    // All ten of these constraints must hold when measured. Up to two of them may have another
    // status than solved, because those that place `before` can be blamed for the conflict too.
    int innocent = 0;
    for (const auto& constraints : {to_before, to_loose, to_beside, to_behind})
      for (auto* d : constraints) {
        EXPECT_TRUE(app.satisfied(d));
        innocent += app.status(d) == HXL3_D_SOLVED;
      }
    EXPECT_GE(innocent, 8);
  }
}

TEST(single_geometry, places_what_is_held_by_more_than_it_takes) {
  const vec normal = unit({1, 1, 1}), axis = unit({1, 1, 0.1});
  for (const char* kind : {"line", "cylinder", "cylinder of a given radius"}) {
    SCOPED_TRACE(kind);
    application app;
    const bool is_line = std::string(kind) == "line";
    auto* held = is_line ? app.line({-2, 1, 4}, axis) : app.cylinder({-2, 1, 4}, axis, 1);
    if (std::string(kind).ends_with("radius")) app.radius(held, 1);
    // Both planes have the same normal, so the second angle repeats the first and leaves the
    // geometry as free as before. It must be taken neither for a conflict nor for another step
    // towards a full definition.
    for (const vec& at : {vec{2, 4, -4}, vec{-3, 3, 0}})
      app.angle(held, app.fixed(app.plane(at, normal)), 0.6);
    // This is measured from the axis, so the radius makes no difference to it, not even for the
    // cylinder whose radius is free.
    app.distance(held, app.fixed(app.point({4, 1, 1})), 5)->to_centre();
    for (int i = 0; i < 2; ++i) {  // also where it is in place already
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      EXPECT_EQ(app.status(held), HXL3_G_UNDER_DEFINED);
    }
  }
}

TEST(single_geometry, places_a_boundary_beside_more_angles_than_it_takes) {
  application app;
  auto* post = app.cylinder({-2, 1, 4}, {1, 1, 0.1}, 1);
  for (const vec& at : {vec{2, 4, -4}, vec{-3, 3, 0}})
    app.angle(post, app.fixed(app.plane(at, unit({1, 1, 1}))), 0.6);
  // Measured from the wall, the distance involves the radius as well, which no constraint fixes
  // here.
  app.distance(post, app.fixed(app.point({4, 1, 1})), 3)->to_boundary();
  for (int i = 0; i < 2; ++i) {
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

TEST(single_geometry, turns_a_ring_over_at_a_distance_from_the_rim_of_another) {
  application app;
  auto *ring = app.circle({0.1, 0, 1}, unit({0, 0.1, 1}), 2), *base = app.fixed(app.circle({}, {0, 0, 1}, 3));
  app.radius(ring, 2);
  app.concentric(ring, base)->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
  // On a common axis, the rims with radii 2 and 3 are 1 apart sideways, so the ring must be √3
  // above or below the base: √(1 + 3) = 2. It is drawn nearly aligned with the base and has to
  // turn over for the alignment.
  app.distance(ring, base, 2)->to_boundary();
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(ring->along.z, -1, 1e-9);
}

// None of them has enough constraints of its own.
TEST(single_geometry, places_relatives_that_share_their_constraints) {
  // The fixed geometries that the cases refer to. Their order has to match the initializer further
  // down, where a swap of two of them would still compile, as all are pointers of the same type.
  struct known {
    geometry *x_axis, *y_axis, *ground, *near, *far, *above;
  };
  const struct {
    const char* name;
    void (*draw)(application& app, const known& to);
  } cases[] = {
      {"parallel lines",
       [](application& app, const known& to) {
         geometry *a = app.line({1, 2, 3}, {1, 2, 2}), *b = app.line({3, -2, 1}, {1, 2, 2});
         app.parallel(a, b);
         // Together the two angles fix the direction that the lines share. Taken alone, either
         // line has an angle and two distances, one too few for its four freedoms.
         app.angle(a, to.x_axis, 1.2);
         app.angle(b, to.y_axis, 0.9);
         for (geometry* line : {a, b}) app.distance(line, to.near, 3), app.distance(line, to.far, 3);
       }},
      {"points in one place",
       [](application& app, const known& to) {
         geometry *a = app.point({1, 2, 3}), *b = app.point({1, 2, 3}), *c = app.point({1, 2, 3});
         app.coincident(a, b), app.coincident(a, c);
         // Each distance leaves its point a whole sphere, and the one place that they have in
         // common comes from all three.
         app.distance(a, to.near, 4), app.distance(b, to.far, 5), app.distance(c, to.above, 3);
       }},
      {"lines in one place",
       [](application& app, const known& to) {
         geometry *a = app.line({1, 2, 3}, {1, 2, 2}), *b = app.line({1, 2, 3}, {1, 2, 2});
         app.coincident(a, b);
         app.angle(a, to.x_axis, 1), app.distance(a, to.near, 3);
         app.angle(b, to.y_axis, 1), app.distance(b, to.far, 3);
       }},
      {"a line and its mirror image",
       [](application& app, const known& to) {
         geometry *a = app.line({1, 2, 3}, {1, 2, 2}), *b = app.line({1, 2, -3}, {1, 2, -2});
         app.symmetric(a, b, to.ground);
         // The angle of the image says something of the original too, once it is mirrored in the
         // ground. With the three constraints of `a` that makes four, enough for a line.
         app.angle(a, to.x_axis, 1.2), app.angle(b, to.y_axis, 1);
         app.distance(a, to.near, 3), app.distance(a, to.far, 3);
       }},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    application app;
    const known to{app.fixed(app.line({}, {1, 0, 0})),  app.fixed(app.line({}, {0, 1, 0})),
                   app.fixed(app.plane({}, {0, 0, 1})), app.fixed(app.point({})),
                   app.fixed(app.point({5, 1, 0})),     app.fixed(app.point({0, 4, 1}))};
    each.draw(app, to);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

// Once the directions are split off, the faces are looked at anew.
TEST(single_geometry, splits_the_directions_of_mirrored_faces_once) {
  application app;
  auto* mirror = app.fixed(app.plane({5, -9, -10}, {0, 0, 1}));
  auto *body = app.set({}), *image = app.set({});
  const auto add_pair = [&](geometry* member, geometry* its_image) {
    // The members of the body are fixed, so it is the set of images that has to move.
    app.move_to_set(app.fixed(member), body);
    app.move_to_set(its_image, image);
    return app.symmetric(member, its_image, mirror);
  };
  auto* centres = add_pair(app.sphere({4, -9, -9}, 2), app.sphere({3, -11, -9}, 2));
  add_pair(app.plane({-2, 3, -3}, {2, 2, 1}), app.plane({-4, 1, -16}, {-3, -2, 3}));
  add_pair(app.plane({7, -2, 3}, {-4, 3, 1}), app.plane({3, -7, -23}, {-4, 4, -1}));
  app.evaluate();
  // A constraint must not be reported as solved while it doesn't hold. Leaving it unsolved is
  // accepted. The fixed centre (4, -9, -9), for instance, has its image at (4, -9, -11) behind the
  // mirror at z = -10, and not where that is drawn.
  EXPECT_TRUE(app.satisfied(centres) || app.status(centres) != HXL3_D_SOLVED);
}

// Where it does so isn't said.
TEST(single_geometry, has_planes_touch_round_surfaces_next_to_where_they_are) {
  // The ring reaches from 1.5 to 2.5 from its axis. The places are on its outer side, on its inner
  // side, where a touching plane cuts the tube elsewhere, and on its top, where a level plane
  // touches along a whole circle.
  for (const vec& place :
       {vec{2.5, 0, 0}, vec{0, -2.5, 0}, vec{-1.5, 0, 0}, vec{0, 1.5, 0}, vec{2, 0, 0.5}}) {
    application app;
    const vec start = place + vec{0.02, 0.03, 0.01}, normal = place.z == 0 ? unit(place) : vec{0.1, 0, 1};
    auto* ring = app.fixed(app.torus({0, 0, 0}, {0, 0, 1}, 2, 0.5));
    auto* plane = app.plane(start, unit(normal + vec{0, 0, 0.1}));
    app.tangent(plane, ring);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(plane->at - start), 0.1);
  }
}

// All meridians meet there.
TEST(single_geometry, leaves_a_ball_on_the_top_of_a_dome) {
  application app;
  // The surface is z = -r² / 2, given with its first and second derivatives by r and the angle. At
  // r = 0 the derivative by the angle is zero, so the two don't span a tangent plane there.
  const auto dome = [](double r, double angle) {
    const vec out = {std::cos(angle), std::sin(angle), 0}, around = {-out.y, out.x, 0};
    return in_memory::surface_point{
        r * out - vec{0, 0, 0.5 * r * r}, out - vec{0, 0, r}, r * around, {0, 0, -1}, around, -r * out};
  };
  auto *surface = app.fixed(app.surface(dome, {0, 1}, {0, 2 * std::numbers::pi, true})),
       *ball = app.sphere({0, 0, 1}, 1);
  app.radius(ball, 1);
  app.concentric(ball, app.fixed(app.line({}, {0, 0, 1})));
  app.tangent(ball, surface);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(ball->at.z, 1, 1e-8);
}

// The ball comes to lie within the tube. A ring that turned over at the contact would go 8 away.
TEST(single_geometry, takes_a_ball_in_without_turning_over) {
  application app;
  auto *ring = app.torus({}, {0, 0, 1}, 3, 1), *ball = app.fixed(app.sphere({5, 0, 0}, 0.5));
  app.tangent(ring, ball)->oriented(HXL3_SURFACE_ORIENTATION_ALIGN);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // Within the tube, the ball's centre is 1 - 0.5 = 0.5 from the circle in the middle of the tube.
  // That circle reaches x = 3, so a shift of 1.5 brings it to 4.5 and is enough.
  EXPECT_LT(length(ring->at), 3);
}

// Its apex is so far off that the plane had better turn than pass it.
TEST(single_geometry, has_planes_lie_beside_slender_cones) {
  for (const double half_angle : {0.1, 0.03, 0.01, 0.003})
    for (const double lean : {-0.1, 0.05, 0.1}) {
      application app;
      // The wall facing the plane has the normal (cos, 0, -sin) of the half angle, so `lean` is
      // how far the plane is turned from it. With a half angle of 0.003 the apex is about 333
      // below the origin.
      const double turned = half_angle + lean;
      auto* plane = app.plane({1.2, 0.1, 0.2}, {std::cos(turned), 0.1, -std::sin(turned)});
      const vec at = plane->at, along = plane->along;
      app.distance(plane, app.fixed(app.cone({}, {0, 0, 1}, 1, half_angle)), 0.5)->to_boundary();
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      EXPECT_LT(length(plane->at - at), 1.1) << half_angle << ' ' << lean;
      EXPECT_LT(length(plane->along - along), 0.15) << half_angle << ' ' << lean;
    }
}

TEST(single_geometry, rests_in_a_conical_seat_on_which_it_is_centred) {
  application app;
  auto* seat = app.fixed(app.cone({}, {0, 0, 1}, 1, 0.5));
  geometry *ball = app.sphere({0.1, 0, 3}, 1.5), *ring = app.circle({0, 0.1, 3}, {0, 0, 1}, 2);
  for (geometry* round : {ball, ring}) {
    // Given its drawn radius and the common axis, each can adjust only its height. The ring fits
    // where 1 + z · tan(0.5) = 2, at z of about 1.83. The ball fits 1.5 / sin(0.5), about 3.13,
    // above the apex, at z of about 1.30.
    app.radius(round, round->radius);
    app.concentric(round, seat);
    app.tangent(round, seat);
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// Two cones touch along a line, but one leans a little into the other.
TEST(single_geometry, turns_a_cone_a_little_that_nearly_touches_another_along_a_line) {
  constexpr double half_angle = 0.3;
  const double sine = std::sin(half_angle), cosine = std::cos(half_angle);
  for (const double off : {1e-5, 1e-4, 1e-3}) {
    application app;
    // Before the move, this cone and its mirror image in y = 0 both have the x axis as a line of
    // their walls, and the origin on it. So the distance to a solution is known to be of the order
    // of `off`.
    auto* cone = app.cone({-2 * sine, 2 * cosine, 0}, {cosine, sine, 0}, 2, half_angle);
    cone->move(motion::translation({off, -off, off}) * motion::rotation({}, {0, 0, 1}, -off));
    const vec at = cone->at;
    app.tangent(cone, app.fixed(app.cone({-2 * sine, -2 * cosine, 0}, {cosine, -sine, 0}, 2, half_angle)));
    app.coincident(cone, app.fixed(app.point({})));
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << off;
    EXPECT_LT(length(cone->at - at), 30 * off) << off;
  }
}

TEST(single_geometry, leaves_a_cone_near_by_that_touches_at_a_given_point) {
  constexpr double half_angle = 0.3;
  const vec there{5, 3, 1}, x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  const auto beside = [&](application& app, double side) {  // along a line of its wall
    // `out` is the wall's normal at `there`. The centre is one radius along it, so the wall passes
    // through `there` in the direction of x, on either side.
    const vec out = std::cos(half_angle) * side * y - std::sin(half_angle) * x;
    return app.cone(there + 2 * out, std::cos(half_angle) * x + std::sin(half_angle) * side * y, 2,
                    half_angle);
  };
  for (const int kind : {0, 1, 2, 3})
    for (const vec& axis : {x, y, z}) {
      application app;
      // Each of the four touches the undisturbed cone at `there`, so a solution is known to lie
      // within the small motion that follows.
      geometry* other = kind == 0   ? app.line(there, x)
                        : kind == 1 ? app.cylinder(there - 2 * y, z, 2)
                        : kind == 2 ? app.circle(there - 2 * y, z, 2)
                                    : beside(app, -1);
      geometry* cone = beside(app, 1);
      cone->move(motion::translation({0.01, -0.01, 0.02}) * motion::rotation(there, axis, 0.01));
      const vec at = cone->at, along = cone->along;
      app.tangent(cone, app.fixed(other));
      app.coincident(cone, app.fixed(app.point(there)));
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << kind;
      EXPECT_LT(length(cone->at - at) + length(cone->along - along), 0.1) << kind << ' ' << axis.x << axis.y;
    }
}

// If its endless wall counted as its size, a small rotation would seem to be a longer way than a slide.
TEST(single_geometry, turns_a_blunt_cone_to_two_balls_no_farther_than_it_must) {
  for (const double half_angle : {0.8, 1.0, 1.2}) {
    application app;
    auto* cone = app.cone({1.2, -5.2, -4.2}, unit({0.8, 0.2, -0.6}), 3.6, half_angle);
    const vec at = cone->at;
    app.tangent(cone, app.fixed(app.sphere({2.4, -4.8, -2.6}, 0.5)));
    app.tangent(cone, app.fixed(app.sphere({0.7, -9.6, -11.6}, 1)));
    app.coincident(cone, app.fixed(app.point({4.1, -10.5, -9.7})));
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << half_angle;
    EXPECT_LT(length(cone->at - at), 2.5) << half_angle;
  }
}

// Their walls nearly have a line in common, which doesn't tell where on it they touch.
TEST(single_geometry, leaves_a_cone_near_by_that_touches_another_at_a_given_point) {
  enum class given { on_cone, by_corner, by_both_corners };
  struct row {
    const char* what;
    double half_angle, height, other_half_angle;  // the height of the point above the apex, along the wall
    bool is_inside;
    given point;
  };
  constexpr row rows[] = {
      {"equal cones", 0.3, 7, 0.3, false, given::on_cone},
      {"a wide one beside a slender one", 0.9, 3, 0.2, false, given::on_cone},
      {"one inside of the other", 0.35, 10, 0.95, true, given::on_cone},
      {"a part with a corner on the other cone", 0.3, 4, 0.8, false, given::by_corner},
      {"parts with a corner in common", 0.35, 10, 0.95, false, given::by_both_corners},
  };
  const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  const auto along_x = [&](application& app, double half_angle, double height, double side) {
    // The apex is at -height on the x axis, and the axis is turned by the half angle, so that the
    // x axis is a line of the wall and the origin lies on it. The radius 2 is reached 2 /
    // tan(half_angle) from the apex.
    const vec axis = std::cos(half_angle) * x + side * std::sin(half_angle) * y;
    return app.cone(-height * x + 2 / std::tan(half_angle) * axis, axis, 2, half_angle);
  };
  for (const auto& [what, half_angle, height, other_half_angle, is_inside, point] : rows)
    for (const vec& axis : {x, y, z, -1 * z}) {
      application app;
      // With the side of the other cone, -1, both walls bend to the same side and one cone is
      // within the other. With 1 they lie on either side of the x axis.
      geometry *cone = along_x(app, half_angle, height, is_inside ? -1 : 1), *corner = app.point({}),
               *other = along_x(app, other_half_angle, 5, -1), *other_corner = app.point({});
      app.fixed(app.set({other, other_corner}));
      const motion off = motion::translation({0.01, -0.01, 0.02}) * motion::rotation({}, axis, 0.01);
      for (geometry* each : {cone, corner}) each->move(off);
      // The corner has to be carried along by the cone, or it could be led to the contact without
      // moving it. Where the point is on the cone itself, the corner takes no part.
      if (point != given::on_cone) app.set({cone, corner});
      const vec at = cone->at, along = cone->along;
      app.tangent(cone, other);
      // Three pairs are possible: the cone and the other's corner, the corner and the other cone's
      // wall, or both corners.
      app.coincident(point == given::on_cone ? cone : corner,
                     point == given::by_corner ? other : other_corner);
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << what;
      EXPECT_LT(length(cone->at - at) + length(cone->along - along), 0.2) << what;
    }
}

// They are drawn far off, and were added after the other cone.
TEST(single_geometry, turns_cones_to_another_at_a_given_point_no_farther_than_they_must) {
  struct row {
    vec at, along;
    double radius, half_angle, height, other_half_angle;  // the height of the point above the other apex
  };
  constexpr row rows[] = {{{-1.3, 1.3, -1.6}, {0.12, 0.93, 0.34}, 3.3, 0.8, 7.5, 0.6},
                          {{-0.5, 1.2, 0.4}, {-0.9, 0.39, 0.2}, 2.3, 0.8, 6.2, 1.1}};
  const motion anywhere = motion::translation({4, -3, 5}) * motion::rotation({}, {1, 2, 3}, 1);
  for (const auto& [at, along, radius, half_angle, height, other_half_angle] : rows) {
    application app;
    const vec axis{std::cos(other_half_angle), -std::sin(other_half_angle), 0};
    auto *other =
             app.cone(vec{-height, 0, 0} + 2 / std::tan(other_half_angle) * axis, axis, 2, other_half_angle),
         *cone = app.cone(at, unit(along), radius, half_angle), *point = app.point({});
    // All three get the same motion, so they keep their relative places but no longer line up with
    // the coordinate axes.
    for (geometry* each : {other, cone, point}) each->move(anywhere);
    const vec drawn = cone->at;
    app.tangent(cone, app.fixed(other));
    app.coincident(cone, app.fixed(point));
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << height;
    EXPECT_LT(length(cone->at - drawn), 3) << height;
  }
}

// These are nearly parallel, and only far along them they are as far apart as it is high.
TEST(single_geometry, turns_a_ring_between_two_walls_and_leaves_it_near_by) {
  application app;
  auto* ring = app.circle({1.35, -7.34, 3.42}, unit({-0.18, -0.97, 0.18}), 1.81);
  const vec at = ring->at;
  // The normals of the walls are opposed but for about 0.12, so a slide of 1 changes the gap by no
  // more than about 0.12. Closing a small error by sliding alone can therefore take a long way.
  app.tangent(ring, app.fixed(app.plane({1.2, -5.95, 3.27}, unit({0.06, -0.66, 0.74}))));
  app.tangent(ring, app.fixed(app.plane({1.08, -3.4, 0.71}, unit({-0.01, 0.74, -0.67}))));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(ring->at - at), 6);
}

TEST(single_geometry, turns_a_plane_to_a_ball_no_farther_than_it_must) {
  application app;
  auto* plane = app.plane({-2.1, -10.5, 2.1}, unit({-0.82, 0.49, -0.28}));
  const vec along = plane->along;
  // As drawn, the plane nearly contains the point, and the ball's centre is about 3.3 behind it.
  // Leaving the point in front and the ball behind takes a turn of about 0.19. With both behind,
  // it would be about 0.9.
  app.tangent(plane, app.fixed(app.sphere({7.8, -5, -5.4}, 1)));
  app.distance(plane, app.fixed(app.point({3.1, -5.8, -4.8})), 1.6);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(plane->along - along), 0.3);
}

TEST(single_geometry, takes_a_line_out_of_the_middle_of_a_tube) {
  for (const double lean : {0.0, 0.3}) {
    application app;
    // The line starts through the middle of the tube, where its distance from the tube's central
    // circle is zero and gives no direction in which to leave. It has to go 1 to touch, so the
    // bound leaves little to spare.
    auto* line = app.line({4, 0, 0}, unit({0, lean, 1}));
    app.tangent(app.fixed(app.torus({0, 0, 0}, {0, 0, 1}, 4, 1)), line);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(line->at - vec{4, 0, 0}), 1.1) << lean;
  }
}

TEST(single_geometry, knows_that_a_point_can_move_along_two_distances) {
  application app;
  auto* point = app.point({0.1, 1.2, 0.3});  // the nearest place isn't along the line
  app.distance(point, app.fixed(app.line({0, 0, 0}, {0, 0, 1})), 1);
  // Both distances hold on a curve, where x² + y² = 1 and z² = 4x - 2.75. So the point can still
  // move although it is satisfied.
  app.distance(point, app.fixed(app.point({2, 0, 0})), 1.5);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(point), HXL3_G_UNDER_DEFINED);
}

// A post stands on a bed, exactly where its constraints want it. Only the unit of length differs.
TEST(single_geometry, stays_in_its_place_in_any_unit) {
  for (const double unit : {1e-3, 1.0, 1e3, 1e6}) {
    // Both arguments grow with the unit, as do all the lengths below, so the models differ by
    // nothing but scale.
    application app(1e-3 * unit, 1e4 * unit);
    const auto at = [unit](double x, double y, double z) { return unit * vec{x, y, z}; };
    const vec up{0, 0, 1}, left{-1, 0, 0};
    auto *top = app.plane(at(1000, 750, 200), up), *end = app.plane(at(0, 750, 100), left);
    app.fixed(app.set({top, end}));
    auto *sole = app.plane(at(400, 75, 200), -1.0 * up), *side = app.plane(at(300, 75, 650), left);
    app.set({sole, side});
    app.coincident(sole, top)->aligned(HXL3_ALIGNMENT_ANTI_ALIGN);
    // Both normals look towards -x. The end is thus in front of the side, and the side behind the
    // end, which is why the half spaces differ.
    auto* offset = app.distance(side, end, 300 * unit)
                       ->on_side(side, HXL3_HALF_SPACE_POSITIVE)
                       ->on_side(end, HXL3_HALF_SPACE_NEGATIVE);
    app.evaluate();
    // No move at all may be made, not even one too small to matter.
    EXPECT_EQ(side->n_moves, 0) << unit;
    EXPECT_EQ(app.status(offset), HXL3_D_SOLVED) << unit;
  }
}

TEST(single_geometry, turns_a_board_onto_a_cone_no_farther_than_it_must_in_any_unit) {
  for (const double scale : {1.0, 1e3, 1e4}) {
    application app(1e-3 * scale, 1e4 * scale);
    const vec drawn = unit(vec{0.87, 0.1, -0.48});
    auto* cone = app.fixed(app.cone({}, {0, 0, 1}, 100 * scale, 0.4));
    auto* board = app.plane({200 * scale, 0, 0}, drawn);
    app.tangent(board, cone);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << scale;
    // The drawn normal points about 0.50 below the level and the wall's normal 0.40, so a turn of
    // about 0.1 will do, and its cosine is 0.995.
    EXPECT_GT(dot(board->along, drawn), 0.99) << scale;
  }
}

// It is found with the other sense first, and is flipped back about the axis about which it has turned.
TEST(single_geometry, turns_a_plane_no_farther_than_it_must_in_any_unit) {
  const vec x{1, 0, 0}, drawn{0, 0, 1};
  for (const double unit : {1.0, 1e4}) {
    application app(1e-3 * unit, 1e4 * unit);
    auto* plane = app.plane(unit * vec{1, -2, -3}, drawn);
    for (const auto& [point, away] : {std::pair(vec{-3, 5, 3}, 1), {{1, -3, -1}, 2}, {{2, -5, 2}, 2}})
      app.distance(plane, app.fixed(app.point(unit * point)), unit * away);
    app.evaluate();
    const vec axis = cross(drawn, plane->along);
    // If the normal had hardly turned, the axis would be close to zero and the next check would
    // hold for whatever the major axis does.
    EXPECT_GT(length(axis), 0.1) << unit;
    // A rotation keeps the part of a vector that lies along its axis. If the plane turned about
    // another axis too, or spun about its normal, this part would change.
    EXPECT_NEAR(dot(plane->major, axis), dot(x, axis), 1e-6) << unit;  // x was its major axis
  }
}

// The parameter along a cone is a length, so the derivative has length 1 in any unit.
TEST(single_geometry, leads_a_ball_onto_a_cone_in_any_unit) {
  for (const double unit : {1.0, 1e4}) {
    application app(1e-3 * unit, 1e4 * unit);
    auto *ball = app.sphere({6 * unit, 0, 0}, 2 * unit),
         *cone = app.fixed(app.cone({}, {0, 0, 1}, unit, std::atan(0.75)));
    app.radius(ball, 2 * unit);
    app.tangent(ball, cone);
    app.evaluate();
    // The wall's normal is (0.8, 0, -0.6), and the centre starts 5 · 0.8 = 4 from the wall. The
    // radius is 2, so it moves by 2 against the normal, to (6 - 1.6, 0, 1.2).
    EXPECT_LT(length(ball->at - unit * vec{4.4, 0, 1.2}), 1e-3 * unit) << unit;
  }
}

// Above a saddle, other points of the surface are closer.
TEST(single_geometry, measures_no_distance_from_a_saddle_in_any_unit) {
  for (const double unit : {1.0, 1e4}) {
    application app(1e-3 * unit, 1e4 * unit);
    const auto saddle = [by = 0.1 / unit](double u, double v) {
      return in_memory::surface_point{{u, v, by * u * v}, {1, 0, by * v}, {0, 1, by * u}, {}, {0, 0, by}, {}};
    };
    const in_memory::interval range{-30 * unit, 30 * unit};
    auto *surface = app.fixed(app.surface(saddle, range, range)), *point = app.point({0, 0, 20 * unit});
    // At the parameters (0, 0) the point is at this distance already, and along the normal, but
    // that isn't the shortest one.
    app.distance(point, surface, 20 * unit)->to_parameter(surface, 0, 0);
    app.evaluate();
    // At height h, the closest points have u = v with u² = 10 (h - 10), and their squared distance
    // is 20 (h - 10) + 100. That is 300 for h = 20, less than 20², and it becomes 400 at h = 25.
    EXPECT_LT(length(point->at - unit * vec{0, 0, 25}), 1e-3 * unit) << unit;
  }
}

// A door is closed. Its frame turns, and the door opens again.
TEST(single_geometry, opens_where_it_was_open_in_any_unit) {
  vec first;
  for (const double scale : {1.0, 1e3, 1e4}) {
    application app(1e-3 * scale, 1e4 * scale);
    auto *wall = app.fixed(app.line({}, {1, 0, 0})), *up = app.fixed(app.line({}, {0, 0, 1}));
    auto* hinge = app.fixed(app.point({}));
    auto *frame = app.line({}, {std::cos(0.2), std::sin(0.2), 0}), *door = app.line({}, unit({1, 0.4, 0.5}));
    for (auto* each : {frame, door}) app.coincident(each, hinge);
    app.perpendicular(frame, up);
    auto *turn = app.angle(wall, frame, 0.2), *opening = app.angle(frame, door, 0.5);
    app.evaluate();
    // At an angle of 0 the door has the direction of the frame, so their places no longer tell to
    // which side it was open. The frame is turned in that state, before the door gets an angle
    // again.
    for (const auto& [changed, value] : {std::pair(opening, 0.0), {turn, 1.3}, {opening, 0.6}}) {
      changed->value = value;
      app.evaluate();
    }
    EXPECT_TRUE(app.satisfied()) << scale;
    // The scale 1 has to come first in the list, because the other scales are compared with the
    // direction kept here.
    if (scale == 1.0) first = door->along;
    EXPECT_LT(length(door->along - first), 1e-6) << scale;
  }
}

}  // namespace
