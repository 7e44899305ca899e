/*
 * Builds random models whose dimensions are measured from positions already known, shifts the free
 * points a little and checks that evaluating the model brings them back. The constructor must lay
 * down fixed geometry first, because add_point measures from it and from earlier points. After
 * that come disturb, the evaluation and the count of points that ended up elsewhere.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "application/application.h"

// Whole models of points, each placed from geometry that was placed before it.

namespace {

class random_model {
 public:
  explicit random_model(unsigned seed) : random_(seed) {
    for (int i = 0; i < 4; ++i) {
      points_.push_back(app.fixed(app.point(place())));
      lines_.push_back(app.fixed(app.line(place(), unit(place()))));
      planes_.push_back(app.fixed(app.plane(place(), unit(place()))));
    }
  }

  // Constrained as it stands, and then moved a little.
  void add_point() {
    // One point must not be measured twice from the same geometry, but the next point may use it
    // again.
    used_.clear();
    const vec at = place();
    in_memory::geometry* p = app.point(at);
    switch (random_() % 4) {
      case 0:
        // Three distances leave up to two mirrored solutions, so the point has to start near the
        // one that was measured.
        for (int i = 0; i < 3; ++i) measure_point(p);
        break;
      case 1:
        measure_plane(p);
        for (int i = 0; i < 2; ++i) measure_point(p);
        break;
      case 2:
        for (int i = 0; i < 2; ++i) measure_plane(p);
        measure_point(p);
        break;
      default:
        for (int i = 0; i < 2; ++i) measure_plane(p);
        measure_line(p);
    }
    free_.push_back(p);
    expected_.push_back(at);
    // Added only after measuring, so that a point can't pick itself.
    points_.push_back(p);
  }
  void disturb(double by) {
    // With 1e-5, no coordinate moves by more than 1e-4.
    for (in_memory::geometry* p : free_) p->at = p->at + by * place();
  }
  int count_away() const {
    int n = 0;
    for (std::size_t i = 0; i < free_.size(); ++i) n += length(free_[i]->at - expected_[i]) > 1e-4;
    return n;
  }

  application app;

 private:
  double number() { return std::uniform_real_distribution(-10.0, 10.0)(random_); }
  vec place() { return {number(), number(), number()}; }
  in_memory::geometry* pick(const std::vector<in_memory::geometry*>& from) {
    for (;;) {
      in_memory::geometry* g = from[random_() % from.size()];
      // This ends because a point needs at most three of a kind, and there are at least four of
      // each.
      if (std::ranges::find(used_, g) == used_.end()) return used_.emplace_back(g);
    }
  }

  void measure_point(in_memory::geometry* p) {
    in_memory::geometry* q = pick(points_);
    app.distance(p, q, length(p->at - q->at));
  }
  void measure_line(in_memory::geometry* p) {
    in_memory::geometry* l = pick(lines_);
    app.distance(p, l, length(cross(p->at - l->at, l->along)));
  }
  void measure_plane(in_memory::geometry* p) {
    in_memory::geometry* s = pick(planes_);
    app.distance(p, s, std::abs(dot(p->at - s->at, s->along)));
  }

  std::mt19937 random_;
  std::vector<in_memory::geometry*> points_, lines_, planes_, free_, used_;
  std::vector<vec> expected_;
};

TEST(point_models, are_solved_to_where_they_were_measured) {
  for (unsigned seed = 0; seed < 200; ++seed) {
    SCOPED_TRACE(seed);
    random_model model(seed);
    for (int i = 0; i < 10; ++i) model.add_point();
    model.disturb(1e-5);
    model.app.evaluate();
    EXPECT_TRUE(model.app.satisfied());
    EXPECT_EQ(model.count_away(), 0);
  }
}

}  // namespace
