/*
 * Finds the constraints on directions that symmetries mirror onto a pair of geometries, by walking
 * the edges of each counterpart and keeping those whose far end is parallel to the image.
 */
#include "resolve/symmetry_pairs.h"

#include "nodes/dimensions/d_node.h"
#include "resolve/mirrored_pairs.h"

void HXL3_collect_symmetry_pair_constraints(HXL3_g_node& node, HXL3_g_node& other,
                                            HXL3_ptr_array<HXL3_d_node>& found) {
  constexpr HXL3_mirrored what = HXL3_mirrored::direction;
  HXL3_visit_mirrored_pairs(node, other, what,
                            [&](HXL3_g_node& image, std::span<HXL3_g_node* const> counterparts) {
                              for (HXL3_g_node* each : counterparts)
                                for (const HXL3_h_node* half : HXL3_edges_leaving(*each, what)) {
                                  HXL3_d_node& d = half->d_node();
                                  // The far end is compared by its direction, so it needn't be the
                                  // image itself.
                                  if (!d.is_symmetry() && d.is_logical() && d.is_angle_like() &&
                                      half->partner()->owner()->is_parallel(image))
                                    found.append(&d);
                                }
                              return true;
                            });
}
