#include "numeric/reach_goals.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

#include "foundation/dense_kernels.h"
#include "foundation/thresholds.h"
#include "numeric/bounded_step.h"
#include "numeric/convergence.h"

namespace {

using vector = std::vector<double>;  // a number for each unknown
using equations = std::span<const HXL3_subdiagram::equation>;

// More would hold back a strip of a thousand triangles, which bends easily.
constexpr double damping = 1e-12;
// Each step has to be shorter than the last one by this factor, and to reduce the error by it. Otherwise the
// method leads to a distant solution.
constexpr double shrinking = 0.5;

class newton_method {
 public:
  newton_method(HXL3_subdiagram& system, HXL3_normal_equations& normal, std::span<const char> held)
      : system_(system), normal_(normal), held_(held), step_(system.unknown_count()), correction_(step_) {}

  bool reach_goals() { return solve(system_.all_equations()); }

  bool reach_goals_in_steps(bool are_geared) {
    if (!can_approach_goals()) return false;
    HXL3_subdiagram_state start;
    system_.save(start);
    for (const int steps : {2, 4, 8}) {
      int left = steps;
      while (left > 1 && take_part_of_step(1.0 / left, are_geared)) --left;
      if (left == 1 && reach_goals()) return true;
      system_.restore(start);
    }
    return false;
  }

  HXL3_goal_step step_towards_goals(double longest) {
    HXL3_subdiagram_state start;
    system_.save(start);
    vector free(step_.size());
    const double before = HXL3_distance_to_goals(system_);
    find_free_step(free);
    const double length = longest_motion(free);
    if (length <= HXL3_negligible * before) return HXL3_goal_step::blocked;
    add_scaled(step_, std::min(1.0, longest / length), free);
    system_.limit_step(step_);
    system_.take_step(step_.data());
    if (solve(system_.equations()) && HXL3_distance_to_goals(system_) < before) return HXL3_goal_step::closer;
    system_.restore(start);
    return HXL3_goal_step::diverged;
  }

 private:
  // False when it doesn't converge quickly. Then nothing has moved.
  bool solve(equations some) {
    const double exact = HXL3_rounding_error() * HXL3_linear_resolution();
    HXL3_subdiagram_state start;
    system_.save(start);
    double error = error_of(some), step_length = std::numeric_limits<double>::infinity();
    for (int i = 0; i < HXL3_max_newton_steps && error > exact; ++i) {
      find_step(some);
      const double last_length = std::exchange(step_length, length(step_));
      if (step_length > shrinking * last_length && step_length > HXL3_negligible * system_.size()) break;
      if (turns_too_far()) break;
      system_.take_step(step_.data());
      const double last_error = std::exchange(error, error_of(some));
      if (!(error < shrinking * last_error)) break;
    }
    if (error <= 10.0 * exact) return true;
    system_.restore(start);
    return false;
  }
  double error_of(equations some) {
    return system_.evaluate() ? std::sqrt(HXL3_squared_residuals(some))
                              : std::numeric_limits<double>::infinity();
  }

  void find_step(equations some) {
    normal_.read(some);
    HXL3_find_bounded_step(system_, normal_, held_, step_, [this] { normal_.solve(damping, step_); });
    refine_step(some);
    system_.limit_step(step_);
  }
  // Iterative refinement. With so little damping, rounding would move what the equations leave open. Each
  // correction is smaller than the last one by about the same factor.
  void refine_step(equations some) {
    constexpr double slight = 1e-5;  // of the step: a second correction would only be 1e-10 of it
    for (int round = 0; round < 2; ++round) {
      for (std::size_t i = 0; i < step_.size(); ++i)
        correction_[i] = damping * normal_.weights()[i] * step_[i];
      for (const HXL3_subdiagram::equation& each : some)
        each.add_to(correction_, each.residual + each.change_by(step_));
      normal_.solve_again(correction_, correction_);
      add_scaled(step_, 1.0, correction_);
      if (length(correction_) <= slight * length(step_)) break;
    }
  }
  // Derivatives don't predict where a rotation by more than a radian leads.
  bool turns_too_far() const {
    for (std::size_t i = 0; i < step_.size(); ++i)
      if (system_.unknown_kinds()[i] == HXL3_unknown_kind::rotation &&
          std::abs(step_[i]) > system_.length_per_radian())
        return true;
    return false;
  }

  // Whether all residuals would become clearly smaller if the equations were linear. Else the goals are out
  // of reach, and shorter steps lead no closer.
  bool can_approach_goals() {
    const equations all = system_.all_equations();
    const double error = error_of(all);
    find_step(all);
    double square = 0.0;
    for (const HXL3_subdiagram::equation& each : all) {
      const double residual = each.residual + each.change_by(step_);
      square += residual * residual;
    }
    return std::sqrt(square) < HXL3_clearly_less * error;
  }

  // Along the tangent of the way to the goals, and back to where the equations hold.
  bool take_part_of_step(double part, bool are_geared) {
    system_.evaluate();
    find_step(system_.all_equations());
    if (!are_geared && turns_too_far()) return false;
    for (double& each : step_) each *= part;
    if (turns_too_far()) return false;
    system_.take_step(step_.data());
    return solve(system_.equations());
  }

  // The step to the minimum of the distance to the goals, as far as all is linear: `free` is its part in the
  // null space of the equations, and `step_` the rest. By conjugate gradients (Hestenes and Stiefel 1952),
  // which take as many iterations as there are independent goals.
  void find_free_step(vector& free) {
    constexpr int most_iterations = 6;     // the freedoms of a body: the dragged bodies mostly move as one
    constexpr double least_square = 1e-2;  // of the greatest gradient, squared: a tenth of it may be left
    vector gradient(free.size()), projected(gradient), direction(gradient), product(gradient);
    std::ranges::fill(normal_.held(), false);
    std::ranges::copy(held_, normal_.held().begin());
    normal_.read(system_);
    normal_.solve(HXL3_damping, step_);
    for (const HXL3_subdiagram::equation& each : system_.goals()) each.add_to(gradient, each.residual);
    // Where the system is as near to the goals as it comes, the gradient is due to rounding. It would move
    // bodies that the goals don't pull at.
    const double rounding = HXL3_relative_rounding * dot(gradient, gradient);
    double square = 0.0, greatest = 0.0;
    for (int i = 0; i < most_iterations; ++i) {
      project(gradient, projected);
      const double last_square = std::exchange(square, -dot(gradient, projected));
      greatest = std::max(greatest, square);
      if (square <= std::max(least_square * greatest, rounding)) break;
      const double conjugate = i > 0 ? square / last_square : 0.0;
      for (std::size_t k = 0; k < free.size(); ++k) direction[k] = projected[k] + conjugate * direction[k];
      std::ranges::fill(product, 0.0);
      for (const HXL3_subdiagram::equation& each : system_.goals())
        each.add_to(product, each.change_by(direction));
      const double part = square / dot(direction, product);
      add_scaled(free, part, direction);
      add_scaled(gradient, part, product);
    }
  }
  // The descent direction in the null space of the equations. The second round takes out what the first one
  // has left of their resistance.
  void project(vector gradient, vector& projected) {
    for (int round = 0; round < 2; ++round) {
      normal_.solve_again(gradient, projected);
      for (std::size_t i = 0; i < projected.size(); ++i) {
        projected[i] *= HXL3_damping;
        gradient[i] = -projected[i] * normal_.weights()[i];
      }
    }
  }
  // The longest motion of a body. Rotations count by the system's length per radian.
  double longest_motion(const vector& step) const {
    const std::span<const int> firsts = system_.column_blocks();
    double longest = 0.0;
    for (std::size_t i = 0; i < firsts.size(); ++i) {
      const std::size_t end = i + 1 < firsts.size() ? firsts[i + 1] : step.size();
      longest = std::max(longest, length(std::span(step).subspan(firsts[i], end - firsts[i])));
    }
    return longest;
  }

  HXL3_subdiagram& system_;
  HXL3_normal_equations& normal_;
  const std::span<const char> held_;
  vector step_, correction_;
};

}  // namespace

double HXL3_distance_to_goals(HXL3_subdiagram& system) {
  return system.evaluate() ? std::sqrt(HXL3_squared_residuals(system.goals()))
                           : std::numeric_limits<double>::infinity();
}

bool HXL3_reach_goals(HXL3_subdiagram& system, HXL3_normal_equations& normal, std::span<const char> held) {
  newton_method newton(system, normal, held);
  if (newton.reach_goals()) return true;
  // At a corner, the derivatives of one side don't lead along the other one.
  HXL3_subdiagram_state start;
  system.save(start);
  for (const int parameter : {0, 1}) {
    HXL3_subdiagram_state turned = start;
    if (!turned.turn_corners(parameter)) continue;
    system.restore(turned);
    if (newton.reach_goals()) return true;
    system.restore(start);
  }
  return false;
}

bool HXL3_reach_goals_in_steps(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                               std::span<const char> held, bool are_geared) {
  return newton_method(system, normal, held).reach_goals_in_steps(are_geared);
}

HXL3_goal_step HXL3_step_towards_goals(HXL3_subdiagram& system, HXL3_normal_equations& normal, double longest,
                                       std::span<const char> held) {
  return newton_method(system, normal, held).step_towards_goals(longest);
}
