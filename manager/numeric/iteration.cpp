#include "numeric/iteration.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <utility>

#include "foundation/dense_kernels.h"
#include "foundation/random.h"
#include "foundation/tolerance.h"
#include "numeric/refinement.h"

namespace {

constexpr int max_steps = 200;
constexpr double least_damping = 1e-13;
constexpr double straight = 0.5;  // share of what a step should gain; below it the equations bend too much

// In steps: a descent that takes longer to halve its squares leads nowhere. Steps are dear where much hangs
// on much in a large group, and where curves change their shapes. There a solution is reached in few of them,
// or mostly not at all.
int patience_with(const HXL3_equation_system& system, const HXL3_normal_equations& normal) {
  constexpr double most_products = 4e8, least = 5.0;
  if (!system.shapes().is_empty()) return static_cast<int>(least);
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
  descent(HXL3_equation_system& system, HXL3_normal_equations& normal, int most_patience = 30,
          double least_gain = 0.0)
      : system_(system),
        normal_(normal),
        patience_(std::min(patience_with(system, normal), most_patience)),
        least_gain_(least_gain),
        held_(system.column_count()),
        step_(system.column_count()),
        last_step_(system.column_count()) {}

  void keep_held() { held_ = normal_.held(); }

  // From where the system is. The more damping at the start, the nearer the solution that is found, and the
  // more steps lead there; near a solution it takes little. False when the equations aren't defined at the
  // start.
  bool run(double most_damping, double exact = HXL3_rounding_error()) {
    return system_.evaluate() && go_on(most_damping, exact);
  }
  // From where it was evaluated.
  bool go_on(double most_damping, double exact) {
    half_square_ = half_square();
    const double size = system_.size();
    damping_ = std::clamp(2.0 * half_square_ / (size * size), least_damping, most_damping);
    std::ranges::fill(last_step_, 0.0);
    is_slow_ = false;
    double last_checked = std::numeric_limits<double>::infinity();
    for (int i = 0; i < max_steps && HXL3_greatest_error(system_) > exact; ++i) {
      if (i % patience_ == 0 && half_square_ > 0.5 * std::exchange(last_checked, half_square_)) {
        is_slow_ = true;
        break;
      }
      if (!advance()) break;
    }
    return true;
  }

  bool is_slow() const { return is_slow_; }  // it gave up while steps still led closer

  // Moves everything a little, by up to the length.
  void disturb(double length) {
    for (std::size_t i = 0; i < step_.size(); ++i)
      step_[i] = held_[i] ? 0.0 : length * (2.0 * random_.uniform() - 1.0);
    system_.shorten_to_limit(step_);
    system_.take_step(step_.data());
  }

 private:
  // False when no step leads further.
  bool advance() {
    if (half_square_ == 0.0) return false;
    normal_.read(system_);
    for (double growth = 2.0; damping_ < 1e16; damping_ *= growth, growth *= 2.0) {
      const double expected = propose();
      if (!(expected > least_gain_ * half_square_)) break;
      system_.save(before_step_);
      const double before = half_square_;
      double after = arrive_by(step_);
      if (std::isfinite(after) && before - after < straight * expected) after = bend_step(after);
      if (after < before) {
        if (after > 0.5 * before) after = follow_valley(after);
        last_step_ = step_;
        half_square_ = half_square();
        damping_ = std::max(least_damping, damping_ * half_square_ / before);
        return half_square_ < 0.999 * before;
      }
      system_.restore(before_step_);
    }
    return false;
  }

  // Answers the half square there; infinite where the equations aren't defined.
  double arrive_by(const std::vector<double>& step) {
    system_.take_step(step.data());
    return system_.evaluate() ? half_square() : std::numeric_limits<double>::infinity();
  }

  // A straight step leaves a narrow valley that winds. What the equations say there, other than they should
  // if they were linear, tells how the step has to bend (Transtrum and Sethna 2012). Goes the better way.
  double bend_step(double after) {
    const std::span<const HXL3_equation_system::equation> equations = system_.equations();
    system_.save(after_step_);
    residuals_.resize(equations.size());
    std::ranges::transform(equations, residuals_.begin(), &HXL3_equation_system::equation::residual);
    system_.restore(before_step_);
    gradient_.assign(step_.size(), 0.0);
    for (std::size_t k = 0; k < equations.size(); ++k) {
      const double missed = residuals_[k] - equations[k].residual - equations[k].change_by(step_);
      equations[k].add_to(gradient_, missed);
    }
    way_.resize(step_.size());
    normal_.solve_again(gradient_, way_);
    system_.shorten_to_limit(way_);

    system_.restore(after_step_.places);
    if (const double bent = arrive_by(way_); bent < after) return bent;
    system_.restore(after_step_);
    return after;
  }

  // Where the equations hardly tell one way from another, the steps go to and fro across a valley. Two of
  // them together lead along it (the parallel tangents of Shah, Buehler and Kempthorne 1964).
  double follow_valley(double after) {
    constexpr double worthwhile = 0.99;  // a way that leads far off may fall ever so little for ever
    way_.resize(step_.size());
    std::ranges::transform(last_step_, step_, way_.begin(), std::plus());
    for (;;) {
      system_.save(after_step_);
      system_.shorten_to_limit(way_);
      const double further = arrive_by(way_);
      if (!(further < worthwhile * after)) break;
      after = further;
      for (double& column : way_) column *= 2.0;
    }
    system_.restore(after_step_);
    return after;
  }

  double half_square() const {
    double sum = 0.0;
    for (const HXL3_equation_system::equation& equation : system_.equations())
      sum += equation.residual * equation.residual;
    return 0.5 * sum;
  }

  // Finds the next step, and answers by how much it should lower the half square.
  double propose() {
    normal_.held() = held_;
    double damped = 0.0;
    do damped = normal_.solve(damping_, step_);
    while (system_.hold_at_limits(step_.data(), normal_.held()));
    const double slope = -HXL3_dot(step_.data(), normal_.gradient().data(), system_.column_count());
    const double part = system_.shorten_to_limit(step_);
    return part * (slope - 0.5 * part * (slope - damped));
  }

  HXL3_equation_system& system_;
  HXL3_normal_equations& normal_;
  const int patience_;
  const double least_gain_;  // that a step has to promise, as a share of what is left
  std::vector<char> held_;   // columns, all the time
  std::vector<double> step_, last_step_, way_;
  std::vector<double> gradient_, residuals_;  // that bend the step
  HXL3_equation_system::evaluated_places before_step_, after_step_;
  double half_square_ = 0.0;
  double damping_ = 0.0;
  bool is_slow_ = false;
  HXL3_random random_;
};

}  // namespace

double HXL3_greatest_error(const HXL3_equation_system& system) {
  const HXL3_globals& settings = HXL3_current_globals();
  const double angle_tolerance = settings.angular_resolution * system.length_per_radian();
  double greatest = 0.0;
  for (const HXL3_equation_system::equation& equation : system.equations()) {
    const double tolerance =
        equation.row->is_angle(equation.index) ? angle_tolerance : settings.linear_resolution;
    greatest = std::max(greatest, std::abs(equation.residual) / tolerance);
  }
  return greatest;
}

double HXL3_rounding_error() {
  const HXL3_globals& settings = HXL3_current_globals();
  return std::max(1e-3, 0.05 * settings.numeric_length_tolerance / settings.linear_resolution);
}

namespace {

// Seen from where the system has started.
struct other_start {
  enum { as_it_was, after_corners, before_corners } along_curves;
  double disturbance;  // by so much everything may be off
  double most_damping;
};

// Where the equations are as close to a solution as anywhere near, and yet not solved, another start mostly
// leads past that place.
std::vector<other_start> other_starts(const HXL3_equation_system& system) {
  const int column_count = system.column_count();
  // Along a straight piece of a curve the equations don't tell that they could be met on its next one.
  std::vector<other_start> starts{{other_start::after_corners, 0.0, 1e-3},
                                  {other_start::before_corners, 0.0, 1e-3}};
  // A little beside, and with more caution. The more there is in a group, the closer together it is: a large
  // one would get lost further off, and is only tried where the equations leave it a way aside, as they do
  // where a chain is pressed in a straight line.
  const int least_disturbed = std::ssize(system.equations()) < column_count ? 1 : 0;
  const int most_disturbed = std::clamp(1500 / column_count, least_disturbed, 3);
  const double spacing = system.size() * std::min(1.0, 150.0 / column_count);
  for (int i = 0; i < most_disturbed; ++i)
    starts.push_back({other_start::as_it_was, (0.02 + 0.01 * i) * spacing, 0.1});
  return starts;
}

}  // namespace

HXL3_iteration_end HXL3_iterate(HXL3_equation_system& system, HXL3_normal_equations& normal) {
  if (!system.evaluate()) return HXL3_iteration_end::undefined;
  HXL3_group_places start;
  system.save(start);
  descent search(system, normal);
  search.go_on(1e-3, HXL3_rounding_error());
  HXL3_refine(system);
  if (HXL3_greatest_error(system) <= 1.0) return HXL3_iteration_end::solved;
  if (system.column_count() == 0) return HXL3_iteration_end::stuck;

  for (const other_start& other : other_starts(system)) {
    HXL3_group_places places = start;
    if (other.along_curves != other_start::as_it_was &&
        !places.pass_corners(other.along_curves == other_start::after_corners))
      continue;
    system.restore(places);
    if (other.disturbance > 0.0) search.disturb(other.disturbance);
    if (!search.run(other.most_damping)) return HXL3_iteration_end::undefined;
    if (HXL3_greatest_error(system) <= 1.0) return HXL3_iteration_end::solved;
  }
  return HXL3_iteration_end::stuck;
}

HXL3_iteration_end HXL3_iterate_held(HXL3_equation_system& system, HXL3_normal_equations& normal,
                                     double greatest_error) {
  constexpr double close = 1e6;  // in resolutions; what contradicts itself ends further off
  constexpr int patience = 8;    // a place near by is mostly reached in five steps
  const auto is_solved = [&] { return HXL3_greatest_error(system) <= std::max(1.0, greatest_error); };
  HXL3_group_places start;
  system.save(start);
  descent search(system, normal, patience);
  search.go_on(1e-4, greatest_error);
  // Where steps were too long they have passed by the solution, and got stuck in a hollow beside it.
  if (!is_solved() && HXL3_greatest_error(system) <= close) {
    system.restore(start);
    if (!search.run(1e-3, greatest_error)) return HXL3_iteration_end::undefined;
  }
  return is_solved() ? HXL3_iteration_end::solved : HXL3_iteration_end::stuck;
}

namespace {

HXL3_iteration_end run_once(descent& search, const HXL3_equation_system& system) {
  if (!search.run(1e-3)) return HXL3_iteration_end::undefined;
  return HXL3_greatest_error(system) <= 1.0 ? HXL3_iteration_end::solved : HXL3_iteration_end::stuck;
}

}  // namespace

HXL3_iteration_end HXL3_descend(HXL3_equation_system& system, HXL3_normal_equations& normal) {
  descent search(system, normal);
  return run_once(search, system);
}

HXL3_iteration_end HXL3_descend_with_held(HXL3_equation_system& system, HXL3_normal_equations& normal) {
  constexpr int patience = 6;
  constexpr double least_gain = 0.03;
  descent search(system, normal, patience, least_gain);
  search.keep_held();
  const HXL3_iteration_end end = run_once(search, system);
  if (end != HXL3_iteration_end::stuck) return end;
  // Drawn in line with what it shall be away from, it has no way aside.
  constexpr double aside = 0.02;
  search.disturb(aside * system.size());
  return run_once(search, system);
}

namespace {

HXL3_iteration_end descend_briefly(HXL3_equation_system& system, HXL3_normal_equations& normal,
                                   double least_gain) {
  constexpr int patience = 6;
  HXL3_group_places start;
  system.save(start);
  descent search(system, normal, patience, least_gain);
  const HXL3_iteration_end end = run_once(search, system);
  if (end != HXL3_iteration_end::stuck) return end;
  const bool is_slow = search.is_slow();
  for (bool after : {true, false}) {
    HXL3_group_places places = start;
    if (!places.pass_corners(after)) continue;
    system.restore(places);
    if (run_once(search, system) == HXL3_iteration_end::solved) return HXL3_iteration_end::solved;
  }
  return is_slow ? HXL3_iteration_end::slow : HXL3_iteration_end::stuck;
}

}  // namespace

HXL3_iteration_end HXL3_descend_briefly(HXL3_equation_system& system, HXL3_normal_equations& normal) {
  return descend_briefly(system, normal, 0.03);
}

HXL3_iteration_end HXL3_descend_hastily(HXL3_equation_system& system, HXL3_normal_equations& normal) {
  return descend_briefly(system, normal, 0.7);
}

HXL3_iteration_end HXL3_balance(HXL3_equation_system& system, HXL3_normal_equations& normal) {
  constexpr int most_runs = 3;  // each ends where the next steps would gain little
  HXL3_iteration_end end = HXL3_descend(system, normal);
  for (int i = 1; i < most_runs && end == HXL3_iteration_end::stuck; ++i) end = HXL3_descend(system, normal);
  return end;
}
