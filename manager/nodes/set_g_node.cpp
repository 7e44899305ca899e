/*
 * Treats a rigid set as a geometry node whose members are attached by entries. An entry is created
 * when a node joins and destroyed when it leaves, and a node that joins a second set first leaves
 * the one it was in. For an evaluation, the set finds out whether its fixed members already
 * determine it, and it derives its own solve state and status from those of its members.
 */
#include "nodes/set_g_node.h"

#include <optional>

#include "model/locus.h"
#include "nodes/caller_arrays.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dof_counter.h"
#include "nodes/node_lists.h"

// --- Construction and destruction ---

HXL3_set_g_node::HXL3_set_g_node(void* application_pointer, HXL3_g_node_list& list)
    : HXL3_g_node(application_pointer, &list, HXL3_g_node_type::set) {}

HXL3_set_g_node::HXL3_set_g_node(HXL3_g_node_list& list)
    : HXL3_g_node(&list, std::make_unique<HXL3_geometry>(HXL3_g_node_type::set, HXL3_geometry_data())) {}

// Every removal destroys the first entry, until the list is empty. The member nodes themselves
// live on.
void HXL3_set_g_node::destroy() {
  while (const HXL3_si_node* entry = member_list.first()) remove_member(entry->member);
  HXL3_g_node::destroy();
}

// --- Members ---

bool HXL3_set_g_node::add_member(HXL3_g_node& node) {
  // False means that the node was already here; a node of another set is moved over.
  if (HXL3_set_g_node* holding = node.rigid_set()) {
    if (holding == this) return false;
    holding->remove_member(node);
  }
  new HXL3_si_node(*this, node);
  return true;
}

bool HXL3_set_g_node::remove_member(HXL3_g_node& node) {
  if (node.rigid_set() != this) return false;
  // Only the entry goes, and with it the membership.
  node.set_entry->destroy();
  return true;
}

std::vector<HXL3_g_node*> HXL3_set_g_node::own_members() const {
  std::vector<HXL3_g_node*> members;
  for (const HXL3_si_node& entry : member_list) members.push_back(&entry.member);
  return members;
}

namespace {

// The mean of a vector over all members that have one.
template <typename Vector>
HXL3_vec_3d mean(const HXL3_set_g_node& set, Vector vector_of) {
  HXL3_vec_3d sum;
  int count = 0;
  for (const HXL3_si_node& entry : set.member_list)
    if (const std::optional<HXL3_vec_3d> vector = vector_of(*entry.member.geometry)) {
      sum += *vector;
      ++count;
    }
  // Members without a vector don't count: with two vectors from three members, the sum is divided
  // by 2. With none, the division by 0 is avoided.
  return count > 0 ? sum / count : sum;
}

}  // namespace

HXL3_vec_3d HXL3_set_g_node::centroid() const {
  return mean(*this, [](const HXL3_geometry& g) { return std::optional<HXL3_vec_3d>(g.position()); });
}

int HXL3_set_g_node::dof_count() const {
  // The freedoms counted for the members are taken off the 6 of a rigid body: a count of 2 leaves
  // 4. The flag on the geometry skips this.
  return geometry->dof_of_set_is_6() ? 6 : 6 - HXL3_rigid_freedoms_of_geometries(own_members());
}

int HXL3_set_g_node::list_connected(int room, HXL3_g_node** nodes, void** pointers) {
  HXL3_caller_arrays<HXL3_g_node> found(room, nodes, pointers);
  // Goes through the lists of the graph and not through member_list, so the answer has the order
  // of the graph.
  for (const HXL3_g_node_list* list : HXL3_current_graph().g_node_lists())
    for (HXL3_basic_g_node& node : *list) {
      HXL3_g_node* member = node.as_g_node();
      if (member && !member->is_auxiliary() && member->rigid_set() == this) found.add(*member);
    }
  return found.count();
}

// --- An evaluation ---

void HXL3_set_g_node::reset() {
  if (!is_fixed()) {
    // Every member that is fixed by itself reduces the motions left to the set. When none is left,
    // the set is listed as determined although it isn't fixed itself.
    HXL3_locus motions;
    for (const HXL3_si_node& entry : member_list)
      if (motions.kind() != HXL3_locus_kind::set && entry.member.is_itself_fixed)
        motions.reduce(*entry.member.geometry);
    if (motions.freedoms_left() == 0) HXL3_current_graph().determined_sets.push_back(this);
  }
  HXL3_g_node::reset();
}

void HXL3_set_g_node::collect_member_changes() {
  if (!is_placed() || is_fixed()) return;
  // Starts from the stronger state: a single member that is merely placed turns the set to placed.
  // Any member with a known status, whichever it is, makes the set well defined. Auxiliary members
  // have no say.
  solve_state = HXL3_solve_state::determined;
  under_status.current = HXL3_G_UNKNOWN;
  for (const HXL3_si_node& entry : member_list) {
    const HXL3_g_node& member = entry.member;
    if (member.is_auxiliary()) continue;
    if (member.solve_state == HXL3_solve_state::placed) solve_state = member.solve_state;
    if (member.under_status.current != HXL3_G_UNKNOWN) under_status.current = HXL3_G_WELL_DEFINED;
  }
}

void HXL3_set_g_node::after_fix_change() {
  HXL3_g_node::after_fix_change();
  // Members are told after the set itself has dealt with the change.
  for (HXL3_si_node& entry : member_list) entry.member.after_fix_change();
}

// --- Moving ---

void HXL3_set_g_node::rebase_free_members() {
  // No entry is skipped: every member gets the current transform of the set.
  for (const HXL3_si_node& entry : member_list)
    entry.member.geometry->set_transform(geometry->current_transform());
}
