/*
 * Takes constraints to known geometry out of use where they hold a node more than its freedoms
 * need. The place is first worked out from a few contacts and checked against the other
 * constraints to known geometry; then those that neither define the place nor give its direction
 * become pending. Where the direction isn't held by itself, angular constraints to the defining
 * geometry make up for the rotations that are still open. Everything stays as it was if no place
 * is found or something contradicts it.
 */
#include <algorithm>

#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "preproc/fixed/effectively_fixed.h"
#include "preproc/fixed/held_by_known.h"
#include "search/edge_collectors.h"
#include "search/trees.h"

namespace {

using kind = HXL3_g_node_type;

bool is_point(const HXL3_g_node& node) { return node.geometry->centre_kind() == kind::point; }
bool is_axial(const HXL3_g_node& node) { return node.geometry->surface_centre_kind() == kind::line; }

struct placement {
  HXL3_fit fit;
  bool is_plane_by_line = false;  // a plane that is only known to contain this line
};

// Only coincident and concentric contacts with known geometry define the place. Distances,
// tangencies and angles are left for the check that follows.
placement fit_to_known(HXL3_g_node& node, HXL3_g_node* direction) {
  std::vector<HXL3_incidence> contacts;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    HXL3_g_node* known = half.d_node().is_coincident_or_concentric() ? HXL3_known_end(half) : nullptr;
    if (known) contacts.push_back({known, &half.d_node()});
  }
  HXL3_fit fit = HXL3_fit_to_contacts(node, contacts, direction);
  if (fit || !node.geometry->is_plane()) return {std::move(fit)};
  return {HXL3_fit_line(contacts, direction), true};
}

// False when something known contradicts the place, or an angle would have to tell how the plane turns.
bool holds_everywhere(const HXL3_g_node& node, const placement& place) {
  // Needs a fit that isn't empty, as its geometry is used below. Constraints to the defining nodes
  // are left out, since the fit was made from them.
  std::vector<HXL3_h_node*> halves;
  for (HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    const HXL3_g_node* known = HXL3_known_end(half);
    if (!known || place.fit.is_defined_by(known)) continue;
    if (place.is_plane_by_line && half.d_node().is_angle_like()) return false;
    halves.push_back(&half);
  }
  const HXL3_internal_geometry& fitted = *place.fit.geometry;
  return HXL3_meets_constraints(HXL3_geometry(fitted.g_type(), fitted.value()), halves);
}

// What is met because others put the node in its place.
std::vector<HXL3_d_node*> find_excess(const HXL3_g_node& node, const placement& place,
                                      const HXL3_g_node* direction,
                                      const HXL3_planes_of_known_circles& known_planes) {
  std::vector<HXL3_d_node*> excess;
  // A plane known only by a line in it can still turn about that line, so the first angle met is
  // kept and only later ones are in excess.
  bool keeps_angle = place.is_plane_by_line;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    HXL3_d_node& d = half.d_node();
    const HXL3_g_node& far = *half.partner()->owner();
    const HXL3_g_node* known = HXL3_known_end(half);
    // The centre of such a circle may be unknown, but its plane is known, so being concentric with
    // it counts as well.
    if (!known && d.is_concentric() && known_planes.contains(far)) known = &far;
    if (!known || place.fit.is_defined_by(known) || d.variable_link) continue;
    // Parallels that give the direction are kept: with a representative only those to it, without
    // one all of them.
    const bool directs = !direction || d.g_node_1() == direction || d.g_node_2() == direction;
    if (d.is_dimension(HXL3_PARALLEL) && directs) continue;
    if (d.is_angle_like() && std::exchange(keeps_angle, false)) continue;
    excess.push_back(&d);
  }
  return excess;
}

// The rotations that constraints of the node, and of what is parallel to it, leave to what defines its place.
void orient(HXL3_g_node& node, const HXL3_fit& fit, HXL3_node_list& list) {
  int count = 0;
  std::vector<const HXL3_g_node*> oriented_by;
  const auto add = [&](const HXL3_h_node& half) {
    const HXL3_g_node* far = half.partner()->owner();
    if (far->level() != HXL3_level::fixed) return;
    count += half.d_node().dof();
    if (half.d_node().is_purely_angular()) oriented_by.push_back(far);
  };
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node))
    if (!half.d_node().is_purely_angular()) add(half);
  HXL3_parallel_tree parallels;
  parallels.grow(node);
  for (const HXL3_h_node* half : parallels.open_list) add(*half);

  const auto [first, second, third] = fit.defined_by;
  // A plane has three freedoms, but two crossing lines in it would count as two each. One of these
  // four is shared.
  if (node.geometry->is_plane() && first && second && is_axial(*first) && is_axial(*second) &&
      !first->is_parallel(*second))
    --count;
  for (HXL3_g_node* by : fit.defined_by) {
    // Stops as soon as the freedoms are used up. Points give no direction, and nodes that already
    // orient this one would only repeat themselves.
    if (!by || is_point(*by) || count >= node.free_dof() ||
        std::ranges::find(oriented_by, by) != oriented_by.end())
      continue;
    // A plane is compared by its normal, which is square to every line in the plane.
    const bool are_square =
        is_axial(node) ? by->geometry->is_plane() : node.geometry->is_plane() && is_axial(*by);
    count += HXL3_make_d_node(node, *by, are_square ? HXL3_PERPENDICULAR : HXL3_PARALLEL, list).dof();
  }
}

}  // namespace

void HXL3_reduce_excess_fixed(HXL3_g_node& node, const HXL3_planes_of_known_circles& known_planes,
                              HXL3_node_list& list) {
  if (!HXL3_is_plain(node) && node.type != kind::circle) return;
  const HXL3_hold hold = HXL3_hold_by_known(node, known_planes);
  // Known geometry takes no more than the node has, so nothing can be in excess.
  if (hold.freedoms <= node.free_dof()) return;
  HXL3_g_node* direction = hold.direction ? HXL3_find_class_representative(*hold.direction) : nullptr;
  const placement place = fit_to_known(node, direction);
  // Both checks come before the first change, so giving up here leaves nothing half done.
  if (!place.fit || !holds_everywhere(node, place)) return;
  for (HXL3_d_node* d : find_excess(node, place, direction, known_planes)) d->make_pending();
  if (!hold.direction && !is_point(node)) orient(node, place.fit, list);
}
