#include "judge/impossible_few.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <limits>
#include <optional>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "decompose/linked_blocks.h"
#include "foundation/undoable.h"
#include "judge/certain_contradiction.h"
#include "judge/joint_ring.h"
#include "judge/opposed_constraints.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "place/constraint_sides.h"
#include "place/joint_search.h"
#include "place/turned_over.h"

namespace {

using constraints = std::vector<HXL3_v_node*>;
using constraint_sets = std::vector<constraints>;

// Of all, what doesn't hold beside some and joins the fewest others. Of these, rather the plane in which most
// lie than where one of them is. Null when there is none.
HXL3_v_node* find_unmet_beside(const constraints& some, const constraints& all) {
  const std::unordered_set<HXL3_basic_g_node*> nodes = HXL3_nodes_at(some);
  std::unordered_map<const HXL3_g_node*, std::ptrdiff_t> uses;
  for (HXL3_v_node* v : all)
    if (const HXL3_d_node* d = v->as_d_node())
      for (const HXL3_g_node* end : {d->g_node_1(), d->g_node_2()}) ++uses[end];
  HXL3_v_node* found = nullptr;
  std::pair fewest(std::numeric_limits<std::ptrdiff_t>::max(), std::ptrdiff_t(0));
  for (HXL3_v_node* v : all) {
    if (std::ranges::find(some, v) != some.end()) continue;
    const std::vector<HXL3_basic_g_node*> joined = HXL3_nodes_at(*v);
    const auto others = std::ranges::count_if(joined, [&](auto* node) { return !nodes.contains(node); });
    const HXL3_d_node* d = v->as_d_node();
    const std::pair now(others, d ? -std::min(uses[d->g_node_1()], uses[d->g_node_2()]) : 0);
    if (now >= fewest || v->is_satisfied()) continue;
    found = v;
    fewest = now;
  }
  return found;
}

// What a constraint joins. All known geometry is one.
std::vector<const HXL3_basic_g_node*> ends_of(HXL3_v_node& v) {
  const std::vector<HXL3_basic_g_node*> nodes = HXL3_nodes_at(v);
  std::vector<const HXL3_basic_g_node*> ends(nodes.begin(), nodes.end());
  if (ends.size() == 1 && v.as_d_node()) ends.push_back(nullptr);
  return ends;
}

bool share_geometry(HXL3_v_node& a, HXL3_v_node& b) {
  const HXL3_d_node *d1 = a.as_d_node(), *d2 = b.as_d_node();
  if (!d1 || !d2) return false;
  const auto ends = {d2->g_node_1(), d2->g_node_2()};
  return std::ranges::count(ends, d1->g_node_1()) + std::ranges::count(ends, d1->g_node_2()) > 0;
}

const HXL3_g_node* known_end_of(HXL3_v_node& v) {
  if (const HXL3_d_node* d = v.as_d_node())
    for (HXL3_g_node* end : {d->g_node_1(), d->g_node_2()})
      if (!HXL3_free_body_of(*end)) return end;
  return nullptr;
}

// Constraints by how long the way round is through one and each: what is far comes first.
struct ways_round {
  constraints far_first;
  std::size_t on_shortest = 0;  // or only between what that joins
};
ways_round find_ways_round(HXL3_v_node& one, const HXL3_linked_nodes& linked, bool by_known) {
  using node = const HXL3_basic_g_node*;
  std::unordered_map<node, std::vector<node>> next_to;
  for (HXL3_v_node* v : linked.constraints)
    if (const std::vector<node> ends = ends_of(*v); v != &one)
      for (const node end : ends) std::ranges::copy(ends, std::back_inserter(next_to[end]));
  const int none = static_cast<int>(linked.constraints.size()) + 1;
  std::unordered_map<node, int> lengths;
  for (const node start : ends_of(one)) {
    std::unordered_map<node, int> steps{{start, 0}};
    std::vector<node> reached{start};
    for (std::size_t i = 0; i < reached.size(); ++i)
      if (reached[i] || by_known || i == 0)
        for (const node next : next_to[reached[i]])
          if (steps.try_emplace(next, steps[reached[i]] + 1).second) reached.push_back(next);
    for (const auto& [end, others] : next_to) lengths[end] += steps.contains(end) ? steps[end] : none;
  }
  struct item {
    int length;
    bool is_elsewhere;  // what is asked of the same geometry says plainly what others only say together
    int at_known;       // below 0 by how many end at the same known geometry: rather few of that take part
    HXL3_v_node* v;
  };
  std::unordered_map<const HXL3_g_node*, int> at_known;
  for (HXL3_v_node* v : linked.constraints)
    if (const HXL3_g_node* known = known_end_of(*v)) ++at_known[known];
  std::vector<item> sorted;
  int shortest = none;
  for (HXL3_v_node* v : linked.constraints) {
    int length = 0;
    for (const node end : ends_of(*v)) length = std::max(length, lengths[end]);
    const HXL3_g_node* const known = known_end_of(*v);
    sorted.push_back({v == &one ? 0 : length, !share_geometry(*v, one), known ? -at_known[known] : 0, v});
    if (v != &one) shortest = std::min(shortest, length);
  }
  if (shortest >= none) return {};
  std::ranges::stable_sort(sorted, std::greater(), [](const item& each) {
    return std::tuple(each.length, each.is_elsewhere, each.at_known);
  });
  ways_round found;
  for (const item& each : sorted) {
    found.far_first.push_back(each.v);
    found.on_shortest += each.length <= shortest ? 1 : 0;
  }
  return found;
}

HXL3_linked_bodies joined_by(const constraints& some, const HXL3_linked_nodes& linked) {
  return linked.with_only(linked.with_dependences(some)).with_numbers();
}

// Those that pull against each other where all get stuck.
constraints find_pulling(const constraints& some, const HXL3_linked_nodes& linked) {
  const HXL3_linked_nodes few = linked.with_only(linked.with_dependences(some));
  constraints pulling = HXL3_find_opposed(few);
  std::erase_if(pulling, [](HXL3_v_node* v) { return v->as_d_node() && v->as_d_node()->is_dependence(); });
  return pulling;
}

bool can_never_hold(const constraints& some, const HXL3_linked_nodes& linked) {
  return some.size() <= HXL3_most_examined && HXL3_certainly_contradict(joined_by(some, linked));
}

// With what keeps their ends in a common plane.
constraints with_common_planes(constraints some, const HXL3_linked_nodes& linked) {
  std::unordered_set<const HXL3_g_node*> planes, ends;
  for (HXL3_v_node* v : some)
    if (const HXL3_d_node* d = v->as_d_node(); d && d->common_plane()) {
      planes.insert(d->common_plane());
      ends.insert({d->g_node_1(), d->g_node_2()});
    }
  const auto keeps_there = [&](HXL3_v_node* v) {
    const HXL3_d_node* d = v->as_d_node();
    if (!d || !d->is_coincident_or_concentric()) return false;
    const HXL3_g_node *a = d->g_node_1(), *b = d->g_node_2();
    return (planes.contains(a) && ends.contains(b)) || (planes.contains(b) && ends.contains(a));
  };
  const constraints before = some;
  std::ranges::copy_if(linked.constraints, std::back_inserter(some), [&](HXL3_v_node* v) {
    return keeps_there(v) && std::ranges::find(before, v) == before.end();
  });
  return some;
}

// In a drawing, bodies that move freely in space may miss the solution that they have in its plane. Any
// solution of a part of the constraints is enough as long as the others don't hold.
bool find_place(const constraints& some, const HXL3_linked_nodes& linked, HXL3_effort effort) {
  if (can_never_hold(some, linked)) return false;
  const HXL3_linked_bodies joined = joined_by(some, linked);
  const constraints others = some.size() < linked.constraints.size() ? linked.constraints : constraints();
  if (HXL3_search_joint_place({.linked = joined, .effort = effort, .others = others})) return true;
  const constraints drawn = effort == HXL3_effort::thorough ? with_common_planes(some, linked) : some;
  if (drawn.size() == some.size()) return false;
  const HXL3_linked_bodies few = joined_by(drawn, linked);
  HXL3_trial as_drawn(few);
  as_drawn.before.places.go_as_drawn();
  return as_drawn.keep(HXL3_search_joint_place({.linked = few, .effort = effort, .others = others}));
}

// Whether some hold together near by. Their bodies stay as they are.
bool have_place_near_by(const constraints& some, const HXL3_linked_nodes& linked) {
  {  // All that held as it was drawn has a place there.
    const HXL3_as_drawn view;
    if (std::ranges::all_of(some, &HXL3_v_node::is_satisfied)) return true;
  }
  if (can_never_hold(some, linked)) return false;
  const HXL3_linked_bodies few = joined_by(some, linked);
  const HXL3_trial only_a_look(few);
  return HXL3_search_joint_place({.linked = few, .effort = HXL3_effort::descent, .is_any_enough = true});
}

}  // namespace

bool HXL3_go_where_all_hold(const HXL3_linked_nodes& linked) {
  HXL3_trial there(linked.with_numbers());
  HXL3_go_where_balanced(linked);
  return there.keep(std::ranges::all_of(linked.constraints, &HXL3_v_node::is_satisfied));
}

namespace {

std::optional<HXL3_joint_ring> find_joint_ring(HXL3_v_node& last, const HXL3_linked_nodes& linked) {
  const HXL3_d_node* const d = last.as_d_node();
  const auto grows = [d](const HXL3_g_node* end) {
    return end->geometry->has_radius() && !d->is_dimension(HXL3_CONCENTRIC);
  };
  if (!d || std::ranges::any_of(d->ends(), grows)) return {};  // that may close it as well
  const double size = linked.size();
  std::vector<HXL3_joint_link> row = HXL3_find_joint_chain(last, linked, size);
  if (row.empty()) return {};
  return std::optional<HXL3_joint_ring>(std::in_place, *last.as_d_node(), std::move(row), size);
}

// Takes all to where it closes, if they hold there.
bool close_ring(HXL3_v_node& last, const HXL3_linked_nodes& linked) {
  std::optional<HXL3_joint_ring> ring = find_joint_ring(last, linked);
  if (!ring) return false;
  constraints own = ring->others();
  if (!ring->closes(own)) return false;
  own.push_back(&last);
  const HXL3_linked_bodies all = linked.with_numbers();
  if (std::ranges::any_of(all.bodies, HXL3_has_fixed_member)) return false;
  HXL3_trial closed(all);
  ring->go_there();
  HXL3_bring_along(all, linked.with_only(std::move(own)).with_numbers(), closed.before.places);
  closed.before.sides.update();
  return closed.keep(all.hold() && !HXL3_have_turned_over_for_value(all.constraints));
}

}  // namespace

constraints HXL3_find_open_ring(HXL3_v_node& last, const HXL3_linked_nodes& linked) {
  std::optional<HXL3_joint_ring> ring = find_joint_ring(last, linked);
  if (!ring) return {};
  constraints few = ring->others();
  if (ring->closes(few)) return {};
  HXL3_leave_out_innocent(
      few, [&ring](const constraints& some) { return !ring->closes(some, HXL3_joint_ring::look::near_by); });
  few.insert(few.begin(), &last);
  return few;
}

constraints HXL3_find_certainly_impossible(HXL3_v_node& unmet, const HXL3_linked_nodes& linked) {
  if (linked.constraints.size() > HXL3_most_examined)
    if (constraints known = HXL3_find_shorter_round(linked.with_numbers(), unmet); !known.empty())
      return known;
  for (const bool by_known : {true, false}) {
    const auto [far_first, on_shortest] = find_ways_round(unmet, linked, by_known);
    const std::size_t near = std::min(far_first.size(), std::max(HXL3_most_examined, on_shortest));
    const HXL3_linked_nodes around = linked.with_only({far_first.end() - near, far_first.end()});
    if (constraints known = HXL3_find_certain_contradiction(around.with_numbers()); !known.empty())
      return known;
    if (near == linked.constraints.size()) break;
  }
  return {};
}

namespace {

// Far fewer than all may already have no place: the shortest way round.
constraints find_shortest_ring(HXL3_v_node& unmet, const HXL3_linked_nodes& linked) {
  for (const bool by_known : {true, false}) {
    const auto [far_first, on_shortest] = find_ways_round(unmet, linked, by_known);
    const constraints ring(far_first.end() - on_shortest, far_first.end());
    if (2 * ring.size() > linked.constraints.size() || have_place_near_by(ring, linked)) continue;
    if (constraints pulling = find_pulling(ring, linked); !pulling.empty()) return pulling;
  }
  return {};
}

// Of the same bodies. Who takes no part is left out again.
void add_unmet_between(constraints& some, const constraints& all) {
  const std::unordered_set<HXL3_basic_g_node*> nodes = HXL3_nodes_at(some);
  const constraints before = some;
  std::ranges::copy_if(all, std::back_inserter(some), [&](HXL3_v_node* v) {
    return std::ranges::find(before, v) == before.end() && !v->is_satisfied() &&
           std::ranges::all_of(HXL3_nodes_at(*v), [&nodes](auto* node) { return nodes.contains(node); });
  });
}

bool find_place_from(const HXL3_kept_state& start, const HXL3_linked_nodes& linked) {
  HXL3_trial there(linked.with_numbers());
  start.put_back();
  return there.keep(HXL3_go_where_all_hold(linked));
}

// Such may hold on others, so many that got stuck on these may have a place. Many points seldom do.
bool have_sides(const constraints& some) {
  return std::ranges::any_of(
      some, [](HXL3_v_node* v) { return v->as_d_node() && HXL3_has_sides(*v->as_d_node()); });
}

bool contain_any(const constraints& some, const constraint_sets& sets) {
  const auto is_there = [&some](HXL3_v_node* v) { return std::ranges::find(some, v) != some.end(); };
  return std::ranges::any_of(sets,
                             [&](const constraints& each) { return std::ranges::all_of(each, is_there); });
}

// From where they were drawn, the same search would end as before.
bool were_searched_in_vain(const constraints& some, const HXL3_linked_nodes& linked,
                           const constraint_sets& without_place) {
  const auto is_as_drawn = [](const HXL3_g_node* body) {
    return !body->move_record && body->geometry->current_transform().is_identity();
  };
  return contain_any(some, without_place) && std::ranges::all_of(joined_by(some, linked).bodies, is_as_drawn);
}

// What pulls at one place may hold at another, far off or on other sides. Then what forbids that place takes
// part as well: first what joins the fewest others, later all. True where nothing does. With many, no other
// starts are tried, but that of all if they haven't been placed from there.
bool find_place_beside(constraints& some, const HXL3_linked_nodes& linked, HXL3_effort effort,
                       std::size_t one_by_one, const HXL3_kept_state* start,
                       const constraint_sets& without_place = {}) {
  while (!were_searched_in_vain(some, linked, without_place) && find_place(some, linked, effort)) {
    const std::size_t before = some.size();
    if (before < one_by_one) {
      if (HXL3_v_node* more = find_unmet_beside(some, linked.constraints)) {
        some.push_back(more);
        if (effort == HXL3_effort::descent) add_unmet_between(some, linked.constraints);
      }
    } else {
      if (start && find_place_from(*std::exchange(start, nullptr), linked)) return true;
      std::ranges::copy_if(linked.constraints, std::back_inserter(some),
                           std::not_fn(&HXL3_v_node::is_satisfied));
      constexpr std::size_t slowly = 8;  // by such a part of them
      if (some.size() > before && slowly * (some.size() - before) < before) some = linked.constraints;
    }
    if (some.size() == before) {
      if (before == linked.constraints.size() ||
          !HXL3_have_turned_over_for_value(linked.with_numbers().constraints))
        return true;
      some = linked.constraints;  // what has turned over takes part
    }
    if (some.size() > HXL3_most_examined && !have_sides(some)) effort = HXL3_effort::descent;
  }
  return false;
}

void leave_out_needless(constraints& few, HXL3_v_node& unmet, const HXL3_linked_nodes& linked) {
  if (constraints far_first = find_ways_round(unmet, {linked.nodes, few}, true).far_first; !far_first.empty())
    few.swap(far_first);
  HXL3_leave_out_innocent(few, [&](const constraints& some) { return !have_place_near_by(some, linked); });
}

// First a brief look finds some that have no place. That is only certain after a thorough one, which may lead
// to where all hold. Where it takes too many to forbid them all places, those that pull are told. With a
// start, all haven't been placed together yet.
constraints find_in_ring(HXL3_v_node& unmet, const HXL3_linked_nodes& ring, constraints few,
                         bool is_one_of_many, const constraint_sets& without_place,
                         const HXL3_kept_state* start) {
  if (few.empty()) few = {&unmet};     // nothing pulls: they only got stuck on their way
  constexpr std::size_t quickly = 16;  // of so many it soon shows whether they have a place
  if (is_one_of_many && ring.constraints.size() > quickly) return few;
  constraints some = few;
  if (find_place_beside(some, ring, HXL3_effort::descent, HXL3_most_examined, start)) return {};
  constexpr std::size_t most_reduced = 40;  // each is left out alone, which takes longer the more there are
  if (some.size() <= most_reduced) {
    leave_out_needless(some, unmet, ring);
    few = some;
  } else if (!have_sides(some)) {
    return few;
  }
  constexpr std::size_t a_few_more = 5;
  const std::size_t enough = few.size() + a_few_more;
  if (find_place_beside(some, ring, HXL3_effort::thorough, enough, nullptr, without_place)) return {};
  if (some.size() > most_reduced) return few;
  if (some.size() > enough) leave_out_needless(some, unmet, ring);
  return some;
}

// Where all others hold. They may still have another place with it.
constraints find_holding_off(HXL3_v_node& unmet, const HXL3_linked_nodes& ring) {
  for (const HXL3_linked_nodes& piece : HXL3_find_split_components_around(unmet, ring))
    if (constraints few = HXL3_find_opposed_to_unmet(piece); !few.empty()) return few;
  return {};
}

// One of the points that it joins may only have been drawn behind the others.
bool is_end_drawn_behind(HXL3_v_node& missed, const HXL3_linked_nodes& linked) {
  const std::vector<HXL3_basic_g_node*> ends = HXL3_nodes_at(missed);
  return std::ranges::any_of(ends, [&linked](HXL3_basic_g_node* end) {
    constraints ties;
    std::ranges::copy_if(linked.constraints, std::back_inserter(ties),
                         [end](HXL3_v_node* v) { return std::ranges::count(HXL3_nodes_at(*v), end) > 0; });
    return HXL3_search_joint_place({.linked = HXL3_linked_nodes{{end}, ties}.with_numbers()});
  });
}

}  // namespace

bool HXL3_is_one_held_off(const HXL3_linked_nodes& linked) {
  const HXL3_trial only_a_look(linked.with_numbers());
  const constraints missed = HXL3_go_where_most_hold(linked);
  if (missed.size() != 1) return false;
  HXL3_linked_nodes others = linked;
  std::erase(others.constraints, missed.front());
  if (!HXL3_go_where_all_hold(others)) return false;
  const constraints few = find_holding_off(*missed.front(), linked);
  return !few.empty() && few.size() <= HXL3_most_examined && !find_place(few, linked, HXL3_effort::restarts);
}

bool HXL3_is_one_length_too_many(const HXL3_linked_nodes& linked) {
  const HXL3_trial only_a_look(linked.with_numbers());
  only_a_look.before.places.go_as_drawn();
  constraints missed;
  std::ranges::copy_if(linked.constraints, std::back_inserter(missed),
                       std::not_fn(&HXL3_v_node::is_satisfied));
  return missed.size() == 1 && HXL3_is_held_by_others(*missed.front(), linked) &&
         !is_end_drawn_behind(*missed.front(), linked);
}

HXL3_impossible HXL3_find_impossible(HXL3_v_node& unmet, const HXL3_linked_nodes& linked, bool is_one_of_many,
                                     const constraint_sets& without_place) {
  const HXL3_linked_bodies all = linked.with_numbers();
  // Numbers can't be brought along.
  const HXL3_linked_nodes ring = all.numbers.empty() ? HXL3_find_ring_around(unmet, linked) : linked;
  const HXL3_linked_bodies bodies = ring.with_numbers();
  if (constraints known = HXL3_find_certainly_impossible(unmet, ring); !known.empty()) return {known, true};
  if (constraints open = HXL3_find_open_ring(unmet, ring); !open.empty()) return {open, true};
  if (close_ring(unmet, linked)) return {};
  const HXL3_kept_state start(all);
  constraints few = find_shortest_ring(unmet, ring);
  const HXL3_kept_state* const untried = few.empty() ? nullptr : &start;
  if (few.empty()) few = find_holding_off(unmet, ring);
  if (few.empty()) few = HXL3_find_opposed(ring);
  if (!std::ranges::all_of(ring.constraints, &HXL3_v_node::is_satisfied)) {
    const constraints pulling = few;
    few = find_in_ring(unmet, ring, std::move(few), is_one_of_many, without_place, untried);
    // A few have a place, but all together don't go there: better one is left out than many are lost.
    if (few.empty() && !unmet.is_satisfied()) few = pulling.empty() ? constraints{&unmet} : pulling;
  }
  if (few.empty()) {
    HXL3_bring_along(all, bodies, start.places);
  } else {
    start.put_back();
  }
  return {few};
}
