/*
 * Decides whether a geometry can be taken out of the graph now, later or not yet, and rates how
 * well its neighbours would place it. The classification is stored first and settles the plain
 * cases. For the rest, placement_estimate sorts the constraints of the same two trees, feeds them
 * to a constraint list and returns the list's measure, which is then held against the angular
 * resolution.
 */
#include <optional>

#include "decompose/set_g_node.h"
#include "foundation/undoable.h"
#include "nodes/d_node.h"
#include "resolve/classify_resolution.h"
#include "resolve/fixed_constraint_list.h"
#include "resolve/placing_constraints.h"
#include "resolve/resolving_trees.h"
#include "resolve_single/single_resolver.h"

// Whether a geometry can be taken out of the graph, as far as its constraints go; and how well its place
// would be determined, if its neighbours were where they are now. What is determined best is taken out first.

namespace {

class placement_estimate {
 public:
  placement_estimate(HXL3_g_node& node, HXL3_resolving_sctree& centre_tree,
                     HXL3_resolving_partree& parallel_tree, HXL3_ptr_array<HXL3_basic_g_node>* used)
      : node_(node), centre_tree_(centre_tree), parallel_tree_(parallel_tree), used_(used) {}

  // A geometry whose level isn't 0 gets the top estimate without a look at its constraints. For
  // others, a single constraint that the list refuses makes the whole estimate unplaceable.
  double run() {
    if (node_.level_not_0()) return HXL3_surely_placeable;
    HXL3_placing_constraints constraints(node_, node_.resolution_code, centre_tree_, parallel_tree_);
    HXL3_fixed_constraint_list list(*node_.geometry, node_.radius_entries.is_empty());
    if (!collect(constraints.placing, list)) return HXL3_unplaceable_measure;
    return list.measure();
  }

 private:
  bool collect(const HXL3_ptr_array<HXL3_h_node>& placing, HXL3_fixed_constraint_list& list) {
    for (HXL3_h_node* half : placing)
      if (!list.collect(node_, *half)) return false;
    return true;
  }

  HXL3_g_node& node_;
  HXL3_resolving_sctree& centre_tree_;
  HXL3_resolving_partree& parallel_tree_;
  HXL3_ptr_array<HXL3_basic_g_node>* used_;
};

}  // namespace

HXL3_resolvability HXL3_g_node::mark_resolved(bool with_tolerance, HXL3_ptr_array<HXL3_basic_g_node>* used,
                                              bool /*retry*/, bool allow_pending_link) {
  if (set_record_idle()) {
    resolution_code = HXL3_resolution_code::with_settled_set;
    return HXL3_resolvability::not_needed;
  }
  HXL3_resolving_sctree centre_tree(*this);
  HXL3_resolving_partree parallel_tree(*this);
  // The estimate below reads this code from the node, so it must be set before run() is called.
  resolution_code = HXL3_classify_resolution(*this, centre_tree, parallel_tree, allow_pending_link);
  switch (resolution_code) {
    case HXL3_resolution_code::not_now: return HXL3_resolvability::not_now;
    case HXL3_resolution_code::by_dependence: return HXL3_resolvability::now;
    case HXL3_resolution_code::by_iteration:
    case HXL3_resolution_code::with_mirror_image: return HXL3_resolvability::after_others;
    default: break;
  }

  const double tolerance = HXL3_current_g3_globals().angular_resolution;
  const double estimate = placement_estimate(*this, centre_tree, parallel_tree, used).run();
  if (!HXL3_measure_is_placeable(estimate)) return HXL3_resolvability::not_now;
  // A placeable but weak estimate is a refusal with tolerance and the last choice without it; the
  // measure is stored in the second case only. Against a tolerance of 1e-6, say, an estimate of
  // 1e-8 gives not_now or last, while 1e-3 gives after_others both ways.
  if (with_tolerance)
    return estimate < tolerance ? HXL3_resolvability::not_now : HXL3_resolvability::after_others;
  measure = estimate;
  return estimate < tolerance ? HXL3_resolvability::last : HXL3_resolvability::after_others;
}
