#pragma once

#include "foundation/node.h"

class HXL3_e_node;
class HXL3_v_node;
class HXL3_variable_g_node;

// Ties a variable to a constraint, and hangs in the list of the variable. The variable either drives the
// value of the constraint, or is a term of an equation, with a coefficient that was given or that the
// application knows.
class HXL3_cf_node : public HXL3_node {
 public:
  HXL3_cf_node(HXL3_variable_g_node& variable, HXL3_v_node& driven);
  HXL3_cf_node(HXL3_variable_g_node& variable, HXL3_e_node& equation, double coefficient);
  HXL3_cf_node(HXL3_variable_g_node& variable, HXL3_e_node& equation, void* application_pointer);
  void destroy() override;

  HXL3_variable_g_node& variable() const { return *list_owner<HXL3_variable_g_node>(); }
  void* application_pointer() const { return application_pointer_; }  // of the term
  double coefficient() const { return coefficient_; }
  // Of a linear equation, as the application now gives it. True when it is another one.
  bool refresh_coefficient();

  HXL3_v_node& partner;

 private:
  void* application_pointer_ = nullptr;
  double coefficient_ = 0.0;
};
