#include "numeric/rows/matrix_row.h"

#include "nodes/d_node.h"
#include "nodes/variable_g_node.h"
#include "numeric/equation_system.h"

bool HXL3_matrix_row::can_be_redundant(int) const {
  const HXL3_d_node* d = constraint_.as_d_node();
  return d && !d->is_dimension(HXL3_PARALLEL) && d->known_value(nullptr);
}

// --- What an equation is made of ---

HXL3_row_end HXL3_matrix_row::end(HXL3_g_node& g_node) {
  const HXL3_subdiagram_geometry_entry& entry = system_.entry(g_node);
  const HXL3_row_end result(entry, static_cast<int>(columns_.size()));
  for (const HXL3_body::freedom& f : entry.carrier->body) columns_.push_back(f.column);
  return result;
}

HXL3_row_number HXL3_matrix_row::use(const HXL3_solved_number& number) {
  if (number.column < 0) return HXL3_row_number(number, -1);
  columns_.push_back(number.column);
  return HXL3_row_number(number, static_cast<int>(columns_.size()) - 1);
}

HXL3_row_number HXL3_matrix_row::radius(const HXL3_row_end& end) { return use(end.entry_->number); }

HXL3_row_number HXL3_matrix_row::number_of(HXL3_basic_g_node& node) {
  return use(system_.entry(node).number);
}

HXL3_row_number HXL3_matrix_row::asked_value(HXL3_d_node& d) {
  if (HXL3_variable_g_node* variable = d.variable_node()) {
    HXL3_row_number driven = number_of(*variable);
    driven.is_magnitude_ = !variable->is_angle();
    return driven;
  }
  double value = 0.0;
  d.stated_value(value);
  return HXL3_row_number(value);
}

HXL3_row_number HXL3_matrix_row::parameter(HXL3_d_node& d, HXL3_g_node& g_node, int index) {
  return use(system_.parameter(d, g_node, index));
}
