#include "judge/certain_contradiction.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <iterator>
#include <map>
#include <optional>
#include <set>
#include <span>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"
#include "judge/ways_round.h"
#include "linked/certain_ties.h"
#include "linked/line_up.h"
#include "linked/linked_blocks.h"
#include "linked/shared_directions.h"
#include "nodes/dimensions/d_node.h"

namespace {

using tie = HXL3_certain_tie;
using shape = tie::shape;

using range = HXL3_range;
using ranges = HXL3_ranges;
using view = HXL3_ways_round;

// How much has to be looked at until a contradiction is certain: what takes the least time comes first.
enum class depth { lines, turns, gaps, all };

// Whether all that the ties say fits together.
class reasoning {
 public:
  explicit reasoning(const std::vector<tie>& ties) : ties_(ties) { HXL3_add_joined(ties_); }

  // None where that shows no contradiction.
  std::optional<depth> find_contradiction(depth most) const {
    HXL3_shared_directions directions;
    depth needed = depth::lines;
    const auto can_be = [&](const HXL3_shared_directions& each) {
      const std::optional<depth> misfit = find_misfit(each, most);
      needed = std::max(needed, misfit.value_or(needed));
      return !misfit;
    };
    if (!directions.find(ties_) || !directions.any_way(ties_, can_be)) return needed;
    return {};
  }

 private:
  enum class which { unmet, met };  // where all are

  // What is unmet mostly shows it, and the others only show the same once more.
  std::optional<depth> find_misfit(const HXL3_shared_directions& directions, depth most) const {
    if (!do_lines_fit(directions)) return depth::lines;
    if (most >= depth::turns && !do_turns_fit(directions, which::unmet)) return depth::turns;
    if (most >= depth::gaps && !do_gaps_fit(directions, which::unmet)) return depth::gaps;
    if (most < depth::all || (do_turns_fit(directions, which::met) && do_gaps_fit(directions, which::met)))
      return {};
    return depth::all;
  }
  bool does_each_fit(which some, auto fits) const {
    return std::ranges::all_of(
        ties_, [&](const tie& each) { return each.holds != (some == which::met) || fits(each); });
  }

  bool do_lines_fit(const HXL3_shared_directions& directions) const {
    return std::ranges::all_of(directions.all(),
                               [this](const auto& each) { return HXL3_line_up(ties_, each).can_be(); });
  }

  bool do_turns_fit(const HXL3_shared_directions& directions, which some) const {
    const view turns(view::turn, ties_);
    return does_each_fit(some, [&](const tie& each) {
      return !each.angle ||
             (is_in(*each.angle, turns.reach(each)) &&
              std::ranges::all_of(directions.all(), [&](const auto& known) {
                const HXL3_dir_3d *first = known.on(each.ends[0].on), *second = known.on(each.ends[1].on);
                if (!first || !second) return true;
                const double angle1 = HXL3_line_angle(*first, each.ends[0].along),
                             angle2 = HXL3_line_angle(*second, each.ends[1].along);
                return range{std::abs(angle1 - angle2) - HXL3_hardly_any, angle1 + angle2 + HXL3_hardly_any}
                    .contains(*each.angle);
              }));
    });
  }

  // In whichever parts they are seen. Planes have been lined up already.
  bool do_gaps_fit(const HXL3_shared_directions& directions, which some) const {
    const view whole(view::whole, ties_);
    std::vector<view> ahead, beside;
    for (const HXL3_shared_direction& each : directions.all()) {
      ahead.emplace_back(view::along, ties_, &each);
      beside.emplace_back(view::across, ties_, &each);
    }
    const auto is_reached = [&](const tie& each) {
      if (!each.gap) return true;
      if (!is_in(*each.gap, whole.reach(each))) return false;
      if (each.has(shape::plane)) return true;
      std::vector<part> parts;
      for (std::size_t i = 0; i < ahead.size(); ++i) {
        const bool is_ahead = ahead[i].tells(each);  // else its lines lie along the direction
        const ranges here = is_ahead ? ahead[i].reach_in_line(each) : ranges{{0.0, 0.0}};
        if (beside[i].tells(each) && !is_made_of(*each.gap, std::array{here, beside[i].reach(each)}))
          return false;
        if (is_ahead) parts.push_back({*directions.all()[i].on(each.ends[0].on), here});
      }
      return fits_to_squares(each, parts);
    };
    const HXL3_shifted_blocks blocks(directions, ahead);
    return does_each_fit(some, is_reached) && (!blocks.are_any() || do_gaps_fit(directions, blocks, some));
  }
  // From block to block.
  bool do_gaps_fit(const HXL3_shared_directions& directions, const HXL3_shifted_blocks& blocks,
                   which some) const {
    const view whole(view::whole, ties_, nullptr, &blocks);
    if (!does_each_fit(some, [&whole](const tie& each) {
          return !each.gap || !each.is_all(shape::point) || is_in(*each.gap, whole.reach(each));
        }))
      return false;
    return std::ranges::all_of(directions.all(), [&](const HXL3_shared_direction& direction) {
      const view beside(view::across, ties_, &direction, &blocks);
      return does_each_fit(some, [&](const tie& each) {
        return !beside.tells(each) || !each.has(shape::line) || is_in(*each.gap, beside.reach(each));
      });
    });
  }
  struct part {
    HXL3_dir_3d along;
    ranges reached;
  };
  // With each part, those that are square to it and to each other.
  static bool fits_to_squares(const tie& asked, const std::vector<part>& parts) {
    const std::size_t count = asked.has(shape::line) ? 2 : 3;
    return std::ranges::all_of(parts, [&](const part& first) {
      std::vector<HXL3_dir_3d> square{first.along};
      std::vector<ranges> reached{first.reached};
      for (const part& next : parts)
        if (square.size() < count && std::ranges::all_of(square, [&next](const HXL3_dir_3d& each) {
              return HXL3_lie_square(each, next.along);
            })) {
          square.push_back(next.along);
          reached.push_back(next.reached);
        }
      reached.resize(count, ranges{{}});  // one that is missing can be anything
      return is_made_of(*asked.gap, reached);
    });
  }
  static bool is_in(double size, const ranges& known) {
    return std::ranges::any_of(known, [size](const range& each) { return each.contains(size); });
  }
  static bool is_made_of(double size, std::span<const ranges> parts, const range& before = {0.0, 0.0}) {
    if (parts.empty()) return before.contains(size);
    return before.least <= size && std::ranges::any_of(parts.front(), [&](const range& next) {
             return is_made_of(size, parts.subspan(1),
                               {std::hypot(before.least, next.least), std::hypot(before.most, next.most)});
           });
  }

  std::vector<tie> ties_;  // and what follows from these
};

// What hangs on a single body can follow it. So only those that hold each other round a ring can contradict
// each other, and a single constraint never does.
std::vector<std::vector<tie>> find_rings(const std::vector<tie>& ties) {
  std::vector<std::set<int>> joined;
  int last = 0;
  for (const tie& each : ties) {
    joined.push_back({each.ends[0].on, each.ends[1].on});
    last = std::max({last, each.ends[0].on, each.ends[1].on});
  }
  std::vector<std::vector<tie>> rings;
  for (HXL3_body_ring& ring : HXL3_find_body_rings(joined, last + 1)) {
    std::ranges::sort(ring.constraints);
    std::vector<tie> here;
    for (const int i : ring.constraints) here.push_back(ties[i]);
    const auto is_other = [&here](const tie& each) { return each.by != here.front().by; };
    if (std::ranges::any_of(here, is_other)) rings.push_back(std::move(here));
  }
  return rings;
}

// Whichever gap a few of them have, where two are possible.
std::optional<depth> find_contradiction(std::vector<tie> ties, depth most = depth::all) {
  constexpr std::size_t most_open = 4;
  std::vector<tie*> open;
  for (tie& each : ties)
    if (each.either_gap && open.size() < most_open) open.push_back(&each);
  depth needed = depth::lines;
  for (unsigned choice = 0; choice < 1u << open.size(); ++choice) {
    for (std::size_t i = 0; i < open.size(); ++i) open[i]->gap = (*open[i]->either_gap)[choice >> i & 1u];
    const std::optional<depth> found = reasoning(ties).find_contradiction(most);
    if (!found) return {};
    needed = std::max(needed, *found);
  }
  return needed;
}
bool do_contradict(const std::vector<tie>& ties, depth most = depth::all) {
  return std::ranges::any_of(find_rings(ties),
                             [most](const auto& ring) { return find_contradiction(ring, most).has_value(); });
}

}  // namespace

bool HXL3_certainly_contradict(const HXL3_linked_bodies& linked) {
  return do_contradict(HXL3_find_certain_ties(linked));
}

namespace {

// Those between the bodies on the shortest way round through one. Known geometry is a body.
std::vector<tie> find_ring_through(const HXL3_v_node& one, const std::vector<tie>& ties) {
  const auto start = std::ranges::find(ties, &one, &tie::by);
  if (start == ties.end()) return {};
  std::map<int, std::vector<int>> next_to;
  for (const tie& each : ties)
    if (each.by != &one)
      for (const tie::end& end : each.ends) next_to[end.on].push_back(each.other_than(end).on);
  const int first = start->ends[0].on, last = start->ends[1].on;
  std::map<int, int> reached_from{{first, first}};
  std::vector<int> reached{first};
  for (std::size_t i = 0; i < reached.size() && !reached_from.contains(last); ++i)
    for (const int body : next_to[reached[i]])
      if (reached_from.try_emplace(body, reached[i]).second) reached.push_back(body);
  if (!reached_from.contains(last)) return {};
  std::set<int> own{first};
  for (int body = last; body != first; body = reached_from[body]) own.insert(body);
  std::vector<tie> ring;
  std::ranges::copy_if(ties, std::back_inserter(ring), [&own](const tie& each) {
    return own.contains(each.ends[0].on) && own.contains(each.ends[1].on);
  });
  return ring;
}

// Then they don't contradict each other.
bool do_hold(const std::vector<tie>& ties) { return std::ranges::all_of(ties, &tie::holds); }

// What runs along the same as the only one that isn't met comes first, and so is left out last: it says
// plainly what others would only say together.
void put_alike_first(std::vector<tie>& ties) {
  if (std::ranges::count(ties, false, &tie::holds) != 1) return;
  const tie unmet = *std::ranges::find(ties, false, &tie::holds);
  const auto count_alike = [&unmet](const tie& each) {
    return std::ranges::count_if(unmet.ends, [&each](const tie::end& end) {
      const tie::end* other = each.end_on(end.on);
      return other && HXL3_lie_parallel(other->along, end.along);
    });
  };
  std::ranges::stable_sort(ties, std::greater(), count_alike);
}

// As few of them as contradict each other.
std::vector<tie> find_needed(std::vector<tie> ties, depth needed_depth) {
  put_alike_first(ties);
  std::vector<tie> needed;
  const auto is_enough = [&](std::size_t count) {
    std::vector<tie> some(ties.begin(), ties.begin() + count);
    some.insert(some.end(), needed.begin(), needed.end());
    return !do_hold(some) && do_contradict(some, needed_depth);
  };
  // From the last one on, each is needed, or more and more at once aren't.
  for (std::size_t step = 1; !ties.empty();) {
    const std::size_t fewer = ties.size() - std::min(step, ties.size());
    if (is_enough(fewer)) {
      ties.resize(fewer);
      step *= 2;
    } else if (step > 1) {
      step /= 2;
    } else {
      needed.insert(needed.begin(), ties.back());
      ties.pop_back();
    }
  }
  return needed;
}

}  // namespace

std::vector<HXL3_d_node*> HXL3_find_certain_contradiction(const HXL3_linked_bodies& linked,
                                                          const HXL3_v_node& unmet) {
  constexpr std::size_t few = 30;  // among these, it doesn't matter which was met first
  std::vector<tie> ties = HXL3_find_certain_ties(linked);
  if (ties.size() > few) ties = find_ring_through(unmet, ties);
  std::vector<HXL3_d_node*> constraints;
  for (std::vector<tie>& ring : find_rings(ties)) {
    const std::optional<depth> needed_depth = do_hold(ring) ? std::nullopt : find_contradiction(ring);
    if (!needed_depth) continue;
    for (const tie& each : find_needed(std::move(ring), *needed_depth))
      if (std::ranges::find(constraints, each.by) == constraints.end()) constraints.push_back(each.by);
    break;
  }
  return constraints;
}
