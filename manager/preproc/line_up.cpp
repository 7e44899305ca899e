/*
 * Finds where bodies can sit along one shared direction, from ties that fix or limit the distance
 * between two of them. Each tie that counts becomes a list of intervals for the origin of one body
 * as the other sees it, per orientation, and ties between the same two bodies are intersected. The
 * constructor then takes out bodies with at most two neighbours and orders what is left for a
 * search with backtracking. can_be() searches only the tangled bodies, while start_near() sets the
 * wishes and the budget from which find_next() yields full placements. The last two functions use
 * the same intervals to split a gap into parts along square directions.
 */
#include "preproc/line_up.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>
#include <utility>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"

namespace {

using tie = HXL3_certain_tie;
using shape = tie::shape;
using place = HXL3_line_up::place;
using places = HXL3_line_up::places;

// A point at x on the seen body is at offset + way * x for the observer. Solved for x, the offset
// changes its sign for way 1 only: {1, 2, 5} becomes {1, -5, -2}, but {-1, 2, 5} stays as it is.
place seen_back(const place& of) {
  return of.way > 0.0 ? place{1.0, -of.most, -of.least} : place{-1.0, of.least, of.most};
}
places seen_back(const places& of) {
  places back;
  back.reserve(of.size());
  std::ranges::transform(of, std::back_inserter(back), [](const place& each) { return seen_back(each); });
  return back;
}
// A first way of -1 mirrors the next interval and so swaps its ends, hence the minmax: {-1, 10,
// 11} followed by {1, 2, 5} gives {-1, 5, 9}.
place see_past(const place& first, const place& next) {
  const auto [least, most] = std::minmax({first.way * next.least, first.way * next.most});
  return {first.way * next.way, first.least + least, first.most + most};
}

// Those that touch count as one, and where there are too many, also those that nearly do.
void join_near(places& some) {
  constexpr std::size_t most = 100;
  std::ranges::sort(some, {}, [](const place& each) { return std::pair(each.way, each.least); });
  const auto join = [&some](double near) {
    // This compacts the list in place and relies on the sorting above. The larger end is kept
    // because an interval can lie wholly within the one before it.
    std::size_t last = 0;
    for (std::size_t i = 1; i < some.size(); ++i)
      if (some[i].way == some[last].way && some[i].least <= some[last].most + near)
        some[last].most = std::max(some[last].most, some[i].most);
      else
        some[++last] = some[i];
    some.resize(std::min(some.size(), last + 1));
  };
  join(0.0);
  if (some.size() <= most) return;
  std::vector<double> apart;
  for (std::size_t i = 1; i < some.size(); ++i)
    if (some[i].way == some[i - 1].way) apart.push_back(some[i].least - some[i - 1].most);
  // With 130 places, index 29 is the 30th smallest distance, and closing 30 of them leaves 100.
  // Joining only adds room, so no possible place gets lost.
  const auto last_joined = apart.begin() + static_cast<std::ptrdiff_t>(some.size() - most - 1);
  std::ranges::nth_element(apart, last_joined);
  join(*last_joined);
}

// Two lists of 100 give 10000 pairs, so without joining them the lists would multiply with each
// body that is taken out.
places see_past(const places& first, const places& next) {
  places past;
  past.reserve(first.size() * next.size());
  for (const place& a : first)
    for (const place& b : next) past.push_back(see_past(a, b));
  join_near(past);
  return past;
}

places common_to(const places& some, const places& others) {
  places common;
  for (const place& a : some)
    for (const place& b : others)
      if (a.way == b.way && std::max(a.least, b.least) <= std::min(a.most, b.most))
        common.push_back({a.way, std::max(a.least, b.least), std::min(a.most, b.most)});
  return common;
}

}  // namespace

double HXL3_near_length(double length) { return 10.0 * HXL3_linear_resolution() + HXL3_hardly_any * length; }

// A null direction means that the body isn't on it, so this is checked before the directions are
// used. A plane has to face along the direction, a line without a plane has to be square to it,
// and a point fits any.
bool HXL3_counts_along(const tie& each, const HXL3_parallel_class& along) {
  const HXL3_dir_3d *first = along.on(each.ends[0].on), *second = along.on(each.ends[1].on);
  if (!each.gap || !first || !second) return false;
  const auto counts = [&each](const tie::end& end, const HXL3_dir_3d& way) {
    return end.is == shape::plane  ? HXL3_lie_parallel(way, end.along)
           : end.is == shape::line ? each.has(shape::plane) || HXL3_lie_square(way, end.along)
                                   : true;
  };
  return counts(each.ends[0], *first) && counts(each.ends[1], *second);
}

HXL3_line_up::HXL3_line_up(const std::vector<tie>& ties, const HXL3_parallel_class& along,
                           const std::vector<int>& kept)
    : sights_(along.places().size()), found_(sights_.size()), wishes_(sights_.size()) {
  std::vector<const tie*> counting;
  // All ties get the same rounding, taken from the greatest length among them, so this has to be
  // known before the first is added.
  double longest = 0.0;
  for (const tie& each : ties) {
    if (!HXL3_counts_along(each, along)) continue;
    counting.push_back(&each);
    longest = std::max({longest, *each.gap, length(each.ends[0].at), length(each.ends[1].at)});
  }
  for (const tie* each : counting) add(*each, along, HXL3_near_length(longest));
  rounding_ = static_cast<double>(counting.size()) * HXL3_near_length(longest);
  // find_apart() looks up a direct sight between two bodies, so those it is asked about must not
  // be taken out.
  std::vector<bool> stays;
  for (const auto& each : along.places())
    stays.push_back(each.body == 0 || std::ranges::find(kept, each.body) != kept.end());
  can_be_ = can_be_ && take_out_simple(std::move(stays));
  if (can_be_) order_others(along.on(0));
}

void HXL3_line_up::add(const tie& each, const HXL3_parallel_class& along, double rounding) {
  const auto& [first, second] = each.ends;
  const auto at = [&along](const tie::end& end) { return dot(*along.on(end.on), end.at); };
  const auto sign_of = [&along](const tie::end& end) {
    return dot(*along.on(end.on), end.along) < 0.0 ? -1.0 : 1.0;
  };
  const double gap = *each.gap, here = at(first), there = at(second);
  const double sign1 = sign_of(first), sign2 = sign_of(second);
  const bool is_exact = gap == 0.0 || each.has(shape::plane);
  places seen;
  for (const double way : {1.0, -1.0}) {
    // With a tie's way of 1 and both signs 1, only way 1 remains. A tie's way of 0 excludes
    // neither.
    if (way == -each.way * sign1 * sign2) continue;
    // The offset at which both ends would be at the same height. All intervals below are laid
    // around it.
    const double middle = here - way * there;
    // The second end may be on either side: with the middle at 10, a remaining 3 to 4 gives 13 to
    // 14 and 6 to 7.
    for (const auto& [least, most] : each.left) {
      seen.push_back({way, middle + least, middle + most});
      seen.push_back({way, middle - most, middle - least});
    }
    if (!each.left.empty()) continue;
    // Without a plane the gap can also run across the direction, so it is only an upper limit
    // here: with the middle at 10 and a gap of 3, anything from 7 to 13 is possible.
    if (!is_exact || gap == 0.0) {
      seen.push_back({way, middle - gap - rounding, middle + gap + rounding});
      continue;
    }
    // A side of 0 allows both signs. Otherwise each end has to find the other on its own side, and
    // the second end looks the opposite way, hence the minus.
    for (const double ahead : {-gap, gap})
      if (ahead * sign1 * first.side >= 0.0 && -ahead * way * sign2 * second.side >= 0.0)
        seen.push_back({way, middle + ahead - rounding, middle + ahead + rounding});
  }
  join_near(seen);
  // see() comes first in the condition so that the sight is stored even if an earlier tie has
  // already failed.
  can_be_ = see(along.number_of(first.on), along.number_of(second.on), std::move(seen)) && can_be_;
}

// Both directions of a sight are kept in step here, since later steps read whichever they need.
bool HXL3_line_up::see(int from, int to, places where) {
  const auto [known, is_new] = sights_[from].try_emplace(to);
  known->second = is_new ? std::move(where) : common_to(known->second, where);
  sights_[to][from] = seen_back(known->second);
  return !known->second.empty();
}

// Take a ring 0-1-2-3 where 0 stays. Taking out 1 lets 0 and 2 see each other, taking out 2 does
// so for 0 and 3, and 3 then hangs on 0 alone. A body that loses a neighbour is queued again, as
// it may now have few enough.
bool HXL3_line_up::take_out_simple(std::vector<bool> stays) {
  std::vector<int> next(sights_.size());
  std::iota(next.begin(), next.end(), 0);
  for (std::size_t i = 0; i < next.size(); ++i) {
    const int body = next[i];
    if (stays[body] || sights_[body].size() > 2) continue;
    stays[body] = true;  // out there
    step& last = order_.emplace_back(step{body, {}});
    for (auto& [from, seen] : std::exchange(sights_[body], {})) {
      last.seen_from.emplace(from, std::move(sights_[from][body]));
      sights_[from].erase(body);
      next.push_back(from);
    }
    if (last.seen_from.size() < 2) continue;
    const auto& [first, to_body] = *last.seen_from.begin();
    const auto& [second, from_second] = *last.seen_from.rbegin();
    if (!see(first, second, see_past(to_body, seen_back(from_second)))) return false;
  }
  return true;
}

HXL3_ranges HXL3_line_up::find_apart(const tie::end& from, const tie::end& to,
                                     const HXL3_parallel_class& along) const {
  HXL3_ranges found;
  const std::map<int, places>& sights = sights_[along.number_of(from.on)];
  if (const auto seen = sights.find(along.number_of(to.on)); seen != sights.end())
    for (const auto& [way, least, most] : seen->second) {
      const double middle = way * dot(*along.on(to.on), to.at) - dot(*along.on(from.on), from.at);
      const auto [nearer, farther] = std::minmax({std::abs(middle + least), std::abs(middle + most)});
      // An interval from -2 to 5 contains zero and gives 0 to 5, while -5 to -2 gives 2 to 5.
      found.emplace_back((middle + least) * (middle + most) < 0.0 ? 0.0 : nearer, farther);
    }
  return found;
}

// What is known first, and then that with the most neighbours before it.
void HXL3_line_up::order_others(bool is_first_known) {
  std::vector<step> tangled;
  std::vector<int> open;
  for (int body = 0; body < std::ssize(sights_); ++body)
    if ((body == 0 && is_first_known) || !sights_[body].empty()) open.push_back(body);
  std::vector<int> before(sights_.size());
  while (!open.empty()) {
    const auto next = std::ranges::max_element(open, {}, [&before](int body) { return before[body]; });
    step& last = tangled.emplace_back(step{*next, {}});
    open.erase(next);
    for (auto& [from, seen] : sights_[last.body]) {
      ++before[from];
      if (std::ranges::find(open, from) == open.end()) last.seen_from.emplace(from, sights_[from][last.body]);
    }
  }
  tangled_ = tangled.size();
  // A body was taken out while its neighbours were still there, so it can only be placed after
  // them. Reversing the order ensures that.
  std::ranges::reverse(order_);
  order_.insert(order_.begin(), std::make_move_iterator(tangled.begin()),
                std::make_move_iterator(tangled.end()));
}

places HXL3_line_up::places_of(const step& next) const {
  const wish& wished = wishes_[next.body];
  places open;
  if (next.seen_from.empty())  // it may be turned over for the sake of other directions
    open = {{wished.way, wished.at, wished.at}, {-wished.way, wished.at, wished.at}};
  for (const auto& [from, seen] : next.seen_from) {
    places here;
    for (const place& each : seen) here.push_back(see_past(found_[from], each));
    // An empty list can only mean the first neighbour here, because the loop ends as soon as
    // nothing is left in common.
    open = open.empty() ? std::move(here) : common_to(open, here);
    if (open.empty()) break;
  }
  if (wished.is_way_known)
    std::erase_if(open, [&wished](const place& each) { return each.way != wished.way; });
  // The second value is negative inside an interval: for a wish at 4, the interval 3 to 9 gives -1
  // and 5 to 7 gives 1, so the former comes first.
  std::ranges::sort(open, {}, [&wished](const place& each) {
    return std::pair(each.way != wished.way, std::max(each.least - wished.at, wished.at - each.most));
  });
  return open;
}

// False when there are no places for them. When it takes long, it stops before.
bool HXL3_line_up::place_up_to(std::size_t end) {
  // The count falls below zero only when it stops the loop, not when all are placed. find_next()
  // relies on this to tell the two apart.
  while (placed_ < end && steps_left_-- > 0) {
    step& next = order_[placed_++];
    next.open = places_of(next);
    next.tried = 0;
    if (!place_last_elsewhere()) return false;
  }
  return true;
}

// Or where that has no other place, the one before it.
bool HXL3_line_up::place_last_elsewhere() {
  for (; placed_ > 0; --placed_) {
    step& last = order_[placed_ - 1];
    // A body beyond its first place has used up one of the others. It gives this back before it
    // moves on or is left, so the count stays right while going back.
    if (last.tried > 1) ++others_left_;
    if (last.tried == last.open.size() || (last.tried > 0 && others_left_ == 0)) continue;
    if (last.tried > 0) --others_left_;
    found_[last.body] = last.open[last.tried++];
    return true;
  }
  return false;
}

bool HXL3_line_up::can_be() {
  for (const step& each : order_)  // seen from the other end, all that hangs on it is the same
    if (each.seen_from.empty()) wishes_[each.body].is_way_known = true;
  steps_left_ = 1000;
  // Running out of steps also yields true, as nothing has been disproved then. The bodies taken
  // out needn't be tried, since their limits were passed on to their neighbours.
  return can_be_ && place_up_to(tangled_);
}

// The wishes are indexed by the number on the direction, so there has to be one for each body on
// it.
void HXL3_line_up::start_near(std::vector<wish> wishes, int others) {
  wishes_ = std::move(wishes);
  others_left_ = others;
  steps_left_ = 300 + 2 * static_cast<int>(order_.size());
}

std::optional<std::vector<HXL3_line_up::wish>> HXL3_line_up::find_next() {
  if (!can_be_ || (placed_ > 0 && !place_last_elsewhere()) || !place_up_to(order_.size()) || steps_left_ < 0)
    return {};
  std::vector<wish> found = wishes_;
  for (std::size_t body = 0; body < found.size(); ++body) {
    const auto& [way, least, most] = found_[body];
    found[body].way = way;
    // Keeps away from the ends by the rounding, but by no more than half the width, or the limits
    // for the clamp would cross. From 0 to 10 with a rounding of 1, a wish at 12 ends at 9.
    const double margin = std::min(rounding_, (most - least) / 2.0);
    found[body].at = std::clamp(found[body].at, least + margin, most - margin);
  }
  return found;
}

std::vector<HXL3_part_of_gap> HXL3_find_parts_of_gap(const tie& of, const std::vector<tie>& ties,
                                                     const std::vector<HXL3_parallel_class>& shared) {
  const auto& [a, b] = of.ends;
  std::vector<HXL3_part_of_gap> parts;
  if (!of.by || of.has(shape::plane)) return parts;
  for (const HXL3_parallel_class& along : shared) {
    const auto is_square = [&](const HXL3_part_of_gap& other) {
      return HXL3_lie_square(*along.on(a.on), *other.along->on(a.on));
    };
    // The first check has to come first: it ensures that the body has a direction here, which
    // is_square then dereferences. The parts point into shared, so that has to outlive them.
    if (HXL3_counts_along(of, along) && std::ranges::all_of(parts, is_square)) parts.push_back({&along, {}});
  }
  if (parts.size() < (of.has(shape::line) ? 2 : 3)) return {};
  for (HXL3_part_of_gap& each : parts) {
    each.apart = HXL3_line_up(ties, *each.along, {a.on, b.on}).find_apart(a, b, *each.along);
    if (each.apart.empty()) return {};
  }
  return parts;
}

// The part has to be an element of the list itself, as it is recognized by its address. For a gap
// of 5 and one other part of 3 to 4, the rest is again 3 to 4, by Pythagoras. Others that exceed
// what is left are dropped, so the result can be empty.
HXL3_ranges HXL3_find_rest_for(const HXL3_part_of_gap& part, const std::vector<HXL3_part_of_gap>& all,
                               double gap) {
  const auto rest = [](double whole, double other) {
    return std::sqrt(std::max(0.0, whole * whole - other * other));
  };
  HXL3_ranges left{{gap, gap}};
  for (const HXL3_part_of_gap& each : all) {
    if (&each == &part) continue;
    HXL3_ranges next;
    for (const auto& [least, most] : each.apart)
      for (const auto& [least_left, most_left] : left)
        if (least <= most_left) next.emplace_back(rest(least_left, most), rest(most_left, least));
    left.swap(next);
  }
  return left;
}
