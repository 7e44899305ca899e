/*
 * Counts the independent equations of a system, trying the cheapest way first: the pivots of a
 * sparse factorisation, then estimates of the two smallest singular values, then a dense singular
 * value analysis. Each of the first two returns nothing when in doubt, which passes the question
 * on. For a few single equations the dense analysis is used at once.
 */
#include "numeric/rank.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <optional>
#include <span>
#include <vector>

#include "foundation/dense_kernels.h"
#include "foundation/random.h"
#include "foundation/singular_values.h"
#include "foundation/thresholds.h"

namespace {

int rank_by_singular_values(const HXL3_subdiagram& system) {
  const std::span<const HXL3_subdiagram::equation> equations = system.equations();
  const int columns = system.unknown_count();
  HXL3_dense_matrix matrix(static_cast<int>(equations.size()), columns);
  for (int i = 0; i < std::ssize(equations); ++i)
    equations[i].add_to({matrix.row(i), static_cast<std::size_t>(columns)}, 1.0);
  return HXL3_svd_rank_analysis(matrix);
}

// The Jacobian mostly has one small singular value at the most. The two smallest ones are found by inverse
// iteration, which takes a fortieth of the time. None when more are small, or a value is too close to the
// limit.
std::optional<int> find_rank_by_weakest(const HXL3_subdiagram& system, HXL3_normal_equations& normal) {
  constexpr int rounds = 8;        // of inverse iteration
  constexpr double clearly = 1.1;  // beyond the limit, by this factor: eight rounds leave a small error
  const int count = system.unknown_count();
  // Too few unknowns for two directions and a rest to compare them with; the dense analysis is
  // cheap here.
  if (count < 3) return {};
  double longest = 0.0;
  // The longest row stands in for the greatest singular value, as the scale for the others.
  for (const HXL3_subdiagram::equation& each : system.equations())
    longest = std::max(longest, HXL3_dot(each.derivatives.data(), each.derivatives.data(),
                                         static_cast<int>(each.derivatives.size())));
  longest = std::sqrt(longest);

  HXL3_random random;
  std::array<std::vector<double>, 2> weakest{std::vector<double>(count), std::vector<double>(count)};
  for (std::vector<double>& direction : weakest)
    for (double& part : direction) part = random.uniform() - 0.5;
  auto& [first, second] = weakest;
  std::vector<double> unused(count);
  // Only the factorisation is wanted; the step is thrown away. The rounds below use it again and
  // again.
  normal.solve(HXL3_relative_rounding * longest * longest, unused);  // regular with that
  for (int i = 0; i < rounds; ++i)
    for (std::vector<double>& direction : weakest) {
      normal.solve_again(direction, direction);
      // `first` already has length 1 in this round. Without taking out its share, both directions
      // would turn to the same weakest one.
      if (&direction == &second)
        HXL3_add_scaled(second.data(), -HXL3_dot(first.data(), second.data(), count), first.data(), count);
      const double size = std::sqrt(HXL3_dot(direction.data(), direction.data(), count));
      // Also true for NaN.
      if (!(size > 0.0)) return {};
      for (double& part : direction) part /= size;
    }

  std::array<double, 2> singular_values{};
  for (int k : {0, 1}) {
    // Measured on the equations themselves, as the length of J times a unit vector, so the damping
    // doesn't enter.
    for (const HXL3_subdiagram::equation& each : system.equations())
      singular_values[k] += std::pow(each.change_by(weakest[k]), 2);
    singular_values[k] = std::sqrt(singular_values[k]);
  }
  const auto [least, next] = std::minmax({singular_values[0], singular_values[1]});
  // The second smallest value is small too, or nearly so: more than one may be missing.
  if (next * HXL3_wide_gap < clearly * longest) return {};
  // Were the gap 1000 and `next` 1, a `least` below 1 / 1100 would count as zero, and one above
  // 0.0011 as sound. In between the answer stays open.
  if (next > clearly * HXL3_wide_gap * least) return count - 1;
  if (clearly * next < HXL3_wide_gap * least) return count;
  return {};
}

}  // namespace

int HXL3_rank_of(const HXL3_subdiagram& system, HXL3_normal_equations& normal) {
  const std::optional<int> rank = HXL3_quick_rank(system, normal);
  return rank ? *rank : rank_by_singular_values(system);
}

std::optional<int> HXL3_quick_rank(const HXL3_subdiagram& system, HXL3_normal_equations& normal) {
  // Replaces what `normal` had read, goals included. The rank then changes its entries and
  // factorisation, so a caller has to read again before solving for a step.
  normal.read(system);
  const std::optional<int> rank = normal.rank();
  return rank ? rank : find_rank_by_weakest(system, normal);
}

// The matrix has only the columns in which the equations have derivatives.
int HXL3_rank_of(const std::vector<const HXL3_subdiagram::equation*>& few, int first_column) {
  std::vector<int> columns;
  for (const HXL3_subdiagram::equation* each : few)
    std::ranges::copy_if(each->columns, std::back_inserter(columns),
                         [first_column](int column) { return column >= first_column; });
  std::ranges::sort(columns);
  columns.erase(std::unique(columns.begin(), columns.end()), columns.end());
  // Also the case for no equations at all.
  if (columns.empty()) return 0;
  HXL3_dense_matrix matrix(static_cast<int>(few.size()), static_cast<int>(columns.size()));
  for (std::size_t i = 0; i < few.size(); ++i)
    for (std::size_t k = 0; k < few[i]->columns.size(); ++k) {
      const int column = few[i]->columns[k];
      if (column < first_column) continue;
      // The column is certainly found, as the list was gathered with the same condition. If an
      // equation lists it twice, with 2 and 3, its entry becomes 5.
      const auto place = std::ranges::lower_bound(columns, column) - columns.begin();
      matrix.row(static_cast<int>(i))[place] += few[i]->derivatives[k];
    }
  return HXL3_svd_rank_analysis(matrix);
}
