/*
 * Sorts the constraints found by two trees into those that place a geometry and those left to
 * check: open ones place, pending ones are deferred. What isn't purely angular comes from the
 * centre tree. Angles come from just one of the trees, so that an angle found in both isn't taken
 * twice.
 */
#include "resolve/placing_constraints.h"

#include "nodes/d_node.h"
#include "resolve/resolving_trees.h"

HXL3_placing_constraints::HXL3_placing_constraints(HXL3_g_node& node, HXL3_resolution_code code,
                                                   HXL3_resolving_sctree& centre_tree,
                                                   HXL3_resolving_partree& parallel_tree) {
  // What is parallel has its angles in common, unless the direction is placed apart.
  const bool shares_angles = HXL3_resolves_relatives(code) && !HXL3_splits_direction(code) &&
                             node.geometry->has_direction() && parallel_tree.takes_fewer_than(3);
  const auto take = [&](HXL3_tree& tree, bool angular) {
    for (HXL3_h_node* half : tree.open_list)
      if (half->d_node().is_purely_angular() == angular) placing.append(half);
    for (HXL3_h_node* half : tree.pending_list)
      if (half->d_node().is_purely_angular() == angular) deferred.append(half);
  };
  take(centre_tree, false);
  take(shares_angles ? static_cast<HXL3_tree&>(parallel_tree) : centre_tree, true);
}
