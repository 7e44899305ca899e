#pragma once

#include <cstdint>
#include <span>

#include "nodes/node_lists.h"

class HXL3_contradictions;
class HXL3_g_node;
class HXL3_idimension_system;
class HXL3_construction_plan;
class HXL3_present_step;

// Geometry as the application lists it; entries may be null.
using HXL3_g_node_span = std::span<HXL3_g_node* const>;

enum class HXL3_driver_state : std::int32_t {
  changed,   // since it was computed; the construction plan is valid for all other bodies
  made,      // new
  reset,     // nothing is known about the graph
  computed,  // evaluated and reported
  dragged,
  undone,       // returned to where it was before the evaluation
  drag_undone,  // or before the drag
};

// The parts of a driver share its graph and the results of the last evaluation.
class HXL3_driver_part {
 public:
  HXL3_driver_part(const HXL3_driver_part&) = delete;
  HXL3_driver_part& operator=(const HXL3_driver_part&) = delete;

 protected:
  explicit HXL3_driver_part(HXL3_idimension_system& system);

  HXL3_idimension_system& system_;
  HXL3_node_lists& node_lists_;
  HXL3_construction_plan& plan_;
  HXL3_contradictions& contradictions_;
  HXL3_present_step& present_step_;
};
