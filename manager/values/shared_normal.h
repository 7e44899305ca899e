#pragma once

#include <array>
#include <cmath>
#include <utility>

#include "values/moving_place.h"

// Places on the cores of two values, and a normal that both shall have. For those who look for them: what
// lies along the directions in which the values slide freely doesn't count.
class HXL3_shared_normal {
 protected:
  using moving_place = HXL3_moving_place;
  struct unknown {
    int end = 0, parameter = 0;
    double t = 0.0;
    const moving_place::piece* on = nullptr;
    double speed = 1.0;
  };

  HXL3_shared_normal(const moving_place& first, const moving_place& second,
                     const std::array<moving_place::parameters, 2>& from, bool lie_along);

  // With the normal of what has one, or else straight from one place to the other; false when there is none.
  bool start();
  // False where one stands still, or isn't defined.
  bool locate();
  // Its tangent, by the way along it, and how that changes by the way along another one.
  HXL3_vec_3d tangent(const unknown& of) const {
    return free_.across(of.parameter == 0 ? now_[of.end].u : now_[of.end].v) / of.speed;
  }
  HXL3_vec_3d bend(const unknown& of, const unknown& by) const;
  // Enters where they are now; along what slides freely, the two points come next to each other.
  void tell(std::array<moving_place::parameters, 2>& at, std::array<HXL3_vec_3d, 2>& points) const;
  // By a step along the normal and the tangents, but no farther than it can see: some of the piece, and of a
  // turn. From the end of a piece it goes on on the next one. Answers which part of it that was.
  double take_step(const double* ways, const double* turns);

  // By Gauss's method, with the greatest pivots. Answers in place of the right side; what doesn't matter is
  // 0.
  template <std::size_t N>
  static void solve(std::array<std::array<double, N>, N>& matrix, std::array<double, N>& right, int size);

  const std::array<const moving_place*, 2> places_;
  const HXL3_free_directions free_;
  std::array<HXL3_vec_3d, 3> across_;  // the directions that are left when nothing slides
  int across_count_ = 0;
  std::array<unknown, 4> unknowns_;
  int count_ = 0;
  std::array<HXL3_surface_evaluation, 2> now_;
  HXL3_vec_3d offset_, normal_;

 private:
  void add_across();
  void leave_pole();
  void move(unknown& u, double step);
};

template <std::size_t N>
void HXL3_shared_normal::solve(std::array<std::array<double, N>, N>& matrix, std::array<double, N>& right,
                               int size) {
  std::array<int, N> unknown_of;  // that each row tells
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
    unknown_of[rows++] = i;
  }
  std::array<double, N> found{};
  while (rows-- > 0) {
    const int i = unknown_of[rows];
    double rest = right[rows];
    for (int c = i + 1; c < size; ++c) rest -= matrix[rows][c] * found[c];
    found[i] = rest / matrix[rows][i];
  }
  right = found;
}
