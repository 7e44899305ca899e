#include "driver/local_evaluation.h"

#include <algorithm>
#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "driver/few_movers.h"
#include "driver/idimension_system.h"
#include "judge/contradictions.h"
#include "judge/verdicts.h"
#include "linked/kept_sides.h"
#include "model/frustum.h"
#include "nodes/each_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "order/outward_order.h"
#include "order/told_numbers.h"

namespace {

bool has_to_stay(const HXL3_linked_bodies& moved, HXL3_g_node_span staying) {
  return std::ranges::any_of(staying, [&moved](HXL3_g_node* node) {
    const HXL3_g_node* body = node ? HXL3_free_body_of(*node) : nullptr;
    return body && body->status.current == HXL3_G_UNDER_DEFINED && std::ranges::count(moved.bodies, body) > 0;
  });
}

// What was put elsewhere by hand has to find its place as if it were new there.
void ask_anew_where_put(const HXL3_changes& changes) {
  const std::unordered_set<const HXL3_v_node*> changed(changes.constraints().begin(),
                                                       changes.constraints().end());
  for (HXL3_basic_g_node* node : changes.geometry()) {
    const HXL3_g_node* const g = node->as_any_g_node();
    if (!g || !g->is_put_there || !HXL3_free_body_of(*node)) continue;
    HXL3_for_each_d_node_at(*g, [&changed](HXL3_d_node& d) {
      if (!changed.contains(&d)) d.has_held &= d.is_satisfied();
    });
  }
}

}  // namespace

std::optional<HXL3_local_evaluation::news> HXL3_local_evaluation::follow_changes(HXL3_evaluate_mode asked,
                                                                                 HXL3_g_node_span staying) {
  const HXL3_timer timer("HXL3_idimension_system::follow_changes");
  have_come_in_vain_ = false;
  take_in_members();
  news found{.is_new_graph = has_new_graph()};
  HXL3_changes changes = node_lists_.changes;
  if (found.is_new_graph || !changes.are_known()) system_.way_back.forget();
  ask_anew_where_put(changes);
  if (const auto motion = HXL3_frustum::HXL3_motion_of_all()) system_.way_back.go_along(*motion);
  const bool is_known = found.is_new_graph ? staying.empty() : is_graph_known();
  if (system_.mode != asked || !is_known) return {};
  // A move may have left what finds its place from here.
  if (system_.was_moved && contradictions_.count_unmet() > 0) return {};
  const bool has_changed = found.is_new_graph || !changes.are_none();
  const bool has_to_move = has_changed || system_.chirality.has_chosen();

  if (has_to_move) {
    bool keeps_order = outward_order_.is_known();
    const auto told = tell_numbers_anew(changes, keeps_order);
    if (!told) return {};
    std::optional<HXL3_linked_bodies> moved = place(changes, found.is_new_graph, keeps_order);
    if (!moved || has_to_stay(*moved, staying) || misses(changes)) return {};
    if (staying.empty() && system_.way_back.has_left_order()) return {};  // all is found anew from there
    // What contradicts itself may no longer do so after these changes.
    if (has_changed && !contradictions_.do_remain()) return {};
    found.moved = std::move(*moved);
    if (!contradictions_.newly_found().constraints.empty()) {
      system_.evaluation.find_reasons();  // others may be named then
      found.moved.add(contradictions_.newly_found());
    }
    // Where a new constraint between known ends meets them is told as well.
    for (HXL3_v_node* v : changes.constraints())
      if (HXL3_d_node* d = v->as_d_node(); d && d->between_known) found.moved.constraints.push_back(d);
    found.moved.numbers.insert(found.moved.numbers.end(), told->numbers.begin(), told->numbers.end());
    found.moved.equations = told->equations;
    system_.way_back.remember(found.moved.bodies);
    for (HXL3_basic_g_node* node : contradictions_.find_geometry_anew())
      if (HXL3_g_node* body = node->as_any_g_node())
        judge_later({body});
      else if (HXL3_variable_g_node* number = node->as_variable_g_node())
        found.moved.numbers.push_back(number);
  }
  judge(found, changes);
  contradictions_.remember();
  system_.was_moved = false;
  return found;
}

// What contradicts itself doesn't stand in the order, and may hold others.
bool HXL3_local_evaluation::misses(const HXL3_changes& changes) const {
  if (!changes.are_known()) return contradictions_.count_unmet() > 0;
  return std::ranges::any_of(changes.constraints(),
                             [this](HXL3_v_node* v) { return contradictions_.is_unmet(*v); });
}

// --- What has changed ---

bool HXL3_local_evaluation::is_graph_known() const {
  if (system_.state != HXL3_driver_state::computed) return false;
  return node_lists_.unknown_g_nodes.is_empty() && !node_lists_.resolved_g_nodes.is_empty();
}

void HXL3_local_evaluation::expect_any_change() {
  node_lists_.changes.lose_sight();
  system_.chirality.mirror_places.clear();
}

void HXL3_local_evaluation::judge_later(const std::vector<HXL3_g_node*>& bodies) {
  unjudged_.insert(unjudged_.end(), bodies.begin(), bodies.end());
}

// Where equations have changed, or come and go. Answers all numbers that hang together with them, and notes
// what those drive that have changed. Where others are told now than before, the order doesn't hold any more.
std::optional<HXL3_tied_numbers> HXL3_local_evaluation::tell_numbers_anew(HXL3_changes& changes,
                                                                          bool& keeps_order) {
  std::vector<HXL3_e_node*> changed;
  bool can_follow = true;
  const auto add_all_on = [&](HXL3_basic_g_node& node) {
    HXL3_variable_g_node* number = node.as_variable_g_node();
    if (!number) return;
    const std::size_t before = changed.size();
    for (const HXL3_cf_node& link : number->links)
      if (HXL3_e_node* e = link.partner.as_e_node()) changed.push_back(e);
    can_follow &= changed.size() > before;
  };
  for (HXL3_v_node* v : changes.constraints())
    if (HXL3_e_node* e = v->as_e_node()) changed.push_back(e);
  // What a number reads off known geometry is read again only when all is evaluated.
  const auto is_followed = [](HXL3_d_node& d) { return !d.variable_link || !HXL3_free_bodies_at(d).empty(); };
  for (HXL3_basic_g_node* node : changes.geometry()) {
    add_all_on(*node);
    if (const HXL3_g_node* g = node->as_any_g_node())
      HXL3_for_each_d_node_at(*g, [&](HXL3_d_node& d) { can_follow &= is_followed(d); });
  }
  for (HXL3_basic_g_node& node : node_lists_.unknown_g_nodes) add_all_on(node);
  if (!can_follow) return {};
  if (changed.empty()) return HXL3_tied_numbers();
  HXL3_tied_numbers tied = HXL3_find_tied_numbers(changed);
  std::vector<std::pair<bool, double>> before;  // whether it was told, and which number
  for (HXL3_variable_g_node* number : tied.numbers) {
    present_step_.bring(*number);
    before.emplace_back(number->is_told, number->value());
    number->is_told = false;
  }
  if (!HXL3_find_told_numbers(tied.equations)) return {};
  const bool is_same_graph =
      system_.state == HXL3_driver_state::computed && node_lists_.unknown_g_nodes.is_empty();
  for (std::size_t i = 0; i < tied.numbers.size(); ++i) {
    HXL3_variable_g_node& number = *tied.numbers[i];
    const bool is_told = number.is_told, was_told = before[i].first,
               is_new = number.list() == &node_lists_.unknown_g_nodes;
    keeps_order &= is_same_graph ? is_told == was_told : is_told && (was_told || is_new);
    HXL3_v_node* driven = number.main_node();
    if (!driven || number.value() == before[i].second) continue;
    if (HXL3_nodes_at(*driven).size() == 1) return {};  // known geometry can't follow
    changes.note(*driven);
  }
  return tied;
}

// --- Where it goes ---

// As if what contradicts itself weren't asked for; but that goes along, and tells where it ends.
std::optional<HXL3_linked_bodies> HXL3_local_evaluation::place(const HXL3_changes& changes, bool is_new_graph,
                                                               bool keeps_order) {
  std::optional<HXL3_linked_bodies> moved;
  const bool may_go_back = !system_.chirality.has_chosen();
  if (may_go_back) system_.chirality.mirror_places.clear();
  // Best to where what contradicted itself held as well.
  if (may_go_back && !contradictions_.is_empty()) moved = system_.way_back.go(changes);
  contradictions_.take_out();
  if (may_go_back && !moved) moved = system_.way_back.go(changes);
  if (!moved && keeps_order) moved = is_new_graph ? place_open(changes) : place_in_order(changes);
  if (moved)
    for (HXL3_d_node& d : contradictions_.left_out()) moved->constraints.push_back(&d);
  contradictions_.put_back();
  return moved;
}

namespace {

// What the application has moved across others that stand belongs there now. Who hangs on it goes along with
// it, unless all holds as it was put there.
void read_sides_anew(HXL3_basic_g_node& node, const HXL3_outward_order& order) {
  HXL3_g_node* g = node.as_any_g_node();
  const HXL3_g_node* const body = g && g->is_put_there ? HXL3_free_body_of(*g) : nullptr;
  if (!body) return;
  const std::span<HXL3_d_node* const> own = order.held_by(*body);
  for (const HXL3_h_node& half : g->h_nodes) {
    HXL3_d_node& d = half.d_node();
    HXL3_kept_sides before;
    before.keep(d);
    HXL3_read_sides(d);
    if (std::ranges::count(own, &d) == 0 && !d.is_satisfied()) before.restore();
  }
}

}  // namespace

std::optional<HXL3_linked_bodies> HXL3_local_evaluation::place_in_order(const HXL3_changes& changes) {
  const auto prepare = [this](HXL3_basic_g_node& node) { present_step_.bring_body(node); };
  const std::vector<HXL3_g_node*> led = system_.chirality.go_to_chosen(prepare, changes.are_none());
  HXL3_changes all = changes;
  for (HXL3_g_node* node : led) all.note(static_cast<HXL3_basic_g_node&>(*node));
  for (HXL3_basic_g_node* node : changes.geometry()) read_sides_anew(*node, outward_order_);
  for (HXL3_v_node* v : changes.constraints())  // the application may ask for the other side
    if (HXL3_d_node* d = v->as_d_node();
        d && (d->half_space_of(*d->g_node_1()) || d->half_space_of(*d->g_node_2())))
      HXL3_read_sides(*d);

  std::optional<HXL3_linked_bodies> moved = outward_order_.follow(all, prepare);
  const auto is_missed = [](const HXL3_d_node* d) {
    return !d->between_known && d->reported.current == HXL3_D_SOLVED && !d->is_satisfied();
  };
  if (!moved || std::ranges::any_of(moved->constraints, is_missed)) return {};
  if (all.geometry().empty()) HXL3_let_few_move(system_, *moved);
  for (HXL3_g_node* node : led)
    if (std::ranges::find(moved->bodies, node) == moved->bodies.end()) moved->add_with_constraints(*node);
  return moved;
}

// --- What has become of it ---

namespace {

// With those whose geometry has changed or that are held to such, though they needn't move for it.
HXL3_linked_bodies concerned_by(const HXL3_changes& changes, const HXL3_linked_bodies& moved) {
  HXL3_linked_bodies all = moved;
  std::unordered_set<const HXL3_g_node*> seen(moved.bodies.begin(), moved.bodies.end());
  const auto enter = [&](HXL3_g_node* body) {
    if (body && seen.insert(body).second) all.bodies.push_back(body);
  };
  for (HXL3_basic_g_node* node : changes.geometry()) {
    enter(HXL3_free_body_of(*node));
    if (HXL3_g_node* g = node->as_any_g_node())
      for (const HXL3_h_node& half : g->h_nodes)
        std::ranges::for_each(HXL3_free_bodies_at(half.d_node()), enter);
  }
  return all;
}

// What touches a point is held there, and what looks along an axis can't go round it.
bool takes_more_at_this_value(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  double value = 0.0;
  return d && d->stated_value(value) && d->brings_together(value);
}

}  // namespace

void HXL3_local_evaluation::judge(news& found, const HXL3_changes& changes) {
  const std::vector<HXL3_g_node*> unjudged = std::exchange(unjudged_, {});
  const bool has_moved = !found.moved.bodies.empty() || !changes.are_none();
  if (!found.is_new_graph && !has_moved && unjudged.empty()) return;
  HXL3_linked_bodies concerned = concerned_by(changes, found.moved);
  // A value can free what was only held by touching others, and lock a linkage that only moved for its
  // proportions. And of a rigid set that can move, other members may stay now.
  const auto may_move_otherwise = [this](const HXL3_g_node* body) {
    return !outward_order_.holds(*body) &&
           (body->status.current == HXL3_G_WELL_DEFINED || body->type == HXL3_g_node_type::set ||
            outward_order_.is_in_closed_group(*body));
  };
  const bool are_freedoms_known = !found.is_new_graph && unjudged.empty() &&
                                  std::ranges::none_of(concerned.bodies, may_move_otherwise) &&
                                  std::ranges::none_of(changes.constraints(), takes_more_at_this_value);
  concerned.bodies.insert(concerned.bodies.end(), unjudged.begin(), unjudged.end());
  const bool are_others_known = changes.are_known();
  if (are_others_known && are_freedoms_known) return;
  if (are_others_known && outward_order_.is_known())
    if (auto judged = judge_around(concerned, found.is_new_graph)) {
      found.judged = std::move(*judged);
      return;
    }
  present_step_.bring_all(node_lists_);
  outward_order_.settle();
  system_.evaluation.judge();
  found.concerns_all = true;
}

static bool ends_on_evaluated(const HXL3_d_node& d) {
  return d.g_node_1()->has_type(HXL3_kinds_seen::evaluated) ||
         d.g_node_2()->has_type(HXL3_kinds_seen::evaluated);
}

bool HXL3_local_evaluation::can_be_judged_alone(HXL3_v_node& v) {
  const HXL3_d_node* d = v.as_d_node();
  return !v.as_e_node() && (!v.variable_link || v.variable_node()->is_told) && (!d || !ends_on_evaluated(*d));
}

// These, and what can still move in another way for them. In a new graph that is all that can move and hangs
// together with them.
std::optional<std::vector<HXL3_linked_nodes>> HXL3_local_evaluation::judge_around(
    const HXL3_linked_bodies& concerned, bool is_new_graph) {
  const auto is_held = [this](HXL3_basic_g_node& node) { return outward_order_.knows(node); };
  const auto hanging = is_new_graph ? std::nullopt : outward_order_.who_hangs_with(concerned.bodies);
  const auto is_judged = [&](HXL3_basic_g_node* node) {
    const HXL3_g_node* body = node->as_any_g_node();
    return !body || is_held(*node) || hanging->contains(body);
  };
  const auto does_count = [&](HXL3_v_node* v) {
    return (!hanging || std::ranges::all_of(HXL3_nodes_at(*v), is_judged)) && v->is_satisfied();
  };
  std::vector<HXL3_linked_nodes> parts =
      HXL3_find_connected_components(concerned.bodies, is_held, does_count);
  std::unordered_set<const void*> known;
  for (const HXL3_linked_nodes& part : parts) {
    if (!std::ranges::all_of(part.constraints, [](HXL3_v_node* v) { return can_be_judged_alone(*v); }))
      return {};
    known.insert(part.nodes.begin(), part.nodes.end());
    known.insert(part.constraints.begin(), part.constraints.end());
  }
  HXL3_linked_nodes held, alone, told;
  const auto add = [&known](auto& to, auto* node) {
    if (known.insert(node).second) to.push_back(node);
  };
  for (HXL3_g_node* body : concerned.bodies)
    add(is_held(*body) ? held.nodes : alone.nodes, static_cast<HXL3_basic_g_node*>(body));
  for (HXL3_d_node* d : concerned.constraints)
    if (!d->between_known) add(held.constraints, static_cast<HXL3_v_node*>(d));
  HXL3_for_each_moving(concerned, [&](HXL3_g_node& node) {
    for (HXL3_hr_node& entry : node.radius_entries)
      if (!entry.r_node.between_known) add(held.constraints, static_cast<HXL3_v_node*>(&entry.r_node));
  });
  for (HXL3_variable_g_node* number : concerned.numbers)
    add(told.nodes, static_cast<HXL3_basic_g_node*>(number));
  for (HXL3_e_node* e : concerned.equations) add(told.constraints, static_cast<HXL3_v_node*>(e));
  for (HXL3_linked_nodes* part : {&held, &alone, &told}) parts.push_back(std::move(*part));

  for (const HXL3_linked_nodes& part : parts) {
    for (HXL3_basic_g_node* node : part.nodes) {
      present_step_.bring_body(*node);
      if (const HXL3_g_node* body = node->as_any_g_node()) outward_order_.settle(*body);
    }
    for (HXL3_v_node* v : part.constraints) present_step_.bring(*v);
    HXL3_judge(part, node_lists_, contradictions_);
  }
  return parts;
}

// --- What the application hears ---

namespace {

void report_statuses(const HXL3_linked_nodes& part) {
  constexpr HXL3_undo_mode since = HXL3_UNDO_TO_PREVIOUS;
  for (HXL3_basic_g_node* node : part.nodes) {
    node->report_status(since);
    if (const HXL3_set_g_node* set = node->as_set_g_node())
      for (HXL3_si_node& entry : set->member_list) entry.member.report_status(since);
  }
  for (HXL3_v_node* v : part.constraints) v->report_status(since);
}

}  // namespace

void HXL3_local_evaluation::tell(const news& found) {
  if (found.concerns_all) return system_.evaluation.output_results();
  // Only the application knows where its curves and surfaces are: constraints may hold elsewhere on them now.
  if (node_lists_.seen.has_geometry(HXL3_kinds_seen::evaluated))
    for (HXL3_d_node& d : node_lists_.d_nodes) {
      if (d.is_internal() || !ends_on_evaluated(d)) continue;
      d.move_help_points();
      d.output_help_points();
    }
  output_moved(found.moved);
  for (const HXL3_linked_nodes& part : found.judged) report_statuses(part);
  node_lists_.changes.watch();
  system_.output_statistics();
}

void HXL3_local_evaluation::output_moved(const HXL3_linked_bodies& moved) {
  for (HXL3_d_node* d : moved.constraints) d->move_help_points();
  for (HXL3_d_node* d : moved.constraints) d->output_help_points();
  HXL3_for_each_moving(moved, [](HXL3_g_node& node) { node.output_to_application(); });
  for (HXL3_variable_g_node* number : moved.numbers) number->output_to_application();
}
