// What symmetries say about the rest of a model.

#include <gtest/gtest.h>

#include <cmath>

#include "application/application.h"

namespace {

using geometry = in_memory::geometry;

// The mirror is the plane x = 0, so the image of (x, y, z) is (-x, y, z). It starts free, and both
// tests fix it themselves.
struct symmetries : testing::Test {
  application app;

  geometry* mirror = app.plane({}, {1, 0, 0});
};

// A body that turns about a fixed point, and another that must be its mirror image.
TEST_F(symmetries, between_bodies_may_be_more_than_enough) {
  app.fixed(mirror);
  // Puts the second of each pair out of place, so that its body has to be moved to where the
  // mirror wants it.
  const auto turned = motion::rotation({-4, 0, 0}, {1, 2, 3}, 0.2);
  for (bool has_fixed_image : {true, false}) {
    SCOPED_TRACE(has_fixed_image);
    auto *body = app.set({}), *its_image = app.set({});
    const auto add = [&](geometry* a, geometry* b) {
      b->at = turned(b->at);
      b->along = turned.turn(b->along);
      app.move_to_set(a, body);
      app.move_to_set(b, its_image);
      // The second pass skips just the pair of the fixed point. Sphere, line, plane and cylinder
      // must then tie the bodies together.
      if (!a->is_fixed || has_fixed_image) app.symmetric(a, b, mirror);
    };
    add(app.fixed(app.point({4, 4, 4})), app.point({-4, 4, 4}));
    add(app.sphere({5, 1, 2}, 1), app.sphere({-5, 1, 2}, 1));
    add(app.line({3, -4, 1}, {0, 3, 4}), app.line({-3, -4, 1}, {0, 3, 4}));
    add(app.plane({7, 2, -3}, {1, 2, 2}), app.plane({-7, 2, -3}, {-1, 2, 2}));
    // Reflection turns (1, 0, 0) into (-1, 0, 0), so this image runs against the reflected
    // direction, but along the same axis.
    add(app.cylinder({2, 2, 2}, {1, 0, 0}, 2), app.cylinder({-2, 2, 2}, {1, 0, 0}, 2));
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// No point has two images. What has nothing to do with the contradiction is solved all the same.
TEST_F(symmetries, that_contradict_are_reported_alone) {
  app.fixed(mirror);
  // b asks for a at (2, 1, 0) and c for a at (2, 3, 0). Both are fixed, so one symmetry has to
  // fail.
  auto *a = app.point({2, 1, 0}), *b = app.fixed(app.point({-2, 1, 0})),
       *c = app.fixed(app.point({-2, 3, 0}));
  // The fixed image asks for a line through (5, 0, 0) along (0, 1, 1), so this one has to shift
  // and turn by 45 degrees.
  auto *line = app.line({5, 0, 0.1}, {0, 1, 0}), *its_image = app.fixed(app.line({-5, 0, 0}, {0, 1, 1}));
  auto *first = app.symmetric(a, b, mirror), *second = app.symmetric(a, c, mirror);
  auto* other = app.symmetric(line, its_image, mirror);
  app.evaluate();
  EXPECT_TRUE(app.satisfied(other));
  EXPECT_EQ(app.status(other), HXL3_D_SOLVED);
  // A violated constraint must not be called solved, but one that happens to hold may be reported
  // as failed.
  for (auto* each : {first, second}) EXPECT_TRUE(app.satisfied(each) || app.status(each) != HXL3_D_SOLVED);
  EXPECT_FALSE(app.status(first) == HXL3_D_SOLVED && app.status(second) == HXL3_D_SOLVED);
}

// What lies in the mirror is its own image. So the two are one, and touch everywhere.
TEST(symmetry, lets_a_circle_touch_its_image_where_both_are_one) {
  application app;
  auto *ring = app.fixed(app.circle({}, {0, 0, 1}, 1)), *its_image = app.circle({0.1, 0, 0}, {0, 0, 1}, 1);
  auto* symmetry = app.symmetric(ring, its_image, app.fixed(app.plane({}, {0, 0, 1})));
  auto* touch = app.tangent(ring, its_image);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  for (auto* each : {symmetry, touch}) EXPECT_EQ(app.status(each), HXL3_D_SOLVED);
}

TEST(symmetry, lets_two_images_of_one_circle_touch) {
  application app;
  const vec x{1, 0, 0}, z{0, 0, 1};
  // The mirror at x = 3 sends the ring's centre to (6, 0, 0). Both circles belong there, though
  // one starts at 6.1, so the touch is one of circles that coincide.
  auto *mirror = app.fixed(app.plane(3 * x, x)), *ring = app.fixed(app.circle({}, z, 1)),
       *image = app.circle(6 * x, z, 1), *other = app.circle(6.1 * x, z, 1);
  for (auto* each : {image, other}) app.symmetric(ring, each, mirror);
  auto* touch = app.tangent(image, other);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(touch), HXL3_D_SOLVED);
}

TEST(symmetry, puts_a_free_mirror_between_two_faces_however_it_starts) {
  for (double turn : {0.3, 1.0, 1.5}) {
    application app;
    auto *floor = app.fixed(app.plane({}, {0, 0, 1})), *ceiling = app.fixed(app.plane({0, 0, 4}, {0, 0, 1}));
    auto* mirror = app.plane({1, 1, 1}, {std::sin(turn), 0, std::cos(turn)});
    app.symmetric(floor, ceiling, mirror);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << turn;
    // Halfway between z = 0 and z = 4. The solved mirror is level, so the height of any point on
    // it will do.
    EXPECT_NEAR(mirror->at.z, 2, 1e-9);
  }
}

TEST(symmetry, stands_a_free_mirror_between_circles_on_one_axis_however_it_starts) {
  for (double turn : {0.3, 1.0, 1.5}) {
    application app;
    auto *rim = app.circle({0, 0, 2}, {0, 0, 1}, 1), *its_image = app.circle({0, 0, -2}, {0, 0, 1}, 1);
    app.concentric(rim, its_image);
    app.symmetric(rim, its_image, app.plane({1, 1, 0.3}, {std::sin(turn), 0, std::cos(turn)}));
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << turn;
    // Were the circles to fall together, a plane through their axis would satisfy the symmetry as
    // well. They start 4 apart and must not collapse into that.
    EXPECT_GT(length(rim->at - its_image->at), 1) << turn;
  }
}

TEST(symmetry, finds_the_middle_plane_of_axes_that_are_a_distance_apart) {
  for (const HXL3_g_type kind : {HXL3_LINE, HXL3_CYLINDER, HXL3_CIRCLE}) {
    application app;
    const auto shaft = [&](const vec& at, const vec& along) {
      if (kind == HXL3_LINE) return app.line(at, along);
      return kind == HXL3_CYLINDER ? app.cylinder(at, along, 1) : app.circle(at, along, 1);
    };
    auto *first = app.fixed(shaft({}, {0, 0, 1})), *second = shaft({4.1, 0.1, 0.1}, {0.02, 0, 1});
    app.symmetric(first, second, app.plane({1.9, 0.1, 0.3}, {1, 0.05, -0.03}));
    app.distance(first, second, 4);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // The second axis could circle round the first at distance 4 and take the mirror along, so the
    // test asks for a solution near the start, which is 0.17 away, and not for an exact place.
    EXPECT_LT(length(second->at - vec{4, 0, 0}), 0.2);
  }
}

TEST(symmetry, leaves_a_free_mirror_and_one_of_two_bodies_where_they_are) {
  application app;
  auto *left = app.set({}), *right = app.set({}), *mirror = app.plane({}, {1, 0, 0});
  app.set({mirror, app.plane({}, {0, 1, 0})});
  std::vector<in_memory::geometry*> corners;
  for (const vec& at : {vec{2, 0, 0}, vec{3, 1, 0}, vec{2, 1, 1}, vec{4, 0, 2}}) {
    corners.push_back(app.point(at));
    // The true image is (-x, y, z), so each image is off by the same (0.03, 0, 0.02), and one
    // shift of the right body mends all four pairs.
    auto* image = app.point({0.03 - at.x, at.y, at.z + 0.02});
    app.move_to_set(corners.back(), left);
    app.move_to_set(image, right);
    app.symmetric(corners.back(), image, mirror);
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(length(mirror->at), 0);
  // The corner was drawn 1 away from this fixed point. Asking for 1.2 and then 1.3 forces bodies
  // that were already in place to move while the symmetries keep holding.
  auto* reach = app.distance(corners[0], app.fixed(app.point({2, 0, -1})), 1.2);
  app.re_evaluate();
  reach->value = 1.3;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST(symmetry, lets_pipes_cross_where_they_touch) {
  application app;
  // The image's axis is (1, -1, 0) through the origin. Both pipes then pass through (0, 0, 1) with
  // the same tangent plane, so they touch there although they cut through each other.
  auto *pipe = app.fixed(app.cylinder({}, {1, 1, 0}, 1)), *other = app.cylinder({0, 0, 0.1}, {1, -1, 0.1}, 1);
  app.symmetric(pipe, other, app.fixed(app.plane({}, {0, 1, 0})));
  app.tangent(pipe, other);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// Their walls are apart, but their axes cross in the mirror.
TEST(symmetry, finds_the_mirror_between_crossing_cylinders) {
  application app;
  auto *duct = app.fixed(app.cylinder({}, {1, 0, 2}, 1)),
       *its_image = app.fixed(app.cylinder({}, {-1, 0, 2}, 1));
  // The plane x = 0 swaps the axes, and so does z = 0 if their sense is ignored. The test checks
  // that the symmetry holds, not which mirror was found.
  auto* found = app.symmetric(duct, its_image, app.plane({0.1, 0, 0}, {1, 0.1, 0}));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(found), HXL3_D_SOLVED);
}

TEST(symmetry, holds_between_crossing_cylinders_on_bodies_that_hold_each_other) {
  application app;
  auto *duct = app.cylinder({}, {1, 0, 2}, 1), *its_image = app.cylinder({}, {-1, 0, 2}, 1);
  auto *pin = app.cylinder({0, 3, 0}, {0, 1, 2}, 2), *hole = app.cylinder({0, 3, 0}, {0, 1, 2}, 2);
  // These points lie off the pin's axis, so they stop the turning and sliding that the concentric
  // pair leaves free. The two bodies can then move only as one.
  auto *tip = app.point({5, 0, 0}), *notch = app.point({5, 0, 0});
  app.set({duct, pin, tip});
  app.set({its_image, hole, notch});
  app.concentric(pin, hole);
  app.coincident(tip, notch);
  auto* found = app.symmetric(duct, its_image, app.fixed(app.plane({}, {1, 0, 0})));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(found), HXL3_D_SOLVED);
}

// The image of the cone is given by a wider circle.
TEST(symmetry, places_images_of_tori_cones_and_ellipses) {
  application app;
  auto* mirror = app.fixed(app.plane({}, {1, 0, 0}));
  const vec at{4, 1, 0}, off{-4.1, 1.2, 0.1}, along = unit(vec{1, 2, 3}), tilted = unit(vec{-1, 2.1, 2.9});
  // All six shapes exist before the first pass. A cone's circle of radius 3 lies elsewhere on the
  // axis than that of radius 1, so the cone's image can't simply end up centred at (-4, 1, 0).
  for (const auto& [original, image] : {std::pair(app.torus(at, along, 3, 1), app.torus(off, tilted, 3, 1)),
                                        std::pair(app.cone(at, along, 1, 0.5), app.cone(off, tilted, 3, 0.5)),
                                        std::pair(app.ellipse(at, along, across(along), 3, 2),
                                                  app.ellipse(off, tilted, across(tilted), 3, 2))}) {
    auto* found = app.symmetric(app.fixed(original), image, mirror);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_EQ(app.status(found), HXL3_D_SOLVED);
  }
}

// Also where the image was drawn in the other sense, or has to turn over with its body.
TEST(symmetry, gives_the_image_the_sense_that_is_asked_for) {
  const vec along = unit(vec{1, 2, 3}), mirrored{-along.x, along.y, along.z};
  for (bool is_in_body : {false, true})
    for (double drawn : {1, -1}) {
      application app;
      const vec at{1, 0, 0}, there{-1, 0, 0};
      auto* mirror = app.fixed(app.plane({}, {1, 0, 0}));
      for (const auto& [original, image] :
           {std::pair(app.line(at, along), app.line(there, drawn * mirrored)),
            std::pair(app.plane(at, along), app.plane(there, drawn * mirrored)),
            std::pair(app.circle(at, along, 2), app.circle(there, drawn * mirrored, 2))}) {
        // The extra point lies off the image, so turning the image over swings a whole body round.
        if (is_in_body) app.set({image, app.point({-3, 1, 0})});
        auto* found = app.symmetric(app.fixed(original), image, mirror);
        for (const auto asked : {HXL3_ALIGNMENT_ALIGN, HXL3_ALIGNMENT_ANTI_ALIGN}) {
          // The second sense is asked of a model already solved for the first, so the image has to
          // turn over between the two calls.
          found->aligned(asked);
          app.re_evaluate();
          EXPECT_EQ(app.status(found), HXL3_D_SOLVED);
          EXPECT_NEAR(dot(image->along, mirrored), asked == HXL3_ALIGNMENT_ALIGN ? 1 : -1, 1e-9);
        }
      }
    }
}

// A line has two images that contradict each other, so one of them isn't where the graph has them both.
TEST(symmetry, that_fails_doesnt_leave_constraints_solved_that_are_violated) {
  application app;
  auto* mirror = app.plane({10, 2, -2}, {1, 0, 1});
  auto *original = app.line({2, 8, 12}, {1, 1, 0}), *image = app.line({-6, 5, 5}, {0, 0, -1}),
       *other = app.line({-6, 5, 5}, {0, -1, 2});
  auto *a = app.point({-9, 8, 4}), *b = app.point({-13, -3, 2});
  // Both lines should be the one image, yet their angles to the original are 1 and 2. Reversing a
  // line turns 1 into pi - 1, about 2.14, which isn't 2 either.
  app.angle(image, original, 1);
  app.angle(other, original, 2);
  const auto asked = {app.symmetric(image, original, mirror), app.symmetric(original, other, mirror),
                      app.distance(a, image, 4), app.distance(b, other, 11), app.distance(a, b, 11)};
  app.evaluate();
  for (auto* each : asked) EXPECT_TRUE(app.satisfied(each) || app.status(each) != HXL3_D_SOLVED);
}

// One of them takes over what touches the other, and its rim still counts.
TEST(symmetry, lets_circles_be_touched_that_are_their_own_images) {
  for (double off : {-0.01, 0.0, 0.01})
    for (bool are_coincident : {true, false}) {
      application app;
      auto* mirror = app.fixed(app.plane({}, {1, 0, 0}));
      // Once the ring is centred at x = 0 and the upright circle has moved from 1.01 to 1, both
      // rims pass through (1, 1, 0) along z, and touch there.
      auto *ring = app.circle({0, 1, 0}, {0, 1, 0}, 1), *image = app.circle({off, 1, 0}, {0, 1, 0}, 1),
           *upright = app.circle({1.01, 0, 0}, {1, 0, 0}, 1);
      are_coincident ? app.coincident(ring, image) : app.concentric(ring, image);
      app.symmetric(ring, image, mirror);
      app.parallel(mirror, upright);
      auto* found = app.tangent(ring, upright);
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      EXPECT_EQ(app.status(found), HXL3_D_SOLVED);
    }
}

}  // namespace
