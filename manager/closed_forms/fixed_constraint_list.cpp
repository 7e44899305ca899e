/*
 * Fills the slots of the list in the sequence that order_ gives, refusing when all are taken.
 */
#include "closed_forms/fixed_constraint_list.h"

#include <memory>

bool HXL3_fixed_constraint_list::add(const HXL3_fixed_constraint& constraint) {
  if (count_ >= room) return false;
  std::construct_at(&items_[order_[count_++]], constraint);
  return true;
}

bool HXL3_fixed_constraint_list::collect(const HXL3_g_node& moving_node, const HXL3_h_node& half,
                                         bool value_required) {
  if (count_ >= room) return false;
  const HXL3_fixed_constraint& constraint = *std::construct_at(&items_[order_[count_++]], moving_node, half);
  // When a required value is missing, the constraint has already been added and counted.
  return constraint.has_value || !value_required;
}
