#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "interface/enumerations.h"
#include "values/evaluation.h"

// Small systems of as many equations as unknowns, for the Newton drivers of newton_solver.h: the search for a
// place on a curve or surface, or for the value of one variable. A problem derives from the data class for
// its number of unknowns, states residuals and derivatives, and lives for one solve.

// How a solve ended. The numbers are reported to whoever asked for it.
enum class HXL3_nr_code : std::int32_t {
  not_solved = 0,
  root = 1,
  start_accepted = 2,  // no root, but the start was good enough
  end_accepted = 3,    // no root, but the last place is good enough
  lower_bound = 4,     // the steps keep leading out of the range of an unknown
  upper_bound = 5,
  either_bound = 6,
  not_converged = 7,
  no_decrease = 8,  // of the residual, however short the step
  on_edge = 9,      // of a surface, where it has no place inside
  not_evaluated = 11,
  no_status = 12,  // nobody asked for the report
};

// The report of a solve, owned by whoever asked for it.
struct HXL3_nr_status {
  HXL3_nr_code code = HXL3_nr_code::not_solved;
  bool accept_bound = false;  // the owner can use the bound at which a failed solve stopped

  bool is_flagged() const {
    return accept_bound && (code == HXL3_nr_code::lower_bound || code == HXL3_nr_code::upper_bound ||
                            code == HXL3_nr_code::either_bound);
  }
};

// The bounds of one unknown, and the side from which its curve or surface is evaluated at a discontinuity.
struct HXL3_nr_unknown {
  double lower = -1e10;
  double upper = 1e10;
  double period = upper - lower;  // or the length of a range that doesn't repeat
  HXL3_discontinuity_side side = HXL3_DS_UPPER;

  HXL3_nr_unknown() = default;
  // A periodic parameter may leave its range by one period each way.
  HXL3_nr_unknown(const HXL3_parameter_range& range)
      : lower(range.periodic ? range.low - range.length() : range.low),
        upper(range.periodic ? range.high + range.length() : range.high),
        period(range.length()) {}

  // A step that is cut short at a discontinuity goes on from its far side.
  void note_direction(double step) {
    const double tolerance = HXL3_parameter_range{lower, upper}.tolerance();
    if (step > tolerance) side = HXL3_DS_UPPER;
    if (step < -tolerance) side = HXL3_DS_LOWER;
  }
};

class HXL3_nr_data_base {
 public:
  explicit HXL3_nr_data_base(HXL3_nr_status* status) : status_(status) {}
  HXL3_nr_data_base(const HXL3_nr_data_base&) = delete;
  HXL3_nr_data_base& operator=(const HXL3_nr_data_base&) = delete;

  void set_status_code(HXL3_nr_code code) {
    if (status_) status_->code = code;
  }
  HXL3_nr_code status_code() const { return status_ ? status_->code : HXL3_nr_code::no_status; }
  bool has_flagged_status() const { return status_ && status_->is_flagged(); }

  // Residuals below the first tolerance are a root; those below the second will do where there is none.
  double root_tolerance = 1e-15;
  double acceptable_tolerance = 0.0;

 protected:
  ~HXL3_nr_data_base() = default;

 private:
  HXL3_nr_status* status_;
};

// One unknown.
class HXL3_nr1_data : public HXL3_nr_data_base {
 public:
  using vector = double;
  struct evaluation {
    double residual = 0.0;
    double derivative = 0.0;
  };

  using HXL3_nr_data_base::HXL3_nr_data_base;

  // False where the problem can't be stated.
  virtual bool evaluate(evaluation& result, double t) = 0;
  virtual double max_step(double /*t*/) const { return unknown.period / 4.0; }
  // The fraction of the step to take; 1 or more for all of it.
  virtual double step_scale(double /*t*/, double /*step*/) const { return 2.0; }

  bool is_root(double residual) const { return std::abs(residual) < root_tolerance; }
  bool is_acceptable(double residual) const { return std::abs(residual) < acceptable_tolerance; }
  void note_direction(double step) { unknown.note_direction(step); }

  HXL3_nr_unknown unknown;

 protected:
  ~HXL3_nr1_data() = default;
};

// Two or more unknowns.
template <int N>
class HXL3_nr_system_data : public HXL3_nr_data_base {
 public:
  using vector = std::array<double, N>;
  struct evaluation {
    vector residual{};
    std::array<vector, N> jacobian{};  // a row for each residual
  };

  using HXL3_nr_data_base::HXL3_nr_data_base;

  // False where the problem can't be stated.
  virtual bool evaluate(evaluation& result, const vector& at) = 0;
  // The fraction of the step to take; 1 or more for all of it.
  virtual double step_scale(const vector& /*at*/, const vector& /*step*/) const { return 2.0; }

  bool is_root(const vector& residual) const { return all_below(residual, root_tolerance); }
  bool is_acceptable(const vector& residual) const { return all_below(residual, acceptable_tolerance); }
  void note_direction(const vector& step) {
    for (int k = 0; k < N; ++k) unknowns[k].note_direction(step[k]);
  }

  std::array<HXL3_nr_unknown, N> unknowns;

 protected:
  ~HXL3_nr_system_data() = default;

 private:
  static bool all_below(const vector& residual, double tolerance) {
    return std::all_of(residual.begin(), residual.end(), [=](double f) { return std::abs(f) < tolerance; });
  }
};

using HXL3_nr2_data = HXL3_nr_system_data<2>;
using HXL3_nr3_data = HXL3_nr_system_data<3>;
using HXL3_nr4_data = HXL3_nr_system_data<4>;
