#include "place/incremental_placement.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "linked/trial.h"
#include "place/consistent_bodies.h"
#include "place/joint_search.h"
#include "place/joint_solver.h"

namespace {

// --- Budgets ---

// Restarts of basin hopping for one part of the problem.
constexpr std::size_t restarts_again = 2;     // if the same bodies had no solution before
constexpr std::size_t restarts_to_probe = 1;  // if there is mostly no solution

// Passes over all bodies. Each begins with the bodies that had no solution in the last one. For a few bodies,
// each pass takes twice as many restarts as the last one.
constexpr int passes_of_few = 4, passes_of_many = 2;

// In the order of the bodies, a failure counts as so many constraints. Of 20 nets of 32 blocks on wrong
// sides, 18 are solved with 2, and 17 with 0.
constexpr int conflict_weight = 2;
// After so many failures, the constraints on a body mostly contradict each other.
constexpr int most_conflicts = 5;
// Beside a consistent part, either ever more bodies soon find their places, or hardly any does. Nets of
// hundreds of parts took twice as long without this limit.
constexpr std::size_t most_failures_in_row = 10;

class incremental_placement {
 public:
  // The bodies of the consistent part stay as drawn.
  incremental_placement(HXL3_joint_solver& solver, HXL3_random& random, HXL3_linked_bodies consistent = {})
      : solver_(solver), linked_(solver.linked), random_(random), consistent_(std::move(consistent)) {
    consistent_.radii = linked_.radii;
    anchors_.insert(consistent_.bodies.begin(), consistent_.bodies.end());
    if (!anchors_.empty()) may_stay_.insert(linked_.bodies.begin(), linked_.bodies.end());
  }

  bool run(std::size_t restarts, bool may_leave_out = false) {
    restarts_ = restarts;
    solver_.go_to_start();
    placed_ = consistent_;
    unplaced_ = {linked_.bodies.begin(), linked_.bodies.end()};
    for (const HXL3_g_node* body : placed_.bodies) unplaced_.erase(body);
    const std::size_t most_failures = anchors_.empty() ? linked_.bodies.size() : most_failures_in_row;
    std::size_t failures = 0, fewest_unplaced = unplaced_.size();
    while (!unplaced_.empty()) {
      const HXL3_linked_bodies next = take_next();
      if (place(next) || (may_leave_out && place_with_some_left_out(next))) continue;
      if (linked_.bodies.size() <= HXL3_few_bodies) return false;
      if (!anchors_.empty() && unplaced_.size() < fewest_unplaced) {
        fewest_unplaced = unplaced_.size();
        failures = 0;
      }
      const HXL3_g_node& body = *next.bodies.front();
      if (failures++ == most_failures || conflicts_[&body] > most_conflicts) return false;
      backtrack_from(body);
    }
    return linked_.hold();
  }

 private:
  using body_set = std::unordered_set<const HXL3_g_node*>;

  // --- The order ---

  // The body with most constraints to placed bodies, and these constraints. A body that satisfies them as
  // drawn comes first.
  HXL3_linked_bodies take_next() {
    std::unordered_map<const HXL3_g_node*, std::vector<HXL3_d_node*>> to_placed;
    for (HXL3_d_node* d : linked_.constraints) {
      HXL3_bodies_there open;
      std::ranges::copy_if(HXL3_free_bodies_at(*d), std::back_inserter(open),
                           [this](const HXL3_g_node* body) { return unplaced_.contains(body); });
      if (!open.empty() && std::ranges::count(open, open.front()) == std::ssize(open))
        to_placed[open.front()].push_back(d);
    }
    const auto rank = [&](const HXL3_g_node* body) {
      const std::vector<HXL3_d_node*>& own = to_placed[body];
      const bool is_right =
          !own.empty() && has_stayed(body) && std::ranges::all_of(own, &HXL3_v_node::is_satisfied);
      const int degree = static_cast<int>(own.size());
      return std::tuple(unplaced_.contains(body), is_right,
                        degree == 0 ? 0 : degree + conflict_weight * conflicts_[body]);
    };
    HXL3_g_node* const next = *std::ranges::max_element(linked_.bodies, {}, rank);
    unplaced_.erase(next);
    return {.bodies = {next}, .constraints = to_placed[next], .radii = linked_.radii};
  }

  // The bodies around one without a solution lose their places, and are placed after it. Each failure extends
  // this neighbourhood by one constraint.
  void backtrack_from(const HXL3_g_node& body) {
    body_set around{&body};
    unplaced_.insert(&body);
    for (int steps = conflicts_[&body]; steps > 0; --steps)
      for (const HXL3_g_node* each : std::vector(around.begin(), around.end()))
        for (HXL3_d_node* d : solver_.constraints_on(*each))
          for (const HXL3_g_node* other : HXL3_free_bodies_at(*d))
            if (std::ranges::count(placed_.bodies, other) > 0 && unplaced_.insert(other).second)
              around.insert(other);
    for (const HXL3_g_node* each : around) may_stay_.erase(each);
    const auto is_unplaced = [this](const HXL3_g_node* each) { return unplaced_.contains(each); };
    std::erase_if(placed_.bodies, is_unplaced);
    std::erase_if(placed_.constraints,
                  [&](HXL3_d_node* d) { return std::ranges::any_of(HXL3_free_bodies_at(*d), is_unplaced); });
  }

  // --- The next body ---

  bool place(const HXL3_linked_bodies& next) {
    HXL3_linked_bodies with_next = placed_;
    add(next, with_next);
    const std::size_t restarts_alone = is_overconstrained(next) ? restarts_to_probe : restarts_;
    if (next.hold() || solve(next, restarts_alone) || solve_with_placed(next, with_next)) {
      placed_ = std::move(with_next);
      return true;
    }
    ++conflicts_[next.bodies.front()];
    return false;
  }
  // Such a body seldom has a solution unless placed bodies move.
  static bool is_overconstrained(const HXL3_linked_bodies& next) {
    int taken = 0;
    for (const HXL3_d_node* d : next.constraints) taken += d->dof();
    return taken > next.bodies.front()->free_dof();
  }

  // Of many placed bodies, only the closest ones move.
  bool solve_with_placed(const HXL3_linked_bodies& next, const HXL3_linked_bodies& all) {
    if (solve_between_anchors(next, all)) return true;
    if (all.bodies.size() <= HXL3_few_bodies) return solve(all, restarts_);
    const int conflicts = conflicts_[next.bodies.front()];
    return solve(closest_to(next, all, HXL3_few_bodies), conflicts > 1 ? restarts_again : restarts_) ||
           (conflicts == 0 && solve(closest_to(next, all, HXL3_few), restarts_to_probe));
  }
  // Restarts the moved bodies around the next one from where they were drawn. They are bounded by bodies that
  // have stayed there, or else by anchors.
  bool solve_between_anchors(const HXL3_linked_bodies& next, const HXL3_linked_bodies& all) {
    return !may_stay_.empty() &&
           (solve_between(next, all, [this](const HXL3_g_node* body) { return has_stayed(body); }) ||
            solve_between(next, all, [this](const HXL3_g_node* body) { return anchors_.contains(body); }));
  }
  bool solve_between(const HXL3_linked_bodies& next, HXL3_linked_bodies all, const auto& stays) {
    std::erase_if(all.bodies, stays);
    const HXL3_linked_bodies between = closest_to(next, all, HXL3_few);
    if (between.bodies.size() == 1) return false;
    HXL3_trial together(between);
    together.before.places.undo_step();
    for (const HXL3_d_node* d : between.constraints) solver_.start_sides.restore_of(d);
    return together.keep(solve(between, restarts_));
  }
  bool has_stayed(const HXL3_g_node* body) const {
    return may_stay_.contains(body) && body->geometry->current_transform().is_identity();
  }
  // By breadth-first search along constraints.
  static HXL3_linked_bodies closest_to(const HXL3_linked_bodies& next, const HXL3_linked_bodies& all,
                                       std::size_t most) {
    HXL3_linked_bodies near{.bodies = next.bodies, .radii = all.radii};
    std::unordered_set<const HXL3_d_node*> seen;
    for (std::size_t i = 0; i < near.bodies.size(); ++i)
      for (HXL3_d_node* d : all.constraints) {
        const HXL3_bodies_there joined = HXL3_free_bodies_at(*d);
        if (std::ranges::count(joined, near.bodies[i]) == 0 || !seen.insert(d).second) continue;
        near.constraints.push_back(d);
        for (HXL3_g_node* body : joined)
          if (near.bodies.size() < most && std::ranges::count(near.bodies, body) == 0 &&
              std::ranges::count(all.bodies, body) > 0)
            near.bodies.push_back(body);
      }
    return near;
  }

  // --- Without a solution for all constraints ---

  // Leaves out one constraint of the next body. If that isn't enough, all other bodies stay, and as many of
  // its constraints as possible are satisfied.
  bool place_with_some_left_out(const HXL3_linked_bodies& next) {
    HXL3_linked_bodies with_next = placed_;
    add(next, with_next);
    for (HXL3_d_node* left_out : next.constraints) {
      if (with_next.bodies.size() > HXL3_few_bodies) break;
      HXL3_linked_bodies most = with_next;
      std::erase(most.constraints, left_out);
      if (!solve(most, restarts_to_probe)) continue;
      placed_ = std::move(most);
      return true;
    }
    add(solve_for_most(next), placed_);
    return true;
  }
  // Adds constraints greedily, once from each constraint, since the result depends on the first one.
  HXL3_linked_bodies solve_for_most(const HXL3_linked_bodies& next) {
    const std::vector<HXL3_d_node*>& all = next.constraints;
    HXL3_linked_bodies best{.bodies = next.bodies, .radii = next.radii};
    for (std::size_t first = 0; first + best.constraints.size() < all.size(); ++first) {
      HXL3_trial trial(next);
      HXL3_linked_bodies now{.bodies = next.bodies, .radii = next.radii};
      for (std::size_t i = 0; i < all.size(); ++i) {
        now.constraints.push_back(all[(first + i) % all.size()]);
        if (!now.hold() && !solve(now, restarts_to_probe)) now.constraints.pop_back();
      }
      if (trial.keep(now.constraints.size() > best.constraints.size())) best = std::move(now);
    }
    return best;
  }

  // A smaller problem, from the present places of its bodies.
  bool solve(const HXL3_linked_bodies& part, std::size_t restarts) {
    return HXL3_search_joint_place({.linked = part,
                                    .may_flip_planes = solver_.problem.may_flip_planes,
                                    .restarts = restarts,
                                    .is_any_enough = part.bodies.size() > 1,
                                    .random = &random_});
  }
  void add(const HXL3_linked_bodies& more, HXL3_linked_bodies& part) const {
    part.add(more);
    part.radii = linked_.radii;
  }

  HXL3_joint_solver& solver_;
  const HXL3_linked_bodies& linked_;
  HXL3_random& random_;
  std::size_t restarts_ = HXL3_usual_restarts;

  HXL3_linked_bodies placed_;  // with the constraints that hold among them
  body_set unplaced_;
  std::unordered_map<const HXL3_g_node*, int> conflicts_;  // how often a body had no solution so far

  HXL3_linked_bodies consistent_;
  body_set anchors_;   // the bodies of the consistent part
  body_set may_stay_;  // as drawn, since they haven't lost their places for another body
};

std::ptrdiff_t count_unsatisfied(const HXL3_linked_bodies& linked) {
  return std::ranges::count_if(linked.constraints, std::not_fn(&HXL3_v_node::is_satisfied));
}

}  // namespace

bool HXL3_place_incrementally(HXL3_joint_solver& solver) {
  const HXL3_kept_state before(solver.linked);
  const std::ptrdiff_t unsatisfied_before = count_unsatisfied(solver.linked);
  const bool are_few = solver.linked.bodies.size() <= HXL3_few_bodies;
  incremental_placement placement(solver, solver.random);
  std::size_t restarts = HXL3_usual_restarts;
  for (int pass = 0; pass < (are_few ? passes_of_few : passes_of_many); ++pass) {
    if (placement.run(restarts)) return true;
    if (are_few) restarts *= 2;
  }
  if (incremental_placement(solver, solver.random).run(HXL3_usual_restarts, true)) return true;
  if (count_unsatisfied(solver.linked) > unsatisfied_before) before.put_back();
  return false;
}

bool HXL3_complete_consistent_part(HXL3_joint_solver& solver) {
  HXL3_random random;  // of its own, so that a failure doesn't change the next strategies
  HXL3_trial beside(solver.linked);
  solver.go_to_start();
  HXL3_linked_bodies consistent = HXL3_find_consistent_bodies(solver.linked);
  return !consistent.bodies.empty() &&
         beside.keep(incremental_placement(solver, random, std::move(consistent)).run(HXL3_usual_restarts));
}
