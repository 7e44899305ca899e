#pragma once

#include <memory>

#include "driver/driver_part.h"

class HXL3_drag_session;
class HXL3_hand;
struct HXL3_drag_settings;
struct HXL3_evaluated;
struct HXL3_linked_bodies;

// The calls of a drag. The first one evaluates the model, and finds the mechanism to which the dragged
// geometry belongs. In every call this mechanism takes a step, and its motions are reported to the
// application. Calls that go on with a drag touch no other node, however large the model is.
class HXL3_drag : HXL3_driver_part {
 public:
  explicit HXL3_drag(HXL3_idimension_system& system);
  ~HXL3_drag();

  HXL3_solve_type dynamic_evaluate(HXL3_g_node_span dragged, const double (*matrix)[4],
                                   HXL3_drag_result* result, HXL3_drag_transformation transformation,
                                   HXL3_drag_mode mode, HXL3_drag_option option);
  HXL3_solve_type dynamic_evaluate(HXL3_g_node_span dragged, const double* point, const double* direction,
                                   HXL3_drag_result* result, HXL3_drag_mode mode, HXL3_drag_option option);

  bool goes_on() const { return session_ != nullptr; }
  bool undo_step();  // false if the whole graph has to be undone
  void end();
  void forget();

 private:
  HXL3_solve_type take_step(std::unique_ptr<HXL3_hand> hand, const HXL3_drag_settings& settings,
                            HXL3_drag_result& result);
  HXL3_evaluated begin(std::unique_ptr<HXL3_hand> hand, const HXL3_drag_settings& settings);
  void go_on();
  HXL3_solve_type refuse();
  void open_step(const HXL3_linked_bodies& moving);
  void output();
  std::unique_ptr<HXL3_drag_session> close();

  std::unique_ptr<HXL3_drag_session> session_;
  bool is_by_hand_alone_ = false;  // the present step, without an evaluation
};
