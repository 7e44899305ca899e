#include "drag/trail.h"

#include <algorithm>
#include <cmath>

#include "nodes/g_node.h"

namespace {

double apart(const HXL3_drag_trail::hand& a, const HXL3_drag_trail::hand& b) {
  double sum = 0.0;
  for (std::size_t i = 0; i < a.size(); ++i) sum += dot(a[i] - b[i], a[i] - b[i]);
  return std::sqrt(sum);
}

}  // namespace

const HXL3_drag_trail::place* HXL3_drag_trail::go_on(const hand& start, const hand& now,
                                                     const std::vector<HXL3_g_node*>& bodies) {
  if (places_.empty()) places_.push_back({start, {}});
  // The last ones may have been undone.
  const HXL3_transform_3d motion = bodies.front()->geometry->motion_since_start();
  const auto is_present = [&motion](const place& each) {
    const HXL3_transform_3d then = each.changes.empty() ? HXL3_transform_3d{} : each.changes.front().motion;
    return (motion * then.inverse()).is_identity();
  };
  auto last = std::find_if(places_.rbegin(), places_.rend(), is_present);
  if (last == places_.rend()) last = places_.rbegin();
  way_ = apart(last->at, now);

  const auto way_to = [&now](const place& each) { return apart(each.at, now); };
  const auto nearest = std::ranges::min_element(places_.begin(), last.base(), {}, way_to);
  const bool comes_back = way_to(*nearest) < way_;
  constexpr int just_before = 3;
  goes_back_ = comes_back && last.base() - nearest <= just_before;
  places_.erase(comes_back ? nearest + 1 : last.base(), places_.end());
  return comes_back ? &*nearest : nullptr;
}

void HXL3_drag_trail::add(hand now, const std::vector<HXL3_g_node*>& bodies) {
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
