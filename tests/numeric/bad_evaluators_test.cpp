/*
 * Feeds curves and surfaces with broken evaluators to the solver: values that are no numbers,
 * infinite values, missing or wrong derivatives, jumps and senseless limits. The tests don't ask
 * for a solution there, except where one can still be found. They ask that evaluate returns, that
 * a dimension told as solved really is satisfied, and that geometry which couldn't be placed isn't
 * moved without need. One curve without a defect runs along, to show that the model itself can be
 * solved.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <span>

#include "application/application.h"

// Curves and surfaces of an application gone wrong: a group that needs them ends all the same, and claims
// nothing that isn't so.

namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN();
constexpr double infinite = std::numeric_limits<double>::infinity();

// Returns the point with its first and second derivative by t. It winds around z at radius 5 and
// rises with 3t², so its bend changes along the way.
in_memory::curve_point arc(double t) {
  const double x = std::cos(t), y = std::sin(t);
  return {{5 * x, 5 * y, 3 * t * t}, {-5 * y, 5 * x, 6 * t}, {-5 * x, -5 * y, 6}};
}

struct bad_curve {
  const char* description;
  in_memory::curve_function evaluate;
};

// The sound curve has to stay first, because the test recognises it by its address at the start of
// the array.
const bad_curve curves[] = {
    {"none of that", arc},
    {"no number anywhere",
     [](double) {
       return in_memory::curve_point{{nan, nan, nan}, {nan, 0, 0}, {}};
     }},
    {"no number beyond the start",
     [](double t) {
       // The limit lies between the places 0.5 and 0.8 that the test uses, so two of its points
       // find a proper curve and the third doesn't.
       return t > 0.51 ? in_memory::curve_point{{nan, 0, 0}, {1, 0, 0}, {}} : arc(t);
     }},
    {"infinite beyond the start",
     [](double t) {
       return t > 0.51 ? in_memory::curve_point{{infinite, 0, 0}, {infinite, 0, 0}, {}} : arc(t);
     }},
    {"no tangent",
     [](double t) {
       return in_memory::curve_point{arc(t).point, {}, {}};
     }},
    {"a jump",
     [](double t) {
       in_memory::curve_point at = arc(t);
       // Only the point jumps, by 3. The derivatives go on as if nothing had happened, so they
       // don't announce it.
       if (t > 0.52) at.point.z += 3;
       return at;
     }},
    {"derivatives that point the wrong way",
     [](double t) {
       return in_memory::curve_point{arc(t).point, -arc(t).first, arc(t).second};
     }},
};

TEST(bad_evaluators, end_a_group_without_false_claims) {
  for (const bad_curve& each : curves) {
    SCOPED_TRACE(each.description);
    application app;
    auto* curve = app.fixed(app.curve(each.evaluate, {0, 1}));
    std::vector<in_memory::geometry*> points;
    std::vector<in_memory::dimension*> constraints;
    const std::array places = {0.2, 0.5, 0.8};
    for (const double t : places) {
      // Each point starts a little beside its place, and its parameter 0.02 before it, so there is
      // something to solve even on the sound curve.
      points.push_back(app.point(arc(t).point + vec{0.1, 0.2, 0.1}));
      constraints.push_back(app.coincident(points.back(), curve)->to_parameter(curve, t - 0.02));
    }
    // The three distances form a triangle and are taken from the exact places on the sound arc,
    // which makes them consistent with the three coincidences.
    for (int i : {0, 1, 2}) {
      const int next = (i + 1) % 3;
      constraints.push_back(
          app.distance(points[i], points[next], length(arc(places[i]).point - arc(places[next]).point)));
    }
    // Copies are taken, as evaluating changes the points themselves.
    const std::vector<vec> starts = {points[0]->at, points[1]->at, points[2]->at};
    app.evaluate();
    EXPECT_EQ(static_cast<bool>(app.satisfied()), &each == curves);
    // A dimension may well be left unsolved. What it may not be is told as solved while it is
    // violated.
    for (in_memory::dimension* d : constraints)
      EXPECT_TRUE(app.status(d) != HXL3_D_SOLVED || app.satisfied(d)) << app.satisfied(d).objections;
    // What isn't placed stays, unless the others need it elsewhere.
    const std::span distances(constraints.end() - 3, constraints.end());
    for (int i : {0, 1, 2}) {
      // A distance that doesn't touch this point has no say in whether the point had to move.
      const bool are_others_met = std::ranges::all_of(distances, [&](auto* d) {
        return (d->first.on != points[i] && d->second.on != points[i]) || bool(app.satisfied(d));
      });
      const bool is_placed = app.status(points[i]) >= HXL3_G_WELL_DEFINED;
      EXPECT_TRUE(is_placed || are_others_met || points[i]->at == starts[i]);
    }
  }
}

TEST(bad_evaluators, leave_alone_what_would_touch_nowhere) {
  const auto curve = [](double t) {
    // The evaluator returns a y that is no number, and this makes sure that it doesn't come back
    // as a parameter.
    EXPECT_FALSE(std::isnan(t));
    return in_memory::curve_point{{t, nan, 0}, {1, 0, 0}, {}};
  };
  const auto surface = [](double u, double v) {
    return in_memory::surface_point{{u, v, nan}, {1, 0, 0}, {0, 1, 0}, {}, {}, {}};
  };
  application app;
  for (in_memory::geometry* nowhere : {app.curve(curve, {-5, 5}), app.surface(surface, {-5, 5}, {-5, 5})}) {
    app.fixed(nowhere);
    for (in_memory::geometry* free :
         {app.plane({0, 0, 1}, {0, 0.1, 1}), app.line({0, 0, 1}, {1, 0, 0.1}), app.sphere({0, 0, 1}, 1)}) {
      in_memory::dimension* touch = app.tangent(free, nowhere)->to_parameter(nowhere, 0.1, 0.1);
      app.evaluate();
      EXPECT_NE(app.status(touch), HXL3_D_SOLVED) << free->type;
      // The comparison is exact: a free geometry whose contact can't be computed must not move by
      // even a rounding error.
      EXPECT_EQ(free->at, (vec{0, 0, 1})) << free->type;
    }
  }
}

TEST(bad_evaluators, may_tell_limits_that_are_no_numbers) {
  application app;
  // The lower limit 3 still holds although the upper one is no number. The point at x = 1 lies
  // before the start of the curve, so its distance 2 is measured from (3, 0, 0).
  auto* curve = app.fixed(app.curve(in_memory::along_x, {.low = 3, .high = nan, .corners = {3}}));
  auto* point = app.point({1, 4, 0});
  app.distance(point, curve, 2);
  app.evaluate();
  EXPECT_NEAR(length(point->at - vec{3, 0, 0}), 2, 1e-8);
}

TEST(bad_evaluators, do_not_keep_the_search_from_ending) {
  // Between -1 and 1 the tangent claims a speed of 1e200 while the point advances by 1 per unit of
  // t. A step that is divided by that speed hardly moves, so a search could creep there without an
  // end.
  const auto racing = [](double t) {
    return in_memory::curve_point{{t, 0, 0}, {std::abs(t) < 1 ? 1e200 : 1, 0, 0}, {}};
  };
  application app;
  auto* curve = app.fixed(app.curve(racing, {-5, 5}));
  auto *point = app.point({-1.1, 1, 0}), *ball = app.sphere({0, 2, 0.5}, 1);
  auto* line = app.line({1, 1, 1}, {1, 0.3, 0.2});
  app.radius(ball, 1);
  app.coincident(point, curve)->to_parameter(curve, -1.4);
  app.tangent(ball, curve)->to_parameter(curve, 2);
  app.tangent(line, curve)->to_parameter(curve, -2);
  app.distance(point, ball, 2);
  app.distance(line, point, 1);
  app.evaluate();
  // No solution is asked for, only that nothing is flung away. A coordinate that is no number
  // fails the comparison as well.
  for (const vec& at : {point->at, ball->at, line->at}) EXPECT_LT(length(at), 100);
}

}  // namespace
