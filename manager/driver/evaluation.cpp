#include <algorithm>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "drag/drag_data.h"
#include "driver/chirality.h"
#include "driver/few_movers.h"
#include "driver/idimension_system.h"
#include "driver/later_start.h"
#include "driver/newcomers.h"
#include "foundation/undoable.h"
#include "judge/contradictions.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/creation_order.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/motion_within_set.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "nodes/spline_g_node.h"
#include "order/outward_order.h"
#include "place/motion_reduction.h"
#include "place/soft_references.h"

// An evaluation follows what has changed, if it can (local_evaluation.cpp). Else it resets all, places it and
// judges it (computation.cpp).

void HXL3_evaluation::evaluate(HXL3_g_node_span listed, HXL3_evaluate_mode asked) {
  const HXL3_timer timer("HXL3_idimension_system::evaluate");
  system_.chirality.mirror_places.clear();  // it begins with where geometry stands
  system_.drag.end();
  present_step_.begin_history();
  const HXL3_changes& changes = node_lists_.changes;
  // What a standard evaluation has left unsolved contradicts itself, and has no place in any other mode.
  const bool is_as_left = changes.are_none() && system_.mode == HXL3_EVALUATE_STANDARD;
  if (!listed.empty() || !follow_changes(is_as_left ? HXL3_EVALUATE_STANDARD : asked))
    evaluate_anew(listed, asked);
}

// None when it takes more than that.
std::optional<HXL3_solve_type> HXL3_evaluation::follow_changes(HXL3_evaluate_mode asked,
                                                               HXL3_g_node_span staying) {
  const auto found = system_.local_evaluation.follow_changes(asked, staying);
  if (!found) return {};
  system_.local_evaluation.tell(*found);
  return found->is_new_graph ? HXL3_FULL : HXL3_INCREMENTAL;
}

void HXL3_evaluation::evaluate_anew(HXL3_g_node_span listed, HXL3_evaluate_mode asked) {
  {
    HXL3_later_start start(node_lists_);
    // Where others have followed a change, what contradicted it may hold as well; or all have gone back.
    const bool may_all_hold = !contradictions_.is_empty() || system_.way_back.has_left_order();
    if (listed.empty() && system_.is_computed() && may_all_hold && HXL3_do_all_hold(node_lists_))
      start.go_on();
    reset();
    HXL3_restore_creation_order(node_lists_);
    system_.mode = asked;
    resolve(listed);
  }
  compute();  // also without anything to solve: the application gets its statuses
}

void HXL3_evaluation::resolve(HXL3_g_node_span listed) {
  const HXL3_timer timer("HXL3_idimension_system::resolve");
  contradictions_.forget();
  HXL3_later_start start(node_lists_);
  if (goes_outwards(listed) && !system_.local_evaluation.have_come_in_vain() && let_newcomers_come())
    start.go_on();
  place_what_can_hold(listed);
  if (outward_order_.is_known() && outward_order_.leaves_any_loose())
    HXL3_let_few_move(system_, free_bodies());
  choose_among_places(listed);
  find_reasons();
}

// What holds leaves many open, in most models.
void HXL3_evaluation::choose_among_places(HXL3_g_node_span listed) {
  const bool do_all_share = system_.mode == HXL3_EVALUATE_RELAXATION;
  if (!do_all_share && listed.empty()) return;
  for (const HXL3_linked_nodes& nodes :
       HXL3_find_connected_components(node_lists_, {}, &HXL3_v_node::is_satisfied)) {
    const HXL3_linked_bodies group = nodes.with_numbers();
    if (do_all_share) HXL3_share_motion(group);
    std::vector<HXL3_g_node*> references;
    for (HXL3_g_node* each : listed)
      if (HXL3_g_node* body = each ? HXL3_free_body_of(*each) : nullptr;
          std::ranges::count(group.bodies, body) > 0 && std::ranges::count(references, body) == 0)
        references.push_back(body);
    HXL3_apply_soft_references(group, references);
  }
}

namespace {

// Then the younger one comes to the older.
bool are_first_two_parts(const HXL3_node_lists& lists) {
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

bool has_stood(const HXL3_node_lists& lists) {
  for (HXL3_basic_g_node& node : lists.unknown_g_nodes)
    if (!node.status.is_new() && HXL3_free_body_of(node)) return true;
  return false;
}

bool is_newly_driven(const HXL3_d_node& d) {
  return !d.between_known && d.reported.is_new() && d.variable_link;
}

// None where there are more than so many.
std::vector<HXL3_d_node*> find_unmet(const HXL3_node_lists& lists, std::size_t most) {
  std::vector<HXL3_d_node*> found;
  for (HXL3_d_node& d : lists.d_nodes) {
    if ((!d.between_known && !d.is_satisfied()) || is_newly_driven(d)) found.push_back(&d);
    if (found.size() > most) return {};
  }
  return found;
}

// A value that an equation drives is what it tells where all other numbers stay.
void tell_value(HXL3_d_node& mate) {
  if (!is_newly_driven(mate)) return;
  HXL3_variable_g_node& number = *mate.variable_node();
  const auto is_new = [&number](const HXL3_cf_node* link) {
    const HXL3_v_node* const driven = link->variable().main_node();
    return &link->variable() != &number && driven && driven->reported.is_new();
  };
  for (HXL3_cf_node& link : number.links) {
    const HXL3_e_node* const e = link.partner.as_e_node();
    double x = 0.0;
    if (!e || std::ranges::any_of(e->links(), is_new) || !e->value_for(&link, x)) continue;
    if (x < 0.0 && number.is_length()) continue;
    number.set_value(x);
    number.is_told = true;
  }
}

}  // namespace

// To those that stand, which stay. False when nobody has come: all may be new, or something would contradict
// itself there. Where nobody was tried elsewhere, all stays prepared.
bool HXL3_evaluation::let_newcomers_come() {
  reset();  // what the manager has made for itself ends
  const bool do_others_stand = has_stood(node_lists_), are_two = are_first_two_parts(node_lists_);
  initialise_graph();
  std::vector<HXL3_d_node*> mates =
      find_unmet(node_lists_, do_others_stand || are_two ? HXL3_most_new_mates : 1);
  if (mates.empty()) return false;
  const bool is_single = mates.size() == 1;
  const bool is_any_told =
      std::ranges::any_of(mates, [](const HXL3_d_node* mate) { return is_newly_driven(*mate); });
  std::ranges::for_each(mates, [](HXL3_d_node* mate) { tell_value(*mate); });
  std::erase_if(mates, [](const HXL3_d_node* d) { return d->is_set_aside() || d->is_satisfied(); });
  bool have_come = false;
  if (do_others_stand) {
    have_come = HXL3_let_newcomers_come(mates, contradictions_);
  } else {
    // In a new model, a single one that doesn't hold is mostly wrong.
    if (is_single) mates = HXL3_find_new_mates(mates, contradictions_);
    if (!is_any_told && (!are_two || mates.empty())) return false;
    have_come = are_two && HXL3_let_newcomers_come(std::move(mates));
  }
  reset();
  return have_come;
}

// What contradicts itself is found where it has no place, and then it doesn't hold up the others.
void HXL3_evaluation::place_what_can_hold(HXL3_g_node_span listed) {
  constexpr int most_looks = 10;
  std::optional<HXL3_kept_state> reached;  // by looking for what contradicts itself
  for (int i = 0; i < most_looks; ++i) {
    resolve_geometries(listed, reached);
    if (contradictions_.count_unmet() == 0) return;
    const HXL3_kept_state placed(all_free());
    reset();
    prepare();
    const bool has_found = contradictions_.search(placed);
    reached.emplace(all_free());
    if (!has_found) break;
    reset();
  }
  find_order_from_here(listed);
  contradictions_.put_back();
}

// Outwards as far as that leads, and the others all at once, or else where they were found before. What is
// proven to contradict itself keeps others from their places: these go outwards without it, before any
// search.
void HXL3_evaluation::resolve_geometries(HXL3_g_node_span listed,
                                         const std::optional<HXL3_kept_state>& reached) {
  const auto stands = [&](HXL3_basic_g_node& node) {
    const auto is_its = [&node](HXL3_g_node* each) { return each && HXL3_free_body_of(*each) == &node; };
    return outward_order_.knows(node) || std::ranges::any_of(listed, is_its);
  };
  bool are_placed = place_outwards(listed);
  if (!are_placed && !reached && !place_together(stands, true, &contradictions_)) {
    reset();
    are_placed = place_outwards(listed);
    if (!are_placed) place_together(stands);
  }
  if (reached && !are_placed) {
    place_together(stands, false);
    if (contradictions_.count_unmet() > 0) reached->put_back();
  }
  if (!are_placed) find_order_from_here(listed);
  contradictions_.put_back();
}

// From the start. False when not all have found their places so.
bool HXL3_evaluation::place_outwards(HXL3_g_node_span listed) {
  if (system_.state != HXL3_driver_state::prepared) reset();
  prepare();
  if (node_lists_.seen.has_help_points()) start_pass();  // where constraints end on curves and surfaces
  return goes_outwards(listed) && outward_order_.place(node_lists_);
}

bool HXL3_evaluation::goes_outwards(HXL3_g_node_span listed) const {
  return listed.empty() && system_.mode == HXL3_EVALUATE_STANDARD && !system_.p3_set &&
         !system_.drag.goes_on();
}

void HXL3_evaluation::find_order_from_here(HXL3_g_node_span listed) {
  if (goes_outwards(listed) && contradictions_.count_unmet() == 0) {
    const HXL3_kept_places found({free_bodies()});
    if (!outward_order_.place(node_lists_)) found.put_back();
  }
  if (outward_order_.is_known()) return;
  outward_order_.forget();
  system_.preproc = {};
}

// Where a hand or a move has led since, that is no longer the last evaluation's.
HXL3_solve_type HXL3_evaluation::with_known_order() const {
  const bool was_led = system_.state == HXL3_driver_state::dragged ||
                       system_.state == HXL3_driver_state::drag_undone || system_.was_moved;
  return was_led ? HXL3_FULL : HXL3_INCREMENTAL;
}

// What has no place any more is looked at afresh: the reason has to be the same that a first evaluation would
// find.
HXL3_solve_type HXL3_evaluation::re_evaluate(HXL3_g_node_span listed, HXL3_evaluate_mode asked) {
  const HXL3_timer timer("HXL3_idimension_system::re_evaluate");
  begin_step();
  const HXL3_solve_type as_before = with_known_order();
  system_.drag.end();
  if (const auto type = follow_changes(asked, listed)) return std::min(*type, as_before);
  if (!rests_without_geometry()) evaluate_anew(listed, asked);
  return HXL3_FULL;
}

bool HXL3_evaluation::rests_without_geometry() const {
  return system_.is_computed() && node_lists_.unknown_g_nodes.is_empty() &&
         node_lists_.resolved_g_nodes.is_empty();
}

// --- Reset ---

namespace {

bool has_internal(const auto& nodes) {
  for (const auto& node : nodes)
    if (node.is_internal()) return true;
  return false;
}

// Ending one may end others.
template <typename List>
void destroy_internal(List& nodes) {
  if (!has_internal(nodes)) return;
  List rest;
  nodes.move_all_to(rest);
  while (auto* node = rest.first()) node->is_internal() ? node->destroy() : node->move_to_list(&nodes);
}

}  // namespace

void HXL3_evaluation::reset(bool force) {
  system_.local_evaluation.expect_any_change();
  for (HXL3_set_g_node* set : node_lists_.determined_sets) set->is_itself_fixed = false;
  node_lists_.determined_sets.clear();
  if (system_.state == HXL3_driver_state::reset && !force) return;

  if (system_.state != HXL3_driver_state::prepared && !outward_order_.is_known()) ask_all_again();
  system_.local_evaluation.forget_unjudged();
  outward_order_.forget();
  contradictions_.put_back();
  destroy_internal(node_lists_.d_nodes);
  destroy_internal(node_lists_.r_nodes);
  reset_constraints();
  system_.drag.forget();

  HXL3_g_node_list all(&node_lists_);
  node_lists_.resolved_g_nodes.move_all_to(all);
  node_lists_.unknown_g_nodes.move_all_to(all);
  while (HXL3_basic_g_node* node = all.first()) {
    node->move_to_list(&node_lists_.unknown_g_nodes);
    if (node != system_.p3_set) node->erase_auxiliary();
  }

  system_.state = HXL3_driver_state::reset;
}

void HXL3_evaluation::ask_all_again() {
  node_lists_.answers_about_geometry.forget_all();
  node_lists_.answers_about_dimensions.forget_all();
}

// Back to where the application has put them. What lies between known geometry was left alone.
void HXL3_evaluation::reset_constraints() {
  for (HXL3_d_node& d : node_lists_.d_nodes) {
    if (!d.between_known) d.restore_set_aside();
  }
}

// --- Prepare ---

// What the application has asked for, and what a flexible curve follows. Where newcomers were looked for,
// most is prepared.
void HXL3_evaluation::prepare() {
  const HXL3_timer timer("HXL3_idimension_system::prepare");
  system_.was_moved = false;
  if (system_.state != HXL3_driver_state::prepared) initialise_graph();
  if (node_lists_.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::spline_curve)))
    for (HXL3_basic_g_node& node : node_lists_.unknown_g_nodes)
      if (HXL3_spline_g_node* spline = node.as_spline_g_node()) spline->make_solving_structure();
}

// Takes all nodes to the start of an evaluation: geometry first, since constraints ask whether it is known.
// Each is brought into the present step as it is reached: a large model isn't fetched from memory once more.
void HXL3_evaluation::initialise_graph() {
  const HXL3_timer timer("HXL3_idimension_system::initialise_graph");
  system_.state = HXL3_driver_state::prepared;
  system_.statistics = {};
  if (system_.p3_set) system_.p3_set->move_to_back();

  std::vector<HXL3_set_g_node*> sets;
  node_lists_.bounding_box.clear();
  for (HXL3_basic_g_node& node : node_lists_.unknown_g_nodes) {
    present_step_.bring(node);
    if (HXL3_set_g_node* set = node.as_set_g_node()) sets.push_back(set);
    HXL3_g_node* g = node.as_g_node();
    if (!g) continue;
    g->reset();
    for (HXL3_p_node& parameter : g->p_nodes)
      if (parameter.is_fixed()) parameter.hold_parameter();
    g->geometry->add_to_size(node_lists_.bounding_box);
  }
  for (HXL3_set_g_node* set : sets) set->reset();

  // All stays on its side of what has moved within its set.
  std::optional<HXL3_places_before> before(std::in_place);
  system_.preproc = {};
  for (HXL3_d_node& d : node_lists_.d_nodes) {
    present_step_.bring(d);
    system_.preproc.planes.note(d);
  }
  for (HXL3_d_node& d : node_lists_.d_nodes)
    if (d.between_known)
      d.refresh_between_known();
    else
      d.reset();
  for (HXL3_r_node& r : node_lists_.r_nodes) {
    present_step_.bring(r);
    if (!r.between_known) r.reset();
  }
  if (node_lists_.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::variable)))
    for (HXL3_basic_g_node& node : node_lists_.unknown_g_nodes)
      if (node.as_variable_g_node()) node.reset();
  for (HXL3_e_node& e : node_lists_.e_nodes) {
    present_step_.bring(e);
    e.reset();
  }
  present_step_.forget();
  before.reset();

  hold_determined_sets();
  contradictions_.take_out();
  if (!contradictions_.is_empty()) HXL3_restart_preproc();
  adapt_tolerance();
}

// Rounding errors grow with the distance from the origin. But what holds within the resolution holds also for
// those who have lost a part of it far away.
void HXL3_evaluation::adapt_tolerance() {
  HXL3_globals& settings = HXL3_current_globals();
  settings.reset_numeric_length_tolerance();
  const double farthest = node_lists_.bounding_box.greatest_coordinate();
  if (farthest > settings.linear_resolution)
    settings.numeric_length_tolerance = std::min(5.0 * HXL3_singular * farthest, settings.linear_resolution);
}

// --- Undo ---

namespace {

// What is fixed now stays in an undo, and its body with it. Once it is free again, it goes back with the
// others.
class staying_geometry {
 public:
  explicit staying_geometry(HXL3_node_lists& lists) {
    HXL3_for_each_g_node(lists, [this](HXL3_basic_g_node& node) {
      HXL3_g_node* const g = node.as_any_g_node();
      if (!g || g->rigid_set() || !(g->is_fixed() || HXL3_has_fixed_member(g))) return;
      HXL3_for_each_in_body(*g, [this](HXL3_g_node& each) { places_.emplace_back(&each, *each.geometry); });
    });
  }
  void put_back() const {
    for (const auto& [node, place] : places_) static_cast<HXL3_undoable_transform&>(*node->geometry) = place;
  }

 private:
  std::vector<std::pair<HXL3_g_node*, HXL3_undoable_transform>> places_;
};

}  // namespace

// What the last evaluation has found counts again until the next one judges. Where there is nothing to do,
// all stays undone.
bool HXL3_evaluation::begin_step() {
  if (!present_step_.was_undone() || rests_without_geometry()) {
    present_step_.open();
    return false;
  }
  present_step_.open_after_undo(node_lists_);
  swap_statuses(HXL3_UNDO_TO_INITIAL);
  if (system_.stays_undone()) system_.state = undone_state();
  return true;
}

void HXL3_evaluation::begin_history() { present_step_.begin_history(); }

void HXL3_evaluation::undo_evaluation(HXL3_undo_mode undo_mode) {
  if (system_.stays_undone() && undo_mode == HXL3_UNDO_TO_PREVIOUS) return;
  if (undo_mode == HXL3_UNDO_TO_PREVIOUS && system_.drag.undo_step()) return;
  system_.building.update_cache();
  present_step_.bring_all(node_lists_);
  const staying_geometry staying(node_lists_);
  const auto undo_all = [&](auto undo) {
    HXL3_for_each_g_node(node_lists_, undo);
    staying.put_back();
    HXL3_for_each_v_node(node_lists_, undo);
  };
  std::unordered_set<const HXL3_d_node*> held;
  for (const HXL3_d_node& d : node_lists_.d_nodes)
    if (!d.between_known && d.is_satisfied()) held.insert(&d);
  switch (undo_mode) {
    case HXL3_UNDO_TO_INITIAL:
      undo_all([](auto& node) { node.undo_to_initial(); });
      swap_statuses(HXL3_UNDO_TO_INITIAL);
      present_step_.note_undo();
      system_.state = undone_state();
      break;
    case HXL3_UNDO_TO_PREVIOUS: undo_all([](auto& node) { node.undo_to_previous(); }); break;
  }
  // The shape of these follows other geometry.
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) {
    HXL3_g_node* g = node.as_g_node();
    if (g && (g->is_first_of_dependence() || g->is_spline_g_node())) g->rebuild_geometry();
  });
  // What has held until now is as good as new where it no longer does: its value isn't wrong.
  for (HXL3_d_node& d : node_lists_.d_nodes)
    if (!d.between_known) d.has_held = d.is_satisfied() || (d.has_held && !held.contains(&d));
  // Values stay as they were changed, and needn't hold where all stands now.
  HXL3_for_each_v_node(node_lists_, [](HXL3_v_node& v) {
    if (v.reported.current == HXL3_D_SOLVED && !v.is_satisfied()) v.reported.current = HXL3_D_UNKNOWN;
  });
  output_statuses(undo_mode);
  system_.local_evaluation.expect_any_change();
}

// A second undo takes back the first.
HXL3_driver_state HXL3_evaluation::undone_state() const {
  switch (system_.state) {
    case HXL3_driver_state::computed: return HXL3_driver_state::undone;
    case HXL3_driver_state::undone: return HXL3_driver_state::computed;
    case HXL3_driver_state::drag_undone: return HXL3_driver_state::dragged;
    default: return HXL3_driver_state::drag_undone;
  }
}

void HXL3_evaluation::swap_statuses(HXL3_undo_mode which) {
  HXL3_for_each_g_node(node_lists_, [which](HXL3_basic_g_node& node) { node.swap_status(which); });
  const auto swap = [which](HXL3_v_node& node) {
    if (!node.between_known) node.reported.swap(which);
  };
  HXL3_for_each_v_node(node_lists_, swap);
}
