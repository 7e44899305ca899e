#pragma once

#include <memory>

#include "driver/driver_part.h"

class HXL3_drag_data;
struct HXL3_evaluated;
struct HXL3_linked_bodies;

// A drag, step by step.
class HXL3_drag : HXL3_driver_part {
 public:
  explicit HXL3_drag(HXL3_idimension_system& system);
  ~HXL3_drag();

  HXL3_solve_type dynamic_evaluate(HXL3_g_node_span dragged, const double (*matrix)[4],
                                   HXL3_drag_result* result, HXL3_drag_transformation transformation,
                                   HXL3_drag_mode mode, HXL3_drag_option option);
  HXL3_solve_type dynamic_evaluate(HXL3_g_node_span dragged, const double* point, const double* direction,
                                   HXL3_drag_result* result, HXL3_drag_mode mode, HXL3_drag_option option);

  bool goes_on() const { return drag_data_ != nullptr; }
  bool undo_step();  // false when more than the hand has moved something
  void end();
  void forget();

 private:
  HXL3_solve_type drag(std::unique_ptr<HXL3_drag_data> asked, HXL3_drag_result& result);
  HXL3_evaluated begin_drag(std::unique_ptr<HXL3_drag_data> asked);
  void continue_drag();
  HXL3_solve_type refuse_drag();
  void open_step(const HXL3_linked_bodies& moving);
  void output_drag();

  std::unique_ptr<HXL3_drag_data> drag_data_;
};
