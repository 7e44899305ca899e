#pragma once

#include "foundation/node.h"

class HXL3_e_node;
class HXL3_v_node;
class HXL3_variable_g_node;

// Links a variable to a constraint. The variable either drives the value of the constraint, or is a term of
// an equation. The coefficient of such a term was given when it was added, or the application is queried for
// it. The link is in the list of the variable.
class HXL3_cf_node : public HXL3_node {
 public:
  HXL3_cf_node(HXL3_variable_g_node& variable, HXL3_v_node& driven);
  HXL3_cf_node(HXL3_variable_g_node& variable, HXL3_e_node& equation, double coefficient);
  HXL3_cf_node(HXL3_variable_g_node& variable, HXL3_e_node& equation, void* application_pointer);
  void destroy() override;

  HXL3_variable_g_node& variable() const { return *list_owner<HXL3_variable_g_node>(); }
  void* application_pointer() const { return application_pointer_; }  // of the term, if it has one
  double coefficient() const { return coefficient_; }
  // Queries the coefficient of a linear equation again. Returns whether it has changed.
  bool refresh_coefficient();

  HXL3_v_node& partner;

 private:
  void* application_pointer_ = nullptr;
  double coefficient_ = 0.0;
};
