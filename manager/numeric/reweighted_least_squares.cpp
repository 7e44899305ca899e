#include "numeric/reweighted_least_squares.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_map>
#include <vector>

#include "foundation/thresholds.h"

namespace {

// The further someone is from what they ask for, the less they count, and ever less: so in the end few give
// way for all others (reweighted least squares, Chartrand and Yin 2008).
class descent {
 public:
  descent(HXL3_subdiagram& system, HXL3_normal_equations& normal,
          std::span<const HXL3_v_node* const> asked_by)
      : system_(system), normal_(normal), gradient_(system.unknown_count()), step_(system.unknown_count()) {
    std::unordered_map<const HXL3_v_node*, int> numbers;
    for (const HXL3_v_node* v : asked_by)
      asker_.push_back(numbers.try_emplace(v, static_cast<int>(numbers.size())).first->second);
    squares_.resize(numbers.size());
  }

  void run() {
    constexpr double first = 3e-3, last = 1e-9, narrower = 0.35, clearly = 0.8;
    for (near_ = first * system_.size(); near_ > last * system_.size();) {
      const double before = cost();
      if (!(advance(before) < clearly * before)) near_ *= narrower;  // also where that isn't finite
    }
  }
  // False for who misses what they ask for.
  std::vector<bool> are_met() {
    const double nearly = HXL3_hardly_any * system_.size();
    cost();
    std::vector<bool> met;
    for (const int asker : asker_) met.push_back(squares_[asker] < nearly * nearly);
    return met;
  }

 private:
  // Answers what is left.
  double advance(double before) {
    constexpr int most_tries = 6;
    constexpr double least_damping = 1e-8, most_damping = 1e-2;
    system_.save(start_);
    read([this](int asker) { return std::pow(1.0 + squares_[asker] / (near_ * near_), -0.375); });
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
    std::ranges::fill(squares_, 0.0);
    const auto equations = system_.equations();
    for (std::size_t i = 0; i < equations.size(); ++i)
      squares_[asker_[i]] += equations[i].residual * equations[i].residual;
    double sum = 0.0;
    for (const double square : squares_) sum += std::pow(1.0 + square / (near_ * near_), 0.25);
    return sum;
  }

  // With the equations of each asker multiplied by this.
  void read(auto weight_of) {
    const auto equations = system_.equations();
    std::ranges::fill(gradient_, 0.0);
    for (std::size_t i = 0; i < equations.size(); ++i) {
      const double weight = weight_of(asker_[i]);
      for (double& derivative : equations[i].derivatives) derivative *= weight;
      equations[i].add_to(gradient_, weight * equations[i].residual);
    }
    normal_.read(system_);
  }

  void take_step() {
    const double longest = 0.3 * system_.size();
    const auto [least, most] = std::ranges::minmax(step_);
    if (const double length = std::max(-least, most); length > longest)
      for (double& column : step_) column *= longest / length;
    system_.limit_step(step_);
    system_.take_step(step_.data());
  }

  HXL3_subdiagram& system_;
  HXL3_normal_equations& normal_;
  std::vector<int> asker_;       // of each equation
  std::vector<double> squares_;  // by how much each asker misses
  std::vector<double> gradient_, step_;
  HXL3_subdiagram::evaluated_places start_;
  double near_ = 0.0;  // who is nearer than this counts in full
  double damping_ = 1e-4;
};

}  // namespace

std::vector<bool> HXL3_satisfy_most(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                    std::span<const HXL3_v_node* const> asked_by) {
  if (!system.evaluate()) return std::vector<bool>(asked_by.size(), true);
  descent search(system, normal, asked_by);
  if (system.unknown_count() > 0) search.run();
  return search.are_met();
}
