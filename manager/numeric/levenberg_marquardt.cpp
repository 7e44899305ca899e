#include "numeric/levenberg_marquardt.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>
#include <vector>

#include "foundation/dense_kernels.h"
#include "foundation/random.h"
#include "foundation/tolerance.h"
#include "numeric/bounded_step.h"
#include "numeric/singular_value_steps.h"

namespace {

// The cost is half the sum of squared residuals.

// With more damping, the first step of a few bodies is too short to leave the valley where they were drawn.
constexpr double most_first_damping = 1e-3;

// Settings that depend on the number of unknowns.
struct size_rules {
  double least_damping;
  double damping_power = 1.0;  // by which the damping shrinks with the cost. With 1, convergence is quadratic
  // A rejected step raises the damping at least to this share of the last one that was accepted.
  double remembered_damping = 0.0;
  double tolerance = 0.0;  // the error at which a descent ends, unless rounding leaves more
  // A step whose second-order correction is shorter may raise the cost. By squares of their lengths.
  double short_correction = 0.0;
  // Products for each unknown. A factorisation that takes more is followed by chord steps.
  double expensive_factorisation = std::numeric_limits<double>::infinity();
};
constexpr int few_unknowns = 100;  // most of `for_few`; the models of `for_many` have thousands
constexpr size_rules for_few{.least_damping = 1e-13};
// Chosen for nets and domes of 1,000 to 10,000 points. Some of their motions are hardly resisted: steps go
// astray along these with less damping, and more than rounding needs holds them back in the end. Another
// factorisation isn't worth the last tenth of the tolerance. Chord steps halve the time of a shell. A net has
// cheap factorisations, and takes longer with them.
constexpr size_rules for_many{.least_damping = 1e-15,
                              .damping_power = 0.75,
                              .remembered_damping = 0.1,
                              .tolerance = 0.9,
                              .short_correction = 0.1,
                              .expensive_factorisation = 5000.0};

// --- When a descent is given up ---

constexpr int most_steps = 200;  // bounds the time

// Where many unknowns depend on many others, each step is expensive, and a solution is reached in few steps
// or mostly not at all. A net of 60 by 60 points that got stuck took 60 steps of a third of a second.
int affordable_steps(const HXL3_normal_equations& normal) {
  constexpr double most_products = 4e8, least = 5.0, most = 30.0;
  return static_cast<int>(std::clamp(most_products / normal.products_a_step(), least, most));
}

// --- How a step is judged, by shares of the cost before it ---

// A step that gains less than this share of its predicted reduction gets a second-order correction. A step is
// only accepted for a short correction if it has predicted to reduce the cost by this share.
constexpr double fair_gain = 0.5;
// Another step follows one that leaves less than `slight_gain` of the cost. Once all constraints hold, it
// follows one that leaves less than `clear_gain`, since only rounding may be left.
constexpr double slight_gain = 0.999, clear_gain = 0.25;

// Chord steps follow a step that leaves less than `nearly_linear` of the cost. They go on as long as each
// leaves less than `still_linear`, or less than `quite_linear` once all constraints hold.
constexpr double nearly_linear = 0.1, still_linear = 0.3, quite_linear = 0.01;

// The method of Levenberg and Marquardt. It takes systems with fewer or more equations than unknowns, and
// dependent ones: what the equations leave open moves as little as possible.
//
// The damping vanishes with the cost, so that steps become those of Newton's method near a solution. This
// matters near a singular one, where second derivatives count as much as first ones, and damped steps make
// hardly any progress.
class levenberg_marquardt {
 public:
  levenberg_marquardt(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                      const HXL3_descent_options& options)
      : system_(system),
        normal_(normal),
        least_reduction_(options.least_reduction),
        first_damping_(options.damping),
        held_(options.held.begin(), options.held.end()),
        rules_(system.unknown_count() > few_unknowns ? for_many : for_few),
        patience_(std::min(affordable_steps(normal), options.patience)),
        tolerance_(std::max(HXL3_rounding_error(), rules_.tolerance)),
        takes_chord_steps_(normal.products_a_step() >
                           rules_.expensive_factorisation * system.unknown_count()),
        step_(system.unknown_count()) {}

  // From where the system is. False when the equations aren't defined there.
  bool run() {
    if (!system_.evaluate()) return false;
    cost_ = cost();
    const double relative_cost = 2.0 * cost_ / (system_.size() * system_.size());
    damping_ =
        std::max(first_damping_, std::clamp(shrunk(relative_cost), rules_.least_damping, most_first_damping));
    double last_checked = std::numeric_limits<double>::infinity();
    for (int i = 0; i < most_steps && HXL3_greatest_error(system_) > tolerance_; ++i) {
      const bool is_slow = i % patience_ == 0 && cost_ > 0.5 * std::exchange(last_checked, cost_);
      if (is_slow || !advance()) break;
    }
    return true;
  }
  bool is_solved() const { return HXL3_greatest_error(system_) <= 1.0; }

  // Shifts everything by up to the length along each axis.
  void perturb(double length) {
    const std::span<const HXL3_unknown_kind> kinds = system_.unknown_kinds();
    for (std::size_t i = 0; i < step_.size(); ++i) {
      const bool stays = (!held_.empty() && held_[i]) || kinds[i] != HXL3_unknown_kind::translation;
      step_[i] = stays ? 0.0 : length * (2.0 * random_.uniform() - 1.0);
    }
    system_.limit_step(step_);
    system_.take_step(step_.data());
  }

 private:
  // Takes a step that reduces the cost. False when there is none, or no further one is worth it.
  bool advance() {
    if (cost_ == 0.0) return false;
    normal_.read(system_);
    system_.save(before_step_);
    const double before = cost_;
    // After each rejected step the damping grows faster (Nielsen 1999).
    for (double growth = 2.0; damping_ < 1e16; damping_ *= growth, growth *= 2.0) {
      const double predicted = find_step();
      if (!(predicted > least_reduction_ * before)) break;
      cost_ = cost_after(step_);
      bool is_accepted = cost_ < before, is_monotone = false;
      if (std::isfinite(cost_) && before - cost_ < fair_gain * predicted) {
        is_monotone = correct_step() && predicted > fair_gain * before && is_correction_short();
        is_accepted = cost_ < before || is_monotone;
      }
      if (is_accepted) {
        last_damping_ = damping_;
        damping_ = std::max(rules_.least_damping, damping_ * shrunk(cost_ / before));
        if (takes_chord_steps_ ? cost_ < nearly_linear * before : is_chord_step_enough(before))
          take_chord_steps();
        return is_monotone || cost_ < clear_gain * before || (cost_ < slight_gain * before && !is_solved());
      }
      system_.restore(before_step_);
      cost_ = before;
      damping_ = std::max(damping_, rules_.remembered_damping * last_damping_);
    }
    return false;
  }

  double shrunk(double share) const { return std::pow(share, rules_.damping_power); }

  // Returns by how much the next step should reduce the cost.
  double find_step() {
    double damped = 0.0;
    HXL3_find_bounded_step(system_, normal_, held_, step_, [&] { damped = normal_.solve(damping_, step_); });
    const double slope = -dot(step_, normal_.gradient());
    const double part = system_.limit_step(step_);
    return part * (slope - 0.5 * part * (slope - damped));
  }

  // Adds the second-order correction that follows from the residuals at the end of the step, where these
  // differ from what the derivatives predict (geodesic acceleration; Transtrum and Sethna 2012). Steps so
  // follow a narrow valley that winds. False when the cost isn't lower there: then the step ends where it
  // did.
  bool correct_step() {
    const std::span<const HXL3_subdiagram::equation> equations = system_.equations();
    system_.save(after_step_);
    system_.restore(before_step_);
    gradient_.assign(step_.size(), 0.0);
    for (std::size_t i = 0; i < equations.size(); ++i) {
      const HXL3_subdiagram::equation& each = equations[i];
      each.add_to(gradient_, after_step_.residuals[i] - each.residual - each.change_by(step_));
    }
    correction_.resize(step_.size());
    normal_.solve_again(gradient_, correction_);
    system_.limit_step(correction_);

    system_.restore(after_step_.places);
    const double straight = std::exchange(cost_, cost_after(correction_));
    if (cost_ < straight) return true;
    system_.restore(after_step_);
    cost_ = straight;
    return false;
  }
  // Natural monotonicity (Deuflhard 2004): along motions that are hardly resisted, such a step leads on
  // though the cost grows at first. Heaps of 10,000 points take 9 factorisations instead of 13.
  bool is_correction_short() const {
    return dot(correction_, correction_) < rules_.short_correction * dot(step_, step_);
  }

  // A Newton step squares the error, and a chord step multiplies it by about twice the error before.
  bool is_chord_step_enough(double before) const {
    const double enough = HXL3_rounding_error() * HXL3_linear_resolution();
    return 4.0 * cost_ * cost_ < 0.5 * enough * enough * before;
  }
  // Steps with the matrix and the derivatives from before the last step. Only the residuals are new: new
  // derivatives with the old matrix would lead astray along motions that are hardly resisted.
  void take_chord_steps() {
    for (double error = HXL3_greatest_error(system_); cost_ > 0.0 && error > HXL3_rounding_error();) {
      system_.save(after_step_);
      gradient_.assign(step_.size(), 0.0);
      const double* derivative = before_step_.derivatives.data();
      for (const HXL3_subdiagram::equation& each : system_.equations())
        for (const int column : each.columns) gradient_[column] += each.residual * *derivative++;
      normal_.solve_again(gradient_, step_);
      system_.limit_step(step_);
      const double before = cost_, after = cost_after(step_);
      if (!(after < before)) return system_.restore(after_step_);
      cost_ = after;
      error = HXL3_greatest_error(system_);
      if (after > (error > tolerance_ ? still_linear : quite_linear) * before) return;
    }
  }

  // Infinite where the equations aren't defined.
  double cost_after(const std::vector<double>& step) {
    system_.take_step(step.data());
    return system_.evaluate() ? cost() : std::numeric_limits<double>::infinity();
  }
  double cost() const { return 0.5 * HXL3_squared_residuals(system_.equations()); }

  HXL3_subdiagram& system_;
  HXL3_normal_equations& normal_;
  const double least_reduction_, first_damping_;
  const std::vector<char> held_;
  const size_rules& rules_;
  const int patience_;
  const double tolerance_;
  const bool takes_chord_steps_;

  HXL3_subdiagram::evaluated_places before_step_, after_step_;
  std::vector<double> step_, correction_, gradient_;
  double cost_ = 0.0;
  double damping_ = 0.0, last_damping_ = 0.0;  // the last one of an accepted step
  HXL3_random random_;
};

}  // namespace

HXL3_termination HXL3_descend(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                              const HXL3_descent_options& options) {
  // In sizes of the system. Parts are often inserted at the origin, where their distances from each other
  // have no derivative.
  constexpr double perturbation = 0.02;
  HXL3_subdiagram_state start, end;
  system.save(start);
  levenberg_marquardt descent(system, normal, options);
  if (!descent.run()) return HXL3_termination::undefined;
  if (options.least_reduction == 0.0) HXL3_take_singular_value_steps(system);
  if (descent.is_solved()) return HXL3_termination::solved;
  system.save(end);
  const auto is_solved_from_here = [&descent] { return descent.run() && descent.is_solved(); };
  if (!options.held.empty()) {
    descent.perturb(perturbation * system.size());
    if (is_solved_from_here()) return HXL3_termination::solved;
  } else {
    // On a straight piece of a curve, the derivatives don't lead to a solution on its next piece.
    for (const bool upwards : {true, false}) {
      HXL3_subdiagram_state beyond = start;
      if (!beyond.pass_corners(upwards)) break;
      system.restore(beyond);
      if (is_solved_from_here()) return HXL3_termination::solved;
    }
  }
  system.restore(end);
  system.evaluate();
  return HXL3_termination::stuck;
}

HXL3_termination HXL3_descend_perturbed(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                        double neighbour_distance) {
  // Of 2,000 nets of 100 points, 3 are left without a solution, and 8 with perturbations by a share of their
  // size.
  constexpr int starts = 8;
  constexpr double perturbation = 0.12;
  HXL3_subdiagram_state start;
  system.save(start);
  levenberg_marquardt descent(system, normal, HXL3_briefly);
  for (int i = 0; i < starts; ++i) {
    system.restore(start);
    descent.perturb(perturbation * neighbour_distance);
    if (descent.run() && descent.is_solved()) return HXL3_termination::solved;
  }
  return HXL3_termination::stuck;
}
