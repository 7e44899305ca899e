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
#include "place/shift_onto_planes.h"

namespace {

class group_placement {
 public:
  group_placement(const HXL3_linked_bodies& linked, double size)
      : bodies_(linked.bodies), numbers_(linked.numbers), system_(size) {
    std::vector<HXL3_v_node*> rows(linked.constraints.begin(), linked.constraints.end());
    rows.insert(rows.end(), linked.equations.begin(), linked.equations.end());
    for (HXL3_g_node* body : bodies_) {
      system_.add_unknown(*body);
      for (HXL3_hr_node& entry : body->radius_entries) rows.push_back(&entry.r_node);
      const bool is_radius_open = HXL3_may_have_any_radius(*body);
      for (const HXL3_column_kind kind : system_.column_kinds().subspan(kinds_.size()))
        kinds_.push_back(kind == HXL3_column_kind::size && !is_radius_open ? HXL3_column_kind::shift : kind);
    }
    for (HXL3_variable_g_node* number : numbers_) system_.add_unknown(*number);
    kinds_.resize(system_.column_count(), HXL3_column_kind::shift);  // it changes as bodies do
    HXL3_add_rows_as_drawn(system_, rows);
  }

  HXL3_placed lead() {
    if (system_.column_count() > static_cast<int>(kinds_.size()) || !system_.evaluate())
      return HXL3_placed::lost;
    HXL3_normal_equations normal(system_);
    if (!HXL3_go_bit_by_bit(system_, normal)) return HXL3_placed::lost;
    system_.commit();
    return HXL3_placed::there;
  }
  HXL3_placed place(bool may_be_loose) {
    const bool has_places = system_.column_count() > static_cast<int>(kinds_.size());
    if (has_places || !system_.evaluate()) return HXL3_placed::lost;  // places on curves are solved for, too
    if (may_be_loose && HXL3_greatest_error(system_) <= HXL3_rounding_error()) return HXL3_placed::there;
    HXL3_normal_equations normal(system_);
    const HXL3_placed found = may_be_loose ? place_loose(normal) : place_held(normal);
    if (found == HXL3_placed::there) system_.commit();
    return found;
  }

 private:
  // What others hold has one place near by, whatever moves first. Almost there they tell whether they do.
  HXL3_placed place_held(HXL3_normal_equations& normal) {
    constexpr int patience = 8;
    constexpr double almost = 3e3;  // in resolutions
    if (HXL3_descend(system_, normal, {.patience = patience, .greatest_error = almost}) !=
        HXL3_iteration_end::solved)
      return HXL3_placed::lost;
    std::ranges::fill(normal.held(), false);
    if (HXL3_rank_of(system_, normal) < system_.column_count()) return HXL3_placed::loose;
    // Mostly the step that has told this is the last one.
    std::vector<double> step(system_.column_count());
    normal.solve_again(normal.gradient(), step);
    system_.take_step(step.data());
    const bool is_there = system_.evaluate() && HXL3_greatest_error(system_) <= HXL3_rounding_error();
    return is_there || HXL3_descend(system_, normal, {.patience = patience}) == HXL3_iteration_end::solved
               ? HXL3_placed::there
               : HXL3_placed::lost;
  }

  HXL3_placed place_loose(HXL3_normal_equations& normal) {
    const bool can_turn = std::ranges::find(kinds_, HXL3_column_kind::turn) != kinds_.end();
    if (can_turn && bodies_.size() > HXL3_many) return HXL3_placed::lost;  // each step is dear
    std::ranges::transform(kinds_, normal.weights().begin(),
                           [](HXL3_column_kind kind) { return HXL3_reluctance[static_cast<int>(kind)]; });
    return HXL3_descend(system_, normal) == HXL3_iteration_end::solved ? HXL3_placed::there
                                                                       : HXL3_placed::lost;
  }

  const std::span<HXL3_g_node* const> bodies_;
  const std::span<HXL3_variable_g_node* const> numbers_;
  HXL3_equation_system system_;
  std::vector<HXL3_column_kind> kinds_;  // a radius that is asked for has to change
};

HXL3_placed place(const HXL3_linked_bodies& linked, double size, auto how) {
  const auto& [bodies, constraints, numbers, equations, radii] = linked;
  const HXL3_kept_places start(linked);
  group_placement placement(linked, size);
  const HXL3_placed found = how(placement);
  if (found != HXL3_placed::there) return found;
  HXL3_let_members_follow(bodies);
  const auto is_met = [](const HXL3_d_node* d) { return !HXL3_asks_for_more(*d) || d->is_met_as_given(); };
  const auto is_possible = [](const HXL3_variable_g_node* number) {
    return !number->is_length() || number->value() >= 0.0;
  };
  if (std::ranges::all_of(constraints, is_met) &&
      std::ranges::all_of(equations, &HXL3_e_node::is_satisfied) &&
      std::ranges::all_of(numbers, is_possible)) {
    for (HXL3_d_node* d : constraints) d->remember_met(true);
    return HXL3_placed::there;
  }
  start.put_back();
  return HXL3_placed::lost;
}

}  // namespace

HXL3_placed HXL3_place_group(const HXL3_linked_bodies& linked, double size, bool may_be_loose) {
  if (may_be_loose && linked.numbers.empty() && HXL3_shift_onto_planes(linked.bodies, linked.constraints))
    return HXL3_placed::there;
  return place(linked, size, [&](group_placement& p) { return p.place(may_be_loose); });
}
HXL3_placed HXL3_lead_group(const HXL3_linked_bodies& linked, double size) {
  return place(linked, size, [&](group_placement& p) { return p.lead(); });
}
