/*
 * Finds out whether constraints between bodies contradict each other for certain, and which few of
 * them do. The constraints come as ties, which are split into rings of bodies; in each ring, the
 * angle or gap of a tie is compared with what the ways round through the other ties allow. Where a
 * limit on the work is reached, the reasoning goes on with less knowledge, or with wider ranges.
 * To name the culprits, the same test is repeated on fewer and fewer ties until only needed ones
 * are left.
 */
#include "numeric/bodies/certain_contradiction.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <numeric>
#include <set>
#include <span>

#include "foundation/tolerance.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/bodies/certain_ties.h"
#include "numeric/bodies/certain_turns.h"
#include "numeric/bodies/line_up.h"
#include "numeric/bodies/linked_blocks.h"
#include "numeric/bodies/shared_directions.h"

namespace {

using tie = HXL3_certain_tie;
using shape = tie::shape;

constexpr double hardly = 1e-6;  // of angles: so near, something may still hold

struct range {
  double least = 0.0, most = std::numeric_limits<double>::infinity();
};
using ranges = std::vector<range>;

// Ranges that only touch still share a single value, and an empty result means that nothing fits
// both.
ranges common_to(const ranges& some, const ranges& others) {
  ranges common;
  for (const range& a : some)
    for (const range& b : others)
      if (std::max(a.least, b.least) <= std::min(a.most, b.most))
        common.push_back({std::max(a.least, b.least), std::min(a.most, b.most)});
  return common;
}

// --- Round in a ring ---

// The pieces of a way from one end to the other.
struct way_round {
  std::vector<double> pieces = {};
  double slack = 0.0;  // by so much other pieces may lead on or back
  double rounding = 0.0;

  void add(double piece) {
    pieces.push_back(piece);
    // Each piece adds its own rounding, so a longer way gets a wider margin.
    rounding += HXL3_near_length(piece);
  }
  // How far it can lead: the longest piece can't be longer than all others together.
  range reach() const {
    // Needs at least one piece. With pieces 10, 3 and 2 the sum is 15, so the ends are between 2 *
    // 10 - 15 = 5 and 15 apart. Without a dominant piece the lower limit falls below zero, which
    // excludes nothing.
    const double sum = std::accumulate(pieces.begin(), pieces.end(), 0.0);
    const double off = slack + rounding;
    return {2.0 * std::ranges::max(pieces) - sum - off, sum + off};
  }
  // The same in line, where each piece leads on or back.
  ranges reach_in_line() const {
    constexpr std::size_t most = 64;
    // The distances from the start that are possible so far. Only their size matters, so stepping
    // back past the start is mirrored: after 5 and 3 they are 2 and 8, and a further 2 makes them
    // 0, 4, 6 and 10.
    std::vector<double> sums{0.0};
    for (const double piece : pieces) {
      std::vector<double> next;
      for (const double sum : sums) next.insert(next.end(), {sum + piece, std::abs(sum - piece)});
      std::ranges::sort(next);
      // Sums that differ by less than the rounding become one, which keeps the list from doubling
      // with every piece. The wider margin below makes up for what is dropped.
      next.erase(std::ranges::unique(next, [this](double a, double b) { return b - a < rounding; }).begin(),
                 next.end());
      // With too many sums, the plain range from the longest piece has to do.
      if (next.size() > most) return {reach()};
      sums = std::move(next);
    }
    const double off = slack + rounding * static_cast<double>(1 + pieces.size());
    ranges found;
    for (const double sum : sums) {
      // The sums are in ascending order, so a new range starts only where there is a hole. Sums 2
      // and 8 with a margin of 1 give 1 to 3 and 7 to 9; with a margin of 4 they give the single
      // range 0 to 12.
      if (found.empty() || found.back().most < sum - off) found.push_back({std::max(0.0, sum - off), 0.0});
      found.back().most = sum + off;
    }
    return found;
  }
};

// What is seen of the ways between the ends of ties: how far they turn, how far they lead, or how far along
// or across a direction.
class view {
 public:
  enum kind { turn, whole, along, across };

  // Ties are kept by address. The vector has to outlive the view unchanged, and questions have to
  // be asked with its own elements, or a tie wouldn't be recognised and left out of its own way
  // round.
  view(kind of, const std::vector<tie>& ties, const HXL3_shared_direction* direction = nullptr)
      : of_(of), direction_(direction) {
    for (const tie& each : ties)
      if (const std::optional<double> size = size_of(each)) ties_.push_back({&each, *size, is_exact(each)});
  }

  bool tells(const tie& asked) const {
    return std::ranges::any_of(ties_, [&asked](const seen& each) { return each.by == &asked; });
  }
  // How far it can be from one end to the other, as the others tell.
  range reach(const tie& asked) const {
    range found;
    for (const way_round& way : go_round(asked)) {
      const range here = way.reach();
      found = {std::max(found.least, here.least), std::min(found.most, here.most)};
    }
    return found;
  }
  ranges reach_in_line(const tie& asked) const {
    ranges found{{}};
    for (const way_round& way : go_round(asked)) found = common_to(found, way.reach_in_line());
    return found;
  }

 private:
  struct seen {
    const tie* by;
    double size;
    bool is_exact;  // and not only no more than that
  };

  std::optional<double> size_of(const tie& each) const {
    if (of_ == turn) return each.angle;
    if (of_ == whole) return each.is_all(shape::point) ? each.gap : std::nullopt;
    if (of_ == along) return HXL3_counts_along(each, *direction_) ? each.gap : std::nullopt;
    // Across a direction, a line counts only if it is parallel to it, since then each of its
    // places is equally far across.
    const auto counts = [this](const tie::end& end) {
      const HXL3_dir_3d* way = direction_->on(end.on);
      return way && (end.is == shape::point || (end.is == shape::line && HXL3_lie_parallel(*way, end.along)));
    };
    return counts(each.ends[0]) && counts(each.ends[1]) ? each.gap : std::nullopt;
  }
  // Between two points, a gap of 5 says only that they are at most 5 apart along a direction. A
  // plane fixes the part along, a line the part across, and a gap of zero is zero however it is
  // seen.
  bool is_exact(const tie& each) const {
    return of_ == turn || of_ == whole || *each.gap == 0.0 ||
           each.has(of_ == along ? shape::plane : shape::line);
  }
  double between(const tie::end& a, const tie::end& b) const {  // on one body
    if (of_ == turn) return HXL3_line_angle(a.along, b.along);
    const HXL3_vec_3d way = b.at - a.at;
    if (of_ == whole) return length(way);
    const HXL3_dir_3d& direction = *direction_->on(a.on);
    return of_ == along ? std::abs(dot(way, direction)) : length(cross(way, direction));
  }

  // From one end to the other by each of the ways that lead there without the tie itself, the shortest
  // first.
  std::vector<way_round> go_round(const tie& asked) const {
    // A step enters a body by a tie; `before` is the index of the step that led to the body it
    // left, or -1 at the start.
    struct step {
      const seen* by;
      const tie::end* to;
      int before;
    };
    std::vector<step> gone;
    std::vector<int> reached{asked.ends[0].on};
    const int goal = asked.ends[1].on;
    const auto leave = [&](int from, int before) {
      for (const seen& next : ties_) {
        const tie::end* out = next.by == &asked ? nullptr : next.by->end_on(from);
        if (!out) continue;
        const tie::end& in = next.by->other_than(*out);
        // Bodies in between are entered once, which ends the search. The goal may be entered again
        // and again, since each arrival is another way.
        if (in.on != goal && std::ranges::count(reached, in.on) > 0) continue;
        reached.push_back(in.on);
        gone.push_back({&next, &in, before});
      }
    };
    // Walks back from the goal to the start. Pieces inside a body, between the places where ties
    // hold it, alternate with the ties themselves; a tie that isn't exact only adds slack.
    const auto follow_back = [&](int last) {
      way_round way;
      const tie::end* at = &asked.ends[1];
      for (int i = last; i >= 0; i = gone[i].before) {
        const seen& by = *gone[i].by;
        way.add(between(*at, *gone[i].to));
        by.is_exact ? way.add(by.size) : void(way.slack += by.size);
        at = &by.by->other_than(*gone[i].to);
      }
      way.add(between(*at, asked.ends[0]));
      return way;
    };
    std::vector<way_round> ways;
    leave(asked.ends[0].on, -1);
    // The list grows while it is walked through, so the loop goes by index and asks for the size
    // each time.
    for (int i = 0; i < std::ssize(gone); ++i)
      gone[i].to->on == goal ? ways.push_back(follow_back(i)) : leave(gone[i].to->on, i);
    return ways;
  }

  const kind of_;
  const HXL3_shared_direction* const direction_;
  std::vector<seen> ties_;
};

// --- Whether all that the ties say fits together ---

class reasoning {
 public:
  explicit reasoning(std::vector<tie> ties) : ties_(std::move(ties)) { HXL3_add_joined(ties_); }

  bool finds_contradiction() {
    HXL3_shared_directions directions;
    // The directions have to be found first, as the other checks build on them. If even that
    // fails, the ties already contradict each other.
    return !directions.find(ties_) || !can_be(std::move(directions), 1) || !HXL3_can_turn_to_fit(ties_);
  }

 private:
  // In one of the ways that angles leave.
  bool can_be(HXL3_shared_directions directions, std::size_t ways_before) {
    constexpr std::size_t most_ways = 16;
    // Ways multiply with each nested choice: with two ways each, four choices give 16, and a fifth
    // is left open. The checks then run with the directions known so far.
    if (const auto choice = directions.find_choice(ties_);
        choice && ways_before * choice->ways.size() <= most_ways) {
      return std::ranges::any_of(choice->ways, [&](const HXL3_dir_3d& way) {
        // Each way is tried on a copy, so that a failed one leaves nothing behind for the next.
        HXL3_shared_directions turned = directions;
        return turned.share(choice->first, choice->along, choice->second, way) && turned.find(ties_) &&
               can_be(std::move(turned), ways_before * choice->ways.size());
      });
    }
    return std::ranges::all_of(directions.all(),
                               [this](const auto& each) { return HXL3_line_up(ties_, each).can_be(); }) &&
           do_turns_fit(directions) && do_gaps_fit(directions);
  }

  bool do_turns_fit(const HXL3_shared_directions& directions) const {
    const view turns(view::turn, ties_);
    return std::ranges::all_of(ties_, [&](const tie& each) {
      return !each.angle ||
             (is_in(*each.angle, turns.reach(each)) &&
              std::ranges::all_of(directions.all(), [&](const auto& known) {
                const HXL3_dir_3d *first = known.on(each.ends[0].on), *second = known.on(each.ends[1].on);
                if (!first || !second) return true;
                const double angle1 = HXL3_line_angle(*first, each.ends[0].along),
                             angle2 = HXL3_line_angle(*second, each.ends[1].along);
                // Lines at 30 and 70 degrees to a common direction are between 40 and 100 degrees
                // apart, however the bodies turn about it.
                return is_in(*each.angle, {std::abs(angle1 - angle2) - hardly, angle1 + angle2 + hardly});
              }));
    });
  }

  // In whichever parts they are seen. Planes have been lined up already.
  bool do_gaps_fit(const HXL3_shared_directions& directions) const {
    // Three views of the same gaps. `ahead` and `beside` have one entry for each direction, in the
    // order of directions.all(), so that one index serves all three.
    const view whole(view::whole, ties_);
    std::vector<view> ahead, beside;
    for (const HXL3_shared_direction& each : directions.all()) {
      ahead.emplace_back(view::along, ties_, &each);
      beside.emplace_back(view::across, ties_, &each);
    }
    return std::ranges::all_of(ties_, [&](const tie& each) {
      if (!each.gap || each.has(shape::plane)) return true;
      if (each.is_all(shape::point) && !is_in(*each.gap, whole.reach(each))) return false;
      std::vector<part> parts;
      for (std::size_t i = 0; i < ahead.size(); ++i) {
        const bool is_ahead = ahead[i].tells(each);  // else its lines lie along the direction
        const ranges here = is_ahead ? ahead[i].reach_in_line(each) : ranges{{0.0, 0.0}};
        // The parts along and across a direction are square to each other: if a gap of 5 has
        // exactly 3 along, the range across has to include 4.
        if (beside[i].tells(each) && !is_made_of(*each.gap, std::vector{here, ranges{beside[i].reach(each)}}))
          return false;
        if (is_ahead) parts.push_back({*directions.all()[i].on(each.ends[0].on), here});
      }
      return fits_to_squares(each, parts);
    });
  }
  struct part {
    HXL3_dir_3d along;
    ranges reached;
  };
  // With each part, those that are square to it and to each other.
  static bool fits_to_squares(const tie& asked, const std::vector<part>& parts) {
    // The gap to a line is square to the line, so two square directions make it up; between points
    // it takes three.
    const std::size_t count = asked.has(shape::line) ? 2 : 3;
    // Each part has a turn as the first one, so none escapes the check because an earlier one
    // wasn't square to it.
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
  static bool is_in(double size, const range& known) { return known.least <= size && size <= known.most; }
  // Adds up parts that are square to each other, trying each of their ranges. For a size of 5 and
  // a first part of 3, a second part of 0 to 1 reaches only 3.16, but 4 gives 5. More parts never
  // make the distance shorter, so a branch ends once its least is above the size.
  static bool is_made_of(double size, std::span<const ranges> parts, const range& before = {0.0, 0.0}) {
    if (parts.empty()) return is_in(size, before);
    return before.least <= size && std::ranges::any_of(parts.front(), [&](const range& next) {
             return is_made_of(size, parts.subspan(1),
                               {std::hypot(before.least, next.least), std::hypot(before.most, next.most)});
           });
  }

  std::vector<tie> ties_;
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
    // Puts the ties of a ring back in the order in which they were given.
    std::ranges::sort(ring.constraints);
    std::vector<tie> here;
    for (const int i : ring.constraints) here.push_back(ties[i]);
    // A ring in which all ties come from the same constraint is left out.
    const auto is_other = [&here](const tie& each) { return each.by != here.front().by; };
    if (std::ranges::any_of(here, is_other)) rings.push_back(std::move(here));
  }
  return rings;
}

// Whichever gap a few of them have, where two are possible.
bool contradicts_itself(std::vector<tie> ties) {
  constexpr std::size_t most = 4;
  // These point into the function's own copy of the ties, whose gaps are overwritten for each
  // choice.
  std::vector<tie*> open;
  for (tie& each : ties)
    if (each.either_gap && open.size() < most) open.push_back(&each);
  // Each bit of the choice picks one of two gaps: with two open ties, choice 2 gives the first tie
  // its first gap and the second tie its second. Without open ties there is one round. A single
  // choice that holds together settles the answer.
  for (unsigned choice = 0; choice < 1u << open.size(); ++choice) {
    for (std::size_t i = 0; i < open.size(); ++i) open[i]->gap = (*open[i]->either_gap)[choice >> i & 1u];
    if (!reasoning(ties).finds_contradiction()) return false;
  }
  return true;
}
bool do_contradict(const std::vector<tie>& ties) {
  return std::ranges::any_of(find_rings(ties), contradicts_itself);
}

}  // namespace

bool HXL3_certainly_contradict(const HXL3_linked_bodies& linked) {
  return do_contradict(HXL3_find_certain_ties(linked));
}

namespace {

// Up to so many, the nearest to one first. What is known leads everywhere, and isn't passed.
std::vector<tie> find_near(const HXL3_v_node& one, const std::vector<tie>& ties, std::size_t most) {
  // The list is also the queue: ties are added behind while those in front are asked for
  // neighbours. It needs at least one tie, and begins with the first if none belongs to the given
  // constraint.
  std::vector<tie> near;
  std::vector<bool> is_near(ties.size());
  const auto add = [&](std::size_t i) {
    near.push_back(ties[i]);
    is_near[i] = true;
  };
  const auto start = std::ranges::find(ties, &one, &tie::by);
  add(start == ties.end() ? 0 : start - ties.begin());
  for (std::size_t i = 0; i < near.size() && near.size() < most; ++i)
    for (std::size_t k = 0; k < ties.size() && near.size() < most; ++k)
      if (!is_near[k] && std::ranges::any_of(near[i].ends, [&](const tie::end& end) {
            return end.on > 0 && ties[k].end_on(end.on);
          }))
        add(k);
  return near;
}

}  // namespace

std::vector<HXL3_d_node*> HXL3_find_certain_contradiction(const HXL3_linked_bodies& linked,
                                                          const HXL3_v_node& unmet) {
  constexpr std::size_t most = 30;  // among few, it doesn't matter which was met first
  std::vector<tie> ties = HXL3_find_certain_ties(linked), needed;
  if (ties.size() > most) {
    const std::vector<std::vector<tie>> all = find_rings(ties);
    const auto around = std::ranges::find_if(
        all, [&unmet](const auto& ring) { return std::ranges::find(ring, &unmet, &tie::by) != ring.end(); });
    ties = find_near(unmet, around == all.end() ? ties : *around, most);
  }
  const std::vector<std::vector<tie>> rings = find_rings(ties);
  const auto found = std::ranges::find_if(rings, contradicts_itself);
  // Also when the contradiction lies outside the ties that were kept.
  if (found == rings.end()) return {};
  ties = *found;
  const auto is_enough = [&](std::size_t count) {
    std::vector<tie> some(ties.begin(), ties.begin() + count);
    some.insert(some.end(), needed.begin(), needed.end());  // in the same order as before
    return do_contradict(some);
  };
  // Keeps to the rule that `ties` and `needed` together contradict. Halving finds a beginning of
  // the list that is enough while one tie less isn't, so its last tie is needed and all after it
  // can go. If ties 2 and 5 of eight clash, the first round keeps 5 and cuts the list to 0 to 4,
  // and the second keeps 2.
  while (!is_enough(0)) {
    std::size_t too_few = 0;
    for (std::size_t enough = ties.size(); enough - too_few > 1;) {
      const std::size_t half = (too_few + enough) / 2;
      (is_enough(half) ? enough : too_few) = half;
    }
    needed.insert(needed.begin(), ties[too_few]);
    ties.resize(too_few);
  }
  std::vector<HXL3_d_node*> constraints;
  for (const tie& each : needed)
    if (constraints.empty() || constraints.back() != each.by) constraints.push_back(each.by);
  return constraints;
}
