/*
 * Solves two towers that are mirror images in all but the way they are drawn, and checks that they
 * come out as images of each other only in so far as they are alike. The towers type builds both
 * halves from one list of places, so that the bars on either side have equal lengths. The tests
 * then evaluate it as it is or after a change to one half, and compare places and statuses.
 */
#include "preproc/symmetry_bonds.h"

#include <gtest/gtest.h>

#include <functional>
#include <random>
#include <string>
#include <vector>

#include "application/application.h"

namespace {

using in_memory::dimension;
using in_memory::geometry;

// A tower of points and bars, and one like it behind a mirror. Only their feet are mirrored.
struct towers {
  static constexpr int count = 40;

  explicit towers(int fixed_feet, double off = 0.02) {
    std::mt19937 random(3);
    const auto any = [&random](double most) { return std::uniform_real_distribution<>(-most, most)(random); };
    std::vector<vec> at;
    // Three points make a layer, as the division is one of integers: point 7 is near x = 6 and y =
    // 4.
    for (int i = 0; i < count; ++i)
      at.push_back({4.0 + 2 * (i % 3) + any(0.3), any(0.3) + i / 3 * 2, any(2)});
    for (int half : {0, 1})
      for (int i = 0; i < count; ++i) {
        // Fixed points are drawn exactly in place, for the bars are measured from there and the
        // points can't move to make up for an error.
        const bool is_fixed = half == 0 && i < fixed_feet;
        const vec drawn = at[i] + (is_fixed ? 0.0 : 1.0) * vec{any(off), any(off), any(off)};
        points[half].push_back(app.point(half == 0 ? drawn : seen(drawn)));
        if (is_fixed) app.fixed(points[half][i]);
        // From the fourth point on, each hangs on the three before it, which is just enough to
        // place it.
        for (int k = std::max(0, i - 3); k < i; ++k)
          if (!is_fixed)
            bars[half].push_back(app.distance(points[half][k], points[half][i], length(at[i] - at[k])));
      }
    for (int i = 0; i < 3; ++i) app.symmetric(points[0][i], points[1][i], mirror);
  }
  static vec seen(const vec& at) { return {-at.x, at.y, at.z}; }
  double farthest_from_image() const {
    double farthest = 0;
    for (int i = 0; i < count; ++i)
      farthest = std::max(farthest, length(points[0][i]->at - seen(points[1][i]->at)));
    return farthest;
  }

  application app;
  // The initialiser uses app, which therefore has to be declared before it.
  geometry* mirror = app.fixed(app.plane({}, {1, 0, 0}));
  std::vector<geometry*> points[2];
  std::vector<dimension*> bars[2];
};

// Both were drawn off differently, and what is loose would else go to different places.
TEST(symmetry_bonds, place_one_half_as_the_image_of_the_other) {
  for (int fixed_feet : {1, 3}) {
    SCOPED_TRACE(fixed_feet);
    towers model(fixed_feet);
    model.app.evaluate();
    EXPECT_TRUE(model.app.satisfied());
    // Being satisfied isn't enough: a point on three bars could also lie on the other side of
    // them, and with one fixed foot the towers can still turn.
    EXPECT_LT(model.farthest_from_image(), 1e-7);
    for (const auto& half : model.points)
      for (int i = 3; i < towers::count; ++i)
        EXPECT_EQ(model.app.status(half[i]), fixed_feet == 3 ? HXL3_G_WELL_DEFINED : HXL3_G_UNDER_DEFINED)
            << i;
  }
}

// Each half stands for itself as soon as anything about it differs.
TEST(symmetry_bonds, do_not_join_halves_that_differ) {
  const std::pair<const char*, std::function<void(towers&)>> cases[] = {
      {"a shorter bar", [](towers& m) { m.bars[1].back()->value *= 0.95; }},
      {"a bar less", [](towers& m) { m.app.erase(m.bars[1].back()); }},
      {"something hangs on it",
       [](towers& m) {
         m.app.distance(m.points[1].back(), m.app.point({0, 40, 0}), 9);
       }},
  };
  // Each change is made to a fresh model and to one that has been solved already.
  for (const bool is_known : {false, true})
    for (const auto& [what, change] : cases) {
      SCOPED_TRACE(what);
      towers model(3);
      if (is_known) model.app.evaluate();
      change(model);
      model.app.evaluate();
      EXPECT_TRUE(model.app.satisfied());
      // The last point is left with two bars and can swing around them. Its counterpart keeps
      // three and stays well defined.
      const bool is_loose = what == std::string("a bar less");
      EXPECT_EQ(model.app.status(model.points[1].back()),
                is_loose ? HXL3_G_UNDER_DEFINED : HXL3_G_WELL_DEFINED);
      EXPECT_EQ(model.app.status(model.points[0].back()), HXL3_G_WELL_DEFINED);
    }
}

}  // namespace
