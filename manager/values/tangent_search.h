#pragma once

#include <algorithm>
#include <limits>
#include <optional>

#include "foundation/bounding_box.h"
#include "foundation/jet.h"
#include "model/geometry.h"
#include "values/curve_tangent.h"
#include "values/geo_3d.h"
#include "values/least_distance.h"
#include "values/newton_solver.h"
#include "values/pole.h"
#include "values/sign_search.h"

// Searches for the places where two values have a common normal, by the parameters of those that are known by
// evaluation: one for a curve or for a ruling of a sweep, two for a surface.

// --- A place, as far as conditions need it, with its derivatives by the parameters from `first` on ---

template <std::size_t N>
struct HXL3_curve_place {
  HXL3_jet_vector<N> point;
  HXL3_jet_vector<N> tangent;

  // False where the curve stands still.
  bool evaluate(const HXL3_geo_3d& curve, double t, HXL3_discontinuity_side side, std::size_t first) {
    const HXL3_curve_tangent at = evaluate_tangent(curve, t, side);
    point = at.point;
    point.by[first] = at.first;
    tangent = at.tangent;
    tangent.by[first] = at.tangent_change;
    return at.is_defined();
  }
};

template <std::size_t N>
struct HXL3_ruling_place {
  HXL3_jet_vector<N> point;
  HXL3_jet_vector<N> normal;
  HXL3_jet_vector<N> across;  // the ruling, along the surface

  // False where the profile stands still or runs along the sweep.
  bool evaluate(const HXL3_swp_3d& sweep, double t, HXL3_discontinuity_side side, std::size_t first) {
    HXL3_curve_place<N> profile;
    if (!profile.evaluate(sweep, t, side, first)) return false;
    point = profile.point;
    normal = cross(profile.tangent, sweep.direction);
    if (!normalise(normal)) return false;
    across = cross(sweep.direction, normal);
    return true;
  }
};

template <std::size_t N>
struct HXL3_surface_place {
  HXL3_jet_vector<N> point;
  HXL3_jet_vector<N> along_u;  // unit vectors
  HXL3_jet_vector<N> along_v;
  HXL3_jet_vector<N> normal;

  // False where the surface has no normal. At a pole one tangent vanishes, and takes the direction that it
  // has beside the pole.
  bool evaluate(const HXL3_sur_3d& surface, double u, double v, HXL3_discontinuity_side side_u,
                HXL3_discontinuity_side side_v, std::size_t first) {
    const HXL3_surface_evaluation at = surface.evaluate_surface(u, v, side_u, side_v);
    const auto jet = [&](const HXL3_vec_3d& value, const HXL3_vec_3d& by_u, const HXL3_vec_3d& by_v) {
      HXL3_jet_vector<N> result(value);
      result.by[first] = by_u;
      result.by[first + 1] = by_v;
      return result;
    };
    point = jet(at.point, at.u, at.v);
    along_u = jet(at.u, at.uu, at.uv);
    along_v = jet(at.v, at.uv, at.vv);
    const bool is_pole_of_u = !normalise(along_u), is_pole_of_v = !normalise(along_v);
    if (is_pole_of_u || is_pole_of_v) {
      HXL3_parameter_range range_u, range_v;
      surface.surface_limits(range_u, range_v);
      const HXL3_pole_tangent beside = is_pole_of_u ? HXL3_pole_tangent(at.v, at.uv, v, range_v)
                                                    : HXL3_pole_tangent(at.u, at.uv, u, range_u);
      HXL3_jet_vector<N>& lost = is_pole_of_u ? along_u : along_v;
      lost = beside.now;
      lost.by[is_pole_of_u ? first : first + 1] = beside.by_own_parameter;
      if ((is_pole_of_u && is_pole_of_v) || !normalise(lost)) return false;
    }
    normal = cross(along_u, along_v);
    return normalise(normal);
  }
};

// --- The search ---

// The values whose parameters are searched for, in that order.
using HXL3_searched_values = std::initializer_list<const HXL3_geo_3d*>;

// Lengths are divided by the size of what takes part, to compare with angles.
double HXL3_common_size(HXL3_searched_values values, const HXL3_vec_3d* point = nullptr);
void HXL3_list_ranges(HXL3_searched_values values, HXL3_nr_unknown* unknowns);
// The fraction of the step that reaches the next discontinuity of any of the values.
double HXL3_step_to_discontinuity(HXL3_searched_values values, const double* at, const double* step,
                                  const HXL3_nr_unknown* unknowns);

template <std::size_t N>
using HXL3_residuals = std::array<HXL3_jet_number<N>, N>;

enum class HXL3_compared { lengths, angles };

namespace tangent_search {

// States the problem for the Newton driver. The conditions are a callable that fills in the residuals, or
// answers false where they can't be stated:
//
//   bool conditions(const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<N>& residuals);
template <std::size_t N, typename Conditions>
class problem final : public HXL3_nr_system_data<static_cast<int>(N)> {
  using base = HXL3_nr_system_data<static_cast<int>(N)>;

 public:
  problem(HXL3_searched_values values, HXL3_nr_status* status, const Conditions& conditions)
      : base(status), values_(values), conditions_(conditions) {
    HXL3_list_ranges(values, this->unknowns.data());
  }

  bool evaluate(typename base::evaluation& result, const typename base::vector& at) override {
    HXL3_residuals<N> residuals;
    if (!conditions_(at.data(), this->unknowns.data(), residuals)) return false;
    for (std::size_t k = 0; k < N; ++k) {
      result.residual[k] = residuals[k].value;
      result.jacobian[k] = residuals[k].by;
    }
    return true;
  }
  double step_scale(const typename base::vector& at, const typename base::vector& step) const override {
    return HXL3_step_to_discontinuity(values_, at.data(), step.data(), this->unknowns.data());
  }

 private:
  HXL3_searched_values values_;
  const Conditions& conditions_;
};

// With one unknown the sign of the residual is enough.
template <typename Conditions>
class problem<1, Conditions> final : public HXL3_sign_search {
 public:
  problem(const HXL3_geo_3d& curve, double root_tolerance, double acceptable_tolerance, bool is_length,
          bool accepts_end, const Conditions& conditions)
      : HXL3_sign_search(curve, root_tolerance, acceptable_tolerance, is_length, accepts_end),
        conditions_(conditions) {}

 private:
  double value(double t, HXL3_discontinuity_side side) const override {
    HXL3_nr_unknown unknown;
    unknown.side = side;
    HXL3_residuals<1> residuals;
    return conditions_(&t, &unknown, residuals) ? residuals[0].value
                                                : std::numeric_limits<double>::quiet_NaN();
  }

  const Conditions& conditions_;
};

inline bool solve(std::array<double, 2>& at, HXL3_nr2_data& data) { return HXL3_solve_nr2(at, data, at); }
inline bool solve(std::array<double, 3>& at, HXL3_nr3_data& data) { return HXL3_solve_nr3(at, data, at); }
inline bool solve(std::array<double, 4>& at, HXL3_nr4_data& data) { return HXL3_solve_nr4(at, data, at); }

}  // namespace tangent_search

// From the given parameters, which become the solution if there is one.
template <std::size_t N, typename Conditions>
bool HXL3_search_tangent(std::array<double, N>& at, HXL3_searched_values values, HXL3_compared compared,
                         HXL3_nr_status* status, const Conditions& conditions) {
  const HXL3_globals& settings = HXL3_current_globals();
  const bool is_length = compared == HXL3_compared::lengths;
  const double root = is_length ? settings.numeric_length_tolerance : HXL3_singular;
  const double acceptable = is_length ? settings.linear_resolution : settings.angular_resolution;
  if constexpr (N == 1) {
    // The end of a curve counts if its owner can use that. An angle doesn't tell which end to take.
    const bool accepts_end = status && status->accept_bound;
    const tangent_search::problem<1, Conditions> search(**values.begin(), root, acceptable, is_length,
                                                        accepts_end, conditions);
    const std::optional<double> found = search.nearest_to(at[0]);
    if (status) status->code = found ? HXL3_nr_code::root : HXL3_nr_code::not_converged;
    if (found) at[0] = *found;
    return found.has_value();
  } else {
    tangent_search::problem<N, Conditions> data(values, status, conditions);
    data.root_tolerance = root;
    data.acceptable_tolerance = acceptable;
    std::array<double, N> found = at;
    if (!tangent_search::solve(found, data)) return false;
    at = found;
    return true;
  }
}

// A search that starts where the condition holds hardly moves.
inline bool HXL3_is_same_place(const HXL3_parameter_range& range, double start, double found) {
  return std::abs(range.difference(start, found)) < 1e-6 * range.length();
}

// For the owner of a curve who can use its end: the nearer one. `gap` answers the distance at a parameter.
template <typename Gap>
bool HXL3_take_nearer_end(std::array<double, 1>& at, const HXL3_geo_3d& curve, HXL3_nr_status* status,
                          const Gap& gap) {
  const HXL3_parameter_range range = curve.parameter_range();
  if (!status || !status->accept_bound || range.periodic) return false;
  const double lead = gap(range.low) - gap(range.high);
  const bool is_high_nearer = lead > HXL3_linear_resolution();
  status->code = is_high_nearer ? HXL3_nr_code::upper_bound : HXL3_nr_code::lower_bound;
  at[0] = is_high_nearer ? range.high : range.low;
  return true;
}

// Of steps that get shorter by the same part each time: how many times the last one is still to come. 0 when
// they don't, or are about to end by themselves. The products are those of the last step with the one before,
// and of that with itself.
inline double HXL3_steps_to_come(double product, double square) {
  const double part = product / square;
  return part > 0.1 && part < 1.0 ? part / (1.0 - part) : 0.0;
}

// Between straight pieces Newton's method doesn't know where to go. Then `approach` has each of two values
// offer its nearest place to the other, until there is a solution or nothing moves any more.
template <typename Solve, typename Approach>
bool HXL3_search_in_turns(std::array<double, 2>& at, const HXL3_geo_3d& a, const HXL3_geo_3d& b,
                          const Solve& solve, const Approach& approach) {
  constexpr int most_rounds = 100;
  const HXL3_parameter_range ranges[] = {a.parameter_range(), b.parameter_range()};
  std::array<double, 2> now = at, last_step{};
  for (int round = 1; round <= most_rounds; ++round) {
    std::array<double, 2> found = now;
    bool is_done = solve(found);
    if (!is_done && !approach(found = now)) return false;
    const std::array step{ranges[0].difference(now[0], found[0]), ranges[1].difference(now[1], found[1])};
    is_done = is_done ||
              (std::abs(step[0]) < a.parameter_tolerance() && std::abs(step[1]) < b.parameter_tolerance());
    now = found;
    if (is_done) {
      at = now;
      return true;
    }
    const double product = step[0] * last_step[0] + step[1] * last_step[1];
    const double square = last_step[0] * last_step[0] + last_step[1] * last_step[1];
    const double ahead = round % 4 == 0 ? HXL3_steps_to_come(product, square) : 0.0;
    for (int i : {0, 1}) now[i] = HXL3_clamp_or_wrap_parameter(ranges[i], now[i] + ahead * step[i]);
    last_step = step;
  }
  return false;
}

// The same search for curves, or for sweeps along the direction. `solve` also finds the greatest distance, or
// one at a saddle: these are taken only for a start there, or when nothing else is found.
template <typename Solve, typename Approach>
bool HXL3_search_least_distance(std::array<double, 2>& at, const HXL3_geo_3d& a, const HXL3_geo_3d& b,
                                const HXL3_vec_3d& along, const Solve& solve, const Approach& approach) {
  std::optional<std::array<double, 2>> greatest;
  const auto search = [&](std::array<double, 2>& now) {
    const std::array<double, 2> start = now;
    if (!solve(now)) return false;
    const bool has_stayed = HXL3_is_same_place(a.parameter_range(), start[0], now[0]) &&
                            HXL3_is_same_place(b.parameter_range(), start[1], now[1]);
    if (has_stayed || HXL3_is_least_distance(a.evaluate(now[0]), b.evaluate(now[1]), along)) return true;
    if (!greatest) greatest = now;
    return false;
  };
  if (HXL3_search_in_turns(at, a, b, search, approach)) return true;
  if (greatest) at = *greatest;
  return greatest.has_value();
}
