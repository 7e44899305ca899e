#include "judge/contradictions.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <limits>
#include <numeric>
#include <ranges>
#include <tuple>
#include <unordered_set>
#include <utility>

#include "decompose/linked_blocks.h"
#include "foundation/timer.h"
#include "foundation/tolerance.h"
#include "foundation/undoable.h"
#include "judge/certain_contradiction.h"
#include "judge/conditions.h"
#include "judge/impossible_few.h"
#include "judge/opposed_constraints.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "model/frustum.h"
#include "nodes/creation_order.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "preproc/line_up.h"
#include "preproc/parallel_registry.h"
#include "preproc/preproc.h"

namespace {

constexpr std::size_t most_searched = 5;  // of those that don't hold

bool contains(const auto& nodes, const auto* node) { return std::ranges::find(nodes, node) != nodes.end(); }

bool has_value(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  return !d || !(d->is_logical() || d->is_dimension(HXL3_EQUAL_PARAMETER));
}

bool say_the_same(HXL3_v_node& a, HXL3_v_node& b) {
  if (const HXL3_r_node* r = a.as_r_node(), *other = b.as_r_node(); r && other)
    return &r->g_node() == &other->g_node() &&
           HXL3_equal_lengths(r->required_value(), other->required_value());
  return a.as_d_node() && b.as_d_node() && HXL3_say_the_same(*a.as_d_node(), *b.as_d_node());
}

// In the order of the geometry that they join. Equations come last.
std::tuple<int, int, int, int> place_of(HXL3_v_node* v) {
  if (const HXL3_d_node* d = v->as_d_node()) return HXL3_place_in_order(*d);
  const HXL3_r_node* r = v->as_r_node();
  const int on = r ? r->g_node().number : std::numeric_limits<int>::max();
  return {on, on, 0, v->number};
}

// The newest is asked first: mostly that is wrong.
void put_in_order(HXL3_linked_nodes& linked) {
  std::ranges::sort(linked.constraints, std::greater(), place_of);
  std::ranges::sort(linked.nodes, {}, &HXL3_basic_g_node::number);
}

bool is_said_by(const std::vector<HXL3_v_node*>& some, HXL3_v_node& v) {
  return std::ranges::any_of(some, [&v](HXL3_v_node* each) { return say_the_same(*each, v); });
}

void leave_out_repeated(std::vector<HXL3_v_node*>& constraints) {
  for (HXL3_v_node* v : std::exchange(constraints, {}))
    if (!is_said_by(constraints, *v)) constraints.push_back(v);
}

void add_repeated(std::vector<HXL3_v_node*>& few, const HXL3_linked_nodes& linked) {
  for (HXL3_v_node* v : linked.constraints)
    if (!v->is_internal() && !contains(few, v) && is_said_by(few, *v)) few.push_back(v);
}

// What the application takes for one constraint.
void* group_of(HXL3_v_node& v) {
  return v.as_d_node() && !v.is_internal() ? HXL3_frustum::HXL3_dimension_group(v.application_pointer())
                                           : nullptr;
}
void add_groups(std::vector<HXL3_v_node*>& few, const HXL3_linked_nodes& linked) {
  std::unordered_set<void*> groups;
  for (HXL3_v_node* v : few) groups.insert(group_of(*v));
  groups.erase(nullptr);
  for (HXL3_v_node* v : linked.constraints)
    if (!groups.empty() && groups.contains(group_of(*v)) && !contains(few, v)) few.push_back(v);
}

// So are its group, and all that say the same.
bool is_left_out_with(HXL3_v_node& each, HXL3_v_node& wrong) {
  void* const group = group_of(wrong);
  return &each == &wrong || say_the_same(each, wrong) || (group && group_of(each) == group);
}

int priority_of(HXL3_v_node& v) {
  return v.as_d_node() && !v.is_internal() ? HXL3_frustum::HXL3_dimension_priority(v.application_pointer())
                                           : 0;
}

int freedoms_of(HXL3_basic_g_node* node) {
  if (const HXL3_set_g_node* set = node->as_set_g_node()) return set->dof_count();
  const HXL3_g_node* g = node->as_any_g_node();
  return g ? g->geometry->n_dof() + int{g->geometry->has_radius()} : 1;
}

// One of these lengths along a direction follows from the others: they lead round.
bool do_lead_round(const std::vector<HXL3_certain_tie>& ties, const HXL3_parallel_class& along) {
  std::vector<int> held_by(along.places().size());
  std::iota(held_by.begin(), held_by.end(), 0);
  return std::ranges::any_of(ties, [&](const HXL3_certain_tie& each) {
    const bool is_exact = each.gap == 0.0 || each.has(HXL3_certain_tie::shape::plane);
    if (!is_exact || !HXL3_counts_along(each, along)) return false;
    const int first = held_by[along.number_of(each.ends[0].on)],
              second = held_by[along.number_of(each.ends[1].on)];
    std::ranges::replace(held_by, second, first);
    return first == second;
  });
}

// More directions than there are, or what others keep parallel, or as far apart.
bool is_known_to_be_taken_twice(const HXL3_linked_nodes& contradicting) {
  int left = 0;
  for (HXL3_basic_g_node* node : contradicting.nodes)
    if (const HXL3_g_node* g = node->as_any_g_node())
      left += node->as_set_g_node() ? 3 : g->geometry->n_rotation_dof();
  for (HXL3_v_node* v : contradicting.constraints)
    if (const HXL3_d_node* d = v->as_d_node(); d && d->implies_parallel()) left -= 2;
  const auto is_known = [](HXL3_g_node* end) { return end && !HXL3_free_body_of(*end); };
  const auto is_held = [&is_known](HXL3_v_node* v) {
    const HXL3_d_node* d = v->as_d_node();
    return !d || d->angle_axis() || std::ranges::any_of(HXL3_ends_of(*d), is_known);
  };
  const auto is_set = [](HXL3_basic_g_node* node) { return node->as_set_g_node() != nullptr; };
  if (std::ranges::none_of(contradicting.constraints, is_held) &&
      std::ranges::any_of(contradicting.nodes, is_set))
    left -= 3;  // by which all can turn together
  if (left < 0) return true;
  HXL3_parallel_registry shared;
  std::vector<HXL3_certain_tie> ties = HXL3_find_certain_ties(contradicting.with_numbers());
  std::ranges::stable_partition(ties, [](const HXL3_certain_tie& each) { return each.angle == 0.0; });
  bool can_be = true;
  const bool is_parallel_anyway = std::ranges::any_of(ties, [&](const HXL3_certain_tie& each) {
    if (!each.angle) return false;
    const std::size_t first = shared.number_of(each.ends[0]), second = shared.number_of(each.ends[1]);
    const auto is_second_there = [&shared, second](const HXL3_parallel_class::place& there) {
      return shared.all()[second].on(there.body) != nullptr;
    };
    if (std::ranges::any_of(shared.all()[first].places(), is_second_there)) return true;
    can_be = shared.find({each}) && can_be;
    return false;
  });
  return is_parallel_anyway ||
         (can_be && std::ranges::any_of(shared.all(), [&ties](const HXL3_parallel_class& along) {
            return do_lead_round(ties, along);
          }));
}

bool is_about_points(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  return d && !d->variable_link && HXL3_is_about_points(*d);
}

// One of them says only what the others say, too, or there is no value that could be changed.
bool is_one_too_many(const HXL3_linked_nodes& contradicting) {
  const auto freedoms = contradicting.nodes | std::views::transform(freedoms_of);
  if (std::ssize(contradicting.constraints) > std::accumulate(freedoms.begin(), freedoms.end(), 0) ||
      is_known_to_be_taken_twice(contradicting))
    return true;
  if (std::ranges::all_of(contradicting.constraints, is_about_points))
    return HXL3_hold_points_twice(contradicting);
  return std::ranges::none_of(contradicting.constraints, has_value) ||
         HXL3_take_freedoms_twice(contradicting);
}

HXL3_linked_nodes with_nodes(std::vector<HXL3_v_node*> constraints) {
  const std::unordered_set<HXL3_basic_g_node*> joined = HXL3_nodes_at(constraints);
  HXL3_linked_nodes found{{joined.begin(), joined.end()}, std::move(constraints)};
  std::ranges::sort(found.nodes, {}, &HXL3_basic_g_node::number);
  return found;
}

HXL3_blame reason_of(const HXL3_linked_nodes& contradicting) {
  return is_one_too_many(contradicting) ? HXL3_blame::one_too_many : HXL3_blame::value;
}

// Of those at what is left out, that on which the fewest others hang, and the last that was made.
HXL3_basic_g_node* find_at_fault(HXL3_v_node& left_out) {
  const auto rank = [&](HXL3_basic_g_node* node) {
    HXL3_g_node* const body = node->as_any_g_node();
    int tie_count = 0;
    const auto count = [&tie_count](const HXL3_d_node&) { ++tie_count; };
    if (body)
      HXL3_for_each_in_body(*body, [&](const HXL3_g_node& each) { HXL3_for_each_d_node_at(each, count); });
    return std::tuple(body == nullptr, tie_count, -node->number);
  };
  const std::vector<HXL3_basic_g_node*> suspects = HXL3_nodes_at(left_out);
  return suspects.empty() ? nullptr : *std::ranges::min_element(suspects, {}, rank);
}

}  // namespace

HXL3_blame HXL3_contradictions::blame_of(const HXL3_v_node& v) const {
  HXL3_blame found = HXL3_blame::none;
  for (const contradiction& each : found_)
    if (contains(each.few, &v)) found = std::max(found, each.reason);
  return found;
}

HXL3_blame HXL3_contradictions::blame_of(const HXL3_basic_g_node& node) const {
  HXL3_blame found = HXL3_blame::none;
  for (const contradiction& each : found_)
    if (each.node == &node) found = std::max(found, each.reason);
  return found;
}

void HXL3_contradictions::find_reasons() {
  std::erase_if(found_, [](const contradiction& each) {
    return std::ranges::all_of(each.few, &HXL3_v_node::is_satisfied);
  });
  // What is left out for one contradiction may end another as well.
  std::unordered_set<const HXL3_v_node*> told;
  std::erase_if(found_, [&told](const contradiction& each) { return !told.insert(each.out.front()).second; });
  for (contradiction& each : found_) {
    if (each.is_told()) continue;
    if (std::optional<contradiction> again = each.was_asked_alone ? std::nullopt : find_again(each))
      each = std::move(*again);
    each.reason = reason_of(each.core());
    each.node = find_at_fault(*each.out.front());
  }
}

// With others that say the same.
HXL3_contradictions::contradiction HXL3_contradictions::examine(std::vector<HXL3_v_node*> contradicting,
                                                                const HXL3_linked_nodes& linked) const {
  std::erase_if(contradicting, &HXL3_v_node::is_internal);  // they end with the evaluation
  leave_out_repeated(contradicting);
  const std::size_t core_size = contradicting.size();
  add_repeated(contradicting, linked);
  add_groups(contradicting, linked);
  return {std::move(contradicting), core_size};
}

HXL3_linked_nodes HXL3_contradictions::contradiction::core() const {
  return with_nodes({few.begin(), few.begin() + core_size});
}

void HXL3_contradictions::contradiction::leave_out(HXL3_v_node& v) {
  out.clear();
  std::ranges::copy_if(few, std::back_inserter(out),
                       [&v](HXL3_v_node* each) { return is_left_out_with(*each, v); });
}

bool HXL3_contradictions::is_out(HXL3_v_node& v) const {
  return std::ranges::any_of(found_, [&v](const contradiction& each) { return contains(each.out, &v); });
}

void HXL3_contradictions::leave_out_known(HXL3_linked_nodes& linked) const {
  // What holds points on a rigid spline takes part in what these contradict.
  std::erase_if(linked.constraints, [this](HXL3_v_node* v) {
    HXL3_d_node* d = v->as_d_node();
    return v->is_internal() ? !d || !d->has_fixed_p_node : is_out(*v);
  });
}

std::size_t HXL3_contradictions::count_unmet(const HXL3_node_lists& lists) const {
  std::size_t count = 0;
  HXL3_for_each_v_node(lists, [&](HXL3_v_node& v) { count += is_unmet(v); });
  return count;
}

bool HXL3_contradictions::is_unmet(HXL3_v_node& v) const {
  return !v.between_known && !v.is_internal() && !is_out(v) && !v.is_satisfied();
}

namespace {

// By how far a length or a gap was drawn off, in steps of the resolution: what is left of that is chance.
double drawn_off(HXL3_v_node& v) {
  const HXL3_d_node* d = v.as_d_node();
  double asked = 0.0, drawn = 0.0;
  if (!d || d->is_purely_angular()) return 0.0;
  if (!d->stated_value(asked) && !d->is_coincident_or_concentric()) return 0.0;
  const HXL3_geometry *moved = d->g_node_1()->geometry.get(), *other = d->g_node_2()->geometry.get();
  if (moved->is_plane() && other->is_plane()) {
    // That lean against each other: they are as far apart as who can move has to go.
    if (!HXL3_free_body_of(*d->g_node_1())) std::swap(moved, other);
    drawn = distance(moved->position(), other->closest_point_to(moved->position()));
  } else {
    d->measure(drawn);
  }
  return std::round(std::abs(std::abs(asked) - std::abs(drawn)) / HXL3_linear_resolution());
}

}  // namespace

// Of those that matter least and can't hold together, one that didn't hold as it was drawn: rather one that
// contradicts others as well, the one that is still unmet where most hold, or that was drawn farthest off.
// What the manager has made for itself is never wrong.
HXL3_v_node* HXL3_contradictions::find_wrong(const std::vector<HXL3_v_node*>& few,
                                             const HXL3_v_node* unmet) const {
  const HXL3_as_drawn view;
  return *std::ranges::max_element(few, {}, [&](HXL3_v_node* v) {
    const auto others = std::ranges::count_if(
        found_, [v](const contradiction& each) { return each.is_from_this_look && contains(each.few, v); });
    return std::tuple(!v->is_internal(), priority_of(*v), !v->is_satisfied(), others, v == unmet,
                      drawn_off(*v), place_of(v));
  });
}

void HXL3_contradictions::begin_look() {
  for (contradiction& each : found_) each.is_from_this_look = each.is_final = false;
}

namespace {

// All that joins the same bodies as this one, and their radii: mostly that tells what is wrong.
HXL3_linked_nodes find_beside(HXL3_d_node& one) {
  const HXL3_bodies_there joined = HXL3_free_bodies_at(one);
  std::vector<HXL3_v_node*> found;
  HXL3_for_each_in_body(*joined.front(), [&](const HXL3_g_node& own) {
    HXL3_for_each_d_node_at(own, [&](HXL3_d_node& d) {
      if (!d.between_known && HXL3_free_bodies_at(d) == joined) found.push_back(&d);
    });
  });
  for (HXL3_g_node* body : joined)
    HXL3_for_each_in_body(*body, [&found](const HXL3_g_node& own) {
      for (const HXL3_hr_node& entry : own.radius_entries) found.push_back(&entry.r_node);
    });
  return {{joined.begin(), joined.end()}, std::move(found)};
}

}  // namespace

void HXL3_contradictions::find_certain(std::span<HXL3_d_node* const> mates) {
  begin_look();
  ask_beside_and_around(mates);
  if (mates.size() == 1 && is_out(*mates.front())) found_.back().was_asked_alone = true;
}

// First beside what joins the same bodies, then round the way from one end to the other.
void HXL3_contradictions::ask_beside_and_around(std::span<HXL3_d_node* const> mates) {
  std::unordered_set<const HXL3_v_node*> fit;  // to all that joins the same bodies
  for (HXL3_d_node* mate : mates) {
    HXL3_linked_nodes beside = find_beside(*mate);
    put_in_order(beside);
    leave_out_known(beside);
    take_up_all(beside, [&] {
      std::vector<HXL3_v_node*> few;
      if (is_out(*mate)) return few;
      few = HXL3_find_certain_contradiction(beside.with_numbers());
      if (few.empty()) fit.insert(mate);
      const bool have_groups =
          std::ranges::any_of(few, [](HXL3_v_node* v) { return group_of(*v) != nullptr; });
      return have_groups ? std::vector<HXL3_v_node*>() : few;  // others of these may be anywhere
    });
  }
  if (std::ranges::all_of(mates, [this](HXL3_d_node* mate) { return is_out(*mate); })) return;
  std::vector<HXL3_g_node*> ends;
  for (HXL3_d_node* mate : mates) std::ranges::copy(HXL3_free_bodies_at(*mate), std::back_inserter(ends));
  for (HXL3_linked_nodes& linked : HXL3_find_connected_components(ends, {})) {
    put_in_order(linked);
    leave_out_known(linked);
    take_up_certain(linked, {mates.begin(), mates.end()}, fit);
  }
}

bool HXL3_contradictions::take_up_certain(HXL3_linked_nodes& linked, const std::vector<HXL3_v_node*>& unmet,
                                          const std::unordered_set<const HXL3_v_node*>& fit) {
  bool has_found = false;
  for (HXL3_v_node* v : std::vector(linked.constraints))
    if (contains(unmet, v))
      has_found |= take_up_all(linked, [&] {
        std::vector<HXL3_v_node*> few;
        if (is_out(*v)) return few;
        const HXL3_linked_nodes ring = HXL3_find_ring_around(*v, linked);
        const std::size_t joined = HXL3_nodes_at(*v).size();
        const auto leads_elsewhere = [joined](HXL3_v_node* other) {  // such as to what is known
          return HXL3_nodes_at(*other).size() < joined;
        };
        const bool is_new_to_ring = !fit.contains(v) || ring.nodes.size() > joined ||
                                    std::ranges::any_of(ring.constraints, leads_elsewhere);
        if (is_new_to_ring) few = HXL3_find_certainly_impossible(*v, ring);
        return few.empty() ? HXL3_find_open_ring(*v, ring) : few;
      });
  return has_found;
}

namespace {

// Which of these is wrong shows only where most hold.
bool is_direction(HXL3_v_node* v) { return v->as_d_node() && v->as_d_node()->is_purely_angular(); }

}  // namespace

bool HXL3_contradictions::find_all_certain(const HXL3_node_lists& lists) {
  begin_look();
  bool has_found = false;
  for (HXL3_linked_nodes& linked : HXL3_find_connected_components(lists)) {
    leave_out_known(linked);
    put_in_order(linked);
    has_found |= take_up_all(linked, [&] {
      const std::vector<HXL3_v_node*> few = HXL3_find_certain_contradiction(linked.with_numbers());
      const HXL3_as_drawn view;
      const auto may_be_wrong = [](HXL3_v_node* v) { return is_direction(v) && !v->is_satisfied(); };
      return std::ranges::any_of(few, may_be_wrong) ? std::vector<HXL3_v_node*>() : few;
    });
  }
  return has_found;
}

bool HXL3_contradictions::take_up_all(HXL3_linked_nodes& linked, auto find_next) {
  const HXL3_linked_nodes all = linked;
  for (bool has_found = false;; has_found = true) {
    const std::vector<HXL3_v_node*> few = find_next();
    if (few.empty() || !take_up(few, *find_wrong(few), linked)) return has_found;
    linked = all;  // for another one, some may count again
    leave_out_known(linked);
  }
}

namespace {

// All but one. False when there is no such place near by.
bool go_where_others_hold(HXL3_linked_nodes linked, HXL3_v_node& one) {
  std::erase(linked.constraints, &one);
  return HXL3_go_where_all_hold(linked);
}

std::vector<HXL3_v_node*> find_unmet(const HXL3_linked_nodes& linked) {
  std::vector<HXL3_v_node*> unmet;
  std::ranges::copy_if(linked.constraints, std::back_inserter(unmet),
                       std::not_fn(&HXL3_v_node::is_satisfied));
  return unmet;
}

HXL3_v_node* find_drawn_farthest_off(const std::vector<HXL3_v_node*>& some) {
  const HXL3_as_drawn view;
  return *std::ranges::max_element(some, {}, [](HXL3_v_node* v) { return drawn_off(*v); });
}

// To a place near where they were drawn. Answers those that don't hold there.
std::vector<HXL3_v_node*> go_where_most_hold(const HXL3_linked_nodes& linked, const HXL3_kept_state& drawn) {
  const HXL3_linked_bodies all = linked.with_numbers();
  const HXL3_kept_state placed(all);
  const std::vector<HXL3_v_node*> as_placed = find_unmet(linked);
  drawn.put_back();
  drawn.places.go_as_drawn();
  const std::vector<HXL3_v_node*> as_drawn = find_unmet(linked);
  if (as_drawn.size() == 1) return as_drawn;
  const HXL3_kept_places start(all);
  const std::vector<HXL3_v_node*> missed = HXL3_go_where_most_hold(linked);
  HXL3_linked_nodes others = linked;
  std::erase_if(others.constraints, [&missed](HXL3_v_node* v) { return contains(missed, v); });
  HXL3_go_where_balanced(others);
  std::vector<HXL3_v_node*> unmet = find_unmet(linked);
  if (unmet.size() > most_searched) {  // a single wrong length may keep them all from holding
    HXL3_trial from_start(all);
    start.put_back();
    HXL3_v_node* const one = find_drawn_farthest_off(unmet);
    if (from_start.keep(go_where_others_hold(linked, *one))) return {one};
  }
  // From where most was drawn off, many get stuck on their way.
  const std::size_t few = std::min(linked.constraints.size() / 10, most_searched);
  if (unmet.size() > few && as_placed.size() < std::min(unmet.size(), as_drawn.size())) {
    placed.put_back();
    HXL3_go_where_balanced(others);
    unmet = find_unmet(linked);
    if (unmet.size() <= as_placed.size()) return unmet;
    placed.put_back();
    return as_placed;
  }
  if (unmet.size() < as_drawn.size()) return unmet;
  start.put_back();
  return as_drawn;
}

}  // namespace

void HXL3_contradictions::note_without_place(const HXL3_linked_bodies& linked) {
  const auto is_own = [&linked](HXL3_g_node* body) { return contains(linked.bodies, body); };
  // Where others only stood, all together may have a place. And what is internal ends.
  const auto may_not_last = [&is_own](HXL3_d_node* d) {
    return d->is_internal() || !std::ranges::all_of(HXL3_free_bodies_at(*d), is_own);
  };
  if (std::ranges::any_of(linked.constraints, may_not_last)) return;
  std::vector<HXL3_v_node*>& asked = without_place_.emplace_back();
  asked.assign(linked.constraints.begin(), linked.constraints.end());
  std::ranges::copy_if(linked.radii.value(), std::back_inserter(asked),
                       [&is_own](HXL3_r_node* r) { return is_own(HXL3_free_body_of(r->g_node())); });
}

bool HXL3_contradictions::find_more(const HXL3_node_lists& lists, const HXL3_kept_state& placed) {
  const HXL3_timer timer("HXL3_contradictions::find_more");
  std::vector<HXL3_linked_nodes> all = HXL3_find_connected_components(lists);
  std::vector<HXL3_kept_state> starts;
  for (HXL3_linked_nodes& linked : all) {
    leave_out_known(linked);
    starts.emplace_back(linked.with_numbers());
  }
  placed.put_back();
  begin_look();
  bool has_found = false;
  for (std::size_t i = 0; i < all.size(); ++i) {
    HXL3_linked_nodes& linked = all[i];
    if (std::ranges::all_of(linked.constraints, &HXL3_v_node::is_satisfied)) continue;
    put_in_order(linked);
    const HXL3_linked_nodes all_asked = linked;
    // What is proven mostly keeps others from holding: these are placed without it before any search.
    if (take_up_proven(linked, starts[i])) {
      has_found = true;
      continue;
    }
    std::vector<HXL3_v_node*> unmet = go_where_most_hold(linked, starts[i]);
    const bool are_many = unmet.size() > most_searched;
    // What is left out for several lets others be asked again.
    for (bool again = false; !unmet.empty() && take_up_opposed(unmet, linked, again); again = true) {
      has_found = true;
      if (!are_many) break;  // the next look soon tells it, from where all were drawn
      linked = all_asked;
      leave_out_known(linked);
      unmet = find_unmet(linked);
    }
  }
  return has_found;
}

// Whether all others hold without it, also those that were left out for what it contradicts besides. Then
// they are there.
bool HXL3_contradictions::can_end_others(HXL3_v_node& wrong, HXL3_linked_nodes others) const {
  std::vector<HXL3_v_node*> again;
  for (const contradiction& each : found_)
    if (!each.is_final && contains(each.few, &wrong))
      std::ranges::copy_if(each.out, std::back_inserter(again), &HXL3_v_node::is_set_aside);
  for (HXL3_v_node* v : again) v->restore_set_aside();
  others.constraints.insert(others.constraints.end(), again.begin(), again.end());
  const bool can_be = go_where_others_hold(others, wrong);
  for (HXL3_v_node* v : again) v->set_aside();
  return can_be;
}

// Where all others hold. What has a place with them goes there.
bool HXL3_contradictions::take_up_opposed(std::vector<HXL3_v_node*> unmet, const HXL3_linked_nodes& linked,
                                          bool are_asked_again) {
  bool has_found = false;
  std::ranges::sort(unmet, {}, place_of);  // what contradicts those before it is wrong
  HXL3_linked_nodes others = linked;
  std::erase_if(others.constraints, [&unmet](HXL3_v_node* v) { return contains(unmet, v); });
  const bool are_many = unmet.size() > most_searched;
  std::vector<HXL3_v_node*> right;  // since others didn't hold without them
  for (HXL3_v_node* v : unmet) {
    if (is_out(*v)) continue;  // with its group
    others.constraints.insert(others.constraints.begin(), v);
    if (v->is_satisfied()) continue;
    auto [contradicting, is_proven] = HXL3_find_impossible(*v, others, are_many, without_place_);
    // The few around it may have gone to where others can't follow.
    if (contradicting.empty() && !std::ranges::all_of(others.constraints, &HXL3_v_node::is_satisfied))
      contradicting = HXL3_find_opposed(others);
    if (contradicting.empty()) continue;  // all have gone to where it holds as well
    if (!contains(contradicting, v)) contradicting.push_back(v);
    HXL3_v_node* wrong = find_wrong(contradicting, v);
    if (wrong != v && !v->is_internal() && priority_of(*wrong) == priority_of(*v) &&
        (are_asked_again || contains(right, wrong) || !can_end_others(*wrong, others))) {
      right.push_back(wrong);
      wrong = v;
    }
    if (take_up(std::move(contradicting), *wrong, linked)) {
      has_found = true;
      found_.back().is_final = are_asked_again;
      found_.back().is_proven = is_proven;
    }
    leave_out_known(others);
  }
  return has_found;
}

// Of a few that didn't hold as drawn it is told as if they were new.
bool HXL3_contradictions::take_up_proven(HXL3_linked_nodes& linked, const HXL3_kept_state& drawn) {
  const HXL3_trial only_a_look(linked.with_numbers());
  drawn.put_back();
  const std::vector<HXL3_v_node*> unmet = find_unmet(linked);
  return unmet.size() <= most_searched && std::ranges::none_of(unmet, is_direction) &&
         take_up_certain(linked, unmet);
}

// False when nothing can be done about it.
bool HXL3_contradictions::take_up(std::vector<HXL3_v_node*> contradicting, HXL3_v_node& left_out,
                                  const HXL3_linked_nodes& linked) {
  contradiction found = examine(std::move(contradicting), linked);
  const auto joins_none = [](HXL3_v_node* v) { return HXL3_nodes_at(*v).empty(); };
  if (left_out.is_internal() || std::ranges::all_of(found.few, joins_none)) return false;
  found.leave_out(left_out);
  // That ends those before as well, so what they leave out is asked again.
  std::erase_if(found_, [&left_out](const contradiction& each) {
    return each.is_told() && contains(each.few, &left_out);
  });
  for (contradiction& each : found_)
    if (!each.is_final && contains(each.few, &left_out)) each.leave_out(left_out);
  found_.push_back(std::move(found));
  put_back(HXL3_current_graph());
  take_out();  // else it still tells how others are to hold: what is concentric can't touch side by side
  HXL3_restart_preproc();
  return true;
}

void HXL3_contradictions::take_out() {
  const auto take_out = [this](HXL3_v_node* v) {
    if (!is_out(*v) || v->is_set_aside()) return;
    v->set_aside();
    if (v->as_d_node())
      v->move_to_list(&constraints_out_);
    else if (v->as_r_node())
      v->move_to_list(&radii_out_);
    else
      v->move_to_list(&equations_out_);
  };
  for (const contradiction& each : found_) std::ranges::for_each(each.few, take_out);
}

void HXL3_contradictions::put_back(HXL3_node_lists& lists) {
  for (HXL3_d_node& d : constraints_out_) d.restore_set_aside();
  for (HXL3_r_node& r : radii_out_) r.restore_set_aside();
  for (HXL3_e_node& e : equations_out_) e.restore_set_aside();
  constraints_out_.move_all_to(lists.d_nodes);
  radii_out_.move_all_to(lists.r_nodes);
  equations_out_.move_all_to(lists.e_nodes);
}

HXL3_linked_bodies HXL3_contradictions::untold() const {
  std::vector<HXL3_v_node*> named;
  for (const contradiction& each : found_)
    if (!each.is_told()) named.insert(named.end(), each.few.begin(), each.few.end());
  return with_nodes(std::move(named)).with_numbers();
}

std::vector<HXL3_basic_g_node*> HXL3_contradictions::blame_anew() {
  std::vector<HXL3_basic_g_node*> news;
  for (contradiction& each : found_) {
    const HXL3_basic_g_node* const before = std::exchange(each.node, find_at_fault(*each.out.front()));
    if (each.node == before) continue;
    std::ranges::copy_if(HXL3_nodes_at(*each.out.front()), std::back_inserter(news),
                         [&](HXL3_basic_g_node* node) { return node == before || node == each.node; });
  }
  return news;
}

void HXL3_contradictions::remember() {
  for (contradiction& each : found_) {
    each.conditions = HXL3_conditions_of(each.few);
    each.asked_beside = asked_beside(each);
  }
}

// What needn't hold forbids no place.
HXL3_asked_there HXL3_contradictions::asked_beside(const contradiction& one) const {
  return HXL3_asked_beside(one.few, [this](HXL3_v_node& v) { return is_out(v); });
}

bool HXL3_contradictions::still_stands(const contradiction& known) const {
  if (!known.is_told() || std::ranges::all_of(known.few, &HXL3_v_node::is_satisfied)) return false;
  const auto was_there = [&known](const auto& asked) {
    const auto before = known.asked_beside.find(asked.first);
    return before != known.asked_beside.end() && before->second.second == asked.second.second &&
           HXL3_equal_lengths(before->second.first, asked.second.first);
  };
  const HXL3_asked_there beside = asked_beside(known);
  const bool may_be_less = known.is_proven || beside.size() == known.asked_beside.size();
  if (may_be_less && std::ranges::all_of(beside, was_there) &&
      std::ranges::equal(known.conditions, HXL3_conditions_of(known.few), HXL3_equal_lengths))
    return true;
  return is_found_again(known);
}

// Without a search, and by the same constraints: else others would be named in vain.
bool HXL3_contradictions::is_found_again(const contradiction& known) const {
  const std::optional<contradiction> again = find_again(known);
  return again && again->core_size == known.core_size && std::ranges::is_permutation(again->few, known.few);
}

// Who contradicts the one that is left out, now that all others hold: that mustn't depend on the way there.
std::optional<HXL3_contradictions::contradiction> HXL3_contradictions::find_again(
    const contradiction& known) const {
  HXL3_v_node& wrong = *known.out.front();
  HXL3_d_node* const d = wrong.as_d_node();
  if (!d) return {};
  std::vector<HXL3_linked_nodes> around = HXL3_find_connected_components(HXL3_free_bodies_at(*d), {});
  if (around.size() != 1) return {};
  HXL3_linked_nodes& linked = around.front();
  put_in_order(linked);
  leave_out_known(linked);
  if (!contains(linked.constraints, &wrong)) linked.constraints.insert(linked.constraints.begin(), &wrong);
  HXL3_linked_nodes beside = find_beside(*d);
  std::erase_if(beside.constraints, [&](HXL3_v_node* v) { return !contains(linked.constraints, v); });
  put_in_order(beside);
  std::vector<HXL3_v_node*> few = HXL3_find_certain_contradiction(beside.with_numbers());
  if (!contains(few, &wrong))
    few = HXL3_find_certainly_impossible(wrong, HXL3_find_ring_around(wrong, linked));
  if (!contains(few, &wrong)) return {};
  std::ranges::copy(known.out, std::back_inserter(linked.constraints));
  contradiction found = examine(std::move(few), linked);  // with all that say the same now
  found.leave_out(wrong);
  return found;
}

// What is found where others contradict themselves may be one with that.
bool HXL3_contradictions::all_stand() const {
  std::unordered_set<HXL3_basic_g_node*> at_new;
  for (const contradiction& each : found_)
    if (!each.is_told()) at_new.merge(HXL3_nodes_at(each.few));
  const auto is_new_there = [&at_new](HXL3_basic_g_node* node) { return at_new.contains(node); };
  return std::ranges::all_of(found_, [&](const contradiction& each) {
    return !each.is_told() ||
           (std::ranges::none_of(HXL3_nodes_at(each.few), is_new_there) && still_stands(each));
  });
}

void HXL3_contradictions::forget(HXL3_node_lists& lists) {
  put_back(lists);
  found_.clear();
  without_place_.clear();
}

void HXL3_contradictions::leave_at(const HXL3_g_node& ending, HXL3_changes& changes) {
  const auto ends_there = [&ending](HXL3_v_node* v) {
    const HXL3_d_node* d = v->as_d_node();
    const HXL3_r_node* r = v->as_r_node();
    return (d && contains(HXL3_ends_of(*d), &ending)) || (r && &r->g_node() == &ending);
  };
  std::vector<HXL3_v_node*> ended;
  for (const contradiction& each : found_)
    std::ranges::copy_if(each.few, std::back_inserter(ended), ends_there);
  for (HXL3_v_node* v : ended) leave(*v, changes);
}

void HXL3_contradictions::leave(HXL3_v_node& ending, HXL3_changes& changes) {
  std::erase_if(found_, [&](const contradiction& each) {
    if (!contains(each.few, &ending)) return false;
    for (HXL3_v_node* v : each.few) changes.note(*v);
    for (HXL3_basic_g_node* node : HXL3_nodes_at(*each.out.front()))
      if (node == each.node) changes.note(*node);
    return true;
  });
}
