#include "numeric/levenberg_marquardt.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <utility>

#include "foundation/dense_kernels.h"
#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "numeric/singular_value_steps.h"

namespace {

constexpr int max_steps = 200;
constexpr int few_columns = 100;
constexpr double least_damping = 1e-13, most_damping = 1e-3;
// Along a row of thousands some ways are hardly felt, and any damping but that of rounding holds them back.
constexpr double least_in_large = 1e-15;
// In resolutions: what a large system leaves isn't worth another factorisation.
constexpr double small_error = 0.9;
constexpr double straight = 0.5;    // share of what a step should gain; below it the equations bend too much
constexpr double short_bend = 0.1;  // by the squares of its length and that of the step
// What a step leaves of the squares where its matrix leads on; what a further one by that leaves, if another
// is to follow; and what it leaves where all holds already.
constexpr double nearly_straight = 0.1, still_straight = 0.3, quite_straight = 0.01;
// What a step has to leave less of to be followed by another: once all holds, only rounding may be left.
constexpr double slightly = 0.999, clearly = 0.25;
constexpr double much_less = 0.1;  // than the damping that has led on before; where less doesn't
// Of a large system: as a power of the squares, which its damping begins with, and shrinks with. Along ways
// that are hardly felt, less damping would lead too far.
constexpr double reluctance = 0.75;
// Products for each column. Where a step takes fewer, a new matrix leads on sooner than the old one.
constexpr double dear = 5000.0;

// In steps: a descent that takes longer to halve its squares leads nowhere. Steps are dear where much hangs
// on much in a large group. There a solution is reached in few of them, or mostly not at all.
int patience_with(const HXL3_normal_equations& normal) {
  constexpr double most_products = 4e8, least = 5.0;
  return static_cast<int>(std::clamp(most_products / normal.products_a_step(), least, 30.0));
}

// The method of Levenberg and Marquardt. Every step is one of least squares, so it makes no difference
// whether the equations are fewer or more than the unknowns, or depend on each other: what they leave open
// moves as little as possible.
//
// Damping shortens the steps where the equations are far from linear. It vanishes with the squares of the
// residuals, so that towards a solution the steps become those of Newton's method. Towards a singular one
// too: there the equations bend as much as they slope, and a damped step would hardly lead on.
class descent {
 public:
  descent(HXL3_subdiagram& system, HXL3_normal_equations& normal, const HXL3_descent& how)
      : system_(system),
        normal_(normal),
        patience_(std::min(patience_with(normal), how.patience)),
        least_gain_(how.least_gain),
        first_damping_(how.damping),
        held_(how.keeps_held ? normal.held() : std::vector<char>(system.unknown_count())),
        step_(system.unknown_count()),
        is_large_(system.unknown_count() > few_columns),
        keeps_matrix_(is_large_ && normal.products_a_step() > dear * system.unknown_count()),
        least_damping_(is_large_ ? least_in_large : least_damping),
        most_error_(std::max(HXL3_rounding_error(), is_large_ ? small_error : 0.0)) {}

  // From where the system is. False when the equations aren't defined there.
  bool run() {
    if (!system_.evaluate()) return false;
    half_square_ = half_square();
    const double size = system_.size();
    damping_ = std::max(first_damping_,
                        std::clamp(shrunk(2.0 * half_square_ / (size * size)), least_damping_, most_damping));
    double last_checked = std::numeric_limits<double>::infinity();
    for (int i = 0; i < max_steps && HXL3_greatest_error(system_) > most_error_; ++i)
      if ((i % patience_ == 0 && half_square_ > 0.5 * std::exchange(last_checked, half_square_)) ||
          !advance())
        break;
    return true;
  }
  bool is_there() const { return HXL3_greatest_error(system_) <= 1.0; }

  // Shifts everything a little, by up to the length.
  void perturb(double length) {
    const std::span<const HXL3_unknown_kind> kinds = system_.unknown_kinds();
    for (std::size_t i = 0; i < step_.size(); ++i)
      step_[i] = held_[i] || kinds[i] != HXL3_unknown_kind::translation
                     ? 0.0
                     : length * (2.0 * random_.uniform() - 1.0);
    system_.limit_step(step_);
    system_.take_step(step_.data());
  }

 private:
  // False when no step leads further.
  bool advance() {
    if (half_square_ == 0.0) return false;
    normal_.read(system_);
    system_.save(before_step_);
    for (double growth = 2.0; damping_ < 1e16; damping_ *= growth, growth *= 2.0) {
      const double expected = propose();
      if (!(expected > least_gain_ * half_square_)) break;
      const double before = half_square_;
      double after = arrive_by(step_);
      bool leads_on = false;
      if (std::isfinite(after) && before - after < straight * expected) {
        const double unbent = std::exchange(after, bend_step(after));
        leads_on = after < unbent && expected > straight * before && is_hardly_bent();
      }
      if (after < before || leads_on) {
        last_damping_ = damping_;
        half_square_ = after;
        const double left = half_square_ / before;
        damping_ = std::max(least_damping_, damping_ * shrunk(left));
        if (keeps_matrix_ ? half_square_ < nearly_straight * before : is_last_near(before)) go_on();
        return leads_on || half_square_ < clearly * before ||
               (half_square_ < slightly * before && !is_there());
      }
      system_.restore(before_step_);
      if (is_large_) damping_ = std::max(damping_, much_less * last_damping_);
    }
    return false;
  }

  double shrunk(double square) const { return is_large_ ? std::pow(square, reluctance) : square; }

  // Newton's method squares the error with each step. The same matrix once more multiplies it by about twice
  // the error before, and that may be enough.
  bool is_last_near(double before) const {
    const double enough = HXL3_rounding_error() * HXL3_linear_resolution();
    return 4.0 * half_square_ * half_square_ < 0.5 * enough * enough * before;
  }
  // What is left may mostly be that the step was straight and the equations aren't. Then the derivatives
  // where it began still lead on, and that takes far less than new ones. Those of here don't go with the old
  // matrix: along ways that are hardly felt, the two together would lead far off.
  void go_on() {
    for (double error = HXL3_greatest_error(system_); half_square_ > 0.0 && error > HXL3_rounding_error();) {
      system_.save(after_step_);
      gradient_.assign(step_.size(), 0.0);
      const double* next = before_step_.derivatives.data();
      for (const HXL3_subdiagram::equation& each : system_.equations())
        for (const int column : each.columns) gradient_[column] += each.residual * *next++;
      normal_.solve_again(gradient_, step_);
      system_.limit_step(step_);
      const double before = half_square_, after = arrive_by(step_);
      if (!(after < before)) return system_.restore(after_step_);
      half_square_ = after;
      error = HXL3_greatest_error(system_);
      if (after > (error > most_error_ ? still_straight : quite_straight) * before) return;
    }
  }

  // Answers the half square there; infinite where the equations aren't defined.
  double arrive_by(const std::vector<double>& step) {
    system_.take_step(step.data());
    return system_.evaluate() ? half_square() : std::numeric_limits<double>::infinity();
  }

  // A straight step leaves a narrow valley that winds. What the equations say there, other than they should
  // if they were linear, tells how the step has to bend (Transtrum and Sethna 2012). Goes the better way.
  double bend_step(double after) {
    const std::span<const HXL3_subdiagram::equation> equations = system_.equations();
    system_.save(after_step_);
    residuals_.resize(equations.size());
    std::ranges::transform(equations, residuals_.begin(), &HXL3_subdiagram::equation::residual);
    system_.restore(before_step_);
    gradient_.assign(step_.size(), 0.0);
    for (std::size_t k = 0; k < equations.size(); ++k) {
      const double missed = residuals_[k] - equations[k].residual - equations[k].change_by(step_);
      equations[k].add_to(gradient_, missed);
    }
    way_.resize(step_.size());
    normal_.solve_again(gradient_, way_);
    system_.limit_step(way_);

    system_.restore(after_step_.places);
    if (const double bent = arrive_by(way_); bent < after) return bent;
    system_.restore(after_step_);
    return after;
  }

  // Along ways that are hardly felt, a step may lead on though the errors grow at first. In large systems
  // that would take many short steps else (natural monotonicity; Deuflhard 2004).
  bool is_hardly_bent() const {
    const int count = system_.unknown_count();
    return is_large_ && HXL3_dot(way_.data(), way_.data(), count) <
                            short_bend * HXL3_dot(step_.data(), step_.data(), count);
  }

  double half_square() const {
    double sum = 0.0;
    for (const HXL3_subdiagram::equation& equation : system_.equations())
      sum += equation.residual * equation.residual;
    return 0.5 * sum;
  }

  // Finds the next step, and answers by how much it should lower the half square.
  double propose() {
    normal_.held() = held_;
    double damped = 0.0;
    do damped = normal_.solve(damping_, step_);
    while (system_.hold_at_limits(step_.data(), normal_.held()));
    const double slope = -HXL3_dot(step_.data(), normal_.gradient().data(), system_.unknown_count());
    const double part = system_.limit_step(step_);
    return part * (slope - 0.5 * part * (slope - damped));
  }

  HXL3_subdiagram& system_;
  HXL3_normal_equations& normal_;
  const int patience_;
  const double least_gain_, first_damping_;
  std::vector<char> held_;  // columns, all the time
  std::vector<double> step_, way_;
  std::vector<double> gradient_, residuals_;  // that bend the step
  HXL3_subdiagram::evaluated_places before_step_, after_step_;
  const bool is_large_;
  const bool keeps_matrix_;  // since a factorisation takes longer than some evaluations
  const double least_damping_, most_error_;
  double half_square_ = 0.0;
  double damping_ = 0.0, last_damping_ = 0.0;  // that led on
  HXL3_random random_;
};

}  // namespace

double HXL3_greatest_error(const HXL3_subdiagram& system) {
  const HXL3_globals& settings = HXL3_current_globals();
  const double angle_tolerance = settings.angular_resolution * system.length_per_radian();
  double greatest = 0.0, square = 0.0;
  const HXL3_subdiagram::equation* last = nullptr;
  for (const HXL3_subdiagram::equation& equation : system.equations()) {
    const double error =
        equation.residual / (equation.is_angle ? angle_tolerance : settings.linear_resolution);
    const bool goes_on = last && last->row == equation.row && last->is_angle == equation.is_angle;
    square = error * error + (goes_on ? square : 0.0);
    greatest = std::max(greatest, square);
    last = &equation;
  }
  return std::sqrt(greatest);
}

double HXL3_rounding_error() {
  const HXL3_globals& settings = HXL3_current_globals();
  return std::max(1e-3, 0.05 * settings.numeric_length_tolerance / settings.linear_resolution);
}

HXL3_termination HXL3_descend(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                              const HXL3_descent& how) {
  constexpr double aside = 0.02;
  HXL3_subdiagram_state start;
  system.save(start);
  descent search(system, normal, how);
  if (!search.run()) return HXL3_termination::undefined;
  if (how.least_gain == 0.0) HXL3_refine(system);
  if (search.is_there()) return HXL3_termination::solved;
  HXL3_subdiagram_state end;
  system.save(end);
  // Along a straight piece of a curve the equations don't tell that they could be met on its next one.
  for (const bool after : {true, false}) {
    HXL3_subdiagram_state places = start;
    if (how.keeps_held || !places.pass_corners(after)) break;
    system.restore(places);
    if (search.run() && search.is_there()) return HXL3_termination::solved;
  }
  // Drawn in line with what it shall be away from, what is held otherwise has no way aside.
  system.restore(end);
  if (how.keeps_held) {
    search.perturb(aside * system.size());
    if (search.run() && search.is_there()) return HXL3_termination::solved;
    system.restore(end);
  }
  system.evaluate();
  return HXL3_termination::stuck;
}

bool HXL3_is_nearly_there(const HXL3_subdiagram& system) {
  // What is missing at a fold grows as the square of the way aside.
  constexpr double nearly = HXL3_noticeable * HXL3_noticeable;
  double square = 0.0;
  for (const HXL3_subdiagram::equation& each : system.equations()) square += each.residual * each.residual;
  return std::sqrt(square) < nearly * system.size();
}

HXL3_termination HXL3_descend_perturbed(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                        double way_between) {
  constexpr int often = 8;
  constexpr double aside = 0.12;  // of the way to a neighbour, however many there are
  HXL3_subdiagram_state start;
  system.save(start);
  descent search(system, normal, HXL3_briefly);
  for (int i = 0; i < often; ++i) {
    system.restore(start);
    search.perturb(aside * way_between);
    if (search.run() && search.is_there()) return HXL3_termination::solved;
  }
  return HXL3_termination::stuck;
}
