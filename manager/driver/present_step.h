#pragma once

#include <cstdint>

#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "nodes/v_node.h"

// The bodies with their members.
template <typename Step>
void HXL3_for_each_moving(const HXL3_linked_bodies& moving, Step step) {
  for (HXL3_g_node* body : moving.bodies) HXL3_for_each_in_body(*body, step);
}

// What an undo takes back: the present step, which begins with each evaluation and each call of a drag, or
// the whole history, which begins with HXL3_evaluate or with a drag. A node is only added when it is about to
// change. So the time of a step depends on what moves, not on the size of the model.
class HXL3_present_step {
 public:
  void open() { is_open_late_ = true, was_undone_ = false, ++step_; }
  void begin_history() { open(), is_history_late_ = true, first_step_ = step_; }
  bool is_first() const { return step_ == 1; }      // the model is new to the manager
  void note_undo() { was_undone_ = !was_undone_; }  // to the initial state; a second one takes it back
  bool was_undone() const { return was_undone_; }   // also when the model has changed since
  void open_after_undo(HXL3_node_lists& lists);     // the steps that were undone can't be redone then

  std::int32_t number() const { return step_; }
  // The first of the steps that an undo takes back.
  std::int32_t first_undone(HXL3_undo_mode mode) const {
    return mode == HXL3_UNDO_TO_INITIAL ? first_step_ : step_;
  }

  void bring(HXL3_basic_g_node& node);
  void bring(HXL3_v_node& constraint);
  void bring_body(HXL3_basic_g_node& body);  // with its members and their constraints
  void bring_all(HXL3_node_lists& lists);
  void forget() { is_open_late_ = is_history_late_ = false; }  // once all nodes have entered

 private:
  template <typename Node>
  void bring_node(Node& node);

  bool is_open_late_ = false, is_history_late_ = false;  // some nodes haven't entered
  bool was_undone_ = false;
  std::int32_t step_ = 0, first_step_ = 0;  // of the present history
};
