#include "judge/conflict_search.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <limits>
#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "decompose/linked_blocks.h"
#include "judge/certain_contradiction.h"
#include "judge/common_solution.h"
#include "judge/deletion_filter.h"
#include "judge/joint_loop.h"
#include "judge/opposed_constraints.h"
#include "judge/shortest_cycles.h"
#include "judge/single_conflict.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "place/constraint_sides.h"
#include "place/turned_over.h"

namespace {

using constraints = std::vector<HXL3_v_node*>;
using constraint_sets = std::span<const constraints>;

// --- Proofs: there is no solution, wherever the bodies go ---

// Many constraints: lengths alone tell it soon.
constraints prove_by_lengths(HXL3_v_node& unmet, const HXL3_linked_nodes& block) {
  if (block.constraints.size() <= HXL3_most_examined) return {};
  return HXL3_find_shorter_round(block.with_numbers(), unmet);
}

constraints prove_by_short_cycles(HXL3_v_node& unmet, const HXL3_linked_nodes& block) {
  for (const bool through_known : {true, false}) {
    const auto [longest_first, on_shortest] = HXL3_find_shortest_cycles(unmet, block, through_known);
    const std::size_t count = std::min(longest_first.size(), std::max(HXL3_most_examined, on_shortest));
    const HXL3_linked_nodes nearby = block.with_only({longest_first.end() - count, longest_first.end()});
    if (constraints found = HXL3_find_certain_contradiction(nearby.with_numbers()); !found.empty())
      return found;
    if (count == block.constraints.size()) break;
  }
  return {};
}

std::optional<HXL3_joint_loop> find_joint_loop(HXL3_v_node& last, const HXL3_linked_nodes& block) {
  const HXL3_d_node* const d = last.as_d_node();
  const auto may_grow = [d](const HXL3_g_node* end) {
    return end->geometry->has_radius() && !d->is_dimension(HXL3_CONCENTRIC);
  };
  if (!d || std::ranges::any_of(d->ends(), may_grow)) return {};  // that may close the loop as well
  const double size = block.size();
  std::vector<HXL3_joint_link> chain = HXL3_find_joint_chain(last, block, size);
  if (chain.empty()) return {};
  return std::optional<HXL3_joint_loop>(std::in_place, *last.as_d_node(), std::move(chain), size);
}

// The other constraints join its ends by a chain of joints, and that loop can't close.
constraints prove_by_open_loop(HXL3_v_node& last, const HXL3_linked_nodes& block) {
  std::optional<HXL3_joint_loop> loop = find_joint_loop(last, block);
  if (!loop) return {};
  constraints found = loop->others();
  if (loop->closes(found)) return {};
  HXL3_filter_by_deletion(found, [&loop](const constraints& some) {
    return !loop->closes(some, HXL3_joint_loop::look::near_by);
  });
  found.insert(found.begin(), &last);
  return found;
}

using proof = constraints (*)(HXL3_v_node& unmet, const HXL3_linked_nodes& block);
constexpr proof proofs[] = {prove_by_lengths, prove_by_short_cycles, prove_by_open_loop};

// --- A quick solution ---

// Closes the loop of joints, and brings all other bodies along.
bool close_loop(HXL3_v_node& last, const HXL3_linked_nodes& component) {
  std::optional<HXL3_joint_loop> loop = find_joint_loop(last, component);
  if (!loop) return false;
  constraints own = loop->others();
  if (!loop->closes(own)) return false;
  own.push_back(&last);
  const HXL3_linked_bodies all = component.with_numbers();
  if (std::ranges::any_of(all.bodies, HXL3_has_fixed_member)) return false;
  HXL3_trial closed(all);
  loop->go_there();
  HXL3_bring_along(all, component.with_only(std::move(own)).with_numbers(), closed.before.places);
  closed.before.sides.update();
  return closed.keep(all.hold() && !HXL3_have_turned_over_for_value(all.constraints));
}

// --- Candidates: a few constraints that pull against each other ---

constraints find_on_shortest_cycle(HXL3_v_node& unmet, const HXL3_linked_nodes& block) {
  for (const bool through_known : {true, false}) {
    const auto [longest_first, on_shortest] = HXL3_find_shortest_cycles(unmet, block, through_known);
    const constraints cycle(longest_first.end() - on_shortest, longest_first.end());
    if (2 * cycle.size() > block.constraints.size() || HXL3_have_solution_nearby(cycle, block)) continue;
    constraints found = HXL3_find_opposed(block.with_only(block.with_dependences(cycle)));
    std::erase_if(found, [](HXL3_v_node* v) { return v->as_d_node() && v->as_d_node()->is_dependence(); });
    if (!found.empty()) return found;
  }
  return {};
}

constraints find_in_block(HXL3_v_node&, const HXL3_linked_nodes& block) { return HXL3_find_opposed(block); }

struct candidate {
  constraints (*find)(HXL3_v_node& unmet, const HXL3_linked_nodes& block);
  bool is_block_untried = false;  // there may be a descent to where all hold
};
constexpr candidate candidates[] = {
    {find_on_shortest_cycle, true},
    {HXL3_find_held_off},
    {find_in_block},
};

// --- A candidate is infeasible, or it has to grow ---

// Of the constraints that don't hold beside the candidate, the one that joins the fewest further nodes. Among
// equals, rather one in a plane that many others share. Null when all hold.
HXL3_v_node* find_next(const constraints& candidate, const constraints& all) {
  const std::unordered_set<HXL3_basic_g_node*> nodes = HXL3_nodes_at(candidate);
  std::unordered_map<const HXL3_g_node*, std::ptrdiff_t> uses;
  for (HXL3_v_node* v : all)
    if (const HXL3_d_node* d = v->as_d_node())
      for (const HXL3_g_node* end : {d->g_node_1(), d->g_node_2()}) ++uses[end];
  HXL3_v_node* found = nullptr;
  std::pair fewest(std::numeric_limits<std::ptrdiff_t>::max(), std::ptrdiff_t(0));
  for (HXL3_v_node* v : all) {
    if (std::ranges::find(candidate, v) != candidate.end()) continue;
    const std::vector<HXL3_basic_g_node*> joined = HXL3_nodes_at(*v);
    const auto further = std::ranges::count_if(joined, [&](auto* node) { return !nodes.contains(node); });
    const HXL3_d_node* d = v->as_d_node();
    const std::pair now(further, d ? -std::min(uses[d->g_node_1()], uses[d->g_node_2()]) : 0);
    if (now >= fewest || v->is_satisfied()) continue;
    found = v;
    fewest = now;
  }
  return found;
}

void add_unmet_between_same_nodes(constraints& candidate, const constraints& all) {
  const std::unordered_set<HXL3_basic_g_node*> nodes = HXL3_nodes_at(candidate);
  const constraints before = candidate;
  std::ranges::copy_if(all, std::back_inserter(candidate), [&](HXL3_v_node* v) {
    return std::ranges::find(before, v) == before.end() && !v->is_satisfied() &&
           std::ranges::all_of(HXL3_nodes_at(*v), [&nodes](auto* node) { return nodes.contains(node); });
  });
}

// Constraints with sides may hold on other sides, so many that got stuck may still have a solution. Many
// distances between points seldom do.
bool have_sides(const constraints& some) {
  return std::ranges::any_of(
      some, [](HXL3_v_node* v) { return v->as_d_node() && HXL3_has_sides(*v->as_d_node()); });
}

// The same search from where the bodies were drawn would end as before.
bool is_known_infeasible(const constraints& candidate, const HXL3_linked_nodes& block,
                         constraint_sets infeasible) {
  const auto takes_part = [&candidate](HXL3_v_node* v) { return std::ranges::count(candidate, v) > 0; };
  const auto is_as_drawn = [](const HXL3_g_node* body) {
    return !body->move_record && body->geometry->current_transform().is_identity();
  };
  return std::ranges::any_of(
             infeasible, [&](const constraints& each) { return std::ranges::all_of(each, takes_part); }) &&
         std::ranges::all_of(HXL3_joined_by(candidate, block).bodies, is_as_drawn);
}

struct growth {
  HXL3_effort effort;                      // of each search for a solution
  std::size_t one_by_one;                  // so many constraints: then all that don't hold are added at once
  const HXL3_kept_state* start = nullptr;  // from where the whole block wasn't tried yet
  constraint_sets infeasible = {};
};

// As long as the candidate has a solution, constraints that don't hold there are added. True where all hold.
bool solve_or_grow(constraints& candidate, const HXL3_linked_nodes& block, growth by) {
  const constraints& all = block.constraints;
  while (!is_known_infeasible(candidate, block, by.infeasible) &&
         HXL3_solve_some(candidate, block, by.effort)) {
    const std::size_t before = candidate.size();
    if (before < by.one_by_one) {
      if (HXL3_v_node* next = find_next(candidate, all)) {
        candidate.push_back(next);
        if (by.effort == HXL3_effort::descent) add_unmet_between_same_nodes(candidate, all);
      }
    } else {
      if (by.start) {
        HXL3_trial solution(block.with_numbers());
        std::exchange(by.start, nullptr)->put_back();
        if (solution.keep(HXL3_descend_to_solution(block))) return true;
      }
      std::ranges::copy_if(all, std::back_inserter(candidate), std::not_fn(&HXL3_v_node::is_satisfied));
      constexpr std::size_t slowly = 8;  // growth by less than this part
      if (candidate.size() > before && slowly * (candidate.size() - before) < before) candidate = all;
    }
    if (candidate.size() == before) {
      if (before == all.size() || !HXL3_have_turned_over_for_value(block.with_numbers().constraints))
        return true;
      candidate = all;  // what has turned over takes part
    }
    if (candidate.size() > HXL3_most_examined && !have_sides(candidate)) by.effort = HXL3_effort::descent;
  }
  return false;
}

void reduce(constraints& conflict, HXL3_v_node& unmet, const HXL3_linked_nodes& block) {
  constraints longest_first = HXL3_find_shortest_cycles(unmet, {block.nodes, conflict}, true).longest_first;
  if (!longest_first.empty()) conflict.swap(longest_first);
  HXL3_filter_by_deletion(conflict,
                          [&](const constraints& some) { return !HXL3_have_solution_nearby(some, block); });
}

// A candidate that descents find infeasible is reduced, and then confirmed by a thorough search. Where that
// would take too long, it counts as it is. Empty where all hold.
constraints verify(constraints candidate, const HXL3_conflict_problem& problem,
                   const HXL3_linked_nodes& block, const HXL3_kept_state* start) {
  constexpr std::size_t most_of_many = 16, most_reduced = 40, a_few_more = 5;
  if (problem.is_one_of_many && block.constraints.size() > most_of_many) return candidate;
  constraints grown = candidate;
  if (solve_or_grow(grown, block, {HXL3_effort::descent, HXL3_most_examined, start})) return {};
  if (grown.size() <= most_reduced) {
    reduce(grown, problem.unmet, block);
    candidate = grown;
  } else if (!have_sides(grown)) {
    return candidate;
  }
  const std::size_t enough = candidate.size() + a_few_more;
  if (solve_or_grow(grown, block, {HXL3_effort::thorough, enough, nullptr, problem.infeasible})) return {};
  if (grown.size() > most_reduced) return candidate;
  if (grown.size() > enough) reduce(grown, problem.unmet, block);
  return grown;
}

}  // namespace

constraints HXL3_prove_conflict(HXL3_v_node& unmet, const HXL3_linked_nodes& block) {
  for (const proof each : proofs)
    if (constraints found = each(unmet, block); !found.empty()) return found;
  return {};
}

HXL3_minimal_conflict HXL3_find_conflict(const HXL3_conflict_problem& problem) {
  HXL3_v_node& unmet = problem.unmet;
  const HXL3_linked_bodies all = problem.component.with_numbers();
  // Other bodies can follow a block, but numbers can't.
  const HXL3_linked_nodes block =
      all.numbers.empty() ? HXL3_find_ring_around(unmet, problem.component) : problem.component;
  const HXL3_linked_bodies bodies = block.with_numbers();
  if (constraints found = HXL3_prove_conflict(unmet, block); !found.empty()) return {found, true};
  if (close_loop(unmet, problem.component)) return {};
  const HXL3_kept_state start(all);
  constraints found;
  const HXL3_kept_state* untried = nullptr;
  for (const candidate& each : candidates) {
    found = each.find(unmet, block);
    if (found.empty()) continue;
    if (each.is_block_untried) untried = &start;
    break;
  }
  if (!std::ranges::all_of(block.constraints, &HXL3_v_node::is_satisfied)) {
    const constraints stuck = found.empty() ? constraints{&unmet} : found;
    found = verify(stuck, problem, block, untried);
    // Parts of it have solutions, but the whole doesn't get there: better one is set aside than many fail.
    if (found.empty() && !unmet.is_satisfied()) found = stuck;
  }
  if (found.empty())
    HXL3_bring_along(all, bodies, start.places);
  else
    start.put_back();
  return {found};
}
