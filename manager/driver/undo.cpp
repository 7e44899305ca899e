#include <unordered_set>
#include <utility>
#include <vector>

#include "driver/idimension_system.h"
#include "foundation/undoable.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "nodes/spline_g_node.h"

namespace {

// In an undo, a body stays if some of its geometry was fixed since the first undone step. Once it is free
// again, another undo moves it with the other bodies. A body whose geometry was fixed before returns: the
// application may have dragged it, or it has turned about a fixed member.
class staying_geometry {
 public:
  staying_geometry(HXL3_node_lists& lists, std::int32_t first_undone) {
    HXL3_for_each_g_node(lists, [&](HXL3_basic_g_node& node) {
      HXL3_g_node* const g = node.as_any_g_node();
      if (!g || g->rigid_set()) return;
      bool stays = false;
      HXL3_for_each_in_body(*g, [&](const HXL3_g_node& each) {
        stays |= each.is_itself_fixed && each.step_when_fixed >= first_undone;
      });
      if (!stays) return;
      HXL3_for_each_in_body(*g, [this](HXL3_g_node& each) { places_.emplace_back(&each, *each.geometry); });
    });
  }
  void put_back() const {
    for (const auto& [node, place] : places_) static_cast<HXL3_undoable_transform&>(*node->geometry) = place;
  }

 private:
  std::vector<std::pair<HXL3_g_node*, HXL3_undoable_transform>> places_;
};

// A second undo takes back the first.
HXL3_driver_state after_undo(HXL3_driver_state state) {
  switch (state) {
    case HXL3_driver_state::computed: return HXL3_driver_state::undone;
    case HXL3_driver_state::undone: return HXL3_driver_state::computed;
    case HXL3_driver_state::drag_undone: return HXL3_driver_state::dragged;
    default: return HXL3_driver_state::drag_undone;
  }
}

}  // namespace

// After an undo, the statuses of the last evaluation count again until the next one has found its own.
// Without any geometry there is nothing to evaluate, and the model stays undone.
void HXL3_evaluation::begin_step() {
  if (!present_step_.was_undone() || has_nothing_to_place()) return present_step_.open();
  present_step_.open_after_undo(node_lists_);
  swap_statuses(HXL3_UNDO_TO_INITIAL);
  if (system_.stays_undone()) system_.state = after_undo(system_.state);
}

void HXL3_evaluation::undo_evaluation(HXL3_undo_mode undo_mode) {
  if (system_.stays_undone() && undo_mode == HXL3_UNDO_TO_PREVIOUS) return;
  if (undo_mode == HXL3_UNDO_TO_PREVIOUS && system_.drag.undo_step()) return;
  system_.building.update_cache();
  present_step_.bring_all(node_lists_);
  const staying_geometry staying(node_lists_, present_step_.first_undone(undo_mode));
  const auto undo_all = [&](auto undo) {
    HXL3_for_each_g_node(node_lists_, undo);
    staying.put_back();
    HXL3_for_each_v_node(node_lists_, undo);
  };
  std::unordered_set<const HXL3_d_node*> held;
  for (const HXL3_d_node& d : node_lists_.d_nodes)
    if (!d.between_known && d.is_satisfied()) held.insert(&d);
  switch (undo_mode) {
    case HXL3_UNDO_TO_INITIAL:
      undo_all([](auto& node) { node.undo_to_initial(); });
      swap_statuses(HXL3_UNDO_TO_INITIAL);
      present_step_.note_undo();
      system_.state = after_undo(system_.state);
      break;
    case HXL3_UNDO_TO_PREVIOUS: undo_all([](auto& node) { node.undo_to_previous(); }); break;
  }
  // The shape of these follows other geometry.
  HXL3_for_each_g_node(node_lists_, [](HXL3_basic_g_node& node) {
    HXL3_g_node* g = node.as_g_node();
    if (g && (g->is_first_of_dependence() || g->is_spline_g_node())) g->rebuild_geometry();
  });
  // A constraint that the undo leaves unsatisfied counts as a new one: its value isn't wrong.
  for (HXL3_d_node& d : node_lists_.d_nodes)
    if (!d.between_known) d.was_satisfied = d.is_satisfied() || (d.was_satisfied && !held.contains(&d));
  // An undo doesn't restore values, so a constraint needn't be satisfied any more.
  HXL3_for_each_v_node(node_lists_, [](HXL3_v_node& v) {
    if (v.reported.current == HXL3_D_SOLVED && !v.is_satisfied()) v.reported.current = HXL3_D_UNKNOWN;
  });
  report_all(undo_mode);
  system_.last_solution.lose_track_of_changes();
  if (!system_.drag.goes_on()) system_.motion_history.forget();
}

void HXL3_evaluation::swap_statuses(HXL3_undo_mode which) {
  HXL3_for_each_g_node(node_lists_, [which](HXL3_basic_g_node& node) { node.swap_status(which); });
  const auto swap = [which](HXL3_v_node& node) {
    if (!node.between_known) node.reported.swap(which);
  };
  HXL3_for_each_v_node(node_lists_, swap);
}
