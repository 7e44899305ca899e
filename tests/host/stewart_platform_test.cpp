// A part of a mechanism is dragged a little beyond its reach.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "host/host.h"

namespace {

vec at_angle(double radius, double degrees, double height) {
  const double a = degrees * std::numbers::pi / 180;
  return {radius * std::cos(a), radius * std::sin(a), height};
}

// A platform on six legs. Each leg is a cylinder with a shaft.
struct stewart_platform {
  host cad;
  object *ground = cad.body(), *top = cad.body();
  object *cylinders[6], *shafts[6], *middle = cad.point(top, {0, 0, 2000}),
                                    *rim = cad.point(top, {1400, 0, 2000});
  vec feet[6], heads[6];

  stewart_platform() {
    cad.fix(ground);
    for (int i = 0; i < 6; ++i) {
      const vec foot = feet[i] = at_angle(1800, 30 + 60 * i, 0);
      const vec head = heads[i] = at_angle(1400, 45 + 30 * (i % 2) + 120 * (i / 2), 2000),
                along = head - foot;
      object *const cylinder = cylinders[i] = cad.body(), *const shaft = shafts[i] = cad.body();
      cad.coincide(cad.point(ground, foot), cad.point(cylinder, foot));
      cad.coincide(cad.point(top, head), cad.point(shaft, head));
      cad.coincide(cad.line(cylinder, foot, along), cad.line(shaft, foot, along));
    }
    EXPECT_TRUE(cad.solve());
  }
  // Drags a part of a leg in a circle that begins in direction u and bends towards v, and back again. Returns
  // the greatest motion of the platform in one step.
  double drag(object* part, const vec& start, vec u, vec v, double radius) {
    constexpr int steps = 48;
    u = unit(u), v = unit(v - dot(u, v) * u);
    double most = 0;
    cad.drag_to_ray(part, start, cross(u, v));
    for (int k = 1; k <= 2 * steps; ++k) {
      const double t = 2 * std::numbers::pi * (k <= steps ? k : 2 * steps - k) / steps;
      const vec last = middle->at, last_rim = rim->at;
      cad.drag_to_ray(part, start + radius * std::sin(t) * u + radius * (1 - std::cos(t)) * v, cross(u, v));
      most = std::max({most, length(middle->at - last), length(rim->at - last_rim)});
    }
    cad.end_drag();
    return most;
  }
};

TEST(stewart_platform, does_not_jump_when_a_cylinder_is_dragged) {
  stewart_platform p;
  const vec at = 0.32 * p.feet[3] + 0.68 * p.heads[3];
  EXPECT_LT(p.drag(p.cylinders[3], at, {-0.06, 0.68, 0.73}, {-0.21, 0.71, -0.67}, 1876), 1100)
      << "for a step of 245";
}

TEST(stewart_platform, does_not_turn_over_when_a_cylinder_is_dragged) {
  stewart_platform p;
  const vec at = 0.53 * p.feet[5] + 0.47 * p.heads[5];
  EXPECT_LT(p.drag(p.cylinders[5], at, {0.84, 0.52, -0.14}, {0.14, 0.03, 0.99}, 1617), 1100)
      << "for a step of 212";
}

}  // namespace
