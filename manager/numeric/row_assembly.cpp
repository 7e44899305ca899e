#include "numeric/row_assembly.h"

#include "model/dimension_help_points.h"
#include "nodes/d_node.h"
#include "nodes/e_node.h"
#include "nodes/r_node.h"
#include "numeric/equation_system.h"
#include "numeric/rows/angle_row.h"
#include "numeric/rows/dimension_row.h"
#include "numeric/rows/number_rows.h"
#include "numeric/rows/parametric_row.h"

namespace {

// Whether the dimension ends at a place of its own on a curve, a circle or a surface.
bool ends_at_places(const HXL3_d_node& d) {
  const auto has_place = [&d](const HXL3_g_node& end) {
    if (end.n_parameters() > 0) return true;
    return end.type == HXL3_g_node_type::circle && d.depends_on(end) && !d.is_circle_on_plane_or_sphere();
  };
  return d.type_class() == HXL3_DISTANCE_LIKE && (has_place(*d.g_node_1()) || has_place(*d.g_node_2()));
}

void add_dimension_row(HXL3_equation_system& system, HXL3_d_node& d) {
  if (HXL3_dimension_data* data = d.dimension_data(); data && d.depends_on_help_points())
    HXL3_initialise_help_points(*data, *d.g_node_1()->geometry, *d.g_node_2()->geometry);

  if (ends_at_places(d))
    system.add_row<HXL3_parametric_row>(d);
  else if (d.is_angle_like())
    system.add_row<HXL3_angle_row>(d);
  else
    system.add_row<HXL3_dimension_row>(d);
}

}  // namespace

void HXL3_add_rows(HXL3_equation_system& system, std::span<HXL3_v_node* const> constraints) {
  for (HXL3_v_node* constraint : constraints) {
    if (HXL3_e_node* e = constraint->as_e_node())
      system.add_row<HXL3_equation_row>(*e);
    else if (HXL3_r_node* r = constraint->as_r_node())
      system.add_row<HXL3_radius_row>(*r);
    else
      add_dimension_row(system, *constraint->as_d_node());
  }
}
