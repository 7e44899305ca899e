/*
 * Picks the row type that states a dimension between two ends and adds it to the subdiagram. The
 * class of the dimension decides first. Distance-like ones are sorted further by whether they join
 * points, whether their help points have parameters, and which types of geometry meet. A dimension
 * may pass several of the tests and the first match wins, so their order matters. One that passes
 * none gets no row.
 */
#include "numeric/rows/ordinary_row.h"

#include <cmath>

#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "numeric/rows/angle_row.h"
#include "numeric/rows/curve_rows.h"
#include "numeric/rows/dimension_row.h"
#include "numeric/rows/gap_row.h"
#include "numeric/rows/number_rows.h"
#include "numeric/rows/surface_row.h"
#include "numeric/subdiagram.h"

using kind = HXL3_g_node_type;

namespace {

bool are_both(const HXL3_d_node& d, kind k) { return d.g_node_1()->type == k && d.g_node_2()->type == k; }

// Centres, axes and planes.
void add_closed_form_row(HXL3_subdiagram& system, HXL3_d_node& d) {
  // The section row takes the circle first and the sphere second, so the ends are swapped where
  // needed. The degrees of freedom are tested before the points, so that points whose dimension
  // takes more than one get a coincidence row, not a distance row.
  HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
  if (d.is_dimension(HXL3_COINCIDENT) && end1.type == kind::circle && end2.type == kind::sphere)
    system.add_row<HXL3_section_row>(d, end1, end2);
  else if (d.is_dimension(HXL3_COINCIDENT) && end1.type == kind::sphere && end2.type == kind::circle)
    system.add_row<HXL3_section_row>(d, end2, end1);
  else if (d.dof() > 1)
    system.add_row<HXL3_coincidence_row>(d);
  else if (d.joins_points() && !d.variable_link)
    system.add_row<HXL3_point_distance_row>(d);
  else
    system.add_row<HXL3_dimension_row>(d);
}

// Help points on curves, also with points and lines.
void add_curve_row(HXL3_subdiagram& system, HXL3_d_node& d, int parameter_count) {
  const int coordinate_count = HXL3_meeting_coordinate_count(d);
  // Only a constant target of exactly 0 counts as meeting. A variable may take another value
  // later.
  double asked = 0.0;
  const bool meets = !d.variable_link && d.required_value(asked, true) && asked == 0.0;
  const bool are_tangent = d.is_dimension(HXL3_TANGENT) && meets;
  // Apart from tangency, the coordinates must supply just as many equations as the dimension and
  // the parameters need. With 3 coordinates and one parameter, a dimension that takes 2 fits, as 2
  // + 1 = 3; one that takes 1 gets a distance row.
  if (are_tangent || (meets && coordinate_count == d.dof() + parameter_count))
    system.add_row<HXL3_curve_meeting_row>(d, are_tangent);
  else
    system.add_row<HXL3_curve_distance_row>(d);
}

void add_distance_row(HXL3_subdiagram& system, HXL3_d_node& d) {
  if (d.joins_points()) return add_closed_form_row(system, d);  // most dimensions, so they come first
  const HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
  const int parameter_count1 = HXL3_place_parameter_count(d, end1);
  const int parameter_count2 = HXL3_place_parameter_count(d, end2);
  const bool has_places = parameter_count1 > 0 || parameter_count2 > 0;
  // A whole circle lies in a plane or on a sphere, not a help point of it.
  const auto lies_on = [&](const HXL3_g_node& end, const HXL3_g_node& other) {
    return d.is_dimension(HXL3_COINCIDENT) && end.type == kind::circle &&
           (other.type == kind::plane || other.type == kind::sphere);
  };
  const auto is_surface = [](const HXL3_g_node& end) {
    return end.type == kind::plane || end.type == kind::sweep_surface || end.type == kind::parametric_surface;
  };

  // Two coincident sweeps must be tested before is_surface, which is true of sweeps as well.
  if (HXL3_gap_row::states(d))
    system.add_row<HXL3_gap_row>(d);
  else if (d.joins_evaluated_axes())
    system.add_row<HXL3_axis_coincidence_row>(d);
  else if (!has_places || lies_on(end1, end2) || lies_on(end2, end1))
    add_closed_form_row(system, d);
  else if (are_both(d, kind::sweep_surface) && d.is_dimension(HXL3_COINCIDENT))
    system.add_row<HXL3_sweep_coincidence_row>(d);
  else if (is_surface(end1) || is_surface(end2))
    system.add_row<HXL3_surface_row>(d);
  else
    add_curve_row(system, d, parameter_count1 + parameter_count2);
}

// Directions with a constant angle of 0 or half a turn. That takes two degrees of freedom, and the angle has
// no derivative there.
bool stays_closed(const HXL3_d_node& d, double& angle) {
  if (!d.is_dimension(HXL3_ANGLE) || d.angle_axis()) return false;
  const HXL3_variable_g_node* driven_by = d.variable_node();
  if (!driven_by) return d.stated_value(angle) && d.brings_together(angle);
  angle = driven_by->value();
  // A variable that isn't determined yet could still move the angle away from 0 or half a turn, so
  // it doesn't count as closed.
  return driven_by->is_determined && d.brings_together(angle);
}

}  // namespace

// Closed angles must be caught before is_angle_like() sends them to an angle row. The sign of the
// cosine tells the parallel row whether the directions are opposite: it is 1 at angle 0 and -1 at
// half a turn.
void HXL3_add_ordinary_row(HXL3_subdiagram& system, HXL3_d_node& d) {
  if (d.type_class() == HXL3_DISTANCE_LIKE)
    add_distance_row(system, d);
  else if (d.is_dimension(HXL3_PARALLEL))
    system.add_row<HXL3_parallel_row>(d);
  else if (double angle = 0.0; stays_closed(d, angle))
    system.add_row<HXL3_parallel_row>(d, std::cos(angle) < 0.0);
  else if (d.is_angle_like())
    system.add_row<HXL3_angle_row>(d);
  else if (d.is_dimension(HXL3_SHARED_PARAMETER) || d.is_dimension(HXL3_EQUAL_PARAMETER))
    system.add_row<HXL3_parameter_row>(d);
  else if (d.is_dimension(HXL3_EQUAL_RADIUS))
    system.add_row<HXL3_radius_row>(d);
}
