#include "numeric/minimisation.h"

#include <algorithm>
#include <cmath>

#include "foundation/dense_kernels.h"
#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "numeric/bounded_step.h"
#include "numeric/convergence.h"
#include "numeric/reach_goals.h"

namespace {

using vector = std::vector<double>;  // a number for each unknown, or for each equation

constexpr int most_steps = 300;  // bounds the time
// A descent ends when so many steps in a row each gain less than this share of the distance. A system that
// has left a saddle point gains more by then. Without this, a hand out of reach crept along the edge between
// two surfaces for 300 steps.
constexpr double worthwhile_gain = 1e-3;
constexpr int most_idle_steps = 8;
// Of conjugate gradients. For a stretched chain they take as many as it has links. A drag of thousands of
// links goes on with the next step of the hand instead.
constexpr int most_iterations = 30;

// A trust-region method: minimises half the squared distance to the goals, subject to the equations.
//
// Each step minimises a quadratic model of the Lagrangian within the trust region, along what the equations
// leave open. From there, Newton's method restores the equations. If it has to go far for that, or the goals
// aren't closer, the trust region shrinks. So the system slides without a jump, and the equations hold
// wherever it ends.
class trust_region {
 public:
  trust_region(HXL3_subdiagram& system, std::span<const char> held)
      : system_(system),
        normal_(system),
        held_(held),
        multipliers_(system.equations().size()),
        gradient_(system.unknown_count()),
        residual_(gradient_),
        projected_(gradient_),
        direction_(gradient_),
        product_(gradient_),
        step_(gradient_),
        whole_step_(gradient_) {}

  // False when it mustn't go on.
  bool run(double longest_step, const std::function<bool()>& goes_on) {
    if (!system_.evaluate()) return false;
    accept();
    const HXL3_subdiagram_state start = here_.places;
    const double at_start = distance_;
    longest_step_ = longest_step;
    radius_ = std::min(distance_, longest_step_);
    bool may_go_on = true;
    for (int i = 0; may_go_on && i < most_steps && distance_ > tiny_ && advance(); ++i)
      may_go_on = !goes_on || goes_on();
    // Without a gain, bodies that turn freely would have turned for nothing.
    if ((at_start - distance_) * (at_start + distance_) <= 2.0 * rounding()) system_.restore(start);
    return may_go_on;
  }

  vector constraint_forces() {
    system_.evaluate();
    find_multipliers();
    vector forces(step_.size());
    for (std::size_t i = 0; i < multipliers_.size(); ++i) {
      const HXL3_subdiagram::equation& each = system_.equations()[i];
      for (std::size_t k = 0; k < each.columns.size(); ++k)
        forces[each.columns[k]] += std::abs(multipliers_[i] * each.derivatives[k]);
    }
    return forces;
  }

 private:
  void accept() {
    system_.save(here_);
    distance_ = distance();
    least_curvature_ = 1e-4 * distance_ / system_.size();
    perturbation_ = 0.1 * least_curvature_ * tiny_;
  }
  double distance() const { return std::sqrt(HXL3_squared_residuals(system_.goals())); }
  // A reduction of the cost that may be due to rounding.
  double rounding() const { return 1e-13 * distance_ * distance_; }

  // False when no further step is worth it.
  bool advance() {
    double predicted = find_step(
        gradient_, {HXL3_relative_rounding * distance_, HXL3_relative_rounding * distance_ * distance_});
    // The gradient vanishes at a saddle point or maximum, too. A small random one leads away from there.
    if (length(step_) < 1e-9 * system_.size() && predicted <= rounding())
      predicted = find_step(random_gradient(), {1e-3 * perturbation_, 0.0});
    const double step_length = length(step_);
    if (step_length < tiny_) return false;
    const double before = distance_;
    take_step(predicted, step_length);
    const bool is_idle = distance_ >= (1.0 - worthwhile_gain) * before && step_length <= 0.9 * longest_step_;
    idle_steps_ = is_idle ? idle_steps_ + 1 : 0;
    return idle_steps_ < most_idle_steps;
  }

  void take_step(double predicted, double step_length) {
    whole_step_ = step_;
    system_.take_step(step_.data());
    const bool is_restored = restore_equations(step_length);
    const double gained = 0.5 * (distance_ - distance()) * (distance_ + distance());
    const double unclear = 0.1 * tiny_ * distance_;
    if (is_restored && gained > 0.1 * predicted - unclear) {
      // Rotations are lengths on a lever of the system's size. So for a small part, the first radius is far
      // too short, and has to grow quickly.
      const double growth = gained > 0.9 * predicted ? 10.0 : gained > 0.5 * predicted ? 3.0 : 0.0;
      radius_ = std::min(std::max(radius_, growth * step_length), longest_step_);
      return accept();
    }
    radius_ = 0.25 * step_length;
    // In a corner between two surfaces, the equations only state the contact with one. If the other surface
    // has pushed the system back to its start, the next step uses the equations of that contact.
    const bool is_back =
        is_restored && length(whole_step_) < HXL3_small_fraction * step_length && std::abs(gained) <= unclear;
    if (is_back)
      system_.save(here_);
    else
      system_.restore(here_);
  }

  // Newton's method to where the equations hold. False when that is farther than the given length. Near a
  // singular place it takes many steps, and ends early by rounding.
  bool restore_equations(double longest) {
    constexpr double close = 0.1;  // in tolerances
    const double exact = HXL3_rounding_error();
    double moved = 0.0;
    for (int i = 0; moved <= longest; ++i) {
      if (!system_.evaluate()) return false;
      const double error = HXL3_greatest_error(system_);
      if (error <= exact) return true;
      if (i == HXL3_max_newton_steps) return error <= close;
      normal_.read(system_);
      HXL3_find_bounded_step(system_, normal_, held_, step_,
                             [this] { normal_.solve(HXL3_relative_rounding, step_); });
      system_.limit_step(step_);
      moved += length(step_);
      add_scaled(whole_step_, 1.0, step_);
      system_.take_step(step_.data());
    }
    return false;
  }

  // --- The Lagrangian ---

  void find_gradient(vector& gradient) const {
    std::ranges::fill(gradient, 0.0);
    for (const HXL3_subdiagram::equation& each : system_.goals()) each.add_to(gradient, each.residual);
    for (std::size_t i = 0; i < multipliers_.size(); ++i)
      system_.equations()[i].add_to(gradient, multipliers_[i]);
  }

  // The multipliers that make the gradient as small as possible. The second round corrects the rounding of
  // the first.
  void find_multipliers() {
    normal_.read(system_);
    normal_.factorise(HXL3_damping);
    std::ranges::fill(multipliers_, 0.0);
    find_gradient(gradient_);
    for (int round = 0; round < 2; ++round) {
      normal_.solve_again(gradient_, projected_);
      for (std::size_t i = 0; i < multipliers_.size(); ++i)
        multipliers_[i] += system_.equations()[i].change_by(projected_);
      find_gradient(gradient_);
    }
  }

  // The product of the Hessian with the direction, as a difference of gradients. Returns the curvature. One
  // that may be due to rounding counts as slightly positive, so that nothing moves far for it.
  double find_hessian_product() {
    const double part = 1e-6 * system_.size() / length(direction_);
    std::ranges::transform(direction_, product_.begin(), [part](double x) { return part * x; });
    system_.take_step(product_.data());
    system_.evaluate();
    find_gradient(product_);
    system_.restore(here_);
    std::ranges::transform(product_, gradient_, product_.begin(),
                           [part](double there, double here) { return (there - here) / part; });
    const double square = dot(direction_, direction_), curvature = dot(product_, direction_);
    if (std::abs(curvature) >= least_curvature_ * square) return curvature;
    add_scaled(product_, least_curvature_ - curvature / square, direction_);
    return least_curvature_ * square;
  }

  // --- The step ---

  struct tolerance {
    double gradient;  // that may be left
    double gain;      // of the last iteration
  };

  // Returns by how much the step should reduce the cost.
  double find_step(const vector& gradient, const tolerance& enough) {
    double predicted = 0.0;
    HXL3_find_bounded_step(system_, normal_, held_, step_, [&] {
      find_multipliers();
      predicted = minimise_model(gradient, enough);
    });
    return system_.limit_step(step_) * predicted;
  }

  // Projected conjugate gradients (Gould, Hribar and Nocedal 2001) within the trust region (Steihaug 1983).
  // They end early: what is hardly pulled at needn't move.
  double minimise_model(const vector& gradient, const tolerance& enough) {
    std::ranges::fill(step_, 0.0);
    std::ranges::fill(direction_, 0.0);
    residual_ = gradient;
    double square = project_residual(), conjugate = 0.0, predicted = 0.0;
    const double least_square = std::max(enough.gradient * enough.gradient,
                                         square * std::min(0.01, std::sqrt(square) / system_.size()));
    for (int i = 0; i < most_iterations && square > least_square; ++i) {
      for (std::size_t k = 0; k < step_.size(); ++k)
        direction_[k] = conjugate * direction_[k] - projected_[k];
      const double curvature = find_hessian_product(), to_boundary = part_to_boundary();
      const bool ends_inside = square < to_boundary * curvature;
      const double part = ends_inside ? square / curvature : to_boundary;
      const double before = predicted, last_square = square;
      add_scaled(step_, part, direction_);
      predicted += part * (square - 0.5 * part * curvature);
      if (!ends_inside || predicted - before < enough.gain) break;
      add_scaled(residual_, part, product_);
      square = project_residual();
      conjugate = square / last_square;
    }
    return predicted;
  }

  // Projects the residual to the null space of the equations. Returns the square of its length.
  double project_residual() {
    projected_ = residual_;
    normal_.project_to_null_space(projected_);
    return dot(projected_, projected_);
  }

  double part_to_boundary() const {
    const double a = dot(direction_, direction_), b = dot(step_, direction_);
    return (std::sqrt(b * b + a * (radius_ * radius_ - dot(step_, step_))) - b) / a;
  }

  vector random_gradient() {
    vector gradient(step_.size());
    for (double& each : gradient) each = perturbation_ * (random_.uniform() - 0.5);
    return gradient;
  }

  HXL3_subdiagram& system_;
  HXL3_normal_equations normal_;
  const std::span<const char> held_;
  const double tiny_ = 1e-2 * HXL3_linear_resolution();

  HXL3_subdiagram::evaluated_places here_;  // of the last accepted step
  double distance_ = 0.0;                   // to the goals there
  double least_curvature_ = 0.0;            // a smaller one may be due to rounding
  double perturbation_ = 0.0;               // too weak to move anything but from a saddle point
  double radius_ = 0.0, longest_step_ = 0.0;
  int idle_steps_ = 0;
  vector multipliers_;
  vector gradient_;   // of the Lagrangian
  vector residual_;   // of conjugate gradients: the gradient after the step so far
  vector projected_;  // the same in the null space of the equations
  vector direction_;  // of the next iteration
  vector product_;    // of the Hessian with that
  vector step_;
  vector whole_step_;  // with the way back to the equations
  HXL3_random random_;
};

}  // namespace

std::vector<double> HXL3_constraint_forces(HXL3_subdiagram& system) {
  return trust_region(system, {}).constraint_forces();
}

void HXL3_minimise(HXL3_subdiagram& system, double longest_step, std::span<const char> held,
                   const std::function<bool()>& goes_on) {
  if (system.goals().empty()) return;
  trust_region descent(system, held);
  HXL3_subdiagram_state start, nearest;
  system.save(start);
  if (!descent.run(longest_step, goes_on) || start.help_places.empty()) return;
  system.save(nearest);
  // Where it began or ended at a corner of a curve, the other side of that may lead closer.
  const auto try_beside = [&](HXL3_subdiagram_state corner, int parameter) {
    if (!corner.turn_corners(parameter)) return;
    const double before = HXL3_distance_to_goals(system);
    system.restore(corner);
    descent.run(longest_step, goes_on);
    if (HXL3_distance_to_goals(system) < before)
      system.save(nearest);
    else
      system.restore(nearest);
  };
  for (const int parameter : {0, 1}) {
    try_beside(start, parameter);
    try_beside(nearest, parameter);
  }
}
