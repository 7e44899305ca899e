/*
 * Turns what follows from contacts on curves and surfaces into direct constraints, in two separate
 * passes. The first takes fixed parametric geometry with a tangency whose other end also goes
 * through a fixed point, and fixes the parameter of the tangency there. The second takes groups of
 * contacts with equal parameters, picks a point that lies on the shape, and joins the other
 * members to it. Both do nothing unless evaluated geometry was seen.
 */
#include <algorithm>

#include "foundation/timer.h"
#include "model/help_point_pair.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/equal_para.h"
#include "nodes/quantities/p_node.h"
#include "preproc/classes/join_geometry.h"
#include "preproc/parameters/sweep_contact.h"
#include "preproc/preproc.h"
#include "search/edge_collectors.h"

// --- A line touches a fixed curve, and goes through a fixed point of the curve: it touches it there ---

namespace {

using kind = HXL3_g_node_type;

void hold_at_point(HXL3_h_node& contact, const HXL3_h_node& through) {
  HXL3_g_node& shape = *contact.owner();
  const HXL3_geometry& point = *through.partner()->owner()->geometry;
  HXL3_d_node& tangent = contact.d_node();
  HXL3_help_point place(*shape.geometry), end(point);
  tangent.dimension_data()->copy_help_point_for(*shape.geometry, place);
  // The point must lie on the curve, at zero distance from the place found for it. A tangency that
  // already has a parameter on the curve is left as it is, also when the touching geometry goes
  // through a second fixed point.
  if (!HXL3_help_point_pair(*shape.geometry, &place, point, &end, place, end) ||
      !HXL3_is_zero_length(distance(place.point(), end.point())) || shape.find_p_node(tangent))
    return;
  HXL3_p_node* parameter = shape.add_internal_p_node(tangent, &place);
  if (!parameter) return;
  parameter->toggle_fixed();
  parameter->hold_parameter();
  // Held at this parameter, the contact itself leads through the point. So the coincidence is
  // changed last, when the parameter surely exists.
  through.d_node().make_pending();
}

void hold_at_fixed_points(HXL3_g_node& shape) {
  HXL3_half_edges contacts;
  HXL3_collect_edges_across_identities(shape, contacts);
  for (int i = 0; i < contacts.count(); ++i) {
    HXL3_g_node& touching = *contacts[i]->partner()->owner();
    if (!contacts[i]->d_node().is_dimension(HXL3_TANGENT) || touching.n_parameters() > 0) continue;
    HXL3_half_edges ties;
    HXL3_collect_edges_across_coincidences(touching, HXL3_COINCIDENT, ties);
    for (int j = 0; j < ties.count(); ++j) {
      const HXL3_g_node& far = *ties[j]->partner()->owner();
      if (far.type == kind::point && far.level() == HXL3_level::fixed) hold_at_point(*contacts[i], *ties[j]);
    }
  }
}

}  // namespace

void HXL3_preproc::imply_to_fixed_parametrics() {
  const HXL3_timer timer("HXL3_preproc::imply_to_fixed_parametrics");
  if (!node_lists.seen.has_geometry(HXL3_kinds_seen::evaluated)) return;
  for (HXL3_g_node& node : HXL3_geometry_of(node_lists.unknown_g_nodes))
    if (node.n_parameters() > 0 && node.type != kind::sweep_surface && node.level() == HXL3_level::fixed)
      hold_at_fixed_points(node);
}

// --- What touches a curve where a point lies on it goes through that point ---

namespace {

// The constraint by which a member of a group of equal places meets the curve or surface.
HXL3_d_node& contact_of(const HXL3_d_node& member) { return *member.member_p_node()->d_node(); }
bool is_touching(const HXL3_d_node& d) {
  return d.is_dimension(HXL3_COINCIDENT) || d.is_dimension(HXL3_TANGENT);
}

bool is_said(HXL3_g_node& point, const HXL3_g_node& other) {
  HXL3_half_edges ties;
  HXL3_collect_edges_across_coincidences(point, HXL3_COINCIDENT, ties);
  for (const HXL3_h_node* half : ties)
    if (HXL3_g_node::same_centre(*half->partner()->owner(), other)) return true;
  return false;
}

void bring_to_point(HXL3_d_node& point_member, HXL3_d_node& member, HXL3_node_list& dimensions) {
  HXL3_g_node &shape = *point_member.g_node_1(), &point = *point_member.g_node_2();
  HXL3_g_node& other = *member.g_node_2();
  HXL3_d_node &by_point = contact_of(point_member), &by_other = contact_of(member);
  const bool is_same_shape =
      HXL3_g_node::same_centre(*member.g_node_1(), shape) || member.g_node_1() == &shape;
  // The caller also passes the point's own member, which the first test drops. Equal parameters on
  // different shapes don't mean equal places.
  if (&point == &other || HXL3_g_node::same_centre(other, point) || !is_same_shape ||
      point.same_rigid_set(other) || !is_touching(by_other) ||
      (by_point.has_fixed_p_node && by_other.has_fixed_p_node))
    return;
  // On a sweep surface one parameter gives a whole ruling, along which two contacts may still be
  // apart. Once one of them covers the ruling, as a coincident line does, the point must lie on
  // it.
  const bool can_slide = shape.type == kind::sweep_surface && !HXL3_is_sweep_contact(by_point) &&
                         !HXL3_is_sweep_contact(by_other);
  if (can_slide || other.type > kind::sphere || is_said(point, other)) return;

  // Two points become one place, which implies the other point's contact and its equal parameters.
  // Anything else, such as a tangent line, just has to go through the point.
  if (other.type == kind::point) {
    HXL3_make_same_centre(point, other, true);
    for (HXL3_d_node* known : by_other.equal_para_members()) known->set_aside();
    by_other.make_pending();
  } else {
    HXL3_make_d_node(point, other, HXL3_COINCIDENT, dimensions);
  }
}

}  // namespace

void HXL3_preproc::imply_constraints_from_equal_para() {
  const HXL3_timer timer("HXL3_preproc::imply_constraints_from_equal_para");
  if (!node_lists.seen.has_geometry(HXL3_kinds_seen::evaluated)) return;
  for (HXL3_basic_g_node& node : node_lists.unknown_g_nodes) {
    HXL3_equal_para* group = node.as_equal_para();
    if (!group) continue;
    // The members are copied first, since bring_to_point() sets members aside while they are gone
    // through.
    std::vector<HXL3_d_node*> members;
    for (const HXL3_hes_node& entry : group->members) members.push_back(entry.member.as_d_node());
    // The first such point serves the whole group, and a group without one implies nothing here.
    const auto point = std::ranges::find_if(members, [](const HXL3_d_node* member) {
      return member->g_node_2()->type == kind::point && is_touching(contact_of(*member));
    });
    if (point == members.end()) continue;
    for (HXL3_d_node* member : members) bring_to_point(**point, *member, node_lists.d_nodes);
  }
}
