/*
 * Groups bodies that hold each other rigidly, so that a system needs unknowns for only one body of
 * each group. The search merges two sources into equivalence classes and stores those with at
 * least two bodies that can go along. From then on the order within a group matters: the chosen
 * leader is swapped to the front, the other queries read it there, and once a system is solved the
 * rest are moved by its motion.
 */
#include "drag/dragged_super_sets.h"

#include <algorithm>

#include "decompose/super_sets.h"
#include "foundation/eq_elt.h"
#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"
#include "numeric/subdiagram.h"
#include "preproc/same_bodies.h"

// Two bodies may hold each other rigidly, or only many together. Geometry with a free radius is in no super
// set. If curves depend on other geometry, there are no super sets.
void HXL3_dragged_super_sets::find(const HXL3_linked_bodies& linked) {
  if (linked.bodies.size() <= HXL3_few ||
      std::ranges::any_of(linked.constraints, &HXL3_d_node::is_dependence))
    return;
  const double size = linked.size();
  // The classes are linked by address, and their roots serve as keys below. That works because an
  // unordered_map doesn't move its elements when it grows.
  std::unordered_map<const HXL3_g_node*, HXL3_eq_elt> classes;
  const HXL3_same_bodies same(linked.constraints, size);
  for (HXL3_g_node* body : linked.bodies)
    if (const HXL3_g_node* leader = same.representative_of(body))
      HXL3_eq_elt::join(classes[leader], classes[body]);
  for (const HXL3_super_set& super_set : HXL3_find_super_sets(linked, size)) {
    const HXL3_g_node* first = nullptr;
    // A shared body joins nothing here, or it would merge the classes of all super sets that
    // contain it.
    for (std::size_t i = 0; i < super_set.bodies.size(); ++i)
      if (!super_set.are_shared[i]) {
        if (!first) first = super_set.bodies[i];
        HXL3_eq_elt::join(classes[first], classes[super_set.bodies[i]]);
      }
  }
  std::unordered_map<const HXL3_eq_elt*, std::vector<HXL3_g_node*>> found;
  // Goes through the bodies in linked order, so the first of each group leads it until another is
  // chosen. A body that is in neither source gets a class of its own, which is dropped below.
  for (HXL3_g_node* body : linked.bodies)
    if (!HXL3_may_have_any_radius(*body) && !HXL3_has_fixed_member(body))
      found[classes[body].find()].push_back(body);
  for (auto& [root, bodies] : found) {
    if (bodies.size() < 2) continue;
    for (const HXL3_g_node* body : bodies) super_set_of_[body] = super_sets_.size();
    super_sets_.push_back(std::move(bodies));
  }
}

void HXL3_dragged_super_sets::clear() {
  super_sets_.clear();
  super_set_of_.clear();
}

std::vector<HXL3_g_node*> HXL3_dragged_super_sets::led_by(HXL3_g_node* body) {
  const auto found = super_set_of_.find(body);
  if (found == super_set_of_.end()) return {body};
  std::vector<HXL3_g_node*>& super_set = super_sets_[found->second];
  // The former leader takes the place of the new one. The index in super_set_of_ names the whole
  // group, so it stays valid.
  std::iter_swap(super_set.begin(), std::ranges::find(super_set, body));
  return super_set;
}

HXL3_g_node* HXL3_dragged_super_sets::leader_of(HXL3_g_node* body) const {
  const auto found = super_set_of_.find(body);
  return found == super_set_of_.end() ? body : super_sets_[found->second].front();
}

bool HXL3_dragged_super_sets::is_leader(const HXL3_g_node& body) const {
  const auto found = super_set_of_.find(&body);
  return found != super_set_of_.end() && super_sets_[found->second].front() == &body;
}

bool HXL3_dragged_super_sets::is_within_one(const HXL3_d_node& d) const {
  if (are_none()) return false;
  const HXL3_g_node* leader = nullptr;
  for (HXL3_g_node* end : HXL3_ends_of(d)) {
    if (!end) continue;
    HXL3_g_node* const body = HXL3_free_body_of(*end);
    // An end without a free body rules the constraint out, as the super set may move away from it.
    // Two ends on the same body pass, even if that is in no super set.
    if (!body || (leader && leader != leader_of(body))) return false;
    leader = leader_of(body);
  }
  return true;
}

void HXL3_dragged_super_sets::move_followers(std::span<HXL3_g_node* const> bodies,
                                             HXL3_subdiagram& system) const {
  if (are_none()) return;
  for (HXL3_g_node* body : bodies)
    if (leader_of(body) != body) body->geometry->apply_current(system.entry(*body).change().motion);
}
