/*
 * Sets up the equations of one body, or of several that move as one, while all others stay, then
 * solves them or counts the freedoms they leave. The constructors build the rows and sort the
 * unknowns by kind; the methods evaluate the system before they read derivatives from it. A
 * solution is committed once a solver reports success. Freedoms come from a pivoted factorisation,
 * for which larger systems than `most_unknowns` are turned down. The free function at the end
 * takes shorter ways for points and rigid sets where it can.
 */
#include "place/local_subdiagram.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "closed_forms/point_resolver.h"
#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "numeric/row_assembly.h"
#include "place/least_motion.h"
#include "preproc/joint.h"

HXL3_local_subdiagram::HXL3_local_subdiagram(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints,
                                             double size)
    : system_(size) {
  system_.add_unknown(body);
  std::vector<HXL3_v_node*> rows(constraints.begin(), constraints.end());
  for (HXL3_hr_node& entry : body.radius_entries) rows.push_back(&entry.r_node);
  HXL3_build_rows_as_drawn(system_, rows);
  read_kinds(HXL3_may_have_any_radius(body));
}

HXL3_local_subdiagram::HXL3_local_subdiagram(std::span<HXL3_g_node* const> bodies,
                                             std::span<HXL3_d_node* const> constraints, double size)
    : system_(size) {
  // The first body carries the unknowns of a rigid motion and the others follow it, so there has
  // to be at least one body.
  system_.add_mover(*bodies.front(), HXL3_g_node_type::set);
  for (HXL3_g_node* body : bodies.subspan(1)) system_.add_follower(*body, *bodies.front());
  const std::vector<HXL3_v_node*> rows(constraints.begin(), constraints.end());
  HXL3_build_rows_as_drawn(system_, rows);
  read_kinds(true);
}

// A given radius has to change, and parameters on curves are free. So both count like translations.
void HXL3_local_subdiagram::read_kinds(bool is_radius_free) {
  // `kinds_` has a fixed size, and writing more would run past its end. It stays unfilled then, so
  // the count has to be checked before kinds are relied on.
  if (system_.unknown_count() > most_unknowns) return;
  std::ranges::transform(system_.unknown_kinds(), kinds_.begin(), [&](HXL3_unknown_kind kind) {
    const bool is_kept =
        kind == HXL3_unknown_kind::rotation || (kind == HXL3_unknown_kind::radius && is_radius_free);
    return is_kept ? kind : HXL3_unknown_kind::translation;
  });
}

HXL3_placed HXL3_local_subdiagram::place() {
  if (system_.unknown_count() > most_unknowns || !system_.evaluate()) return HXL3_placed::lost;
  // This comes before the error is looked at: a body with freedoms left is loose even if it
  // satisfies everything. The small threshold counts weakly held directions as determined.
  if (freedoms_left(HXL3_negligible) > 0) return HXL3_placed::loose;
  if (HXL3_greatest_error(system_) <= HXL3_rounding_error()) return HXL3_placed::there;
  if (!move_least()) return HXL3_placed::lost;
  // Dependent constraints only seem to determine it until it is in place.
  return freedoms_left(HXL3_negligible) == 0 ? HXL3_placed::there : HXL3_placed::loose;
}

HXL3_placed HXL3_local_subdiagram::place_loose() {
  if (move_least()) return HXL3_placed::there;
  // A point may have to go round a bend of its curve.
  const bool is_point =
      std::ranges::all_of(kinds_, [](auto kind) { return kind == HXL3_unknown_kind::translation; });
  // Descending may lead far away, so it is left to systems without rotations or free radii, after
  // the least motion has failed.
  return is_point && descend() ? HXL3_placed::there : HXL3_placed::lost;
}

bool HXL3_local_subdiagram::move_least() {
  HXL3_normal_equations normal(system_);
  if (HXL3_move_least(system_, normal) != HXL3_termination::solved) return false;
  system_.commit();
  return true;
}

bool HXL3_local_subdiagram::descend() {
  if (system_.unknown_count() > most_unknowns || !system_.evaluate()) return false;
  HXL3_normal_equations normal(system_);
  if (HXL3_descend(system_, normal) != HXL3_termination::solved) return false;
  system_.commit();
  return true;
}

// Zero is also the answer for a system that is too large or can't be evaluated, so `place` rules
// out both before it asks.
int HXL3_local_subdiagram::freedoms_left(double least_pivot) {
  if (system_.unknown_count() > most_unknowns || !system_.evaluate()) return 0;
  return system_.unknown_count() - static_cast<int>(std::ranges::count(find_determined(least_pivot), true));
}

bool HXL3_local_subdiagram::has_to_grow() {
  const int last = system_.unknown_count() - 1;
  // The checks depend on their order: the index has to be in range before the kind is read, and
  // the system evaluated before its derivatives are used. The radius is expected as the last
  // unknown.
  return last < most_unknowns && kinds_[last] == HXL3_unknown_kind::radius && system_.evaluate() &&
         find_determined(in_place)[last];
}

// A Cholesky factorisation of JᵀJ with diagonal pivoting, without the root: an unknown is determined if its
// pivot is more than rounding. A radius comes after all motions: it is determined only by what these can't
// satisfy.
std::array<bool, HXL3_local_subdiagram::most_unknowns> HXL3_local_subdiagram::find_determined(
    double least_pivot) const {
  constexpr int none = -1;
  const int count = system_.unknown_count();
  std::array<std::array<double, most_unknowns>, most_unknowns> left{};  // the lower triangle
  for (const HXL3_subdiagram::equation& equation : system_.equations()) {
    std::array<double, most_unknowns> derivatives{};
    equation.add_to(derivatives, 1.0);
    for (int i = 0; i < count; ++i)
      for (int k = 0; k <= i; ++k) left[i][k] += derivatives[i] * derivatives[k];
  }
  std::array<double, most_unknowns> diagonal;
  // The entries before elimination are kept, since a pivot is judged by the share of them that is
  // left.
  for (int i = 0; i < count; ++i) diagonal[i] = left[i][i];
  std::array<bool, most_unknowns> is_determined{}, is_done{};
  for (int round = 0; round < count; ++round) {
    int pivot = none;
    const auto comes_before = [&](int i, int k) {
      const bool is_radius = kinds_[i] == HXL3_unknown_kind::radius,
                 is_other_radius = kinds_[k] == HXL3_unknown_kind::radius;
      // Among unknowns of the same rank the largest remaining entry goes first, which keeps the
      // factors small.
      return is_radius != is_other_radius ? is_other_radius : left[i][i] > left[k][k];
    };
    for (int i = 0; i < count; ++i)
      if (!is_done[i] && (pivot == none || comes_before(i, pivot))) pivot = i;
    is_done[pivot] = true;
    // A lower bound besides the share: an entry of 1e-20 that nothing was subtracted from would
    // pass any test against itself.
    const double least =
        kinds_[pivot] == HXL3_unknown_kind::translation ? least_pivot : HXL3_negligible_square;
    // Written as a negation so that a pivot that is not a number counts as undetermined too. Such
    // an unknown is done, but nothing is eliminated with it.
    if (!(left[pivot][pivot] > std::max(least_pivot * diagonal[pivot], least))) continue;
    is_determined[pivot] = true;
    for (int i = 0; i < count; ++i) {
      if (is_done[i]) continue;
      // One equation with derivatives 3 and 4 gives the entries 9, 12 and 16. The pivot is 16 and
      // the factor 0.75, which leaves 9 - 0.75 * 12 = 0 for the other unknown: one is determined,
      // one stays free.
      const double factor = left[std::max(i, pivot)][std::min(i, pivot)] / left[pivot][pivot];
      for (int k = 0; k <= i; ++k)
        if (!is_done[k]) left[i][k] -= factor * left[std::max(k, pivot)][std::min(k, pivot)];
    }
  }
  return is_determined;
}

namespace {

// The number of independent directions along which distances from points and planes determine a point. None
// if there are other constraints.
std::optional<int> count_determined(const HXL3_g_node& point, std::span<HXL3_d_node* const> constraints,
                                    double least_pivot) {
  std::array<HXL3_vec_3d, 3> basis;
  std::size_t count = 0;
  for (const HXL3_d_node* d : constraints) {
    const std::optional<HXL3_dir_3d> along = HXL3_point_resolver::held_along(point, *d);
    if (!along) return {};
    HXL3_vec_3d rest = *along;
    for (std::size_t i = 0; i < count; ++i) rest -= dot(rest, basis[i]) * basis[i];
    // For a second unit direction, what is left is the sine of its angle to the first, and its
    // square is on the scale of the pivots. With 1e-3, it counts from about 1.8 degrees on.
    if (const double left = length(rest); count < basis.size() && left * left > least_pivot)
      basis[count++] = 1.0 / left * rest;
  }
  return static_cast<int>(count);
}

}  // namespace

// From the joint of a rigid set, or from the few equations of a single geometry.
int HXL3_freedoms_left(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size,
                       double least_pivot) {
  const int all = body.geometry->n_dof() + body.radius_free();
  if (constraints.empty() && body.radius_entries.is_empty()) return all;
  if (body.type == HXL3_g_node_type::point) {
    if (constraints.size() == 1) return all - constraints.front()->dof();
    // Three freedoms held along two independent directions leave one. Without a result, some
    // constraint isn't of this simple kind, and the equations below decide.
    if (const std::optional<int> determined = count_determined(body, constraints, least_pivot))
      return all - *determined;
  }
  // Here the joint decides without `least_pivot`. If none is found, the set is treated by its
  // equations like other bodies.
  if (body.type == HXL3_g_node_type::set)
    if (const auto open = HXL3_find_open_motions(body, constraints, body.centroid(), size))
      return open->now.freedoms();
  return HXL3_local_subdiagram(body, constraints, size).freedoms_left(least_pivot);
}
