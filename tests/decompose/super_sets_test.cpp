// Bodies that hold each other rigidly are solved by themselves first.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <numeric>
#include <random>
#include <vector>

#include "application/application.h"
#include "support/solved_by.h"

namespace {

using in_memory::dimension;
using in_memory::geometry;

const vec x{1, 0, 0}, z{0, 0, 1};

// A sheet in which points and the bars between them are drawn beside their places.
class sheet {
 public:
  explicit sheet(double off) : place_(-off, off) {}

  // Keeps the true place, but draws the point up to off beside it in x and in y. The index that it
  // answers is good for both lists.
  int point(const vec& at) {
    places_.push_back(at);
    points_.push_back(app.point(at + vec{place_(random_), place_(random_), 0}));
    app.coincident(points_.back(), plane_);
    return static_cast<int>(points_.size()) - 1;
  }
  dimension* bar(int a, int b) {
    // The length comes from the true places, not from the drawn ones, so that all bars can be
    // satisfied together.
    return app.distance(points_[a], points_[b], length(places_[a] - places_[b]));
  }
  // A row of triangles from one point to another.
  // Answers its first bar.
  dimension* strip(int from, int to, int count) {
    const vec start = places_[from], step = (1.0 / count) * (places_[to] - start);
    const vec aside = 0.4 * unit(cross(z, step));
    // low runs along the straight line between the ends, high along the tips of the triangles
    // beside it.
    int low = from, high = point(start + 0.5 * step + aside);
    dimension* const first = bar(low, high);
    for (int i = 1; i <= count; ++i) {
      // The last triangle ends in the given point instead of a new one. For a count of 300, a
      // strip has 601 points and 1 + 600 + 598 = 1199 bars, which are the 2 * 601 - 3 that make it
      // just rigid in the plane.
      const int next = i == count ? to : point(start + double(i) * step);
      bar(next, low), bar(next, high);
      if (i == count) break;
      const int above = point(start + (i + 0.5) * step + aside);
      bar(above, high), bar(above, next);
      low = next, high = above;
    }
    return first;
  }

  application app;

 private:
  // This uses app, which therefore has to be declared before it.
  geometry* plane_ = app.fixed(app.plane({}, z));
  std::mt19937 random_{4};
  std::uniform_real_distribution<double> place_;
  std::vector<vec> places_;
  std::vector<geometry*> points_;
};

TEST(super_sets, three_strips_meet_like_three_bars_from_far_off) {
  constexpr int count = 300;
  sheet drawn(0.3);
  // The corners are (0, 0), (150, 0) and (75, 120), so the sides are 150, 141.5 and 141.5 long, in
  // 300 triangles each.
  const std::array corners{drawn.point({}), drawn.point(0.5 * count * x),
                           drawn.point({0.25 * count, 0.4 * count, 0})};
  for (int i = 0; i < 3; ++i) drawn.strip(corners[i], corners[(i + 1) % 3], count);
  drawn.app.evaluate();
  EXPECT_TRUE(drawn.app.satisfied());
  EXPECT_TRUE(was_solved_by(drawn.app, "component: super sets one by one"));
}

TEST(super_sets, follow_changed_and_replaced_bars) {
  constexpr int count = 20;
  sheet drawn(0.02);
  const std::array corners{drawn.point({}), drawn.point(0.5 * count * x),
                           drawn.point({0.25 * count, 0.4 * count, 0})};
  std::array<dimension*, 3> bars;
  for (int i = 0; i < 3; ++i) bars[i] = drawn.strip(corners[i], corners[(i + 1) % 3], count);
  drawn.app.evaluate();
  for (dimension* bar : bars) {
    const auto follows = [&](double value) {
      bar->value = value;
      drawn.app.evaluate();
      return drawn.app.satisfied();
    };
    // Kept because the last change below goes back to it, on the bar that replaces this one.
    const double before = bar->value;
    EXPECT_TRUE(follows(1.05 * before));
    // Read before the bar is erased. The evaluation without it makes the strip come apart before
    // the new bar joins it again.
    geometry *const a = bar->first.on, *const b = bar->second.on;
    drawn.app.erase(bar);
    drawn.app.evaluate();
    bar = drawn.app.distance(a, b, 0.97 * before);
    drawn.app.evaluate();
    EXPECT_TRUE(drawn.app.satisfied());
    EXPECT_TRUE(follows(before));
  }
}

// Each point is placed by three of the last ones, so that errors grow from one to the next, until a point has
// no place by those before it.
void expect_heaps_solved_by(const char* strategy, int count) {
  application app;
  std::mt19937 random{7};
  const auto any = [&random](double by) {
    std::uniform_real_distribution part(-by, by);
    return vec{part(random), part(random), part(random)};
  };
  std::vector<vec> places;
  std::vector<geometry*> points;
  const auto bar = [&](int a, int b) { app.distance(points[a], points[b], length(places[a] - places[b])); };
  // Two heaps of count points each, in cubes 6 wide whose middles are 12 apart.
  for (int i = 0; i < 2 * count; ++i) {
    places.push_back(vec{i < count ? 0.0 : 12.0, 0, 0} + any(3));
    points.push_back(app.point(places.back() + any(0.02)));
    // Up to 8 points before this one in its own heap. i % count is how many there are, so the
    // second heap starts with none and gets no bar to the first one here.
    std::vector<int> last(std::min(i % count, 8));
    std::iota(last.begin(), last.end(), i - static_cast<int>(last.size()));
    std::ranges::shuffle(last, random);
    // The first three points of a heap find only 0, 1 and 2 others. So a heap has 3 * count - 6
    // bars, just enough to be rigid in space.
    for (std::size_t k = 0; k < std::min<std::size_t>(last.size(), 3); ++k) bar(i, last[k]);
  }
  // Six bars take the six freedoms between the heaps. The factor (5 * i + 2) % 6 runs through 2,
  // 1, 0, 5, 4, 3, so each bar has ends of its own.
  for (int i = 0; i < 6; ++i) bar(i * (count / 6), count + (5 * i + 2) % 6 * (count / 6));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_TRUE(was_solved_by(app, strategy));
}

TEST(super_sets, are_solved_simultaneously_where_errors_grow) {
  expect_heaps_solved_by("component: super sets", 100);
  expect_heaps_solved_by("component: all bodies", 200);
}

}  // namespace
