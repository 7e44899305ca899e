/*
 * Finds which lengths must change sign so that the loops they form add up to zero. A tree is laid
 * over the places and links, and each link left out of it gives one loop, written as a sum with
 * one term for each choice. A backtracking search then picks the choices to turn round in the
 * loops that are open, and is_turned_ keeps its result for later questions. Places, choices and
 * links have to be there before close() is called, which builds the loops from them.
 */
#include "graph/preproc/senses/loops_of_places.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <functional>
#include <map>
#include <utility>

#include "foundation/eq_elt.h"
#include "foundation/tolerance.h"

namespace {

using term = HXL3_loops_of_places::term;
using terms = std::vector<term>;

// One close() shares this budget among all its searches. Once it is used up, no further ways are
// found.
constexpr int most_steps = 1000000;  // in the search for all signs
constexpr std::size_t most_ways = 100;

// A sum of lengths, or of angles up to full turns.
class loop_sum {
 public:
  explicit loop_sum(double period) : period_(period) {}

  double operator()(const terms& loop, const std::vector<bool>& is_turned) const {
    double total = 0.0;
    for (const term& each : loop) total += is_turned[each.choice] ? -each.length : each.length;
    return total;
  }
  bool is_zero(const terms& loop, const std::vector<bool>& is_turned) const {
    return is_half_zero(loop, 0.5 * (*this)(loop, is_turned));
  }
  // Half of the sum is left when terms have been turned round that make up the other half.
  bool is_half_zero(const terms& loop, double half) const {
    // The whole sum may be any number of full turns, so its half may be any number of half turns:
    // with a period of 360, a sum of 720 has the half 360, and the remainder by 180 is 0.
    const double rest = period_ > 0.0 ? std::remainder(half, 0.5 * period_) : half;
    return std::abs(rest) < tolerance_for(loop);
  }
  // The terms still ahead can take off no more than their total, so a larger missing part ends the
  // branch. Angles wrap round, so nothing is ruled out for them.
  bool can_be_reached(const terms& loop, double half, double reach) const {
    return period_ > 0.0 || std::abs(half) < reach + tolerance_for(loop);
  }

 private:
  double tolerance_for(const terms& loop) const {
    const HXL3_globals& settings = HXL3_current_globals();
    const double resolution = period_ > 0.0 ? settings.angular_resolution : settings.linear_resolution;
    return resolution * (1.0 + static_cast<double>(loop.size()));
  }

  const double period_;
};

// Settles the choices of one loop after the other, and comes back to a loop when a later one can't close.
class sign_search {
 public:
  sign_search(const std::vector<double>& costs, const loop_sum& sum, int& steps_left)
      : is_turned(costs.size(), false),
        costs_(costs),
        sum_(sum),
        steps_left_(steps_left),
        is_settled_(costs.size(), false) {
    is_settled_[HXL3_loops_of_places::known] = true;
  }

  bool can_close(const terms& loop) { return !ways_to_close(loop).empty(); }

  // Tries the ways for this loop, cheapest first, and goes on to the next loop with these choices
  // fixed. If no way works out, all marks are as they were before the call.
  bool close(const std::vector<const terms*>& loops, std::size_t next = 0) {
    if (next == loops.size()) return true;
    std::vector<int> decided;
    for (const term& each : *loops[next])
      if (!is_settled_[each.choice]) decided.push_back(each.choice);
    for (const std::vector<int>& way : ways_to_close(*loops[next])) {
      mark(is_settled_, decided, true);
      mark(is_turned, way, true);
      if (close(loops, next + 1)) return true;
      mark(is_turned, way, false);
      mark(is_settled_, decided, false);
    }
    return false;
  }

  std::vector<bool> is_turned;

 private:
  static void mark(std::vector<bool>& marks, const std::vector<int>& choices, bool value) {
    for (int choice : choices) marks[choice] = value;
  }
  double cost_of(const std::vector<int>& way) const {
    double total = 0.0;
    for (int choice : way) total += costs_[choice];
    return total;
  }

  // Those terms are turned round that make up half of the sum. The cheapest way comes first.
  std::vector<std::vector<int>> ways_to_close(const terms& loop) {
    terms free;
    for (const term& each : loop)
      if (!is_settled_[each.choice]) free.push_back(each);
    std::ranges::stable_sort(free, std::greater(), [](const term& each) { return std::abs(each.length); });
    std::vector<double> reach(free.size() + 1);  // of the terms from here on
    for (std::size_t i = free.size(); i-- > 0;) reach[i] = reach[i + 1] + std::abs(free[i].length);

    std::vector<std::vector<int>> ways;
    std::vector<int> way;
    // For 2, 3 and 1 the sum is 6, so 3 is missing at first: turning the 3 leaves 0, and so does
    // turning the 2 and the 1. Both ways are kept, and their cost decides which is tried first. A
    // loop that closes already gets the empty way too.
    const auto search = [&](const auto& go_on, std::size_t next, double missing) -> void {
      if (--steps_left_ < 0 || ways.size() == most_ways || !sum_.can_be_reached(loop, missing, reach[next]))
        return;
      if (sum_.is_half_zero(loop, missing)) ways.push_back(way);
      for (std::size_t i = next; i < free.size(); ++i) {
        way.push_back(free[i].choice);
        go_on(go_on, i + 1, missing - free[i].length);
        way.pop_back();
      }
    };
    search(search, 0, 0.5 * sum_(loop, is_turned));
    std::ranges::stable_sort(ways, {}, [this](const std::vector<int>& each) { return cost_of(each); });
    return ways;
  }

  const std::vector<double>& costs_;
  const loop_sum& sum_;
  int& steps_left_;
  std::vector<bool> is_settled_;
};

// Loops that don't depend on each other are closed apart.
std::map<int, std::vector<const terms*>> with_common_choices(const std::vector<const terms*>& loops,
                                                             std::size_t choice_count) {
  std::vector<HXL3_eq_elt> choices(choice_count);
  // Terms are in order of choice, with the known one in front. An open loop has at least one free
  // choice, or it could not close, so its last term is never the known one.
  const auto first_of = [](const terms& loop) { return loop.back().choice; };
  for (const terms* loop : loops)
    for (const term& each : *loop)
      if (each.choice != HXL3_loops_of_places::known)
        HXL3_eq_elt::join(choices[first_of(*loop)], choices[each.choice]);
  std::map<int, std::vector<const terms*>> groups;
  for (const terms* loop : loops)
    groups[static_cast<int>(choices[first_of(*loop)].find() - choices.data())].push_back(loop);
  return groups;
}

}  // namespace

int HXL3_loops_of_places::add_place() {
  links_at_.emplace_back();
  return static_cast<int>(links_at_.size()) - 1;
}

int HXL3_loops_of_places::add_choice() {
  costs_.push_back(0.0);
  is_turned_.push_back(false);
  return static_cast<int>(costs_.size()) - 1;
}

void HXL3_loops_of_places::link(int from, int to, int choice, double length, double present) {
  // A choice costs more with each link that it decides: a length of 5 at a present distance of 5
  // adds 25.
  costs_[choice] += present * std::abs(length);
  for (int place : {from, to}) links_at_[place].push_back(static_cast<int>(links_.size()));
  links_.push_back({from, to, {choice, length}});
}

// A tree of short ways to all places, from the first of each connected piece. Optional links are taken only
// where no other leads.
std::vector<HXL3_loops_of_places::arrival> HXL3_loops_of_places::span() const {
  std::vector<arrival> arrivals(links_at_.size());
  std::deque<std::pair<int, arrival>> ahead;
  for (std::size_t start = 0; start < arrivals.size(); ++start) {
    if (arrivals[start].depth < 0) ahead.push_back({static_cast<int>(start), {-1, 0}});
    while (!ahead.empty()) {
      const auto [place, arrived] = ahead.front();
      ahead.pop_front();
      if (arrivals[place].depth >= 0) continue;
      arrivals[place] = arrived;
      for (int link : links_at_[place]) {
        const std::pair next(far_end(link, place), arrival{link, arrived.depth + 1});
        // Required links go to the front, so all places that they join are reached before the next
        // optional one is used.
        if (links_[link].is_optional)
          ahead.push_back(next);
        else
          ahead.push_front(next);
      }
    }
  }
  return arrivals;
}

// Every link outside of the tree closes one.
void HXL3_loops_of_places::find_loops() {
  const std::vector<arrival> arrivals = span();
  std::vector<bool> is_in_tree(links_.size(), false);
  for (const arrival& each : arrivals)
    if (each.link >= 0) is_in_tree[each.link] = true;

  for (int last = 0; last < static_cast<int>(links_.size()); ++last) {
    if (is_in_tree[last]) continue;
    loop& found = loops_.emplace_back();
    found.last = last;
    // Links with the same choice turn together, so their lengths merge into one term. Where they
    // cancel out, turning them changes nothing in this loop, and the term is dropped below.
    std::map<int, double> lengths{{links_[last].along.choice, links_[last].along.length}};
    int a = links_[last].from, b = links_[last].to;
    while (a != b) {  // back to where the ways to both ends part
      int& deeper = arrivals[a].depth >= arrivals[b].depth ? a : b;
      const int link = arrivals[deeper].link;
      // The loop runs along the closing link to b, up the tree from there and down to a. So a tree
      // link counts as positive if it points towards the end at a, or away from the end at b.
      const bool is_along = (links_[link].to == deeper) == (&deeper == &a);
      lengths[links_[link].along.choice] += is_along ? links_[link].along.length : -links_[link].along.length;
      deeper = far_end(link, deeper);
    }
    for (const auto& [choice, length] : lengths)
      if (!HXL3_is_zero_length(length)) found.terms.push_back({choice, length});
  }
}

bool HXL3_loops_of_places::closes(const loop& asked) const {
  return loop_sum(period_).is_zero(asked.terms, is_turned_);
}

void HXL3_loops_of_places::close() {
  find_loops();
  const loop_sum sum(period_);
  int steps_left = most_steps;
  sign_search as_it_is(costs_, sum, steps_left);
  // Most loops close as they are. The others are closed first, then together with those that this opens.
  std::vector<const terms*> open;
  std::vector<bool> is_seen(loops_.size(), false);
  // Each round starts with nothing turned and takes all open loops so far. The signs it finds may
  // open a loop that was closed before, which then joins the next round. No loop joins twice, so
  // the rounds come to an end.
  for (;;) {
    sign_search search(costs_, sum, steps_left);
    for (const auto& [choices, linked] : with_common_choices(open, costs_.size())) search.close(linked);
    const std::size_t before = open.size();
    for (std::size_t i = 0; i < loops_.size(); ++i) {
      const terms& lengths = loops_[i].terms;
      if (is_seen[i] || sum.is_zero(lengths, search.is_turned)) continue;
      // Marked even if it can't close by itself, so that it is passed over from then on.
      is_seen[i] = true;
      if (as_it_is.can_close(lengths)) open.push_back(&lengths);
    }
    if (open.size() > before) continue;
    is_turned_ = search.is_turned;
    return;
  }
}
