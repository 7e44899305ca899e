#include "drag/drag_session.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "foundation/strategies.h"
#include "foundation/thresholds.h"
#include "linked/kept_places.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"

namespace {

// Frees dragged geometry and dragged bodies that are fixed, as long as this object lives. Then they are fixed
// again at their new places. Other fixed members of a dragged body stay where they are. If one of them has
// six degrees of freedom, such as a curve, the body can't move at all.
class released_geometry {
 public:
  explicit released_geometry(const std::vector<HXL3_g_node*>& dragged, HXL3_drag_purpose purpose) {
    if (purpose == HXL3_drag_purpose::placement) return;
    for (HXL3_g_node* node : dragged)
      if (!node->as_set_g_node()) release(*node);
    const auto holds_all = [](const HXL3_g_node* member) {
      return member->is_itself_fixed && member->geometry->n_dof() == 6;
    };
    for (HXL3_g_node* node : dragged) {
      HXL3_set_g_node* set = node->as_set_g_node() ? node->as_set_g_node() : node->rigid_set();
      if (set && std::ranges::none_of(set->own_members(), holds_all)) release(*set);
    }
  }
  ~released_geometry() {
    for (HXL3_g_node* node : released_) node->is_itself_fixed = true;
  }
  bool has_any() const { return !released_.empty(); }
  released_geometry(const released_geometry&) = delete;
  released_geometry& operator=(const released_geometry&) = delete;

 private:
  void release(HXL3_g_node& node) {
    if (!node.is_itself_fixed) return;
    node.is_itself_fixed = false;
    released_.push_back(&node);
  }

  std::vector<HXL3_g_node*> released_;
};

// The distance of parallel axes has other equations than that of skew ones. So it is lost if a step has
// turned skew axes parallel, or an axis away from the direction of a sweep. Any other error after a step is
// due to rounding.
bool has_lost_distance(const HXL3_d_node* d) {
  const auto is_axis_or_sweep = [](const HXL3_g_node* end) {
    return end->geometry->has_direction() && !end->geometry->is_plane();
  };
  return (d->is_dimension(HXL3_DISTANCE) || d->is_dimension(HXL3_TANGENT)) &&
         std::ranges::all_of(d->ends(), is_axis_or_sweep) && !d->is_satisfied();
}

}  // namespace

void HXL3_drag_session::take_hold() {
  {
    const released_geometry released(dragged(), purpose_);
    mechanism_.find(dragged(), hand_->axis(), released.has_any());
    mechanism_.add_levels(settings.mode);
  }
  hand_->take_hold(mechanism_);
}

// --- A step ---

// Starts from the present configuration, or from the one that the mechanism had when the hand was there
// before.
void HXL3_drag_session::take_step(const level_listener& announce) {
  if (settings.mode != HXL3_DRAG_MINIMUM_MOVE && !mechanism_.do_all_move())
    announce(mechanism_.add_levels(settings.mode));
  if (moving().bodies.empty()) return;
  if (trail_.is_empty()) trail_.end_step(hand_->target_here(), 0.0, moving());
  const result before = last_;
  const std::size_t steps_before = trail_.step_count(), bodies_before = moving().bodies.size();
  go_to_target(announce);
  const bool goes_on = trail_.step_count() > steps_before && !goes_back_;
  if (goes_on && before.gap <= HXL3_linear_resolution() && has_to_follow_in_parts())
    follow_in_parts(before, bodies_before, announce);
}

// If the moving bodies can't reach the hand, further levels are added.
void HXL3_drag_session::go_to_target(const level_listener& announce) {
  for (;; announce(mechanism_.add_levels(settings.mode))) {
    const released_geometry released(dragged(), purpose_);
    mechanism_.follow_changes_in_super_sets();
    trail_.begin_step(hand_->target(), moving(), mechanism_.size());
    last_ = follow_hand(HXL3_kept_places(moving()));
    if (last_.end != HXL3_step_end::too_few_bodies || mechanism_.do_all_move()) break;
  }
  trail_.end_step(hand_->target(), last_.gap, moving());
}

// The mechanism is drawn to the hand and projected onto its constraints. Then other solution branches are
// tried that may be closer to the hand, or lead back along the trail.
HXL3_drag_session::result HXL3_drag_session::follow_hand(const HXL3_kept_places& start) {
  using branch = std::optional<result> (HXL3_drag_session::*)(const HXL3_kept_places&, const result&);
  static constexpr std::pair<const char*, branch> branches[] = {
      {"drag: off a dead centre", &HXL3_drag_session::leave_dead_centre},
      {"drag: back along the trail", &HXL3_drag_session::go_back},
  };
  const auto have_lost_distance = [this] {
    return std::ranges::any_of(moving().constraints, has_lost_distance);
  };
  result found = HXL3_project_onto_constraints(problem());
  for (int i = 0; i < 3 && found.is_placed() && have_lost_distance(); ++i) {
    found = HXL3_project_onto_constraints(problem());  // with the equations that apply now
    if (!found.is_placed()) start.put_back();
  }
  for (const auto& [name, try_branch] : branches)
    if (const std::optional<result> other = (this->*try_branch)(start, found)) {
      HXL3_note_strategy(name, true);
      found = *other;
    }
  if (!found.is_placed()) return found;

  return_to_start(found.is_determined);

  if (have_lost_distance()) {
    start.put_back();  // the next evaluation would move them, so only the hand moves in this step
    found.gap = trail_.gap_before() + trail_.hand_motion();
  }
  return found;
}

// The freedoms that the hand leaves return the bodies to where they were when the drag began. In maximum
// move, they don't return.
void HXL3_drag_session::return_to_start(bool is_determined) {
  if (settings.mode == HXL3_DRAG_MAXIMUM_MOVE || is_determined) return;
  // A part alone would swing too quickly.
  const bool can_go_all_the_way = settings.mode == HXL3_DRAG_MINIMUM_MOVE &&
                                  purpose_ == HXL3_drag_purpose::user && mechanism_.do_all_move() &&
                                  moving().bodies.size() > 1 && dragged().size() == 1 && !hand_->turns();
  if (can_go_all_the_way && (mechanism_.is_small_assembly() || !mechanism_.supports().empty()))
    return HXL3_approach_start(problem());
  // Other mechanisms only return while the hand comes closer to there. To avoid jumps, the bodies move no
  // farther than the hand, nor than those that follow it. So they may not have arrived yet when the hand is
  // back.
  if (trail_.leads_home(hand_->target()))
    HXL3_slide_home(problem(), std::min(trail_.hand_motion(), trail_.motion_of(moving())), true);
}

// --- Other solution branches ---

// After a hand out of reach, a crank may be at its dead centre, or an arm stretched. Two branches begin
// there. The mechanism takes the one on the side where it was when the drag began.
std::optional<HXL3_drag_session::result> HXL3_drag_session::leave_dead_centre(const HXL3_kept_places& start,
                                                                              const result& found) {
  const double resolution = HXL3_linear_resolution();
  const bool was_in_reach = trail_.gap_before() <= resolution, is_in_reach = found.gap <= resolution;
  if (!found.is_placed() || was_in_reach || !(is_in_reach || trail_.has_rested())) return {};
  const double motion = trail_.motion_of(moving());
  const HXL3_kept_places places(moving());
  start.put_back();
  HXL3_slide_home(problem(), trail_.hand_motion(), false);
  const result other = HXL3_project_onto_constraints(problem());

  const double tolerance = found.end == HXL3_step_end::underway ? trail_.hand_motion() : resolution;
  // A mechanism that has rested must come closer to the hand on the other branch.
  const double largest_gap =
      is_in_reach || motion > resolution ? found.gap + tolerance : found.gap - resolution;
  const double longest_motion = std::max(trail_.longest_motion(mechanism_.size()), motion + tolerance);
  if (other.is_placed() && other.gap <= largest_gap && trail_.motion_of(moving()) <= longest_motion)
    return other;
  places.put_back();
  return {};
}

// When the hand comes back from beyond its reach, a linkage may be in another local minimum of the gap. It
// leaves that along its trail, over several steps. This isn't tried if the hand rotates a body: then the gap
// may be greater because of the rotation alone.
std::optional<HXL3_drag_session::result> HXL3_drag_session::go_back(const HXL3_kept_places& start,
                                                                    const result& found) {
  // A visible gap, in sizes. For an invisible one of 7e-6, the rotor of a pump has gone back by half a turn.
  constexpr double visible = 1e-4;
  const bool went_back = std::exchange(goes_back_, false);
  if (!found.is_placed() || found.gap <= std::max(HXL3_linear_resolution(), visible * mechanism_.size()) ||
      (found.end == HXL3_step_end::underway && !went_back) || hand_->turns() ||
      !trail_.was_nearer(hand_->target(), found.gap))
    return {};
  const HXL3_kept_places minimum(moving());
  start.put_back();
  const std::optional<double> gap = trail_.go_back(hand_->target(), moving(), mechanism_.size());
  if (!gap) {
    minimum.put_back();
    return {};
  }
  const HXL3_kept_places on_trail(moving());
  const result other = HXL3_project_onto_constraints(problem());
  if (other.is_placed() && other.gap < HXL3_drag_trail::clearly_nearer * found.gap) return other;
  on_trail.put_back();
  goes_back_ = true;
  return result{other.is_placed() ? other.end : HXL3_step_end::nearest, *gap};
}

// --- A step in parts ---

namespace {

constexpr double long_step = 0.1;  // of the hand, in sizes of the mechanism

}  // namespace

// A quick hand shall lead to the same place as a slow one. So its step is followed in parts, unless the
// mechanism has gone straight to the hand and nothing has turned: several joints share a rotation differently
// in each step.
bool HXL3_drag_session::has_to_follow_in_parts() const {
  constexpr double straight = 1.2;  // the longest motion of a body, in motions of the hand
  const double hand_motion = trail_.hand_motion();
  const std::vector<HXL3_g_node*>& bodies = moving().bodies;
  // Each part takes long if there are many bodies. Free circles would shrink on the way to a hand out of
  // reach.
  if (purpose_ != HXL3_drag_purpose::user || !last_.is_placed() || HXL3_is_zero_length(hand_motion) ||
      bodies.size() > HXL3_few ||
      std::ranges::any_of(bodies, [](HXL3_g_node* body) { return HXL3_may_have_any_radius(*body); }))
    return false;
  if (hand_motion < long_step * mechanism_.size())
    return last_.end == HXL3_step_end::underway && mechanism_.do_all_move();
  // The other end of a single part on a hinge may go farther than the hand.
  return last_.gap > HXL3_linear_resolution() ||
         (bodies.size() > 1 &&
          (trail_.last_motion(moving()) > straight * hand_motion || trail_.has_turned(moving())));
}

void HXL3_drag_session::follow_in_parts(const result& before, std::size_t bodies_before,
                                        const level_listener& announce) {
  constexpr double part_length = 0.5 * long_step, most_parts = 10.0;
  const released_geometry released(dragged(), purpose_);
  const HXL3_kept_places places(moving());
  const HXL3_drag_trail trail = trail_;
  const result whole = std::exchange(last_, before);
  trail_.undo_step(moving());
  // Bodies that have joined for the whole step rest if a slow hand doesn't need them.
  const std::size_t bodies = moving().bodies.size();
  mechanism_.move_only(bodies_before);

  const double step = trail.hand_motion() / mechanism_.size();
  const bool is_long = step >= long_step;
  const int parts = static_cast<int>(is_long ? std::min(step / part_length, most_parts) : most_parts);
  for (int i = 1; i <= parts; ++i) {
    hand_->stop_at(static_cast<double>(i) / parts);
    go_to_target(announce);
    if (!is_long && last_.end != HXL3_step_end::nearest) break;
  }
  // Close to a dead centre, a crank moves far for a short step of the hand, and the projection stops on its
  // way. If the parts of the step reach the hand, there was no jump. But along a flat wedge they would lead
  // too far, so the whole motion is limited.
  const bool is_reached = last_.end == HXL3_step_end::nearest && last_.gap <= HXL3_linear_resolution();
  if (is_long || (is_reached && trail.last_motion(moving()) <= trail.longest_swing(mechanism_.size())))
    return HXL3_note_strategy("drag: in parts", true);
  hand_->stop_at(1.0);
  mechanism_.move_only(bodies);
  places.put_back();
  trail_ = trail;
  last_ = whole;
}
