#include "driver/model_placement.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "driver/idimension_system.h"
#include "driver/new_parts.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/each_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "nodes/spline_g_node.h"
#include "order/construction_plan.h"
#include "order/planning.h"
#include "order/simultaneous_placement.h"
#include "place/motion_reduction.h"
#include "place/soft_references.h"
#include "preproc/preproc.h"

namespace {

bool was_solved(const HXL3_node_lists& lists) {
  for (HXL3_basic_g_node& node : lists.unknown_g_nodes)
    if (!node.status.is_new() && HXL3_free_body_of(node)) return true;
  return false;
}

// Whether constraints join just two bodies. Then the newer one moves to the older one.
bool has_two_parts(const HXL3_node_lists& lists) {
  HXL3_bodies_there parts;
  for (HXL3_d_node& d : lists.d_nodes) {
    if (d.between_known) continue;
    for (HXL3_g_node* body : HXL3_free_bodies_at(d)) {
      if (std::ranges::count(parts, body) == 0) parts.push_back(body);
      if (parts.size() > 2) return false;
    }
  }
  return parts.size() == 2;
}

}  // namespace

HXL3_model_placement::HXL3_model_placement(HXL3_idimension_system& system, HXL3_g_node_span listed)
    : HXL3_driver_part(system),
      listed_(listed),
      has_plan_(listed.empty() && system.mode == HXL3_EVALUATE_STANDARD && !system.p3_set),
      was_solved_(!present_step_.is_first() && was_solved(node_lists_)),
      are_first_parts_(has_two_parts(node_lists_)) {
  system_.evaluation.initialise_graph();
  left_out_.emplace(contradictions_);
}

void HXL3_model_placement::start_over() {
  left_out_.reset();
  system_.evaluation.start_over();
  left_out_.emplace(contradictions_);
  if (!contradictions_.is_empty()) HXL3_restart_preproc();
}

// If constraints are unsatisfied, conflicts are searched for. Then all bodies are placed again, without one
// constraint of each conflict.
void HXL3_model_placement::run(HXL3_moved_start& start, bool may_join_new_parts) {
  // One search finds all conflicts of most models. Two were needed where equations drive constraints, and
  // none is known that needs more.
  constexpr int most_searches = 10;
  if (has_plan_) go_back(start);
  if (has_plan_ && may_join_new_parts) join_new_parts(start);
  std::optional<HXL3_kept_state> reached;  // by the last search for contradictions
  for (int i = 1;; ++i) {
    place(reached);
    left_out_.reset();
    if (contradictions_.count_unsatisfied() == 0) return;
    const HXL3_kept_state placed(all_free());
    start_over();
    prepare_curves();
    const bool has_found = contradictions_.search(placed);
    reached.emplace(all_free());
    if (!has_found || i == most_searches) break;
    start_over();
  }
  find_plan_from_here();
}

// A change that is taken back may have discarded the last solution.
void HXL3_model_placement::go_back(HXL3_moved_start& start) {
  std::vector<HXL3_v_node*> unsatisfied;
  for (HXL3_d_node& d : node_lists_.d_nodes) {
    if (!d.between_known && !d.is_satisfied()) unsatisfied.push_back(&d);
    if (unsatisfied.size() > HXL3_most_new_constraints) return;
  }
  if (unsatisfied.empty()) return;
  if (!system_.motion_history.go_back(unsatisfied)) return;
  start.move_here();
  start_over();
}

// --- New parts ---

namespace {

bool is_newly_driven(const HXL3_d_node& d) {
  return !d.between_known && d.reported.is_new() && d.variable_link;
}

// Unsatisfied constraints, and those whose new variable may still get its value. None if there are more than
// `most`.
std::vector<HXL3_d_node*> find_joining(const HXL3_node_lists& lists, std::size_t most) {
  std::vector<HXL3_d_node*> found;
  for (HXL3_d_node& d : lists.d_nodes) {
    if ((!d.between_known && !d.is_satisfied()) || is_newly_driven(d)) found.push_back(&d);
    if (found.size() > most) return {};
  }
  return found;
}

// An equation with a single new variable determines it, as long as all others keep their values.
void determine_value(HXL3_d_node& d) {
  if (!is_newly_driven(d)) return;
  HXL3_variable_g_node& variable = *d.variable_node();
  const auto is_new = [&variable](const HXL3_cf_node* link) {
    const HXL3_v_node* const driven = link->variable().main_node();
    return &link->variable() != &variable && driven && driven->reported.is_new();
  };
  for (HXL3_cf_node& link : variable.links) {
    const HXL3_e_node* const e = link.partner.as_e_node();
    double x = 0.0;
    if (!e || std::ranges::any_of(e->links(), is_new) || !e->value_for(&link, x)) continue;
    if (x < 0.0 && variable.is_length()) continue;
    variable.set_value(x);
    variable.is_determined = true;
  }
}

}  // namespace

// Moves new parts to the assembly, which stays. In a new model, only the second part moves to the first one.
void HXL3_model_placement::join_new_parts(HXL3_moved_start& start) {
  std::vector<HXL3_d_node*> joining =
      find_joining(node_lists_, was_solved_ || are_first_parts_ ? HXL3_most_new_constraints : 1);
  if (joining.empty()) return;
  const bool is_single = joining.size() == 1;
  const bool is_any_driven =
      std::ranges::any_of(joining, [](const HXL3_d_node* d) { return is_newly_driven(*d); });
  std::ranges::for_each(joining, [](HXL3_d_node* d) { determine_value(*d); });
  std::erase_if(joining, [](const HXL3_d_node* d) { return d->is_set_aside() || d->is_satisfied(); });
  if (!was_solved_) {
    // In a new model, a single unsatisfied constraint is mostly wrong.
    if (is_single) contradictions_.prove_around(HXL3_find_doubtful(joining));
    std::erase_if(joining, &HXL3_d_node::is_set_aside);
    if (!is_any_driven && (!are_first_parts_ || joining.empty())) return;
  }
  prepare_curves();
  bool have_joined = false;
  if (was_solved_)
    have_joined = HXL3_join_new_parts(joining, contradictions_);
  else if (are_first_parts_)
    have_joined = HXL3_join_new_parts(std::move(joining), HXL3_effort::restarts);
  if (have_joined) start.move_here();
  start_over();
}

// --- All bodies ---

// By a new plan, or else simultaneously. Constraints in proven conflicts are left out before other solutions
// are searched for. After a search for conflicts, bodies without a solution go to the places that it has
// reached.
void HXL3_model_placement::place(const std::optional<HXL3_kept_state>& reached) {
  const auto is_known = [&](HXL3_basic_g_node& node) {
    const auto is_its = [&node](HXL3_g_node* each) { return each && HXL3_free_body_of(*each) == &node; };
    return plan_.determines(node) || std::ranges::any_of(listed_, is_its);
  };
  if (place_by_plan()) return;
  if (reached) {
    place_simultaneously(is_known, false);
    if (contradictions_.count_unsatisfied() > 0) reached->put_back();
  } else if (!place_simultaneously(is_known, true, &contradictions_)) {
    start_over();
    if (place_by_plan()) return;
    place_simultaneously(is_known);
  }
  find_plan_from_here();
}

bool HXL3_model_placement::place_by_plan() {
  prepare_curves();
  if (node_lists_.seen.has_help_points()) start_pass();  // where constraints end on curves and surfaces
  return has_plan_ && HXL3_place_by_new_plan(plan_, node_lists_);
}

bool HXL3_model_placement::place_simultaneously(const HXL3_known_nodes& are_known, bool one_by_one,
                                                HXL3_contradictions* contradictions) {
  const HXL3_timer timer("HXL3_idimension_system::place_together");
  HXL3_reshape_dependent_geometry(node_lists_);
  return HXL3_place_simultaneously(node_lists_, are_known, one_by_one, contradictions);
}

// After a change, only a plan that leads to the present places can be used again.
void HXL3_model_placement::find_plan_from_here() {
  if (has_plan_ && contradictions_.count_unsatisfied() == 0) {
    const HXL3_kept_places found({HXL3_find_free_bodies(node_lists_)});
    if (!HXL3_place_by_new_plan(plan_, node_lists_)) found.put_back();
  }
  if (plan_.is_complete) return;
  plan_.clear();
  system_.preproc = {};
}

void HXL3_model_placement::prepare_curves() {
  if (node_lists_.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::spline_curve)))
    for (HXL3_basic_g_node& node : node_lists_.unknown_g_nodes)
      if (HXL3_spline_g_node* spline = node.as_spline_g_node()) spline->make_solving_structure();
}

void HXL3_model_placement::start_pass() {
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) { node.start_step(); });
  if (node_lists_.seen.has_help_points())
    HXL3_for_each_v_node(node_lists_, [](HXL3_v_node& node) { node.start_step(); });
}

HXL3_linked_bodies HXL3_model_placement::all_free() const {
  HXL3_linked_bodies all{HXL3_find_free_bodies(node_lists_)};
  for (HXL3_d_node& d : node_lists_.d_nodes)
    if (!d.between_known && !d.is_internal()) all.constraints.push_back(&d);
  return all;
}

std::vector<HXL3_g_node*> HXL3_find_free_bodies(HXL3_node_lists& lists) {
  std::vector<HXL3_g_node*> bodies;
  HXL3_for_each_g_node(lists, [&bodies](HXL3_basic_g_node& node) {
    if (HXL3_g_node* body = HXL3_free_body_of(node); body == &node) bodies.push_back(body);
  });
  return bodies;
}

void HXL3_reshape_dependent_geometry(HXL3_node_lists& lists) {
  if (!lists.seen.has_geometry(HXL3_kinds_seen::evaluated)) return;
  HXL3_for_each_g_node(lists, [](HXL3_basic_g_node& node) {
    if (HXL3_g_node* g = node.as_g_node(); g && g->is_first_of_dependence()) g->rebuild_shape(true);
  });
}

void HXL3_choose_among_solutions(HXL3_idimension_system& system, HXL3_g_node_span listed) {
  const bool do_all_share = system.mode == HXL3_EVALUATE_RELAXATION;
  if (!do_all_share && listed.empty()) return;
  for (const HXL3_linked_nodes& nodes :
       HXL3_find_connected_components(system.node_lists, {}, &HXL3_v_node::is_satisfied)) {
    const HXL3_linked_bodies group = nodes.as_bodies();
    if (do_all_share) HXL3_share_motion(group);
    std::vector<HXL3_g_node*> references;
    for (HXL3_g_node* each : listed)
      if (HXL3_g_node* body = each ? HXL3_free_body_of(*each) : nullptr;
          std::ranges::count(group.bodies, body) > 0 && std::ranges::count(references, body) == 0)
        references.push_back(body);
    HXL3_apply_soft_references(group, references);
  }
}
