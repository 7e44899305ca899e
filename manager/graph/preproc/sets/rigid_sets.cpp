/*
 * Applies one step after another of the preprocessing to the sets among the unknown nodes, and
 * takes idle members out of the lists. The sets do the work themselves; the passes here only
 * choose the nodes and hand over the lists.
 */
#include "foundation/timer.h"
#include "graph/preproc/preproc.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"

// What the passes ask of every rigid set.

namespace {

template <typename Step>
void for_each_set(const HXL3_node_lists& lists, Step step) {
  for (HXL3_set_g_node& set : HXL3_sets_of(lists.unknown_g_nodes)) step(set);
}

}  // namespace

// Nothing holds these members but their set, so nothing is to be found out about them.
void HXL3_preproc::set_aside_idle_members() {
  if (!node_lists.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::set))) return;
  // The body moves members to another list during the walk, so the walk has to bear the removal of
  // its current node.
  for (HXL3_g_node& member : HXL3_removable(HXL3_geometry_of(node_lists.unknown_g_nodes))) {
    if (!member.set_record_idle()) continue;
    // Setting a constraint aside has to take its half off this list, since the loop starts from
    // the first one again until none is left.
    while (!member.h_nodes.is_empty()) {
      HXL3_d_node& d = member.h_nodes.first()->d_node();
      d.set_aside();
    }
    member.move_to_list(&idle_members);
  }
}

void HXL3_preproc::add_set_internal_geometries() {
  const HXL3_timer timer("HXL3_preproc::add_set_internal_geometries");
  for_each_set(node_lists, [](HXL3_set_g_node& set) {
    set.build_internal_relations();
    set.build_internal_geometry();
  });
}

void HXL3_preproc::add_set_internal_constraints() {
  const HXL3_timer timer("HXL3_preproc::add_set_internal_constraints");
  for_each_set(node_lists, [this](HXL3_set_g_node& set) {
    set.add_internal_constraints(node_lists.d_nodes, node_lists.extra_d_nodes);
  });
}

void HXL3_preproc::prune_set_parallels() {
  for_each_set(node_lists, [](HXL3_set_g_node& set) { set.prune_internal_geometry(); });
}

void HXL3_preproc::purge_set_classes() {
  for_each_set(node_lists, [](HXL3_set_g_node& set) { set.local_relations.delete_empty(); });
}
