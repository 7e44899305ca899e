/*
 * Finds the point of a shape with the greatest distance from a centre, or from an axis when there
 * are free directions, by a coarse grid and a local refinement. The grid supplies starting
 * parameters on every combination of intervals, `ascent` improves each of them, and the greatest
 * distance is kept. The refinement is local, so the number of grid steps decides how close to a
 * maximum it starts.
 */
#include "values/farthest_point.h"

#include <algorithm>

namespace {

using interval = HXL3_moving_shape::interval;

// Maximises half the squared distance by Newton's method. Where the Hessian isn't negative definite, each
// parameter follows its gradient.
struct ascent {
  const HXL3_moving_shape& value;
  const HXL3_vec_3d& centre;
  const HXL3_free_directions& free;
  HXL3_moving_shape::interval_pair on;

  HXL3_vec_3d offset(const HXL3_surface_evaluation& at) const {
    return free.perpendicular_part(at.point - centre);
  }

  HXL3_farthest_point run(HXL3_moving_shape::parameters at) const {
    constexpr int most_steps = 50, most_halvings = 30;
    HXL3_surface_evaluation here = value.evaluate(at, on);
    for (int i = 0; i < most_steps; ++i) {
      const HXL3_vec_3d now = offset(here), u = free.perpendicular_part(here.u),
                        v = free.perpendicular_part(here.v);
      // `step` starts at zero, so a fixed or absent parameter keeps its value.
      std::array<double, 2> gradient{dot(now, u), dot(now, v)}, step{};
      const double uu = dot(u, u) + dot(now, here.uu), uv = dot(u, v) + dot(now, here.uv),
                   vv = dot(v, v) + dot(now, here.vv), determinant = uu * vv - uv * uv;
      const bool is_fixed[2] = {is_at_limit(0, at, gradient), is_at_limit(1, at, gradient)};
      if (!is_fixed[0] && !is_fixed[1] && uu < 0.0 && determinant > 0.0) {
        // Solves Hessian times step = -gradient. For uu = -2, vv = -4, uv = 0 and the gradient (1,
        // 2), the determinant is 8 and the step (0.5, 0.5).
        step = {(uv * gradient[1] - vv * gradient[0]) / determinant,
                (uv * gradient[0] - uu * gradient[1]) / determinant};
      } else {
        const auto follow_gradient = [&](int k, double second_derivative, double squared_speed) {
          if (!is_fixed[k] && squared_speed > 0.0)
            step[k] = gradient[k] / (second_derivative < 0.0 ? -second_derivative : squared_speed);
        };
        follow_gradient(0, uu, dot(u, u));
        follow_gradient(1, vv, dot(v, v));
      }
      const double before = dot(now, now);
      double moved = 0.0;
      // A step may overshoot, so it is halved until the distance is no smaller than before. If all
      // 30 tries fail, the point stays where it was.
      for (int halvings = 0; halvings < most_halvings; ++halvings) {
        HXL3_moving_shape::parameters next = at;
        for (const int k : {0, 1}) {
          next[k] += step[k];
          // From 0.9 a step of 0.5 on the range 0 to 1 ends at 1.0. If the gradient still points
          // outwards there, the next round fixes this parameter.
          if (on[k] && !on[k]->is_periodic) next[k] = std::clamp(next[k], on[k]->low, on[k]->high);
        }
        const HXL3_surface_evaluation there = value.evaluate(next, on);
        moved = distance(there.point, here.point);
        if (const HXL3_vec_3d farther = offset(there); dot(farther, farther) >= before) {
          at = next;
          here = there;
          break;
        }
        for (double& each : step) each *= 0.5;
      }
      // Measured against the coordinates too, since far from the origin rounding limits how small
      // a move can get.
      if (moved <= 1e-14 * (length(now) + length(here.point))) break;
    }
    return {here.point, offset(here), at};
  }

 private:
  bool is_at_limit(int k, const HXL3_moving_shape::parameters& at,
                   const std::array<double, 2>& gradient) const {
    // An absent parameter counts as fixed. This has to come first, as the next test dereferences
    // the interval.
    if (!on[k]) return true;
    return !on[k]->is_periodic &&
           ((at[k] <= on[k]->low && gradient[k] <= 0.0) || (at[k] >= on[k]->high && gradient[k] >= 0.0));
  }
};

}  // namespace

// Ascends from each local maximum of a grid.
HXL3_farthest_point HXL3_find_farthest_point(const HXL3_moving_shape& value, const HXL3_vec_3d& centre,
                                             const HXL3_free_directions& free) {
  // For each combination of intervals that makes 81 points with two parameters, 17 with one, and a
  // single point with none.
  const int steps = value.parameter_count() == 2 ? 8 : 16;
  const std::vector<interval> single{{0.0, 0.0, false}};
  HXL3_farthest_point farthest;
  double most = -1.0;
  for (const interval& u : value.parameter_count() > 0 ? value.intervals_of(0) : single)
    for (const interval& v : value.parameter_count() > 1 ? value.intervals_of(1) : single) {
      const ascent search{
          value,
          centre,
          free,
          {value.parameter_count() > 0 ? &u : nullptr, value.parameter_count() > 1 ? &v : nullptr}};
      const int n_u = search.on[0] ? steps : 0, n_v = search.on[1] ? steps : 0;
      std::vector<double> distances;
      const auto at = [&](int i, int k) {
        return HXL3_moving_shape::parameters{std::lerp(u.low, u.high, static_cast<double>(i) / steps),
                                             std::lerp(v.low, v.high, static_cast<double>(k) / steps)};
      };
      for (int i = 0; i <= n_u; ++i)
        for (int k = 0; k <= n_v; ++k)
          distances.push_back(length(search.offset(value.evaluate(at(i, k), search.on))));
      for (int i = 0; i <= n_u; ++i)
        for (int k = 0; k <= n_v; ++k) {
          // Row by row, in the order in which the loops above filled it: with n_v = 8 the point
          // (2, 3) is at 2 * 9 + 3 = 21.
          const auto distance_at = [&](int x, int y) { return distances[x * (n_v + 1) + y]; };
          bool is_maximum = true;
          for (int x = std::max(0, i - 1); x <= std::min(n_u, i + 1); ++x)
            for (int y = std::max(0, k - 1); y <= std::min(n_v, k + 1); ++y)
              is_maximum &= distance_at(x, y) <= distance_at(i, k);
          if (!is_maximum) continue;
          const HXL3_farthest_point found = search.run(at(i, k));
          if (length(found.offset) <= most) continue;
          most = length(found.offset);
          farthest = found;
        }
    }
  return farthest;
}
