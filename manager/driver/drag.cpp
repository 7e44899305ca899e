#include <algorithm>
#include <optional>

#include "drag/drag_explicit_data.h"
#include "drag/drag_ray_data.h"
#include "drag/dragged_geometry.h"
#include "drag/rigid_motion.h"
#include "driver/idimension_system.h"
#include "driver/present_step.h"
#include "nodes/each_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "nodes/spline_g_node.h"
#include "order/construction_plan.h"

// A drag, step by step. The first call evaluates the model, and finds out what hangs on the dragged geometry.
// In every call that then goes where the hand is, as far as it can, and the application hears what has moved.
// Calls that go on with a drag leave everything else alone, however large the model is.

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

// A curve that follows points goes where these are taken, all in the same way.
const HXL3_spline_g_node* as_flexible(HXL3_g_node* node) {
  const HXL3_spline_g_node* spline = node->as_spline_g_node();
  return spline && spline->is_shape_driven() ? spline : nullptr;
}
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
  if (!motion || !can_be_dragged(dragged)) return refuse_drag();

  // The axis of a rotation is only listed with what turns about it.
  const bool has_axis = transformation == HXL3_DT_AXIAL_ROTATION && dragged.size() == 2 &&
                        dragged.back()->geometry->has_direction();
  auto asked = std::make_unique<HXL3_drag_explicit_data>(
      with_points_of_curves(dragged.first(dragged.size() - has_axis)), HXL3_drag_settings{drag_mode, option});
  asked->motion = *motion;
  if (has_axis) asked->axis = dragged.back();
  return drag(std::move(asked), *result);
}

HXL3_solve_type HXL3_drag::dynamic_evaluate(HXL3_g_node_span dragged, const double* point,
                                            const double* direction, HXL3_drag_result* result,
                                            HXL3_drag_mode drag_mode, HXL3_drag_option option) {
  const HXL3_timer timer("HXL3_idimension_system::dynamic_evaluate");
  if (!result) return HXL3_FULL;
  *result = HXL3_DRAG_FAILED;
  const std::optional<HXL3_ray_3d> ray = read_ray(point, direction);
  if (!ray || !can_be_dragged(dragged) || !follows_ray(dragged.front())) return refuse_drag();

  std::vector<HXL3_g_node*> following;
  std::ranges::copy_if(dragged, std::back_inserter(following), follows_ray);
  auto asked = std::make_unique<HXL3_drag_ray_data>(with_points_of_curves(following),
                                                    HXL3_drag_settings{drag_mode, option});
  asked->ray = *ray;
  asked->is_beside = as_flexible(following.front()) != nullptr;
  return drag(std::move(asked), *result);
}

// --- A step ---

namespace {

// What the application has changed counts from now on.
void read_again(const HXL3_linked_bodies& moving) {
  HXL3_for_each_moving(moving, [](HXL3_g_node& node) { node.update_dependants(); });
  for (HXL3_d_node* d : moving.constraints) d->update_from_application();
}

}  // namespace

HXL3_solve_type HXL3_drag::drag(std::unique_ptr<HXL3_drag_data> asked, HXL3_drag_result& result) {
  const bool goes_on = drag_data_ && drag_data_->goes_on_with(*asked);
  const HXL3_drag_settings settings = asked->settings;
  const bool is_increment = goes_on && drag_data_->settings == settings;
  HXL3_evaluated found;
  if (goes_on)
    continue_drag();
  else
    found = begin_drag(std::move(asked));
  system_.way_back.forget();
  drag_data_->settings = settings;
  drag_data_->follow_hand();
  for (;;) {
    const HXL3_linked_bodies more = drag_data_->take_more();
    if (more.bodies.empty()) break;
    if (goes_on) read_again(more);
    open_step(more);
    drag_data_->follow_hand();
  }
  const bool has_arrived = drag_data_->has_arrived();
  if (goes_on) {
    output_drag();
  } else {
    found.moved.add(drag_data_->moving());
    const auto& numbers = drag_data_->variables();
    found.moved.numbers.insert(found.moved.numbers.end(), numbers.begin(), numbers.end());
    system_.evaluation.report(found);
  }
  system_.state = HXL3_driver_state::dragged;

  const bool has_to_arrive = drag_data_->settings.option == HXL3_DRAG_SPECIFIC;
  const bool is_bad = drag_data_->has_contradiction() || HXL3_has_bad_status(*drag_data_->dragged().front());
  if (!is_bad && (has_arrived || !has_to_arrive)) result = HXL3_DRAG_SUCCEEDED;
  return is_increment ? HXL3_INCREMENTAL : HXL3_FULL;
}

// Nothing moves. But it is a step, too: who undoes what has failed takes back nothing else.
HXL3_solve_type HXL3_drag::refuse_drag() {
  if (system_.stays_undone()) return HXL3_FULL;
  present_step_.open();
  if (drag_data_) drag_data_->is_by_hand_alone = false;
  return HXL3_FULL;
}

// The evaluation and the first step are undone as one, and told as one.
HXL3_evaluated HXL3_drag::begin_drag(std::unique_ptr<HXL3_drag_data> asked) {
  system_.building.update_cache();
  system_.chirality.mirror_places.clear();
  present_step_.begin_history();
  end();
  HXL3_evaluated found = system_.evaluation.run({});
  drag_data_ = std::move(asked);
  drag_data_->is_by_hand_alone = !found.is_whole_model && found.moved.bodies.empty() && found.judged.empty();
  for (HXL3_g_node* node : drag_data_->dragged()) present_step_.bring_body(*node->set_or_self());
  drag_data_->take_hold();
  open_step(drag_data_->moving());
  return found;
}

void HXL3_drag::open_step(const HXL3_linked_bodies& moving) {
  HXL3_for_each_moving(moving, [this](HXL3_g_node& node) { present_step_.bring(node); });
  for (HXL3_d_node* d : moving.constraints) present_step_.bring(*d);
  for (HXL3_variable_g_node* variable : drag_data_->variables()) present_step_.bring(*variable);
}

void HXL3_drag::continue_drag() {
  drag_data_->take_what_has_changed();
  const HXL3_linked_bodies& moving = drag_data_->moving();
  read_again(moving);
  for (HXL3_variable_g_node* variable : drag_data_->variables()) variable->update_dependants();

  drag_data_->is_by_hand_alone = !system_.evaluation.begin_step();
  if (!drag_data_->is_by_hand_alone) system_.evaluation.report_all(HXL3_UNDO_TO_PREVIOUS);
  open_step(moving);
}

void HXL3_drag::output_drag() {
  const HXL3_linked_bodies& moving = drag_data_->moving();
  system_.evaluation.report_moved(moving);
  for (HXL3_variable_g_node* variable : drag_data_->variables()) variable->output_to_application();
  system_.output_statistics();
}

// Statuses stay as they are while a hand alone moves anything.
bool HXL3_drag::undo_step() {
  if (system_.state != HXL3_driver_state::dragged || !drag_data_ || !drag_data_->is_by_hand_alone ||
      node_lists_.seen.has_geometry(HXL3_kinds_seen::evaluated))
    return false;
  const auto undo = [this](auto& node) {
    present_step_.bring(node);
    node.undo_to_previous();
  };
  const HXL3_linked_bodies& moving = drag_data_->moving();
  HXL3_for_each_moving(moving, undo);
  for (HXL3_d_node* d : moving.constraints) undo(*d);
  for (HXL3_variable_g_node* variable : drag_data_->variables()) undo(*variable);
  output_drag();
  return true;
}

// --- Its end ---

// All constraints hold where a drag has led, but for those that have changed since, and what it hasn't moved
// stands where it did. So nothing else is placed for the next evaluation or drag, and only what hangs
// together with what has moved is judged anew.
void HXL3_drag::end() {
  const std::unique_ptr<HXL3_drag_data> ended = std::move(drag_data_);
  if (!ended || system_.state != HXL3_driver_state::dragged) return;
  HXL3_linked_bodies unchanged = ended->moving();
  for (HXL3_v_node* changed : node_lists_.changes.constraints())
    std::erase(unchanged.constraints, changed->as_d_node());
  if (ended->has_contradiction() || !unchanged.hold() ||
      !std::ranges::all_of(ended->dragged(), [](HXL3_g_node* node) { return HXL3_free_body_of(*node); }) ||
      !system_.last_solution.is_rest_known(HXL3_driver_state::computed))
    return;
  system_.state = HXL3_driver_state::computed;
  system_.last_solution.judge_later(ended->moving().bodies);
}

void HXL3_drag::forget() { drag_data_.reset(); }
