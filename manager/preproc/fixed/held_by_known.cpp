/*
 * Moves geometry to the place where its constraints to known geometry hold it, and states as
 * constraints how two geometries stand to each other. Placing goes from cheap to costly: the
 * freedoms taken are counted, then a place is fitted, checked and only then applied. The planes of
 * known circles are gathered beforehand from a node list, and the count relies on them.
 */
#include "preproc/fixed/held_by_known.h"

#include "model/class_pair_table.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/each_node.h"
#include "nodes/relation_classes.h"
#include "preproc/fixed/effectively_fixed.h"
#include "search/edge_collectors.h"
#include "search/reached_nodes.h"
#include "search/trees.h"

// An end of level 0 is looked up through its centre class. One look at the representative is
// enough: if that is not known either, the result is null.
HXL3_g_node* HXL3_known_end(const HXL3_h_node& half) {
  HXL3_g_node* far = half.partner()->owner();
  if (!far->level_not_0() && far->links.same_centre)
    far = far->links.same_centre->class_owner().representative();  // the known ones come first
  return far->level_not_0() && !far->is_set_representative() ? far : nullptr;
}

// Goes by the centre of the surface, so a sphere passes as a point and a cylinder as a line.
bool HXL3_is_plain(const HXL3_g_node& node) {
  const HXL3_g_node_type kind = node.geometry->surface_centre_kind();
  return kind == HXL3_g_node_type::point || kind == HXL3_g_node_type::line || kind == HXL3_g_node_type::plane;
}

// Keeps addresses of nodes, so it must not outlive them, and does not notice constraints added
// later.
HXL3_planes_of_known_circles::HXL3_planes_of_known_circles(const HXL3_g_node_list& nodes) {
  for (const HXL3_g_node& node : HXL3_geometry_of(nodes)) {
    if (node.type != HXL3_g_node_type::circle || !node.level_not_0()) continue;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
      const HXL3_g_node* far = half.partner()->owner();
      // The level of the plane itself is not asked for; the known circle is what counts.
      if (far->geometry->is_plane() && half.d_node().is_coincident()) planes_.insert(far);
    }
  }
}

HXL3_hold HXL3_hold_by_known(HXL3_g_node& node, const HXL3_planes_of_known_circles& known_planes) {
  HXL3_hold hold;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    HXL3_d_node& d = half.d_node();
    HXL3_g_node& far = *half.partner()->owner();
    const bool is_fixed = far.level() == HXL3_level::fixed;
    // Any constraint to fixed geometry counts, but one to other known geometry only if it is
    // concentric.
    if (is_fixed || (d.is_concentric() && (HXL3_known_end(half) || known_planes.contains(far))))
      hold.freedoms += d.dof();
    if (is_fixed && d.is_dimension(HXL3_PARALLEL)) hold.direction = &far;
  }
  // A parallel constraint to fixed geometry was counted in the loop, so only a direction from the
  // class adds its two freedoms here. A line through a known point, which takes 2, thus reaches 2
  // + 2 = 4, all that a line has.
  if (!hold.direction && (hold.direction = HXL3_find_class_representative(node))) hold.freedoms += 2;
  return hold;
}

// --- Placing it ---

namespace {

HXL3_transform_3d motion_to(const HXL3_geometry& g, const HXL3_geometry_data& place) {
  if (!g.has_direction()) return HXL3_transform_3d::translation_between(g.position(), place.point);
  // A direction opposite to the present one is reversed first, so that the motion does not turn
  // the geometry over: with (0,0,1) now and (0,0,-1) fitted, the product is -1 and the target
  // becomes (0,0,1).
  const HXL3_dir_3d now = g.direction();
  return HXL3_transform_3d::align(g.position(), now, place.point,
                                  oriented(dot(now, place.direction) < 0.0, place.direction));
}

}  // namespace

// True means that the node is where its known neighbours hold it, even if it did not have to move.
// On false it has not been moved.
bool HXL3_place_effectively_fixed(HXL3_g_node& node, const HXL3_planes_of_known_circles& known_planes) {
  if (node.level() == HXL3_level::fixed || !HXL3_is_plain(node)) return false;
  const HXL3_hold hold = HXL3_hold_by_known(node, known_planes);
  // The count only rules nodes out. Constraints that repeat each other may reach the sum too, so
  // the fit and the check below decide.
  if (hold.freedoms < node.free_dof()) return false;

  std::vector<HXL3_incidence> contacts;
  std::vector<HXL3_h_node*> halves;
  for (HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    HXL3_g_node* known = HXL3_known_end(half);
    if (!known) continue;
    if (half.d_node().is_concentric()) contacts.push_back({known, &half.d_node()});
    // Distances and angles do not shape the fit, but the fitted place has to meet them as well.
    halves.push_back(&half);
  }
  const HXL3_fit fit = HXL3_fit_to_contacts(node, contacts, hold.direction);
  if (!fit) return false;
  const HXL3_geometry placed(fit.geometry->g_type(), fit.geometry->value());
  if (!HXL3_meets_constraints(placed, halves)) return false;
  const HXL3_transform_3d motion = motion_to(*node.geometry, fit.geometry->value());
  if (!motion.is_identity(HXL3_strict)) node.geometry->apply_current(motion);
  return true;
}

// --- How it stands to other geometry ---

namespace {

// Of geometry that is identical to the node, the one that carries its constraints.
HXL3_g_node& constrained_equal(HXL3_g_node& node) {
  // Constraints within the centre class do not count, as they only tie the equals together. If
  // none has others, the node itself serves.
  for (HXL3_g_node& equal : HXL3_reached_nodes(node, HXL3_joins_identical, HXL3_h_state::open))
    for (const HXL3_h_node& half : HXL3_open_h_nodes(equal)) {
      const HXL3_g_node& far = *half.partner()->owner();
      if (far.type == HXL3_g_node_type::star || !HXL3_g_node::same_centre(far, equal)) return equal;
    }
  return node;
}

}  // namespace

void HXL3_add_implied_fixed_constraints(HXL3_g_node& a, HXL3_g_node& b, HXL3_node_list& list) {
  HXL3_g_node &near = constrained_equal(a), &far = constrained_equal(b);
  const HXL3_geometry &g1 = *near.geometry, &g2 = *far.geometry;
  const bool share_centre = HXL3_lies_on(g1, true, g2, true);
  if (share_centre && near.compatible_types(far)) return;  // the identity passes see to them
  // Looked for only when the centres do not meet, so a pair never gets both a concentric and a
  // coincident constraint.
  const bool touch = !share_centre && HXL3_lies_on(g1, false, g2, false);
  const bool are_square = g1.has_direction() && g2.has_direction() && HXL3_directions_perpendicular(g1, g2);

  for (const HXL3_h_node& half : HXL3_open_h_nodes(near)) {
    const HXL3_d_node& d = half.d_node();
    // A single constraint between the two that states one of the relations found ends the call,
    // and nothing is added.
    if (half.partner()->owner() == &far &&
        ((share_centre && d.is_concentric()) || (touch && d.is_coincident()) ||
         (are_square && d.is_dimension(HXL3_PERPENDICULAR))))
      return;
  }
  if (share_centre) HXL3_make_d_node(near, far, HXL3_CONCENTRIC, list);
  if (touch) HXL3_make_d_node(near, far, HXL3_COINCIDENT, list);
  if (!are_square) return;
  HXL3_make_d_node(near, far, HXL3_PERPENDICULAR, list);
  HXL3_current_globals().class_pair_table->mark(g1.parallel_class(), g2.parallel_class());
}
