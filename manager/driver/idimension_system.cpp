#include "driver/idimension_system.h"

#include "drag/drag_data.h"
#include "driver/dimension_system.h"
#include "foundation/undoable.h"
#include "judge/contradictions.h"
#include "nodes/each_node.h"
#include "nodes/relation_classes.h"
#include "nodes/set_g_node.h"
#include "order/outward_order.h"

// --- Life ---

HXL3_idimension_system::HXL3_idimension_system(double linear_resolution, double model_size,
                                               HXL3_dimension_system* system)
    : dimension_system(system),
      contradictions_(std::make_unique<HXL3_contradictions>()),
      outward_order_(std::make_unique<HXL3_outward_order>()),
      relations_(std::make_unique<HXL3_relation_registries>()) {
  HXL3_globals& globals = HXL3_current_globals();
  globals.driver = this;
  globals.graph = &node_lists;
  globals.relations = relations_.get();
  globals.class_pair_table = &class_pair_table_;
  globals.timer_registry = &timer_registry_;
  globals.statistics = &statistics_;
  HXL3_set_phase(1);
  globals.set_resolution(linear_resolution, model_size);
  globals.reset_numeric_length_tolerance();
}

HXL3_idimension_system::~HXL3_idimension_system() {
  reset();
  node_lists.answers_about_geometry.clear();
  node_lists.answers_about_dimensions.clear();
  // Sets first: their members then stand alone.
  for (HXL3_set_g_node& set : HXL3_removable(HXL3_sets_of(node_lists.unknown_g_nodes))) set.destroy();
  node_lists.unknown_g_nodes.destroy_nodes();
  node_lists.d_nodes.destroy_nodes();
  node_lists.r_nodes.destroy_nodes();
  node_lists.e_nodes.destroy_nodes();

  HXL3_globals& globals = HXL3_current_globals();
  globals.driver = nullptr;
  globals.graph = nullptr;
  globals.relations = nullptr;
  globals.class_pair_table = nullptr;
  globals.timer_registry = nullptr;
  globals.statistics = nullptr;
}

// --- Settings ---

void HXL3_idimension_system::set_option(HXL3_option option) {
  if (option < HXL3_OP_STATUS_240 || option > HXL3_OP_STATUS_CURRENT) return;
  node_lists.changes.lose_sight();
  HXL3_current_globals().op_status_option = option == HXL3_OP_STATUS_CURRENT ? HXL3_OP_STATUS_260 : option;
}

void HXL3_idimension_system::set_resolution(double linear, double model_size) {
  reset();
  HXL3_current_globals().set_resolution(linear, model_size);
}

void HXL3_idimension_system::get_resolution(double* linear, double* model_size) const {
  const HXL3_globals& settings = HXL3_current_globals();
  if (linear) *linear = settings.linear_resolution;
  if (model_size) *model_size = settings.model_size;
}

// --- The mode, from what the application asks for; anything else leaves it as it is ---

HXL3_evaluate_mode HXL3_idimension_system::evaluate_mode() const {
  switch (mode) {
    case HXL3_driver_mode::relaxation: return HXL3_EVALUATE_RELAXATION;
    case HXL3_driver_mode::no_propagation: return HXL3_EVALUATE_NO_PROPAGATION;
    default: return HXL3_EVALUATE_STANDARD;
  }
}

void HXL3_idimension_system::set_mode(HXL3_evaluate_mode asked) {
  switch (asked) {
    case HXL3_EVALUATE_STANDARD: mode = HXL3_driver_mode::standard; break;
    case HXL3_EVALUATE_RELAXATION: mode = HXL3_driver_mode::relaxation; break;
    case HXL3_EVALUATE_NO_PROPAGATION: mode = HXL3_driver_mode::no_propagation; break;
  }
}

void HXL3_idimension_system::set_mode(HXL3_move_eval_mode asked) {
  switch (asked) {
    case HXL3_MOVE_EVAL_STANDARD: mode = HXL3_driver_mode::standard; break;
    case HXL3_MOVE_EVAL_RELAXATION: mode = HXL3_driver_mode::relaxation; break;
    case HXL3_MOVE_EVAL_MINIMUM_MOVE: mode = HXL3_driver_mode::minimum_move; break;
  }
}
