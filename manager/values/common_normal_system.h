#pragma once

#include <array>
#include <cmath>
#include <utility>

#include "values/moving_shape.h"

// The unknowns of a search for a common normal: the parameters of a point on the core of each of two values,
// and a normal. Only the parts perpendicular to all free directions count. Base of the two searches in
// common_normal_search.cpp and tangent_pair.cpp.
class HXL3_common_normal_system {
 protected:
  using moving_shape = HXL3_moving_shape;
  struct unknown {
    int end = 0, parameter = 0;
    double t = 0.0;
    const moving_shape::interval* on = nullptr;
    double speed = 1.0;  // length of the derivative of the point
  };

  HXL3_common_normal_system(const moving_shape& first, const moving_shape& second,
                            const std::array<moving_shape::parameters, 2>& from, bool assume_parallel);

  // Starts with the normal of a surface, else with the direction between both points, else with a vector
  // perpendicular to both tangents. False when there is none.
  bool choose_normal();
  bool evaluate_points();  // false where a derivative vanishes, or a point isn't defined
  // The unit tangent of an unknown, and its derivative by another unknown, both per arc length.
  HXL3_vec_3d tangent(const unknown& of) const {
    return free_.perpendicular_part(of.parameter == 0 ? now_[of.end].u : now_[of.end].v) / of.speed;
  }
  HXL3_vec_3d tangent_derivative(const unknown& of, const unknown& by) const;
  void store(std::array<moving_shape::parameters, 2>& at, std::array<HXL3_vec_3d, 2>& points) const;
  // Steps by arc lengths along the tangents, and by angles of the normal. The step is shortened to a trust
  // region: a fifth of an interval, and half a radian. Returns the factor. At the end of an interval, a
  // parameter continues in the next one.
  double take_step(const double* lengths, const double* angles);

  // Gaussian elimination with partial pivoting. The solution replaces the right side. Unknowns without a
  // pivot are 0.
  template <std::size_t N>
  static void solve(std::array<std::array<double, N>, N>& matrix, std::array<double, N>& right, int size);

  const std::array<const moving_shape*, 2> shapes_;
  const HXL3_free_directions free_;
  std::array<HXL3_vec_3d, 3> basis_;  // orthonormal, perpendicular to all free directions
  int basis_count_ = 0;
  std::array<unknown, 4> unknowns_;
  int count_ = 0;
  std::array<HXL3_surface_evaluation, 2> now_;
  HXL3_vec_3d offset_, normal_;

 private:
  void complete_basis();
  // The direction of a derivative that vanishes at a smooth pole. Zero at a sharp one.
  HXL3_vec_3d pole_tangent(const unknown& around) const;
  void leave_pole();
  void move(unknown& u, double step);
};

template <std::size_t N>
void HXL3_common_normal_system::solve(std::array<std::array<double, N>, N>& matrix,
                                      std::array<double, N>& right, int size) {
  std::array<int, N> pivot_column;  // of each row
  int rows = 0;
  for (int i = 0; i < size; ++i) {
    int best = rows;
    for (int r = rows + 1; r < size; ++r)
      if (std::abs(matrix[r][i]) > std::abs(matrix[best][i])) best = r;
    if (!(std::abs(matrix[best][i]) > 1e-12)) continue;
    std::swap(matrix[rows], matrix[best]);
    std::swap(right[rows], right[best]);
    for (int r = rows + 1; r < size; ++r) {
      const double factor = matrix[r][i] / matrix[rows][i];
      if (factor == 0.0) continue;
      for (int c = i; c < size; ++c) matrix[r][c] -= factor * matrix[rows][c];
      right[r] -= factor * right[rows];
    }
    pivot_column[rows++] = i;
  }
  std::array<double, N> solution{};
  while (rows-- > 0) {
    const int i = pivot_column[rows];
    double rest = right[rows];
    for (int c = i + 1; c < size; ++c) rest -= matrix[rows][c] * solution[c];
    solution[i] = rest / matrix[rows][i];
  }
  right = solution;
}
