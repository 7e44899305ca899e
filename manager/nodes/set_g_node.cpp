#include "nodes/set_g_node.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <utility>

#include "graph/decompose/merged_place.h"
#include "graph/resolve/split_marker_g_node.h"
#include "model/internal_geometry.h"
#include "model/locus.h"
#include "nodes/caller_arrays.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dof_counter.h"
#include "nodes/node_lists.h"

// --- Life ---

HXL3_set_g_node::HXL3_set_g_node(void* application_pointer, HXL3_g_node_list& list)
    : HXL3_g_node(application_pointer, &list, HXL3_g_node_type::set) {}

HXL3_set_g_node::HXL3_set_g_node(std::unique_ptr<HXL3_internal_geometry> made_up, HXL3_g_node_list& list)
    : HXL3_g_node(std::move(made_up), &list) {}

HXL3_set_g_node::~HXL3_set_g_node() = default;

void HXL3_set_g_node::destroy() {
  while (const HXL3_si_node* entry = member_list.first()) remove_member(entry->member);
  clear_internal_geometry();
  HXL3_g_node::destroy();
}

// --- Members ---

bool HXL3_set_g_node::add_member(HXL3_g_node& node) {
  if (node.set_entry) {
    HXL3_set_g_node& holding = node.set_entry->holding_set();
    if (&holding == this) return false;
    holding.remove_member(node);
  }
  new HXL3_si_node(*this, node);
  node.set_component_number(component_number());
  return true;
}

bool HXL3_set_g_node::remove_member(HXL3_g_node& node) {
  if (!node.set_entry || &node.set_entry->holding_set() != this) return false;
  node.set_entry->destroy();
  return true;
}

std::vector<HXL3_g_node*> HXL3_set_g_node::own_members() const {
  if (merged_place) return merged_place->members;
  std::vector<HXL3_g_node*> members;
  for (const HXL3_si_node& entry : member_list) members.push_back(&entry.member);
  return members;
}

namespace {

// Of the members for which there is one.
template <typename Vector>
HXL3_vec_3d mean(const HXL3_set_g_node& set, Vector vector_of) {
  HXL3_vec_3d sum;
  int count = 0;
  for (const HXL3_si_node& entry : set.member_list)
    if (const std::optional<HXL3_vec_3d> vector = vector_of(*entry.member.geometry)) {
      sum += *vector;
      ++count;
    }
  return count > 0 ? sum / count : sum;
}

}  // namespace

HXL3_vec_3d HXL3_set_g_node::centroid() const {
  return mean(*this, [](const HXL3_geometry& g) { return std::optional<HXL3_vec_3d>(g.position()); });
}

HXL3_vec_3d HXL3_set_g_node::mean_direction() const {
  return mean(*this, [](const HXL3_geometry& g) {
    return g.has_direction() ? std::optional<HXL3_vec_3d>(g.direction()) : std::nullopt;
  });
}

int HXL3_set_g_node::collect_leaving_half_edges(HXL3_ptr_array<HXL3_h_node>* leaving,
                                                const HXL3_set_g_node* other) const {
  int count = 0;
  for (const HXL3_si_node& entry : HXL3_live_entries(member_list))
    for (HXL3_h_node& half : entry.member.h_nodes) {
      const HXL3_set_g_node* far = half.partner()->rigid_set();
      if (!far || far == entry.member.rigid_set() || (other && far != other)) continue;
      if (leaving) leaving->append(&half);
      ++count;
    }
  return count;
}

int HXL3_set_g_node::count_members_with_outside_dimensions() const {
  int count = 0;
  for (const HXL3_si_node& entry : HXL3_live_entries(member_list))
    for (const HXL3_h_node& half : entry.member.h_nodes) {
      if (half.d_node().is_between_fixed_or_set()) continue;
      ++count;
      break;
    }
  return count;
}

int HXL3_set_g_node::dof_count() const {
  return geometry->dof_of_set_is_6() ? 6 : 6 - HXL3_freedoms_left(own_members());
}

int HXL3_set_g_node::list_connected(int room, HXL3_g_node** nodes, void** pointers) {
  HXL3_caller_arrays<HXL3_g_node> found(room, nodes, pointers);
  for (const HXL3_g_node_list* list : HXL3_current_graph().g_node_lists())
    for (HXL3_basic_g_node& node : *list) {
      HXL3_g_node* member = node.as_g_node();
      if (member && !member->is_auxiliary() && member->home_set() == this) found.add(*member);
    }
  return found.count();
}

// --- An evaluation ---

namespace {

// Only these members say where the set can be: the others follow it.
bool is_active(const HXL3_g_node& member, bool is_set_free) {
  return (is_set_free && member.raw_level == HXL3_level::fixed) || member.h_count > 0 ||
         !member.attached_copies.is_empty();
}

}  // namespace

void HXL3_set_g_node::reset() {
  const bool is_free = !level_not_0();
  bool has_more = false;
  HXL3_locus motions;
  for (HXL3_si_node& entry : member_list) {
    has_more |= !entry.is_live() && is_active(entry.member, is_free);
    entry.loose = false;
    if (is_free && motions.kind() != HXL3_locus_kind::set && entry.member.raw_level == HXL3_level::fixed)
      motions.reduce(*entry.member.geometry);
  }
  if (motions.freedoms_left() == 0) HXL3_current_graph().determined_sets.append(this);

  // The live entries stand first, in the order that they had.
  if (has_more) {
    std::vector<HXL3_si_node*> entries;
    for (HXL3_si_node& entry : member_list) entries.push_back(&entry);
    for (HXL3_si_node* entry : entries) entry->retire();
    for (HXL3_si_node* entry : entries | std::views::reverse)
      if (is_active(entry->member, is_free)) entry->activate();
  } else {
    for (HXL3_si_node& entry : HXL3_removable(member_list))
      if (!is_active(entry.member, is_free)) entry.retire();
  }

  HXL3_g_node::reset();
}

void HXL3_set_g_node::collect_member_changes() {
  if (outer_set && outer_set->level() != HXL3_level::fixed && !outer_set->is_placed())
    solve_state = outer_set->solve_state;
  if (!is_placed() || level() == HXL3_level::fixed) return;
  solve_state = HXL3_solve_state::held;
  under_status.current = HXL3_G_UNKNOWN;
  for (const HXL3_g_node* member : own_members()) {
    if (member->is_auxiliary()) continue;
    if (member->solve_state == HXL3_solve_state::placed) solve_state = member->solve_state;
    if (member->under_status.current != HXL3_G_UNKNOWN) under_status.current = HXL3_G_WELL_DEFINED;
  }
}

void HXL3_set_g_node::erase_auxiliary() {
  if (is_auxiliary()) return destroy();
  clear_internal_geometry();
  for (HXL3_si_node& entry : member_list) entry.loose = false;
}

void HXL3_set_g_node::clear_internal_geometry() {
  direction_list.destroy_nodes();
  local_relations.clear();
}

bool HXL3_set_g_node::is_known() const {
  for (const HXL3_g_node& member : HXL3_members_to_place(*this))
    if (member.is_known()) return true;
  return false;
}

void HXL3_set_g_node::after_fix_change() {
  HXL3_g_node::after_fix_change();
  for (HXL3_si_node& entry : member_list) entry.member.after_fix_change();
}

int HXL3_set_g_node::component_number() const {
  return outer_set ? outer_set->component_number() : HXL3_g_node::component_number();
}

// --- Resolution ---

void HXL3_set_g_node::requeue_with_relatives(HXL3_g_node_list& target) {
  for (const HXL3_si_node& entry : HXL3_live_entries(member_list))
    if (!entry.member.is_taken_out() && entry.member.list() != &target) entry.member.move_to_list(&target);
}

// --- Moving ---

void HXL3_set_g_node::apply_motion(const HXL3_transform_3d& motion, double radius_change,
                                   bool own_members_only) {
  HXL3_g_node::apply_motion(motion, radius_change, own_members_only);
  for (HXL3_si_node& entry : member_list) {
    if (own_members_only && !entry.is_live()) break;
    if (!own_members_only || !entry.loose) entry.member.apply_motion(motion, radius_change, own_members_only);
  }
}

HXL3_transform_3d HXL3_set_g_node::member_transform(HXL3_g_node& member) const {
  const HXL3_g_node* original = member.as_basic_g_node()->as_any_g_node();
  const HXL3_set_g_node* home = original ? original->home_set() : nullptr;
  const HXL3_transform_3d& motion = geometry->current_transform();
  return home && home->merged_place ? motion * home->merged_place->in_outer_set : motion;
}

void HXL3_set_g_node::rebase_free_members() {
  if (outer_set) return;  // which sees to it
  for (const HXL3_si_node& entry : member_list)
    if (!entry.loose || entry.member.given_level() == HXL3_level::free)
      entry.member.geometry->set_transform(member_transform(entry.member));
  for (HXL3_set_g_node* set : merged_sets)
    set->geometry->set_transform(geometry->current_transform() * set->merged_place->in_outer_set);
}

bool HXL3_is_merged(const HXL3_g_node& member) {
  const HXL3_set_g_node* set = member.rigid_set();
  return set && !set->merged_sets.empty();
}
