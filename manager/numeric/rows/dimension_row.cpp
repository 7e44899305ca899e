#include "numeric/rows/dimension_row.h"

#include "nodes/d_node.h"

HXL3_dimension_row::HXL3_dimension_row(HXL3_equation_system& system, HXL3_d_node& d)
    : HXL3_matrix_row(system, d, 1),
      first_(end(*d.g_node_1())),
      second_(end(*d.g_node_2())),
      asked_(asked_value(d)) {}

bool HXL3_dimension_row::evaluate(HXL3_equation* equations) const {
  HXL3_dir_3d apart;
  const double distance = normalise(second_->point - first_->point, apart);
  equations[0].residual = distance - asked_.value();
  equations[0].push_apart(first_, second_, second_->point, apart);
  equations[0].change(asked_, -1.0);
  return true;
}
