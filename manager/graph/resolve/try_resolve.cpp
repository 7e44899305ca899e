#include "graph/resolve/placing_constraints.h"
#include "graph/resolve/requeue.h"
#include "graph/resolve/resolved_set.h"
#include "graph/resolve/resolving_trees.h"
#include "graph/resolve/set_members.h"
#include "graph/resolve/split_aspects.h"
#include "graph/resolve/take_out.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"

// Takes a geometry out of the graph, in the way that mark_resolved has found, together with the free geometry
// that is identical or parallel to it. That geometry is placed after it, so it goes first.

namespace {

using code = HXL3_resolution_code;
using together = HXL3_g_node::resolved_together;
using aspect = HXL3_resolution::aspect;

// The direction of a geometry and that of its mirror image have freedoms in common. As nodes of their own
// they can be placed one after the other.
void split_mirrored_directions(HXL3_g_node& node, HXL3_g_node_list& unknown) {
  for (HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    if (!half.d_node().is_symmetry()) continue;
    HXL3_g_node* image = half.d_node().other_arm_g_node(&node);
    for (HXL3_g_node* each : {&node, image}) HXL3_make_angular_g_node(*each);
    for (HXL3_g_node* each : {&node, image}) each->requeue(unknown);
    return;
  }
}

class taking_out {
 public:
  taking_out(HXL3_g_node& node, const HXL3_resolution& resolution) : node_(node), resolution_(resolution) {}

  bool run() {
    const code how = node_.resolution_code;
    HXL3_resolving_sctree centre_tree(node_);
    HXL3_resolving_partree parallel_tree(node_);
    const bool takes_relatives = HXL3_resolves_relatives(how);
    if (takes_relatives)
      centre_tree.take_group();
    else
      centre_tree.take_start();
    HXL3_placing_constraints constraints(node_, how, centre_tree, parallel_tree);
    settle(constraints);

    together taken = together::none;
    if (takes_relatives) {
      taken = together::same_centre;
      gather_on_centre(constraints.placing, centre_tree.identity_link);
      if (!take_out_followers(centre_tree, taken, aspect::without_direction)) return false;
      if (node_.geometry->has_direction() && !constraints.splits_direction) {
        taken = together::parallel;
        gather_directions(constraints.placing);
        parallel_tree.take_group();
        if (!take_out_followers(parallel_tree, taken, aspect::whole)) return false;
      }
    }
    const aspect which = how == code::centre_and_radius ? aspect::without_centre
                         : HXL3_splits_direction(how)   ? aspect::without_direction
                                                        : aspect::whole;
    if (!resolution_.take_out(node_, which)) return false;
    HXL3_requeue_neighbours(node_, resolution_.unknown, taken);
    return true;
  }

 private:
  // What is deferred is only checked; what shall place the geometry must be open, also if it was deferred.
  static void settle(HXL3_placing_constraints& constraints) {
    constraints.defer();
    if (constraints.splits_direction) constraints.drop_angular();
    constraints.prefer_deferred();
    for (HXL3_h_node* half : constraints.placing) half->d_node().reset_ends_state();
    for (HXL3_h_node* half : constraints.deferred) half->d_node().make_pending();
  }

  bool is_movable(const HXL3_d_node& d) const { return d.g_node_1() != &node_ && d.g_node_2() != &node_; }

  // The constraints on identical geometry place the node. What a link puts some way off stays so.
  void gather_on_centre(const HXL3_ptr_array<HXL3_h_node>& placing, HXL3_d_node* identity_link) {
    for (HXL3_h_node* half : placing) {
      HXL3_d_node& d = half->d_node();
      if (!is_movable(d) || d.is_dimension(HXL3_PARALLEL) || d.is_dimension(HXL3_IDENTITY) ||
          d.makes_identical())
        continue;
      if (!d.is_purely_angular() && !HXL3_g_node::same_centre(*half->owner(), node_))
        d.substitute = identity_link;
      half->move_to_g_node(node_);
    }
  }

  void gather_directions(const HXL3_ptr_array<HXL3_h_node>& placing) {
    for (HXL3_h_node* half : placing)
      if (half->d_node().is_purely_angular() && is_movable(half->d_node())) half->move_to_g_node(node_);
  }

  // The last one that was met goes first.
  bool take_out_followers(const HXL3_tree& tree, together taken, aspect which) {
    if (tree.member_list.count() < 2) return true;
    auto* group = new HXL3_resolved_set(resolution_.unknown, node_, taken == together::same_centre);
    group->try_resolve(resolution_.resolved, resolution_.unknown, resolution_.dimensions);
    for (HXL3_g_node* follower : tree.member_list) {
      if (follower == &node_ || follower->level_not_0()) continue;
      if (!resolution_.take_out(*follower, which)) return false;
      HXL3_requeue_links(*follower, resolution_.unknown);
      follower->requeue_pending_neighbours(resolution_.unknown, taken);
    }
    return true;
  }

  HXL3_g_node& node_;
  HXL3_resolution resolution_;
};

}  // namespace

bool HXL3_g_node::try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown,
                              HXL3_node_list& dimensions) {
  HXL3_resolution resolution{resolved, unknown, dimensions};
  if (set_record_idle()) {
    solve_state = HXL3_solve_state::solved;
    freedom_status.set(goes_along);
    move_to_list(&resolved);
    return true;
  }
  if (is_in_rigid_set()) {
    if (HXL3_member_resolution_code(*this) == code::not_now) return false;
    resolution.take_out_placed(*this);
    rigid_set()->requeue(unknown);
    return true;
  }

  if (resolution_code == code::with_mirror_image) {
    split_mirrored_directions(*this, unknown);
    return true;
  }
  return taking_out(*this, resolution).run();
}
