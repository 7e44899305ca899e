#pragma once

#include <vector>

#include "driver/driver_part.h"

class HXL3_basic_g_node;

// The solution of the last evaluation, while the application changes the model. The construction plan stays
// valid for all bodies but those around the change.
class HXL3_last_solution : HXL3_driver_part {
 public:
  explicit HXL3_last_solution(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  bool has_same_graph() const;  // no node was added or erased
  bool has_new_graph() const;   // some were, and the plan is valid for all other nodes
  bool is_plan_valid() const;
  bool is_plan_valid(HXL3_driver_state reached) const;

  // --- Before a change of the graph ---

  bool keep_plan();                          // false when that can't be: then the system is reset
  void invalidate(HXL3_basic_g_node& node);  // its body needs a new step in the plan
  void invalidate_around(HXL3_g_node& g);
  void invalidate_for_erasing(HXL3_g_node& g);
  void lose_track_of_changes();  // the next evaluation treats all nodes as changed

  // --- Placed bodies whose freedoms may have changed ---

  void note_changed_freedoms(const std::vector<HXL3_g_node*>& bodies);
  std::vector<HXL3_g_node*> take_changed_freedoms();
  // New geometry without constraints moves with its rigid set, which needn't be placed again. But the new
  // member may have freedoms that the other members lack.
  void take_in_members();
  void forget(const HXL3_g_node& erased) { std::erase(changed_freedoms_, &erased); }

 private:
  std::vector<HXL3_g_node*> changed_freedoms_;
};
