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

  bool place(bool may_be_loose) {
    const bool has_places = system_.column_count() > static_cast<int>(kinds_.size());
    if (has_places || !system_.evaluate()) return false;  // places on curves are solved for, too
    const bool is_there = HXL3_greatest_error(system_) <= HXL3_rounding_error();
    if (is_there && may_be_loose) return true;
    const bool can_turn = std::ranges::find(kinds_, HXL3_column_kind::turn) != kinds_.end();
    if (can_turn && bodies_.size() > HXL3_many) return false;  // each step is dear
    HXL3_normal_equations normal(system_);
    std::ranges::transform(kinds_, normal.weights().begin(),
                           [](HXL3_column_kind kind) { return HXL3_reluctance[static_cast<int>(kind)]; });
    if (!is_there && HXL3_descend(system_, normal) != HXL3_iteration_end::solved) return false;
    if (!may_be_loose && HXL3_rank_of(system_, normal) < system_.column_count()) return false;
    system_.commit();
    return true;
  }

 private:
  const std::span<HXL3_g_node* const> bodies_;
  const std::span<HXL3_variable_g_node* const> numbers_;
  HXL3_equation_system system_;
  std::vector<HXL3_column_kind> kinds_;  // a radius that is asked for has to change
};

}  // namespace

bool HXL3_place_group(const HXL3_linked_bodies& linked, double size, bool may_be_loose) {
  if (may_be_loose && linked.numbers.empty() && HXL3_shift_onto_planes(linked.bodies, linked.constraints))
    return true;
  const auto& [bodies, constraints, numbers, equations, radii] = linked;
  const HXL3_kept_places start(linked);
  if (!group_placement(linked, size).place(may_be_loose)) return false;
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
