/*
 * Finds the axis of a planar angle among geometry that is constrained perpendicular to both of its
 * sides, and then settles which way it points. Sides are compared by parallel class, so a
 * constraint on a parallel member serves as well.
 */
#include "closed_forms/planar_angle_axis.h"

#include <algorithm>
#include <vector>

#include "model/class_pair_table.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/relation_classes.h"

namespace {

// What constraints make perpendicular to the geometry, or to any that is parallel to it.
std::vector<const HXL3_g_node*> find_perpendicular(const HXL3_g_node& node, bool among_solved) {
  std::vector<const HXL3_g_node*> found;
  for (const HXL3_parallel_node& member : node.parallel_class_record()->members)
    for (const HXL3_h_node& half : member.g_node().h_nodes) {
      const HXL3_g_node& end = *half.partner()->owner();
      // Without among_solved, all that isn't taken out will do.
      const bool is_wanted = among_solved ? end.is_placed() : !end.is_taken_out();
      if (half.d_node().is_dimension(HXL3_PERPENDICULAR) && is_wanted) found.push_back(&end);
    }
  return found;
}

const HXL3_g_node* find_common_perpendicular(const HXL3_g_node& a, const HXL3_g_node& b, bool among_solved) {
  const std::vector<const HXL3_g_node*> across_b = find_perpendicular(b, among_solved);
  // The two sides needn't share one node: it is enough that their perpendiculars are parallel. The
  // one returned is from the side of a.
  for (const HXL3_g_node* each : find_perpendicular(a, among_solved))
    if (std::ranges::any_of(across_b, [&](const HXL3_g_node* other) { return each->is_parallel(*other); }))
      return each;
  return nullptr;
}

}  // namespace

std::optional<HXL3_dir_3d> HXL3_planar_angle_axis_direction(const HXL3_g_node& a, const HXL3_g_node& b,
                                                            bool among_solved) {
  const HXL3_d_node* angle = HXL3_current_globals().class_pair_table->attached(a.geometry->parallel_class(),
                                                                               b.geometry->parallel_class());
  if (!angle || a.is_parallel(b) || !angle->is_planar_angle()) return {};
  const HXL3_g_node* across = find_common_perpendicular(a, b, among_solved);
  if (!across) return {};

  // The angle may be asked for between geometry that looks the other way.
  const HXL3_g_node *end_1 = angle->g_node_1(), *end_2 = angle->g_node_2();
  // The angle may name its ends in the other order, which reverses the axis.
  const bool is_swapped = !a.is_parallel(*end_1);
  if (is_swapped) std::swap(end_1, end_2);
  // Each reversal flips the sign, and two cancel: swapped ends and one side that looks the other
  // way leave the direction as it is.
  const bool is_turned = is_swapped ^ !a.same_geometry_mark(*end_1) ^ !b.same_geometry_mark(*end_2) ^
                         !across->same_geometry_mark(*angle->angle_axis());
  const HXL3_dir_3d direction = across->geometry->direction();
  return is_turned ? -direction : direction;
}
