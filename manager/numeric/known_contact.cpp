/*
 * Collects the points or lines that constraints put on each of two tangent geometries, looks for
 * one that both share, and adds a single singular tangent row there. The kinds of the two, sorted
 * first, decide whether a shared line or a shared point counts as a contact. The system gets no
 * row when the result is false.
 */
#include "numeric/known_contact.h"

#include <vector>

#include "nodes/dimensions/d_node.h"
#include "numeric/equation_system.h"
#include "numeric/rows/special_rows.h"

using kind = HXL3_g_node_type;

namespace {

// What a constraint puts on a geometry.
struct contact {
  HXL3_g_node* node;
  HXL3_d_node* by;
};

// Points, or else lines, that lie on the geometry or on others in its place.
std::vector<contact> contacts_on(const HXL3_g_node& geometry, bool are_points,
                                 std::span<HXL3_v_node* const> constraints) {
  std::vector<contact> found;
  for (HXL3_v_node* constraint : constraints) {
    HXL3_d_node* d = constraint->as_d_node();
    // A geometry with a radius takes coincidence only, since what is concentric with it lies at
    // its centre or on its axis, not on its surface.
    if (!d || !(geometry.geometry->has_radius() ? d->is_coincident() : d->is_concentric())) continue;
    for (HXL3_g_node* end : d->ends()) {
      HXL3_g_node* other = d->other_end(end);
      if (end->is_identical(geometry) && other->type == (are_points ? kind::point : kind::line))
        found.push_back({other, d});
    }
  }
  return found;
}

// By the kinds of the two geometries, the lower one first.
bool can_touch_along_line(kind first, kind second) {
  return second == kind::cylinder && (first == kind::plane || first == kind::cylinder);
}
bool can_touch_in_point(kind first, kind second) {
  switch (first) {
    case kind::line: return second == kind::circle || second == kind::cylinder || second == kind::sphere;
    case kind::circle: return second == kind::circle;
    case kind::plane:
    case kind::cylinder: return second == kind::cylinder || second == kind::sphere;
    case kind::sphere: return second == kind::sphere || second == kind::parametric_surface;
    default: return false;
  }
}

}  // namespace

bool HXL3_add_tangency_at_contact(HXL3_equation_system& system, HXL3_d_node& tangency,
                                  std::span<HXL3_v_node* const> constraints) {
  HXL3_g_node *first = tangency.g_node_1(), *second = tangency.g_node_2();
  // The tests by kind and the choice of row below know each pair in one order only, such as plane
  // before cylinder.
  if (first->type > second->type) std::swap(first, second);
  const bool are_circles = first->type == kind::circle && second->type == kind::circle;
  if (are_circles && !first->is_parallel(*second)) return false;

  // Lines go first, so a plane and a cylinder that share both a line and a point get the row for
  // the line.
  for (const bool is_point : {false, true}) {
    if (!(is_point ? can_touch_in_point : can_touch_along_line)(first->type, second->type)) continue;
    const std::vector<contact> on_second = contacts_on(*second, is_point, constraints);
    for (const contact& on_first : contacts_on(*first, is_point, constraints))
      for (const contact& other : on_second) {
        if (!HXL3_g_node::same_centre(*on_first.node, *other.node)) continue;
        const bool are_surfaces = first->geometry->is_surface() && second->geometry->is_surface();
        // A sphere that meets a plane in a point passes true to the row, a plane on a cylinder
        // false, as does any contact along a line.
        const bool is_plane_on_cylinder = first->type == kind::plane && second->type == kind::cylinder;
        if (second->type == kind::parametric_surface)
          system.add_row<HXL3_singular_surface_tangent_row>(tangency, *first, *second, *other.by);
        else
          system.add_row<HXL3_singular_tangent_row>(tangency, *on_first.node,
                                                    is_point && are_surfaces && !is_plane_on_cylinder);
        return true;
      }
  }
  return false;
}
