#include <algorithm>

#include "drag/drag_session.h"
#include "drag/hand.h"
#include "driver/idimension_system.h"
#include "driver/model_placement.h"
#include "foundation/read_motion.h"
#include "foundation/undoable.h"
#include "judge/contradictions.h"
#include "linked/linked_nodes.h"
#include "linked/trial.h"
#include "model/copy_geometry.h"
#include "model/relations.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"

// Evaluates the model from the places that the application asks for some of the geometry. It takes the steps
// of HXL3_model_placement in an order of its own, and not the stages of HXL3_evaluation::run.

namespace {

// Its fixed members leave the set no other place.
bool is_held_by_members(HXL3_set_g_node& set) {
  return set.is_fixed() && std::ranges::any_of(set.own_members(), [](const HXL3_g_node* member) {
           return member->is_itself_fixed;
         });
}

bool are_equal(const HXL3_transform_3d& a, const HXL3_transform_3d& b) {
  return (a * b.inverse()).is_identity();
}

// The places that the application asks for. Evaluation steps start from there as long as this lives.
class asked_places {
 public:
  explicit asked_places(HXL3_node_lists& lists) : lists_(lists) {}
  ~asked_places() {  // also those that points of flexible curves have taken over
    HXL3_for_each_g_node(lists_, [](HXL3_basic_g_node& node) {
      if (HXL3_g_node* g = node.as_any_g_node()) g->move_record.reset();
    });
  }
  asked_places(const asked_places&) = delete;
  asked_places& operator=(const asked_places&) = delete;

  void add(HXL3_g_node& body, const HXL3_move_record& place) {
    HXL3_set_g_node* const set = body.as_set_g_node();
    if (set && is_held_by_members(*set)) return;
    agree_ &= !body.move_record || are_equal(body.move_record->transform, place.transform);
    body.move_record = std::make_shared<HXL3_move_record>(place);
    if (set)
      for (HXL3_si_node& entry : set->member_list)
        if (!entry.member.is_itself_fixed || set->is_fixed()) entry.member.move_record = body.move_record;
  }
  // False if members of a rigid set were given different motions. The last one counts then.
  bool agree() const { return agree_; }

 private:
  HXL3_node_lists& lists_;
  bool agree_ = true;
};

// A rigid set can't go to the asked place if a fixed member would have to move. Then all of it returns.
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
  return are_equal(node->move_record->transform, node->geometry->current_transform());
}

bool has_radius_asked(const HXL3_g_node* node) {
  return node && node->move_record &&
         (!node->geometry->has_radius() ||
          HXL3_equal_lengths(node->geometry->current_value(), node->move_record->radius_change));
}

// Connected components that the asked places have torn apart begin where they were before, so that no body
// moves without need. draw_closer then moves them towards the asked places.
void return_to_where_all_held(const HXL3_node_lists& lists) {
  for (const HXL3_linked_nodes& each : HXL3_find_connected_components(lists)) {
    if (std::ranges::all_of(each.constraints, &HXL3_v_node::is_satisfied)) continue;
    HXL3_trial back(each.as_bodies());
    back.before.places.undo_step();
    back.keep(std::ranges::all_of(each.constraints, &HXL3_v_node::is_satisfied));
  }
}

bool lacks_asked_radius(HXL3_g_node* node) {
  return node && node->move_record && !has_radius_asked(node) && HXL3_may_have_any_radius(*node);
}

// Gives geometry its asked radius, at the asked place or else where it is, if all other geometry can follow.
void take_radii(std::span<HXL3_g_node* const> moved, HXL3_model_placement& placement) {
  const HXL3_linked_bodies all = placement.all_free();
  const auto is_moved = [moved](HXL3_basic_g_node& node) {
    return std::ranges::find(moved, node.as_any_g_node()) != moved.end();
  };
  for (const bool is_at_place : {true, false}) {
    HXL3_trial resized(all);
    if (is_at_place)
      placement.start_pass();
    else
      for (HXL3_g_node* node : moved)
        if (lacks_asked_radius(node)) node->apply_asked_radius();
    placement.place_simultaneously(is_moved);
    if (resized.keep(all.hold() && std::ranges::none_of(moved, lacks_asked_radius))) return;
  }
}

// Drags the geometry as near to its asked places as the constraints allow, and moves other bodies with it.
// Null when all of it is fixed.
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
  asked_places places(node_lists_);
  std::unique_ptr<HXL3_drag_session> drag;
  {
    HXL3_model_placement placement(system_, {});
    placement.prepare_curves();
    for (std::size_t i = 0; i < moved.size(); ++i)
      if (const std::optional<HXL3_transform_3d> motion = HXL3_read_motion(matrices ? matrices[i] : nullptr);
          motion && moved[i])
        places.add(*moved[i]->set_or_self(), {*motion, values ? values[i] : 0.0});
    placement.start_pass();
    return_to_where_all_held(node_lists_);
    placement.place_simultaneously();
    HXL3_choose_among_solutions(system_, {});
    if (std::ranges::any_of(moved, lacks_asked_radius)) take_radii(moved, placement);
    for (HXL3_g_node* node : moved)
      if (HXL3_set_g_node* set = node ? node->set_or_self()->as_set_g_node() : nullptr;
          set && !set->is_fixed())
        return_to_fixed_members(*set);
    if (!std::ranges::all_of(moved, is_where_asked)) drag = draw_closer(moved, asked);
    if (contradictions_.search(HXL3_kept_state(placement.all_free())) &&
        contradictions_.count_unsatisfied() > 0)
      placement.place_simultaneously();
  }
  if (!contradictions_.is_empty()) find_reasons();
  HXL3_evaluated all;
  judge(all);
  contradictions_.remember();
  system_.was_moved = true;
  const bool is_there = std::ranges::all_of(moved, is_where_asked) ||
                        (drag && drag->dragged().size() == moved.size() && drag->has_arrived());
  const bool is_exact = is_there && places.agree() && std::ranges::all_of(moved, has_radius_asked);
  report(all);
  return is_exact ? HXL3_M_AND_E_SUCCEEDED_EXACTLY : HXL3_M_AND_E_SUCCEEDED;
}
