/*
 * Finds offsets and senses for bodies on a common direction, starting from given positions and
 * preferring few flips and short shifts. Relations become ranges between pairs of bodies, and
 * bodies with at most two neighbours are eliminated by summing their ranges, which also carry how
 * many eliminated bodies have to flip. What remains is a core that needs backtracking, and the
 * eliminated bodies follow it in reverse order. is_feasible() tries the core alone, whereas
 * begin_search() sets the limits for find_next(), which returns one full solution per call. The
 * gap components at the end are derived from the distances that such a network leaves between two
 * bodies.
 */
#include "preproc/offset_network.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>
#include <utility>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"

namespace {

using relation = HXL3_feature_relation;
using shape = HXL3_feature::shape;
using range = HXL3_offset_network::range;
using ranges = HXL3_offset_network::ranges;

// Of the first body, as the second one sees it.
range invert(const range& of) {
  return of.sense > 0.0 ? range{1.0, -of.most, -of.least, of.flips}
                        : range{-1.0, of.least, of.most, {of.flips[1], of.flips[0]}};
}
ranges invert(const ranges& all) {
  ranges inverted;
  inverted.reserve(all.size());
  std::ranges::transform(all, std::back_inserter(inverted), [](const range& each) { return invert(each); });
  return inverted;
}
// Of the last body, as the first one sees it past the second.
range sum(const range& first, const range& next) {
  const auto [least, most] = std::minmax({first.sense * next.least, first.sense * next.most});
  return {first.sense * next.sense, first.least + least, first.most + most};
}

// Both ranges must have the same sense. The smaller counts are kept, so a united range may promise
// fewer flips than some of its offsets need.
range unite(const range& a, const range& b) {
  return {a.sense,
          std::min(a.least, b.least),
          std::max(a.most, b.most),
          {std::min(a.flips[0], b.flips[0]), std::min(a.flips[1], b.flips[1])}};
}

// Unites ranges that overlap. Around a loop of n distances there are up to 2^n ranges, which take 0.1 s for
// 20 distances. So if there are too many, those with the smallest gaps are united, too.
void unite(ranges& all) {
  constexpr std::size_t most = 100;
  std::ranges::sort(all, {}, [](const range& each) { return std::pair(each.sense, each.least); });
  const auto unite_within = [&all](double gap) {
    std::size_t last = 0;
    for (std::size_t i = 1; i < all.size(); ++i)
      if (all[i].sense == all[last].sense && all[i].least <= all[last].most + gap)
        all[last] = unite(all[last], all[i]);
      else
        all[++last] = all[i];
    // The minimum keeps an empty list empty, where last + 1 would be 1.
    all.resize(std::min(all.size(), last + 1));
  };
  unite_within(0.0);
  if (all.size() <= most) return;
  std::vector<double> gaps;
  for (std::size_t i = 1; i < all.size(); ++i)
    if (all[i].sense == all[i - 1].sense) gaps.push_back(all[i].least - all[i - 1].most);
  // For 150 ranges this is the 50th smallest gap, and closing 50 gaps leaves 100. The ranges only
  // grow by this, so no solution is excluded.
  const auto last_united = gaps.begin() + static_cast<std::ptrdiff_t>(all.size() - most - 1);
  std::ranges::nth_element(gaps, last_united);
  unite_within(*last_united);
}

// Of one neighbour of an eliminated body, as the other neighbour sees it. The eliminated body may be flipped.
ranges sum(const ranges& first, const ranges& next) {
  ranges sums;
  sums.reserve(first.size() * next.size());
  for (const range& a : first)
    for (const range& b : next) {
      range& both = sums.emplace_back(sum(a, b));
      for (const int observer : {0, 1}) {  // 1 if it is flipped
        // If the observer is unflipped and a.sense is -1, the eliminated body is flipped: it adds
        // 1 itself, and the flips beyond it are read from b.flips[1].
        const int eliminated = a.sense < 0.0 ? 1 - observer : observer;
        both.flips[observer] = a.flips[observer] + eliminated + b.flips[eliminated];
      }
    }
  unite(sums);
  return sums;
}

// Both lists describe the same pair of bodies by separate paths, so the flips on these add up.
// Ranges that merely touch are kept with a width of zero, and no common range means a
// contradiction.
ranges intersect(const ranges& some, const ranges& others) {
  ranges common;
  for (const range& a : some)
    for (const range& b : others)
      if (a.sense == b.sense && std::max(a.least, b.least) <= std::min(a.most, b.most))
        common.push_back({a.sense,
                          std::max(a.least, b.least),
                          std::min(a.most, b.most),
                          {a.flips[0] + b.flips[0], a.flips[1] + b.flips[1]}});
  return common;
}

// Backtracking takes exponential time in the worst case: 0.1 s for 60 bodies with about three distances each.
// So the search ends after so many steps more than there are bodies.
constexpr int most_extra_steps = 1000;

}  // namespace

double HXL3_near_length(double length) { return 10.0 * HXL3_linear_resolution() + HXL3_negligible * length; }

// Bodies that don't have the direction yield null, which is ruled out before it is dereferenced.
// Planes count if they face along the direction. Lines count if they are perpendicular to it or if
// the relation has a plane, and points count always.
bool HXL3_has_gap_along(const relation& each, const HXL3_parallel_class& along) {
  const HXL3_dir_3d *first = along.on(each.ends[0].body), *second = along.on(each.ends[1].body);
  if (!each.gap || !first || !second) return false;
  const auto counts = [&each](const HXL3_feature& end, const HXL3_dir_3d& direction) {
    return end.kind == shape::plane  ? HXL3_are_parallel(direction, end.along)
           : end.kind == shape::line ? each.has(shape::plane) || HXL3_are_perpendicular(direction, end.along)
                                     : true;
  };
  return counts(each.ends[0], *first) && counts(each.ends[1], *second);
}

HXL3_offset_network::HXL3_offset_network(const std::vector<relation>& relations,
                                         const HXL3_parallel_class& along, const std::vector<int>& kept,
                                         std::vector<position> start)
    : neighbours_(along.places().size()), found_(neighbours_.size()), start_(std::move(start)) {
  // add() reads the senses from here, so each body needs an entry before the first relation is
  // added.
  start_.resize(neighbours_.size());
  std::vector<const relation*> counting;
  double longest = 0.0;
  for (const relation& each : relations) {
    if (!HXL3_has_gap_along(each, along)) continue;
    counting.push_back(&each);
    // The greatest length decides the rounding for all relations alike, which is why they are
    // gathered first and added in a second pass.
    longest = std::max({longest, *each.gap, length(each.ends[0].at), length(each.ends[1].at)});
  }
  for (const relation* each : counting) add(*each, along, HXL3_near_length(longest));
  // Rounding errors may add up along a chain of relations, so the margin for the final offsets
  // covers all of them.
  rounding_ = static_cast<double>(counting.size()) * HXL3_near_length(longest);
  // Geometry at body 0 and the kept bodies aren't eliminated, so that their ranges towards each
  // other can still be looked up.
  std::vector<bool> stays;
  for (const auto& each : along.places())
    stays.push_back(each.body == 0 || std::ranges::find(kept, each.body) != kept.end());
  is_feasible_ = is_feasible_ && eliminate(std::move(stays));
  if (is_feasible_) order_rest(along.on(0));
}

void HXL3_offset_network::add(const relation& each, const HXL3_parallel_class& along, double rounding) {
  const auto& [first, second] = each.ends;
  const auto along_body = [this, &along](const HXL3_feature& end, const HXL3_vec_3d& v) {
    // Multiplying by the starting sense makes a sense of 1 mean unchanged and -1 mean flipped from
    // the start. find_next() multiplies it back in.
    return start_[along.number_of(end.body)].sense * dot(*along.on(end.body), v);
  };
  const auto offset_of = [&](const HXL3_feature& end) { return along_body(end, end.at); };
  const auto sense_of = [&](const HXL3_feature& end) {
    return along_body(end, end.along) < 0.0 ? -1.0 : 1.0;
  };
  const double gap = *each.gap, here = offset_of(first), there = offset_of(second);
  const double sense1 = sense_of(first), sense2 = sense_of(second);
  const bool is_exact = gap == 0.0 || each.has(shape::plane);
  ranges allowed;
  for (const double sense : {1.0, -1.0}) {
    // If each.sense is -1 and both ends point along the direction, sense 1 is skipped. A value of
    // 0 skips none.
    if (sense == -each.sense * sense1 * sense2) continue;
    const double middle = here - sense * there;
    // The remaining distance can be to either side: around a middle of 20, a range of 5 to 6
    // allows 25 to 26 and 14 to 15, each widened by the rounding.
    for (const auto& [least, most] : each.left) {
      allowed.push_back({sense, middle + least - rounding, middle + most + rounding});
      allowed.push_back({sense, middle - most - rounding, middle - least + rounding});
    }
    if (!each.left.empty()) continue;
    // A gap that isn't exact may be partly sideways, so it only bounds the offset from both sides.
    // A gap of zero is handled here too, since both sides would give the same range.
    if (!is_exact || gap == 0.0) {
      allowed.push_back({sense, middle - gap - rounding, middle + gap + rounding});
      continue;
    }
    // An exact gap puts the second body at just two offsets, and a side other than 0 rules one
    // out. With a first side and sense1 of 1 and a gap of 5, only +5 remains.
    for (const double ahead : {-gap, gap})
      if (ahead * sense1 * first.side >= 0.0 && -ahead * sense * sense2 * second.side >= 0.0)
        allowed.push_back({sense, middle + ahead - rounding, middle + ahead + rounding});
  }
  unite(allowed);
  // restrict() is called before the old value is looked at, so that the ranges get recorded in any
  // case.
  is_feasible_ =
      restrict(along.number_of(first.body), along.number_of(second.body), std::move(allowed)) && is_feasible_;
}

// Repeated relations between two bodies narrow the ranges. The entry of the other body is
// rewritten each time, so the two views stay inverse to each other.
bool HXL3_offset_network::restrict(int from, int to, ranges allowed) {
  const auto [known, is_new] = neighbours_[from].try_emplace(to);
  known->second = is_new ? std::move(allowed) : intersect(known->second, allowed);
  neighbours_[to][from] = invert(known->second);
  return !known->second.empty();
}

bool HXL3_offset_network::eliminate(std::vector<bool> stays) {
  std::vector<int> next(neighbours_.size());
  std::iota(next.begin(), next.end(), 0);
  // The list grows while it is walked: neighbours are appended again, because losing one may bring
  // them down to two. Hence the index instead of iterators.
  for (std::size_t i = 0; i < next.size(); ++i) {
    const int body = next[i];
    if (stays[body] || neighbours_[body].size() > 2) continue;
    stays[body] = true;  // it isn't eliminated again
    step& last = order_.emplace_back(step{body, {}});
    for (auto& [from, allowed] : std::exchange(neighbours_[body], {})) {
      // The step keeps how its neighbours saw the body, which is all that is needed to place it
      // later. Afterwards the network no longer mentions it.
      last.seen_from.emplace(from, std::move(neighbours_[from][body]));
      neighbours_[from].erase(body);
      next.push_back(from);
    }
    if (last.seen_from.size() < 2) continue;
    const auto& [first, to_body] = *last.seen_from.begin();
    const auto& [second, from_second] = *last.seen_from.rbegin();
    // The two neighbours now see each other through the eliminated body. If they already had
    // ranges, these are intersected, which is how a loop gets closed.
    if (!restrict(first, second, sum(to_body, invert(from_second)))) return false;
  }
  return true;
}

HXL3_ranges HXL3_offset_network::find_distances(const HXL3_feature& from, const HXL3_feature& to,
                                                const HXL3_parallel_class& along) const {
  HXL3_ranges found;
  const std::map<int, ranges>& neighbours = neighbours_[along.number_of(from.body)];
  if (const auto other = neighbours.find(along.number_of(to.body)); other != neighbours.end())
    for (const auto& [sense, least, most, flips] : other->second) {
      const double middle = sense * dot(*along.on(to.body), to.at) - dot(*along.on(from.body), from.at);
      const auto [nearer, farther] = std::minmax({std::abs(middle + least), std::abs(middle + most)});
      // Where the difference can change its sign, the two can be at the same height: -3 to 4 gives
      // 0 to 4, but -4 to -3 gives 3 to 4.
      found.emplace_back((middle + least) * (middle + most) < 0.0 ? 0.0 : nearer, farther);
    }
  return found;
}

// Known geometry first, and then the body with the most neighbours before it.
void HXL3_offset_network::order_rest(bool is_first_known) {
  std::vector<step> core;
  std::vector<int> open;
  for (int body = 0; body < std::ssize(neighbours_); ++body)
    if ((body == 0 && is_first_known) || !neighbours_[body].empty()) open.push_back(body);
  std::vector<int> before(neighbours_.size());
  while (!open.empty()) {
    // Placing the most constrained body next exposes contradictions early. Of equals the first
    // wins, so body 0, if it is known, starts because all counts are still zero.
    const auto next = std::ranges::max_element(open, {}, [&before](int body) { return before[body]; });
    step& last = core.emplace_back(step{*next, {}});
    open.erase(next);
    for (auto& [from, allowed] : neighbours_[last.body]) {
      ++before[from];
      if (std::ranges::find(open, from) == open.end())
        last.seen_from.emplace(from, neighbours_[from][last.body]);
    }
  }
  core_size_ = core.size();
  // The body eliminated last has to be placed first, as the earlier ones may depend on it.
  std::ranges::reverse(order_);
  order_.insert(order_.begin(), std::make_move_iterator(core.begin()), std::make_move_iterator(core.end()));
}

ranges HXL3_offset_network::find_open_ranges(const step& next) const {
  const double offset = start_[next.body].offset;
  ranges open;
  if (next.seen_from.empty())  // it may be flipped for the sake of other directions
    open = {{1.0, offset, offset}, {-1.0, offset, offset}};
  for (const auto& [from, allowed] : next.seen_from) {
    ranges here;
    for (const range& each : allowed) {
      here.push_back(sum(found_[from], each));
      // The neighbour is already placed, so its state is settled and one count applies. It fills
      // both entries so that intersect() can add them up.
      here.back().flips.fill(each.flips[found_[from].sense < 0.0 ? 1 : 0]);
    }
    open = open.empty() ? std::move(here) : intersect(open, here);
    if (open.empty()) break;
  }
  if (start_[next.body].is_sense_known)
    std::erase_if(open, [](const range& each) { return each.sense < 0.0; });
  // If both sides are equally far, rounding errors mustn't decide. So distances are compared as floats.
  std::ranges::stable_sort(open, {}, [&](const range& each) {
    // The body's own flip counts like those of the eliminated bodies that depend on it, and
    // distance only decides between equal counts. In float, 5 and 5 + 1e-12 are the same, and the
    // stable sort then keeps their order.
    return std::pair(each.flips[0] + (each.sense < 0.0 ? 1 : 0),
                     static_cast<float>(std::max(each.least - offset, offset - each.most)));
  });
  return open;
}

// False when there is no solution. When it takes long, it stops before.
bool HXL3_offset_network::place_up_to(std::size_t end) {
  // An exhausted budget leaves steps_left_ at -1, while reaching the end doesn't decrement it.
  // That is how find_next() recognizes an incomplete placement.
  while (placed_ < end && steps_left_-- > 0) {
    step& next = order_[placed_++];
    next.open = find_open_ranges(next);
    next.tried = 0;
    if (!backtrack()) return false;
  }
  return true;
}

// The last body takes its next range. Where it has none, the one before it does.
bool HXL3_offset_network::backtrack() {
  for (; placed_ > 0; --placed_) {
    step& last = order_[placed_ - 1];
    // The first range is free, and a later one costs one exception. A body on a later range
    // returns its exception before it tries another or is given up, so at most the permitted
    // number is in use.
    if (last.tried > 1) ++exceptions_left_;
    if (last.tried == last.open.size() || (last.tried > 0 && exceptions_left_ == 0)) continue;
    if (last.tried > 0) --exceptions_left_;
    found_[last.body] = last.open[last.tried++];
    return true;
  }
  return false;
}

bool HXL3_offset_network::is_feasible() {
  for (const step& each : order_)  // a solution with all senses reversed is the same
    if (each.seen_from.empty()) start_[each.body].is_sense_known = true;
  steps_left_ = most_extra_steps + static_cast<int>(core_size_);
  // The eliminated bodies have already handed their limits to the core, so they are left out. True
  // may also mean that the steps ran out without a contradiction.
  return is_feasible_ && place_up_to(core_size_);
}

void HXL3_offset_network::begin_search(int exceptions) {
  exceptions_left_ = exceptions;
  steps_left_ = most_extra_steps + static_cast<int>(order_.size());
}

std::optional<std::vector<HXL3_offset_network::position>> HXL3_offset_network::find_next() {
  // After a complete placement, the last body has to move on first, or the same solution would
  // come again.
  if (!is_feasible_ || (placed_ > 0 && !backtrack()) || !place_up_to(order_.size()) || steps_left_ < 0)
    return {};
  std::vector<position> found = start_;
  for (std::size_t body = 0; body < found.size(); ++body) {
    const auto& [sense, least, most, flips] = found_[body];
    found[body].sense *= sense;
    // Limited to half the width, so that the lower bound of the clamp doesn't pass the upper one.
    // In a range of 0 to 1 with a rounding of 2, the offset becomes 0.5.
    const double margin = std::min(rounding_, (most - least) / 2.0);
    found[body].offset = std::clamp(found[body].offset, least + margin, most - margin);
  }
  return found;
}

std::vector<HXL3_gap_component> HXL3_find_gap_components(const relation& of,
                                                         const std::vector<relation>& relations,
                                                         const std::vector<HXL3_parallel_class>& shared) {
  const auto& [a, b] = of.ends;
  std::vector<HXL3_gap_component> components;
  if (!of.by || of.has(shape::plane)) return components;
  for (const HXL3_parallel_class& along : shared) {
    const auto is_perpendicular = [&](const HXL3_gap_component& other) {
      return HXL3_are_perpendicular(*along.on(a.body), *other.along->on(a.body));
    };
    if (HXL3_has_gap_along(of, along) && std::ranges::all_of(components, is_perpendicular))
      components.push_back({&along, {}});
  }
  // Next to a line the gap is perpendicular to it, so two directions span it, while between points
  // it takes three. With fewer, part of the gap would go unnoticed.
  if (components.size() < (of.has(shape::line) ? 2 : 3)) return {};
  for (HXL3_gap_component& each : components) {
    each.ranges =
        HXL3_offset_network(relations, *each.along, {a.body, b.body}).find_distances(a, b, *each.along);
    if (each.ranges.empty()) return {};
  }
  return components;
}

// The component must be the very element of the list, not a copy, since it is skipped by address.
// With a gap of 13 and another component of 5 to 12, between 5 and 12 are left. The longest rest
// comes from the shortest other component, and the maximum with 0 guards the root when the other
// is longer.
HXL3_ranges HXL3_find_rest_for(const HXL3_gap_component& component,
                               const std::vector<HXL3_gap_component>& all, double gap) {
  const auto rest = [](double whole, double other) {
    return std::sqrt(std::max(0.0, whole * whole - other * other));
  };
  HXL3_ranges left{{gap, gap}};
  for (const HXL3_gap_component& each : all) {
    if (&each == &component) continue;
    HXL3_ranges next;
    for (const auto& [least, most] : each.ranges)
      for (const auto& [least_left, most_left] : left)
        if (least <= most_left) next.emplace_back(rest(least_left, most), rest(most_left, least));
    left.swap(next);
  }
  return left;
}
