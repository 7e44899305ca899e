/*
 * Turns a list of constraints into the rows of a subdiagram. Dependences are registered first,
 * then each constraint gets its rows in list order, except that dimensions about shared or equal
 * parameters wait until the others are done. Exact common contacts of the tangencies gathered on
 * the way come last. A flag for systems built as drawn changes which rows tangencies and angles
 * get, and that entry point also appends the rows that dimensions imply.
 */
#include "numeric/row_assembly.h"

#include <algorithm>
#include <numbers>
#include <vector>

#include "model/dimension_help_points.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "numeric/common_contact.h"
#include "numeric/rows/angle_row.h"
#include "numeric/rows/gap_row.h"
#include "numeric/rows/number_rows.h"
#include "numeric/rows/ordinary_row.h"
#include "numeric/rows/special_rows.h"
#include "numeric/rows/symmetry_row.h"
#include "numeric/singular_tangent.h"
#include "numeric/subdiagram.h"

namespace {

class row_assembly {
 public:
  row_assembly(HXL3_subdiagram& system, std::span<HXL3_v_node* const> constraints, bool is_as_drawn)
      : system_(system), constraints_(constraints), contacts_(constraints), is_as_drawn_(is_as_drawn) {}

  void run() {
    system_.add_dependences(constraints_);
    // Only a radius that is set aside is skipped here. Other constraints that are set aside still
    // get their rows.
    for (HXL3_v_node* constraint : constraints_)
      if (constraint->is_set_aside() && constraint->as_r_node())  // it is still listed at its geometry
        continue;
      else if (HXL3_e_node* e = constraint->as_e_node())
        system_.add_row<HXL3_equation_row>(*e);
      else if (HXL3_r_node* r = constraint->as_r_node())
        system_.add_row<HXL3_radius_row>(*r);
      else if (HXL3_d_node* d = constraint->as_d_node(); is_about_parameters(*d))
        about_parameters_.push_back(d);
      else
        add(*d);
    // For a list of P, D1, D2, where P is about parameters, the rows are added in the order D1,
    // D2, P.
    for (HXL3_d_node* d : about_parameters_) add(*d);
    // Has to follow both loops, since `add` fills the list of tangencies.
    for (const HXL3_common_contact& each : HXL3_find_common_contacts(tangencies_))
      if (each.is_exact()) each.state(system_);  // where it stays
  }

 private:
  // Parameters of the help points of other dimensions, whose rows have to come first.
  static bool is_about_parameters(const HXL3_d_node& d) {
    return d.is_dimension(HXL3_SHARED_PARAMETER) || d.is_dimension(HXL3_EQUAL_PARAMETER);
  }

  // Picks the rows of one dimension. The first case that applies wins, so the order matters:
  // symmetry goes before angles about an axis, these before a line in a plane, and the ordinary
  // row is what remains.
  void add(HXL3_d_node& d) {
    if (d.is_dimension(HXL3_TANGENT)) tangencies_.push_back(&d);
    HXL3_dimension_data* data = d.dimension_data();
    // The help points start from the present geometry of both nodes, before a row is made that may
    // depend on them.
    if (data && d.depends_on_help_points() && !HXL3_gap_row::states(d))  // a gap row finds them itself
      HXL3_initialise_help_points(*data, *d.g_node_1()->geometry, *d.g_node_2()->geometry);

    if (d.symmetry_plane()) {
      system_.add_row<HXL3_symmetry_row>(d);
    } else if (HXL3_g_node* axis = turns_about_axis(d) ? d.angle_axis() : nullptr) {
      // The last argument is also true for angles that aren't planar and come here only because
      // they are new or unsatisfied as drawn.
      system_.add_row<HXL3_planar_angle_row>(d, *axis, d.turns_beyond_half() || !d.is_planar_angle());
    } else if (HXL3_g_node* line = line_in_plane(d)) {
      // A tangency first goes to the singular contacts, and gets the distance row only if they
      // don't take it.
      if (!d.is_dimension(HXL3_TANGENT) || !contacts_.add_tangency(system_, d))
        system_.add_row<HXL3_distance_along_row>(d, *line, *d.common_plane());
    } else if (is_as_drawn_ && d.is_dimension(HXL3_TANGENT) && d.common_plane()) {
      system_.add_row<HXL3_circle_tangency_row>(d);
      // The result is ignored on purpose of the case: the circle row is there already, whatever
      // the contacts add.
      contacts_.add_tangency(system_, d, true);
    } else if (!(d.is_dimension(HXL3_TANGENT) ? contacts_.add_tangency(system_, d)
                                              : contacts_.add_point(system_, d))) {
      HXL3_add_ordinary_row(system_, d);
    }
  }

  // An angle about an axis only has a sense across it, so a new constraint rotates ends that were drawn
  // leaning against the axis, also when an undo has put them back there. Where a solution left them leaning,
  // the angle between them counts.
  bool turns_about_axis(const HXL3_d_node& d) const {
    // A satisfied angle that is neither new, planar nor beyond half a turn gives false, and so
    // goes on to the later cases. So does one that passes here but has no axis.
    return d.is_planar_angle() || d.turns_beyond_half() ||
           (is_as_drawn_ && d.is_dimension(HXL3_ANGLE) && (d.reported.is_new() || !d.was_satisfied));
  }
  // A line with two sides in the common plane of both ends.
  HXL3_g_node* line_in_plane(const HXL3_d_node& d) const {
    HXL3_g_node* plane = d.common_plane();
    if (!plane || !takes_part(*plane)) return nullptr;
    const bool is_tangency = d.is_dimension(HXL3_TANGENT);
    const auto is_circle = [](const HXL3_g_node* end) { return end->type == HXL3_g_node_type::circle; };
    // Tangencies qualify only when not built as drawn, other dimensions only when neither end is a
    // circle.
    if (is_tangency ? !is_as_drawn_ : std::ranges::any_of(d.ends(), is_circle)) return nullptr;
    // The first matching end is taken, so with two lines it is the first one that serves as the
    // reference.
    for (HXL3_g_node* end : d.ends())
      if (is_tangency ? end->type == HXL3_g_node_type::line : end->has_type(HXL3_axial_kinds)) return end;
    return nullptr;
  }
  static bool takes_part(HXL3_g_node& node) {
    return node.is_fixed() || node.is_placed() || node.set_or_self()->geometry_entry;
  }

  HXL3_subdiagram& system_;
  const std::span<HXL3_v_node* const> constraints_;
  // Built from the whole list before any row is added, and asked again for single dimensions in
  // `add`.
  HXL3_singular_tangents contacts_;
  std::vector<HXL3_d_node*> about_parameters_;
  std::vector<HXL3_v_node*> tangencies_;
  const bool is_as_drawn_;
};

// Up to two rows for a dimension: one for equal radii, and one for a direction, which is either
// parallel or perpendicular.
void add_implied_rows(HXL3_subdiagram& system, HXL3_d_node& d) {
  if (d.implies_equal_radii()) system.add_row<HXL3_radius_row>(d);
  const HXL3_implied_directions implied = d.implied_directions();
  if (implied == HXL3_implied_directions::parallel) system.add_row<HXL3_parallel_row>(d);
  if (implied == HXL3_implied_directions::perpendicular)
    system.add_row<HXL3_angle_row>(d, std::numbers::pi / 2.0);
}

}  // namespace

void HXL3_build_rows(HXL3_subdiagram& system, std::span<HXL3_v_node* const> constraints) {
  row_assembly(system, constraints, false).run();
}

void HXL3_build_rows_as_drawn(HXL3_subdiagram& system, std::span<HXL3_v_node* const> constraints) {
  row_assembly(system, constraints, true).run();
  // Runs after all ordinary rows are in place, and also for dimensions that were deferred there.
  for (HXL3_v_node* v : constraints)
    if (HXL3_d_node* d = v->as_d_node()) add_implied_rows(system, *d);
}
