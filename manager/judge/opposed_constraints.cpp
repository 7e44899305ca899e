/*
 * Solves the equations of linked constraints, or compares the ranks of their gradients, to tell
 * which constraints conflict and whether some depend on others. Each entry builds a short-lived
 * object around one equation system, asks it one question and translates equations back into the
 * constraints that asked for them. Minimising and solving for most constraints keep the place they
 * reach, provided that the fixed members of sets have stayed. The search for a conflict keeps it
 * only when everything is solved. The tests for dependence move to a random place, compare ranks
 * there and go back.
 */
#include "judge/opposed_constraints.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>
#include <unordered_map>
#include <unordered_set>

#include "decompose/linked_blocks.h"
#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "linked/linked_equations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "numeric/conflicting_equations.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/rank.h"
#include "numeric/reweighted_least_squares.h"

namespace {

class opposed_constraints : public HXL3_linked_equations {
 public:
  opposed_constraints(const HXL3_linked_nodes& linked, double size)
      : HXL3_linked_equations(linked, size), constraints_(linked.constraints) {}

  void minimise_residuals() {
    HXL3_descend(system_, normal());
    stay_here();
  }
  std::vector<HXL3_v_node*> solve_most();
  std::vector<HXL3_v_node*> find_opposed();
  // Reads the gradients at the current place and moves nothing, so the other constraints must be
  // satisfied before the call.
  std::vector<HXL3_v_node*> find_opposed_to_unsatisfied() const {
    return is_defined() ? find_constraints(HXL3_find_blocking) : std::vector<HXL3_v_node*>();
  }
  bool are_dependent();
  bool are_points_dependent();

 private:
  std::vector<HXL3_v_node*> in_order(const std::unordered_set<const HXL3_v_node*>& some) const;
  std::vector<HXL3_v_node*> find_constraints(auto find) const;
  bool do_fixed_members_stay();
  void stay_here();
  void perturb();
  bool solve_without_values();

  // Refers to the list in the linked nodes given to the constructor, which must outlive this
  // object.
  const std::vector<HXL3_v_node*>& constraints_;
};

std::vector<HXL3_v_node*> opposed_constraints::in_order(
    const std::unordered_set<const HXL3_v_node*>& some) const {
  std::vector<HXL3_v_node*> found;
  // Walks the constraints in their own order, so the answer does not depend on hashing, has no
  // duplicates, and omits the owner of an equation if it is not one of them.
  std::ranges::copy_if(constraints_, std::back_inserter(found),
                       [&some](HXL3_v_node* v) { return some.contains(v); });
  return found;
}

std::vector<HXL3_v_node*> opposed_constraints::find_constraints(auto find) const {
  std::vector<HXL3_attributed_equation> asked;
  for (const HXL3_subdiagram::equation& each : system_.equations()) asked.push_back({&each, asked_by(each)});
  return in_order(find(asked, system_));
}

// Whether the fixed members of free sets are still in their places. Opposed constraints may have moved them.
bool opposed_constraints::do_fixed_members_stay() {
  const auto has_fixed = [](HXL3_basic_g_node* node) {
    HXL3_set_g_node* set = node->as_set_g_node();
    return set && HXL3_has_fixed_member(set);
  };
  if (std::ranges::none_of(nodes_, has_fixed)) return true;
  const std::unordered_set<const HXL3_v_node*> asked(constraints_.begin(), constraints_.end());
  // Only equations that none of the constraints asked for are tested here. A constraint that is
  // still unsatisfied does not send the bodies back.
  return system_.evaluate() && std::ranges::all_of(system_.equations(), [&](const auto& each) {
           return std::abs(each.residual) <= HXL3_linear_resolution() || asked.contains(asked_by(each));
         });
}

void opposed_constraints::stay_here() {
  // Either everything goes back or everything is committed. The free members of sets are rebased
  // only after the commit, when the new place is final.
  if (!do_fixed_members_stay()) return go_back();
  system_.commit();
  for (HXL3_basic_g_node* node : nodes_)
    if (HXL3_set_g_node* set = node->as_set_g_node()) set->rebase_free_members();
}

std::vector<HXL3_v_node*> opposed_constraints::solve_most() {
  std::vector<const HXL3_v_node*> constraints;
  for (const HXL3_subdiagram::equation& each : system_.equations()) constraints.push_back(asked_by(each));
  const std::vector<bool> are_met = HXL3_satisfy_most(system_, normal(), constraints);
  std::unordered_set<const HXL3_v_node*> missed;
  // The answers are for equations, so a constraint with several of them is missed as soon as one
  // is not met.
  for (std::size_t i = 0; i < constraints.size(); ++i)
    if (!are_met[i]) missed.insert(constraints[i]);
  stay_here();
  return in_order(missed);
}

std::vector<HXL3_v_node*> opposed_constraints::find_opposed() {
  std::vector<HXL3_v_node*> found;
  const HXL3_termination end = HXL3_descend(system_, normal());
  if (end == HXL3_termination::solved) {
    stay_here();
    return {};
  }
  // The conflict has to be read before going back, because it lies in the gradients at the place
  // where the descent got stuck. Any other end without a solution gives an empty answer, with the
  // bodies back as well.
  if (end == HXL3_termination::stuck) found = find_constraints(HXL3_find_conflict);
  go_back();
  return found;
}

// --- Dependent constraints ---

// At a random place, no constraint is satisfied by chance, and no length is at an extreme, where its gradient
// vanishes.
void opposed_constraints::perturb() {
  constexpr double beside = 0.1;  // sizes of the model: a hundredth does as well
  HXL3_random random;
  std::vector<double> step(system_.unknown_count());
  // For a model of size 200, each unknown gets a step between -20 and 20, before the limit is
  // applied.
  for (double& column : step) column = beside * system_.size() * (2.0 * random.uniform() - 1.0);
  system_.limit_step(step);
  system_.take_step(step.data());
}

// Newton's method for all constraints without a value, such as parallel directions. Lengths and angles may
// take any value. False if there is no solution.
bool opposed_constraints::solve_without_values() {
  constexpr double damping = 1e-10;  // only makes free unknowns stay; 1e-6 does as well
  constexpr int most_steps = 20;     // Newton's method converges in fewer from nearly all starts
  perturb();
  std::vector<double> step(system_.unknown_count());
  for (int i = 0; i < most_steps && system_.evaluate(); ++i) {
    double error = 0.0;
    for (const HXL3_subdiagram::equation& each : system_.equations()) {
      const HXL3_d_node* d = each.row->constraint().as_d_node();
      // With zero derivatives, an equation has no influence on the step, however large its
      // residual, and it is left out of the error too. So lengths and angles drift freely while
      // the logical constraints converge.
      if (d && d->is_logical())
        error = std::max(error, std::abs(each.residual));
      else
        std::ranges::fill(each.derivatives, 0.0);
    }
    if (error < HXL3_relative_rounding * system_.size()) return true;
    normal().read(system_);
    normal().solve(damping, step);
    system_.take_step(step.data());
  }
  return false;
}

bool opposed_constraints::are_points_dependent() {
  perturb();
  // Here each equation counts as one freedom, so a single equation that adds nothing to the rank
  // makes the points dependent.
  const bool are_dependent = freedoms_taken() < std::ssize(system_.equations());
  go_back();
  return are_dependent;
}

// If other constraints keep two points together, their distance has no gradient, and its equation has an
// arbitrary one. The same holds for the angle between directions that are kept parallel.
bool has_singular_gradient(const HXL3_subdiagram::equation& each, const HXL3_subdiagram& system) {
  using std::numbers::pi;
  const double rounding = 1e-9 * system.size(), missed = std::abs(each.residual);
  const HXL3_d_node* d = each.row->constraint().as_d_node();
  double value = 0.0;
  if (!d || !d->stated_value(value) || value == 0.0) return false;
  // At distance zero, the residual is as large as the stated value: with 50 asked and the points
  // together, 50 is missed. A stated zero was turned away above, as the residual could not tell
  // the two cases apart.
  if (d->is_dimension(HXL3_DISTANCE)) return std::abs(missed - std::abs(value)) < rounding;
  if (!d->is_dimension(HXL3_ANGLE) || d->angle_axis()) return false;
  // Brings the value into the range from 0 to pi: 3/2 pi becomes -pi/2 and then pi/2. Parallel
  // directions miss it by the whole angle and opposite ones by pi less the angle, both turned into
  // lengths by the lever.
  const double angle = std::abs(std::remainder(value, 2.0 * pi)), lever = system.length_per_radian();
  return std::min(std::abs(missed - lever * angle), std::abs(missed - lever * (pi - angle))) < rounding;
}

bool opposed_constraints::are_dependent() {
  // The search for a place has wiped the derivatives of constraints with a value, so they must be
  // evaluated again before any rank is taken. Without a solution, the answer is that they are
  // dependent.
  if (!solve_without_values() || !system_.evaluate()) {
    go_back();
    return true;
  }
  for (const HXL3_subdiagram::equation& each : system_.equations())
    if (has_singular_gradient(each, system_)) std::ranges::fill(each.derivatives, 0.0);
  const int taken = HXL3_rank_of(system_, normal());
  std::unordered_map<const HXL3_v_node*, std::vector<const HXL3_subdiagram::equation*>> of_each;
  for (const HXL3_subdiagram::equation& each : system_.equations()) of_each[asked_by(each)].push_back(&each);
  // Two distances with parallel gradients have rank 1 each but also rank 1 together, and 2 > 1
  // makes them dependent. Comparing ranks instead of counting equations lets a constraint have
  // more equations than it takes freedoms.
  int taken_one_by_one = 0;
  for (const auto& [v, own] : of_each)  // a constraint without gradient is determined by the others
    taken_one_by_one += std::max(HXL3_rank_of(own, 0), 1);
  go_back();
  return taken_one_by_one > taken;
}

}  // namespace

void HXL3_minimise_residuals(const HXL3_linked_nodes& linked) {
  opposed_constraints(linked, linked.reach()).minimise_residuals();
}
std::vector<HXL3_v_node*> HXL3_solve_most(const HXL3_linked_nodes& linked) {
  return opposed_constraints(linked, linked.usual_size()).solve_most();
}
std::vector<HXL3_v_node*> HXL3_find_opposed(const HXL3_linked_nodes& linked) {
  return opposed_constraints(linked, linked.reach()).find_opposed();
}
std::vector<HXL3_v_node*> HXL3_find_opposed_to(HXL3_v_node& unsatisfied, const HXL3_linked_nodes& block) {
  for (const HXL3_linked_nodes& component : HXL3_find_split_components_around(unsatisfied, block)) {
    const opposed_constraints all(component, component.reach());
    // The first component with an answer ends the search, so the order of the components decides
    // which conflict is reported.
    if (std::vector<HXL3_v_node*> found = all.find_opposed_to_unsatisfied(); !found.empty()) return found;
  }
  return {};
}
bool HXL3_are_dependent(const HXL3_linked_nodes& linked) {
  return opposed_constraints(linked, linked.size()).are_dependent();
}
bool HXL3_are_points_dependent(const HXL3_linked_nodes& linked) {
  return opposed_constraints(linked, linked.size()).are_points_dependent();
}
