/*
 * Decides whether ties between bodies can't hold together, and narrows them down to a small set
 * that still can't. Both entry points rest on can_be: it drops ties that hang loose, finds the
 * directions that bodies share and runs the proofs over them, where a single false settles it. The
 * answer is one-sided, as true means only that nothing was disproved. The search for culprits
 * tries the short ring through the unmet constraint before the whole set, then asks can_be again
 * for ever smaller subsets.
 */
#include "judge/certain_contradiction.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <map>
#include <set>
#include <utility>

#include "foundation/thresholds.h"
#include "linked/certain_ties.h"
#include "linked/line_up.h"
#include "linked/shared_directions.h"
#include "nodes/dimensions/d_node.h"

namespace {

using tie = HXL3_certain_tie;
using shape = tie::shape;

// One directed step. What holds both ways is entered twice, as a step from a point to a plane has
// no counterpart back.
struct way {
  std::size_t from, to;  // numbers of things
  double size;
};

// What is known to be far can't be near by a way round through others.
bool is_none_shorter_round(const std::vector<way>& ways, std::size_t things, double rounding) {
  // Dijkstra's search from each thing, comparing the direct sizes with the shortest sums. With 2
  // and 3 on the way round, a direct 6 is refused, since 6 > 5.
  std::vector<std::vector<const way*>> ways_from(things);
  for (const way& each : ways) ways_from[each.from].push_back(&each);
  for (const std::vector<const way*>& direct : ways_from) {
    double longest = 0.0;
    for (const way* each : direct) longest = std::max(longest, each->size);
    std::vector shortest(things, std::numeric_limits<double>::infinity());
    std::set<std::pair<double, std::size_t>> next;
    if (!direct.empty()) next.emplace(shortest[direct.front()->from] = 0.0, direct.front()->from);
    // Nothing farther out can undercut the longest direct way. Unfinished values in shortest are
    // at least that long, but for rounding, so the check below can read them.
    while (!next.empty() && next.begin()->first + rounding < longest) {
      const auto [there, past] = next.extract(next.begin()).value();
      // A stale entry: the set keeps the longer distance when a shorter one is found.
      if (there > shortest[past]) continue;
      for (const way* each : ways_from[past])
        if (const double further = there + each->size; further < shortest[each->to])
          next.emplace(shortest[each->to] = further, each->to);
    }
    if (std::ranges::any_of(direct,
                            [&](const way* each) { return each->size > shortest[each->to] + rounding; }))
      return false;
  }
  return true;
}

bool do_lines_fit(const std::vector<tie>& ties, const HXL3_shared_directions& shared) {
  return std::ranges::all_of(shared.all(),
                             [&ties](const auto& each) { return HXL3_line_up(ties, each).can_be(); });
}

// Angles between lines obey the triangle rule: over 30 and 40 degrees, 80 can't be reached. Two
// shared directions known on the same body add the angle measured there.
bool do_turns_fit(const std::vector<tie>& ties, const HXL3_shared_directions& shared) {
  HXL3_shared_directions all = shared;
  std::vector<way> turns;
  const auto add = [&turns](std::size_t a, std::size_t b, double angle) {
    turns.push_back({a, b, angle});
    turns.push_back({b, a, angle});
  };
  for (const tie& each : ties)
    if (each.angle) add(all.number_of(each.ends[0]), all.number_of(each.ends[1]), *each.angle);
  const std::vector<HXL3_shared_direction>& directions = all.all();
  for (std::size_t i = 1; i < directions.size(); ++i)
    for (std::size_t k = 0; k < i; ++k)
      for (int body = 0; body < directions[i].body_count(); ++body)
        if (const HXL3_dir_3d* a = directions[i].on(body), *b = directions[k].on(body); a && b)
          add(i, k, HXL3_line_angle(*a, *b));
  constexpr double rounding = 10.0 * HXL3_hardly_any;
  return is_none_shorter_round(turns, directions.size(), rounding);
}

// From a line or plane, only a way that is as long from all of it leads on.
bool do_gaps_fit(const std::vector<tie>& ties, const HXL3_shared_directions&) {
  std::vector<tie::end> ends;
  // Ends that lie together get one number, so that ways through either of them join up.
  const auto number_of = [&ends](const tie::end& end) {
    const auto is_there = [&end](const tie::end& each) { return HXL3_lie_together(each, end); };
    const auto found = std::ranges::find_if(ends, is_there);
    const std::size_t number = found - ends.begin();
    if (found == ends.end()) ends.push_back(end);
    return number;
  };
  std::vector<way> gaps;
  double longest = 0.0;
  for (const tie& each : ties) {
    if (!each.gap) continue;
    const std::size_t numbers[] = {number_of(each.ends[0]), number_of(each.ends[1])};
    // Shapes are ordered point, line, plane. A point leads on to a plane, but not back: other
    // places on the plane are farther from that point.
    for (const int i : {0, 1})
      if (const shape from = each.ends[i].is, to = each.ends[1 - i].is;
          from == shape::point || (from <= to && each.angle))
        gaps.push_back({numbers[i], numbers[1 - i], *each.gap});
  }
  for (std::size_t i = 0; i < ends.size(); ++i)
    for (std::size_t k = 0; k < ends.size(); ++k)
      if (const std::optional<double> size = i == k ? std::nullopt : HXL3_way_between(ends[i], ends[k]))
        gaps.push_back({i, k, *size});
  for (const way& each : gaps) longest = std::max(longest, each.size);
  // A way round adds up the rounding of its steps, so the allowance grows with the number of ties.
  return is_none_shorter_round(gaps, ends.size(),
                               static_cast<double>(ties.size()) * HXL3_near_length(longest));
}

// Bodies that share three directions square to each other are only shifted against one another. So it is
// known how far two points on them are apart along each of these.
bool do_corners_fit(const std::vector<tie>& ties, const HXL3_shared_directions& shared) {
  return std::ranges::all_of(ties, [&](const tie& each) {
    if (!each.by || each.has(shape::plane)) return true;
    const auto& [a, b] = each.ends;
    std::vector<HXL3_dir_3d> square;
    std::vector<std::pair<double, double>> apart{{0.0, 0.0}};
    for (const HXL3_shared_direction& along : shared.all()) {
      const auto is_square = [&](const HXL3_dir_3d& other) {
        return HXL3_lie_square(*along.on(a.on), other);
      };
      // The order matters: on() can give null for a body, and the square check reads through it.
      if (!HXL3_counts_along(each, along) || !std::ranges::all_of(square, is_square)) continue;
      square.push_back(*along.on(a.on));
      std::vector<std::pair<double, double>> next;
      // Each range along this direction is combined with each one so far, by Pythagoras: 3 and 4
      // give 5, and 12 along a third direction gives 13.
      for (const auto& [least, most] : HXL3_line_up(ties, along, {a.on, b.on}).find_apart(a, b, along))
        for (const auto& [least_before, most_before] : apart)
          next.emplace_back(std::hypot(least, least_before), std::hypot(most, most_before));
      if (next.empty()) return true;
      apart.swap(next);
    }
    // With fewer directions part of the distance stays unknown, so nothing is proved. A line needs
    // one less, as distance from it has no part along it.
    return square.size() < (each.has(shape::line) ? 2 : 3) ||
           std::ranges::any_of(apart, [&each](const auto& range) {
             return range.first <= *each.gap && *each.gap <= range.second;
           });
  });
}

// Each tells whether the ties can be as they say, when these directions are shared. The one that takes the
// least time comes first. To prove more, add another one.
using proof = bool (*)(const std::vector<tie>&, const HXL3_shared_directions&);
// One false counts as a contradiction, so a proof has to return true where it can't tell.
constexpr proof proofs[] = {do_turns_fit, do_gaps_fit, do_lines_fit, do_corners_fit};

// What hangs on a single tie can follow it.
void leave_out_loose(std::vector<tie>& ties) {
  // A body used by one tie can follow it. Counts drop during the pass, so in a chain stored in
  // order the whole chain goes at once.
  std::map<int, int> uses;
  for (const tie& each : ties)
    for (const tie::end& end : each.ends) ++uses[end.on];
  const auto is_loose = [&uses](const tie& each) {
    int &first = uses[each.ends[0].on], &second = uses[each.ends[1].on];
    if (first > 1 && second > 1) return false;
    --first;
    --second;
    return true;
  };
  while (std::erase_if(ties, is_loose) > 0) std::ranges::reverse(ties);  // a chain is loose from both ends
}

// Takes a copy, as ties are dropped, reversed and added here while callers rely on their own
// order. No ties at all can be.
bool can_be(std::vector<tie> ties) {
  leave_out_loose(ties);
  if (ties.size() > HXL3_many || std::ranges::all_of(ties, &tie::holds)) return true;
  HXL3_add_joined(ties);
  HXL3_shared_directions shared;
  return shared.find(ties) && std::ranges::all_of(proofs, [&](proof fits) { return fits(ties, shared); });
}

// Those between the bodies on the shortest way round through one. Known geometry is a body.
std::vector<tie> find_ring_through(const HXL3_v_node& one, const std::vector<tie>& ties) {
  const auto start = std::ranges::find(ties, &one, &tie::by);
  if (start == ties.end()) return {};
  // The ties of the constraint itself are left out, or the way round would be that one step.
  std::map<int, std::vector<int>> next_to;
  for (const tie& each : ties)
    if (each.by != &one)
      for (const tie::end& end : each.ends) next_to[end.on].push_back(each.other_than(end).on);
  const int first = start->ends[0].on, last = start->ends[1].on;
  std::map<int, int> reached_from{{first, first}};
  std::vector<int> reached{first};
  // Goes by index, since reached grows during the walk. Breadth first makes the first way found
  // one with the fewest bodies.
  for (std::size_t i = 0; i < reached.size() && !reached_from.contains(last); ++i)
    for (const int body : next_to[reached[i]])
      if (reached_from.try_emplace(body, reached[i]).second) reached.push_back(body);
  if (!reached_from.contains(last)) return {};
  std::set<int> own{first};
  for (int body = last; body != first; body = reached_from[body]) own.insert(body);
  std::vector<tie> ring;
  // Takes in the constraint's own ties and others between these bodies, even those the walk didn't
  // use.
  std::ranges::copy_if(ties, std::back_inserter(ring), [&own](const tie& each) {
    return own.contains(each.ends[0].on) && own.contains(each.ends[1].on);
  });
  return ring;
}

}  // namespace

bool HXL3_certainly_contradict(const HXL3_linked_bodies& linked) {
  return !can_be(HXL3_find_certain_ties(linked));
}

std::vector<HXL3_d_node*> HXL3_find_certain_contradiction(const HXL3_linked_bodies& linked,
                                                          const HXL3_v_node& unmet) {
  constexpr std::size_t few = 30;  // all of them can be looked at
  std::vector<tie> ties = HXL3_find_certain_ties(linked), ring = find_ring_through(unmet, ties);
  // An empty ring can be, so it falls through to the whole set.
  if (!can_be(ring))
    ties.swap(ring);
  else if (ties.size() > few || can_be(ties))
    return {};
  // What is asked of the same ends says plainly what others only say together. It is left out last.
  std::ranges::stable_partition(ties, [&unmet, all = ties](const tie& each) {
    // Reads a copy, because the partition moves the ties meanwhile.
    return std::ranges::none_of(
        all, [&](const tie& other) { return other.by == &unmet && HXL3_share_end(each, other); });
  });
  HXL3_leave_out_innocent(ties, [](const std::vector<tie>& some) { return !can_be(some); });
  // Several ties may come from one constraint, which is named once.
  std::vector<HXL3_d_node*> constraints;
  for (const tie& each : ties)
    if (std::ranges::find(constraints, each.by) == constraints.end()) constraints.push_back(each.by);
  return constraints;
}
