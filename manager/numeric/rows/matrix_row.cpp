/*
 * Gathers the unknowns that a row depends on while its constructor runs. Ends and numbers append
 * their columns to a list shared through the subdiagram, and get back a handle with their position
 * in it. By that position the equations later find where to add a derivative. So the order of the
 * calls in a constructor decides the order of the derivatives.
 */
#include "numeric/rows/matrix_row.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "numeric/rows/target_distance.h"
#include "numeric/subdiagram.h"

// The other constructors lead here. A null constraint is what makes a row a goal.
HXL3_matrix_row::HXL3_matrix_row(HXL3_subdiagram& system, HXL3_v_node* constraint, int equation_count)
    : system_(system), constraint_(constraint), equation_count_(equation_count) {}

HXL3_matrix_row::HXL3_matrix_row(HXL3_subdiagram& system, HXL3_v_node& constraint, int equation_count)
    : HXL3_matrix_row(system, &constraint, equation_count) {}

HXL3_matrix_row::HXL3_matrix_row(HXL3_subdiagram& system, int equation_count)
    : HXL3_matrix_row(system, nullptr, equation_count) {}

HXL3_pair_row::HXL3_pair_row(HXL3_subdiagram& system, HXL3_d_node& d, int equation_count)
    : HXL3_matrix_row(system, d, equation_count), first_(end(*d.g_node_1())), second_(end(*d.g_node_2())) {}

// --- Ends and values of an equation ---

HXL3_row_end HXL3_matrix_row::end(HXL3_g_node& g_node, std::optional<double> bent_near) {
  const HXL3_subdiagram_geometry_entry& entry = system_.entry(g_node);
  std::pmr::vector<int>& columns = system_.row_columns_;
  // Takes the size before anything is appended, so it is the index of the end's first column. If
  // the list holds 6 columns and the body has 6 freedoms, they get 6 to 11, and columns of its
  // shape follow from 12.
  const HXL3_row_end result(entry, static_cast<int>(columns.size()));
  for (const HXL3_body::freedom& f : entry.carrier->body) columns.push_back(f.column);
  for (const int column : system_.shapes().columns_of(g_node, bent_near)) columns.push_back(column);
  return result;
}

// Only a spline is narrowed to the columns near the parameter of the help point.
HXL3_row_end HXL3_matrix_row::end_at_place(const HXL3_d_node& d, HXL3_g_node& g_node) {
  return g_node.is_spline_g_node() ? end(g_node, d.end_parameter(g_node)) : end(g_node);
}

HXL3_row_value HXL3_matrix_row::use(const HXL3_scalar_unknown& number) {
  // A held number has no column. Its value can still be read, but its index of -1 makes change()
  // skip it.
  if (number.column < 0) return HXL3_row_value(number, -1);
  system_.row_columns_.push_back(number.column);
  return HXL3_row_value(number, static_cast<int>(system_.row_columns_.size()) - 1);
}

HXL3_row_value HXL3_matrix_row::radius(const HXL3_row_end& end) { return use(end.entry_->number); }

HXL3_row_value HXL3_matrix_row::number_of(HXL3_basic_g_node& node) { return use(system_.entry(node).number); }

HXL3_row_value HXL3_matrix_row::target_value(HXL3_d_node& d) {
  // A variable gives an unknown that the solver may change, otherwise the stated value is a
  // constant. It stays 0 for a logical dimension.
  if (HXL3_variable_g_node* variable = d.variable_node()) return number_of(*variable);
  double value = 0.0;
  if (!d.is_logical()) d.stated_value(value);
  return constant(value);
}

// Without dimension data, the distance is empty and all its numbers are the constant 0. The same
// circle_as_centre goes to the position code and to the distance, so that both treat circles
// alike.
HXL3_target_distance HXL3_matrix_row::target_distance(HXL3_d_node& d, bool circle_as_centre) {
  const HXL3_row_value none = constant(0.0);
  const HXL3_dimension_data* record = d.dimension_data();
  if (!record) return {{}, none, none, none};

  HXL3_g_node &given1 = *d.g_node_1(), &given2 = *d.g_node_2();
  const HXL3_required_distance required =
      HXL3_dimension_required_distance(*record, *given1.geometry, *given2.geometry,
                                       d.recompute_position_code(circle_as_centre), circle_as_centre);
  // Asks for a number only where the geometry has a radius, so other ends add no column.
  const auto radius_of = [&](HXL3_g_node& end) { return end.geometry->has_radius() ? number_of(end) : none; };
  return {required, target_value(d), radius_of(given1), radius_of(given2)};
}

HXL3_row_value HXL3_matrix_row::parameter(HXL3_d_node& d, HXL3_g_node& g_node, int index) {
  return use(system_.parameter(d, g_node, index));
}

HXL3_row_value HXL3_matrix_row::parameter(const HXL3_p_node& place, int index) {
  return use(system_.parameter(place, index));
}
