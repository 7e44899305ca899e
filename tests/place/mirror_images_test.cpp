// Where constraints leave several places to a geometry, the application can lead it through all of them.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "application/application.h"

namespace {

using in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// Of a line, where it comes nearest to the origin, and its direction.
bool are_same(const geometry& a, const geometry& b) {
  // `along` has to be a unit vector: the part of `at` that lies along the line is taken away, so
  // two lines that differ by a slide along themselves give the same point.
  const auto nearest = [](const geometry& g) {
    return g.type == HXL3_POINT ? g.at : g.at - dot(g.at, g.along) * g.along;
  };
  // The cross product is zero for opposite directions too, so a line that is merely turned over
  // doesn't count as another place.
  return length(nearest(a) - nearest(b)) < 1e-6 && length(cross(a.along, b.along)) < 1e-6;
}

TEST(mirror_images, are_all_found) {
  const struct {
    const char* what;
    int count;
    std::function<geometry*(application&)> add;
  } cases[] = {
      {"a point as far from three axes: the corners of a cube", 8,
       [](application& app) {
         geometry* point = app.point({1, 1, 1});
         // At √2 from each axis, y² + z², x² + z² and x² + y² are all 2, so each coordinate is 1
         // or -1, which makes 2 · 2 · 2 = 8 places.
         for (const vec& axis : {x, y, z}) app.distance(point, app.fixed(app.line({}, axis)), std::sqrt(2));
         return point;
       }},
      {"a point on a rod that runs through a slanting pipe", 2,
       [](application& app) {
         geometry* point = app.point({4, 0, 0});
         app.coincident(point, app.fixed(app.line({}, x)));
         // At 45 degrees, a point 4 along the rod is 4 / √2 = √8 from the slanting line. The other
         // place is (-4, 0, 0).
         app.distance(point, app.fixed(app.line({}, unit(vec{1, 1, 0}))), std::sqrt(8));
         return point;
       }},
      {"a line through a point, past two balls", 4,
       [](application& app) {
         // The squares add up to 16, so the direction is (√7, √7, √2) / 4, and the line passes (4,
         // 0, 0) at 4 · √(1 - 7/16) = 3. Signs give eight directions, but opposite ones are the
         // same line, which leaves four.
         geometry* line = app.line({}, unit(vec{std::sqrt(7), std::sqrt(7), std::sqrt(2)}));
         app.coincident(line, app.fixed(app.point({})));
         for (const vec& axis : {x, y}) app.distance(line, app.fixed(app.point(4 * axis)), 3);
         return line;
       }},
      {"a line through a point, past two others", 4,
       [](application& app) {
         const vec along = unit(vec{1, 2, -4});
         geometry* line = app.line({}, along);
         app.coincident(line, app.fixed(app.point({})));
         // Lines are as far apart as `at` reaches along their common normal, so the drawn line
         // already meets both distances. For the first post the normal is (6, -1, 1) / √38, and
         // the distance 11 / √38, about 1.78.
         for (const auto& [at, post] : {std::pair{vec{2, 4, 3}, vec{0, 1, 1}}, {vec{5, -1, 0}, x}})
           app.distance(line, app.fixed(app.line(at, post)), std::abs(dot(at, unit(cross(along, post)))));
         return line;
       }},
      {"a line through a point, past two others that are nearly parallel", 4,
       [](application& app) {
         const vec along = unit(vec{0.060, -0.311, -0.949});
         geometry* line = app.line({}, along);
         app.coincident(line, app.fixed(app.point({})));
         for (const auto& [at, post] : {std::pair{vec{7.456, 5.189, 0.659}, unit(vec{-0.778, 0.615, 0.128})},
                                        {vec{-2.286, 2.158, -2.632}, unit(vec{-0.804, 0.585, 0.106})}})
           app.distance(line, app.fixed(app.line(at, post)), std::abs(dot(at, unit(cross(along, post)))));
         return line;
       }},
      {"a line past two others and two points", 4,
       [](application& app) {
         const vec along = unit(vec{-0.28, 0.50, 0.82});
         geometry* line = app.line({}, along);
         for (const auto& [at, post] : {std::pair{vec{-2.55, -5.41, 2.12}, unit(vec{-0.59, -0.61, -0.53})},
                                        {vec{0.23, -5.78, -2.04}, unit(vec{0.72, -0.65, -0.24})}})
           app.distance(line, app.fixed(app.line(at, post)), std::abs(dot(at, unit(cross(along, post)))));
         // The line is drawn through the origin, so this cross product with its unit direction is
         // its distance from `at`. Nothing holds it to the origin, and the four distances take up
         // the four freedoms of a line.
         for (const vec& at : {vec{6.83, -0.28, -3.26}, vec{-1.99, -2.80, 1.92}})
           app.distance(line, app.fixed(app.point(at)), length(cross(at, along)));
         return line;
       }},
      {"an upright cylinder past two beams", 4,
       [](application& app) {
         geometry* post = app.cylinder({2, 3, 0}, z, 1);
         app.radius(post, 1);
         app.parallel(post, app.fixed(app.line({}, z)));
         // The axis is drawn at x = 2, y = 3, and either coordinate may change its sign.
         app.distance(post, app.fixed(app.line({}, x)), 3);
         app.distance(post, app.fixed(app.line({}, y)), 2);
         return post;
       }},
  };
  for (const auto& [what, count, add] : cases) {
    application app;
    geometry* held = add(app);
    app.evaluate();
    // These are copies, because `held` itself is moved to the next place in each round.
    std::vector<geometry> places;
    int found = 0, number = 0;
    HXL3_enquire_chirality(app.system(), app.node(held), &found, &number);
    EXPECT_EQ(found, count) << what;
    for (int i = 0; i < found; ++i) {
      EXPECT_TRUE(app.satisfied()) << what;
      EXPECT_TRUE(std::ranges::none_of(places, [held](const geometry& g) { return are_same(g, *held); }))
          << what;
      places.push_back(*held);
      HXL3_change_chirality(app.system(), app.node(held), &found, &number);
      app.re_evaluate();
    }
    // After as many changes as there are places, the geometry must be back in the first one. If
    // none was found, the check for empty fails the test before `front()` is reached.
    EXPECT_TRUE(!places.empty() && are_same(places.front(), *held)) << what;
  }
}

}  // namespace
