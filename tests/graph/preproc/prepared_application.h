/*
 * Brings the model of an application into the state that a single pass expects, so that tests can
 * call passes one by one. prepare() has to come before classify(), which uses the preproc made
 * there, and the reference it returns holds until the next prepare().
 */
#pragma once

#include <optional>

#include "application/application.h"
#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "graph/preproc/preproc.h"
#include "nodes/dimensions/d_node.h"

// The model of an application, for single passes to work on.
class prepared_application {
 public:
  // The model as it is now.
  HXL3_preproc& prepare() {
    app.system();
    preproc_.reset();
    entered_.reset();
    entered_.emplace(*app.system());
    HXL3_idimension_system& driver = *HXL3_current_globals().driver;
    driver.evaluation.reset(true);
    driver.building.update_cache();
    driver.evaluation.initialise_graph();
    preproc_.emplace(driver.node_lists);
    preproc_->enter_constraints();
    preproc_->number_components();
    return *preproc_;
  }
  void classify() {
    preproc_->tidy_centre();
    preproc_->tidy_radius();
    preproc_->tidy_identity();
    preproc_->tidy_parallel();
    preproc_->make_perpendicular_table();
  }

  application app;

 private:
  // Declared before preproc_, so it is destroyed after it. The resets in prepare() keep the same
  // order.
  std::optional<HXL3_api_entry_scope> entered_;
  std::optional<HXL3_preproc> preproc_;
};
