// Bodies that hold each other as firmly as if they were one are placed by themselves first.

#include <gtest/gtest.h>

#include <array>
#include <random>
#include <vector>

#include "application/application.h"

namespace {

using in_memory::geometry;

const vec x{1, 0, 0}, z{0, 0, 1};

// A sheet in which points and the bars between them are drawn beside their places.
class sheet {
 public:
  explicit sheet(double off) : place_(-off, off) {}

  int point(const vec& at) {
    places_.push_back(at);
    points_.push_back(app.point(at + vec{place_(random_), place_(random_), 0}));
    app.coincident(points_.back(), plane_);
    return static_cast<int>(points_.size()) - 1;
  }
  void bar(int a, int b) { app.distance(points_[a], points_[b], length(places_[a] - places_[b])); }
  // A row of triangles from one point to another.
  void strip(int from, int to, int count) {
    const vec start = places_[from], step = (1.0 / count) * (places_[to] - start);
    const vec aside = 0.4 * unit(cross(z, step));
    int low = from, high = point(start + 0.5 * step + aside);
    bar(low, high);
    for (int i = 1; i <= count; ++i) {
      const int next = i == count ? to : point(start + double(i) * step);
      bar(next, low), bar(next, high);
      if (i == count) break;
      const int above = point(start + (i + 0.5) * step + aside);
      bar(above, high), bar(above, next);
      low = next, high = above;
    }
  }

  application app;

 private:
  geometry* plane_ = app.fixed(app.plane({}, z));
  std::mt19937 random_{4};
  std::uniform_real_distribution<double> place_;
  std::vector<vec> places_;
  std::vector<geometry*> points_;
};

TEST(rigid_clusters, far_off_three_strips_find_together_as_three_bars_do) {
  constexpr int count = 300;
  sheet drawn(0.3);
  const std::array corners{drawn.point({}), drawn.point(0.5 * count * x),
                           drawn.point({0.25 * count, 0.4 * count, 0})};
  for (int i = 0; i < 3; ++i) drawn.strip(corners[i], corners[(i + 1) % 3], count);
  drawn.app.evaluate();
  EXPECT_TRUE(drawn.app.satisfied());
}

}  // namespace
