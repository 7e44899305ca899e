#pragma once

#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "linked/kept_sides.h"
#include "linked/linked_bodies.h"
#include "linked/stated_constraints.h"
#include "linked/trial.h"
#include "numeric/levenberg_marquardt.h"
#include "place/joint_problem.h"

// How a strategy changes the equations of its next descents.
struct HXL3_joint_options {
  std::unordered_set<const HXL3_d_node*> open_sides;  // constraints of which only the directions count
  std::unordered_set<const HXL3_d_node*> parallel;    // constraints whose ends might cross as well
  std::unordered_set<const HXL3_g_node*> held;        // bodies that stay where they are
  const HXL3_d_node* left_out = nullptr;
};

// Solves the equations of a joint problem. All strategies of a search use the same solver. Each descent
// starts from the present places of the bodies, and on the present sides of the constraints.
class HXL3_joint_solver {
 public:
  using method = std::function<HXL3_termination(HXL3_subdiagram&, HXL3_normal_equations&)>;

  explicit HXL3_joint_solver(const HXL3_joint_problem& problem);

  const HXL3_joint_problem& problem;
  const HXL3_linked_bodies& linked;
  const double size;  // of the model
  const HXL3_kept_sides start_sides;
  HXL3_random& random;
  HXL3_joint_options options;

  // Returns whether it has reached a solution: all constraints are satisfied, and no body has turned over for
  // a value. While sides are open, only the equations have to be satisfied.
  bool descend(const method& iterate);
  bool descend(const HXL3_descent_options& how = HXL3_briefly);
  // Near a singular solution the steps get short, and a brief descent ends before it arrives.
  bool solve() { return descend() || (is_nearly_solved() && descend(HXL3_descent_options())); }
  bool is_nearly_solved() const { return HXL3_are_near_fold(squared_residuals_, size); }

  // Where the last descent has ended.
  double squared_residuals() const { return squared_residuals_; }
  double residual_of(const HXL3_d_node* d) const;
  double greatest_residual() const;

  void go_to_start();
  void go_to_start_on_present_sides();
  void read_sides();  // from where the bodies are
  void let_members_follow() { HXL3_let_members_follow(linked.bodies); }

  // Looks for another solution, and keeps it if it is nearer to the start.
  template <typename Find, typename... Most>
  bool find_nearer(Find find, Most... most) const {
    return HXL3_find_nearer(linked, size, find, most...);
  }

  std::vector<HXL3_d_node*> constraints_with_sides() const;
  std::vector<HXL3_d_node*> constraints_on(const HXL3_g_node& body) const;
  bool are_many() const { return linked.bodies.size() > HXL3_many; }

  bool has_restarted = false;  // then some bodies may have moved without need

 private:
  void state_constraints(HXL3_stated_constraints& stated) const;
  void note_residuals(const HXL3_subdiagram& system, const HXL3_stated_constraints& stated);

  const HXL3_kept_places start_places_;
  const double reach_;  // length per radian: the farther bodies have to go, the less they should rotate
  HXL3_stated_constraints held_members_;  // fixed members of free sets, which can only rotate about these
  HXL3_random own_random_;
  std::unordered_map<const HXL3_v_node*, double> residuals_;
  double squared_residuals_ = 0.0;
};
