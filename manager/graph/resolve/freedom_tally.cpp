/*
 * Adds up, in one pass over the constraints on a geometry, the freedoms they take from direction
 * and position, and sorts the geometry at their far ends into points, lines and surfaces. The
 * constructor fills the counts, and the allowances and axis tests then only read them. Two sums of
 * position run side by side: one takes in all positional constraints, the other leaves out what a
 * free radius or a redundancy covers. The allowances compare these sums with the partner counts to
 * tell how many freedoms were taken twice.
 */
#include "graph/resolve/freedom_tally.h"

#include <vector>

#include "graph/resolve/graph_incidence.h"
#include "graph/resolve/resolving_trees.h"
#include "model/relations.h"
#include "nodes/dimensions/renormalise_d_node.h"
#include "search/edge_collectors.h"

namespace {

using kind = HXL3_g_node_type;

bool is_line_like(const HXL3_g_node& node) { return node.type == kind::line || node.type == kind::cylinder; }

// The radius gives way to a constraint on the boundary, as nothing else asks for one.
bool is_met_by_radius(const HXL3_d_node& d, HXL3_g_node& node) {
  return node.radius_free() && node.radius_entries.is_empty() && d.depends_on(node);
}

bool is_symmetry_arm(const HXL3_d_node& d) {
  return d.is_dimension(HXL3_STAR_ARM) || d.is_dimension(HXL3_STAR_PLANE);
}

// A circle around an axis lies on none of it.
bool is_circle_around_axis(const HXL3_h_node& half) {
  const HXL3_g_node &a = *half.owner(), &b = *half.partner()->owner();
  return (a.type == kind::circle && is_line_like(b)) || (b.type == kind::circle && is_line_like(a));
}

// Two constraints clash when both the node and the parameter index agree: index 2 held twice on
// one node gives true, indices 2 and 3 on it give false.
bool has_parameter_conflict_among(const HXL3_ptr_array<HXL3_h_node>& constraints) {
  std::vector<std::pair<const HXL3_g_node*, int>> held;
  for (const HXL3_h_node* half : constraints) {
    const HXL3_d_node& d = half->d_node();
    if (!d.is_dimension(HXL3_SHARED_PARAMETER)) continue;
    const std::pair<const HXL3_g_node*, int> parameter(d.g_node_1(), d.parameter_index());
    if (std::ranges::find(held, parameter) != held.end()) return true;
    held.push_back(parameter);
  }
  return false;
}

}  // namespace

HXL3_freedom_tally::HXL3_freedom_tally(const HXL3_ptr_array<HXL3_h_node>& constraints)
    : count(constraints.count()), has_parameter_conflict(has_parameter_conflict_among(constraints)) {
  // Serves only as the centre that the others are compared with. With an empty list the loop
  // doesn't run, so it is never dereferenced.
  const HXL3_h_node* first = constraints.get_from_end(0);
  for (const HXL3_h_node* half : constraints) {
    HXL3_d_node& d = half->d_node();
    if (d.variable_link) ++(d.type_class() == HXL3_ANGLE_LIKE ? variable_angles : variable_distances);
    shapes_start |= d.is_dependence() && d.g_node_2() == half->owner();
    if (d.constrains_direction()) {
      angular_freedoms += d.direction_dof();
      parallels += d.is_dimension(HXL3_PARALLEL);
      if (is_symmetry_arm(d)) {
        ++symmetry_directions;
        symmetry_positions += d.position_dof() > 0;
        HXL3_g_node* element = d.arm1_original_g_node();
        symmetry_axes += element && element->geometry->has_axis();
      }
    }
    // Purely directional constraints are left out here, so they can't make the centres count as
    // different.
    if (d.position_dof() > 0) {
      has_different_centres |= !HXL3_g_node::same_centre(*first->owner(), *half->owner());
      count_positional(*half);
    }
  }
}

void HXL3_freedom_tally::count_positional(const HXL3_h_node& half) {
  HXL3_d_node& d = half.d_node();
  const HXL3_g_node& end = *half.partner()->owner();
  symmetry_positions += is_symmetry_arm(d);
  positional_freedoms += d.position_dof();
  // A constraint that the radius meets adds nothing to the net sum, and a redundant one adds one
  // less: with two freedoms it adds 1 here but 2 to positional_freedoms. position_allowance relies
  // on that gap.
  if (!is_met_by_radius(d, *half.owner()))
    net_positional += d.position_dof() - int{d.is_redundant_to(*half.owner())};

  // A circle around an axis passes both tests, so its freedoms are counted but it adds no partner.
  if (d.is_concentric() && !is_circle_around_axis(half)) return count_concentric_partner(half);
  if (d.is_coincident() && !is_circle_around_axis(half)) return count_coincident_partner(half);
  if (d.is_dimension(HXL3_DISTANCE) && end.type == kind::plane && d.is_renormalised() &&
      d.next_renormalised()->common_rigid_set()) {
    // Counted under both names, so that orientation_allowance can tell whether a cylinder has any
    // other coincidence.
    ++set_plane_distances;
    ++coincidences;
  }
}

// --- Where constraints lead ---

void HXL3_freedom_tally::note_line_partner(HXL3_g_node& partner) {
  // The count may exceed the remembered partners, since curves raise it without coming here. A
  // third partner replaces the second, so the pointers are only of use while there are two.
  ++line_partners;
  if (line_partner_1)
    line_partner_2 = &partner;
  else
    line_partner_1 = &partner;
}

void HXL3_freedom_tally::count_concentric_partner(const HXL3_h_node& half) {
  HXL3_g_node& end = *half.partner()->owner();
  if (half.owner()->type == kind::circle) return;
  switch (end.type) {
    case kind::point:
    case kind::sphere: ++point_partners; break;
    case kind::circle:
      if (half.owner()->type == kind::point) break;
      [[fallthrough]];
    case kind::line:
    case kind::cylinder: note_line_partner(end); break;
    // A plane counts as a surface too, so the surface count includes the planes.
    case kind::plane: ++plane_partners; [[fallthrough]];
    case kind::sweep_surface:
    case kind::parametric_surface: ++surface_partners; break;
    case kind::parametric_curve:
    case kind::spline_curve: ++line_partners; break;
    default: break;
  }
}

// Differs from the concentric case in that a cylinder is met on its boundary here and counts as a
// surface, not as a line. The coincidence is counted even when the partner's type falls into no
// group.
void HXL3_freedom_tally::count_coincident_partner(const HXL3_h_node& half) {
  HXL3_g_node& end = *half.partner()->owner();
  ++coincidences;
  switch (end.type) {
    case kind::point: ++point_partners; break;
    case kind::line:
    case kind::circle: note_line_partner(end); break;
    case kind::plane: ++plane_partners; [[fallthrough]];
    case kind::cylinder:
    case kind::sweep_surface:
    case kind::parametric_surface: ++surface_partners; break;
    default: break;
  }
}

// --- Freedoms that were taken twice ---

int HXL3_freedom_tally::position_allowance(const HXL3_g_node& node, int position_freedoms) const {
  if (positional_freedoms < position_freedoms) return 0;
  const bool lies_on_its_boundary = coincidences > 0;
  switch (node.type) {
    case kind::sphere:
      if (lies_on_its_boundary) return 0;
      [[fallthrough]];
    case kind::point:
      if (line_partners == 3) return 3;
      return line_partners == 2 && line_partners_meet() ? 1 : 0;
    case kind::plane:
      // The pointers need checking even with a count of two, because curves are counted without
      // being remembered.
      if (line_partners == 2 && line_partner_1 && line_partner_2 && is_line_like(*line_partner_1) &&
          is_line_like(*line_partner_2) && !line_partner_1->is_parallel(*line_partner_2))
        return 1;
      return symmetry_axes == 1 && count == 1 ? 1 : 0;
    case kind::cylinder:
      if (lies_on_its_boundary) return 0;
      [[fallthrough]];
    case kind::circle:
      // The two sums differ only if a radius or a redundancy took up part of the constraints, so
      // this case comes before the general formula for lines.
      if (point_partners == 1 && net_positional > 0 && positional_freedoms > net_positional) return 1;
      [[fallthrough]];
    case kind::line:
      // Two points and no surface give 0 + 4 - 2 = 2; one point and one surface give 1 + 2 - 2 =
      // 1. Without a point nothing is returned.
      return point_partners < 1 || surface_partners > 2 ? 0 : surface_partners + 2 * point_partners - 2;
    default: return 0;
  }
}

int HXL3_freedom_tally::orientation_allowance(const HXL3_g_node& node) const {
  if (has_different_centres) return 0;
  // A cylinder qualifies only if its coincidences all come from the plane distances across a
  // split. With exactly one surface or such plane, each point partner returns one freedom: a line
  // in a plane through two points gets 2.
  const bool counts_by_axis = node.type == kind::line || node.type == kind::circle ||
                              (node.type == kind::cylinder && coincidences == set_plane_distances);
  return counts_by_axis && surface_partners + set_plane_distances == 1 ? point_partners : 0;
}

bool HXL3_freedom_tally::line_partners_meet() const {
  // With fewer than two remembered partners there is nothing to compare, and they pass as meeting.
  // Otherwise known places decide, and failing those, a distance constraint between the two means
  // that they don't meet.
  if (!line_partner_2) return true;
  const HXL3_g_node* known_1 = HXL3_find_identity_representative(*line_partner_1);
  const HXL3_g_node* known_2 = HXL3_find_identity_representative(*line_partner_2);
  if (known_1 && known_2) return HXL3_axes_meet(*known_1->geometry, *known_2->geometry);
  return !line_partner_1->find_dimension_to(HXL3_DISTANCE, *line_partner_2);
}

bool HXL3_freedom_tally::axes_fix_point(const HXL3_resolving_sctree& tree) const {
  if (line_partners < 2) return true;
  if (line_partners > 3 || has_different_centres) return false;
  for (int i = 0; i < line_partners; ++i) {
    // Reads the tree's open list from its end, which may hold fewer entries than the tally
    // counted, hence the null test.
    const HXL3_h_node* half = tree.open_list.get_from_end(i);
    if (!half || !half->partner()->owner()->geometry->has_axis()) return false;
  }
  // The count must be exactly three before the surface test, which reads three entries without
  // checking them.
  return line_partners == 2 || (tree.open_list.count() == 3 && !HXL3_three_axes_on_surface(tree.open_list));
}
