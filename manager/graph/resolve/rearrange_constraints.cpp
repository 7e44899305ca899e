/*
 * Passes on what two constraints of a node imply for the geometry at their far ends. The entry
 * function wraps the unsolved constraints in leads and hands them in pairs to a rearrangement,
 * which decides by the type of the node whether a meeting or an incidence follows. If the implied
 * relation is reported missing, a constraint is made with the caller's `dimensions`, and both of
 * its ends are requeued into `unknown`. The node's own constraints must still be connected while
 * this runs, since the leads hold references to them.
 */
#include "graph/resolve/rearrange_constraints.h"

#include <algorithm>
#include <vector>

#include "graph/resolve/implied_relation.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/star_nodes.h"

namespace {

// One constraint of the node that is taken out.
struct lead {
  explicit lead(HXL3_h_node& h) : half(h), d(h.d_node()), far(*h.partner()->owner()) {}

  // Distances of a rigid set from a plane count as if they were 0.
  bool is_plane_distance() const {
    return d.is_dimension(HXL3_DISTANCE) && far.geometry->is_plane() && d.is_renormalised() &&
           d.common_rigid_set();
  }
  bool is_contact() const { return d.is_coincident() || d.is_concentric(); }
  // Says something about the centre or axis of the node, not about its surface. This is what lets
  // a sphere stand in for a point and a cylinder for a line in relate.
  bool is_central() const { return d.is_concentric() || is_plane_distance(); }
  bool is_on_curve() const {
    return far.type == HXL3_g_node_type::circle
               ? d.is_coincident()
               : far.geometry->centre_kind() == HXL3_g_node_type::line && d.is_concentric();
  }

  HXL3_h_node& half;
  HXL3_d_node& d;
  HXL3_g_node& far;
};

// Whether a point on the node must lie on a surface that the node has in common with it.
bool carries_onto(const HXL3_g_node& node, const lead& point, const lead& surface) {
  // A line that lies in the surface takes its points along. For a circle the point must be
  // coincident with it, as a concentric point is not on the curve; for a cylinder only planes
  // count.
  const bool is_plane = surface.far.geometry->is_plane();
  switch (node.type) {
    case HXL3_g_node_type::line:
      return is_plane || (surface.d.is_coincident() && (surface.far.type == HXL3_g_node_type::cylinder ||
                                                        surface.far.type == HXL3_g_node_type::sweep_surface));
    case HXL3_g_node_type::circle: return point.d.is_coincident() && (is_plane || surface.d.is_coincident());
    case HXL3_g_node_type::cylinder: return is_plane;
    default: return false;
  }
}

// Makes the constraint, or opens the one that said so before.
class rearrangement {
 public:
  rearrangement(HXL3_g_node& node, HXL3_node_list& dimensions, HXL3_g_node_list& unknown)
      : node_(node), dimensions_(dimensions), unknown_(unknown) {}

  void relate(const lead& first, const lead& second);
  void relate_mirrored(HXL3_star_node& star);

 private:
  void add_meeting(std::int32_t type, const lead& first, const lead& second);
  void add_incidence(const lead& point, const lead& surface);
  void requeue(const HXL3_d_node& d);

  HXL3_g_node& node_;
  HXL3_node_list& dimensions_;
  HXL3_g_node_list& unknown_;
};

void rearrangement::relate(const lead& first, const lead& second) {
  // A plane distance is accepted only as the second of the pair. The caller therefore has to offer
  // such pairs in the matching order.
  if (!first.is_contact() || !(second.is_contact() || second.is_plane_distance())) return;
  const HXL3_geometry &a = *first.far.geometry, &b = *second.far.geometry;
  const bool are_central = first.is_central() && second.is_central();
  // A sphere acts as its centre, and a cylinder below as its axis, only when both constraints are
  // central. Otherwise contact with their surface would be mistaken for contact with the centre or
  // axis.
  const bool is_point =
      node_.type == HXL3_g_node_type::point || (node_.type == HXL3_g_node_type::sphere && are_central);
  const bool is_curve =
      node_.geometry->is_curve() || (node_.type == HXL3_g_node_type::cylinder && are_central);
  const auto is_straight = [](const HXL3_g_node& far) {
    return far.type == HXL3_g_node_type::line || far.type == HXL3_g_node_type::cylinder;
  };

  if (is_point) {
    // Two axes through one point meet there. Where that does not apply, two curves that both hold
    // the point meet on their boundaries.
    if (a.has_axis() && b.has_axis() && are_central)
      add_meeting(HXL3_MEETING, first, second);
    else if (first.is_on_curve() && second.is_on_curve())
      add_meeting(HXL3_BOUNDARY_MEETING, first, second);
  } else if (is_curve) {
    // The point may be at either end of the pair, so both ways round are tried.
    if (first.far.type == HXL3_g_node_type::point && b.is_surface() && carries_onto(node_, first, second))
      add_incidence(first, second);
    else if (second.far.type == HXL3_g_node_type::point && a.is_surface() &&
             carries_onto(node_, second, first))
      add_incidence(second, first);
  } else if (node_.geometry->is_plane()) {
    // Straight geometry in a common plane meets unless it is parallel, so parallel pairs must be
    // kept out here.
    if (is_straight(first.far) && is_straight(second.far) && !first.far.is_parallel(second.far))
      add_meeting(HXL3_MEETING, first, second);
  }
}

// Two axes that a plane mirrors onto each other meet in it.
void rearrangement::relate_mirrored(HXL3_star_node& star) {
  if (!star.arm1_original_g_node()->geometry->has_axis() || star.pair_total() != 4) return;
  // The partners are passed because a lead looks across its half: `far` then becomes the owner of
  // h_node_1, which is the mirrored geometry.
  add_meeting(HXL3_MEETING, lead(*star.arm_1->h_node_1().partner()), lead(*star.arm_2->h_node_1().partner()));
}

void rearrangement::add_meeting(std::int32_t type, const lead& first, const lead& second) {
  HXL3_implied_meeting meeting(type, first.far, second.far, &node_);
  if (!meeting.is_missing()) return;
  HXL3_d_node& model = first.far.geometry->is_surface() ? first.d : second.d;
  requeue(HXL3_make_d_node_from(first.far, second.far, type, dimensions_, model));
}

void rearrangement::add_incidence(const lead& point, const lead& surface) {
  HXL3_d_node& d = surface.d;
  // A distance is carried over with its value. If a line is 5 away from a plane and a point lies
  // on the line, the point gets a distance of 5 from that plane.
  const bool is_distance = d.is_dimension(HXL3_DISTANCE);
  HXL3_implied_incidence incidence(is_distance ? HXL3_DISTANCE : HXL3_COINCIDENT, point.far, surface.far,
                                   &node_);
  if (!incidence.is_missing()) return;
  if (is_distance) {
    // With the ends in the order of the distance, since its side is told by that.
    double value = 0.0;
    d.required_value(value, false);
    const bool surface_is_first = &surface.far == d.g_node_1();
    HXL3_g_node &first = surface_is_first ? surface.far : point.far,
                &second = surface_is_first ? point.far : surface.far;
    return requeue(HXL3_make_d_node_valued(first, second, HXL3_DISTANCE, value, dimensions_,
                                           HXL3_ALIGNMENT_NOT_SPECIFIED, d.half_space_code()));
  }
  requeue(HXL3_make_d_node_from(point.far, surface.far, HXL3_COINCIDENT, dimensions_, d));
}

// Both ends have gained a constraint, so they and the geometry grouped with them may now be
// resolvable.
void rearrangement::requeue(const HXL3_d_node& d) {
  for (HXL3_g_node* end : d.ends()) end->requeue_with_relatives(unknown_);
}

}  // namespace

void HXL3_rearrange_constraints(HXL3_g_node& node, const HXL3_ptr_array<HXL3_h_node>& open,
                                HXL3_node_list& dimensions, HXL3_g_node_list& unknown) {
  std::vector<lead> leads;
  // The list is complete before the pairs are formed and does not grow afterwards, so leads can be
  // told apart by address, and constraints made on the way are not paired in turn.
  for (HXL3_h_node* half : open)
    if (!half->d_node().is_solved()) leads.emplace_back(*half);
  rearrangement made(node, dimensions, unknown);
  for (std::size_t i = 0; i < leads.size(); ++i) {
    if (leads[i].d.is_dimension(HXL3_STAR_PLANE)) {
      // The mirror plane gives rise to a meeting only if no other lead holds the position of the
      // node. In either case it takes no part in the pairs below as the first one.
      const auto holds_place = [&](const lead& other) {
        return &other != &leads[i] && other.d.position_dof() > 0;
      };
      if (std::none_of(leads.begin(), leads.end(), holds_place))
        made.relate_mirrored(*leads[i].d.star_node());
      continue;
    }
    // Pairs are taken once, with i before j, except that an earlier plane distance is offered
    // again as the second. If lead 0 is such a distance and lead 1 a contact, relate turns (0, 1)
    // away and handles (1, 0).
    for (std::size_t j = 0; j < leads.size(); ++j)
      if (j > i || (j < i && leads[j].is_plane_distance())) made.relate(leads[i], leads[j]);
  }
}
