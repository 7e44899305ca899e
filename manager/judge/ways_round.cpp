/*
 * Bounds how far apart or how turned the ends of a tie can be, by what the other ties allow. For
 * this go_round follows the ties breadth-first from one end to the other and makes each way a list
 * of pieces; reach bounds these for any bends, reach_in_line where they add or subtract. The
 * bounds of all ways are intersected. Bodies with the same three square directions count as one
 * block, and HXL3_shifted_blocks finds distances within it from the HXL3_ways_round of each
 * direction, which therefore have to exist first.
 */
#include "judge/ways_round.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

#include "linked/line_up.h"

// The pieces of a way from one end to the other.
struct HXL3_way_round {
  std::vector<double> pieces = {};
  std::vector<HXL3_ranges> others = {};
  double slack = 0.0;  // by so much more it may lead on or back
  double rounding = 0.0;

  // A piece that isn't exact can widen the reach but not set a least one.
  void add(double piece, bool is_exact) {
    if (is_exact)
      pieces.push_back(piece);
    else
      slack += piece;
    rounding += HXL3_near_length(piece);
  }
  HXL3_ranges reach() const;
  HXL3_ranges reach_in_line() const;
};

namespace {

using tie = HXL3_certain_tie;
using shape = tie::shape;
using range = HXL3_range;
using ranges = HXL3_ranges;

ranges common_to(const ranges& some, const ranges& others) {
  ranges common;
  for (const range& a : some)
    for (const range& b : others)
      if (std::max(a.least, b.least) <= std::min(a.most, b.most))
        common.push_back({std::max(a.least, b.least), std::min(a.most, b.most)});
  return common;
}

// Those that touch count as one, and so do all where there are too many.
void join_near(ranges& some) {
  constexpr std::size_t most = 20;
  std::ranges::sort(some, {}, &range::least);
  // The first pass turns 0..2, 1..3 and 5..6 into 0..3 and 5..6. If too many are left, the second
  // makes one of them all, which is looser but leaves nothing out.
  for (const bool all : {false, true}) {
    std::size_t last = 0;
    for (std::size_t i = 1; i < some.size(); ++i)
      if (all || some[i].least <= some[last].most)
        some[last].most = std::max(some[last].most, some[i].most);
      else
        some[++last] = some[i];
    some.resize(std::min(some.size(), last + 1));
    if (some.size() <= most) return;
  }
}

// In each choice of the pieces that are left. The longest piece can't be longer than all others together.
void add_choices(std::span<const ranges> left, double longest_twice, double sum, ranges& found) {
  if (std::isinf(sum)) return found.push_back({});
  // What the longest piece exceeds the others by is twice its length less the sum. For a range
  // that is least + most, since the sum holds its most: a piece of 4 and a range 10..12 give 22 -
  // 16 = 6 as the least and 16 as the most.
  if (left.empty()) return found.push_back({longest_twice - sum, sum});
  for (const range& each : left.front())
    add_choices(left.subspan(1), std::max(longest_twice, each.least + each.most), sum + each.most, found);
}

}  // namespace

ranges HXL3_way_round::reach() const {
  const double sum = std::accumulate(pieces.begin(), pieces.end(), slack + rounding);
  const double longest = pieces.empty() ? 0.0 : std::ranges::max(pieces);
  ranges found;
  add_choices(others, 2.0 * longest, sum, found);
  join_near(found);
  return found;
}

// Each piece leads on or back.
ranges HXL3_way_round::reach_in_line() const {
  // Pieces 10 and 3 come to 13 or 7, so with a slack of 1 to 6..8 and 12..14, where reach gives
  // 6..14. Absolute values are enough, because a way and its mirror image have the same length.
  constexpr std::size_t most = 64;
  std::vector<double> sums{0.0};
  for (const double piece : pieces) {
    std::vector<double> next;
    next.reserve(2 * sums.size());
    for (const double sum : sums) next.insert(next.end(), {sum + piece, std::abs(sum - piece)});
    std::ranges::sort(next);
    next.erase(std::ranges::unique(next, [this](double a, double b) { return b - a < rounding; }).begin(),
               next.end());
    // The bounds of reach are looser but contain all of these sums.
    if (next.size() > most) return reach();
    sums = std::move(next);
  }
  // Dropping near sums can shift the result by one rounding at each piece, so the margin grows
  // with their number.
  const double off = slack + rounding * static_cast<double>(1 + pieces.size());
  ranges found;
  for (const double sum : sums) {
    if (found.empty() || found.back().most < sum - off) found.push_back({std::max(0.0, sum - off), 0.0});
    found.back().most = sum + off;
  }
  return found;
}

HXL3_ways_round::HXL3_ways_round(kind of, const std::vector<tie>& ties,
                                 const HXL3_shared_direction* direction, const HXL3_shifted_blocks* blocks)
    : of_(of), direction_(direction), blocks_(blocks) {
  // Pointers to the ties are kept, so these must stay where they are as long as this object is in
  // use. A tie is known by its address: a copy of it isn't recognized, and go_round wouldn't leave
  // the original out.
  for (const tie& each : ties)
    if (const std::optional<double> size = size_of(each))
      ties_.push_back({&each, *size, is_exact(each), {block_of(each.ends[0].on), block_of(each.ends[1].on)}});
}

bool HXL3_ways_round::tells(const tie& asked) const {
  return std::ranges::any_of(ties_, [&asked](const seen& each) { return each.by == &asked; });
}
ranges HXL3_ways_round::reach(const tie& asked) const {
  if (of_ == whole && asked.has(shape::plane)) return reach_in_line(asked);  // along its normal
  ranges found{{}};
  for (const HXL3_way_round& way : go_round(asked)) found = common_to(found, way.reach());
  return found;
}
ranges HXL3_ways_round::reach_in_line(const tie& asked) const {
  ranges found{{}};
  for (const HXL3_way_round& way : go_round(asked)) found = common_to(found, way.reach_in_line());
  return found;
}

std::optional<double> HXL3_ways_round::size_of(const tie& each) const {
  if (of_ == turn) return each.angle;
  if (of_ == whole) return each.gap;
  if (of_ == along) return HXL3_counts_along(each, *direction_) ? each.gap : std::nullopt;
  const auto counts = [this](const tie::end& end) {
    const HXL3_dir_3d* way = direction_->on(end.on);
    return way && (end.is == shape::point || (end.is == shape::line && HXL3_lie_parallel(*way, end.along)));
  };
  return counts(each.ends[0]) && counts(each.ends[1]) ? each.gap : std::nullopt;
}
bool HXL3_ways_round::is_exact(const tie& each) const {
  // The gap is set here, as the constructor asks only about ties that have a size. A distance of 5
  // between two points may lie at a slant and count for 0 to 5 along the direction, but to a plane
  // it counts in full.
  return of_ == turn || of_ == whole || *each.gap == 0.0 ||
         each.has(of_ == along ? shape::plane : shape::line);
}
int HXL3_ways_round::block_of(int body) const { return blocks_ ? blocks_->block_of(body, direction_) : body; }
double HXL3_ways_round::between(const tie::end& a, const tie::end& b) const {
  if (of_ == turn) return HXL3_line_angle(a.along, b.along);
  const HXL3_vec_3d way = b.at - a.at;
  if (of_ == whole) {
    const tie::end& wide = a.is < b.is ? b : a;
    return wide.is == shape::point  ? length(way)
           : wide.is == shape::line ? length(cross(way, wide.along))
                                    : std::abs(dot(way, wide.along));
  }
  const HXL3_dir_3d& direction = *direction_->on(a.on);
  return of_ == along ? std::abs(dot(way, direction)) : length(cross(way, direction));
}
// On from a line or plane it only leads to what is as far from all of it.
bool HXL3_ways_round::leads_on(const tie::end& from, const tie::end* to) const {
  if (of_ != whole || from.is == shape::point) return true;
  if (!to || to->is < from.is) return false;
  // A line leads on to a plane that it runs parallel to, which is when it is square to the normal.
  return to->is == from.is ? HXL3_lie_parallel(to->along, from.along)
                           : HXL3_lie_square(to->along, from.along);
}
// What is far off one place of a line or plane may be near to others. Only where the other end is as far from
// all of it, no less than that is left.
bool HXL3_ways_round::tells_least(const tie::end& end, const tie& asked) const {
  if (of_ != whole || asked.is_all(shape::point) || end.is == shape::plane) return true;
  return end.is == shape::line && !asked.has(shape::plane) && (asked.has(shape::point) || asked.angle);
}
void HXL3_ways_round::go_on(HXL3_way_round& way, const tie::end& from, const tie::end& to,
                            const tie& asked) const {
  // Ends on different bodies meet here only inside a block, so blocks_ is set then.
  from.on == to.on ? way.add(between(from, to), tells_least(from, asked) || tells_least(to, asked))
                   : way.others.push_back(blocks_->between(from, to, direction_));
}

// From one end to the other by each of the ways that lead there without the tie itself, the shortest
// first.
std::vector<HXL3_way_round> HXL3_ways_round::go_round(const tie& asked) const {
  struct step {
    const seen* by;
    const tie::end* to;
    int before;
  };
  std::vector<step> gone;
  std::vector<int> reached;
  gone.reserve(ties_.size());
  reached.reserve(ties_.size() + 1);
  reached.push_back(block_of(asked.ends[0].on));
  const int goal = block_of(asked.ends[1].on);
  if (goal == reached.front()) return {};
  const auto leave = [&](int from, int before) {
    for (const seen& next : ties_) {
      const auto [first, second] = next.blocks;
      if ((first != from && second != from) || first == second || next.by == &asked) continue;
      const int at = first == from ? 0 : 1, to = next.blocks[1 - at];
      // A block other than the goal is entered once, by the first tie that gets there. The goal
      // can be reached again by further ties, and each time makes another way.
      if (to != goal && std::ranges::count(reached, to) > 0) continue;
      if (!leads_on(next.by->ends[at], before < 0 ? &asked.ends[0] : nullptr) ||
          !leads_on(next.by->ends[1 - at], to == goal ? &asked.ends[1] : nullptr))
        continue;
      reached.push_back(to);
      gone.push_back({&next, &next.by->ends[1 - at], before});
    }
  };
  // Walks back from the second end of the asked tie by the indices in before. Stretches within a
  // block alternate with the ties crossed, and the last stretch leads to the first end.
  const auto follow_back = [&](int last) {
    HXL3_way_round way;
    const tie::end* at = &asked.ends[1];
    for (int i = last; i >= 0; i = gone[i].before) {
      const seen& by = *gone[i].by;
      const tie::end &to = *gone[i].to, &from = by.by->other_than(to);
      go_on(way, *at, to, asked);
      way.add(by.size, by.is_exact && (tells_least(from, asked) || tells_least(to, asked)));
      at = &from;
    }
    go_on(way, *at, asked.ends[0], asked);
    return way;
  };
  std::vector<HXL3_way_round> ways;
  leave(reached.front(), -1);
  // The list grows while it is read, which makes it the queue of the search.
  for (int i = 0; i < std::ssize(gone); ++i) {
    const int here = block_of(gone[i].to->on);
    if (here == goal)
      ways.push_back(follow_back(i));
    else
      leave(here, i);
  }
  return ways;
}

HXL3_shifted_blocks::HXL3_shifted_blocks(const HXL3_shared_directions& directions,
                                         const std::vector<HXL3_ways_round>& ahead)
    : directions_(directions), ahead_(ahead) {
  int count = 0;
  for (const HXL3_shared_direction& each : directions.all()) count = std::max(count, each.body_count());
  for (int body = 0; body < count; ++body) {
    const std::optional<square> found = find_square(body);
    const auto known = found ? std::ranges::find(squares_, *found) : squares_.end();
    // A new square gets the index it will have after the push_back below, which comes last because
    // it makes known invalid. If bodies 0 and 2 find the same square and body 1 finds none, on_
    // holds 0, -1, 0.
    on_.push_back(found ? static_cast<int>(known - squares_.begin()) : -1);
    are_any_ |= known != squares_.end();
    if (found && known == squares_.end()) squares_.push_back(*found);
  }
}

std::optional<HXL3_shifted_blocks::square> HXL3_shifted_blocks::find_square(int body) const {
  const std::vector<HXL3_shared_direction>& all = directions_.all();
  const auto are_square = [&](int a, int b) { return HXL3_lie_square(*all[a].on(body), *all[b].on(body)); };
  // Each direction is tested for the body before are_square follows its pointer. The order is the
  // same for all bodies, so those with the same directions find the same square.
  for (int i = 0; i < std::ssize(all); ++i)
    for (int j = 0; all[i].on(body) && j < i; ++j)
      for (int k = 0; all[j].on(body) && are_square(i, j) && k < j; ++k)
        if (all[k].on(body) && are_square(i, k) && are_square(j, k)) return square{i, j, k};
  return {};
}

int HXL3_shifted_blocks::block_of(int body, const HXL3_shared_direction* across) const {
  const int found = body < std::ssize(on_) ? on_[body] : -1;
  const auto is_across = [&](int direction) { return &directions_.all()[direction] == across; };
  const bool is_in_block = found >= 0 && (!across || std::ranges::any_of(squares_[found], is_across));
  // Blocks are numbered -1, -2 and so on, to keep them apart from bodies, which count from 0.
  return is_in_block ? -1 - found : body;
}

ranges HXL3_shifted_blocks::between(const tie::end& a, const tie::end& b,
                                    const HXL3_shared_direction* across) const {
  // This is none of the ties in ahead_, so none is left out on the ways round.
  const tie looked_for{{a, b}, {}, {}};
  ranges found{{0.0, 0.0}};
  for (const int direction : squares_[on_[a.on]]) {
    if (&directions_.all()[direction] == across) continue;
    ranges next;
    // Distances along square directions combine by Pythagoras: 3 in one and 4..5 in the next give
    // 5..5.83.
    for (const range& ahead : ahead_[direction].reach_in_line(looked_for))
      for (const range& before : found)
        next.push_back({std::hypot(before.least, ahead.least), std::hypot(before.most, ahead.most)});
    join_near(next);
    found = std::move(next);
  }
  return found;
}
