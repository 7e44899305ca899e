/*
 * Proves that two lines are parallel from their distance. Starting at each line, planes with known
 * distances are followed from body to body and entered in classes_ as shared planes. Then the
 * planes through one line are compared with those through the other, and a height between them
 * that differs from the asked distance is the proof. Both known_ and classes_ are kept between
 * calls, so later questions build on what was read before.
 */
#include "preproc/plane_heights.h"

#include <cstddef>
#include <optional>
#include <utility>

#include "foundation/tolerance.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "preproc/shared_features.h"

namespace {

using shape = HXL3_feature::shape;

}  // namespace

void HXL3_plane_heights::add_planes_around(HXL3_g_node& line) {
  std::vector<HXL3_g_node*> found;
  const auto reach = [&](HXL3_g_node& node) {
    if (known_.insert(&node).second) found.push_back(&node);
  };
  reach(line);
  // The list grows during the loop, so it is read by index; known_ admits each node once, which
  // lets the loop end.
  for (std::size_t i = 0; i < found.size(); ++i) {
    HXL3_g_node& here = *found[i];
    for (const HXL3_h_node& half : here.h_nodes) {
      HXL3_g_node& next = *half.partner()->owner();
      if (!next.geometry->is_plane()) continue;
      const std::optional<HXL3_feature_relation> known = HXL3_find_feature_relation(half.d_node());
      if (!known || !known->gap) continue;
      reach(next);
      // A distance can be met from both of its planes, but is entered from the first end alone.
      // Moved by the gap, the plane of one body becomes that of the other: with 5 between them,
      // height 0 turns into height 5.
      if (!known->is_all(shape::plane) || &here != half.d_node().g_node_1()) continue;
      const std::optional<HXL3_feature> offset = HXL3_find_offset_plane(*known, 0);
      if (!offset) continue;
      HXL3_shared_feature shared{*offset, known->ends[1]};
      shared.there.along = oriented(dot(shared.here.along, shared.there.along) < 0.0, shared.there.along);
      classes_.add(shared);
    }
    HXL3_set_g_node* set = here.rigid_set();
    if (!set || !known_.insert(set).second) continue;
    for (HXL3_g_node* member : set->own_members())
      if (member->geometry->is_plane()) reach(*member);
  }
}

// With the line itself: another body may have a plane through it.
std::vector<HXL3_feature> HXL3_plane_heights::find_planes_through(HXL3_g_node& line,
                                                                  const HXL3_feature& own) {
  add_planes_around(line);
  std::vector<HXL3_feature> found{own};
  for (const HXL3_h_node& half : line.h_nodes) {
    if (!half.partner()->owner()->geometry->is_plane() || !half.d_node().can_solve_end(line)) continue;
    const std::optional<HXL3_feature_relation> known = HXL3_find_feature_relation(half.d_node());
    if (!known) continue;
    if (const auto plane = HXL3_find_offset_plane(*known, known->ends[0].kind == shape::plane ? 0 : 1))
      found.push_back(*plane);
  }
  return found;
}

// True is a proof; false just means that none was found. In planes 5 apart, skew lines would be 5
// apart, so lines with a distance of 8 are parallel. With a distance of 5, both remain possible.
bool HXL3_plane_heights::make_parallel(HXL3_d_node& distance) {
  HXL3_g_node &end1 = *distance.g_node_1(), &end2 = *distance.g_node_2();
  if (!distance.is_dimension(HXL3_DISTANCE) || !distance.can_solve_end(end1) || !distance.can_solve_end(end2))
    return false;
  const std::optional<HXL3_feature_relation> asked = HXL3_find_feature_relation(distance);
  if (!asked || !asked->is_all(shape::line) || !asked->gap) return false;
  const std::vector<HXL3_feature> planes1 = find_planes_through(end1, asked->ends[0]),
                                  planes2 = find_planes_through(end2, asked->ends[1]);
  const auto differ_in_height = [&](const HXL3_feature& a, const HXL3_feature& b) {
    auto [plane, other] = a.kind == shape::plane ? std::pair(a, b) : std::pair(b, a);
    // Two lines can be compared without a plane if a common normal is known: the first line is
    // replaced by the plane through it with this normal.
    if (plane.kind != shape::plane) {
      const std::optional<HXL3_dir_3d> normal = classes_.find_common_normal(plane, other);
      if (!normal) return false;
      plane.kind = shape::plane;
      plane.along = *normal;
    }
    const std::optional<HXL3_feature> image = classes_.find_image_on(other.body, plane, true);
    const std::optional<double> gap = image ? HXL3_constant_distance(other, *image) : std::nullopt;
    return gap && !HXL3_equal_lengths(*asked->gap, *gap);
  };
  for (const HXL3_feature& a : planes1)
    for (const HXL3_feature& b : planes2)
      if (differ_in_height(a, b)) return true;
  return false;
}
