/*
 * Joints are linear spaces of small motions here, so a chain is the sum of its spaces and a closed
 * loop is a set of motions that add up to zero. Either lasts beyond an instant only if the sum is
 * a group, so both go through HXL3_add_up_joints() first. For a body, the constraints are split
 * into blocks, and the joints met on the way to known geometry are added up. Spaces that are added
 * must share one centre and one size.
 */
#include "preproc/joint_sequence.h"

#include <unordered_map>

#include "foundation/body_blocks.h"
#include "foundation/random.h"
#include "foundation/thresholds.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/joint.h"

namespace {

// Motions of length 1 that differ by less count as one: parallel slides may be as inexact as the resolution.
constexpr double one_motion = HXL3_nearly_parallel;

// A space of small motions generates a group if it contains all commutators (a Lie algebra).
bool is_group(const HXL3_motion_space& motions) {
  const auto leads_out = [&motions](const HXL3_small_motion& a, const HXL3_small_motion& b) {
    // It is linear in a and in b, so testing a basis covers the whole space. A turn about z and a
    // slide along x give a slide along y: without that in the space, nothing is projected away,
    // and its full length tells that this is no group.
    const HXL3_small_motion commutator{cross(a.rotation, b.rotation),
                                       cross(a.rotation, b.translation) - cross(b.rotation, a.translation)};
    return length(commutator - motions.project(commutator)) > one_motion;
  };
  // Swapping a and b only changes the sign, and a with itself gives zero, so one order of each
  // pair is enough.
  for (const HXL3_small_motion& a : motions.basis())
    for (const HXL3_small_motion& b : motions.basis())
      if (&a < &b && leads_out(a, b)) return false;
  return true;
}

}  // namespace

std::optional<HXL3_motion_space> HXL3_add_up_joints(std::span<const HXL3_motion_space> joints) {
  // The sum is the complement of what is square to each joint, so directions that joints share
  // count once. Without joints, the complement stays whole and the sum has no motions.
  const auto all = HXL3_motion_space::of_free_body();
  HXL3_motion_space complement = all;
  for (const HXL3_motion_space& each : joints) complement = complement.orthogonal_to(each, one_motion);
  const HXL3_motion_space sum = all.orthogonal_to(complement);
  return is_group(sum) ? std::optional(sum) : std::nullopt;
}

std::optional<std::vector<HXL3_small_motion>> HXL3_move_closed(std::span<const HXL3_motion_space> joints,
                                                               HXL3_random& random) {
  if (!HXL3_add_up_joints(joints)) return {};
  std::vector<HXL3_small_motion> found;
  HXL3_small_motion gap;  // by which the loop is open
  for (const HXL3_motion_space& each : joints) {
    HXL3_small_motion& motion = found.emplace_back();
    for (const HXL3_small_motion& one : each.basis()) motion = motion + (2.0 * random.uniform() - 1.0) * one;
    gap = gap + motion;
  }
  // It is closed by conjugate gradients (Hestenes and Stiefel 1952), in at most as many steps as unknowns.
  constexpr int unknowns = 6;
  // Each joint gives up only its own part of the step, so no motion leaves its joint, and gap
  // stays the sum of them. Slides of 0.6 and 0.2 along x leave a gap of 0.8: factor is 0.64 / 1.28
  // = 0.5, both lose 0.4, and 0.2 and -0.2 remain.
  HXL3_small_motion step = gap;
  for (int i = 0; i < unknowns && length(gap) > HXL3_relative_rounding; ++i) {
    HXL3_small_motion product;
    for (const HXL3_motion_space& each : joints) product = product + each.project(step);
    const double before = dot(gap, gap), closed = dot(step, product);
    if (closed < HXL3_negligible_square * dot(step, step)) return {};  // it would amplify rounding errors
    const double factor = before / closed;
    for (std::size_t k = 0; k < joints.size(); ++k) found[k] = found[k] - factor * joints[k].project(step);
    gap = gap - factor * product;
    step = gap + dot(gap, gap) / before * step;
  }
  return found;
}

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
    // Constraints that are passed over get an empty entry too, so that the numbers agree with
    // linked.constraints.
    std::vector<int>& here = joined.emplace_back();
    if (v->as_r_node()) continue;
    HXL3_d_node* const d = v->as_d_node();
    if (!d || !HXL3_joins_only_its_ends(*d)) return {};
    for (HXL3_g_node* end : d->ends()) here.push_back(numbers[HXL3_free_body_of(*end)]);
  }
  const std::vector<HXL3_body_block> rings = HXL3_find_body_blocks(joined, static_cast<int>(bodies.size()));
  std::vector<const HXL3_body_block*> ring_of(bodies.size());
  for (const HXL3_body_block& each : rings)
    for (const int member : each.bodies) ring_of[member] = &each;
  std::vector<HXL3_motion_space> joints;
  // The order of joints doesn't matter to their sum, so they can be collected from the body
  // backwards.
  for (int here = numbers[&body]; here != 0; here = ring_of[here]->cut_body) {
    std::vector<HXL3_d_node*> constraints;
    for (const int i : ring_of[here]->constraints) constraints.push_back(linked.constraints[i]->as_d_node());
    // A joint doesn't tell whether an angle is at its limit, where it can't change.
    const auto joint = HXL3_find_joint(*bodies[here], constraints, centre, size, false);
    if (!joint || ring_of[here]->bodies.size() > 1) return {};
    joints.push_back(*joint);
  }
  return HXL3_add_up_joints(joints);
}
