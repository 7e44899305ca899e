/*
 * Places a rigid set and brings its free members and merged sets into line with its transform.
 * Only a set resolved by iteration is moved in compute_position, and a contradiction found there
 * comes back as failed.
 */
#include "decompose/merged_place.h"
#include "nodes/set_g_node.h"
#include "numeric/bodies/iterate_set.h"

HXL3_placement HXL3_set_g_node::compute_position(bool) {
  if (resolution_code == HXL3_resolution_code::by_iteration)
    return HXL3_place_set_by_iteration(*this) ? HXL3_placement::placed : HXL3_placement::failed;
  return HXL3_placement::placed;  // a marker places a set that was cut loose
}

void HXL3_set_g_node::rebase_free_members() {
  if (outer_set) return;  // which sees to it
  for (const HXL3_si_node& entry : member_list)
    if (entry.member.given_level() == HXL3_level::free)
      entry.member.geometry->set_transform(member_transform(entry.member));
  // A merged set stands relative to this one, so its place is this set's transform times its own
  // place within it.
  for (HXL3_set_g_node* set : merged_sets)
    set->geometry->set_transform(geometry->current_transform() * set->merged_place->in_outer_set);
}
