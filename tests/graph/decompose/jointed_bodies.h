/*
 * Builds a model backwards from its solution: each joint is drawn where it already holds, and the
 * bodies are pulled apart afterwards. So a solution is known to exist, however many joints close
 * loops. Call `join` for the pairs first, then `draw` once, and then evaluate `app`. In between,
 * `members_` keeps the geometry of each body, and `constraints_` keeps calls that `draw` makes
 * when the bodies are in their sets.
 */
#pragma once

#include <deque>
#include <functional>
#include <random>
#include <vector>

#include "application/application.h"

// Rigid bodies that are joined at random, so that all joints hold. Then everything is disturbed.
class jointed_bodies {
 public:
  // The bodies start without geometry. They are only numbers from 0 to count - 1 until joints give
  // them members.
  jointed_bodies(int count, unsigned seed) : members_(count), random_(seed) {}

  int below(std::size_t limit) { return static_cast<int>(random_() % limit); }
  int count() const { return static_cast<int>(members_.size()); }

  // Draws one of twelve kinds of joint. Both indices must be below the count and differ, or the
  // joint would tie a body to itself.
  void join(int first, int second) {
    const vec at = place(), along = direction(), across = unit(cross(along, direction()));
    // One number serves as distance, radius or angle, depending on the joint. It stays between 0.1
    // and 3.1: never zero, and as an angle below π. The sense lets normals and axes point the same
    // way or against each other.
    const double sense = random_() % 2 == 0 ? 1 : -1, gap = 0.1 + 3 * std::abs(number());
    const auto plane = [&](int body, const vec& p, const vec& n) { return add(body, app.plane(p, n)); };
    const auto line = [&](int body, const vec& p, const vec& n) { return add(body, app.line(p, n)); };
    const auto point = [&](int body, const vec& p) { return add(body, app.point(p)); };
    const auto face_on_face = [&] {
      // The second plane goes through another point of the same plane, since `across` is
      // perpendicular to `along`. So the faces agree without sharing their origins.
      later(&application::coincident, plane(first, at, along), plane(second, at + across, sense * along));
    };
    const auto axis_in_hole = [&] {
      later(&application::coincident, line(first, at, along), line(second, at + along, sense * along));
    };
    switch (below(12)) {
      case 0: return face_on_face();
      case 1: return axis_in_hole();
      case 2:  // a pin with a stop
        face_on_face();
        return axis_in_hole();
      case 3: return later(&application::coincident, point(first, at), point(second, at));
      case 4: return later(&application::coincident, point(first, at), plane(second, at + across, along));
      case 5: return later(&application::coincident, point(first, at), line(second, at + along, along));
      case 6:
        // Only directions count here, so the second line may lie anywhere.
        return later(&application::perpendicular, line(first, at, along), line(second, place(), across));
      case 7: {
        auto *face = plane(first, at, along), *other = plane(second, at + gap * along, sense * along);
        constraints_.push_back([=, this] { app.distance(face, other, gap); });
        return;
      }
      case 8:
        return later(&application::coincident, point(first, at + gap * across),
                     add(second, app.circle(at, along, gap)));
      case 9: {  // a face touches a bent one, whose profile starts here
        const vec way = cross(along, across);
        // A parabola that leaves `at` in the direction of `way`. The plane holds `way` and `along`
        // and so touches the sweep at t = 0, in the middle of the range from -1 to 1.
        const auto profile = [=](double t) {
          return in_memory::curve_point{at + t * way + (t * t) * across, way + (2 * t) * across, 2 * across};
        };
        return later(&application::tangent, add(first, app.sweep(profile, along, {-1, 1})),
                     plane(second, at + gap * along, sense * across));
      }
      case 10: {  // a hinge that is opened at an angle
        auto *hinge = line(first, at, along), *other_hinge = line(second, at + gap * along, along);
        // `across`, turned by the gap about `along`. The normals of the two leaves thus form just
        // the angle that is asked for below.
        const vec turned = std::cos(gap) * across + std::sin(gap) * cross(along, across);
        auto *leaf = plane(first, at, across), *other_leaf = plane(second, at, turned);
        constraints_.push_back([=, this] { app.coincident(hinge, other_hinge)->aligned(); });
        constraints_.push_back([=, this] { app.angle(leaf, other_leaf, gap)->about(other_hinge); });
        return;
      }
      default: {
        auto* pin = add(first, app.cylinder(at, along, gap));
        return later(&application::tangent, pin, plane(second, at + gap * across, sense * across));
      }
    }
  }

  // The first one is fixed, if any.
  void draw(bool is_first_fixed, double shift, double turn) {
    // By reference, since the first body is told by its address.
    for (std::vector<application::geometry*>& body : members_) {
      application::geometry* set = app.set({});
      const bool is_fixed = is_first_fixed && &body == &members_.front();
      // Drawn for a fixed body too, though not used there, so that fixing it doesn't change the
      // numbers for the others.
      const motion away =
          motion::translation(shift * place()) * motion::rotation({1, 2, 3}, direction(), turn * number());
      for (application::geometry* member : body) {
        if (!is_fixed) member->move(away);
        app.move_to_set(member, set);
      }
      if (is_fixed) app.fixed(set);
    }
    // Comes last, when the members have been moved and put into their sets. A second `draw` would
    // move the bodies again and repeat the constraints.
    for (const auto& constrain : constraints_) constrain();
  }

  application app;

 private:
  using constraint = application::dimension* (application::*)(application::geometry*, application::geometry*);

  double number() { return std::uniform_real_distribution(-1.0, 1.0)(random_); }
  vec place() { return 5 * vec{number(), number(), number()}; }
  vec direction() {
    vec v;
    // Draws again when the vector is too short to give a dependable direction.
    do v = {number(), number(), number()};
    while (length(v) < 0.1);
    return unit(v);
  }
  application::geometry* add(int body, application::geometry* member) {
    members_[body].push_back(member);
    return member;
  }
  // The call captures `this`, as do those in `join`, so a model must stay where it was made: a
  // copy would constrain the application of the first one.
  void later(constraint made, application::geometry* a, application::geometry* b) {
    constraints_.push_back([=, this] { (app.*made)(a, b); });
  }

  std::vector<std::vector<application::geometry*>> members_;
  std::vector<std::function<void()>> constraints_;
  std::mt19937 random_;
};
