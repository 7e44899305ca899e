#pragma once

#include <cmath>
#include <numbers>
#include <random>
#include <vector>

#include "application/application.h"

// A frame of bars between joints. It is drawn as its bars ask, and then disturbed.
class frame {
 public:
  using joint = application::geometry;

  explicit frame(unsigned seed = 1) : random_(seed) {}

  joint* point(const vec& at) { return joints.emplace_back(app.point(at)); }
  joint* point() { return point(place()); }
  joint* line() { return line(unit(place())); }
  joint* plane() { return plane(unit(place())); }
  joint* line(const vec& along) { return joints.emplace_back(app.line(place(), along)); }
  joint* plane(const vec& normal) { return joints.emplace_back(app.plane(place(), normal)); }
  application::dimension* bar(joint* a, joint* b) {
    const vec offset = b->at - a->at;
    const double size = b->type == HXL3_POINT  ? length(offset)
                        : b->type == HXL3_LINE ? length(cross(offset, b->along))
                                               : std::abs(dot(offset, b->along));
    return bars.emplace_back(app.distance(a, b, size));
  }

  // Each of these is rigid, and no joint inside can be placed by three bars while the rest hangs on its ends.

  // Two pyramids on one triangle: it stands for a bar between their tips.
  void spindle(joint* a, joint* b) { span(a, b, 3); }
  void octahedron(joint* a, joint* b) { span(a, b, 4); }
  // Bars to a line or plane end where that is nearest.
  void brace(joint* a, joint* b) {
    const vec middle = place();
    std::vector<joint*> corners;
    for (int i = 0; i < 4; ++i) {
      corners.push_back(point(middle + 0.5 * place()));
      for (int j = 0; j < i; ++j) bar(corners[i], corners[j]);
    }
    for (joint* end : {a, b})
      for (int i = end->type == HXL3_LINE ? 0 : 1; i < 4; ++i) bar(corners[i], end);
  }
  // Joints on paper, at z = 0, and two triangles that stand for a bar there.
  joint* drawn(const vec& at) {
    if (!paper_) paper_ = app.fixed(app.plane({}, {0, 0, 1}));
    joint* made = point({at.x, at.y, 0});
    app.coincident(made, paper_);
    return made;
  }
  void diamond(joint* a, joint* b) {
    const vec along = b->at - a->at, aside = number(0.2, 0.4) * cross({0, 0, 1}, along);
    joint* sides[] = {drawn(a->at + number(0.4, 0.6) * along + aside),
                      drawn(a->at + number(0.4, 0.6) * along - aside)};
    for (joint* each : sides)
      for (joint* end : {a, b}) bar(each, end);
    bar(sides[0], sides[1]);
  }
  // Three legs under a spindle.
  void foot(joint* a) {
    joint* top = point(a->at + number(3, 5) * unit(place()));
    joint* inside = point(a->at + number(0.6, 0.9) * (top->at - a->at) + 0.6 * unit(place()));
    const std::vector<joint*> ring = ring_between(a, top, 3);
    for (joint* each : ring)
      for (joint* end : {a, top, inside}) bar(each, end);
    bar(top, inside);
    bar(ring[0], ring[1]);
    bar(ring[1], ring[2]);
  }

  void disturb(double by) {
    for (joint* each : joints)
      if (!each->is_fixed) each->at = each->at + by * vec{number(-1, 1), number(-1, 1), number(-1, 1)};
  }

  // Whether bars to the other one and to those before will place the joint well.
  static bool is_well_apart(const joint* made, const joint* other, const std::vector<joint*>& before) {
    const auto towards = [made](const joint* end) { return unit(end->at - made->at); };
    if (other == made || length(other->at - made->at) < 2) return false;
    for (const joint* each : before)
      if (length(cross(towards(each), towards(other))) < 0.5) return false;
    return before.size() < 2 ||
           std::abs(dot(cross(towards(before[0]), towards(before[1])), towards(other))) > 0.3;
  }

  joint* one_of(const std::vector<joint*>& these) { return these[random_() % these.size()]; }
  double number(double low, double high) { return std::uniform_real_distribution(low, high)(random_); }
  vec place() { return {number(-10, 10), number(-10, 10), number(-10, 10)}; }

  application app;
  std::vector<joint*> joints;
  std::vector<application::dimension*> bars;

 private:
  std::vector<joint*> ring_between(joint* a, joint* b, int count) {
    const vec axis = b->at - a->at, side = unit(cross(axis, place())), up = cross(unit(axis), side);
    const double size = length(axis) * number(0.3, 0.6);
    std::vector<joint*> ring;
    for (int i = 0; i < count; ++i) {
      const double turn = 2 * std::numbers::pi / count * (i + number(-0.1, 0.1));
      ring.push_back(point(a->at + number(0.4, 0.6) * axis +
                           size * number(0.8, 1.2) * (std::cos(turn) * side + std::sin(turn) * up)));
    }
    return ring;
  }
  void span(joint* a, joint* b, int count) {
    const std::vector<joint*> ring = ring_between(a, b, count);
    for (int i = 0; i < count; ++i)
      for (joint* end : {a, b, ring[(i + 1) % count]}) bar(ring[i], end);
  }

  std::mt19937 random_;
  joint* paper_ = nullptr;
};
