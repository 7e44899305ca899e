#pragma once

#include <vector>

#include "driver/driver_part.h"

class HXL3_basic_g_node;
class HXL3_d_node;

// What the last evaluation has found, while the application changes the model. As long as a change only
// concerns bodies around it, the plan of placement stays valid for all others.
class HXL3_last_solution : HXL3_driver_part {
 public:
  explicit HXL3_last_solution(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  bool is_graph_known() const;  // nothing has come or gone
  bool has_new_graph() const;   // something has, and the plan is valid for all others
  bool is_rest_known() const;
  bool is_rest_known(HXL3_driver_state reached) const;

  // --- Before a change ---

  bool keeps_rest();  // else the system is reset
  void expect_any_change();
  // These bodies need new steps in the plan.
  void open(HXL3_basic_g_node& node);
  void open_around(HXL3_g_node& g);
  void open_for_new(HXL3_d_node& d);
  void open_for_erasing(HXL3_g_node& g);

  // --- Bodies whose freedoms have to be found again, though they have their places ---

  void judge_later(const std::vector<HXL3_g_node*>& bodies);
  void take_in_members();
  std::vector<HXL3_g_node*> take_unjudged();
  void leave_out(const HXL3_g_node& gone) { std::erase(unjudged_, &gone); }

 private:
  std::vector<HXL3_g_node*> unjudged_;
};
