#include "values/newton_solver.h"

#include <utility>

#include "foundation/globals.h"
#include "foundation/linear_system.h"

namespace {

constexpr int max_iterations = 40;

// --- One number or several ---

double squares(double v) { return v * v; }
double longest(double v) { return std::abs(v); }
double sum(double at, double step, double scale) { return at + scale * step; }

template <std::size_t N>
double squares(const std::array<double, N>& v) {
  double total = 0.0;
  for (double x : v) total += x * x;
  return total;
}
template <std::size_t N>
double longest(const std::array<double, N>& v) {
  double most = 0.0;
  for (double x : v) most = std::max(most, std::abs(x));
  return most;
}
template <std::size_t N>
std::array<double, N> sum(std::array<double, N> at, const std::array<double, N>& step, double scale) {
  for (std::size_t k = 0; k < N; ++k) at[k] += scale * step[k];
  return at;
}

// --- Steps ---

template <typename Data>
struct place {
  typename Data::vector at;
  typename Data::evaluation value;

  bool evaluate(Data& data) { return data.evaluate(value, at); }
};

// Takes the step, as far as the data allow, if it lowers the residual.
template <typename Data>
bool take_step(Data& data, place<Data>& now, const typename Data::vector& step) {
  place<Data> next{sum(now.at, step, 1.0), {}};
  if (!next.evaluate(data) || !(squares(next.value.residual) < squares(now.value.residual))) return false;
  if (const double scale = data.step_scale(now.at, step); scale < 1.0) {
    data.note_direction(step);
    next.at = sum(now.at, step, scale);
    if (!next.evaluate(data)) return false;
  }
  now = next;
  return true;
}

enum class descent { done, too_short, failed };

// The same with shorter and shorter steps.
template <typename Data>
descent take_part_of_step(Data& data, place<Data>& now, typename Data::vector step, int trials,
                          double shortest) {
  for (; trials > 0; --trials) {
    if (take_step(data, now, step)) return descent::done;
    step = sum(step, step, -0.5);
    if (longest(step) < shortest) return descent::too_short;
  }
  return descent::failed;
}

// --- One unknown ---

// Whether the residual grows with the parameter.
bool grows(HXL3_nr1_data& data, const place<HXL3_nr1_data>& now) {
  const double growth = now.value.residual * now.value.derivative;
  if (!data.is_root(growth)) return growth > 0.0;

  const double probe = std::min((data.unknown.upper - data.unknown.lower) / 100.0, data.max_step(now.at));
  if (now.at + probe > data.unknown.upper) return true;
  if (now.at - probe < data.unknown.lower) return false;
  place<HXL3_nr1_data> above{now.at + probe, {}}, below{now.at - probe, {}};
  if (!above.evaluate(data)) return true;
  return below.evaluate(data) && std::abs(above.value.residual) > std::abs(below.value.residual);
}

double newton_step(HXL3_nr1_data& data, const place<HXL3_nr1_data>& now) {
  const auto [residual, derivative] = now.value;
  const double limit = data.max_step(now.at);
  if (std::abs(residual) > std::abs(derivative * limit)) return grows(data, now) ? -limit : limit;
  return -residual / derivative;
}

// A step may lead to each bound once; when the next one would leave there again, nothing is left to find
// inside.
HXL3_nr_code search(HXL3_nr1_data& data, place<HXL3_nr1_data>& now) {
  bool was_at_lower = false;
  bool was_at_upper = false;
  for (int i = 0; i < max_iterations; ++i) {
    if (data.is_root(now.value.residual)) return HXL3_nr_code::root;

    const double start = now.at;
    double step = newton_step(data, now);
    const bool leaves_low = now.at + step <= data.unknown.lower;
    const bool leaves_high = now.at + step >= data.unknown.upper;
    if (leaves_low) {
      if (std::exchange(was_at_lower, true)) return HXL3_nr_code::lower_bound;
      step = data.unknown.lower - now.at;
    } else if (leaves_high) {
      if (std::exchange(was_at_upper, true)) return HXL3_nr_code::upper_bound;
      step = data.unknown.upper - now.at;
    }

    const double shortest = HXL3_singular * std::max(1.0, std::abs(now.at));
    const descent result = take_part_of_step(data, now, step, 20, shortest);
    if (result == descent::failed) return HXL3_nr_code::no_decrease;
    if (result == descent::too_short && now.at == start && !leaves_low && !leaves_high)
      return HXL3_nr_code::not_converged;  // it would go on like this
  }
  return HXL3_nr_code::not_converged;
}

// --- Several unknowns ---

bool take_part_of_step(auto& data, auto& now, const auto& step) {
  return take_part_of_step(data, now, step, 10, 1e-14) == descent::done;
}

// Keeps the direction of the step, so that no unknown changes by more than a tenth of its range.
void limit_step(const HXL3_nr2_data& data, HXL3_nr2_data::vector& step) {
  for (int k = 0; k < 2; ++k) {
    const double longest_step = data.unknowns[k].period / 10.0;
    if (std::abs(step[k]) > longest_step) step = sum({}, step, longest_step / std::abs(step[k]));
  }
}

// Where the conditions only tell one way to go. From a point on its axis, say, a round surface looks the same
// whatever the angle: that stays as it is.
bool find_steepest_step(const HXL3_nr2_data::evaluation& now, HXL3_nr2_data::vector& step) {
  const auto& [residual, jacobian] = now;
  const auto by_column = [&](int k) { return jacobian[0][k] * residual[0] + jacobian[1][k] * residual[1]; };
  const HXL3_nr2_data::vector slope{by_column(0), by_column(1)};
  const double growth = std::hypot(jacobian[0][0] * slope[0] + jacobian[0][1] * slope[1],
                                   jacobian[1][0] * slope[0] + jacobian[1][1] * slope[1]);
  if (!(growth > 0.0)) return false;
  const double length = std::hypot(slope[0], slope[1]) / growth;
  step = {-length * length * slope[0], -length * length * slope[1]};
  return true;
}

HXL3_nr_code search(HXL3_nr2_data& data, place<HXL3_nr2_data>& now) {
  const double resolution = HXL3_angular_resolution();
  bool was_cut = false;
  for (int i = 0; i < max_iterations; ++i) {
    const auto& [residual, jacobian] = now.value;
    if (data.is_root(residual)) return HXL3_nr_code::root;

    // Where rounding makes the determinant, it would choose the way.
    const double determinant = jacobian[0][0] * jacobian[1][1] - jacobian[1][0] * jacobian[0][1];
    HXL3_nr2_data::vector step{(jacobian[0][1] * residual[1] - jacobian[1][1] * residual[0]) / determinant,
                               (jacobian[1][0] * residual[0] - jacobian[0][0] * residual[1]) / determinant};
    if (!(std::abs(determinant) > resolution * longest(jacobian[0]) * longest(jacobian[1])) &&
        !find_steepest_step(now.value, step))
      return HXL3_nr_code::not_converged;
    limit_step(data, step);

    bool is_cut = false;
    for (int k = 0; k < 2; ++k) {
      const double to_lower = data.unknowns[k].lower - now.at[k];
      const double to_upper = data.unknowns[k].upper - now.at[k];
      is_cut = is_cut || step[k] < to_lower || step[k] > to_upper;
      step[k] = std::clamp(step[k], to_lower, to_upper);
    }
    if (is_cut && was_cut) return HXL3_nr_code::either_bound;
    was_cut = is_cut;
    if (!take_part_of_step(data, now, step) && !is_cut) return HXL3_nr_code::not_converged;
  }
  return HXL3_nr_code::not_converged;
}

template <int N>
HXL3_nr_code search(HXL3_nr_system_data<N>& data, place<HXL3_nr_system_data<N>>& now) {
  std::array<bool, N> was_at_lower{}, was_at_upper{};
  for (int i = 0; i < max_iterations; ++i) {
    if (data.is_root(now.value.residual)) return HXL3_nr_code::root;

    std::array<double, N> step;
    if (!HXL3_solve_min_norm(N, N, now.value.jacobian[0].data(), now.value.residual.data(), step.data()))
      return HXL3_nr_code::not_converged;

    bool is_cut = false;
    for (int k = 0; k < N; ++k) {
      if (now.at[k] + step[k] <= data.unknowns[k].lower) {
        if (std::exchange(was_at_lower[k], true)) return HXL3_nr_code::lower_bound;
        step[k] = data.unknowns[k].lower - now.at[k];
        is_cut = true;
      } else if (now.at[k] + step[k] >= data.unknowns[k].upper) {
        if (std::exchange(was_at_upper[k], true)) return HXL3_nr_code::upper_bound;
        step[k] = data.unknowns[k].upper - now.at[k];
        is_cut = true;
      }
    }
    if (!take_part_of_step(data, now, step) && !is_cut) return HXL3_nr_code::not_converged;
  }
  return HXL3_nr_code::not_converged;
}

// --- Start and end ---

template <typename Data>
bool solve(typename Data::vector& result, Data& data, const typename Data::vector& start) {
  place<Data> now{start, {}};
  if (!now.evaluate(data)) {
    data.set_status_code(HXL3_nr_code::not_evaluated);
    return false;
  }
  const bool accepts_start = data.is_acceptable(now.value.residual);

  HXL3_nr_code code = search(data, now);
  result = now.at;
  if (code != HXL3_nr_code::root && accepts_start) {
    code = HXL3_nr_code::start_accepted;
    result = start;
  } else if (code != HXL3_nr_code::root && data.is_acceptable(now.value.residual)) {
    code = HXL3_nr_code::end_accepted;
  }
  data.set_status_code(code);
  return code <= HXL3_nr_code::end_accepted;
}

}  // namespace

bool HXL3_solve_nr1(double& result, HXL3_nr1_data& data, double start) {
  if (solve(result, data, start)) return true;
  if (data.has_flagged_status())
    result = data.status_code() == HXL3_nr_code::lower_bound ? data.unknown.lower : data.unknown.upper;
  return false;
}

bool HXL3_solve_nr2(HXL3_nr2_data::vector& result, HXL3_nr2_data& data, const HXL3_nr2_data::vector& start) {
  return solve(result, data, start);
}

bool HXL3_solve_nr3(HXL3_nr3_data::vector& result, HXL3_nr3_data& data, const HXL3_nr3_data::vector& start) {
  return solve(result, data, start);
}

bool HXL3_solve_nr4(HXL3_nr4_data::vector& result, HXL3_nr4_data& data, const HXL3_nr4_data::vector& start) {
  return solve(result, data, start);
}
