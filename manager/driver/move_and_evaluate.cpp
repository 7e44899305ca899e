#include <algorithm>

#include "drag/drag_session.h"
#include "drag/hand.h"
#include "drag/rigid_motion.h"
#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "driver/model_placement.h"
#include "foundation/undoable.h"
#include "judge/contradictions.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "model/copy_geometry.h"
#include "model/relations.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"

// An ordinary evaluation that starts from where the application wants some of the geometry.

namespace {

// They are fixed, and leave it no other place.
bool is_held_by_members(HXL3_set_g_node& set) {
  return set.is_fixed() && std::ranges::any_of(set.own_members(), [](const HXL3_g_node* member) {
           return member->is_itself_fixed;
         });
}

void ask_for(HXL3_g_node& node, const std::shared_ptr<HXL3_move_record>& record) {
  HXL3_set_g_node* set = node.as_set_g_node();
  if (set && is_held_by_members(*set)) return;
  node.move_record = record;
  if (set)
    for (HXL3_si_node& entry : set->member_list)
      if (!entry.member.is_itself_fixed || set->is_fixed()) entry.member.move_record = record;
}

// What was asked of a body can't be where its fixed members don't come along.
void return_to_fixed_members(HXL3_set_g_node& set) {
  const HXL3_transform_3d& motion = set.geometry->current_transform();
  const auto is_left_behind = [&motion](const HXL3_g_node* member) {
    if (!member->is_itself_fixed) return false;
    HXL3_copy_geometry taken_along(*member->geometry), held(*member->geometry);
    taken_along.set_transform(motion);
    held.clear_change();
    return !HXL3_lies_on(taken_along, false, held, false);
  };
  const std::vector<HXL3_g_node*> members = set.own_members();
  if (std::ranges::none_of(members, is_left_behind)) return;
  set.geometry->clear_change();
  for (HXL3_g_node* member : members) member->geometry->clear_change();
}

bool is_where_asked(const HXL3_g_node* node) {
  if (!node || !node->move_record) return false;
  return (node->move_record->transform * node->geometry->current_transform().inverse()).is_identity();
}

bool has_radius_asked(const HXL3_g_node* node) {
  return node && node->move_record &&
         (!node->geometry->has_radius() ||
          HXL3_equal_lengths(node->geometry->current_value(), node->move_record->radius_change));
}

// From there, what was moved is drawn as near as the others let it: so nobody moves without need.
void return_to_where_all_held(const HXL3_node_lists& lists) {
  for (const HXL3_linked_nodes& each : HXL3_find_connected_components(lists)) {
    if (std::ranges::all_of(each.constraints, &HXL3_v_node::is_satisfied)) continue;
    HXL3_trial back(each.as_bodies());
    back.before.places.undo_step();
    back.keep(std::ranges::all_of(each.constraints, &HXL3_v_node::is_satisfied));
  }
}

// Others make way for what was moved, as far as they can. None when nothing can be drawn.
std::unique_ptr<HXL3_drag_session> draw_closer(std::span<HXL3_g_node* const> moved,
                                               HXL3_move_eval_mode mode) {
  std::vector<HXL3_g_node*> drawn;
  std::ranges::copy_if(moved, std::back_inserter(drawn), [](const HXL3_g_node* node) {
    return node && node->move_record && !node->is_fixed();
  });
  if (drawn.empty()) return nullptr;
  const HXL3_drag_mode others =
      mode == HXL3_MOVE_EVAL_RELAXATION ? HXL3_DRAG_RELAXATION : HXL3_DRAG_MINIMUM_MOVE;
  auto drag = std::make_unique<HXL3_drag_session>(HXL3_hold_by_motion(drawn),
                                                  HXL3_drag_settings{others, HXL3_DRAG_POSSIBLE},
                                                  HXL3_drag_purpose::placement);
  drag->take_hold();
  drag->take_step([](const HXL3_linked_bodies&) {});
  return drag;
}

}  // namespace

HXL3_m_and_e_outcome HXL3_evaluation::move_and_evaluate(HXL3_g_node_span moved,
                                                        const double (*const* matrices)[4],
                                                        const double* values, HXL3_move_eval_mode asked) {
  const HXL3_timer timer("HXL3_idimension_system::move_and_evaluate");
  system_.motion_history.forget();
  system_.mode = asked == HXL3_MOVE_EVAL_RELAXATION ? HXL3_EVALUATE_RELAXATION : HXL3_EVALUATE_STANDARD;
  if (node_lists_.unknown_g_nodes.is_empty()) {
    system_.state = HXL3_driver_state::computed;
    return HXL3_M_AND_E_SUCCEEDED_EXACTLY;
  }
  contradictions_.forget();
  present_step_.begin_history();
  std::unique_ptr<HXL3_drag_session> drag;
  {
    HXL3_model_placement placement(system_, {});
    placement.prepare_curves();
    for (std::size_t i = 0; i < moved.size(); ++i)
      if (const std::optional<HXL3_transform_3d> motion = HXL3_read_motion(matrices ? matrices[i] : nullptr);
          motion && moved[i])
        ask_for(*moved[i]->set_or_self(),
                std::make_shared<HXL3_move_record>(HXL3_move_record{*motion, values ? values[i] : 0.0}));
    placement.start_pass();
    return_to_where_all_held(node_lists_);
    placement.place_simultaneously();
    HXL3_choose_among_solutions(system_, {});
    for (HXL3_g_node* node : moved)
      if (HXL3_set_g_node* set = node ? node->set_or_self()->as_set_g_node() : nullptr;
          set && !set->is_fixed())
        return_to_fixed_members(*set);
    if (!std::ranges::all_of(moved, is_where_asked)) drag = draw_closer(moved, asked);
    if (contradictions_.search(HXL3_kept_state(placement.all_free())) && contradictions_.count_unmet() > 0)
      placement.place_simultaneously();
  }
  if (!contradictions_.is_empty()) find_reasons();
  HXL3_evaluated all;
  judge(all);
  contradictions_.remember();
  system_.was_moved = true;
  const bool is_there = std::ranges::all_of(moved, is_where_asked) ||
                        (drag && drag->dragged().size() == moved.size() && drag->has_arrived());
  const bool is_exact = is_there && std::ranges::all_of(moved, has_radius_asked);
  report(all);
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) {
    if (HXL3_g_node* g = node.as_any_g_node()) g->move_record.reset();
  });
  return is_exact ? HXL3_M_AND_E_SUCCEEDED_EXACTLY : HXL3_M_AND_E_SUCCEEDED;
}
