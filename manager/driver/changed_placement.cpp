/*
 * Moves only what depends on a set of changes, and returns a reason when the whole model must be
 * placed instead; null means done or nothing to do. Linked equations are solved first and may add
 * driven constraints to the shared changes. Then an earlier place is tried, or the construction
 * plan is followed for changed values or extended for a changed graph. The outcome is checked
 * against the listed geometry and the contradictions before it is handed to the caller. A noted
 * obstacle shuts out the plan strategies and becomes the returned reason if no place is found.
 */
#include "driver/changed_placement.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "decompose/body_graph.h"
#include "driver/idimension_system.h"
#include "driver/kept_outline.h"
#include "driver/new_parts.h"
#include "driver/placement_scopes.h"
#include "driver/sparse_motion.h"
#include "foundation/strategies.h"
#include "judge/contradictions.h"
#include "linked/kept_sides.h"
#include "nodes/each_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "order/construction_plan.h"
#include "order/plan_execution.h"
#include "order/planning.h"
#include "order/variable_propagation.h"

bool HXL3_ends_on_evaluated(const HXL3_d_node& d) {
  return d.g_node_1()->has_type(HXL3_kinds_seen::evaluated) ||
         d.g_node_2()->has_type(HXL3_kinds_seen::evaluated);
}

// An equation fails here at once. A linked variable is tolerated once it is determined, so a
// constraint driven by a variable that is already solved still counts as local.
bool HXL3_has_local_effect(HXL3_v_node& v) {
  const HXL3_d_node* d = v.as_d_node();
  return !v.as_e_node() && (!v.variable_link || v.variable_node()->is_determined) &&
         (!d || !HXL3_ends_on_evaluated(*d));
}

namespace {

// --- A changed part of the graph ---

// The bodies with their members, and the constraints there.
HXL3_model_part part_around(const std::vector<HXL3_g_node*>& bodies) {
  HXL3_model_part part;
  // A constraint between two of the bodies is met from both ends. The set keeps it from entering
  // twice: two bodies joined by one distance give two visits but one entry.
  std::unordered_set<const HXL3_d_node*> seen;
  const auto enter = [&](HXL3_d_node& d) {
    if (seen.insert(&d).second) part.constraints.push_back(&d);
  };
  HXL3_for_each_moving({bodies, {}}, [&](HXL3_g_node& node) {
    part.nodes.push_back(&node);
    HXL3_for_each_d_node_at(node, enter);
  });
  return part;
}

// Its constraints join no free geometry elsewhere, and no equation drives them.
bool is_self_contained(const HXL3_model_part& part) {
  const std::unordered_set<const HXL3_g_node*> own(part.nodes.begin(), part.nodes.end());
  // An axis or symmetry plane may be absent, belong to the part, or have no free body. Otherwise
  // it sits on a free body outside the part, which the new steps for this part wouldn't place.
  const auto is_known = [&own](HXL3_g_node* third) {
    return !third || own.contains(third) || !HXL3_free_body_of(*third);
  };
  const auto has_equation = [](const HXL3_g_node* node) {
    for (const HXL3_hr_node& entry : node->radius_entries)
      if (!HXL3_has_local_effect(entry.r_node)) return true;
    return false;
  };
  return std::ranges::none_of(part.nodes, has_equation) &&
         std::ranges::all_of(part.constraints, [&](HXL3_d_node* d) {
           // Lying between known geometry excuses a constraint from the local test, but not from
           // the tests of its axis and plane.
           return (d->between_known || HXL3_has_local_effect(*d)) && is_known(d->angle_axis()) &&
                  is_known(d->symmetry_plane());
         });
}

// When new parts are joined to the assembly, bodies of the assembly may move as well.
void add_all_moved(HXL3_node_lists& lists, std::vector<HXL3_g_node*>& moved) {
  // Seeding the set with the bodies listed already lets each body enter once, even if several of
  // its geometries have changed.
  std::unordered_set<const HXL3_g_node*> known(moved.begin(), moved.end());
  HXL3_for_each_g_node(lists, [&](HXL3_basic_g_node& node) {
    const HXL3_g_node* const g = node.as_any_g_node();
    HXL3_g_node* const body = g && g->geometry->has_changed() ? HXL3_free_body_of(node) : nullptr;
    if (body && known.insert(body).second) moved.push_back(body);
  });
}

// Geometry that the application has moved to another side of its neighbours stays on that side. Bodies that
// are placed after it follow to that side only if their constraints hold there already.
void read_sides_where_put(HXL3_basic_g_node& node, const HXL3_construction_plan& plan) {
  HXL3_g_node* g = node.as_any_g_node();
  const HXL3_g_node* const body = g && g->was_moved_by_application ? HXL3_free_body_of(*g) : nullptr;
  if (!body) return;
  const std::span<HXL3_d_node* const> own = plan.step_placing(*body).constraints;
  for (const HXL3_h_node& half : g->h_nodes) {
    HXL3_d_node& d = half.d_node();
    HXL3_kept_sides before;
    before.keep(d);
    HXL3_read_sides(d);
    // The sides just read stay if the constraint belongs to the step that places this body, or if
    // it holds at the new place. Otherwise the former sides come back, so a body placed later
    // isn't forced over to a side where its constraint fails now.
    if (std::ranges::count(own, &d) == 0 && !d.is_satisfied()) before.restore();
  }
}

// One object serves one run. A noted obstacle isn't cleared again, so it would shut out the plan
// strategies in a second run as well.
class changed_placement : HXL3_driver_part {
 public:
  changed_placement(HXL3_idimension_system& system, HXL3_evaluated& found, HXL3_g_node_span listed)
      : HXL3_driver_part(system), found_(found), changes_(found.changes), listed_(listed) {}

  const char* run() {
    const bool has_changed = found_.has_new_plan || !changes_.are_none();
    // A chosen mirror image is work to do even when nothing else has changed. Without either, the
    // caller's record stays as it is.
    if (!has_changed && !system_.chirality.has_chosen()) return nullptr;
    // Equations go first because they may add constraints with new values to the changes that
    // place() reads. A missing result has passed through give_up(), so the reason returned here
    // isn't null, which the caller would take for success.
    const std::optional<HXL3_linked_variables> variables = propagate_equations();
    if (!variables) return plan_obstacle_;
    std::optional<HXL3_linked_bodies> moved = place();
    if (!moved) return plan_obstacle_ ? plan_obstacle_ : "the construction plan leads to no solution";
    if (moves_listed(*moved)) return "listed geometry would move";
    if (leaves_unsatisfied()) return "a changed constraint is unsatisfied";
    system_.preproc.find_implied_anew();
    if (system_.motion_history.has_left_plan()) {
      // This test applies only when no geometry is listed. With a list, the run goes straight on
      // to judge the freedoms.
      if (listed_.empty() && !HXL3_are_still_determined(plan_, *moved))
        return "a linkage may have another mobility at its earlier place";
      judge_underdetermined_around(*moved);  // they may be locked there
    }
    // A mirror choice alone skips this test, as has_changed is false then.
    if (has_changed && !contradictions_.do_remain())
      return "a known conflict may have ended, or have other constraints";
    // This replaces what found_.moved held, so the additions below have to come after it: new
    // contradictions, constraints between fixed ends, variables, and the variables from
    // judge_blamed().
    found_.moved = std::move(*moved);
    if (!contradictions_.newly_found().constraints.empty()) {
      system_.evaluation.find_reasons();  // they may name other constraints then
      found_.moved.add(contradictions_.newly_found());
    }
    // A new constraint that holds between fixed ends is reported as well.
    for (HXL3_v_node* v : changes_.constraints())
      if (HXL3_d_node* d = v->as_d_node(); d && d->between_known) found_.moved.constraints.push_back(d);
    found_.moved.variables.insert(found_.moved.variables.end(), variables->variables.begin(),
                                  variables->variables.end());
    found_.moved.equations = variables->equations;
    judge_blamed();
    return nullptr;
  }

 private:
  // The nullopt converts to either optional type used here, so a method can note its reason and
  // fail in one statement.
  std::nullopt_t give_up(const char* reason) {
    plan_obstacle_ = reason;
    return std::nullopt;
  }

  // --- Variables ---

  // Solves the equations that have changed, come or gone, and notes the constraints whose values they change.
  // Returns these and all connected variables. None if the whole model has to be placed anew.
  std::optional<HXL3_linked_variables> propagate_equations() {
    // Equations are gathered from changed constraints and from the links of changed or new
    // variables. The same equation may enter twice, for example when both it and one of its
    // variables have changed.
    std::vector<HXL3_e_node*> changed;
    const char* obstacle = nullptr;
    const auto add_all_on = [&](HXL3_basic_g_node& node) {
      HXL3_variable_g_node* variable = node.as_variable_g_node();
      if (!variable) return;
      // Comparing the counts shows whether the links led to an equation at all. The obstacle is
      // only noted here, because a lambda can't return from the method; give_up() follows after
      // the loops.
      const std::size_t before = changed.size();
      for (const HXL3_cf_node& link : variable->links)
        if (HXL3_e_node* e = link.partner.as_e_node()) changed.push_back(e);
      if (changed.size() == before) obstacle = "a variable without equations is new or has changed";
    };
    for (HXL3_v_node* v : changes_.constraints())
      if (HXL3_e_node* e = v->as_e_node()) changed.push_back(e);
    // A variable that is measured between fixed geometry is only measured when the whole model is placed.
    const auto is_followed = [](HXL3_d_node& d) {
      return !d.variable_link || !HXL3_free_bodies_at(d).empty();
    };
    for (HXL3_basic_g_node* node : changes_.geometry()) {
      add_all_on(*node);
      if (const HXL3_g_node* g = node->as_any_g_node())
        HXL3_for_each_d_node_at(*g, [&](HXL3_d_node& d) {
          if (!is_followed(d)) obstacle = "a variable is measured between fixed geometry";
        });
    }
    for (HXL3_basic_g_node& node : node_lists_.unknown_g_nodes) add_all_on(node);
    if (obstacle) return give_up(obstacle);
    // No equation is concerned. An empty result, unlike a missing one, lets the run go on to place
    // the geometry.
    if (changed.empty()) return HXL3_linked_variables();
    HXL3_linked_variables tied = HXL3_find_linked_variables(changed);
    std::vector<std::pair<bool, double>> before;  // whether it was determined, and its value
    for (HXL3_variable_g_node* variable : tied.variables) {
      // The old flag and value are saved before the flag is cleared, so that propagation has to
      // determine every linked variable anew. The saved pairs have the same order as
      // tied.variables, and the loop below relies on that index.
      present_step_.bring(*variable);
      before.emplace_back(variable->is_determined, variable->value());
      variable->is_determined = false;
    }
    if (!HXL3_propagate_equations(tied.equations)) return give_up("equations contradict each other");
    const bool is_same_graph =
        system_.state == HXL3_driver_state::computed && node_lists_.unknown_g_nodes.is_empty();
    for (std::size_t i = 0; i < tied.variables.size(); ++i) {
      HXL3_variable_g_node& variable = *tied.variables[i];
      const bool is_determined = variable.is_determined, was_determined = before[i].first,
                 is_new = variable.list() == &node_lists_.unknown_g_nodes;
      // With the same graph, a variable must stay determined or stay undetermined. With another
      // graph, it must be determined now and have been so before or be new: an old variable that
      // becomes determined is an obstacle in both cases. The reason is noted without returning, so
      // an earlier place may still be tried while the plan strategies are shut out.
      if (is_same_graph ? is_determined != was_determined : !is_determined || !(was_determined || is_new))
        plan_obstacle_ = "equations determine other variables than before";
      HXL3_v_node* driven = variable.main_node();
      // The comparison is exact. A value that goes from 5 to 5 adds nothing, while 5 to 6 enters
      // the driven constraint among the changes, as if it had been changed directly.
      if (!driven || variable.value() == before[i].second) continue;
      if (HXL3_nodes_at(*driven).size() == 1) return give_up("an equation changes a value of fixed geometry");
      changes_.add(*driven);
    }
    return tied;
  }

  // --- Geometry ---

  using strategy = HXL3_strategy<changed_placement, std::optional<HXL3_linked_bodies>>;

  std::optional<HXL3_linked_bodies> place() {
    // A chosen mirror image rules this out, since it asks for a different place. So does a new
    // plan, for which extend_plan() tries to go back itself.
    constexpr strategy earlier_place = {
        "earlier place",
        [](const changed_placement& p) {
          return !p.system_.chirality.has_chosen() && !p.found_.has_new_plan;
        },
        [](changed_placement& p) { return p.system_.motion_history.go_back(p.changes_); }};
    // The two plan strategies exclude each other by has_new_plan, and both need a run without a
    // noted obstacle.
    constexpr strategy strategies[] = {
        earlier_place,
        {"construction plan",
         [](const changed_placement& p) { return !p.plan_obstacle_ && !p.found_.has_new_plan; },
         [](changed_placement& p) { return p.keep_outline(p.place_by_plan()); }},
        {"extended construction plan",
         [](const changed_placement& p) { return !p.plan_obstacle_ && p.found_.has_new_plan; },
         [](changed_placement& p) { return p.keep_outline(p.extend_plan()); }}};

    // Known mirror images belong to the present place and may not fit after a move. If one is
    // chosen, they are kept for go_to_chosen() to take over.
    if (!system_.chirality.has_chosen()) system_.chirality.mirror_places.clear();
    std::optional<HXL3_linked_bodies> moved;
    // All constraints may hold at an earlier place, also those that are in conflict now.
    if (!contradictions_.is_empty()) moved = HXL3_run_strategies({earlier_place}, *this);
    // This object lives until place() returns, so it spans the strategies and the loop that
    // reports the constraints left out. The first try above ran before it, with those constraints
    // still in.
    const HXL3_left_out left_out(contradictions_);
    if (!moved) moved = HXL3_run_strategies(strategies, *this);
    if (moved)
      for (HXL3_d_node& d : contradictions_.left_out()) moved->constraints.push_back(&d);
    return moved;
  }

  // Only values have changed.
  std::optional<HXL3_linked_bodies> place_by_plan() {
    const auto prepare = [this](HXL3_basic_g_node& node) { present_step_.bring_body(node); };
    // The chosen geometry jumps to its mirror image here, before any sides are read, so that
    // changed constraints read their sides at the new place.
    const std::vector<HXL3_g_node*> chosen = system_.chirality.go_to_chosen(prepare, changes_.are_none());
    // The mirrored geometry goes into a copy, because changes_ is shared with the caller and
    // shouldn't list it as a change.
    HXL3_changes all = changes_;
    for (HXL3_g_node* node : chosen) all.add(static_cast<HXL3_basic_g_node&>(*node));
    for (HXL3_basic_g_node* node : changes_.geometry()) read_sides_where_put(*node, plan_);
    const auto may_ask_for_other_side = [](const HXL3_d_node& d) {
      return d.half_space_of(*d.g_node_1()) || d.half_space_of(*d.g_node_2()) || !d.directions_in_sense();
    };
    for (HXL3_v_node* v : changes_.constraints())
      if (HXL3_d_node* d = v->as_d_node(); d && may_ask_for_other_side(*d)) HXL3_read_sides(*d);

    std::optional<HXL3_linked_bodies> moved = HXL3_follow_changes(plan_, all, chosen, prepare);
    const auto is_missed = [](const HXL3_d_node* d) {
      return !d->between_known && d->reported.current == HXL3_D_SOLVED && !d->is_satisfied();
    };
    // One constraint that was last reported as solved and fails now discards the result.
    // Constraints in another state, or between known geometry, don't stop it here.
    if (!moved || std::ranges::any_of(moved->constraints, is_missed)) return {};
    // Changed or mirrored geometry skips this step, since all also holds the chosen nodes. Only
    // changes of constraints alone get a sparse motion.
    if (all.geometry().empty()) HXL3_make_motion_sparse(system_, *moved);
    return moved;
  }

  // Constraints or geometry have come or gone: the bodies around them get new steps in the plan.
  std::optional<HXL3_linked_bodies> extend_plan() {
    // The invalidations come before invalid_bodies() is read, as those bodies define the part that
    // gets new steps.
    for (HXL3_v_node* v : changes_.constraints()) {
      if (HXL3_d_node* d = v->as_d_node()) plan_.invalidate_around(*d);
      if (HXL3_r_node* r = v->as_r_node()) system_.last_solution.invalidate(r->g_node());
    }
    for (HXL3_basic_g_node* node : changes_.geometry()) {
      system_.last_solution.invalidate(*node);
      if (HXL3_g_node* g = node->as_any_g_node()) system_.last_solution.invalidate_around(*g);
    }
    for (HXL3_basic_g_node& node : node_lists_.unknown_g_nodes) system_.last_solution.invalidate(node);

    const std::vector<HXL3_g_node*> bodies = plan_.invalid_bodies();
    HXL3_model_part part = part_around(bodies);
    // This refusal comes before anything is initialised or moved for the part.
    if (!is_self_contained(part))
      return give_up("equations, curves or surfaces take part in the new constraints");
    system_.evaluation.initialise_part(part);
    // Everything in the connected component may move for a new constraint.
    if (std::ranges::any_of(part.constraints,
                            [](const HXL3_d_node* d) { return HXL3_is_new_constraint(*d); }))
      present_step_.bring_all(node_lists_);
    HXL3_moved_start start(node_lists_);
    // An erased constraint may have been added again.
    const bool have_joined =
        system_.motion_history.go_back(changes_) || HXL3_join_new_parts(part.constraints, contradictions_);
    // Joining is tried only if going back fails, so both have failed here. With a known
    // contradiction, the new parts aren't called stuck.
    found_.are_new_parts_stuck = !have_joined && contradictions_.is_empty();
    std::erase_if(part.constraints, &HXL3_d_node::is_set_aside);  // what can't hold
    std::vector<HXL3_g_node*> moved = bodies;
    if (have_joined) {
      add_all_moved(node_lists_, moved);
      start.move_here();
      // Going back or joining may have moved geometry, so the part is initialised a second time at
      // its new place.
      system_.evaluation.initialise_part(part);
    }
    // Failure returns before the lists and the state change, so new geometry stays unknown. No
    // obstacle is noted, and run() gives its general reason.
    if (!HXL3_extend_plan(plan_, part)) return {};
    node_lists_.unknown_g_nodes.move_all_to(node_lists_.resolved_g_nodes);
    system_.state = HXL3_driver_state::computed;
    HXL3_linked_bodies placed{std::move(moved), part.constraints};
    // Where the plan leaves freedoms, making the motion sparse can name further bodies. They are
    // reported together with their constraints.
    if (plan_.has_underdetermined_steps())
      for (HXL3_g_node* body : HXL3_make_motion_sparse(system_, placed.bodies))
        placed.add_with_constraints(*body);
    return placed;
  }

  std::optional<HXL3_linked_bodies> keep_outline(std::optional<HXL3_linked_bodies> moved) {
    if (moved) HXL3_keep_outline(system_, *moved, !found_.has_new_plan);
    return moved;
  }

  // --- Whether that is a solution ---

  bool moves_listed(const HXL3_linked_bodies& moved) const {
    // Null entries and geometry without a free body don't count. A listed body may move if its
    // status is anything but under-defined.
    return std::ranges::any_of(listed_, [&moved](HXL3_g_node* node) {
      const HXL3_g_node* body = node ? HXL3_free_body_of(*node) : nullptr;
      return body && body->status.current == HXL3_G_UNDER_DEFINED &&
             std::ranges::count(moved.bodies, body) > 0;
    });
  }
  // The plan doesn't know constraints that contradict others. They may forbid a place nevertheless.
  bool leaves_unsatisfied() const {
    // If the changes aren't known, one unsatisfied contradiction is enough to refuse. Otherwise
    // only the changed constraints matter, and older conflicts may stay unsatisfied.
    if (!changes_.are_known()) return contradictions_.count_unsatisfied() > 0;
    return std::ranges::any_of(changes_.constraints(),
                               [this](HXL3_v_node* v) { return contradictions_.is_unsatisfied(*v); });
  }

  // Only bodies that the plan leaves undetermined are noted. A body enters once for each moved
  // constraint that it takes part in, so the list may repeat it.
  void judge_underdetermined_around(const HXL3_linked_bodies& moved) {
    std::vector<HXL3_g_node*> found;
    for (HXL3_d_node* d : moved.constraints)
      std::ranges::copy_if(HXL3_free_bodies_at(*d), std::back_inserter(found),
                           [this](const HXL3_g_node* body) { return !plan_.determines(*body); });
    system_.last_solution.note_changed_freedoms(found);
  }
  // Other geometry may be to blame for a known contradiction now.
  void judge_blamed() {
    for (HXL3_basic_g_node* node : contradictions_.find_geometry_anew())
      if (HXL3_g_node* body = node->as_any_g_node())
        system_.last_solution.note_changed_freedoms({body});
      else if (HXL3_variable_g_node* variable = node->as_variable_g_node())
        found_.moved.variables.push_back(variable);
  }

  HXL3_evaluated& found_;
  // This refers to found_.changes, so the caller also sees the driven constraints that
  // propagate_equations() adds.
  HXL3_changes& changes_;
  const HXL3_g_node_span listed_;
  // Why the last construction plan can't be followed; null when it can.
  const char* plan_obstacle_ =
      plan_.is_complete ? nullptr : "the last evaluation has made no construction plan";
};

}  // namespace

const char* HXL3_place_changed(HXL3_idimension_system& system, HXL3_evaluated& found,
                               HXL3_g_node_span listed) {
  const HXL3_timer timer("HXL3_idimension_system::follow_changes");
  return changed_placement(system, found, listed).run();
}
