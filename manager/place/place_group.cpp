#include "place/place_group.h"

#include <algorithm>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "numeric/iteration.h"
#include "numeric/rank.h"
#include "numeric/row_assembly.h"
#include "place/least_motion.h"
#include "place/place_body.h"
#include "place/shift_onto_planes.h"

namespace {

constexpr std::ptrdiff_t few_of = 20;  // a twentieth

bool solve(const HXL3_linked_bodies& linked, double size, bool may_be_loose, bool is_near = false) {
  HXL3_equation_system system(size);
  std::vector<HXL3_v_node*> rows(linked.constraints.begin(), linked.constraints.end());
  rows.insert(rows.end(), linked.equations.begin(), linked.equations.end());
  std::vector<double> weights;  // of what moves
  for (HXL3_g_node* body : linked.bodies) {
    system.add_unknown(*body);
    for (HXL3_hr_node& entry : body->radius_entries) rows.push_back(&entry.r_node);
    const bool has_to_change = !HXL3_may_have_any_radius(*body);  // the radius that is asked for
    for (const HXL3_column_kind kind : system.column_kinds().subspan(weights.size()))
      weights.push_back(
          kind == HXL3_column_kind::size && has_to_change ? 1.0 : HXL3_reluctance[static_cast<int>(kind)]);
  }
  for (HXL3_variable_g_node* number : linked.numbers) system.add_unknown(*number);
  weights.resize(system.column_count(), 1.0);
  HXL3_add_rows_as_drawn(system, rows);
  const bool has_places =
      system.column_count() > std::ssize(weights);  // on curves, which are solved for, too
  if (has_places || !system.evaluate()) return false;

  const bool is_there = HXL3_greatest_error(system) <= HXL3_rounding_error();
  if (is_there && may_be_loose) return true;
  const bool can_turn = std::ranges::count(system.column_kinds(), HXL3_column_kind::turn) > 0;
  if (can_turn && !is_near && linked.bodies.size() > HXL3_many) return false;  // each step is dear
  HXL3_normal_equations normal(system);
  std::ranges::copy(weights, normal.weights().begin());
  if (!is_there && HXL3_descend(system, normal) != HXL3_iteration_end::solved) return false;
  if (!may_be_loose && HXL3_rank_of(system, normal) < system.column_count()) return false;
  system.commit();
  return true;
}

}  // namespace

static bool place(const HXL3_linked_bodies& linked, double size, bool may_be_loose, bool is_near) {
  const auto& [bodies, constraints, numbers, equations, radii] = linked;
  const HXL3_kept_places start(linked);
  if (!solve(linked, size, may_be_loose, is_near)) return false;
  HXL3_let_members_follow(bodies);
  const auto is_met = [](const HXL3_d_node* d) { return !HXL3_asks_for_more(*d) || d->is_met_as_given(); };
  const auto is_possible = [](const HXL3_variable_g_node* number) {
    return !number->is_length() || number->value() >= 0.0;
  };
  if (std::ranges::all_of(constraints, is_met) &&
      std::ranges::all_of(equations, &HXL3_e_node::is_satisfied) &&
      std::ranges::all_of(numbers, is_possible)) {
    for (HXL3_g_node* body : bodies) HXL3_look_back(*body, constraints);
    for (HXL3_d_node* d : constraints) d->remember_met();
    return true;
  }
  start.put_back();
  return false;
}

bool HXL3_place_group(const HXL3_linked_bodies& linked, double size, bool may_be_loose) {
  return (may_be_loose && linked.numbers.empty() &&
          HXL3_shift_onto_planes(linked.bodies, linked.constraints)) ||
         place(linked, size, may_be_loose, false);
}

bool HXL3_settle_group(const HXL3_linked_bodies& linked) {
  const auto unmet =
      std::ranges::count_if(linked.constraints, [](const HXL3_d_node* d) { return !d->is_met_as_given(); });
  return unmet <= std::ssize(linked.constraints) / few_of && place(linked, linked.size(), true, true);
}

bool HXL3_place_many(const HXL3_linked_bodies& linked) { return place(linked, linked.size(), true, true); }
