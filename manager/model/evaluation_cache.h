#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>

#include "foundation/globals.h"
#include "values/evaluation.h"

// An upper bound for the change of an evaluation with each parameter.
inline std::array<double, 1> HXL3_rates_of_change(const HXL3_curve_evaluation& at) {
  return {std::max(length(at.first), length(at.second))};
}
inline std::array<double, 2> HXL3_rates_of_change(const HXL3_surface_evaluation& at) {
  const double mixed = length(at.uv);
  return {std::max({length(at.u), length(at.uu), mixed}), std::max({length(at.v), length(at.vv), mixed})};
}

// Caches evaluations of a curve or surface by the application: the latest ones, and the first ones after
// clearing, which are those at the ends of the curve or the corners of the surface.
template <class Evaluation, std::size_t n_parameters>
class HXL3_evaluation_cache {
 public:
  using place = std::array<double, n_parameters>;

  void clear() { size_ = next_ = 0; }

  const Evaluation& add(const place& at, const Evaluation& value) {
    entry& added = entries_[next_++];
    size_ = std::max(size_, next_);
    if (next_ == entries_.size()) next_ = n_kept;
    added = {at, value};
    return added.value;
  }

  // A cached evaluation whose parameters differ by less than the tolerances, and whose values differ by less
  // than the resolution. Null if there is none.
  const Evaluation* find(const place& at, const place& tolerances) const {
    const auto end = entries_.begin() + size_;
    const auto found =
        std::find_if(entries_.begin(), end, [&](const entry& e) { return e.stands_for(at, tolerances); });
    return found == end ? nullptr : &found->value;
  }

 private:
  static constexpr std::size_t n_kept = 1 << n_parameters;
  static constexpr std::size_t n_latest = 10;

  struct entry {
    place at;
    Evaluation value;

    bool stands_for(const place& other, const place& tolerances) const {
      place gap;
      for (std::size_t i = 0; i < n_parameters; ++i) {
        gap[i] = std::abs(other[i] - at[i]);
        if (!(gap[i] < tolerances[i])) return false;
      }
      const place rates = HXL3_rates_of_change(value);
      for (std::size_t i = 0; i < n_parameters; ++i)
        if (gap[i] * rates[i] > HXL3_linear_resolution()) return false;
      return true;
    }
  };

  std::array<entry, n_kept + n_latest> entries_{};
  std::size_t size_ = 0;
  std::size_t next_ = 0;
};
