#include "judge/conflict_proofs.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <functional>
#include <initializer_list>
#include <limits>
#include <map>
#include <memory_resource>
#include <numeric>
#include <queue>
#include <span>
#include <tuple>
#include <utility>

#include "foundation/body_rings.h"
#include "foundation/thresholds.h"
#include "judge/blocking_chain.h"
#include "judge/deletion_filter.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "place/turned_over.h"
#include "preproc/feature_relations.h"
#include "preproc/offset_network.h"
#include "preproc/parallel_registry.h"
#include "preproc/too_large.h"

namespace {

using tie = HXL3_feature_relation;
using shape = tie::shape;

struct way {
  std::size_t from, to;     // numbers of things
  double least, most;       // with rounding. Where it isn't exact, only the most is known
  const tie* by = nullptr;  // none on one body
  bool is_exact = true;
  bool is_straight = false;  // on that body none is shorter

  // Twice how many are asked. A radius mostly counts for two.
  int cost() const {
    if (!by) return 0;
    const auto follows = std::ranges::count_if(by->follows_from, [](const auto* d) { return d != nullptr; });
    return 2 * std::max(1, static_cast<int>(follows)) + int{by->radii[0] != nullptr} +
           int{by->radii[1] != nullptr};
  }
};

using ways_by_thing = std::vector<std::vector<const way*>>;

struct many_ways {
  std::vector<way> all;
  std::size_t things;  // that these join

  ways_by_thing sorted_by(std::size_t way::*end) const {
    ways_by_thing sorted(things);
    for (const way& each : all) sorted[each.*end].push_back(&each);
    return sorted;
  }
};

// How far each thing is known to be from one, and the farthest of them.
struct known_gaps {
  std::vector<const way*> to;
  double longest = 0.0;

  known_gaps(std::size_t start, const ways_by_thing& ways_from) : to(ways_from.size()) {
    for (const way* each : ways_from[start]) {
      if (!each->is_exact || (to[each->to] && to[each->to]->least >= each->least)) continue;
      longest = std::max(longest, each->least);
      to[each->to] = each;
    }
  }
};

// Whether one that is known to be far from the start is nearer by a way round, whatever that costs.
bool is_any_nearer(std::size_t start, const ways_by_thing& ways_from, const known_gaps& known) {
  std::array<std::byte, 2000> room;
  std::pmr::monotonic_buffer_resource memory(room.data(), room.size());
  std::pmr::vector<double> shortest(ways_from.size(), std::numeric_limits<double>::infinity(), &memory);
  std::pmr::vector<const way*> last(ways_from.size(), &memory);
  using reached = std::pair<double, std::size_t>;
  std::priority_queue<reached, std::pmr::vector<reached>, std::greater<>> next{&memory};
  for (next.emplace(shortest[start] = 0.0, start); !next.empty();) {
    const auto [gone, here] = next.top();
    next.pop();
    if (gone > shortest[here]) continue;
    if (known.to[here] && known.to[here]->least > gone) return true;
    const bool was_straight = last[here] && last[here]->is_straight;
    for (const way* each : ways_from[here]) {
      const double there = gone + each->most;
      // So it also ends where a way isn't a number.
      if ((was_straight && each->is_straight) || !(there < known.longest && there < shortest[each->to]))
        continue;
      last[each->to] = each;
      next.emplace(shortest[each->to] = there, each->to);
    }
  }
  return false;
}

// Whether nothing that is known to be far is near by a way round through others.
bool can_be(const many_ways& ways) {
  const ways_by_thing ways_from = ways.sorted_by(&way::from);
  for (std::size_t start = 0; start < ways.things; ++start)
    if (is_any_nearer(start, ways_from, known_gaps(start, ways_from))) return false;
  return true;
}

bool has_part_in(const HXL3_v_node* v, const way& each) {
  const auto is_it = [v](const HXL3_v_node* other) { return other == v; };
  return each.by && (each.by->by == v || std::ranges::any_of(each.by->radii, is_it) ||
                     std::ranges::any_of(each.by->follows_from, is_it));
}

// From where these lead to each thing, or from each to where one of them begins.
std::vector<double> find_shortest(const ways_by_thing& ways_on, const std::vector<const way*>& by,
                                  bool backwards) {
  std::vector shortest(ways_on.size(), std::numeric_limits<double>::infinity());
  using reached = std::pair<double, std::size_t>;
  std::priority_queue<reached, std::vector<reached>, std::greater<>> next;
  const auto reach = [&](const way& last, double gone) {
    const std::size_t there = backwards ? last.from : last.to;
    if (gone < shortest[there]) next.emplace(shortest[there] = gone, there);
  };
  for (const way* each : by) reach(*each, backwards ? 0.0 : each->most);
  while (!next.empty()) {
    const auto [gone, here] = next.top();
    next.pop();
    if (gone > shortest[here]) continue;
    for (const way* each : ways_on[here]) reach(*each, gone + each->most);
  }
  return shortest;
}

// From where something is known to be far that may be nearer by a way round on which this constraint lies.
std::vector<std::size_t> find_starts_around(const HXL3_v_node* v, const many_ways& ways,
                                            const ways_by_thing& ways_from) {
  std::vector<const way*> own;
  for (const way& each : ways.all)
    if (has_part_in(v, each)) own.push_back(&each);
  if (own.empty()) return {};
  const std::vector<double> before = find_shortest(ways.sorted_by(&way::to), own, true),
                            behind = find_shortest(ways_from, own, false);
  std::vector<std::size_t> starts;
  for (const way& each : ways.all)
    if (each.is_exact && (has_part_in(v, each) || before[each.from] + behind[each.to] < each.least))
      starts.push_back(each.from);
  std::ranges::sort(starts);
  starts.erase(std::ranges::unique(starts).begin(), starts.end());
  return starts;
}

// What can't be: where as few as possible say so, and of these the clearest. One of them may be given.
std::vector<way> find_shorter_round(const many_ways& ways, const HXL3_v_node* one) {
  struct step {
    std::size_t to;
    const way* last;
    std::size_t before;
  };
  using reached = std::tuple<int, double, std::size_t>;  // at what cost, how far, and by which step
  const std::size_t things = ways.things;
  const ways_by_thing ways_from = ways.sorted_by(&way::from);
  std::vector<way> found;
  std::pair best(std::numeric_limits<int>::max(), 0.0);
  std::vector<std::size_t> starts(things);
  std::iota(starts.begin(), starts.end(), 0);
  if (one) starts = find_starts_around(one, ways, ways_from);
  for (const std::size_t start : starts) {
    if (!found.empty() && things > HXL3_many) break;  // among many, the first that tells it is enough
    const known_gaps known(start, ways_from);
    if (!is_any_nearer(start, ways_from, known)) continue;
    // To each the last one that was found, and the shortest of those that led on.
    std::vector seen(things, std::pair(std::numeric_limits<int>::max(), 0.0));
    std::vector shortest(things, std::numeric_limits<double>::infinity());
    std::vector<step> steps{{start, nullptr, 0}};
    std::priority_queue<reached, std::vector<reached>, std::greater<>> next;
    for (next.emplace(0, 0.0, 0); !next.empty();) {
      const auto [cost, gone, number] = next.top();
      const std::size_t here = steps[number].to;
      next.pop();
      if (cost > best.first) break;
      if (gone >= shortest[here]) continue;
      shortest[here] = gone;
      if (const way* direct = known.to[here]; direct && direct->least > gone)
        if (const std::pair now(cost + direct->cost(), gone - direct->least); now < best) {
          best = now;
          found.assign(1, *direct);
          for (std::size_t past = number; past > 0; past = steps[past].before)
            found.push_back(*steps[past].last);
        }
      const bool was_straight = number > 0 && steps[number].last->is_straight;
      for (const way* each : ways_from[here]) {
        const std::pair there(cost + each->cost(), gone + each->most);
        auto& before = seen[each->to];
        if ((was_straight && each->is_straight) ||
            !(there.second < known.longest && there.second < shortest[each->to]) ||
            (before.first <= there.first && before.second <= there.second))
          continue;
        before = there;
        next.emplace(there.first, there.second, steps.size());
        steps.push_back({each->to, each, number});
      }
    }
  }
  return found;
}

// What holds where all are can be. So only what doesn't may say otherwise.
bool is_any_open(const std::vector<tie>& ties, auto counts) {
  return std::ranges::any_of(ties, [&counts](const tie& each) { return !each.holds && counts(each); });
}

bool do_lines_fit(const std::vector<tie>& ties, const HXL3_parallel_registry& shared) {
  return std::ranges::all_of(shared.all(), [&ties](const HXL3_parallel_class& along) {
    const auto counts = [&along](const tie& each) { return HXL3_has_gap_along(each, along); };
    return !is_any_open(ties, counts) || std::ranges::count_if(ties, counts) < 2 ||
           HXL3_offset_network(ties, along).is_feasible();
  });
}

bool do_turns_fit(const std::vector<tie>& ties, const HXL3_parallel_registry& shared) {
  const auto looks_elsewhere = [](const tie& each) {
    return each.angle &&
           !HXL3_is_zero_angle(HXL3_line_angle(each.ends[0].along, each.ends[1].along) - *each.angle);
  };
  if (!is_any_open(ties, looks_elsewhere)) return true;
  HXL3_parallel_registry all = shared;
  std::vector<way> turns;
  const auto add = [&turns](std::size_t a, std::size_t b, double angle) {
    constexpr double rounding = 3.0 * HXL3_hardly_any;
    turns.push_back({a, b, angle - rounding, angle + rounding});
    turns.push_back({b, a, angle - rounding, angle + rounding});
  };
  for (const tie& each : ties)
    if (each.angle) add(all.number_of(each.ends[0]), all.number_of(each.ends[1]), *each.angle);
  const std::vector<HXL3_parallel_class>& directions = all.all();
  for (std::size_t i = 1; i < directions.size(); ++i)
    for (std::size_t k = 0; k < i; ++k)
      for (const auto& [body, along] : directions[i].places())
        if (const HXL3_dir_3d* other = directions[k].on(body)) add(i, k, HXL3_line_angle(along, *other));
  return can_be({std::move(turns), directions.size()});
}

// From a line or plane, only a way that is as long from all of it leads on.
many_ways find_gaps(const std::vector<tie>& ties) {
  struct thing {
    tie::end end;
    std::size_t number;
  };
  std::map<int, std::vector<thing>> on_body;
  std::size_t things = 0;
  const auto number_of = [&](const tie::end& end) {
    std::vector<thing>& others = on_body[end.body];
    const auto is_there = [&end](const thing& each) { return HXL3_are_one_feature(each.end, end); };
    const auto found = std::ranges::find_if(others, is_there);
    if (found != others.end()) return found->number;
    others.push_back({end, things});
    return things++;
  };
  std::vector<way> gaps;
  const auto add = [&gaps](std::size_t from, std::size_t to, double size, const tie* by, bool is_exact) {
    const double rounding = HXL3_near_length(size);
    gaps.push_back({from, to, size - rounding, size + rounding, by, is_exact, !by});
  };
  for (const tie& each : ties) {
    if (!each.gap && !each.most) continue;
    const std::size_t numbers[] = {number_of(each.ends[0]), number_of(each.ends[1])};
    for (const int i : {0, 1})
      if (const shape from = each.ends[i].kind, to = each.ends[1 - i].kind;
          from == shape::point || (from <= to && each.angle))
        add(numbers[i], numbers[1 - i], each.gap.value_or(each.most.value_or(0.0)), &each,
            each.gap.has_value());
  }
  std::size_t pairs = 0;
  for (const auto& [body, own] : on_body) pairs += own.size() * own.size();
  gaps.reserve(gaps.size() + pairs);
  for (const auto& [body, own] : on_body)
    for (const thing& from : own)
      for (const thing& to : own)
        if (const std::optional<double> size =
                &from == &to ? std::nullopt : HXL3_constant_distance(from.end, to.end))
          add(from.number, to.number, *size, nullptr, true);
  return {std::move(gaps), things};
}
bool do_gaps_fit(const std::vector<tie>& ties, const HXL3_parallel_registry&) {
  return can_be(find_gaps(ties));
}

bool do_corners_fit(const std::vector<tie>& ties, const HXL3_parallel_registry& shared) {
  return std::ranges::all_of(ties, [&](const tie& each) {
    const std::vector<HXL3_gap_component> parts = HXL3_find_gap_components(each, ties, shared.all());
    if (parts.empty()) return true;
    const HXL3_ranges rest = HXL3_find_rest_for(parts.back(), parts, *each.gap);
    return std::ranges::any_of(parts.back().ranges, [&rest](const auto& apart) {
      return std::ranges::any_of(rest, [&apart](const auto& left) {
        return apart.first <= left.second && left.first <= apart.second;
      });
    });
  });
}

// Each tells whether the ties can be as they say, when these directions are shared. The one that takes the
// least time comes first. To prove more, add another one.
using proof = bool (*)(const std::vector<tie>&, const HXL3_parallel_registry&);
constexpr proof proofs[] = {do_turns_fit, do_lines_fit, do_gaps_fit, do_corners_fit};

// What hangs on a single body can follow it. So what contradicts itself lies in one ring.
std::vector<std::vector<tie>> find_rings(std::vector<tie> ties) {
  std::vector<std::vector<tie>> rings;
  if (ties.size() < 2) return rings;
  const auto joins_same = [&ties](const tie& each) {
    return each.end_on(ties.front().ends[0].body) && each.end_on(ties.front().ends[1].body);
  };
  if (std::ranges::all_of(ties, joins_same)) {
    rings.push_back(std::move(ties));
    return rings;
  }
  std::vector<std::vector<int>> joined;
  int last = 0;
  for (const tie& each : ties) {
    joined.push_back({each.ends[0].body, each.ends[1].body});
    last = std::max({last, each.ends[0].body, each.ends[1].body});
  }
  const auto do_many_join_one = [&](const std::vector<int>& constraints) {
    if (constraints.size() <= HXL3_many) return false;
    std::vector<std::size_t> ties_on(last + 1);
    for (const int i : constraints)
      for (const int body : joined[i]) ++ties_on[body];
    return std::ranges::max(ties_on) > HXL3_many;
  };
  for (HXL3_body_ring& each : HXL3_find_body_rings(joined, last + 1)) {
    if (each.constraints.size() < 2 || do_many_join_one(each.constraints)) continue;
    std::ranges::sort(each.constraints);
    std::vector<tie>& ring = rings.emplace_back();
    for (const int i : each.constraints) ring.push_back(ties[i]);
  }
  return rings;
}

// Whether its ends can't part along this way.
bool holds_along(const tie& each, const HXL3_dir_3d& way) {
  const auto slides = [&](const tie::end& end) {
    return each.has(shape::plane) ? end.kind == shape::plane && HXL3_are_perpendicular(end.along, way)
                                  : end.kind == shape::line && HXL3_are_parallel(end.along, way);
  };
  return (each.gap || each.most) && std::ranges::none_of(each.ends, slides);
}

// Whether the others hold its ends to each other, all the way round. Else there is a place for it.
bool is_closed_by(const std::vector<tie>& others, const tie& open) {
  const std::optional<HXL3_dir_3d> shift = HXL3_find_closing_translation(open);
  std::vector<int> reached{open.ends[0].body};
  for (std::size_t next = 0; next < reached.size(); ++next)
    for (const tie& each : others) {
      const tie::end* const here = &each == &open ? nullptr : each.end_on(reached[next]);
      if (!here || (shift && !holds_along(each, *shift))) continue;
      const int there = each.other_than(*here).body;
      if (there == open.ends[1].body) return true;
      if (std::ranges::find(reached, there) == reached.end()) reached.push_back(there);
    }
  return false;
}

// The first proof that they can't be as they say, or null.
const proof* find_against(const std::vector<tie>& asked, std::span<const proof> by = proofs) {
  const auto may_be_wrong = [&asked](const tie& each) { return !each.holds && is_closed_by(asked, each); };
  if (std::ranges::none_of(asked, may_be_wrong)) return nullptr;
  std::vector<tie> ties = asked;
  HXL3_add_derived_relations(ties);
  HXL3_parallel_registry shared;
  const bool do_only_gaps_count = by.size() == 1 && by.front() == do_gaps_fit;
  if (!do_only_gaps_count && !shared.find(ties)) return by.data();
  const auto found = std::ranges::find_if_not(by, [&](proof each) { return each(ties, shared); });
  return found == by.end() ? nullptr : &*found;
}

std::vector<HXL3_v_node*> find_asked(const std::vector<tie>& ties) {
  std::vector<HXL3_v_node*> asked;
  const auto add = [&asked](HXL3_v_node* v) {
    if (v && std::ranges::find(asked, v) == asked.end()) asked.push_back(v);
  };
  for (const tie& each : ties) {
    add(each.by);
    std::ranges::for_each(each.radii, add);
    std::ranges::for_each(each.follows_from, add);
  }
  return asked;
}

// By lengths it leads on by what follows from others. Fewer of these may do, but where a length
// between points is too long for them.
std::vector<HXL3_v_node*> find_shorter_round(const std::vector<tie>& ring, const HXL3_v_node* one = nullptr) {
  std::vector<tie> all = ring, around;
  HXL3_add_derived_relations(all);
  for (const way& each : find_shorter_round(find_gaps(all), one))
    if (each.by) around.push_back(*each.by);
  const auto follows = [](const tie& each) { return !each.by; };
  const bool may_fewer_do =
      !around.empty() && (follows(around.front()) || !around.front().is_all(shape::point));
  if (may_fewer_do && std::ranges::any_of(around, follows)) return {};
  return find_asked(around);
}

// What contradicts itself alone.
std::vector<HXL3_v_node*> find_too_large(const HXL3_linked_bodies& linked) {
  for (HXL3_d_node* d : linked.constraints)
    if (std::vector<HXL3_v_node*> few = HXL3_find_too_large(*d, linked); !few.empty()) return few;
  return {};
}

}  // namespace

bool HXL3_are_proven_infeasible(const HXL3_linked_bodies& linked) {
  return !find_too_large(linked).empty() ||
         std::ranges::any_of(find_rings(HXL3_find_lasting_ties(linked)),
                             [](const std::vector<tie>& ring) { return find_against(ring) != nullptr; });
}

std::vector<HXL3_v_node*> HXL3_find_proven_conflict(const HXL3_linked_bodies& linked) {
  if (std::vector<HXL3_v_node*> few = find_too_large(linked); !few.empty()) return few;
  for (std::vector<tie>& ring : find_rings(HXL3_find_lasting_ties(linked))) {
    // Mostly these are enough, and to prove it of them takes less than of the whole ring.
    std::vector<tie> needed = HXL3_find_blocking_chain(ring);
    if (!needed.empty() && find_against(needed)) return find_asked(needed);
    const proof* const first = find_against(ring);
    if (!first) continue;
    if (std::vector<HXL3_v_node*> few = find_shorter_round(ring); !few.empty()) return few;
    const auto is_needed = [&needed](const tie& each) {
      return std::ranges::find(needed, each.by, &tie::by) != needed.end();
    };
    std::erase_if(ring, is_needed);
    const auto with_needed = [&needed](std::vector<tie> some) {
      some.insert(some.end(), needed.begin(), needed.end());
      return some;
    };
    HXL3_filter_by_deletion(ring, [&](const std::vector<tie>& some) {
      return find_against(with_needed(some), {first, 1});
    });
    return find_asked(with_needed(ring));
  }
  return {};
}

std::vector<HXL3_v_node*> HXL3_find_length_conflict(const HXL3_linked_bodies& linked,
                                                    const HXL3_v_node& one) {
  for (const std::vector<tie>& ring : find_rings(HXL3_find_lasting_ties(linked)))
    if (std::vector<HXL3_v_node*> fewest = find_shorter_round(ring, &one); !fewest.empty()) return fewest;
  return {};
}
