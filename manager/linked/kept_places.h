#pragma once

#include <utility>
#include <vector>

#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "numeric/dependent_geometries.h"

// Places of bodies, parameters of help points and values of variables, so that a trial can be undone.
class HXL3_kept_places {
 public:
  explicit HXL3_kept_places(const HXL3_linked_bodies& linked) : constraints_(linked.constraints) {
    places_.reserve(linked.bodies.size());
    for (HXL3_variable_g_node* variable : linked.variables)
      variables_.emplace_back(variable, variable->value());
    for (HXL3_g_node* body : linked.bodies)
      HXL3_for_each_in_body(*body, [this](const HXL3_g_node& node) {
        places_.emplace_back(node.geometry.get(), node.geometry->current_change());
      });
    for_each_record([this](HXL3_dimension_data& data) {
      data.for_each_help_point(
          [this](HXL3_dd_help_point& end) { ends_.emplace_back(&end, end.current_change()); });
    });
  }

  void put_back() const {
    put_variables_back();
    for (const auto& [geometry, change] : places_) geometry->set_change(change);
    HXL3_update_dependent_geometries(constraints_);
    for (const auto& [end, change] : ends_) end->set_change(change);
  }
  void go_as_drawn() const {
    for (const auto& [geometry, change] : places_) geometry->clear_change();
    begin_again();
  }
  // Returns the bodies to the start of the evaluation step, with the radii that were kept.
  void undo_step() const {
    put_variables_back();
    for (const auto& [geometry, change] : places_) {
      geometry->clear_change();
      geometry->set_value(change.value);
    }
    begin_again();
  }

 private:
  void put_variables_back() const {
    for (const auto& [variable, value] : variables_) variable->set_value(value);
  }
  // After all bodies have returned to the start of the step.
  void begin_again() const {
    HXL3_update_dependent_geometries(constraints_);
    for_each_record([](HXL3_dimension_data& data) { data.reset_help_points(); });
  }
  // The records of constraints that may end on curves and surfaces.
  template <typename Step>
  void for_each_record(Step step) const {
    if (!HXL3_current_graph().seen.has_help_points()) return;
    for (HXL3_d_node* d : constraints_)
      if (HXL3_dimension_data* data = d->dimension_data()) step(*data);
  }

  std::vector<HXL3_d_node*> constraints_;
  std::vector<std::pair<HXL3_geometry*, HXL3_geometry_change>> places_;
  std::vector<std::pair<HXL3_variable_g_node*, double>> variables_;
  std::vector<std::pair<HXL3_dd_help_point*, HXL3_stored_place>> ends_;  // on curves and surfaces
};
