#include "drag/trail.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "linked/linked_bodies.h"
#include "nodes/g_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "numeric/dependent_geometries.h"

namespace {

double apart(const HXL3_drag_trail::hand& a, const HXL3_drag_trail::hand& b) {
  double sum = 0.0;
  for (std::size_t i = 0; i < a.size(); ++i) sum += dot(a[i] - b[i], a[i] - b[i]);
  return std::sqrt(sum);
}

// From the straight way between a and b.
double distance_from_way(const HXL3_drag_trail::hand& a, const HXL3_drag_trail::hand& b,
                         const HXL3_drag_trail::hand& place) {
  double along = 0.0, whole = 0.0;
  for (std::size_t i = 0; i < a.size(); ++i) {
    along += dot(b[i] - a[i], place[i] - a[i]);
    whole += dot(b[i] - a[i], b[i] - a[i]);
  }
  const double part = whole > 0.0 ? std::clamp(along / whole, 0.0, 1.0) : 0.0;
  HXL3_drag_trail::hand nearest = a;
  for (std::size_t i = 0; i < a.size(); ++i) nearest[i] += part * (b[i] - a[i]);
  return apart(nearest, place);
}

// Of any point, by the motion of its body.
double farthest_led(const HXL3_linked_bodies& moving, auto motion_of) {
  double greatest = 0.0;
  for (std::size_t i = 0; i < moving.bodies.size(); ++i)
    greatest = std::max(greatest, HXL3_way_by(motion_of(i), *moving.bodies[i], 0.0));
  return greatest;
}

}  // namespace

double HXL3_drag_trail::place::left_at(const hand& now) const { return left + apart(at, now); }

void HXL3_drag_trail::place::take_in(const HXL3_linked_bodies& moving) {
  for (std::size_t i = changes.size(); i < moving.bodies.size(); ++i) {
    const HXL3_geometry& geometry = *moving.bodies[i]->geometry;
    changes.push_back({geometry.motion_since_start(), geometry.growth_since_start()});
  }
}

HXL3_geometry_change HXL3_drag_trail::place::way_to(std::size_t i, const HXL3_g_node& body) const {
  return {changes[i].motion * body.geometry->motion_since_start().inverse(),
          changes[i].value - body.geometry->growth_since_start()};
}

double HXL3_drag_trail::place::greatest_way(const HXL3_linked_bodies& moving) const {
  return farthest_led(moving, [&](std::size_t i) { return way_to(i, *moving.bodies[i]).motion; });
}

double HXL3_drag_trail::way_between(const place& a, const place& b, const HXL3_linked_bodies& moving) {
  return farthest_led(moving, [&](std::size_t i) {
    const HXL3_transform_3d now = moving.bodies[i]->geometry->motion_since_start();
    return now * a.changes[i].motion.inverse() * b.changes[i].motion * now.inverse();  // as seen from here
  });
}

void HXL3_drag_trail::place::put_back(const HXL3_linked_bodies& moving, numbers tied) const {
  for (std::size_t i = 0; i < tied.size(); ++i) tied[i]->set_value(values[i]);
  for (std::size_t i = 0; i < moving.bodies.size(); ++i) {
    const HXL3_geometry_change way = way_to(i, *moving.bodies[i]);
    moving.bodies[i]->apply_motion(way.motion, way.value);
  }
  HXL3_let_members_follow(moving.bodies);
  HXL3_update_dependent_geometries(moving.constraints);
}

bool HXL3_drag_trail::leads_home(const hand& now) const {
  return apart(places_.front().at, now) < apart(places_.front().at, places_.back().at);
}

double HXL3_drag_trail::longest_way(double size) const { return way_ + std::sqrt(size * way_); }

void HXL3_drag_trail::lead_to(hand now, double left, const HXL3_linked_bodies& moving, numbers tied) {
  forget_last(std::exchange(taken_back_, 0));
  if (!places_.empty() && apart(places_.back().at, now) == 0.0) places_.pop_back();
  places_.push_back({std::move(now), left});
  for (const HXL3_variable_g_node* number : tied) places_.back().values.push_back(number->value());
  places_.back().take_in(moving);
  thin_out();
}

bool HXL3_drag_trail::has_stood() const {
  if (places_.size() < 2) return false;
  const place &last = places_.back(), &before = places_[places_.size() - 2];
  for (std::size_t i = 0; i < std::min(last.changes.size(), before.changes.size()); ++i)
    if (!(last.changes[i].motion * before.changes[i].motion.inverse()).is_identity()) return false;
  return true;
}

void HXL3_drag_trail::start_from_last(const hand& now) {
  way_ = apart(places_.back().at, now);
  left_ = places_.back().left;
}

void HXL3_drag_trail::go_on(const hand& now, const HXL3_linked_bodies& moving, numbers tied, double size) {
  for (place& each : places_) each.take_in(moving);
  // The last steps may have been undone.
  const HXL3_transform_3d back = moving.bodies.front()->geometry->motion_since_start().inverse();
  const auto present = std::find_if(places_.rbegin(), places_.rend(), [&back](const place& each) {
    return (each.changes.front().motion * back).is_identity();
  });
  if (present != places_.rend()) places_.erase(present.base(), places_.end());
  start_from_last(now);

  // Where the circle closes on which it is led, a hand doesn't go back. So only what lies just behind counts.
  taken_back_ = 0;
  double nearest = way_, behind = 0.0;
  for (std::size_t i = places_.size() - 1; i > 0 && behind <= 2.0 * way_; --i) {
    const double beside = distance_from_way(places_[i].at, places_[i - 1].at, now);
    if (beside < nearest) {
      nearest = beside;
      taken_back_ = places_.size() - i;
    }
    behind += apart(places_[i].at, places_[i - 1].at);
  }
  const place& before = places_[places_.size() - 1 - taken_back_];
  if (taken_back_ == 0 || apart(before.at, now) >= way_) return;
  for (std::size_t i = places_.size() - taken_back_; i < places_.size(); ++i)
    if (way_between(places_[i], places_[i - 1], moving) > longest_swing(size)) return;
  before.put_back(moving, tied);
  forget_last(std::exchange(taken_back_, 0));
  start_from_last(now);
}

std::vector<HXL3_drag_trail::place>::const_iterator HXL3_drag_trail::nearest_to(const hand& now) const {
  return std::ranges::min_element(places_, {}, [&now](const place& each) { return each.left_at(now); });
}

bool HXL3_drag_trail::has_led_nearer(const hand& now, double left) const {
  return nearest_to(now)->left_at(now) < clearly_nearer * left;
}

std::optional<double> HXL3_drag_trail::go_back(const hand& now, const HXL3_linked_bodies& moving,
                                               double size) {
  const double longest = longest_way(size);
  const auto next = std::find_if(nearest_to(now), places_.cend(),
                                 [&](const place& each) { return each.greatest_way(moving) <= longest; });
  if (next == places_.end() || next->greatest_way(moving) <= HXL3_linear_resolution()) return {};
  next->put_back(moving, moving.numbers);
  if (!moving.hold()) return {};  // a value has changed since
  taken_back_ = places_.end() - next - 1;
  return next->left_at(now);
}

// It needn't be known exactly, but for its ends.
void HXL3_drag_trail::thin_out() {
  constexpr std::size_t few = 32, most_changes = 100000;
  if (places_.size() < few || places_.size() % 2 == 0 ||
      places_.size() * places_.back().changes.size() < most_changes)
    return;
  std::size_t count = 0;
  for (std::size_t i = 0; i < places_.size(); i += 2) places_[count++] = std::move(places_[i]);
  forget_last(places_.size() - count);
}
