#include "drag/trail.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "nodes/g_node.h"

namespace {

double apart(const HXL3_drag_trail::hand& a, const HXL3_drag_trail::hand& b) {
  double sum = 0.0;
  for (std::size_t i = 0; i < a.size(); ++i) sum += dot(a[i] - b[i], a[i] - b[i]);
  return std::sqrt(sum);
}

HXL3_drag_trail::hand between(const HXL3_drag_trail::hand& a, const HXL3_drag_trail::hand& b, double part) {
  HXL3_drag_trail::hand there;
  for (std::size_t i = 0; i < a.size(); ++i) there.push_back(a[i] + part * (b[i] - a[i]));
  return there;
}

// On the straight way from a to b, up to where it is nearest to a place.
double part_of_way(const HXL3_drag_trail::hand& a, const HXL3_drag_trail::hand& b,
                   const HXL3_drag_trail::hand& place) {
  double along = 0.0, whole = 0.0;
  for (std::size_t i = 0; i < a.size(); ++i) {
    along += dot(b[i] - a[i], place[i] - a[i]);
    whole += dot(b[i] - a[i], b[i] - a[i]);
  }
  return whole > 0.0 ? std::clamp(along / whole, 0.0, 1.0) : 0.0;
}

}  // namespace

HXL3_drag_trail::return_way HXL3_drag_trail::go_on(const hand& start, const hand& now,
                                                   const std::vector<HXL3_g_node*>& bodies) {
  if (places_.empty()) places_.push_back({start, {}});
  // The last ones may have been undone.
  const HXL3_transform_3d motion = bodies.front()->geometry->motion_since_start();
  const auto is_present = [&motion](const place& each) {
    const HXL3_transform_3d then = each.changes.empty() ? HXL3_transform_3d{} : each.changes.front().motion;
    return (motion * then.inverse()).is_identity();
  };
  while (places_.size() > 1 && !is_present(places_.back())) places_.pop_back();
  way_ = apart(places_.back().at, now);

  // Where the circle closes on which it is led, a hand doesn't go back. So only what lies just behind counts.
  return_way back;
  taken_back_ = 0;
  double nearest = way_, behind = 0.0;
  for (std::size_t i = places_.size() - 1; i > 0 && behind <= 2.0 * way_; --i) {
    const hand &from = places_[i].at, &to = places_[i - 1].at;
    const double length = apart(from, to), part = part_of_way(from, to, now);
    const double left = apart(between(from, to, part), now);
    if (left < nearest) {
      nearest = left;
      back = {&places_[i - 1], (behind + part * length) / (behind + length)};
      taken_back_ = places_.size() - i;
    }
    behind += length;
  }
  return back;
}

void HXL3_drag_trail::add(hand now, const std::vector<HXL3_g_node*>& bodies) {
  places_.resize(places_.size() - std::exchange(taken_back_, 0));
  if (places_.size() > 1 && apart(places_.back().at, now) == 0.0) places_.pop_back();
  place& added = places_.emplace_back(std::move(now));
  for (HXL3_g_node* body : bodies)
    added.changes.push_back({body->geometry->motion_since_start(), body->geometry->growth_since_start()});
  thin_out();
}

// It needn't be known exactly.
void HXL3_drag_trail::thin_out() {
  constexpr std::size_t few = 32, most_changes = 100000;
  if (places_.size() < few || places_.size() * places_.back().changes.size() < most_changes) return;
  std::size_t count = 0;
  for (std::size_t i = 0; i < places_.size(); i += 2) places_[count++] = std::move(places_[i]);
  places_.resize(count);
}
