#pragma once

#include <cstdint>

#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "nodes/v_node.h"

// A step of a drag or of a session in which little moves. It leaves everything else alone, however large the
// model is.

// Closes the last step of a node, and opens one that starts from where it is now.
inline void HXL3_open_step(HXL3_basic_g_node& node) {
  node.save_as_previous();
  HXL3_g_node* g = node.as_any_g_node();
  if (g) return g->geometry->clear_change();
  node.start_step();
}
inline void HXL3_open_step(HXL3_v_node& constraint) {
  constraint.save_as_previous();
  if (HXL3_dimension_data* data = constraint.dimension_data()) data->reset_help_points();
}

// The bodies, and all that moves with them.
template <typename Step>
void HXL3_for_each_moving(const HXL3_linked_bodies& moving, Step step) {
  for (HXL3_g_node* body : moving.bodies) HXL3_for_each_in_body(*body, step);
}

// The step that a re-evaluation opens, and the history that an evaluation begins. Each node only comes there
// when something is about to change it, and the others when it matters to them. Until then what they did in
// their last step stands as it is.
class HXL3_present_step {
 public:
  void open() { is_open_late_ = true, was_undone_ = false, ++step_; }
  // An undo to the initial state leads back to here.
  void begin_history() { open(), is_history_late_ = true, first_step_ = step_; }
  void note_undo() { was_undone_ = !was_undone_; }  // to the initial state; a second one takes it back
  // Also when the model has changed since.
  bool was_undone() const { return was_undone_; }
  void open_after_undo(HXL3_node_lists& lists);  // what was undone is gone

  void bring(HXL3_basic_g_node& node);
  void bring(HXL3_v_node& constraint);
  void bring_body(HXL3_basic_g_node& body);  // with all that moves with it, and the constraints there
  void bring_all(HXL3_node_lists& lists);
  void forget() { is_open_late_ = is_history_late_ = false; }  // all nodes are there

 private:
  template <typename Node>
  void bring_node(Node& node);

  bool is_open_late_ = false, is_history_late_ = false, was_undone_ = false;
  std::int32_t step_ = 0, first_step_ = 0;  // of the present history
};
