#pragma once

#include <ceres/ceres.h>

#include <unordered_map>

#include "application/application.h"

// The same constraints as equations for Ceres, with analytic derivatives. It knows distances of points from
// points and planes, and rigid sets of points; everything that is fixed stays where it is.
class ceres_model {
 public:
  void add(const in_memory::dimension& distance) {
    const in_memory::geometry& a = *distance.first.on;
    const in_memory::geometry& b = *distance.second.on;
    if (b.type == HXL3_PLANE)
      problem_.AddResidualBlock(new from_plane(b.at, b.along, distance.value), nullptr, place(a));
    else if (a.set || b.set)
      add_between_bodies(a, b, distance.value);
    else
      problem_.AddResidualBlock(new between_points(distance.value), nullptr, place(a), place(b));
  }

  // False when it doesn't end at a solution.
  bool solve() {
    ceres::Solver::Options options;
    options.linear_solver_type = ceres::SPARSE_NORMAL_CHOLESKY;
    options.max_num_iterations = 200;
    options.function_tolerance = 0.0;  // down to the resolution, as ours
    options.gradient_tolerance = 1e-16;
    options.parameter_tolerance = 1e-14;
    options.logging_type = ceres::SILENT;
    ceres::Solver::Summary summary;
    ceres::Solve(options, &problem_, &summary);
    return summary.final_cost < 1e-16 * static_cast<double>(summary.num_residuals);
  }

 private:
  class between_points : public ceres::SizedCostFunction<1, 3, 3> {
   public:
    explicit between_points(double value) : value_(value) {}

    bool Evaluate(double const* const* points, double* residual, double** derivatives) const override {
      const double *a = points[0], *b = points[1];
      const double away[] = {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
      const double length = std::hypot(away[0], away[1], away[2]);
      residual[0] = length - value_;
      for (int end = 0; derivatives && end < 2; ++end)
        for (int i = 0; derivatives[end] && i < 3; ++i)
          derivatives[end][i] = (end == 0 ? away[i] : -away[i]) / length;
      return true;
    }

   private:
    double value_;
  };

  class from_plane : public ceres::SizedCostFunction<1, 3> {
   public:
    from_plane(const vec& at, const vec& normal, double value) : at_(at), normal_(normal), value_(value) {}

    bool Evaluate(double const* const* points, double* residual, double** derivatives) const override {
      const vec away = vec{points[0][0], points[0][1], points[0][2]} - at_;
      const double height = dot(away, normal_);
      residual[0] = std::abs(height) - value_;
      const double side = height < 0 ? -1.0 : 1.0;
      if (derivatives && derivatives[0])
        for (int i = 0; i < 3; ++i)
          derivatives[0][i] = side * (i == 0 ? normal_.x : i == 1 ? normal_.y : normal_.z);
      return true;
    }

   private:
    vec at_;
    vec normal_;
    double value_;
  };

  // A body is a turn, as a quaternion, and where its origin is.
  class between_bodies : public ceres::SizedCostFunction<1, 4, 3, 4, 3> {
   public:
    between_bodies(const vec& in_first, const vec& in_second, double value)
        : in_first_(in_first), in_second_(in_second), value_(value) {}

    bool Evaluate(double const* const* bodies, double* residual, double** derivatives) const override {
      const vec away = placed(bodies[0], bodies[1], in_first_) - placed(bodies[2], bodies[3], in_second_);
      const double distance = length(away);
      residual[0] = distance - value_;
      if (!derivatives) return true;
      const vec apart = (1.0 / distance) * away;
      derive(bodies[0], in_first_, apart, derivatives[0], derivatives[1]);
      derive(bodies[2], in_second_, -apart, derivatives[2], derivatives[3]);
      return true;
    }

   private:
    static vec placed(const double* turn, const double* shift, const vec& in_body) {
      const vec axis{turn[1], turn[2], turn[3]}, aside = cross(axis, in_body);
      return in_body + 2.0 * turn[0] * aside + 2.0 * cross(axis, aside) + vec{shift[0], shift[1], shift[2]};
    }
    static void derive(const double* turn, const vec& p, const vec& along, double* by_turn,
                       double* by_shift) {
      const vec axis{turn[1], turn[2], turn[3]};
      const vec by_axis = 2.0 * turn[0] * cross(p, along) + 2.0 * dot(axis, p) * along +
                          2.0 * dot(along, axis) * p - 4.0 * dot(along, p) * axis;
      if (by_turn) by_turn[0] = 2.0 * dot(along, cross(axis, p));
      if (by_turn) copy(by_axis, by_turn + 1);
      if (by_shift) copy(along, by_shift);
    }
    static void copy(const vec& from, double* to) { to[0] = from.x, to[1] = from.y, to[2] = from.z; }

    vec in_first_, in_second_;
    double value_;
  };

  struct body {
    vec origin;
    std::array<double, 4> turn = {1, 0, 0, 0};
    std::array<double, 3> shift = {};
  };

  void add_between_bodies(const in_memory::geometry& a, const in_memory::geometry& b, double value) {
    body &first = body_of(a), &second = body_of(b);
    problem_.AddResidualBlock(new between_bodies(a.at - first.origin, b.at - second.origin, value), nullptr,
                              first.turn.data(), first.shift.data(), second.turn.data(), second.shift.data());
  }
  body& body_of(const in_memory::geometry& point) {
    const in_memory::geometry* key = point.set ? point.set : &point;
    const auto [entry, is_new] = bodies_.try_emplace(key);
    body& found = entry->second;
    if (!is_new) return found;
    found.origin = point.at;
    found.shift = {point.at.x, point.at.y, point.at.z};
    problem_.AddParameterBlock(found.turn.data(), 4, new ceres::QuaternionManifold);
    problem_.AddParameterBlock(found.shift.data(), 3);
    for (double* block : {found.turn.data(), found.shift.data()})
      if (key->is_fixed) problem_.SetParameterBlockConstant(block);
    return found;
  }

  double* place(const in_memory::geometry& point) {
    const auto [entry, is_new] = places_.try_emplace(&point, std::array{point.at.x, point.at.y, point.at.z});
    double* coordinates = entry->second.data();
    if (is_new) {
      problem_.AddParameterBlock(coordinates, 3);
      if (point.is_fixed) problem_.SetParameterBlockConstant(coordinates);
    }
    return coordinates;
  }

  std::unordered_map<const in_memory::geometry*, std::array<double, 3>> places_;
  std::unordered_map<const in_memory::geometry*, body> bodies_;
  ceres::Problem problem_;
};
