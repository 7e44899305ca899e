#pragma once

#include <array>

#include "values/evaluation.h"

// A place, and how it moves with the parameters of its geometry that it can be moved by.
struct HXL3_movable_place {
  HXL3_vec_3d point;
  int count = 0;
  std::array<HXL3_vec_3d, 2> first = {};
  std::array<std::array<HXL3_vec_3d, 2>, 2> second = {};

  HXL3_movable_place(const HXL3_vec_3d& fixed) : point(fixed) {}
  HXL3_movable_place(const HXL3_curve_evaluation& at)
      : point(at.point), count(1), first{at.first}, second{{{at.second}}} {}
  HXL3_movable_place(const HXL3_surface_evaluation& at)
      : point(at.point), count(2), first{at.u, at.v}, second{{{at.uu, at.uv}, {at.uv, at.vv}}} {}

  void hold(int parameter);
};

// Whether two places with a common normal are nearer than those beside them, or else farthest apart, or both
// by turns. What lies along a direction doesn't count. The distance has to bend by more than `least_bend`: by
// 1 it does on a curve itself, and by 0 from the centre of its curvature.
bool HXL3_is_least_distance(const HXL3_movable_place& a, const HXL3_movable_place& b,
                            const HXL3_vec_3d& along = {}, double least_bend = -1e-9);
