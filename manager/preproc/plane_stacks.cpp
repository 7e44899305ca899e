/*
 * Decides whether two axes at a given distance must lie side by side, by comparing this distance
 * with their heights over parallel planes. The planes around both axes are taken up into classes_
 * as pairs that coincide once one is moved by the gap. Then the levels at one axis are compared
 * with those at the other. Both lists must be complete before the first comparison, since it
 * relies on classes_ knowing the surroundings of both axes.
 */
#include "preproc/plane_stacks.h"

#include <cstddef>
#include <optional>
#include <utility>

#include "foundation/tolerance.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "preproc/known_places.h"

namespace {

using level = HXL3_certain_tie::end;
using shape = HXL3_certain_tie::shape;

}  // namespace

void HXL3_plane_stacks::take_up(HXL3_g_node& axis) {
  std::vector<HXL3_g_node*> found;
  const auto reach = [&](HXL3_g_node& node) {
    // What an earlier call took up isn't gone through again, since known_ and classes_ live as
    // long as the object.
    if (known_.insert(&node).second) found.push_back(&node);
  };
  reach(axis);
  for (std::size_t i = 0; i < found.size(); ++i) {
    HXL3_g_node& here = *found[i];
    for (const HXL3_h_node& half : here.h_nodes) {
      HXL3_g_node& next = *half.partner()->owner();
      if (!next.geometry->is_plane()) continue;
      const std::optional<HXL3_certain_tie> known = HXL3_find_certain_tie(half.d_node());
      if (!known || !known->gap) continue;
      reach(next);
      if (!known->is_all(shape::plane) || &here != half.d_node().g_node_1()) continue;
      const std::optional<level> over = HXL3_find_over(*known, 0);
      if (!over) continue;
      HXL3_common_place common{*over, known->ends[1]};
      // The planes may face opposite ways as drawn, so one direction is turned until both sides of
      // the common place agree.
      common.there.along = oriented(dot(common.here.along, common.there.along) < 0.0, common.there.along);
      classes_.add(common);
    }
    // Planes on one body keep their places to each other, so the search goes on from its other
    // planes, once for each body.
    HXL3_set_g_node* set = here.rigid_set();
    if (!set || !known_.insert(set).second) continue;
    for (HXL3_g_node* member : set->own_members())
      if (member->geometry->is_plane()) reach(*member);
  }
}

// Its own place on its body is one, too.
std::vector<level> HXL3_plane_stacks::heights_of(HXL3_g_node& axis, const level& place) {
  take_up(axis);
  std::vector<level> found{place};
  for (const HXL3_h_node& half : axis.h_nodes) {
    if (!half.partner()->owner()->geometry->is_plane() || !half.d_node().can_solve_end(axis)) continue;
    const std::optional<HXL3_certain_tie> known = HXL3_find_certain_tie(half.d_node());
    if (!known) continue;
    if (const auto over = HXL3_find_over(*known, known->ends[0].is == shape::plane ? 0 : 1))
      found.push_back(*over);
  }
  return found;
}

bool HXL3_plane_stacks::lay_side_by_side(HXL3_d_node& distance) {
  HXL3_g_node &end1 = *distance.g_node_1(), &end2 = *distance.g_node_2();
  if (!distance.is_dimension(HXL3_DISTANCE) || !distance.can_solve_end(end1) || !distance.can_solve_end(end2))
    return false;
  const std::optional<HXL3_certain_tie> asked = HXL3_find_certain_tie(distance);
  if (!asked || !asked->is_all(shape::line) || !asked->gap) return false;
  const std::vector<level> heights1 = heights_of(end1, asked->ends[0]),
                           heights2 = heights_of(end2, asked->ends[1]);
  const auto tells = [&](const level& a, const level& b) {
    // The pair holds copies, so turning an axis into a plane below leaves heights1 and heights2 as
    // they are.
    auto [plane, other] = a.is == shape::plane ? std::pair(a, b) : std::pair(b, a);
    if (plane.is != shape::plane) {
      const std::optional<HXL3_dir_3d> normal = classes_.find_common_normal(plane, other);
      if (!normal) return false;
      plane.is = shape::plane;
      plane.along = *normal;
    }
    const std::optional<level> seen = classes_.find_image_on(other.on, plane, true);
    const std::optional<double> gap = seen ? HXL3_way_between(other, *seen) : std::nullopt;
    // Without a gap nothing is proved. A gap of 3 where 7 is asked tells that the axes are side by
    // side, while an equal gap leaves it open.
    return gap && !HXL3_equal_lengths(*asked->gap, *gap);
  };
  for (const level& a : heights1)
    for (const level& b : heights2)
      if (tells(a, b)) return true;
  return false;
}
