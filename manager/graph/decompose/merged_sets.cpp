/*
 * Takes one rigid set into another, and later fits the sets taken in to their mates again or lets
 * them go. merge_set hands the other set's members and its own merged sets to the outer one and
 * leaves a record on the set; the remaining methods work from these records. The order of
 * merged_sets matters: a set stands directly behind those that move with it.
 */
#include <algorithm>
#include <ranges>

#include "graph/decompose/merged_place.h"
#include "nodes/set_g_node.h"

// A super set is a rigid set that has taken in others. Each of them was fitted to what was there before, and
// has taken the sets along that were merged into it.

namespace {

void move_with_members(HXL3_set_g_node& set, const HXL3_transform_3d& place) {
  set.geometry->set_transform(place);
  for (HXL3_g_node* member : set.merged_place->members) member->geometry->set_transform(place);
}

// Seen from the outer one.
HXL3_transform_3d place_in(const HXL3_set_g_node& outer, const HXL3_set_g_node& set) {
  return outer.geometry->full_transform().inverse() * set.geometry->full_transform();
}

}  // namespace

void HXL3_set_g_node::move_whole(const HXL3_transform_3d& motion) {
  geometry->apply_current(motion);
  for (const HXL3_set_g_node* set : merged_sets) set->geometry->apply_current(motion);
  // The member list also holds what came from the merged sets, so their members need no walk of
  // their own.
  for (const HXL3_si_node& entry : member_list) entry.member.geometry->apply_current(motion);
}

void HXL3_set_g_node::merge_set(HXL3_set_g_node& other, HXL3_rigid_mate mate,
                                const HXL3_transform_3d& motion) {
  // Counted before the other set's list is emptied. If that holds A and B, the outer list gains A,
  // B, other, and other keeps a count of 2.
  HXL3_merged_place place{std::move(mate), other.merged_sets.size(), {}};
  std::vector<HXL3_si_node*> entries;
  for (HXL3_si_node& entry : other.member_list) {
    entries.push_back(&entry);
    // Entries with another home came by earlier merges and stay in the records of those sets.
    if (&entry.home == &other) place.members.push_back(&entry.member);
  }
  other.merged_place = std::make_unique<HXL3_merged_place>(std::move(place));
  for (HXL3_si_node* entry : std::views::reverse(entries)) entry->move_to_set(*this);

  std::vector<HXL3_set_g_node*> moved = std::move(other.merged_sets);
  other.merged_sets.clear();
  moved.push_back(&other);
  for (HXL3_set_g_node* set : moved) {
    move_with_members(*set, motion * set->geometry->current_transform());
    set->merged_place->known_place = place_in(*this, *set);
    set->outer_set = this;
    merged_sets.push_back(set);
  }
}

bool HXL3_set_g_node::fit_merged_sets() {
  // From where they stood last: other places may fit too.
  for (HXL3_set_g_node* set : merged_sets) {
    // The motion that solves motion * set = outer * known_place.
    const HXL3_transform_3d motion = geometry->full_transform() * set->merged_place->known_place *
                                     set->geometry->full_transform().inverse();
    if (!motion.is_identity()) move_with_members(*set, motion * set->geometry->current_transform());
  }
  bool do_fit = true;
  for (auto set = merged_sets.begin(); set != merged_sets.end(); ++set) {
    const HXL3_merged_place& place = *(*set)->merged_place;
    const std::optional<HXL3_transform_3d> motion = place.mate.fit();
    if (!motion) do_fit = false;
    if (!motion || motion->is_identity(HXL3_strict)) continue;
    // With a follower_count of 2 this moves the two sets before it and then the set itself, so
    // what was fitted to it stays fitted.
    for (HXL3_set_g_node* moved : std::ranges::subrange(set - place.follower_count, set + 1))
      move_with_members(*moved, *motion * moved->geometry->current_transform());
  }
  keep_merged_sets();
  // A mate may fit at a place other than the known one. The sets then stay there, but the result
  // is false.
  for (const HXL3_set_g_node* set : merged_sets)
    do_fit &= (place_in(*this, *set) * set->merged_place->known_place.inverse()).is_identity();
  return do_fit;
}

void HXL3_set_g_node::keep_merged_sets() {
  const HXL3_transform_3d back = geometry->current_transform().inverse();
  for (const HXL3_set_g_node* set : merged_sets)
    set->merged_place->in_outer_set = back * set->geometry->current_transform();
}

void HXL3_set_g_node::release_merged_sets() {
  for (HXL3_set_g_node* set : merged_sets) {
    for (HXL3_g_node* member : std::views::reverse(set->merged_place->members))
      member->set_entry->return_home();
    set->outer_set = nullptr;
    set->merged_place.reset();
  }
  merged_sets.clear();
}
