/*
 * Moves some of the geometry to where the application asks and evaluates the model from there.
 * Each request is attached to its node as a move record and applied to the geometry before
 * preprocessing, so resolving and placing start from the moved configuration. The records are kept
 * until the result has been compared with them, and are dropped at the end.
 */
#include <algorithm>

#include "drag/rigid_motion.h"
#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "driver/levelling.h"
#include "foundation/undoable.h"
#include "model/copy_geometry.h"
#include "model/relations.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "preproc/preproc.h"

// An ordinary evaluation that starts from where the application wants some of the geometry.

namespace {

void ask_for(HXL3_g_node& node, const std::shared_ptr<HXL3_move_record>& record) {
  // A set listed here gets no record, so `is_where_asked` is false for it and the outcome can't be
  // exact.
  for (const HXL3_set_g_node* determined : HXL3_current_graph().determined_sets)
    if (determined == &node) return;  // its fixed members hold it
  node.move_record = record;
  if (HXL3_set_g_node* set = node.as_set_g_node())
    for (HXL3_si_node& entry : set->member_list)
      if (entry.member.raw_level != HXL3_level::fixed || set->level_not_0())
        entry.member.move_record = record;
}

// What was asked of a body can't be where its fixed members don't come along.
bool leaves_fixed_member(const HXL3_set_g_node& set) {
  for (const HXL3_si_node& entry : set.member_list) {
    if (entry.member.raw_level != HXL3_level::fixed) continue;
    // A copy of the member is given the motion of the set. If the copy no longer lies on the
    // original, the set has moved away from it.
    HXL3_copy_geometry taken_along(*entry.member.geometry);
    taken_along.set_transform(set.geometry->current_transform());
    if (!HXL3_lies_on(taken_along, false, *entry.member.geometry, false)) return true;
  }
  return false;
}

void stay_with_fixed_members(HXL3_basic_g_node& node) {
  HXL3_set_g_node* set = node.as_set_g_node();
  // A set with a record of its own is left as it is.
  if (!set || !set->move_record || set->level_not_0() || !leaves_fixed_member(*set)) return;
  // The set and its members are reset together, or they would no longer fit each other.
  set->geometry->clear_change();
  for (HXL3_si_node& entry : set->member_list) entry.member.geometry->clear_change();
}

bool is_where_asked(const HXL3_g_node* node) {
  // A null entry or a node without a record counts as not reached, so a single one makes the
  // outcome inexact.
  if (!node || !node->move_record) return false;
  const HXL3_move_record& asked = *node->move_record;
  // The motion still to be made: asked for 10 along x and moved by 7, 3 are missing; moved by 10,
  // the identity is left.
  const HXL3_transform_3d missing = asked.transform * node->geometry->current_transform().inverse();
  return missing.is_identity() && (!node->geometry->has_radius() ||
                                   HXL3_equal_lengths(node->geometry->current_value(), asked.radius_change));
}

}  // namespace

HXL3_m_and_e_outcome HXL3_idimension_system::move_and_evaluate(g_node_span moved,
                                                               const double (*const* matrices)[4],
                                                               const double* values,
                                                               HXL3_move_eval_mode asked) {
  const HXL3_timer timer("HXL3_idimension_system::move_and_evaluate");
  clear_marks();
  was_undone = false;
  prepare_kind = HXL3_prepare_kind::move;
  set_mode(asked);
  if (node_lists.unknown_g_nodes.is_empty()) {
    state = HXL3_driver_state::computed;
    return HXL3_M_AND_E_SUCCEEDED_EXACTLY;
  }
  HXL3_set_phase(1);
  initialise_graph();
  for (HXL3_set_g_node& set : HXL3_sets_of(node_lists.unknown_g_nodes))
    if (!set.level_not_0()) set.split_fixed_members(node_lists.unknown_g_nodes);
  // Without matrices, or where one is null or not rigid, nothing is asked of the node. Without
  // values the radius change is 0.
  for (std::size_t i = 0; i < moved.size(); ++i)
    if (const std::optional<HXL3_transform_3d> motion = HXL3_read_motion(matrices ? matrices[i] : nullptr);
        motion && moved[i])
      ask_for(*moved[i],
              std::make_shared<HXL3_move_record>(HXL3_move_record{*motion, values ? values[i] : 0.0}));
  if (mode_is_minimum_move()) {
    std::vector<HXL3_g_node*> known;
    // Null entries are left out, as the levels are set through each pointer.
    std::ranges::copy_if(moved, std::back_inserter(known), [](HXL3_g_node* node) { return node != nullptr; });
    for (HXL3_g_node* node : known) node->level_from(1, node);
    HXL3_tag_dragged_nodes(known);
  }
  HXL3_set_phase(2);
  HXL3_for_each_g_node(node_lists, [](HXL3_basic_g_node& node) {
    HXL3_g_node* g = node.as_any_g_node();
    if (g && g->move_record) g->apply_move_record();
  });
  HXL3_preproc(*this).preprocess(true);
  resolve_geometries();
  state = HXL3_driver_state::resolved;
  if (!mode_is_minimum_move()) process_soft_references(moved);
  place_geometries(true);
  // Before the comparison, since a member that was asked to move may be put back here with its
  // set.
  HXL3_for_each_g_node(node_lists, stay_with_fixed_members);
  const bool is_exact = std::ranges::all_of(moved, is_where_asked);
  output_results();
  state = HXL3_driver_state::computed;
  // The loop in phase 2 applies each record that it finds, so none of this call may be left over.
  HXL3_for_each_g_node(node_lists, [](HXL3_basic_g_node& node) {
    if (HXL3_g_node* g = node.as_any_g_node()) g->move_record.reset();
  });
  return is_exact ? HXL3_M_AND_E_SUCCEEDED_EXACTLY : HXL3_M_AND_E_SUCCEEDED;
}
