#pragma once

#include <ceres/ceres.h>

#include <unordered_map>

#include "application/application.h"

// The same constraints as equations for Ceres, with analytic derivatives. It knows distances of points from
// points and planes; everything that is fixed stays where it is.
class ceres_model {
 public:
  void add(const in_memory::dimension& distance) {
    const in_memory::geometry& a = *distance.first.on;
    const in_memory::geometry& b = *distance.second.on;
    if (b.type == HXL3_PLANE)
      problem_.AddResidualBlock(new from_plane(b.at, b.along, distance.value), nullptr, place(a));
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
  ceres::Problem problem_;
};
