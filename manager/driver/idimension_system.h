#pragma once

#include <memory>

#include "driver/chirality.h"
#include "driver/drag.h"
#include "driver/driver_part.h"
#include "driver/enquiries.h"
#include "driver/evaluation.h"
#include "driver/last_solution.h"
#include "driver/model_building.h"
#include "driver/motion_history.h"
#include "driver/present_step.h"
#include "foundation/globals.h"
#include "foundation/resolution_statistics.h"
#include "foundation/timer.h"
#include "nodes/node_lists.h"
#include "preproc/preproc.h"

// The driver of a dimension system. It owns the constraint graph, the results of the last evaluation, and a
// part for each task. The interface functions call these parts while their system is current.
class HXL3_idimension_system {
 public:
  HXL3_idimension_system(double linear_resolution, double model_size);
  ~HXL3_idimension_system();
  HXL3_idimension_system(const HXL3_idimension_system&) = delete;
  HXL3_idimension_system& operator=(const HXL3_idimension_system&) = delete;

  bool has_solution() const {  // though it may be out of date in a part of the model
    return state != HXL3_driver_state::made && state != HXL3_driver_state::reset;
  }
  bool is_computed() const {
    return state == HXL3_driver_state::computed || state == HXL3_driver_state::undone;
  }
  bool stays_undone() const {  // nothing has changed since an undo
    return state == HXL3_driver_state::undone || state == HXL3_driver_state::drag_undone;
  }
  void output_statistics() const;

  HXL3_node_lists node_lists;

  HXL3_driver_state state = HXL3_driver_state::made;
  HXL3_evaluate_mode mode = HXL3_EVALUATE_STANDARD;  // of the last evaluation
  bool was_moved = false;                            // in that one, by HXL3_move_and_evaluate

  HXL3_set_g_node* p3_set = nullptr;  // in P3 mode: holds all geometry that is in no other set

  void (*report_statistics)(int, int, int, int, int, int) = nullptr;  // see HXL3_profiler

  // --- Results of the last evaluation ---

  HXL3_preproc preproc;
  const std::unique_ptr<HXL3_construction_plan> plan;  // complete if it has placed all bodies
  const std::unique_ptr<HXL3_contradictions> contradictions;
  HXL3_present_step present_step;
  HXL3_resolution_statistics statistics;

  // --- Its parts ---

  HXL3_model_building building{*this};
  HXL3_evaluation evaluation{*this};
  HXL3_last_solution last_solution{*this};
  HXL3_motion_history motion_history{*this};
  HXL3_drag drag{*this};
  HXL3_chirality chirality{*this};
  HXL3_enquiries enquiries{*this};

 private:
  HXL3_timer_registry timer_registry_;
};
