/*
 * Searches a value for its farthest place from a core by sampling and then climbing. Each
 * combination of pieces gets its own grid; from each sample that no neighbour exceeds, a climb
 * refines the parameters, and the farthest result of all is kept. The climb accepts no step that
 * brings it closer to the core, so it ends at least as far out as the sample it began with.
 */
#include "values/farthest_place.h"

#include <algorithm>
#include <cmath>

namespace {

using piece = HXL3_moving_place::piece;

// Borrows all that it is given, so the pieces have to outlive it. A null entry in `on` stands for
// a parameter the value doesn't have.
struct climb {
  const HXL3_moving_place& value;
  const HXL3_vec_3d& core;
  const HXL3_free_directions& free;
  HXL3_moving_place::pieces_at on;

  HXL3_vec_3d out(const HXL3_surface_evaluation& at) const { return free.across(at.point - core); }

  // By Newton's method for half the square of the distance; where that leads nowhere, uphill.
  HXL3_farthest_place run(HXL3_moving_place::parameters at) const {
    constexpr int most_steps = 50;
    HXL3_surface_evaluation here = value.evaluate(at, on);
    for (int i = 0; i < most_steps; ++i) {
      const HXL3_vec_3d way = out(here), u = free.across(here.u), v = free.across(here.v);
      std::array<double, 2> slope{dot(way, u), dot(way, v)}, step{};
      // The second derivatives need no projection of their own, because `way` already lies across
      // the free directions.
      const double uu = dot(u, u) + dot(way, here.uu), uv = dot(u, v) + dot(way, here.uv),
                   vv = dot(v, v) + dot(way, here.vv), determinant = uu * vv - uv * uv;
      const bool is_held[2] = {is_held_at(0, at, slope), is_held_at(1, at, slope)};
      if (!is_held[0] && !is_held[1] && uu < 0.0 && determinant > 0.0) {
        step = {(uv * slope[1] - vv * slope[0]) / determinant, (uv * slope[0] - uu * slope[1]) / determinant};
      } else {
        const auto uphill = [&](int k, double bend, double speed) {
          // A slope of 2 with a bend of -4 gives the step 0.5. With a bend of 3 and a speed of 8
          // it gives 0.25, as Newton's step would lead downhill there.
          if (!is_held[k] && speed > 0.0) step[k] = slope[k] / (bend < 0.0 ? -bend : speed);
        };
        uphill(0, uu, dot(u, u));
        uphill(1, vv, dot(v, v));
      }
      const double before = dot(way, way);
      double moved = 0.0;
      for (int halvings = 0; halvings < 30; ++halvings) {
        HXL3_moving_place::parameters next = at;
        for (const int k : {0, 1}) {
          next[k] += step[k];
          if (on[k] && !on[k]->is_closed) next[k] = std::clamp(next[k], on[k]->low, on[k]->high);
        }
        const HXL3_surface_evaluation there = value.evaluate(next, on);
        moved = distance(there.point, here.point);
        // An equal distance is accepted too, so a climb that starts at the top ends with a move of
        // 0.
        if (const HXL3_vec_3d farther = out(there); dot(farther, farther) >= before) {
          at = next;
          here = there;
          break;
        }
        for (double& each : step) each *= 0.5;
      }
      if (moved <= 1e-14 * (length(way) + length(here.point))) break;
    }
    // On a closed piece the parameters may have left its range, as only those on other pieces are
    // clamped.
    return {here.point, out(here), at};
  }

 private:
  bool is_held_at(int k, const HXL3_moving_place::parameters& at, const std::array<double, 2>& slope) const {
    if (!on[k]) return true;
    return !on[k]->is_closed &&
           ((at[k] <= on[k]->low && slope[k] <= 0.0) || (at[k] >= on[k]->high && slope[k] >= 0.0));
  }
};

}  // namespace

HXL3_farthest_place HXL3_find_farthest_place(const HXL3_moving_place& value, const HXL3_vec_3d& core,
                                             const HXL3_free_directions& free) {
  const int steps = value.count() == 2 ? 8 : 16;
  const std::vector<piece> single{{0.0, 0.0, false}};
  HXL3_farthest_place farthest;
  // Less than any distance, so that a value lying on the core still gets an answer.
  double most = -1.0;
  for (const piece& u : value.count() > 0 ? value.pieces_of(0) : single)
    for (const piece& v : value.count() > 1 ? value.pieces_of(1) : single) {
      const climb up{value, core, free, {value.count() > 0 ? &u : nullptr, value.count() > 1 ? &v : nullptr}};
      // From every sample that none around it surpasses.
      const int n_u = up.on[0] ? steps : 0, n_v = up.on[1] ? steps : 0;
      std::vector<double> reach;
      const auto at = [&](int i, int k) {
        return HXL3_moving_place::parameters{std::lerp(u.low, u.high, static_cast<double>(i) / steps),
                                             std::lerp(v.low, v.high, static_cast<double>(k) / steps)};
      };
      for (int i = 0; i <= n_u; ++i)
        for (int k = 0; k <= n_v; ++k) reach.push_back(length(up.out(value.evaluate(at(i, k), up.on))));
      for (int i = 0; i <= n_u; ++i)
        for (int k = 0; k <= n_v; ++k) {
          const auto reach_at = [&](int x, int y) { return reach[x * (n_v + 1) + y]; };
          bool is_top = true;
          // Ties count as tops: where all samples are equally far, each one is a start, and the
          // first of equal results is kept.
          for (int x = std::max(0, i - 1); x <= std::min(n_u, i + 1); ++x)
            for (int y = std::max(0, k - 1); y <= std::min(n_v, k + 1); ++y)
              is_top &= reach_at(x, y) <= reach_at(i, k);
          if (!is_top) continue;
          const HXL3_farthest_place top = up.run(at(i, k));
          if (length(top.out) <= most) continue;
          most = length(top.out);
          farthest = top;
        }
    }
  return farthest;
}
