#include "numeric/reweighted_least_squares.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>

#include "foundation/thresholds.h"

namespace {

// Iteratively reweighted least squares for sparse residuals (Chartrand and Yin 2008). The cost of a
// constraint grows with the p-th power of its error, once that is greater than a scale. The scale shrinks
// from step to step, so that in the end few constraints have errors.
constexpr double p = 0.5;
// The first scale and the last one, in sizes of the system. After a step that leaves more than `clear_gain`
// of the cost, the scale shrinks.
constexpr double first_scale = 3e-3, last_scale = 1e-9, shrinking = 0.35, clear_gain = 0.8;
constexpr double least_damping = 1e-8, most_damping = 1e-2;  // beside squared derivatives of the order of 1
constexpr int most_tries = 6;                                // of a step, each with ten times the damping
// In sizes of the system, for each unknown. Derivatives don't predict the effect of a longer step.
constexpr double longest_step = 0.3;

class reweighted_least_squares {
 public:
  reweighted_least_squares(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                           std::span<const HXL3_v_node* const> constraints)
      : system_(system), normal_(normal), gradient_(system.unknown_count()), step_(gradient_) {
    std::unordered_map<const HXL3_v_node*, int> numbers;
    for (const HXL3_v_node* v : constraints)
      constraint_of_.push_back(numbers.try_emplace(v, static_cast<int>(numbers.size())).first->second);
    squared_errors_.resize(numbers.size());
  }

  void run() {
    for (scale_ = first_scale * system_.size(); scale_ > last_scale * system_.size();) {
      const double before = cost();
      if (!(advance(before) < clear_gain * before)) scale_ *= shrinking;  // also where that isn't finite
    }
  }
  std::vector<bool> find_satisfied() {
    const double tolerance = HXL3_negligible * system_.size();
    cost();
    std::vector<bool> satisfied;
    for (const int constraint : constraint_of_)
      satisfied.push_back(squared_errors_[constraint] < tolerance * tolerance);
    return satisfied;
  }

 private:
  // Returns the cost that is left.
  double advance(double before) {
    system_.save(start_);
    read_weighted();
    for (int i = 0; i < most_tries; ++i) {
      normal_.solve(damping_, step_);
      normal_.solve_again(gradient_, step_);
      take_step();
      const double after = system_.evaluate() ? cost() : std::numeric_limits<double>::infinity();
      if (after < before) {
        damping_ = std::max(least_damping, damping_ / 5.0);
        return after;
      }
      system_.restore(start_);
      damping_ *= 10.0;
    }
    damping_ = std::min(damping_, most_damping);
    return before;
  }

  double cost() {
    std::ranges::fill(squared_errors_, 0.0);
    const auto equations = system_.equations();
    for (std::size_t i = 0; i < equations.size(); ++i)
      squared_errors_[constraint_of_[i]] += equations[i].residual * equations[i].residual;
    double sum = 0.0;
    for (const double square : squared_errors_) sum += std::pow(scaled(square), 0.5 * p);
    return sum;
  }
  double scaled(double square) const { return 1.0 + square / (scale_ * scale_); }

  // The weights are such that the cost and the weighted squares have the same gradient.
  void read_weighted() {
    const auto equations = system_.equations();
    std::ranges::fill(gradient_, 0.0);
    for (std::size_t i = 0; i < equations.size(); ++i) {
      const double weight = std::pow(scaled(squared_errors_[constraint_of_[i]]), 0.5 * (0.5 * p - 1.0));
      for (double& derivative : equations[i].derivatives) derivative *= weight;
      equations[i].add_to(gradient_, weight * equations[i].residual);
    }
    normal_.read(system_);
  }

  void take_step() {
    const auto [least, greatest] = std::ranges::minmax(step_);
    const double longest = longest_step * system_.size();
    if (const double length = std::max(-least, greatest); length > longest)
      for (double& each : step_) each *= longest / length;
    system_.limit_step(step_);
    system_.take_step(step_.data());
  }

  HXL3_subdiagram& system_;
  HXL3_normal_equations& normal_;
  std::vector<int> constraint_of_;      // each equation
  std::vector<double> squared_errors_;  // of each constraint
  std::vector<double> gradient_, step_;
  HXL3_subdiagram::evaluated_places start_;
  double scale_ = 0.0;
  double damping_ = 1e-4;
};

}  // namespace

std::vector<bool> HXL3_satisfy_most(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                    std::span<const HXL3_v_node* const> constraints) {
  if (!system.evaluate()) return std::vector<bool>(constraints.size(), true);
  reweighted_least_squares search(system, normal, constraints);
  if (system.unknown_count() > 0) search.run();
  return search.find_satisfied();
}
