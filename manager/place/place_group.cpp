#include "place/place_group.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/rank.h"
#include "numeric/row_assembly.h"
#include "place/common_contact.h"
#include "place/hinged_pair.h"
#include "place/place_body.h"
#include "place/shift_across.h"
#include "place/shift_onto_planes.h"
#include "preproc/joint.h"

namespace {

enum class aim {
  only_solution,     // the constraints determine where all bodies are
  nearest_solution,  // or leave some of them loose
  close_solution,    // the same for any number of bodies, of which most are almost in place
};

// The equations of all bodies at once.
class group_solver {
 public:
  group_solver(const HXL3_linked_bodies& linked, double size, aim of)
      : linked_(linked), aim_(of), system_(size) {
    std::vector<HXL3_v_node*> rows(linked.constraints.begin(), linked.constraints.end());
    rows.insert(rows.end(), linked.equations.begin(), linked.equations.end());
    for (HXL3_g_node* body : linked.bodies) {
      add_body(*body);
      for (HXL3_hr_node& entry : body->radius_entries) rows.push_back(&entry.r_node);
    }
    for (HXL3_variable_g_node* variable : linked.variables) system_.add_unknown(*variable);
    weights_.resize(system_.unknown_count(), 1.0);
    HXL3_build_rows_as_drawn(system_, rows);
  }

  HXL3_placed solve() {
    const bool has_places_on_curves = system_.unknown_count() > std::ssize(weights_);
    if (has_places_on_curves && aim_ == aim::only_solution) return HXL3_placed::loose;
    if (aim_ != aim::only_solution && system_.evaluate() &&
        HXL3_greatest_error(system_) <= HXL3_rounding_error())
      return HXL3_placed::there;
    const bool can_turn = std::ranges::count(system_.unknown_kinds(), HXL3_unknown_kind::rotation) > 0;
    if (can_turn && aim_ != aim::close_solution && linked_.bodies.size() > HXL3_many)
      return HXL3_placed::lost;  // each step is expensive
    // Without a solution, the bodies are placed one by one, which takes less time than a long descent.
    is_brief_ = can_turn && aim_ == aim::only_solution && linked_.bodies.size() > HXL3_few;

    HXL3_normal_equations normal(system_);
    std::ranges::copy(weights_, normal.weights().begin());
    if (descend(normal) != HXL3_termination::solved) return HXL3_placed::lost;
    if (aim_ == aim::only_solution && !is_determined(normal)) return HXL3_placed::loose;
    system_.commit();
    return HXL3_placed::there;
  }

 private:
  // Bodies rather translate than rotate, and their radii change last. These weights slow down the descent to
  // an only solution, so rotations don't weigh more there. Two bodies take few steps anyway, and keep them:
  // else they may miss the solution near by, where other bodies can join them.
  void add_body(HXL3_g_node& body) {
    const bool turns_readily = aim_ == aim::only_solution && linked_.bodies.size() > 2;
    const bool has_given_radius = !HXL3_may_have_any_radius(body);
    system_.add_unknown(body);
    for (const HXL3_unknown_kind kind : system_.unknown_kinds().subspan(weights_.size())) {
      const bool is_ready = kind == HXL3_unknown_kind::radius ? has_given_radius : turns_readily;
      weights_.push_back(is_ready ? 1.0 : HXL3_unknown_weights[static_cast<int>(kind)]);
    }
  }

  HXL3_termination descend(HXL3_normal_equations& normal) {
    const bool may_restart = is_brief_ || aim_ == aim::close_solution;
    HXL3_subdiagram_state start;
    if (may_restart) system_.save(start);
    const HXL3_termination end =
        HXL3_descend(system_, normal, is_brief_ ? HXL3_briefly : HXL3_descent_options());
    if (!may_restart || end != HXL3_termination::stuck ||
        !HXL3_are_near_fold(HXL3_squared_residuals(system_.equations()), system_.size()))
      return end;
    system_.restore(start);
    return aim_ == aim::close_solution
               ? HXL3_descend(system_, normal, HXL3_with_care)
               : HXL3_descend_perturbed(system_, normal, linked_.mean_neighbour_distance());
  }
  bool is_determined(HXL3_normal_equations& normal) const {
    return normal.determine_all_unknowns() ||
           (is_brief_ ? HXL3_quick_rank(system_, normal) : HXL3_rank_of(system_, normal)) ==
               system_.unknown_count();
  }

  const HXL3_linked_bodies& linked_;
  const aim aim_;
  HXL3_subdiagram system_;
  std::vector<double> weights_;
  bool is_brief_ = false;
};

HXL3_placed solve(const HXL3_linked_bodies& linked, double size, aim of) {
  return group_solver(linked, size, of).solve();
}

// After a solution: whether all is satisfied.
bool do_all_hold(const HXL3_linked_bodies& linked) {
  const auto is_satisfied = [](const HXL3_d_node* d) { return !HXL3_asks_for_more(*d) || d->is_satisfied(); };
  const auto is_possible = [](const HXL3_variable_g_node* variable) {
    return !variable->is_length() || variable->value() >= 0.0;
  };
  HXL3_let_members_follow(linked.bodies);
  if (!std::ranges::all_of(linked.constraints, is_satisfied) ||
      !std::ranges::all_of(linked.equations, &HXL3_e_node::is_satisfied) ||
      !std::ranges::all_of(linked.variables, is_possible))
    return false;
  for (HXL3_g_node* body : linked.bodies) HXL3_flip_back(*body, linked.constraints);
  for (HXL3_d_node* d : linked.constraints) d->mark_satisfied();
  return true;
}

// A loose body, such as a part on a pin, may have moved much farther than it has to.
void slide_back(const HXL3_linked_bodies& linked, double size) {
  const double farthest = linked.greatest_motion(size);
  if (farthest <= size) return;
  HXL3_trial nearer(linked);
  linked.slide_back();
  nearer.keep(solve(linked, size, aim::close_solution) == HXL3_placed::there && do_all_hold(linked) &&
              linked.greatest_motion(size) < (1.0 - HXL3_negligible) * farthest);
}

HXL3_placed place(const HXL3_linked_bodies& linked, double size, aim of) {
  const HXL3_kept_places start(linked);
  const HXL3_placed found = solve(linked, size, of);
  if (found != HXL3_placed::there) return found;
  if (do_all_hold(linked)) {
    if (of == aim::nearest_solution) slide_back(linked, size);
    HXL3_refine_common_contacts(linked.bodies, linked.constraints);
    return HXL3_placed::there;
  }
  start.put_back();
  return HXL3_placed::lost;
}

// Whether the body can move while all others stay. Its joint shows this without solving equations.
bool is_loose(const HXL3_g_node* body, const HXL3_linked_bodies& linked, double size) {
  std::vector<HXL3_d_node*> own;
  std::ranges::copy_if(linked.constraints, std::back_inserter(own), [body](HXL3_d_node* d) {
    return std::ranges::any_of(HXL3_ends_of(*d),
                               [body](HXL3_g_node* end) { return end && HXL3_free_body_of(*end) == body; });
  });
  const auto joint = HXL3_find_joint(*body, own, body->centroid(), size);
  return joint && !joint->is_empty();
}

bool are_two_sets(const HXL3_linked_bodies& linked) {
  return linked.bodies.size() == 2 &&
         std::ranges::all_of(linked.bodies, [](HXL3_g_node* body) { return body->as_set_g_node(); });
}

}  // namespace

HXL3_placed HXL3_place_group(const HXL3_linked_bodies& linked, double size, bool may_be_loose) {
  if (may_be_loose && linked.variables.empty() &&
      (HXL3_shift_onto_planes(linked.bodies, linked.constraints) || HXL3_shift_parallel_bodies(linked)))
    return HXL3_placed::there;
  if (are_two_sets(linked)) {
    if (HXL3_place_hinged_pair(linked, size)) return HXL3_placed::there;
    if (!may_be_loose &&
        std::ranges::any_of(linked.bodies, [&](auto* b) { return is_loose(b, linked, size); }))
      return HXL3_placed::loose;
  }
  return place(linked, size, may_be_loose ? aim::nearest_solution : aim::only_solution);
}

bool HXL3_place_many(const HXL3_linked_bodies& linked) {
  return place(linked, linked.size(), aim::close_solution) == HXL3_placed::there;
}
