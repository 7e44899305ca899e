#include "values/tangent_pair.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/globals.h"
#include "foundation/thresholds.h"
#include "values/common_normal_system.h"

namespace {

// Minimises half the squared gap by sequential quadratic programming with the penalty function of Han (1977).
// The constraints are that the normal is a unit vector and perpendicular to all tangents. The Hessian of the
// gap is that of Gauss and Newton.
class sequential_quadratic_program : HXL3_common_normal_system {
 public:
  sequential_quadratic_program(const moving_shape& first, const moving_shape& second,
                               const std::array<moving_shape::parameters, 2>& from, double core_distance)
      : HXL3_common_normal_system(first, second, from, true), core_distance_(core_distance) {}

  std::optional<HXL3_tangent_pair> run() {
    // Away from all ends, callers continue with the search for a common normal, so a few steps are enough.
    constexpr int most_steps = 80, most_inner_steps = 12;
    constexpr double exact = 1e-9, short_step = 1e-7;
    if (basis_count_ == 0) return std::nullopt;
    evaluate_points();
    clamp_parameters();
    if (!choose_normal() || !update()) return std::nullopt;
    double damping = 1e-4;
    for (int step = 0, inner_steps = 0; step < most_steps && damping < 1e9; ++step) {
      find_step(damping);
      inner_steps = is_at_end_ ? 0 : inner_steps + 1;
      const bool is_done =
          step_length() < short_step * (1.0 + length(gap_)) || inner_steps > most_inner_steps;
      if (is_done && violation_ < exact) return answer();
      damping = try_step() ? 0.2 * damping : std::max(8.0 * damping, 1e-6);
    }
    return violation_ < exact ? std::optional(answer()) : std::nullopt;
  }

 private:
  static constexpr int most = 12;

  double step_length() const {
    double longest = 0.0;
    for (int i = 0; i < count_ + basis_count_; ++i) longest = std::max(longest, std::abs(step_[i]));
    return longest;
  }

  // Takes the step back when it doesn't decrease the penalty function.
  bool try_step() {
    const double *angles = step_.data() + count_, *multipliers = angles + basis_count_;
    for (int i = 0; i <= count_; ++i) penalty_ = std::max(penalty_, 1.5 * std::abs(multipliers[i]));
    const auto merit = [this] { return 0.5 * dot(gap_, gap_) + penalty_ * violation_; };
    const double before = merit();
    const std::array last_unknowns = unknowns_;
    const HXL3_vec_3d last_normal = normal_;
    take_step(step_.data(), angles);
    clamp_parameters();
    if (update() && merit() <= before * (1.0 + HXL3_relative_rounding)) return true;
    unknowns_ = last_unknowns;
    normal_ = last_normal;
    update();
    return false;
  }

  bool update() {
    if (!evaluate_points()) return false;
    gap_ = offset_ - core_distance_ * normal_;
    violation_ = 0.5 * std::abs(dot(normal_, normal_) - 1.0);
    for (int k = 0; k < count_; ++k) violation_ += std::abs(dot(tangent(unknowns_[k]), normal_));
    return true;
  }

  // The ends of the range, with a small margin.
  std::array<double, 2> limits(const unknown& u) const {
    const double whole = u.on->high - u.on->low,
                 margin = std::min(1e5 * HXL3_linear_resolution() / u.speed, 0.1 * whole);
    const auto limit = [&](bool is_high) {
      const double end = is_high ? u.on->high : u.on->low;
      const bool has_next = u.on->is_periodic || shapes_[u.end]->next_interval(u.parameter, *u.on, is_high);
      return has_next ? (is_high ? infinite : -infinite) : is_high ? end - margin : end + margin;
    };
    return {limit(false), limit(true)};
  }
  void clamp_parameters() {
    for (int k = 0; k < count_; ++k) {
      const auto [low, high] = limits(unknowns_[k]);
      unknowns_[k].t = std::clamp(unknowns_[k].t, low, high);
    }
  }

  // An active set: parameters that would leave their range are fixed, until no other one does.
  void find_step(double damping) {
    std::array<bool, 4> is_fixed{};
    is_at_end_ = false;
    for (bool is_inside = false; !is_inside;) {
      build_equations(damping, is_fixed);
      solve(matrix_, step_, 2 * count_ + basis_count_ + 1);
      is_inside = true;
      for (int k = 0; k < count_; ++k) {
        const auto [low, high] = limits(unknowns_[k]);
        const double t = unknowns_[k].t;
        if (is_fixed[k] || !((t <= low && step_[k] < 0.0) || (t >= high && step_[k] > 0.0))) continue;
        is_fixed[k] = is_at_end_ = true;
        is_inside = false;
      }
    }
  }

  // The unknowns are the steps along the tangents, the rotation of the normal, and the Lagrange multipliers.
  void build_equations(double damping, const std::array<bool, 4>& is_fixed) {
    const int variables = count_ + basis_count_;
    for (auto& row : matrix_) row.fill(0.0);
    step_.fill(0.0);
    std::array<HXL3_vec_3d, 7> gap_by;  // derivatives of the gap
    for (int k = 0; k < count_; ++k) gap_by[k] = (unknowns_[k].end == 0 ? -1.0 : 1.0) * tangent(unknowns_[k]);
    for (int i = 0; i < basis_count_; ++i) gap_by[count_ + i] = -core_distance_ * basis_[i];
    const double rotation_scale = dot(gap_, gap_) + core_distance_ * core_distance_ + 1e-6;
    for (int a = 0; a < variables; ++a) {
      for (int b = 0; b < variables; ++b) matrix_[a][b] = dot(gap_by[a], gap_by[b]);
      matrix_[a][a] += damping * (a < count_ ? 1.0 : rotation_scale);
      step_[a] = -dot(gap_by[a], gap_);
    }
    const auto set = [this](int row, int column, double x) {
      matrix_[row][column] = matrix_[column][row] = x;
    };
    for (int k = 0; k < count_; ++k) {
      const HXL3_vec_3d along = tangent(unknowns_[k]);
      step_[variables + k] = -dot(along, normal_);
      for (int i = 0; i < basis_count_; ++i) set(variables + k, count_ + i, dot(along, basis_[i]));
      for (int j = 0; j < count_; ++j)
        set(variables + k, j, dot(tangent_derivative(unknowns_[k], unknowns_[j]), normal_));
    }
    const int unit_length = variables + count_;
    step_[unit_length] = 0.5 * (1.0 - dot(normal_, normal_));
    for (int i = 0; i < basis_count_; ++i) set(unit_length, count_ + i, dot(normal_, basis_[i]));
    for (int k = 0; k < count_; ++k) {
      if (!is_fixed[k]) continue;
      for (int i = 0; i <= unit_length; ++i) set(i, k, 0.0);
      matrix_[k][k] = 1.0;
      step_[k] = 0.0;
    }
  }

  HXL3_tangent_pair answer() const {
    HXL3_tangent_pair found{.points = {}, .normal = unit(normal_), .gap = gap_, .is_at_end = is_at_end_};
    store(found.at, found.points);
    return found;
  }

  static constexpr double infinite = std::numeric_limits<double>::infinity();
  const double core_distance_;
  HXL3_vec_3d gap_;
  double violation_ = 0.0;  // of the constraints
  double penalty_ = 0.0;    // its factor in the merit function
  bool is_at_end_ = false;
  std::array<std::array<double, most>, most> matrix_;
  std::array<double, most> step_;
};

}  // namespace

std::optional<HXL3_tangent_pair> HXL3_find_tangent_pair(
    const HXL3_moving_shape& first, const HXL3_moving_shape& second,
    const std::array<HXL3_moving_shape::parameters, 2>& from, double core_distance) {
  return sequential_quadratic_program(first, second, from, core_distance).run();
}
