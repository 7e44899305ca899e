#pragma once

#include <optional>
#include <vector>

#include "linked/linked_nodes.h"
#include "linked/stated_constraints.h"
#include "numeric/normal_equations.h"

// The equations of a part of the constraint graph. They can be evaluated in other places of the bodies
// without changing the model.
class HXL3_linked_equations {
 public:
  // The size compares rotations with translations.
  HXL3_linked_equations(const HXL3_linked_nodes& linked, double size);

  bool is_defined() const { return is_defined_; }  // they can be evaluated here
  int freedoms_taken();                            // the rank of the Jacobian

 private:
  HXL3_stated_constraints stated_;  // outlives the equations, which lead to it

 protected:
  HXL3_normal_equations& normal() { return normal_ ? *normal_ : normal_.emplace(system_); }
  const HXL3_v_node* asked_by(const HXL3_subdiagram::equation& each) const {
    return stated_.original(each.row->constraint());
  }
  void go_back();  // to the places in the model

  const std::vector<HXL3_basic_g_node*> nodes_;
  HXL3_subdiagram system_;
  int node_columns_ = 0;  // the number of unknowns of nodes. Parameters on curves and surfaces follow

 private:
  std::optional<HXL3_normal_equations> normal_;  // made when first asked for
  HXL3_subdiagram_state start_;
  bool is_defined_ = false;
};
