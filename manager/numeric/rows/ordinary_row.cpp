#include "numeric/rows/ordinary_row.h"

#include "nodes/d_node.h"
#include "numeric/equation_system.h"
#include "numeric/rows/angle_row.h"
#include "numeric/rows/dimension_row.h"
#include "numeric/rows/number_rows.h"
#include "numeric/rows/parametric_row.h"

using kind = HXL3_g_node_type;

namespace {

bool are_both(const HXL3_d_node& d, kind k) { return d.g_node_1()->type == k && d.g_node_2()->type == k; }

// A circle is measured at a place on it, unless it counts as its axis. As a section of a plane or a sphere it
// counts as a whole.
bool ends_at_place(const HXL3_d_node& d, const HXL3_g_node& end) {
  if (end.n_parameters() > 0) return true;
  if (end.type != kind::circle || !d.depends_on(end)) return false;
  const kind other = d.other_end(&end)->type;
  return !d.is_dimension(HXL3_COINCIDENT) || (other != kind::plane && other != kind::sphere);
}

void add_distance_row(HXL3_equation_system& system, HXL3_d_node& d) {
  HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
  const bool has_place1 = ends_at_place(d, end1), has_place2 = ends_at_place(d, end2);
  const bool is_coincident = d.is_dimension(HXL3_COINCIDENT);
  if (are_both(d, kind::sweep_surface) && is_coincident)
    system.add_row<HXL3_sweep_coincidence_row>(d);
  else if (are_both(d, kind::circle) && has_place1 && has_place2 && HXL3_g_node::same_centre(end1, end2))
    system.add_row<HXL3_circle_boundary_row>(d);
  else if (has_place1 || has_place2)
    system.add_row<HXL3_parametric_row>(d);
  else if (is_coincident && end1.type == kind::circle && end2.type == kind::sphere)
    system.add_row<HXL3_section_row>(d, end1, end2);
  else if (is_coincident && end1.type == kind::sphere && end2.type == kind::circle)
    system.add_row<HXL3_section_row>(d, end2, end1);
  else if (d.dof() > 1)
    system.add_row<HXL3_coincidence_row>(d);
  else
    system.add_row<HXL3_dimension_row>(d);
}

}  // namespace

void HXL3_add_ordinary_row(HXL3_equation_system& system, HXL3_d_node& d) {
  if (d.type_class() == HXL3_DISTANCE_LIKE)
    add_distance_row(system, d);
  else if (d.is_dimension(HXL3_PARALLEL))
    system.add_row<HXL3_parallel_row>(d);
  else if (d.is_angle_like())
    system.add_row<HXL3_angle_row>(d);
  else if (d.is_dimension(HXL3_EQUAL_PARA))
    system.add_row<HXL3_parameter_row>(d);
}
