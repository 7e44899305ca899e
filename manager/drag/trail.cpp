/*
 * Keeps the path of a drag as a list of steps, each with the place of the hand, the gap left, the
 * values of variables and the change of each body since its start, so that bodies can return to an
 * earlier step. begin_step drops what has been undone and may already go back along the path;
 * end_step appends the outcome. Steps taken back but not yet dropped are counted in taken_back_
 * until end_step removes them. Changes match bodies by index, so new bodies may only join at the
 * end of their list.
 */
#include "drag/trail.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/strategies.h"
#include "linked/body_places.h"
#include "linked/linked_bodies.h"
#include "nodes/g_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "numeric/dependent_geometries.h"

namespace {

// The root of the summed squares over all points of the hand: two points that move by 3 and 4 are
// 5 apart.
double apart(const HXL3_drag_trail::hand& a, const HXL3_drag_trail::hand& b) {
  double sum = 0.0;
  for (std::size_t i = 0; i < a.size(); ++i) sum += dot(a[i] - b[i], a[i] - b[i]);
  return std::sqrt(sum);
}

// From the straight line between a and b.
double distance_from_segment(const HXL3_drag_trail::hand& a, const HXL3_drag_trail::hand& b,
                             const HXL3_drag_trail::hand& place) {
  double along = 0.0, whole = 0.0;
  for (std::size_t i = 0; i < a.size(); ++i) {
    along += dot(b[i] - a[i], place[i] - a[i]);
    whole += dot(b[i] - a[i], b[i] - a[i]);
  }
  // Where a and b coincide, `whole` is 0 and a itself is nearest. The clamp keeps places beyond an
  // end at that end.
  const double part = whole > 0.0 ? std::clamp(along / whole, 0.0, 1.0) : 0.0;
  HXL3_drag_trail::hand nearest = a;
  for (std::size_t i = 0; i < a.size(); ++i) nearest[i] += part * (b[i] - a[i]);
  return apart(nearest, place);
}

// Of all points of the bodies.
double longest_displacement(const HXL3_linked_bodies& moving, auto motion_of) {
  double greatest = 0.0;
  for (std::size_t i = 0; i < moving.bodies.size(); ++i)
    greatest = std::max(greatest, HXL3_body_places(*moving.bodies[i]).longest_displacement(motion_of(i)));
  return greatest;
}

}  // namespace

// An upper bound for the gap if the bodies went back to this step: 0.5 left then, and a hand that
// is now 2 away from there, give 2.5.
double HXL3_drag_trail::step::gap_to(const hand& now) const { return gap + apart(at, now); }

void HXL3_drag_trail::step::add_new(const HXL3_linked_bodies& moving) {
  // Entries that exist stay. A body that joins late gets its present place in older steps, too, so
  // going back to them returns it to where it joined.
  for (std::size_t i = changes.size(); i < moving.bodies.size(); ++i) {
    const HXL3_geometry& geometry = *moving.bodies[i]->geometry;
    changes.push_back({geometry.motion_since_start(), geometry.growth_since_start()});
  }
}

HXL3_geometry_change HXL3_drag_trail::step::change_to(std::size_t i, const HXL3_g_node& body) const {
  // The inverse acts first: it takes the body from its present place to its start, and the
  // recorded motion leads on from there.
  return {changes[i].motion * body.geometry->motion_since_start().inverse(),
          changes[i].value - body.geometry->growth_since_start()};
}

double HXL3_drag_trail::step::displacement_to(const HXL3_linked_bodies& moving) const {
  return longest_displacement(moving, [&](std::size_t i) { return change_to(i, *moving.bodies[i]).motion; });
}

double HXL3_drag_trail::displacement_between(const step& a, const step& b, const HXL3_linked_bodies& moving) {
  return longest_displacement(moving, [&](std::size_t i) {
    const HXL3_transform_3d now = moving.bodies[i]->geometry->motion_since_start();
    // A point goes back to its start, then by b, and back by a. Rigid motions keep lengths, so it
    // is displaced by just the distance between its places in a and b.
    return now * a.changes[i].motion.inverse() * b.changes[i].motion * now.inverse();  // as seen from here
  });
}

void HXL3_drag_trail::step::restore(const HXL3_linked_bodies& moving) const {
  // Only end_step records values, so the variables need the same order and number as then.
  for (std::size_t i = 0; i < moving.variables.size(); ++i) moving.variables[i]->set_value(values[i]);
  for (std::size_t i = 0; i < moving.bodies.size(); ++i) {
    const HXL3_geometry_change change = change_to(i, *moving.bodies[i]);
    moving.bodies[i]->apply_motion(change.motion, change.value);
  }
  HXL3_let_members_follow(moving.bodies);
  HXL3_update_dependent_geometries(moving.constraints);
}

bool HXL3_drag_trail::leads_home(const hand& now) const {
  return apart(steps_.front().at, now) < apart(steps_.front().at, steps_.back().at);
}

HXL3_transform_3d HXL3_drag_trail::motion_home(std::size_t i, const HXL3_g_node& body) const {
  // A body that has joined since the last begin_step has no entry yet, and stays where it is.
  return i < steps_.front().changes.size() ? steps_.front().change_to(i, body).motion : HXL3_transform_3d();
}

double HXL3_drag_trail::longest_motion(double size) const {
  // With a size of 100, a hand that moves by 1 allows 1 + 10 = 11, and one that moves by 0.01
  // still 1.01.
  return hand_motion_ + std::sqrt(size * hand_motion_);
}

void HXL3_drag_trail::end_step(hand now, double gap, const HXL3_linked_bodies& moving) {
  forget_last(std::exchange(taken_back_, 0));
  // A hand that hasn't moved replaces its last step, so neighbouring steps differ in place.
  if (!steps_.empty() && apart(steps_.back().at, now) == 0.0) steps_.pop_back();
  steps_.push_back({std::move(now), gap});
  for (const HXL3_variable_g_node* variable : moving.variables)
    steps_.back().values.push_back(variable->value());
  steps_.back().add_new(moving);
  thin_out();
}

void HXL3_drag_trail::undo_step(const HXL3_linked_bodies& moving) {
  // Needs at least two steps, as the one before becomes the last and is restored.
  forget_last(1);
  steps_.back().restore(moving);
}

double HXL3_drag_trail::last_motion(const HXL3_linked_bodies& moving) const {
  return steps_[steps_.size() - 2].displacement_to(moving);
}

bool HXL3_drag_trail::has_turned(const HXL3_linked_bodies& moving) const {
  const step& before = steps_[steps_.size() - 2];
  for (std::size_t i = 0; i < moving.bodies.size(); ++i) {
    const HXL3_transform_3d motion = before.change_to(i, *moving.bodies[i]).motion;
    // The bars of a drawing are distances between points. One turns if the hand draws a second point along.
    const bool is_drawn_along = i > 0 && moving.bodies[i]->geometry->n_rotation_dof() == 0;
    if (!motion.rotation_is_identity() || (is_drawn_along && !motion.is_identity())) return true;
  }
  return false;
}

bool HXL3_drag_trail::has_rested() const {
  if (steps_.size() < 2) return false;
  const step &last = steps_.back(), &before = steps_[steps_.size() - 2];
  // Bodies that only one of both steps knows are passed over.
  for (std::size_t i = 0; i < std::min(last.changes.size(), before.changes.size()); ++i)
    if (!(last.changes[i].motion * before.changes[i].motion.inverse()).is_identity()) return false;
  return true;
}

void HXL3_drag_trail::start_from_last(const hand& now) {
  hand_motion_ = apart(steps_.back().at, now);
  gap_before_ = steps_.back().gap;
}

void HXL3_drag_trail::begin_step(const hand& now, const HXL3_linked_bodies& moving, double size) {
  for (step& each : steps_) each.add_new(moving);
  // The last steps may have been undone.
  const HXL3_transform_3d back = moving.bodies.front()->geometry->motion_since_start().inverse();
  // Searched from the newest step, by the first body alone. All later steps go; where none
  // matches, all stay.
  const auto present = std::find_if(steps_.rbegin(), steps_.rend(), [&back](const step& each) {
    return (each.changes.front().motion * back).is_identity();
  });
  if (present != steps_.rend()) steps_.erase(present.base(), steps_.end());
  start_from_last(now);

  // Only the last part of the path counts: a hand that crosses an older part, as where a circle closes,
  // doesn't go back.
  taken_back_ = 0;
  double nearest = hand_motion_, behind = 0.0;
  for (std::size_t i = steps_.size() - 1; i > 0 && behind <= 2.0 * hand_motion_; --i) {
    const double beside = distance_from_segment(steps_[i].at, steps_[i - 1].at, now);
    if (beside < nearest) {
      nearest = beside;
      // Leaves steps_[i - 1], the older end of the nearest segment, as the last. With the hand at
      // 0, 1, 2, 3 and now at 1.4, that is the step at 1, and two are taken back.
      taken_back_ = steps_.size() - i;
    }
    behind += apart(steps_[i].at, steps_[i - 1].at);
  }
  const step& before = steps_[steps_.size() - 1 - taken_back_];
  if (taken_back_ == 0 || apart(before.at, now) >= hand_motion_) return;
  // Where bodies swung far between two of these steps, they aren't put back at once. taken_back_
  // stays, so end_step still drops these steps.
  for (std::size_t i = steps_.size() - taken_back_; i < steps_.size(); ++i)
    if (displacement_between(steps_[i], steps_[i - 1], moving) > longest_swing(size)) return;
  before.restore(moving);
  HXL3_note_strategy("drag: back with the hand", true);
  forget_last(std::exchange(taken_back_, 0));
  // Measured anew from the restored step, since longest_motion depends on it: 0.4 instead of 1.6
  // in the example above.
  start_from_last(now);
}

std::vector<HXL3_drag_trail::step>::const_iterator HXL3_drag_trail::nearest_to(const hand& now) const {
  return std::ranges::min_element(steps_, {}, [&now](const step& each) { return each.gap_to(now); });
}

bool HXL3_drag_trail::was_nearer(const hand& now, double gap) const {
  return nearest_to(now)->gap_to(now) < clearly_nearer * gap;
}

std::optional<double> HXL3_drag_trail::go_back(const hand& now, const HXL3_linked_bodies& moving,
                                               double size) {
  const double longest = longest_motion(size);
  // From the nearest step on towards the newest, the first that all bodies can reach within
  // `longest`.
  const auto next = std::find_if(nearest_to(now), steps_.cend(),
                                 [&](const step& each) { return each.displacement_to(moving) <= longest; });
  if (next == steps_.end() || next->displacement_to(moving) <= HXL3_linear_resolution()) return {};
  next->restore(moving);
  if (!moving.hold()) return {};  // a value has changed since
  taken_back_ = steps_.end() - next - 1;
  return next->gap_to(now);
}

// Long drags of large mechanisms only keep every other step, and both ends of the path.
void HXL3_drag_trail::thin_out() {
  constexpr std::size_t few = 32, most_changes = 100000;  // steps; motions of bodies, which take 10 MB
  // An odd number has its first and last step at even indices, so both ends survive: 33 steps
  // become 17. With 33 steps, this takes at least 3031 bodies.
  if (steps_.size() < few || steps_.size() % 2 == 0 ||
      steps_.size() * steps_.back().changes.size() < most_changes)
    return;
  std::size_t count = 0;
  for (std::size_t i = 0; i < steps_.size(); i += 2) steps_[count++] = std::move(steps_[i]);
  forget_last(steps_.size() - count);
}
