/*
 * Adds constraints that follow from two others on the same geometry, and repeats this together
 * with the diamonds until a round changes nothing. A triangle is looked at from its middle node:
 * the open halves there are gathered, their far ends compared, and what follows becomes a
 * constraint between those ends. Parallel axes or planes through one place are united first, then
 * contacts between points, curves and surfaces are completed.
 */
#include "preproc/rings/strip.h"

#include <map>
#include <set>
#include <vector>

#include "foundation/timer.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/each_node.h"
#include "preproc/classes/join_geometry.h"
#include "preproc/rings/duplicate_constraints.h"

void HXL3_strip::strip() {
  const HXL3_timer timer("HXL3_strip::strip");
  if (!lists.seen.has_contact() && !lists.seen.has_dimension(HXL3_PERPENDICULAR)) return;
  // What one step adds can close a ring for another, so a round with any change is followed by a
  // further one. The |= has no short cut: each step runs in every round.
  for (bool is_changed = true; is_changed;) {
    is_changed = strip_perpendicular_diamonds();
    is_changed |= strip_zero_triangles();
    is_changed |= strip_zero_diamonds();
    if (is_changed) HXL3_find_duplicate_constraints(lists);
  }
}

// --- Triangles: two constraints on one geometry that say something of their other ends ---

namespace {

using kind = HXL3_g_node_type;
using halves = std::vector<HXL3_h_node*>;  // on the geometry in the middle

HXL3_g_node& far_end(const HXL3_h_node& half) { return *half.partner()->owner(); }
const HXL3_g_node& given_far_end(const HXL3_h_node& half) { return *half.partner()->given_g_node(); }

// Gathers the halves before the callers act on them, so that constraints made meanwhile don't
// disturb the walk over the node.
template <typename Takes>
halves open_halves(const HXL3_g_node& node, Takes takes) {
  halves taken;
  for (HXL3_h_node& half : HXL3_open_h_nodes(node))
    if (takes(half)) taken.push_back(&half);
  return taken;
}

bool runs_through_centre(const HXL3_h_node& half) {
  const HXL3_g_node &node = *half.owner(), &far = far_end(half);
  const bool is_place = node.geometry->centre_kind() == kind::point;
  const bool passes = far.geometry->has_axis() ? is_place || node.type == kind::circle
                                               : far.geometry->is_plane() && !node.geometry->has_axis();
  return passes && half.d_node().is_concentric();
}

// Parallel axes, or planes, through one place.
bool unite_parallels_through(const HXL3_g_node& node) {
  bool is_changed = false;
  std::map<std::pair<kind, int>, HXL3_h_node*> firsts;
  for (HXL3_h_node* half : open_halves(node, runs_through_centre)) {
    HXL3_g_node& far = far_end(*half);
    if (far.geometry->parallel_class() == 0) continue;
    // The first far end of each centre kind and parallel class stays in the map, and later ones
    // are united with it. Of lines L1, L2 and L3 in class 7, L2 and L3 are each compared with L1.
    HXL3_h_node* first =
        firsts.emplace(std::pair(far.geometry->centre_kind(), far.geometry->parallel_class()), half)
            .first->second;
    if (far_end(*first).is_rigid_with(far)) continue;
    is_changed |= !HXL3_make_same_centre(far_end(*first), far, true).empty();
  }
  return is_changed;
}

// A curve that has a point in common with the surface lies in it, because of how the two are directed.
bool runs_along(const HXL3_g_node& curve, const HXL3_g_node& surface) {
  // The direction of a plane is its normal, so a line in it is perpendicular to that, while the
  // axis of a circle in it is parallel.
  if (curve.type == kind::line)
    return surface.type == kind::plane ? curve.is_perpendicular(surface)
                                       : surface.type == kind::cylinder && curve.is_parallel(surface);
  return curve.type == kind::circle && surface.type == kind::plane && curve.is_parallel(surface);
}

// For a point that touches nothing but the curve, nothing would follow.
bool is_on_more(const HXL3_h_node& half) { return far_end(half).h_count > 1; }

using node_pairs = std::set<std::pair<const HXL3_g_node*, const HXL3_g_node*>>;

bool lay_onto(HXL3_h_node& on_surface, HXL3_h_node& on_other, HXL3_node_lists& lists, node_pairs& seen) {
  HXL3_g_node &surface = far_end(on_surface), &other = far_end(on_other);
  if (!seen.emplace(&surface, &other).second) return false;
  // The search for an existing constraint starts at the end with fewer halves.
  const HXL3_g_node &from = other.h_count < surface.h_count ? other : surface,
                    &to = &from == &other ? surface : other;
  // The set of seen pairs lasts for one pass only. Without this test the same contact would be
  // made again in the next round, and strip() would not come to an end.
  if (HXL3_g_node::same_centre(surface, other) || surface.is_rigid_with(other) || from.find_d_node_to(to))
    return false;
  HXL3_d_node& made =
      HXL3_make_d_node_from(*on_other.partner()->given_g_node(), *on_surface.partner()->given_g_node(),
                            HXL3_COINCIDENT, lists.d_nodes, on_surface.d_node());
  // Made between the given nodes, the constraint is then moved to those that own the halves now.
  made.h_node_1().move_to_g_node(other);
  made.h_node_2().move_to_g_node(surface);
  return true;
}

// Of a point on a curve and on a surface, and of a curve on a surface with a point on it, two say the third.
bool complete_contacts_of(const HXL3_g_node& node, HXL3_node_lists& lists, node_pairs& seen) {
  const bool is_point = node.type == kind::point;
  if (!is_point && !node.geometry->is_curve()) return false;
  const auto touches = [&](const HXL3_h_node& half) {
    // A half given to another type of geometry says nothing about contact with the node itself.
    return half.d_node().is_coincident() && half.given_g_node()->type == node.type &&
           !HXL3_g_node::same_centre(node, far_end(half));
  };
  const halves on_surfaces = open_halves(node, [&](const HXL3_h_node& half) {
    return given_far_end(half).geometry->is_surface() && touches(half);
  });
  if (on_surfaces.empty()) return false;
  bool is_changed = false;
  for (HXL3_h_node* half : open_halves(node, touches))
    for (HXL3_h_node* on_surface : on_surfaces) {
      const HXL3_g_node& other = given_far_end(*half);
      // If point P is on line L and plane E, and L runs along E, L is laid onto E. With L as the
      // middle, a point on it is laid onto E, without a test of directions, as L already lies
      // there.
      const bool follows = is_point ? runs_along(other, given_far_end(*on_surface))
                                    : other.type == kind::point && is_on_more(*half);
      if (follows) is_changed |= lay_onto(*on_surface, *half, lists, seen);
    }
  return is_changed;
}

}  // namespace

bool HXL3_strip::strip_zero_triangles() {
  const HXL3_timer timer("HXL3_strip::strip_zero_triangles");
  bool is_changed = false;
  const auto geometry = HXL3_geometry_of(lists.unknown_g_nodes);
  for (const HXL3_g_node& node : geometry)
    if (!node.geometry->is_plane()) is_changed |= unite_parallels_through(node);
  // Shared by all nodes, since two points on the same line and plane lead to the same pair.
  node_pairs seen;
  for (const HXL3_g_node& node : geometry) is_changed |= complete_contacts_of(node, lists, seen);
  return is_changed;
}
