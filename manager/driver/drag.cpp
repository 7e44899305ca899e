#include <algorithm>
#include <optional>

#include "drag/drag_session.h"
#include "drag/hand.h"
#include "driver/idimension_system.h"
#include "driver/present_step.h"
#include "foundation/read_motion.h"
#include "nodes/each_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "nodes/spline_g_node.h"
#include "order/construction_plan.h"

namespace {

bool is_finite(const HXL3_vec_3d& v) {
  return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

std::optional<HXL3_ray_3d> read_ray(const double* point, const double* direction) {
  if (!point || !direction) return {};
  const HXL3_vec_3d from{point[0], point[1], point[2]}, along{direction[0], direction[1], direction[2]};
  if (!is_finite(from) || !is_finite(along) || length(along) == 0.0) return {};
  return HXL3_ray_3d(from, unit(along));
}

// Surfaces have no place by which they could be held, nor have the application's curves.
bool follows_ray(const HXL3_g_node* node) {
  return !node->geometry->is_surface() && node->type != HXL3_g_node_type::parametric_curve;
}

const HXL3_spline_g_node* as_flexible(HXL3_g_node* node) {
  const HXL3_spline_g_node* spline = node->as_spline_g_node();
  return spline && spline->is_shape_driven() ? spline : nullptr;
}
// A flexible curve is dragged by the points that shape it, all in the same way.
std::vector<HXL3_g_node*> with_points_of_curves(HXL3_g_node_span nodes) {
  std::vector<HXL3_g_node*> all;
  const auto add = [&all](HXL3_g_node* node) {
    if (std::ranges::find(all, node) == all.end()) all.push_back(node);
  };
  for (HXL3_g_node* node : nodes)
    if (const HXL3_spline_g_node* curve = as_flexible(node))
      std::ranges::for_each(curve->shaping_points(), add);
    else
      add(node);
  return all;
}

bool can_be_dragged(HXL3_g_node_span nodes) {
  return !nodes.empty() && std::ranges::none_of(nodes, [](const HXL3_g_node* node) { return !node; });
}

}  // namespace

HXL3_drag::HXL3_drag(HXL3_idimension_system& system) : HXL3_driver_part(system) {}
HXL3_drag::~HXL3_drag() = default;

// --- What the application asks for ---

HXL3_solve_type HXL3_drag::dynamic_evaluate(HXL3_g_node_span dragged, const double (*matrix)[4],
                                            HXL3_drag_result* result, HXL3_drag_transformation transformation,
                                            HXL3_drag_mode drag_mode, HXL3_drag_option option) {
  const HXL3_timer timer("HXL3_idimension_system::dynamic_evaluate");
  if (!result) return HXL3_FULL;
  *result = HXL3_DRAG_FAILED;
  const std::optional<HXL3_transform_3d> motion = HXL3_read_motion(matrix);
  if (!motion || !can_be_dragged(dragged)) return refuse();

  // The axis of a rotation is only listed with what turns about it.
  const bool has_axis = transformation == HXL3_DT_AXIAL_ROTATION && dragged.size() == 2 &&
                        dragged.back()->geometry->has_declared_direction();
  return take_step(HXL3_hold_by_motion(with_points_of_curves(dragged.first(dragged.size() - has_axis)),
                                       *motion, has_axis ? dragged.back() : nullptr),
                   {drag_mode, option}, *result);
}

HXL3_solve_type HXL3_drag::dynamic_evaluate(HXL3_g_node_span dragged, const double* point,
                                            const double* direction, HXL3_drag_result* result,
                                            HXL3_drag_mode drag_mode, HXL3_drag_option option) {
  const HXL3_timer timer("HXL3_idimension_system::dynamic_evaluate");
  if (!result) return HXL3_FULL;
  *result = HXL3_DRAG_FAILED;
  const std::optional<HXL3_ray_3d> ray = read_ray(point, direction);
  if (!ray || !can_be_dragged(dragged) || !follows_ray(dragged.front())) return refuse();

  std::vector<HXL3_g_node*> following;
  std::ranges::copy_if(dragged, std::back_inserter(following), follows_ray);
  return take_step(
      HXL3_hold_by_ray(with_points_of_curves(following), *ray, as_flexible(following.front()) != nullptr),
      {drag_mode, option}, *result);
}

// --- A step ---

namespace {

// Whether the node, a dimension on it or its rigid set was not solved.
bool has_bad_status(const HXL3_g_node& node) {
  const auto is_bad = [](auto status, auto first, auto last) { return status >= first && status <= last; };
  if (is_bad(node.status.current, HXL3_G_OVER_DEFINED, HXL3_G_NOT_CHANGED)) return true;
  for (const HXL3_h_node& half : node.h_nodes)
    if (const HXL3_d_node_status status = half.d_node().reported.current;
        status == HXL3_D_NOT_SOLVED || is_bad(status, HXL3_D_OVER_DEFINED, HXL3_D_NOT_CHANGED))
      return true;
  const HXL3_set_g_node* set = node.rigid_set();
  return set && has_bad_status(*set);
}

// Reads what the application has changed.
void read_again(const HXL3_linked_bodies& moving) {
  HXL3_for_each_moving(moving, [](HXL3_g_node& node) { node.update_dependants(); });
  for (HXL3_d_node* d : moving.constraints) d->update_from_application();
  for (HXL3_variable_g_node* variable : moving.variables) variable->update_dependants();
}

}  // namespace

HXL3_solve_type HXL3_drag::take_step(std::unique_ptr<HXL3_hand> hand, const HXL3_drag_settings& settings,
                                     HXL3_drag_result& result) {
  // An undo to where the drag began also takes back the evaluation in its first step.
  const bool goes_on = session_ && !present_step_.was_undone() && session_->goes_on_with(*hand);
  const bool is_increment = goes_on && session_->settings == settings;
  HXL3_evaluated found;
  if (goes_on)
    go_on();
  else
    found = begin(std::move(hand), settings);
  session_->settings = settings;
  session_->take_step([&](const HXL3_linked_bodies& joining) {
    if (goes_on) read_again(joining);
    open_step(joining);
  });
  const bool has_arrived = session_->has_arrived();
  if (goes_on) {
    output();
  } else {
    found.moved.add(session_->moving());
    system_.evaluation.report(found);
  }
  system_.state = HXL3_driver_state::dragged;

  const bool is_bad = session_->has_contradiction() || has_bad_status(*session_->dragged().front());
  if (!is_bad && (has_arrived || settings.option != HXL3_DRAG_SPECIFIC)) result = HXL3_DRAG_SUCCEEDED;
  return is_increment ? HXL3_INCREMENTAL : HXL3_FULL;
}

// Nothing moves, but this counts as a step: an undo after the failed call takes back no earlier step.
HXL3_solve_type HXL3_drag::refuse() {
  if (system_.stays_undone()) return HXL3_FULL;
  present_step_.open();
  is_by_hand_alone_ = false;
  return HXL3_FULL;
}

// The evaluation and the first step are undone as one, and reported as one.
HXL3_evaluated HXL3_drag::begin(std::unique_ptr<HXL3_hand> hand, const HXL3_drag_settings& settings) {
  system_.building.update_cache();
  system_.chirality.mirror_places.clear();
  present_step_.begin_history();
  end();
  HXL3_evaluated found = system_.evaluation.run({.begins_drag = true});
  session_ = std::make_unique<HXL3_drag_session>(std::move(hand), settings);
  is_by_hand_alone_ = !found.is_whole_model && found.moved.bodies.empty() && found.judged.empty();
  for (HXL3_g_node* node : session_->dragged()) present_step_.bring_body(*node->set_or_self());
  session_->take_hold();
  open_step(session_->moving());
  return found;
}

void HXL3_drag::open_step(const HXL3_linked_bodies& moving) {
  HXL3_for_each_moving(moving, [this](HXL3_g_node& node) { present_step_.bring(node); });
  for (HXL3_d_node* d : moving.constraints) present_step_.bring(*d);
  for (HXL3_variable_g_node* variable : moving.variables) present_step_.bring(*variable);
}

void HXL3_drag::go_on() {
  session_->follow_changes_at_rest();
  read_again(session_->moving());
  present_step_.open();
  is_by_hand_alone_ = true;
  open_step(session_->moving());
}

void HXL3_drag::output() {
  system_.evaluation.report_moved(session_->moving());
  system_.output_statistics();
}

// Without an evaluation in the step, no statuses have to be restored.
bool HXL3_drag::undo_step() {
  if (system_.state != HXL3_driver_state::dragged || !session_ || !is_by_hand_alone_ ||
      node_lists_.seen.has_geometry(HXL3_kinds_seen::evaluated))
    return false;
  const auto undo = [this](auto& node) {
    present_step_.bring(node);
    node.undo_to_previous();
  };
  const HXL3_linked_bodies& moving = session_->moving();
  HXL3_for_each_moving(moving, undo);
  for (HXL3_d_node* d : moving.constraints) undo(*d);
  for (HXL3_variable_g_node* variable : moving.variables) undo(*variable);
  output();
  return true;
}

// --- Its end ---

// After a drag, all constraints are satisfied but those that have changed since. So the next evaluation or
// drag only places the bodies that depend on these, and only judges the connected components of the moved
// bodies anew.
void HXL3_drag::end() {
  const std::unique_ptr<HXL3_drag_session> ended = close();
  if (!ended || system_.state != HXL3_driver_state::dragged) return;
  HXL3_linked_bodies unchanged = ended->moving();
  unchanged.variables.clear();  // these are evaluated anew
  for (HXL3_v_node* changed : node_lists_.changes.constraints())
    std::erase(unchanged.constraints, changed->as_d_node());
  if (ended->has_contradiction() || !unchanged.hold() ||
      !std::ranges::all_of(ended->dragged(), [](HXL3_g_node* node) { return HXL3_free_body_of(*node); }) ||
      !system_.last_solution.is_plan_valid(HXL3_driver_state::computed))
    return;
  system_.state = HXL3_driver_state::computed;
  system_.last_solution.note_changed_freedoms(ended->moving().bodies);
}

void HXL3_drag::forget() { close(); }

std::unique_ptr<HXL3_drag_session> HXL3_drag::close() {
  if (session_ && system_.state == HXL3_driver_state::dragged)
    system_.motion_history.record_drag(session_->moving().bodies);
  return std::move(session_);
}
