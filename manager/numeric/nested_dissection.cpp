#include "numeric/nested_dissection.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace {

constexpr int none = -1;
constexpr int small = 200;      // bodies, which aren't worth a cut
constexpr int least_share = 4;  // a quarter of a part lies on each side

// Seen from one end of a part, those that are as many ties away cut it in two (George and Liu 1978).
class dissection {
 public:
  dissection(const HXL3_index_sets& ties, int body_count)
      : ties_(ties),
        ties_of_(ties.by_bodies(body_count)),
        part_of_(body_count),
        way_(body_count),
        cut_in_(body_count, none) {
    std::vector<int> all(body_count);
    std::iota(all.begin(), all.end(), 0);
    enter(std::move(all), 0);
  }

  std::vector<int> find_turns() {
    for (std::size_t next = 0; next < parts_.size(); ++next)
      cut(std::exchange(parts_[next], {}), static_cast<int>(next));
    std::vector<int> turns;
    for (const int round : cut_in_) turns.push_back(round == none ? 0 : last_round_ + 1 - round);
    return turns;
  }

 private:
  struct part {
    std::vector<int> bodies;
    int round = 0;
  };

  void enter(std::vector<int> bodies, int round) {
    for (const int body : bodies) part_of_[body] = static_cast<int>(parts_.size());
    parts_.push_back({std::move(bodies), round});
  }

  void cut(const part& whole, int number) {
    if (std::ssize(whole.bodies) < small) return;
    std::vector<int> row = reach_from(whole.bodies.front(), number);
    if (row.size() < whole.bodies.size()) {  // it falls apart without a cut
      enter(std::move(row), whole.round);
      std::vector<int> rest;
      std::ranges::copy_if(whole.bodies, std::back_inserter(rest),
                           [&](int body) { return part_of_[body] == number; });
      return enter(std::move(rest), whole.round);
    }
    for (int ends = 0; ends < 2; ++ends) row = reach_from(row.back(), number);
    const auto [first, last] = find_thinnest(row);
    if (first == last) return;
    std::vector<int> near(row.cbegin(), first), far(last, row.cend());
    for (auto each = first; each != last; ++each)
      if (leads_on(*each, number))
        cut_in_[*each] = last_round_ = whole.round;
      else
        near.push_back(*each);
    enter(std::move(near), whole.round + 1);
    enter(std::move(far), whole.round + 1);
  }

  // All of the part that hang together with a body, the nearest first.
  std::vector<int> reach_from(int first, int number) {
    constexpr int seen = none;
    std::vector<int> row{first};
    way_[first] = 0;
    part_of_[first] = seen;
    for (std::size_t next = 0; next < row.size(); ++next)
      for (const int t : ties_of_[row[next]])
        for (const int body : ties_[t])
          if (part_of_[body] == number) {
            part_of_[body] = seen;
            way_[body] = way_[row[next]] + 1;
            row.push_back(body);
          }
    for (const int body : row) part_of_[body] = number;
    return row;
  }

  using place = std::vector<int>::const_iterator;
  std::pair<place, place> find_thinnest(const std::vector<int>& row) const {
    const auto margin = std::ssize(row) / least_share;
    std::pair<place, place> thinnest{row.end(), row.end()};
    for (auto first = row.begin() + margin; first != row.end();) {
      const auto last = std::find_if(first, row.end(), [&](int body) { return way_[body] != way_[*first]; });
      if (row.end() - last < margin) break;
      const bool is_whole = way_[*std::prev(first)] != way_[*first];
      if (is_whole && (thinnest.first == row.end() || last - first < thinnest.second - thinnest.first))
        thinnest = {first, last};
      first = last;
    }
    return thinnest;
  }
  bool leads_on(int body, int number) const {
    return std::ranges::any_of(ties_of_[body], [&](int t) {
      return std::ranges::any_of(
          ties_[t], [&](int other) { return part_of_[other] == number && way_[other] > way_[body]; });
    });
  }

  const HXL3_index_sets& ties_;
  const HXL3_index_sets ties_of_;
  std::vector<part> parts_;
  std::vector<int> part_of_;  // of each body
  std::vector<int> way_;      // in ties from where the last search began
  std::vector<int> cut_in_;   // of a body in a cut: the round
  int last_round_ = 0;
};

}  // namespace

std::vector<int> HXL3_nested_dissection(const HXL3_index_sets& ties, int body_count) {
  return dissection(ties, body_count).find_turns();
}
