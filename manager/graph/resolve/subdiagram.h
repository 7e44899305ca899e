#pragma once

#include <optional>
#include <set>
#include <vector>

#include "foundation/undoable_transform.h"
#include "nodes/g_node.h"
#include "numeric/group_places.h"

class HXL3_equation_system;
class HXL3_subdiagram;
class HXL3_v_node;

// Groups that got stuck where they are. Nothing moves while the graph is resolved, so the next search would
// end the same.
class HXL3_stuck_groups {
 public:
  void add(const HXL3_subdiagram& group) { known_.insert(identity_of(group)); }
  bool contains(const HXL3_subdiagram& group) const {
    return !known_.empty() && known_.contains(identity_of(group));
  }

 private:
  struct identity {
    std::vector<int> nodes;  // their numbers
    std::vector<const HXL3_v_node*> constraints;
    auto operator<=>(const identity&) const = default;
  };
  static identity identity_of(const HXL3_subdiagram& group);

  std::set<identity> known_;
};

// A group of geometry that can't be placed one after the other, and is solved as one system of equations.
//
// The trial finds out whether the constraints determine the group, and leaves everything in place; then the
// group is taken out of the graph. When its turn comes to be placed, it goes where the trial has found a
// place for it, or is solved again if something else stands elsewhere by then.
class HXL3_subdiagram {
 public:
  // Grows from the owner. A strict one stops at rigid sets.
  HXL3_subdiagram(HXL3_basic_g_node& owner, bool is_strict);

  // --- The trial ---

  bool solve(HXL3_stuck_groups* stuck = nullptr);
  // Hands the solved nodes to the graph.
  void mark_nodes(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown);

  // --- Placing ---

  bool solve_dense();  // leaves the geometry at the solution; where there is none, where it was
  // Before values or geometry may change. The next solution is sought near the last one all the same.
  void forget_trial() { changes_at_trial_.clear(); }
  void prepare_entries(int rank);

  // --- Its nodes ---

  bool contains(const HXL3_basic_g_node& node) const;  // unlike the known geometry around it
  void move_nodes_to_list(HXL3_g_node_list& list);
  // Also sets, without their members, and variables.
  const std::vector<HXL3_basic_g_node*>& g_nodes() const { return unknowns_; }
  const std::vector<HXL3_v_node*>& constraints() const { return constraints_; }

 private:
  void collect();
  bool is_solvable() const;  // by iteration at all
  bool attempt();            // the trial with the present nodes
  void add_equations(HXL3_equation_system& system) const;
  double size() const;  // the largest extent of the geometry
  int idle_motions() const;
  bool resume_trial(HXL3_equation_system& system) const;
  bool repeat_trial() const;
  bool is_met() const;

  // How the evaluation has moved the unknowns and the boundary by now; empty if not all of them are geometry.
  std::vector<HXL3_geometry_change> changes_now() const;

  HXL3_basic_g_node& owner_;
  const bool is_strict_;
  std::vector<HXL3_basic_g_node*> unknowns_;
  std::vector<HXL3_basic_g_node*> boundary_;  // known geometry that the constraints lead to
  std::vector<HXL3_v_node*> constraints_;
  std::optional<int> freedoms_;  // that the constraints leave; known after a trial
  HXL3_group_places trial_solution_;
  std::vector<HXL3_geometry_change> changes_at_trial_;
};
