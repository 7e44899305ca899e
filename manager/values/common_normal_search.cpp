/*
 * Solves for the common normal of two shapes by Newton's method, with the parameters, the normal
 * and the signed distance as unknowns. Each step evaluates both points, builds a square linear
 * system, tests its right side for convergence, and only then solves it and moves. The base class
 * keeps the points, the parameters and the normal, while the distance and the matrix live here.
 * The search gives up when no normal can be chosen at the start, a tangent vanishes or the steps
 * run out.
 */
#include "values/common_normal_search.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/globals.h"
#include "foundation/thresholds.h"
#include "values/common_normal_system.h"

HXL3_vec_3d HXL3_surface_normal_of_pair(const std::array<const HXL3_moving_shape*, 2>& shapes,
                                        const std::array<HXL3_surface_evaluation, 2>& now) {
  const int first = shapes[1]->extrusion_count() == 2 ? 1 : 0;
  for (const int end : {first, 1 - first}) {
    const HXL3_moving_shape& shape = *shapes[end];
    std::array<HXL3_vec_3d, 4> tangents;
    int count = 0;
    for (int i = 0; i < shape.parameter_count(); ++i)
      if (const HXL3_vec_3d& along = i == 0 ? now[end].u : now[end].v; length(along) > HXL3_singular)
        tangents[count++] = unit(along);
    for (int i = 0; i < shape.extrusion_count(); ++i) tangents[count++] = shape.extrusion(i);
    const HXL3_vec_3d normal = cross(tangents[0], tangents[1]);
    // Two tangents span a surface. A curve has just one, and a surface loses one at a pole, so
    // then the other shape gets its turn.
    if (count == 2 && length(normal) > HXL3_nearly_parallel) return unit(normal);
  }
  return {};
}

namespace {

// The distance along the normal is one more unknown.
class newton_search : HXL3_common_normal_system {
 public:
  newton_search(const HXL3_moving_shape& first, const HXL3_moving_shape& second,
                const std::array<HXL3_moving_shape::parameters, 2>& from, bool assume_parallel,
                double most_error)
      : HXL3_common_normal_system(first, second, from, assume_parallel), most_error_(most_error) {}

  std::optional<HXL3_common_normal_pair> run() {
    constexpr int most_steps = 40;
    if (basis_count_ == 0 || !choose_normal()) return std::nullopt;
    // choose_normal() has evaluated the offset at the start parameters.
    distance_ = dot(offset_, normal_);
    for (int step = 0; step < most_steps; ++step) {
      if (!evaluate_points()) return std::nullopt;
      build_equations();
      if (has_converged()) return answer();
      solve(matrix_, right_, size_);
      for (double& each : right_) each = -each;
      // The distance must shrink by the same factor as the other unknowns, or the step would leave
      // the direction that the linear system gave.
      distance_ += take_step(right_.data(), right_.data() + count_) * right_[count_ + basis_count_];
    }
    return std::nullopt;
  }

 private:
  // Two surfaces without a free direction need the most: 4 parameters, 3 components of the normal
  // and 1 distance.
  static constexpr int most = 8;

  // The offset is the normal times the distance, the normal is perpendicular to all tangents, and its length
  // is 1.
  void build_equations() {
    size_ = count_ + basis_count_ + 1;
    for (auto& row : matrix_) row.fill(0.0);
    // The columns hold the parameters, the normal and the distance, in the order in which run()
    // takes the solution apart.
    const int first_normal = count_, distance = count_ + basis_count_;
    scale_ = std::abs(distance_);
    for (int k = 0; k < count_; ++k) scale_ = std::max(scale_, unknowns_[k].speed);
    int row = 0;
    for (int i = 0; i < basis_count_; ++i, ++row) {
      const HXL3_vec_3d& axis = basis_[i];
      right_[row] = dot(offset_, axis) - distance_ * dot(normal_, axis);
      for (int k = 0; k < count_; ++k)
        matrix_[row][k] = (unknowns_[k].end == 0 ? -1.0 : 1.0) * dot(tangent(unknowns_[k]), axis);
      // At distance 0 this term vanishes, and only the rows below determine the normal. So
      // touching shapes need no special case.
      matrix_[row][first_normal + i] = -distance_;
      matrix_[row][distance] = -dot(normal_, axis);
    }
    for (int k = 0; k < count_; ++k, ++row) {
      const HXL3_vec_3d along = tangent(unknowns_[k]);
      right_[row] = dot(along, normal_);
      for (int i = 0; i < basis_count_; ++i) matrix_[row][first_normal + i] = dot(along, basis_[i]);
      for (int j = 0; j < count_; ++j)
        matrix_[row][j] = dot(tangent_derivative(unknowns_[k], unknowns_[j]), normal_);
    }
    right_[row] = 0.5 * (dot(normal_, normal_) - 1.0);
    for (int i = 0; i < basis_count_; ++i) matrix_[row][first_normal + i] = dot(normal_, basis_[i]);
  }

  // A larger error of the normal is accepted when it no longer halves with each step.
  bool has_converged() {
    constexpr double exact_length = 1e-12, exact_angle = 1e-11;
    // The previous error is taken out before the new maximum is gathered. It starts as infinity,
    // so the first evaluation passes only by the exact limit.
    const double size = std::max({length(now_[0].point), length(now_[1].point), scale_}),
                 last_error = std::exchange(error_, 0.0);
    double offset = 0.0;
    for (int row = 0; row < size_; ++row) {
      double& residual = row < basis_count_ ? offset : error_;
      residual = std::max(residual, std::abs(right_[row]));
    }
    if (offset > exact_length * size) return false;
    // With a limit of 1e-8, an error of 6e-9 after 8e-9 has stalled and is accepted, but 1e-9
    // after 8e-9 earns another step.
    return error_ <= exact_angle || (error_ <= most_error_ && error_ > HXL3_clearly_less * last_error);
  }

  // The sense of the normal depends only on the two points.
  std::optional<HXL3_common_normal_pair> answer() const {
    // Normal and distance change sign together, so their product still leads from the first point
    // to the second. Without a surface the distance decides, and comes out non-negative.
    const double facing = dot(HXL3_surface_normal_of_pair(shapes_, now_), normal_),
                 sign = (facing == 0.0 ? distance_ : facing) < 0.0 ? -1.0 : 1.0;
    HXL3_common_normal_pair found{
        .points = {}, .normal = unit(sign * normal_), .distance = sign * distance_, .error = error_};
    store(found.at, found.points);
    return found;
  }

  const double most_error_;
  double distance_ = 0.0, scale_ = 1.0;
  double error_ = std::numeric_limits<double>::infinity();  // of the normal
  int size_ = 0;
  std::array<std::array<double, most>, most> matrix_;
  std::array<double, most> right_;
};

}  // namespace

std::optional<HXL3_common_normal_pair> HXL3_find_common_normal(
    const HXL3_moving_shape& first, const HXL3_moving_shape& second,
    const std::array<HXL3_moving_shape::parameters, 2>& from, bool assume_parallel, double most_error) {
  return newton_search(first, second, from, assume_parallel, most_error).run();
}
