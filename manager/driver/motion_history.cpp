#include "driver/motion_history.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <unordered_map>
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
  for (HXL3_basic_g_node* node : changes.geometry())
    if (const HXL3_g_node* g = node->as_any_g_node())
      HXL3_for_each_d_node_at(*g, [&found](HXL3_d_node& d) {
        if (!d.between_known) found.push_back(&d);
      });
  return found;
}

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
  return do_hold() || (sides.update() && do_hold());
}

}  // namespace

void HXL3_motion_history::forget(const HXL3_g_node& erased) {
  for (step& each : steps_)
    if (const auto found = find(erased, each); found != each.end()) each.erase(found);
}

void HXL3_motion_history::transform(const HXL3_transform_3d& motion) {
  for (step& each : steps_)
    for (auto& [body, change] : each) change.motion = motion * change.motion * motion.inverse();
}

HXL3_motion_history::step::const_iterator HXL3_motion_history::find(const HXL3_g_node& body, const step& in) {
  const auto number = [](const step::value_type& each) { return each.first->number; };
  const auto found = std::ranges::lower_bound(in, body.number, {}, number);
  return found != in.end() && found->first == &body ? found : in.end();
}
const HXL3_geometry_change* HXL3_motion_history::motion_of(const HXL3_g_node* body, const step& in) {
  const auto found = find(*body, in);
  return found != in.end() ? &found->second : nullptr;
}

void HXL3_motion_history::record(const std::vector<HXL3_g_node*>& bodies, bool has_new_plan) {
  // Evaluations that can be taken back. The tests take back up to 4 at once.
  constexpr std::size_t most_steps = 16;
  std::vector<HXL3_g_node*> moved;
  moved.reserve(bodies.size());
  std::ranges::copy_if(bodies, std::back_inserter(moved), [](const HXL3_g_node* body) {
    const HXL3_geometry_change& change = body->geometry->last_change();
    const bool has_moved = !change.motion.is_identity(HXL3_strict) || change.value != 0.0;
    return has_moved && !body->is_temporary();  // which ends with the next evaluation
  });
  sort_each_once(moved);
  step last;
  last.reserve(moved.size());
  for (HXL3_g_node* body : moved) last.emplace_back(body, body->geometry->last_change());
  const auto is_back = [this](const step::value_type& each) {
    const HXL3_geometry_change* const before = motion_of(each.first, steps_.front());
    if (!before) return false;
    const HXL3_geometry_change both = each.second * *before;
    return both.motion.is_identity() && HXL3_is_zero_length(both.value);
  };
  if (!steps_.empty() && last.size() == steps_.front().size() && std::ranges::all_of(last, is_back)) {
    steps_.pop_front();  // a step back is no new step
    n_by_plan_ -= n_by_plan_ > 0;
  } else if (!last.empty()) {
    steps_.push_front(std::move(last));
    if (steps_.size() > most_steps) steps_.pop_back();
    ++n_by_plan_;
  }
  if (has_new_plan) n_by_plan_ = 0;
  has_gone_back_ = has_left_plan_ = false;
}

std::optional<HXL3_linked_bodies> HXL3_motion_history::go_back(const HXL3_changes& changes) {
  has_gone_back_ = has_left_plan_ = false;
  const std::vector<HXL3_v_node*> changed = find_changed(changes);
  std::vector<std::size_t> counts = find_step_counts(changed);
  if (counts.size() > 1)
    std::ranges::stable_sort(counts, {}, [this](std::size_t count) { return count_displaced(count); });
  for (const std::size_t count : counts)
    if (std::optional<HXL3_linked_bodies> moved = try_to_take_back(count, equations_among(changed))) {
      has_gone_back_ = true;
      has_left_plan_ = count > n_by_plan_;
      return moved;
    }
  return {};
}

std::vector<std::size_t> HXL3_motion_history::find_step_counts(
    const std::vector<HXL3_v_node*>& changed) const {
  std::vector<HXL3_g_node*> ends = free_ends_of(changed);
  std::erase_if(ends, [this](HXL3_g_node* end) {
    return std::ranges::none_of(steps_, [end](const step& each) { return motion_of(end, each); });
  });
  if (ends.empty()) return {};
  return_to_start(ends);
  const auto can_hold = [&changed] {
    return std::ranges::all_of(changed, [](HXL3_v_node* v) { return v->as_e_node() || v->is_satisfied(); });
  };
  if (equations_among(changed).empty() && can_hold()) return {};  // where they are, as after an undo
  const HXL3_kept_sides sides = sides_of(changed);
  std::vector<std::size_t> counts;
  for (std::size_t count = 1; count <= steps_.size(); ++count) {
    take_back(steps_[count - 1], ends);
    if (held_there(sides, can_hold)) counts.push_back(count);
    sides.restore();
  }
  return_to_start(ends);
  return counts;
}

std::optional<HXL3_linked_bodies> HXL3_motion_history::try_to_take_back(
    std::size_t n_steps, const std::vector<HXL3_e_node*>& equations) const {
  HXL3_linked_bodies moved = moved_in_last(n_steps, equations);
  // Some have joined rigid sets since.
  if (std::ranges::any_of(moved.bodies, [](HXL3_g_node* body) { return HXL3_free_body_of(*body) != body; }))
    return {};
  return_to_start(moved.bodies);
  for (const step& each : steps_ | std::views::take(n_steps)) take_back(each, moved.bodies);
  measure_variables(moved);
  // Without a plan, other constraints may depend on them.
  const auto do_all_hold = [&] {
    return moved.hold() && (plan_.is_complete || HXL3_all_satisfied(node_lists_));
  };
  const HXL3_kept_sides sides = sides_of(moved.constraints);
  if (held_there(sides, do_all_hold)) return moved;
  sides.restore();
  return_to_start(moved.bodies);
  measure_variables(moved);
  return {};
}

std::size_t HXL3_motion_history::count_displaced(std::size_t n_steps) const {
  std::unordered_map<const HXL3_g_node*, HXL3_geometry_change> changes;
  for (const step& each : steps_ | std::views::take(n_steps))
    for (const auto& [body, change] : each) changes[body] = changes[body] * change;
  return std::size_t(std::ranges::count_if(changes, [](const auto& each) {
    const HXL3_geometry_change& change = each.second;
    return !change.motion.is_identity() || !HXL3_is_zero_length(change.value);
  }));
}

void HXL3_motion_history::take_back(const step& last, std::span<HXL3_g_node* const> bodies) const {
  for (HXL3_g_node* body : bodies)
    if (const HXL3_geometry_change* const motion = motion_of(body, last))
      body->geometry->set_change(motion->inverse() * body->geometry->current_change());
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
    if (!variable->is_determined && variable->measured_value(x)) variable->set_value(x);
  }
}

HXL3_linked_bodies HXL3_motion_history::moved_in_last(std::size_t count,
                                                      std::vector<HXL3_e_node*> equations) const {
  HXL3_linked_bodies moved;
  for (const step& each : steps_ | std::views::take(count))
    for (const auto& [body, change] : each) moved.bodies.push_back(body);
  sort_each_once(moved.bodies);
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
