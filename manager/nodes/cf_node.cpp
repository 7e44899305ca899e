/*
 * Ties a variable to a constraint at both ends: construction enters the link in the variable's
 * list and makes it known to the partner, and destroy() releases the partner before the node
 * itself goes.
 */
#include "nodes/cf_node.h"

#include <utility>

#include "model/frustum.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"

HXL3_cf_node::HXL3_cf_node(HXL3_variable_g_node& variable, HXL3_v_node& driven)
    : HXL3_node(&variable.links), partner(driven) {
  driven.variable_link = this;
  // The value now comes from the variable, so an earlier answer no longer holds.
  HXL3_current_graph().dimension_answers.invalidate(driven);
}

HXL3_cf_node::HXL3_cf_node(HXL3_variable_g_node& variable, HXL3_e_node& equation, double coefficient)
    : HXL3_node(&variable.links), partner(equation), coefficient_(coefficient) {
  equation.add_link(*this);
}

HXL3_cf_node::HXL3_cf_node(HXL3_variable_g_node& variable, HXL3_e_node& equation, void* application_pointer)
    : HXL3_cf_node(variable, equation, 0.0) {
  // Has to be set before the refresh, which returns early without it and would leave the
  // coefficient at 0.
  application_pointer_ = application_pointer;
  refresh_coefficient();
}

void HXL3_cf_node::destroy() {
  partner.unlink_variable(this);
  HXL3_node::destroy();
}

bool HXL3_cf_node::refresh_coefficient() {
  const HXL3_e_node* equation = partner.as_e_node();
  // The pointer is tested first because a driven dimension has none, and its partner needn't be an
  // equation.
  if (!application_pointer_ || !equation->is_linear_type()) return false;
  const double now = HXL3_frustum::HXL3_equation_coefficient_value(
      equation->application_pointer(), variable().application_pointer(), application_pointer_);
  return std::exchange(coefficient_, now) != now;
}
