/*
 * Runs one descent after another until one solves the constraints. A close miss is retried with
 * leaning axes made parallel, then perturbed; failing that, directions are solved alone to choose
 * the sides anew. Places and options live in the solver and pass from one attempt to the next, so
 * the helpers here clear the options they set.
 */
#include "place/start_descents.h"

#include "foundation/thresholds.h"
#include "place/constraint_sides.h"
#include "place/joint_solver.h"

namespace {

bool descend_with_leaning_parallel(HXL3_joint_solver& solver) {
  const HXL3_kept_places reached(solver.linked);
  solver.go_to_start();
  HXL3_take_leaning_as_parallel(solver);
  // Nothing to make parallel, so the bodies return to where the last attempt left them.
  if (solver.options.parallel.empty()) return reached.put_back(), false;
  const bool is_solved = solver.solve();
  solver.options.parallel.clear();
  return is_solved;
}

bool descend_perturbed(HXL3_joint_solver& solver) {
  solver.go_to_start();
  return solver.descend([&solver](HXL3_subdiagram& system, HXL3_normal_equations& normal) {
    return HXL3_descend_perturbed(system, normal, solver.linked.mean_neighbour_distance());
  });
}

void solve_directions_alone(HXL3_joint_solver& solver) {
  const std::vector<HXL3_d_node*> with_sides = solver.constraints_with_sides();
  solver.options.open_sides.insert(with_sides.begin(), with_sides.end());
  solver.descend();
  solver.options.open_sides.clear();
}

}  // namespace

void HXL3_take_leaning_as_parallel(HXL3_joint_solver& solver) {
  for (const HXL3_d_node* d : solver.linked.constraints) {
    const HXL3_geometry &g1 = *d->g_node_1()->geometry, &g2 = *d->g_node_2()->geometry;
    // The cross product also vanishes for opposite directions, so these count too.
    if (HXL3_may_be_parallel(*d) && length(cross(g1.direction(), g2.direction())) < HXL3_roughly_parallel)
      solver.options.parallel.insert(d);
  }
}

bool HXL3_descend_from_start(HXL3_joint_solver& solver) {
  solver.go_to_start();
  if (solver.solve()) return true;
  // Asked before further descents move the bodies.
  const bool is_close = solver.is_nearly_solved() && !solver.are_many();
  // Nearly parallel axes first: a perturbed descent may lead to a distant solution, where they cross.
  if (is_close && (descend_with_leaning_parallel(solver) || descend_perturbed(solver))) return true;
  if (!HXL3_have_sides(solver.linked.constraints)) return false;
  solve_directions_alone(solver);
  solver.read_sides();
  // After a close miss the parallel descent has already had its turn above.
  return solver.solve() || (!is_close && descend_with_leaning_parallel(solver));
}
