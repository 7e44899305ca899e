/*
 * Evaluates equations whose unknowns are plain numbers: radii, variables of the application's
 * equations, and parameters of help points. The constructors settle which numbers a row refers to.
 * On each evaluation the row reads their present values and states a residual and its derivatives.
 * Constants go through the same calls as unknowns, so evaluating doesn't tell them apart.
 */
#include "numeric/rows/number_rows.h"

#include <ranges>

#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"

// --- Radii ---

HXL3_radius_row::HXL3_radius_row(HXL3_subdiagram& system, HXL3_r_node& r)
    : HXL3_matrix_row(system, r, 1),
      first_(number_of(r.g_node())),
      second_(r.variable_link ? number_of(*r.variable_node()) : constant(r.required_value())) {}

HXL3_radius_row::HXL3_radius_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_matrix_row(system, d, 1), first_(number_of(*d.g_node_1())), second_(number_of(*d.g_node_2())) {}

bool HXL3_radius_row::evaluate(HXL3_equation* equations) const {
  equations[0].residual = first_.value() - second_.value();
  equations[0].change(first_, 1.0);
  equations[0].change(second_, -1.0);
  return true;
}

// --- Equations ---

// The application evaluates equations by the nodes of their variables. These have the present values as long
// as this lives.
class HXL3_equation_row::present_values {
 public:
  explicit present_values(std::vector<term>& terms) : terms_(terms) {
    for (term& each : terms_) {
      HXL3_variable_g_node& node = each.link->variable();
      // With two terms of one variable, the second saves what the first has just set. If the node
      // held 4 and the present value is 7, they save 4 and 7; restoring in reverse sets 7, then 4
      // again.
      each.value_of_node = node.value();
      node.set_value_for_equations(each.variable.value());
    }
  }
  ~present_values() {
    for (const term& each : std::views::reverse(terms_))  // a variable may have several terms
      each.link->variable().set_value_for_equations(each.value_of_node);
  }
  present_values(const present_values&) = delete;
  present_values& operator=(const present_values&) = delete;

 private:
  std::vector<term>& terms_;
};

HXL3_equation_row::HXL3_equation_row(HXL3_subdiagram& system, HXL3_e_node& e)
    : HXL3_matrix_row(system, e, 1), equation_(e), is_angular_(e.is_angular()) {
  for (HXL3_cf_node* link : e.links()) terms_.push_back({link, number_of(link->variable())});
}

bool HXL3_equation_row::evaluate(HXL3_equation* equations) const {
  // This needs a name: a temporary would restore the nodes at the end of the statement, before the
  // residual and derivatives are asked for. It also restores them on the early returns.
  const present_values now(terms_);
  if (!equation_.residual(equations[0].residual)) return false;
  for (const term& each : terms_) {
    // In a linear equation the coefficient is the derivative already. Otherwise the equation must
    // be asked at the present values.
    double derivative = each.link->coefficient();
    if (equation_.is_non_linear_type() && !equation_.derivative(*each.link, derivative)) return false;
    equations[0].change(each.variable, derivative);
  }
  return true;
}

// --- Parameters ---

HXL3_parameter_row::HXL3_parameter_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_matrix_row(system, d, d.is_dimension(HXL3_EQUAL_PARAMETER) ? d.g_node_1()->n_parameters() : 1) {
  if (!d.is_dimension(HXL3_EQUAL_PARAMETER)) {
    const HXL3_p_node& held = *d.parameter_p_node();
    const int index = d.parameter_index();
    // The target is the value at the time the row is made, so later changes of the parameter count
    // as a residual.
    parameters_.emplace_back(parameter(held, index), constant(held.parameter_value(index)));
    return;
  }
  HXL3_p_node* places[2];
  d.p_nodes(2, places, nullptr);
  for (int i = 0; i < equation_count(); ++i)
    parameters_.emplace_back(parameter(*places[0], i), parameter(*places[1], i));
}

bool HXL3_parameter_row::evaluate(HXL3_equation* equations) const {
  for (const auto& [first, second] : parameters_) {
    // Residual and derivatives are scaled alike. With a unit of 0.5 the factor is 2, and a
    // difference of 0.1 becomes a residual of 0.2.
    const double length = 1.0 / first.unit();
    equations->residual = length * first.range().difference(second.value(), first.value());
    equations->change(first, length);
    equations++->change(second, -length);
  }
  return true;
}
