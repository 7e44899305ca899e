/*
 * Walks from a body towards known geometry, ring by ring, collects the joint that holds each body
 * on the way and adds them up. Bodies and constraints go by numbers, and 0 stands for known
 * geometry, where the walk ends.
 */
#include "preproc/lasting_motions.h"

#include <unordered_map>
#include <vector>

#include "foundation/body_rings.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/closed_joints.h"
#include "preproc/joint.h"

std::optional<HXL3_motion_space> HXL3_find_lasting_motions(const HXL3_g_node& body,
                                                           const HXL3_linked_nodes& linked,
                                                           const HXL3_vec_3d& centre, double size) {
  std::vector<const HXL3_g_node*> bodies{nullptr};  // known geometry comes first
  std::unordered_map<const HXL3_g_node*, int> numbers;
  for (HXL3_basic_g_node* node : linked.nodes) {
    HXL3_g_node* const g = node->as_any_g_node();
    if (!g || HXL3_has_fixed_member(g)) return {};
    numbers[g] = static_cast<int>(bodies.size());
    bodies.push_back(g);
  }
  std::vector<std::vector<int>> joined;
  for (HXL3_v_node* v : linked.constraints) {
    // Added before a constraint can be passed over, since a ring's constraint numbers are used as
    // places in linked.constraints later.
    std::vector<int>& here = joined.emplace_back();
    if (v->as_r_node()) continue;
    HXL3_d_node* const d = v->as_d_node();
    if (!d || !HXL3_joins_only_its_ends(*d)) return {};
    // The map gives 0 to a body it doesn't have, which counts it as known geometry.
    for (HXL3_g_node* end : d->ends()) here.push_back(numbers[HXL3_free_body_of(*end)]);
  }
  const std::vector<HXL3_body_ring> rings = HXL3_find_body_rings(joined, static_cast<int>(bodies.size()));
  std::vector<const HXL3_body_ring*> ring_of(bodies.size());
  for (const HXL3_body_ring& each : rings)
    for (const int member : each.bodies) ring_of[member] = &each;
  std::vector<HXL3_motion_space> joints;
  for (int here = numbers[&body]; here != 0; here = ring_of[here]->top) {
    std::vector<HXL3_d_node*> constraints;
    for (const int i : ring_of[here]->constraints) constraints.push_back(linked.constraints[i]->as_d_node());
    // A joint doesn't tell whether an angle is at its limit, where it can't change.
    const auto joint = HXL3_find_joint(*bodies[here], constraints, centre, size, false);
    // Several bodies in one ring hold each other, so the constraints of the ring aren't a joint of
    // this body alone.
    if (!joint || ring_of[here]->bodies.size() > 1) return {};
    joints.push_back(*joint);
  }
  return HXL3_add_up_joints(joints);
}
