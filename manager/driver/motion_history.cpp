/*
 * Remembers the motions of bodies step by step, and takes some of them back when that satisfies
 * constraints that have changed. Steps are counted back from the newest, which is 0, and a range
 * of them excludes its end. A range is first tested on the ends of the changed constraints alone,
 * then on all bodies that moved in it. One that succeeds stays in the history and is only noted in
 * taken_back_, until a recorded motion proves to undo just these steps and removes them. So
 * go_back has to come before the record call that belongs to it, which clears the note.
 */
#include "driver/motion_history.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "driver/present_step.h"
#include "linked/kept_sides.h"
#include "linked/linked_nodes.h"
#include "nodes/each_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "order/construction_plan.h"
#include "order/variable_propagation.h"

namespace {

// With the constraints whose ends the application has moved.
std::vector<HXL3_v_node*> find_changed(const HXL3_changes& changes) {
  std::vector<HXL3_v_node*> found = changes.constraints();
  // A constraint can be listed more than once, as when both its ends have moved; free_ends_of
  // drops the repeated bodies.
  for (HXL3_basic_g_node* node : changes.geometry())
    if (const HXL3_g_node* g = node->as_any_g_node())
      HXL3_for_each_d_node_at(*g, [&found](HXL3_d_node& d) {
        if (!d.between_known) found.push_back(&d);
      });
  return found;
}

// take_back builds on the change that a body already has, so a body listed twice would be moved
// twice.
void sort_each_once(std::vector<HXL3_g_node*>& bodies) {
  std::ranges::sort(bodies, {}, &HXL3_g_node::number);
  const auto twice = std::ranges::unique(bodies);
  bodies.erase(twice.begin(), twice.end());
}

std::vector<HXL3_e_node*> equations_among(const std::vector<HXL3_v_node*>& constraints) {
  std::vector<HXL3_e_node*> found;
  for (HXL3_v_node* v : constraints)
    if (HXL3_e_node* e = v->as_e_node()) found.push_back(e);
  return found;
}

// With those of the constraints that equations drive.
std::vector<HXL3_g_node*> free_ends_of(std::vector<HXL3_v_node*> constraints) {
  // The equations are in a list of their own, so the loop may append to the constraints that they
  // came from.
  for (const HXL3_e_node* e : equations_among(constraints))
    for (const HXL3_cf_node* link : e->links())
      if (HXL3_v_node* driven = link->variable().main_node()) constraints.push_back(driven);
  std::vector<HXL3_g_node*> ends;
  for (HXL3_v_node* v : constraints) {
    if (HXL3_d_node* d = v->as_d_node()) std::ranges::copy(HXL3_free_bodies_at(*d), std::back_inserter(ends));
    if (HXL3_r_node* r = v->as_r_node()) ends.push_back(&r->g_node());
  }
  sort_each_once(ends);
  return ends;
}

HXL3_kept_sides sides_of(const auto& constraints) {
  HXL3_kept_sides sides;
  for (HXL3_v_node* v : constraints)
    if (HXL3_d_node* d = v->as_d_node()) sides.keep(*d);
  return sides;
}

// Constraints may have been satisfied on other sides there.
bool held_there(const HXL3_kept_sides& sides, auto do_hold) {
  // Sides change only after a first failure, and a second attempt needs update to return true.
  // Changed sides are left to the caller to restore.
  return do_hold() || (sides.update() && do_hold());
}

}  // namespace

// --- Recording ---

namespace {

HXL3_recorded_motions::step motions_of(std::vector<HXL3_g_node*> bodies, auto change_of) {
  sort_each_once(bodies);
  HXL3_recorded_motions::step motions;
  for (HXL3_g_node* body : bodies) {
    const HXL3_geometry_change change = change_of(*body->geometry);
    const bool has_moved = !change.motion.is_identity(HXL3_strict) || change.value != 0.0;
    if (has_moved && !body->is_temporary())  // which ends with the next evaluation
      motions.emplace_back(body, change);
  }
  return motions;
}

}  // namespace

void HXL3_motion_history::record(const std::vector<HXL3_g_node*>& bodies, bool has_new_plan) {
  // This reads taken_back_, which may therefore be cleared only afterwards.
  add(motions_of(bodies, [](const HXL3_geometry& geometry) { return geometry.last_change(); }));
  // Reset after add has counted the step, so the motion just recorded is not one of the new
  // plan's.
  if (has_new_plan) n_by_plan_ = 0;
  taken_back_.reset();
  has_left_plan_ = false;
}

void HXL3_motion_history::record_drag(const std::vector<HXL3_g_node*>& bodies) {
  add(motions_of(bodies, [](const HXL3_geometry& geometry) { return geometry.change_since_start(); }));
}

void HXL3_motion_history::add(HXL3_recorded_motions::step last) {
  if (last.empty()) return;
  // Without a note from go_back, the motion is compared with the newest step alone.
  const steps_back steps = taken_back_.value_or(steps_back{0, 1});
  if (motions_.are_taken_back_by(steps, last)) {  // a step back is no new step
    motions_.take_out(steps);
    // Subtracts only those removed steps that are counted in n_by_plan_. If it is 3 and steps 1 to
    // 5 go, end excluded, that is 3 - 1 = 2, which leaves 1.
    n_by_plan_ -= std::min(n_by_plan_, steps.end) - std::min(n_by_plan_, steps.begin);
  } else {
    motions_.add(std::move(last));
    ++n_by_plan_;
  }
}

// --- Going back ---

std::optional<HXL3_linked_bodies> HXL3_motion_history::go_back(const HXL3_changes& changes) {
  return go_back(find_changed(changes));
}

std::optional<HXL3_linked_bodies> HXL3_motion_history::go_back(const std::vector<HXL3_v_node*>& changed) {
  taken_back_.reset();
  has_left_plan_ = false;
  if (motions_.count() == 0) return {};
  std::vector<steps_back> possible = find_steps_back(changed);
  // Ranges with the lowest count of displaced bodies are tried first. Ties stay in the order
  // found, which begins with the newest step.
  if (possible.size() > 1)
    std::ranges::stable_sort(possible, {},
                             [this](const steps_back& steps) { return motions_.count_displaced(steps); });
  for (const steps_back& steps : possible)
    if (std::optional<HXL3_linked_bodies> moved = try_to_take_back(steps, equations_among(changed))) {
      taken_back_ = steps;
      // With n_by_plan_ at 2, taking back {0, 3} reaches a step from before the plan, while {1, 2}
      // does not.
      has_left_plan_ = steps.end > n_by_plan_;
      return moved;
    }
  return {};
}

std::vector<HXL3_motion_history::steps_back> HXL3_motion_history::find_steps_back(
    const std::vector<HXL3_v_node*>& changed) const {
  const std::vector<HXL3_g_node*> ends = free_ends_of(changed);
  const auto has_moved = [this](std::size_t step) {
    return [this, step](const HXL3_g_node* end) { return motions_.has_moved(*end, step); };
  };
  std::vector<steps_back> possible;
  for (std::size_t i = 0; i < motions_.count(); ++i) {
    if (std::ranges::none_of(ends, has_moved(i))) continue;
    const auto joined = std::ranges::find_if_not(ends, has_moved(i));
    // The third member is the first end that did not move in this step, or null if all did.
    possible.push_back({i, i + 1, joined == ends.end() ? nullptr : *joined});
    // For i = 2 this adds {0, 3} beside {2, 3}. For i = 0 both would be the same range.
    if (i > 0) possible.push_back({0, i + 1});
  }
  if (possible.empty()) return {};
  return_to_start(ends);
  const auto can_hold = [&changed] {
    return std::ranges::all_of(changed, [](HXL3_v_node* v) { return v->as_e_node() || v->is_satisfied(); });
  };
  // can_hold passes over equations, so its answer is not enough when some have changed. They are
  // judged later, in try_to_take_back.
  if (equations_among(changed).empty() && can_hold()) return {};  // where they are, as after an undo
  const HXL3_kept_sides sides = sides_of(changed);
  std::erase_if(possible, [&](const steps_back& steps) {
    // Each range is tested from the start, so sides and ends are put back afterwards whatever the
    // result.
    take_back(steps, ends);
    // When later motions remain, the ends come to where they have never been, and have to keep their sides.
    const bool do_hold = steps.begin == 0 ? held_there(sides, can_hold) : can_hold();
    sides.restore();
    return_to_start(ends);
    return !do_hold;
  });
  return possible;
}

std::optional<HXL3_linked_bodies> HXL3_motion_history::try_to_take_back(
    const steps_back& steps, const std::vector<HXL3_e_node*>& equations) const {
  HXL3_linked_bodies moved = moved_in(steps, equations);
  // Some have joined rigid sets since.
  if (std::ranges::any_of(moved.bodies, [](HXL3_g_node* body) { return HXL3_free_body_of(*body) != body; }))
    return {};
  // More bodies may have moved than the ends tested before, and take_back needs all of them at the
  // start.
  return_to_start(moved.bodies);
  take_back(steps, moved.bodies);
  measure_variables(moved);
  // Without a plan, other constraints may depend on them.
  const auto do_all_hold = [&] {
    return moved.hold() && (plan_.is_complete || HXL3_all_satisfied(node_lists_));
  };
  const HXL3_kept_sides sides = sides_of(moved.constraints);
  if (held_there(sides, do_all_hold)) return moved;
  sides.restore();
  return_to_start(moved.bodies);
  // The values were overwritten for the places just tried, so they are measured again once the
  // bodies are back.
  measure_variables(moved);
  return {};
}

void HXL3_motion_history::take_back(const steps_back& steps, std::span<HXL3_g_node* const> bodies) const {
  for (HXL3_g_node* body : bodies)
    body->geometry->set_change(motions_.motion_back(steps, *body) * body->geometry->current_change());
  HXL3_let_members_follow(bodies);
}

void HXL3_motion_history::return_to_start(std::span<HXL3_g_node* const> bodies) const {
  for (HXL3_g_node* body : bodies) {
    present_step_.bring_body(*body);
    body->geometry->clear_change();
  }
  HXL3_let_members_follow(bodies);
}

// Values that equations share out among constraints return with the geometry.
void HXL3_motion_history::measure_variables(const HXL3_linked_bodies& moved) const {
  for (HXL3_variable_g_node* variable : moved.variables) {
    double x = 0.0;
    present_step_.bring(*variable);
    // Determined variables keep their values, and so do those for which no value can be measured.
    if (!variable->is_determined && variable->measured_value(x)) variable->set_value(x);
  }
}

// Collects what must be checked once the steps are taken back. The equations passed in are joined
// by those that share variables with constraints or radii of the moved bodies, and then by
// whatever is linked with them.
HXL3_linked_bodies HXL3_motion_history::moved_in(const steps_back& steps,
                                                 std::vector<HXL3_e_node*> equations) const {
  HXL3_linked_bodies moved{motions_.moved_in(steps)};
  const auto add_equations = [&equations](const HXL3_v_node& v) {
    if (const HXL3_variable_g_node* variable = v.variable_node())
      for (const HXL3_cf_node& link : variable->links)
        if (HXL3_e_node* e = link.partner.as_e_node()) equations.push_back(e);
  };
  for (HXL3_g_node* body : moved.bodies)
    HXL3_for_each_in_body(*body, [&](const HXL3_g_node& node) {
      for (const HXL3_hr_node& entry : node.radius_entries) add_equations(entry.r_node);
      HXL3_for_each_d_node_at(node, [&](HXL3_d_node& d) {
        if (d.between_known) return;
        moved.constraints.push_back(&d);
        add_equations(d);
      });
    });
  HXL3_linked_variables tied = HXL3_find_linked_variables(equations);
  moved.variables = std::move(tied.variables);
  moved.equations = std::move(tied.equations);
  return moved;
}
