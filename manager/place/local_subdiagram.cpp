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
  system_.add_mover(*bodies.front(), HXL3_g_node_type::set);
  for (HXL3_g_node* body : bodies.subspan(1)) system_.add_follower(*body, *bodies.front());
  const std::vector<HXL3_v_node*> rows(constraints.begin(), constraints.end());
  HXL3_build_rows_as_drawn(system_, rows);
  read_kinds(true);
}

// A radius that is asked for has to change, and where a dimension ends is no motion.
void HXL3_local_subdiagram::read_kinds(bool is_radius_open) {
  if (system_.unknown_count() > most_columns) return;
  std::ranges::transform(system_.unknown_kinds(), kinds_.begin(), [&](HXL3_unknown_kind kind) {
    const bool is_motion =
        kind == HXL3_unknown_kind::rotation || (kind == HXL3_unknown_kind::radius && is_radius_open);
    return is_motion ? kind : HXL3_unknown_kind::translation;
  });
}

HXL3_placed HXL3_local_subdiagram::place() {
  const int count = system_.unknown_count();
  if (count > most_columns || !system_.evaluate())
    return HXL3_placed::lost;  // places on curves are solved for, too
  if (freedoms_left(HXL3_hardly_any) > 0) return HXL3_placed::loose;
  if (HXL3_greatest_error(system_) <= HXL3_rounding_error()) return HXL3_placed::there;
  if (!move_least()) return HXL3_placed::lost;
  // Before it is in place, some that say the same seem to hold it.
  return freedoms_left(HXL3_hardly_any) == 0 ? HXL3_placed::there : HXL3_placed::loose;
}

HXL3_placed HXL3_local_subdiagram::place_loose() {
  if (move_least()) return HXL3_placed::there;
  // A point may have to go round a bend of its curve.
  const bool may_go_round =
      std::ranges::all_of(kinds_, [](auto kind) { return kind == HXL3_unknown_kind::translation; });
  return may_go_round && descend() ? HXL3_placed::there : HXL3_placed::lost;
}

bool HXL3_local_subdiagram::move_least() {
  HXL3_normal_equations normal(system_);
  if (HXL3_move_least(system_, normal) != HXL3_termination::solved) return false;
  system_.commit();
  return true;
}

bool HXL3_local_subdiagram::descend() {
  if (system_.unknown_count() > most_columns || !system_.evaluate()) return false;
  HXL3_normal_equations normal(system_);
  if (HXL3_descend(system_, normal) != HXL3_termination::solved) return false;
  system_.commit();
  return true;
}

int HXL3_local_subdiagram::freedoms_left(double least_share) {
  if (system_.unknown_count() > most_columns || !system_.evaluate()) return 0;
  return system_.unknown_count() - static_cast<int>(std::ranges::count(find_taken(least_share), true));
}

bool HXL3_local_subdiagram::has_to_grow() {
  const int last = system_.unknown_count() - 1;
  return last < most_columns && kinds_[last] == HXL3_unknown_kind::radius && system_.evaluate() &&
         find_taken(in_place)[last];
}

// The columns that are felt most come first, so that what others replace but for a trifle is seen as that. A
// radius comes after all motions, which therefore can't replace one that counts.
std::array<bool, HXL3_local_subdiagram::most_columns> HXL3_local_subdiagram::find_taken(
    double least_share) const {
  constexpr int none = -1;
  const int count = system_.unknown_count();
  std::array<std::array<double, most_columns>, most_columns> left{};
  for (const HXL3_subdiagram::equation& equation : system_.equations()) {
    std::array<double, most_columns> derivatives{};
    equation.add_to(derivatives, 1.0);
    for (int i = 0; i < count; ++i)
      for (int k = 0; k <= i; ++k) left[i][k] += derivatives[i] * derivatives[k];
  }
  std::array<double, most_columns> whole;
  for (int i = 0; i < count; ++i) whole[i] = left[i][i];
  std::array<bool, most_columns> is_taken{}, is_done{};
  for (int round = 0; round < count; ++round) {
    int next = none;
    const auto comes_before = [&](int i, int k) {
      const bool grows = kinds_[i] == HXL3_unknown_kind::radius,
                 other_grows = kinds_[k] == HXL3_unknown_kind::radius;
      return grows != other_grows ? other_grows : left[i][i] > left[k][k];
    };
    for (int i = 0; i < count; ++i)
      if (!is_done[i] && (next == none || comes_before(i, next))) next = i;
    is_done[next] = true;
    const double least = kinds_[next] == HXL3_unknown_kind::translation ? least_share : HXL3_hardly_felt;
    if (!(left[next][next] > std::max(least_share * whole[next], least))) continue;
    is_taken[next] = true;
    for (int i = 0; i < count; ++i) {
      if (is_done[i]) continue;
      const double share = left[std::max(i, next)][std::min(i, next)] / left[next][next];
      for (int k = 0; k <= i; ++k)
        if (!is_done[k]) left[i][k] -= share * left[std::max(k, next)][std::min(k, next)];
    }
  }
  return is_taken;
}

namespace {

// Distances from points and planes hold a point along as many directions as are independent. Nothing where
// other constraints do.
std::optional<int> count_held(const HXL3_g_node& point, std::span<HXL3_d_node* const> constraints,
                              double least_share) {
  std::array<HXL3_vec_3d, 3> held;
  std::size_t count = 0;
  for (const HXL3_d_node* d : constraints) {
    const std::optional<HXL3_dir_3d> along = HXL3_point_resolver::held_along(point, *d);
    if (!along) return {};
    HXL3_vec_3d rest = *along;
    for (std::size_t i = 0; i < count; ++i) rest -= dot(rest, held[i]) * held[i];
    if (const double left = length(rest); count < held.size() && left * left > least_share)
      held[count++] = 1.0 / left * rest;
  }
  return static_cast<int>(count);
}

}  // namespace

// Of a lone geometry, its few equations tell it sooner than a joint.
int HXL3_freedoms_left(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size,
                       double least_share) {
  const int all = body.geometry->n_dof() + body.radius_free();
  if (constraints.empty() && body.radius_entries.is_empty()) return all;
  if (body.type == HXL3_g_node_type::point) {
    if (constraints.size() == 1) return all - constraints.front()->dof();
    if (const std::optional<int> held = count_held(body, constraints, least_share)) return all - *held;
  }
  if (body.type == HXL3_g_node_type::set)
    if (const auto open = HXL3_find_open_motions(body, constraints, body.centroid(), size))
      return open->now.freedoms();
  return HXL3_local_subdiagram(body, constraints, size).freedoms_left(least_share);
}
