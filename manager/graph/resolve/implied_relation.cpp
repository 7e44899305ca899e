/*
 * Decides whether a meeting of axes or curves, or a point's place on a surface, still has to be
 * stated. The constructor gathers both ends with their identity groups. is_missing then asks in
 * turn: do both ends stand on known geometry, does a constraint say so, do constraints to others
 * imply it for the pair or its mirror images, and does propagation from fixed geometry yield it.
 * The first yes ends the search. The derived classes supply the last two answers, by looking for
 * geometry that both ends are joined to or by measuring known geometry.
 */
#include "graph/resolve/implied_relation.h"

#include <memory>
#include <optional>

#include "graph/resolve/known_from_fixed.h"
#include "graph/resolve/mirrored_pairs.h"
#include "model/copy_geometry.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "search/edge_collectors.h"
#include "search/find_in_set.h"
#include "search/reached_nodes.h"

namespace {

bool has_axis(const HXL3_g_node& node) { return node.geometry->has_axis(); }

// Where a geometry is known to be; its direction alone is what `direction` tells.
struct known_place {
  // Position is asked for first, because it includes the direction. The geometry is copied while
  // the propagation still lives, since its destructor moves everything that it settled back to
  // where it was.
  known_place(HXL3_g_node& node, HXL3_g_node* pivot) {
    HXL3_constraints_to_fixed_propagation propagation(node, pivot);
    if (propagation.is_position_known())
      geometry = std::make_unique<HXL3_copy_geometry>(*node.geometry);
    else if (node.geometry->has_direction() && propagation.is_direction_known())
      direction = node.geometry->direction();
  }
  std::unique_ptr<HXL3_geometry> geometry;
  std::optional<HXL3_dir_3d> direction;
};

}  // namespace

HXL3_implied_relation::HXL3_implied_relation(std::int32_t type, HXL3_g_node& a, HXL3_g_node& b,
                                             HXL3_g_node* pivot)
    : type_(type), first_(a), second_(b), a_(&first_), b_(&second_), pivot_(pivot) {
  // If both ends are known the swap happens too and a_ is still a known one; is_missing turns that
  // case away before the constraints of a_ are searched.
  if (a_->group.known_node) std::swap(a_, b_);
}

bool HXL3_implied_relation::is_pivot(const HXL3_g_node& node) const {
  return pivot_ && HXL3_g_node::same_centre(node, *pivot_);
}

bool HXL3_implied_relation::is_missing() {
  if ((a_->group.known_node && b_->group.known_node) || is_said()) return false;
  // What is implied for their mirror images is implied for them.
  bool is_found = false;
  const auto visit = [&](HXL3_g_node& node, std::span<HXL3_g_node* const> others) {
    for (HXL3_g_node* other : others) is_found = is_found || is_implied(node, *other);
    return !is_found;
  };
  HXL3_visit_mirrored_pairs(*a_->node, *b_->node, HXL3_mirrored::centre, visit);
  // The images of the second end get their turn if those of the first gave nothing. is_known
  // stands last: it may move geometry for a moment to solve it.
  if (!is_found) HXL3_visit_mirrored_pairs(*b_->node, *a_->node, HXL3_mirrored::centre, visit);
  return !is_found && !is_known();
}

bool HXL3_implied_relation::is_said() const {
  const HXL3_g_node &a = *a_->node, &b = *b_->node;
  const bool is_repeated = a_->any([&](const HXL3_d_node& d, const HXL3_g_node& far) {
    // For a circle the same centre isn't enough: two circles of radius 3 and 5 can share one and
    // still be different curves.
    const bool stands_for_b =
        far.type == HXL3_g_node_type::circle ? far.is_identical(b) : HXL3_g_node::same_centre(far, b);
    return stands_for_b && !d.ends_not_open() && d.acts_as_type(type_) && !far.is_taken_out();
  });
  if (is_repeated) return true;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(a))
    if (half.d_node().is_dependence() && half.partner()->owner() == &b) return true;
  return false;
}

// --- Axes and curves that meet ---

bool HXL3_implied_meeting::is_said() const {
  if (HXL3_implied_relation::is_said()) return true;
  const HXL3_g_node& b = *b_->node;
  const bool has_circle = a_->node->type == HXL3_g_node_type::circle || b.type == HXL3_g_node_type::circle;
  return has_circle && a_->any([&b](const HXL3_d_node& d, const HXL3_g_node& far) {
    return d.is_dimension(HXL3_TANGENT) && !d.ends_not_open() && HXL3_g_node::same_centre(far, b) &&
           !far.is_taken_out();
  });
}

bool HXL3_implied_meeting::is_known() const {
  if (type_ != HXL3_MEETING) return false;
  const known_place a(*a_->node, pivot_);
  if (!a.geometry && !a.direction) return false;
  const known_place b(*b_->node, pivot_);
  if (a.geometry && b.geometry) return HXL3_axes_meet(*a.geometry, *b.geometry);
  const bool a_is_placed = a.geometry != nullptr;
  // What goes on from here is one placed end and one with just its direction known. Two
  // directions, or an end of which nothing is known, tell nothing about a meeting.
  if (!(a_is_placed ? b.direction : a.direction) || (!a_is_placed && !b.geometry)) return false;

  // The other one meets known parallels of the placed one. If it runs in their plane, it meets that as well.
  const HXL3_geometry& placed = a_is_placed ? *a.geometry : *b.geometry;
  const HXL3_dir_3d& direction = a_is_placed ? *b.direction : *a.direction;
  const HXL3_g_node& placed_node = a_is_placed ? *a_->node : *b_->node;
  HXL3_g_node& other = a_is_placed ? *b_->node : *a_->node;
  HXL3_half_edges leaving;
  HXL3_collect_edges_across_identities(other, leaving);
  bool runs_there = false;
  for (const HXL3_h_node* half : leaving) {
    HXL3_g_node& far = *half->partner()->owner();
    if (!half->d_node().is_dimension(HXL3_MEETING) || HXL3_g_node::same_centre(far, placed_node)) continue;
    const HXL3_g_node* parallel_line = HXL3_find_identity_representative(far);
    if (!parallel_line || !parallel_line->is_parallel(placed_node)) continue;
    // The cross product is the normal of the plane through both parallels. With the placed axis
    // along z through the origin and the parallel through (3, 0, 0), it is (0, -3, 0), so a
    // direction without a y part runs in that plane. One parallel for which this fails settles the
    // answer as no; with no parallel at all, runs_there stays false.
    const HXL3_vec_3d across = parallel_line->geometry->position() - placed.position();
    if (!perpendicular(unit(cross(across, placed.direction())), direction)) return false;
    runs_there = true;
  }
  return runs_there;
}

bool HXL3_implied_meeting::is_implied(HXL3_g_node& p, HXL3_g_node& q) const {
  const bool is_own_pair = (&p == a_->node && &q == b_->node) || (&p == b_->node && &q == a_->node);
  const bool by_centre = type_ == HXL3_MEETING;
  const auto joins = [&](const HXL3_d_node& d) {
    return (by_centre ? d.is_concentric() : d.is_coincident()) && (pivot_ || !d.ends_not_open());
  };
  // One of them may be held by known geometry.
  const HXL3_g_node* const known_q = HXL3_find_identity_representative(q);
  const HXL3_g_node* const known = known_q ? known_q : HXL3_find_identity_representative(p);
  // The end with known geometry becomes the held one, and the constraints of the other are
  // searched. If both are known, q is held.
  const bool is_swapped = known && !known_q;
  const end free(is_swapped ? q : p), held(is_swapped ? p : q);

  const bool have_common = free.any([&](const HXL3_d_node& d, HXL3_g_node& far) {
    const bool can_join = far.type == HXL3_g_node_type::point || far.geometry->is_surface();
    if (!joins(d) || !can_join || is_pivot(far) || (pivot_ && is_own_pair && far.type == pivot_->type))
      return false;
    // Where both the known end and the joined geometry have fixed representatives, measuring them
    // decides, and the constraints of the held end are not asked.
    if (const HXL3_g_node* fixed = known ? HXL3_find_identity_representative(far) : nullptr)
      return HXL3_lies_on(*fixed->geometry, by_centre, *known->geometry, by_centre);
    return held.any([&](const HXL3_d_node& e, const HXL3_g_node& other) {
      return joins(e) && HXL3_g_node::same_centre(other, far);
    });
  });
  if (have_common) return true;
  // Rigid sets are tried for the pair itself, not for its mirror images, and not when the pivot is
  // a point.
  const bool is_at_point = pivot_ && pivot_->type == HXL3_g_node_type::point;
  return !is_at_point && is_own_pair && is_implied_by_sets(p, q);
}

// Two rigid sets share a point, and an axis that meets both of these.
bool HXL3_implied_meeting::is_implied_by_sets(const HXL3_g_node& a, const HXL3_g_node& b) const {
  // Each meeting is measured inside one set, a's member against a and b's member against b, so it
  // doesn't matter how the two sets stand to each other now. A member counts as shared when the
  // other set has one with the same centre that isn't taken out.
  const HXL3_set_g_node *set_a = a.rigid_set(), *set_b = b.rigid_set();
  if (!set_a || !set_b || set_a == set_b) return false;
  bool share_axis = false, share_point = false;
  for (const HXL3_g_node& member : HXL3_members_to_place(*set_a)) {
    const bool may_be_axis = !share_axis && has_axis(member) && !member.is_parallel(a) &&
                             !member.is_parallel(b) && HXL3_axes_meet(*member.geometry, *a.geometry);
    const bool may_be_point = !share_point && member.type == HXL3_g_node_type::point && !is_pivot(member);
    if (!may_be_axis && !may_be_point) continue;
    const HXL3_g_node* other = HXL3_find_same_centre_member(*set_b, member);
    if (!other || other->is_taken_out()) continue;
    share_point |= may_be_point;
    share_axis |= may_be_axis && HXL3_axes_meet(*other->geometry, *b.geometry);
  }
  return share_axis && share_point;
}

// --- Points on surfaces ---

struct HXL3_implied_incidence::point_and_surface {
  point_and_surface(HXL3_g_node& a, HXL3_g_node& b)
      : point(is_surface(a, b) ? b : a), surface(is_surface(a, b) ? a : b) {}
  // Against a plane, a sphere counts as its centre.
  static bool is_surface(const HXL3_g_node& node, const HXL3_g_node& other) {
    // A plane is the surface whatever the other is. A point and a sphere make the sphere the
    // surface; a sphere and a plane make it the plane.
    return node.geometry->is_plane() || (node.geometry->is_surface() && !other.geometry->is_plane());
  }
  end point, surface;
};

// A cylinder counts as its axis here.
bool HXL3_implied_incidence::joins_curve(const HXL3_d_node& d, const HXL3_g_node& far) const {
  if (d.is_star() || d.ends_not_open() || far.is_taken_out() || is_pivot(far)) return false;
  return far.type == HXL3_g_node_type::cylinder ? d.is_concentric()
                                                : far.geometry->is_curve() && d.is_coincident();
}

// By a known curve through the point, or in the surface.
template <typename Locate>
bool HXL3_implied_incidence::follows_from_known(const point_and_surface& pair, Locate locate) const {
  // locate returns something that tests false where no place is known, a plain pointer in one
  // caller and an owning one in the other. With both places the geometry decides alone. With one,
  // the constraints of the other end are searched for a curve whose place is known as well.
  const auto point = locate(*pair.point.node), surface = locate(*pair.surface.node);
  if (point && surface) return HXL3_lies_on(*point, true, *surface, false);
  if (!point && !surface) return false;
  return (point ? pair.surface : pair.point).any([&](const HXL3_d_node& d, HXL3_g_node& far) {
    if (!joins_curve(d, far)) return false;
    const auto curve = locate(far);
    const bool by_axis = far.type == HXL3_g_node_type::cylinder;
    return curve && (point ? HXL3_lies_on(*point, true, *curve, by_axis)
                           : HXL3_lies_on(*curve, by_axis, *surface, false));
  });
}

bool HXL3_implied_incidence::is_known() const {
  return follows_from_known(point_and_surface(*a_->node, *b_->node),
                            [this](HXL3_g_node& node) { return known_place(node, pivot_).geometry; });
}

bool HXL3_implied_incidence::is_implied(HXL3_g_node& a, HXL3_g_node& b) const {
  if (type_ == HXL3_DISTANCE) return false;
  const point_and_surface pair(a, b);
  const auto place_of_identical = [](HXL3_g_node& node) -> const HXL3_geometry* {
    const HXL3_g_node* known = HXL3_find_identity_representative(node);
    return known ? known->geometry.get() : nullptr;
  };
  if (follows_from_known(pair, place_of_identical)) return true;
  return pair.point.any([&](const HXL3_d_node& d, HXL3_g_node& curve) {
    if (!joins_curve(d, curve)) return false;
    const bool is_in_surface = pair.surface.any([&](const HXL3_d_node& e, const HXL3_g_node& other) {
      return joins_curve(e, other) && HXL3_g_node::same_centre(other, curve);
    });
    return is_in_surface || is_reached_from(curve, *pair.surface.node);
  });
}

// A line along a plane lies in it if it meets another such line, or a point, that does. On a cylinder the way
// from one line to the next leads over circles.
bool HXL3_implied_incidence::is_reached_from(HXL3_g_node& line, const HXL3_g_node& surface) const {
  if (line.type != HXL3_g_node_type::line) return false;
  // Perpendicular compares directions, and that of a plane is its normal, so such a line runs
  // along the plane.
  const bool in_plane = surface.geometry->is_plane() && line.is_perpendicular(surface);
  const bool on_cylinder = surface.type == HXL3_g_node_type::cylinder && line.is_parallel(surface);
  if (!in_plane && !on_cylinder) return false;

  const auto crosses = [&](const HXL3_h_node& half) {
    const HXL3_g_node &near = *half.owner(), &far = *half.partner()->owner();
    if (!half.partner()->is_open() || !half.d_node().is_coincident() || is_pivot(far)) return false;
    if (near.type == HXL3_g_node_type::line) return far.type == HXL3_g_node_type::point;
    if (near.type != HXL3_g_node_type::point) return false;
    return in_plane ? far.type == HXL3_g_node_type::line && far.is_perpendicular(surface)
                    : far.type == HXL3_g_node_type::circle && far.is_parallel(surface);
  };
  for (HXL3_g_node& node : HXL3_reached_nodes(line, crosses, HXL3_h_state::open)) {
    const bool lies_there = end(node).any([&surface](const HXL3_d_node& d, const HXL3_g_node& far) {
      return d.is_coincident() && !d.ends_not_open() && HXL3_g_node::same_centre(far, surface);
    });
    if (lies_there) return true;
  }
  return false;
}
