#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "judge/conflict.h"
#include "judge/set_aside.h"
#include "linked/linked_bodies.h"

class HXL3_changes;
struct HXL3_kept_state;
struct HXL3_linked_nodes;

// The conflicts of a model. One constraint of each is set aside, and the bodies are placed without it. So all
// other constraints can be satisfied.
class HXL3_contradictions {
 public:
  explicit HXL3_contradictions(HXL3_node_lists& graph) : graph_(graph), set_aside_(graph) {}

  bool is_empty() const { return conflicts_.empty(); }
  bool is_unsatisfied(HXL3_v_node& v) const;  // and not set aside
  std::size_t count_unsatisfied() const;
  bool names(const HXL3_v_node& v) const { return blame_of(v) != HXL3_blame::none; }
  HXL3_blame blame_of(const HXL3_v_node& v) const;
  HXL3_blame blame_of(const HXL3_basic_g_node& node) const;

  // --- New conflicts (conflict_resolution.cpp) ---

  // By proof alone: around the constraints of new parts that no descent could join, or around the only
  // unsatisfied constraint of a new model.
  void prove_around(std::span<HXL3_d_node* const> constraints);
  // In the whole model, by proof alone: once the bodies find no places one after the other.
  bool prove_all();
  // In each connected component with an unsatisfied constraint, once all bodies are placed. False when there
  // is no conflict: then the search may have moved the bodies to a solution.
  bool search(const HXL3_kept_state& placed);
  // A thorough search has found no solution for these from where they were drawn. It isn't repeated in this
  // evaluation.
  void note_infeasible(const HXL3_linked_bodies& linked);

  // --- While the bodies are placed ---

  void take_out();
  void put_back() { set_aside_.put_back(); }
  const HXL3_typed_list<HXL3_d_node>& left_out() const { return set_aside_.dimensions(); }

  // --- Reported to the application, after all bodies are placed ---

  void find_reasons();
  HXL3_linked_bodies newly_found() const;  // the constraints of new conflicts, with their bodies
  // The geometry of a conflict changes when constraints at its ends are added or erased. Returns all geometry
  // whose status changes by that.
  std::vector<HXL3_basic_g_node*> find_geometry_anew();

  // --- From one evaluation to the next ---

  // A conflict stays known until one of the conditions changes on which it depends. Then all conflicts are
  // found again, as in a new model.
  void remember();
  bool do_remain() const;  // once the bodies have followed a change
  void forget();
  // A constraint is erased, or all constraints at a geometry. The rest of its conflict may have a solution
  // now.
  void leave(HXL3_v_node& ending, HXL3_changes& changes);
  void leave_at(const HXL3_g_node& ending, HXL3_changes& changes);

 private:
  friend class HXL3_conflict_resolution;

  // Sets the culprit aside. False when nothing can be set aside.
  bool resolve(HXL3_conflict conflict, HXL3_v_node& culprit);
  bool is_set_aside(HXL3_v_node& v) const;
  HXL3_conditions conditions_of(const HXL3_conflict& conflict) const;
  bool remains(const HXL3_conflict& known) const;
  void remove_set_aside(HXL3_linked_nodes& component) const;
  // Finds the conflict around its culprit again, while all other constraints are satisfied. So the reported
  // constraints don't depend on how the conflict was found.
  std::optional<HXL3_conflict> prove_again(const HXL3_conflict& known) const;

  HXL3_node_lists& graph_;
  std::vector<HXL3_conflict> conflicts_;
  std::vector<std::vector<HXL3_v_node*>> infeasible_;  // in this evaluation
  HXL3_set_aside set_aside_;
};
