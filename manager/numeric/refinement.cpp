#include "numeric/refinement.h"

#include <algorithm>
#include <cmath>

#include "foundation/singular_values.h"
#include "foundation/thresholds.h"
#include "numeric/iteration.h"

namespace {

// The derivatives of all equations, and below them as many rows of 0 as it takes for a square.
HXL3_dense_matrix read_slopes(const HXL3_equation_system& system) {
  const std::span<const HXL3_equation_system::equation> equations = system.equations();
  const int count = static_cast<int>(equations.size()), columns = system.column_count();
  HXL3_dense_matrix slopes(std::max(count, columns), columns);
  for (int i = 0; i < count; ++i)
    equations[i].add_to({slopes.row(i), static_cast<std::size_t>(columns)}, 1.0);
  return slopes;
}

int count_above(double share, const HXL3_svd& svd) {
  const double least = share * svd.values.at(0);
  return static_cast<int>(std::ranges::count_if(svd.values, [least](double value) { return value > least; }));
}

// The directions that are felt clearly; a wide gap parts them from those that are hardly felt.
int count_clear(const HXL3_svd& svd, int felt_count) {
  constexpr double narrow = 30.0;
  double widest = narrow;
  int clear_count = felt_count;
  for (int i = 1; i < felt_count; ++i)
    if (const double gap = svd.values.at(i - 1) / svd.values.at(i); gap > widest) {
      widest = gap;
      clear_count = i;
    }
  return clear_count;
}

// The shortest step by the clearest directions that solves the equations as if they were linear.
HXL3_dense_vector linear_step(const HXL3_equation_system& system, HXL3_svd svd, int direction_count) {
  std::fill(svd.values.begin() + direction_count, svd.values.end(), 0.0);
  HXL3_dense_vector residuals(svd.left.cols());
  std::ranges::transform(system.equations(), residuals.begin(), &HXL3_equation_system::equation::residual);
  return HXL3_svd_back_substitute(svd, residuals);
}

// None when the equations aren't numbers.
HXL3_dense_vector find_step(HXL3_equation_system& system) {
  HXL3_svd svd;
  if (!HXL3_svd_decompose(read_slopes(system), svd)) return {};
  return linear_step(system, svd, count_above(HXL3_only_rounding, svd));
}

// By how much the slopes differ between both sides of this place. The way is as long as the step.
HXL3_dense_matrix find_bend(HXL3_equation_system& system, const HXL3_dense_vector& step) {
  HXL3_group_places here;
  system.save(here);
  const auto slopes_at = [&](double part) {
    system.take_step((part * step).data());
    system.evaluate();
    HXL3_dense_matrix slopes = read_slopes(system);
    system.restore(here);
    return slopes;
  };
  return slopes_at(0.5) - slopes_at(-0.5);
}

// An arm just reaches what takes its full length. There the error is least and doesn't change its sign, so
// linear steps only halve the way. What hardly feels any direction is solved for its slopes instead, which
// vanish there. No step when there is nothing of the kind.
HXL3_dense_vector find_touching_step(HXL3_equation_system& system) {
  constexpr double flat = 1e-5;  // of the clearest curvature
  HXL3_svd svd;
  if (!HXL3_svd_decompose(read_slopes(system), svd)) return {};
  const int felt_count = count_above(HXL3_only_rounding, svd), clear_count = count_clear(svd, felt_count);
  const int faint_count = felt_count - clear_count, open_count = system.column_count() - clear_count;
  if (faint_count == 0) return {};
  HXL3_dense_vector step = linear_step(system, svd, clear_count);

  const auto open_direction = [&](int k) {
    return HXL3_dense_vector(svd.right.row(clear_count + k), step.size());
  };
  // Of each faint combination of equations, along each open direction.
  const auto change_of_slopes = [&](const HXL3_dense_matrix& bend) {
    HXL3_dense_vector change(faint_count * open_count);
    for (int k = 0; k < open_count; ++k) {
      const HXL3_dense_vector along = bend * open_direction(k);
      for (int i = 0; i < faint_count; ++i)
        change.at(i * open_count + k) = HXL3_dot(svd.left.row(clear_count + i), along.data(), along.size());
    }
    return change;
  };
  const double way = 1e-4 * system.size();
  HXL3_dense_matrix curvature(faint_count * open_count, open_count);
  for (int k = 0; k < open_count; ++k) {
    const HXL3_dense_vector change = change_of_slopes(find_bend(system, way * open_direction(k)));
    for (int i = 0; i < change.size(); ++i) curvature.at(i, k) = change.at(i) / way;
  }
  HXL3_dense_vector slopes = change_of_slopes(find_bend(system, step));
  for (int i = 0; i < faint_count; ++i) slopes.at(i * open_count + i) += svd.values.at(clear_count + i);

  HXL3_svd bent;
  if (!HXL3_svd_decompose(curvature, bent)) return {};
  std::fill(bent.values.begin() + count_above(flat, bent), bent.values.end(), 0.0);
  const HXL3_dense_vector along = HXL3_svd_back_substitute(bent, slopes);
  for (int k = 0; k < open_count; ++k) step += along.at(k) * open_direction(k);
  return step;
}

}  // namespace

void HXL3_refine(HXL3_equation_system& system) {
  constexpr int most_columns = 60;
  constexpr double most_error = 1e5;  // in resolutions
  const double error = HXL3_greatest_error(system);
  if (error <= 1.0 || error > most_error || system.column_count() > most_columns ||
      system.column_count() == 0)
    return;
  const double least_step = 1e-13 * system.size(), most_step = 0.1 * system.size();
  HXL3_group_places start;
  system.save(start);
  for (const auto find : {find_step, find_touching_step}) {
    // A step may bend what holds already, and the next ones see to that.
    for (int i = 0; i < HXL3_most_steps; ++i) {
      HXL3_dense_vector step = find(system);
      const double length = std::sqrt(step.squared_norm());
      if (!(length > least_step && length < most_step)) break;
      system.shorten_to_limit({step.data(), static_cast<std::size_t>(step.size())});
      system.take_step(step.data());
      if (!system.evaluate()) break;
      if (HXL3_greatest_error(system) <= 1.0) return;
    }
    system.restore(start);
    system.evaluate();
  }
}
