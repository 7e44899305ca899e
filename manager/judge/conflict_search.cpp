#include "judge/conflict_search.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <limits>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "decompose/linked_blocks.h"
#include "foundation/strategies.h"
#include "judge/conflict_proofs.h"
#include "judge/deletion_filter.h"
#include "judge/feasibility.h"
#include "judge/joint_loop.h"
#include "judge/opposed_constraints.h"
#include "judge/shortest_cycles.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "place/constraint_sides.h"
#include "place/turned_over.h"

namespace {

using constraints = std::vector<HXL3_v_node*>;

// An unsatisfied constraint, and its block: a conflict with it is there.
struct search {
  HXL3_v_node& unsatisfied;
  const HXL3_linked_nodes& block;
};
using strategy = HXL3_strategy<const search, HXL3_minimal_conflict>;

// --- Proofs: there is no solution, wherever the bodies go ---

HXL3_minimal_conflict proven(constraints conflict) { return {std::move(conflict), true}; }

bool is_dimension(const search& s) { return s.unsatisfied.as_d_node() != nullptr; }

// With the radii of these bodies.
HXL3_minimal_conflict prove_between_same_bodies(const search& s) {
  const HXL3_bodies_there joined = HXL3_free_bodies_at(*s.unsatisfied.as_d_node());
  const auto is_between_same = [&joined](HXL3_v_node* v) {
    if (HXL3_d_node* d = v->as_d_node()) return std::ranges::is_permutation(HXL3_free_bodies_at(*d), joined);
    const HXL3_r_node* r = v->as_r_node();
    return r && std::ranges::count(joined, HXL3_free_body_of(r->g_node())) > 0;
  };
  constraints all;
  std::ranges::copy_if(s.block.constraints, std::back_inserter(all), is_between_same);
  constraints found = HXL3_find_proven_conflict(s.block.with_only(std::move(all)).as_bodies());
  return std::ranges::count(found, &s.unsatisfied) > 0 ? proven(std::move(found)) : HXL3_minimal_conflict();
}

HXL3_minimal_conflict prove_by_short_cycles(const search& s) {
  for (const bool through_known : {true, false}) {
    const auto [longest_first, on_shortest] =
        HXL3_find_shortest_cycles(s.unsatisfied, s.block, through_known);
    const std::size_t count = std::min(longest_first.size(), std::max(HXL3_most_examined, on_shortest));
    const HXL3_linked_nodes nearby = s.block.with_only({longest_first.end() - count, longest_first.end()});
    if (HXL3_minimal_conflict found = proven(HXL3_find_proven_conflict(nearby.as_bodies()))) return found;
    if (count == s.block.constraints.size()) break;
  }
  return {};
}

// The distance of lines in one plane is 0 unless they are parallel. No descent leads there.
bool is_between_skew_lines(const HXL3_d_node& d) {
  const HXL3_geometry &first = *d.g_node_1()->geometry, &second = *d.g_node_2()->geometry;
  return d.is_dimension(HXL3_DISTANCE) && first.has_axis() && second.has_axis() &&
         !HXL3_directions_parallel(first, second);
}

// The other constraints join its ends by a chain of joints, and no motion of the joints satisfies it.
HXL3_minimal_conflict prove_by_open_loop(const search& s) {
  HXL3_d_node& last = *s.unsatisfied.as_d_node();
  const auto may_grow = [&last](const HXL3_g_node* end) {
    return end->geometry->has_radius() && !last.is_dimension(HXL3_CONCENTRIC);
  };
  // A larger radius may close the loop as well.
  if (std::ranges::any_of(last.ends(), may_grow) || is_between_skew_lines(last)) return {};
  const double size = s.block.size();
  std::vector<HXL3_joint_link> chain = HXL3_find_joint_chain(last, s.block, size);
  if (chain.empty()) return {};
  HXL3_joint_loop loop(last, std::move(chain), size);
  constraints found = loop.others();
  if (loop.closes(found)) return {};
  HXL3_filter_by_deletion(
      found, [&loop](const constraints& some) { return !loop.closes(some, HXL3_joint_loop::look::nearby); });
  found.insert(found.begin(), &last);
  return proven(std::move(found));
}

constexpr strategy proofs[] = {
    {"same two bodies", is_dimension, prove_between_same_bodies},
    {"short cycles", HXL3_always, prove_by_short_cycles},
    {"open loop of joints", is_dimension, prove_by_open_loop},
};

// --- Candidates: a few constraints whose gradients cancel each other ---

HXL3_minimal_conflict find_on_shortest_cycle(const search& s) {
  for (const bool through_known : {true, false}) {
    const auto [longest_first, on_shortest] =
        HXL3_find_shortest_cycles(s.unsatisfied, s.block, through_known);
    const constraints cycle(longest_first.end() - on_shortest, longest_first.end());
    if (2 * cycle.size() > s.block.constraints.size() || HXL3_have_solution_nearby(cycle, s.block)) continue;
    constraints found = HXL3_find_opposed(s.block.with_only(s.block.with_dependences(cycle)));
    std::erase_if(found, [](HXL3_v_node* v) { return v->as_d_node() && v->as_d_node()->is_dependence(); });
    if (!found.empty()) return {found};
  }
  return {};
}

HXL3_minimal_conflict find_in_split_component(const search& s) {
  return {HXL3_find_opposed_to(s.unsatisfied, s.block)};
}

HXL3_minimal_conflict find_in_block(const search& s) { return {HXL3_find_opposed(s.block)}; }

constexpr strategy candidates[] = {
    {"shortest cycle", HXL3_always, find_on_shortest_cycle},
    {"split component", HXL3_always, find_in_split_component},
    {"block", HXL3_always, find_in_block},
};

// --- Whether a candidate is infeasible ---

// Constraints with sides may have a solution on other sides, where a descent doesn't lead. Large sets of
// distances between points seldom have another solution.
bool have_sides(const constraints& some) {
  return std::ranges::any_of(
      some, [](HXL3_v_node* v) { return v->as_d_node() && HXL3_has_sides(*v->as_d_node()); });
}

class verification {
 public:
  verification(const HXL3_conflict_problem& problem, const HXL3_linked_nodes& block,
               const HXL3_kept_state& start)
      : problem_(problem), block_(block), all_(block.constraints), start_(start) {}

  // A candidate for which descents find no solution is reduced, and then confirmed by a thorough search.
  // Where this would take too long, the candidate is returned as it is. Empty if all constraints have a
  // solution.
  constraints run(constraints candidate) const {
    // Constraints of a block that is searched in any case. Without the search, two plates that were drawn far
    // apart seem to be in conflict when a third constraint can't be satisfied.
    constexpr std::size_t most_of_many = 16;
    // A row of rectangles needs the reduction. A mast of more bars, held by a cable, is reported as a whole.
    constexpr std::size_t most_reduced = 40;
    // So many constraints are added one by one in the thorough search, and reduced by it. Each takes a
    // search.
    constexpr std::size_t a_few_more = 5;
    if (problem_.is_one_of_many && all_.size() > most_of_many) return candidate;
    constraints grown = candidate;
    if (solve_or_grow(grown, HXL3_effort::descent, HXL3_most_examined)) return {};
    if (grown.size() <= most_reduced) {
      reduce(grown, HXL3_effort::descent);
      candidate = grown;
    } else if (!have_sides(grown)) {
      return candidate;
    }
    const std::size_t enough = candidate.size() + a_few_more;
    if (solve_or_grow(grown, HXL3_effort::thorough, enough)) return {};
    if (grown.size() > most_reduced) return candidate;
    // Descents would miss the solutions for which the candidate was extended.
    if (grown.size() > candidate.size())
      reduce(grown, grown.size() > enough ? HXL3_effort::descent : HXL3_effort::thorough);
    return grown;
  }

 private:
  // While the set has a solution, constraints that are unsatisfied there are added to it: one by one, or all
  // at once if the set is large. Returns whether all constraints have a solution.
  bool solve_or_grow(constraints& set, HXL3_effort effort, std::size_t one_by_one) const {
    bool is_start_untried = effort == HXL3_effort::descent;
    while (!is_known_infeasible(set) && HXL3_solve_some(set, block_, effort)) {
      const std::size_t before = set.size();
      if (before < one_by_one) {
        if (HXL3_v_node* next = find_next(set)) {
          set.push_back(next);
          if (effort == HXL3_effort::descent) add_unsatisfied_between_same_nodes(set);
        }
      } else {
        if (std::exchange(is_start_untried, false) && descend_from_start()) return true;
        add_unsatisfied(set, [](HXL3_v_node*) { return true; });
      }
      if (set.size() == before) {
        if (before == all_.size() || !HXL3_have_turned_over_for_value(block_.as_bodies().constraints))
          return true;
        set = all_;  // a body that has turned over takes part in the conflict
      }
      if (set.size() > HXL3_most_examined && !have_sides(set)) effort = HXL3_effort::descent;
    }
    return false;
  }

  // The same search from where the bodies were drawn would end as before.
  bool is_known_infeasible(const constraints& set) const {
    const auto takes_part = [&set](HXL3_v_node* v) { return std::ranges::count(set, v) > 0; };
    const auto is_part = [&](const constraints& each) { return std::ranges::all_of(each, takes_part); };
    const auto is_as_drawn = [](const HXL3_g_node* body) {
      return !body->move_record && body->geometry->current_transform().is_identity();
    };
    return std::ranges::any_of(problem_.infeasible, is_part) &&
           std::ranges::all_of(HXL3_joined_by(set, block_).bodies, is_as_drawn);
  }

  bool descend_from_start() const {
    HXL3_trial solution(block_.as_bodies());
    start_.put_back();
    return solution.keep(HXL3_descend_to_solution(block_));
  }

  // The unsatisfied constraint outside the set that joins the fewest further nodes. Of equal ones, one whose
  // ends have many constraints. Null if all are satisfied.
  HXL3_v_node* find_next(const constraints& set) const {
    const std::unordered_set<HXL3_basic_g_node*> nodes = HXL3_nodes_at(set);
    std::unordered_map<const HXL3_g_node*, std::ptrdiff_t> uses;
    for (HXL3_v_node* v : all_)
      if (const HXL3_d_node* d = v->as_d_node())
        for (const HXL3_g_node* end : {d->g_node_1(), d->g_node_2()}) ++uses[end];
    HXL3_v_node* found = nullptr;
    std::pair fewest(std::numeric_limits<std::ptrdiff_t>::max(), std::ptrdiff_t(0));
    for (HXL3_v_node* v : all_) {
      if (std::ranges::find(set, v) != set.end()) continue;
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

  // Rounding errors may leave an equation of the set unsatisfied. It isn't added again.
  void add_unsatisfied(constraints& set, const auto& is_considered) const {
    const constraints before = set;
    std::ranges::copy_if(all_, std::back_inserter(set), [&](HXL3_v_node* v) {
      return std::ranges::find(before, v) == before.end() && !v->is_satisfied() && is_considered(v);
    });
  }
  void add_unsatisfied_between_same_nodes(constraints& set) const {
    const std::unordered_set<HXL3_basic_g_node*> nodes = HXL3_nodes_at(set);
    add_unsatisfied(set, [&nodes](HXL3_v_node* v) {
      return std::ranges::all_of(HXL3_nodes_at(*v), [&nodes](auto* node) { return nodes.contains(node); });
    });
  }

  void reduce(constraints& set, HXL3_effort effort) const {
    constraints sorted =
        HXL3_find_shortest_cycles(problem_.unsatisfied, {block_.nodes, set}, true).longest_first;
    if (!sorted.empty()) set.swap(sorted);
    HXL3_filter_by_deletion(set, [this, effort](const constraints& some) {
      if (effort == HXL3_effort::descent) return !HXL3_have_solution_nearby(some, block_);
      const HXL3_trial only_a_look(block_.as_bodies());
      return !HXL3_solve_some(some, block_, effort);
    });
  }

  const HXL3_conflict_problem& problem_;
  const HXL3_linked_nodes& block_;
  const constraints& all_;
  const HXL3_kept_state& start_;
};

constexpr auto are_infeasible = [](const HXL3_minimal_conflict&) { return false; };  // no solution to log

}  // namespace

constraints HXL3_prove_conflict(HXL3_v_node& unsatisfied, const HXL3_linked_nodes& block) {
  const search around{unsatisfied, block};
  return HXL3_run_strategies(proofs, around, are_infeasible).constraints;
}

HXL3_minimal_conflict HXL3_find_minimal_conflict(const HXL3_conflict_problem& problem) {
  HXL3_v_node& unsatisfied = problem.unsatisfied;
  const HXL3_linked_bodies all = problem.component.as_bodies();
  // Other bodies can follow the block around the constraint, but variables can't.
  const HXL3_linked_nodes block =
      all.variables.empty() ? HXL3_find_block_around(unsatisfied, problem.component) : problem.component;
  if (HXL3_minimal_conflict found = proven(HXL3_prove_conflict(unsatisfied, block))) return found;
  const HXL3_kept_state start(all);
  const search around{unsatisfied, block};
  constraints found = HXL3_run_strategies(candidates, around, are_infeasible).constraints;
  if (!std::ranges::all_of(block.constraints, &HXL3_v_node::is_satisfied)) {
    const constraints candidate = found.empty() ? constraints{&unsatisfied} : found;
    found = verification(problem, block, start).run(candidate);
    // Its parts have solutions, but no search has satisfied all constraints together. Then a single one is
    // set aside, since otherwise many would be unsatisfied.
    if (found.empty() && !unsatisfied.is_satisfied()) found = candidate;
  }
  if (found.empty())
    HXL3_let_blocks_follow(all, block.as_bodies(), start.places);
  else
    start.put_back();
  return {found};
}
