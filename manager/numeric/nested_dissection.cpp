/*
 * Orders the bodies of a graph for elimination by cutting it into parts again and again. The parts
 * wait in a queue: each is taken out and cut at a thin level of a breadth-first search, and what
 * lies before and behind that level joins the queue as two new parts. `part_of_` holds the index
 * of a body's part, and a search stays within one index. Bodies of a separator enter no new part,
 * so later searches don't reach them.
 */
#include "numeric/nested_dissection.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace {

constexpr int none = -1;
constexpr int least_bodies = 200;  // of a part: minimum degree orders fewer as well
constexpr int least_share = 4;     // at least a quarter of a part lies on each side of a separator

// The separators are levels of a breadth-first search from one end of a part (George and Liu 1978).
class dissection {
 public:
  dissection(const HXL3_index_sets& cliques, int body_count)
      : cliques_(cliques),
        cliques_of_(cliques.transposed(body_count)),
        part_of_(body_count),
        level_(body_count),
        separated_in_(body_count, none) {
    std::vector<int> all(body_count);
    std::iota(all.begin(), all.end(), 0);
    enter(std::move(all), 0);
  }

  std::vector<int> find_stages() {
    // `enter` may move `parts_` in memory during a cut, so the part is taken out first.
    for (std::size_t next = 0; next < parts_.size(); ++next)
      cut(std::exchange(parts_[next], {}), static_cast<int>(next));
    std::vector<int> stages;
    for (const int round : separated_in_) stages.push_back(round == none ? 0 : last_round_ + 1 - round);
    return stages;
  }

 private:
  struct part {
    std::vector<int> bodies;
    int round = 0;
  };

  void enter(std::vector<int> bodies, int round) {
    // The number of a part is its index in `parts_`, so this has to come before the push.
    for (const int body : bodies) part_of_[body] = static_cast<int>(parts_.size());
    parts_.push_back({std::move(bodies), round});
  }

  void cut(const part& whole, int number) {
    if (std::ssize(whole.bodies) < least_bodies) return;
    std::vector<int> by_level = search_from(whole.bodies.front(), number);
    if (by_level.size() < whole.bodies.size()) {  // it isn't connected
      enter(std::move(by_level), whole.round);
      std::vector<int> rest;
      // `enter` has just renumbered the bodies that were reached, so the old number is left to the
      // others. No separator was needed, hence the same round for both.
      std::ranges::copy_if(whole.bodies, std::back_inserter(rest),
                           [&](int body) { return part_of_[body] == number; });
      return enter(std::move(rest), whole.round);
    }
    // The last body found is one of the farthest from the start. Searching from such ends tends to
    // give many levels, and so thin ones.
    for (int ends = 0; ends < 2; ++ends) by_level = search_from(by_level.back(), number);
    const auto [first, last] = find_thinnest_level(by_level);
    if (first == last) return;
    std::vector<int> near(by_level.cbegin(), first), far(last, by_level.cend());
    // Bodies of the level without a neighbour behind it needn't separate anything and join the
    // near side. This must precede `enter`, since the test goes by the old number.
    for (auto each = first; each != last; ++each)
      if (has_farther_neighbour(*each, number))
        separated_in_[*each] = last_round_ = whole.round;
      else
        near.push_back(*each);
    enter(std::move(near), whole.round + 1);
    enter(std::move(far), whole.round + 1);
  }

  // All bodies of the part that are connected with the first.
  std::vector<int> search_from(int first, int number) {
    constexpr int seen = none;
    std::vector<int> by_level{first};
    level_[first] = 0;
    part_of_[first] = seen;
    for (std::size_t next = 0; next < by_level.size(); ++next)
      for (const int c : cliques_of_[by_level[next]])
        for (const int body : cliques_[c])
          if (part_of_[body] == number) {
            part_of_[body] = seen;
            level_[body] = level_[by_level[next]] + 1;
            by_level.push_back(body);
          }
    // The marks are taken back, so that the part can be searched again.
    for (const int body : by_level) part_of_[body] = number;
    return by_level;
  }

  using place = std::vector<int>::const_iterator;
  std::pair<place, place> find_thinnest_level(const std::vector<int>& by_level) const {
    const auto margin = std::ssize(by_level) / least_share;
    std::pair<place, place> thinnest{by_level.end(), by_level.end()};
    for (auto first = by_level.begin() + margin; first != by_level.end();) {
      const auto last =
          std::find_if(first, by_level.end(), [&](int body) { return level_[body] != level_[*first]; });
      if (by_level.end() - last < margin) break;
      // The margin may end inside a level. With 200 bodies it is 50; of a level from 40 to 59 only
      // the rest from 50 on would be seen, and that doesn't separate.
      const bool is_whole = level_[*std::prev(first)] != level_[*first];
      if (is_whole && (thinnest.first == by_level.end() || last - first < thinnest.second - thinnest.first))
        thinnest = {first, last};
      first = last;
    }
    return thinnest;
  }
  bool has_farther_neighbour(int body, int number) const {
    return std::ranges::any_of(cliques_of_[body], [&](int c) {
      return std::ranges::any_of(
          cliques_[c], [&](int other) { return part_of_[other] == number && level_[other] > level_[body]; });
    });
  }

  const HXL3_index_sets& cliques_;
  const HXL3_index_sets cliques_of_;
  std::vector<part> parts_;
  std::vector<int> part_of_;
  std::vector<int> level_;         // in the last search
  std::vector<int> separated_in_;  // the round, of a body in a separator
  int last_round_ = 0;
};

}  // namespace

std::vector<int> HXL3_nested_dissection(const HXL3_index_sets& cliques, int body_count) {
  return dissection(cliques, body_count).find_stages();
}
