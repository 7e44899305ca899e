/*
 * Turns bodies until the equations between directions hold, leaving translations and other
 * unknowns alone. It runs the Newton iteration on the full system, with the other equations
 * blanked out and the other unknowns held.
 */
#include "place/align_directions.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "foundation/dense_kernels.h"
#include "numeric/newton_iteration.h"

bool HXL3_is_for_direction(const HXL3_subdiagram::equation& each, const HXL3_subdiagram& system) {
  return each.is_angle && std::ranges::none_of(each.columns, [&system](int column) {
           return system.unknown_kinds()[column] == HXL3_unknown_kind::parameter;
         });
}

double HXL3_direction_error(const HXL3_subdiagram& system) {
  double greatest = 0.0;
  for (const HXL3_subdiagram::equation& each : system.equations())
    if (HXL3_is_for_direction(each, system)) greatest = std::max(greatest, std::abs(each.residual));
  // Residuals of angles are scaled to lengths: 0.02 at 10 per radian is an error of 0.002.
  return greatest / system.length_per_radian();
}

void HXL3_align_directions(HXL3_subdiagram& system, HXL3_normal_equations& normal, double tolerance) {
  // This overwrites the flags in normal, and they aren't restored here.
  std::ranges::transform(
      system.unknown_kinds(), normal.held(), normal.held().begin(),
      [](HXL3_unknown_kind kind, char is_held) { return is_held || kind != HXL3_unknown_kind::rotation; });
  std::vector<double> step(system.unknown_count());
  const auto find_step = [&] {
    // Without derivatives, an equation adds nothing to the step. Each evaluation fills them in
    // again, so this is repeated for every step.
    for (const HXL3_subdiagram::equation& each : system.equations())
      if (!HXL3_is_for_direction(each, system)) std::ranges::fill(each.derivatives, 0.0);
    normal.read(system);
    normal.solve(HXL3_damping, step);
    return length(step);
  };
  const auto judge = [&](double, bool) {
    return HXL3_direction_error(system) <= tolerance ? HXL3_newton_end::converged : HXL3_newton_end::running;
  };
  const auto take_step = [&] {
    system.take_step(step.data());
    return system.evaluate();
  };
  HXL3_iterate_newton(find_step, judge, take_step);
  // The last step found may have left derivatives at zero, which the caller mustn't see.
  system.evaluate();
}
