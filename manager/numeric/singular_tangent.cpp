/*
 * Finds tangencies and points on circles whose contact is already given by other constraints, and
 * adds rows that stay regular there. read() collects the contacts and the groups of coincident
 * points once, and the searches depend on it having run. The searches look for a place that lies
 * on both geometries, by constraints first and for known geometry also by position. add_point()
 * and add_tangency() return true if their rows state the constraint, and false if it is left to
 * the ordinary equations. For two cones, a row may be added even though the result is false.
 */
#include "numeric/singular_tangent.h"

#include <algorithm>
#include <numbers>
#include <ranges>
#include <utility>

#include "model/relations.h"
#include "numeric/rows/angle_row.h"
#include "numeric/rows/gap_row.h"
#include "numeric/rows/special_rows.h"
#include "numeric/subdiagram.h"
#include "values/closest_pair.h"
#include "values/infinite_cone.h"

using kind = HXL3_g_node_type;

namespace {

// Cones have a normal in closed form, unlike other surfaces that are known by evaluation.
kind kind_of(const HXL3_g_node& g) { return g.geometry->declared_kind() == kind::cone ? kind::cone : g.type; }

// By the kinds of both geometries, the lower one first.
bool can_touch_along_line(kind first, kind second) {
  // The callers sort the pair by type first, so a cylinder and a plane in this order would not be
  // recognised.
  return second == kind::cylinder && (first == kind::plane || first == kind::cylinder);
}
bool can_touch_in_point(kind first, kind second) {
  switch (first) {
    case kind::line:
      return second == kind::circle || second == kind::cylinder || second == kind::sphere ||
             second == kind::cone;
    case kind::circle: return second == kind::circle;
    case kind::plane:
    case kind::cylinder: return second == kind::cylinder || second == kind::sphere || second == kind::cone;
    case kind::sphere:
      return second == kind::sphere || second == kind::cone || second == kind::parametric_surface;
    default: return false;
  }
}

// The body has no freedom left and the size isn't an unknown either. A fixed circle with a
// variable radius is therefore not known.
bool is_known(HXL3_subdiagram& system, HXL3_g_node& g) {
  const HXL3_subdiagram_geometry_entry& entry = system.entry(g);
  return entry.carrier->body.freedom_count() == 0 && entry.number.column < 0;
}

// Only the position of the place is tested, which suits a point but would not show that a line
// lies on the other geometry.
bool is_at(const HXL3_g_node& place, const HXL3_g_node& other) {
  return HXL3_is_zero_length(
      HXL3_find_closest_pair(place.geometry->position(), HXL3_new_geo_3d(*other.geometry)).distance);
}

}  // namespace

// Runs once, at the first need, so constraints that appear later are not noticed. Coincident
// points are joined into groups. Any other coincident or concentric pair is filed under each end
// whose partner is a point or line.
void HXL3_singular_tangents::read() {
  if (std::exchange(is_read_, true)) return;
  for (HXL3_v_node* constraint : constraints_) {
    HXL3_d_node* d = constraint->as_d_node();
    if (!d || !(d->is_coincident() || d->is_concentric())) continue;
    if (d->joins_points()) {
      HXL3_eq_elt::join(joined(*d->g_node_1()), joined(*d->g_node_2()));
      continue;
    }
    for (HXL3_g_node* end : d->ends())
      if (HXL3_g_node* other = d->other_end(end); other->type == kind::point || other->type == kind::line)
        contacts_.emplace(end, contact{other, d});
  }
}

// On geometry with a radius, a concentric place is at the centre or axis and not on the boundary,
// so there only a coincident one counts.
std::vector<HXL3_singular_tangents::contact> HXL3_singular_tangents::on(const HXL3_g_node& geometry,
                                                                        bool are_points) const {
  std::vector<contact> found;
  const auto [first, last] = contacts_.equal_range(&geometry);
  for (const auto& [place, each] : std::ranges::subrange(first, last))
    if (each.node->type == (are_points ? kind::point : kind::line) &&
        (geometry.geometry->has_radius() ? each.by->is_coincident() : each.by->is_concentric()))
      found.push_back(each);
  return found;
}

// A node that no constraint has joined gets an entry of its own. So are_together() works for lines
// and single points too, and is true for a node and itself.
HXL3_singular_tangents::point& HXL3_singular_tangents::joined(HXL3_g_node& node) {
  point& found = points_[&node];
  found.node = &node;
  return found;
}

bool HXL3_singular_tangents::are_together(HXL3_g_node& a, HXL3_g_node& b) {
  return joined(a).find() == joined(b).find();
}

// Where a known line or circle touches this known circle, a point on both has two distance
// equations with the same gradient. The tangent row replaces the one for this circle, which fixes
// the point along the common tangent.
bool HXL3_singular_tangents::add_point(HXL3_subdiagram& system, HXL3_d_node& on_circle) {
  HXL3_g_node *end = on_circle.g_node_1(), *circle = on_circle.g_node_2();
  if (end->type != kind::point) std::swap(end, circle);
  if (end->type != kind::point || circle->type != kind::circle || !on_circle.is_coincident() ||
      !is_known(system, *circle))
    return false;
  read();
  const auto touches_there = [&](HXL3_g_node& other) {
    // Of two circles, only the one with the higher number gives up its ordinary equation. With
    // numbers 4 and 7, the constraint to 7 is replaced and the one to 4 stays. Without this order
    // both would be replaced, and nothing would hold the point across the tangent.
    return (other.type == kind::line || (other.type == kind::circle && other.number < circle->number)) &&
           is_known(system, other) && HXL3_curves_touch(*other.geometry, *circle->geometry);
  };
  HXL3_eq_elt* const first = joined(*end).first_member();
  // The members form a ring, so the loop ends when it comes back to the first one. The cast holds
  // because joined() is what makes the members.
  for (HXL3_eq_elt* each = first;;) {
    for (const HXL3_h_node& half : static_cast<point*>(each)->node->h_nodes)
      if (HXL3_g_node& other = *half.partner()->owner();
          half.d_node().is_coincident() && touches_there(other)) {
        system.add_row<HXL3_singular_tangent_row>(on_circle, other, false);
        return true;
      }
    if (each = each->next_member(); each == first) return false;
  }
}

// The result combines the node on the first geometry with the constraint on the second.
// add_tangency() relies on this: for a parametric surface, it takes the help point of that
// constraint as the contact.
std::optional<HXL3_singular_tangents::contact> HXL3_singular_tangents::find_common(const HXL3_g_node& first,
                                                                                   const HXL3_g_node& second,
                                                                                   bool is_point) {
  const std::vector<contact> on_second = on(second, is_point);
  for (const contact& one : on(first, is_point))
    for (const contact& other : on_second)
      if (are_together(*one.node, *other.node)) return contact{one.node, other.by};
  return {};
}

// No constraint has to say that known geometry lies on other known geometry.
std::optional<HXL3_singular_tangents::contact> HXL3_singular_tangents::find(HXL3_subdiagram& system,
                                                                            HXL3_g_node& first,
                                                                            HXL3_g_node& second,
                                                                            bool is_point) {
  if (const std::optional<contact> common = find_common(first, second, is_point)) return common;
  const std::vector<contact> on_first = on(first, is_point), on_second = on(second, is_point);
  // The results below may carry a constraint on the first geometry, which has no help point on a
  // parametric surface. Lines stop here too, since is_at() can't judge them.
  if (!is_point || kind_of(second) == kind::parametric_surface) return {};
  const auto lies_on = [&system](HXL3_g_node& place, HXL3_g_node& other) {
    // Both have to be known, because geometry that still moves may be at this place only by
    // chance.
    return is_known(system, other) && is_known(system, place) && is_at(place, other);
  };
  for (const contact& one : on_first)
    if (lies_on(*one.node, second)) return one;
  for (const contact& one : on_second)
    if (lies_on(*one.node, first)) return one;
  return {};
}

// Tells whether the common contact is off the line through the centres, where a tangency would
// need it.
bool HXL3_singular_tangents::is_beside(const HXL3_d_node& tangency) {
  const auto is_round = [](const HXL3_g_node* end) {
    return end->type == kind::circle || end->type == kind::sphere;
  };
  if (!tangency.is_dimension(HXL3_TANGENT) || !std::ranges::all_of(tangency.ends(), is_round)) return false;
  read();
  const auto [first, second] = tangency.ends();
  const std::optional<contact> common = find_common(*first, *second, true);
  if (!common) return false;
  const HXL3_vec_3d centre = first->geometry->position();
  const HXL3_dir_3d way = unit_or(second->geometry->position() - centre, {});
  // As `way` has unit length, this is the distance from the line of centres. For centres at (0, 0)
  // and (4, 0), a contact at (2, 1) gives 1 and is beside, while (2, 0) gives 0.
  return !HXL3_is_zero_length(length(cross(way, common->node->geometry->position() - centre)));
}

// A common point by constraints is preferred. Otherwise a coincidence will do if one of its ends
// belongs to each cone: the cone itself, or a point of the same body that lies on its wall. The
// caller decides what counts as one body.
HXL3_g_node* HXL3_singular_tangents::find_contact_of_cones(const HXL3_d_node& tangency,
                                                           const one_body_test& are_one_body) {
  const auto [cone1, cone2] = tangency.ends();
  if (kind_of(*cone1) != kind::cone || kind_of(*cone2) != kind::cone) return nullptr;
  read();
  if (const std::optional<contact> common = find_common(*cone1, *cone2, true)) return common->node;
  const HXL3_infinite_cone wall1{HXL3_cone_3d(*cone1->geometry)}, wall2{HXL3_cone_3d(*cone2->geometry)};
  const auto belongs_to = [&](HXL3_g_node* end, HXL3_g_node* cone) {
    if (end == cone) return true;
    if (end->type != kind::point || !are_one_body(*end, *cone)) return false;
    const HXL3_vec_3d place = end->geometry->position();
    return coincident(place, (cone == cone1 ? wall1 : wall2).closest_to_point(place).point);
  };
  for (HXL3_v_node* constraint : constraints_) {
    const HXL3_d_node* d = constraint->as_d_node();
    if (!d || !d->is_coincident()) continue;
    const auto [end1, end2] = d->ends();
    HXL3_g_node* const place = end1->type == kind::point ? end1 : end2;
    // Either end may belong to either cone, so both assignments are tried. At least one end has to
    // be a point, as its position is the contact.
    if (place->type == kind::point && ((belongs_to(end1, cone1) && belongs_to(end2, cone2)) ||
                                       (belongs_to(end1, cone2) && belongs_to(end2, cone1))))
      return place;
  }
  return nullptr;
}

// Adds to the ordinary equations of the tangency instead of replacing them. Help points that the
// user of the dimension controls, by parameter nodes or by fixing them, are left alone.
void HXL3_singular_tangents::hold_contact_of_cones(HXL3_subdiagram& system, HXL3_d_node& tangency) {
  const auto [first, second] = tangency.ends();
  HXL3_dimension_data& data = *tangency.dimension_data();
  if (data.has_parameter_nodes || data.help_point_fixed_for(*first->geometry) ||
      data.help_point_fixed_for(*second->geometry))
    return;
  HXL3_g_node* const there = find_contact_of_cones(tangency, [&system](HXL3_g_node& a, HXL3_g_node& b) {
    return system.entry(a).carrier == system.entry(b).carrier || (is_known(system, a) && is_known(system, b));
  });
  if (!there) return;
  // If both cones move, the second one is held.
  data.start_at_contact(there->geometry->position(), *first->geometry, *second->geometry);
  // The cone that moves has to come to the point, so its help point is held there.
  HXL3_g_node& held = is_known(system, *second) ? *first : *second;
  // The point takes the role of the sphere, and the tangency itself supplies the help point.
  system.add_row<HXL3_singular_surface_tangent_row>(tangency, *there, held, tangency);
}

// With is_besides, only a contact that is known already is accepted.
bool HXL3_singular_tangents::add_tangency(HXL3_subdiagram& system, HXL3_d_node& tangency, bool is_besides) {
  read();
  HXL3_g_node *first = tangency.g_node_1(), *second = tangency.g_node_2();
  if (first->type > second->type) std::swap(first, second);
  // Circles without a common plane are not covered by a single condition on their tangents.
  if (first->type == kind::circle && second->type == kind::circle && !tangency.common_plane()) return false;
  if (kind_of(*first) == kind::cone && kind_of(*second) == kind::cone) {
    hold_contact_of_cones(system, tangency);
    return false;
  }
  // Where no gap is stated, the ordinary equations have the directions already.
  if (kind_of(*second) == kind::cone && !HXL3_gap_row::states(tangency)) return false;

  // A common line is tried before a common point. A plane and a cylinder can have either, and if
  // no usable line is found, the second pass still looks for a point.
  for (const bool is_point : {false, true}) {
    if (!(is_point ? can_touch_in_point : can_touch_along_line)(kind_of(*first), kind_of(*second))) continue;
    const std::optional<contact> found = find(system, *first, *second, is_point);
    if (!found || (is_besides && !is_known(system, *found->node))) continue;
    const bool are_surfaces = first->geometry->is_surface() && second->geometry->is_surface();
    const bool is_plane_on_cylinder = first->type == kind::plane && second->type == kind::cylinder;
    // The kind is asked through kind_of(), so a cone goes to the other row, which has its normal
    // in closed form. The first geometry can only be a sphere here, as can_touch_in_point() allows
    // no other partner.
    if (kind_of(*second) == kind::parametric_surface)
      system.add_row<HXL3_singular_surface_tangent_row>(tangency, *first, *second, *found->by);
    else
      system.add_row<HXL3_singular_tangent_row>(tangency, *found->node,
                                                is_point && are_surfaces && !is_plane_on_cylinder);
    // A line that touches a circle lies in its plane, which no other constraint may say.
    if (first->type == kind::line && second->type == kind::circle && !tangency.common_plane())
      system.add_row<HXL3_angle_row>(tangency, std::numbers::pi / 2.0);
    return true;
  }
  return false;
}
