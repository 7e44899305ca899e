#include "numeric/elimination_order.h"

#include <algorithm>
#include <compare>
#include <iterator>
#include <numeric>
#include <ranges>
#include <set>
#include <span>
#include <utility>

#include "numeric/equation_system.h"

namespace {

// A set of numbers, most of which are few.
class number_set {
 public:
  bool insert(int i) {  // false when it was there
    const bool is_last = numbers_.empty() || numbers_.back() < i;
    const auto place = is_last ? numbers_.end() : std::ranges::lower_bound(numbers_, i);
    if (!is_last && *place == i) return false;
    numbers_.insert(place, i);
    return true;
  }
  // Answers how many of them are new. What is tied to thousands has most of them already; there those that
  // are gone may stay.
  int add(const number_set& other, auto is_gone) {
    constexpr std::size_t far_more = 16;
    if (numbers_.size() > far_more * other.numbers_.size())
      return static_cast<int>(std::ranges::count_if(other.numbers_, [this](int i) { return insert(i); }));
    erase_if(is_gone);
    const int before = count();
    *this |= other;
    return count() - before;
  }
  void erase_if(auto is_gone) { std::erase_if(numbers_, is_gone); }
  number_set& operator|=(const number_set& other) {
    std::vector<int> all;
    all.reserve(numbers_.size() + other.numbers_.size());
    std::ranges::set_union(numbers_, other.numbers_, std::back_inserter(all));
    numbers_ = std::move(all);
    return *this;
  }
  number_set& operator-=(const number_set& other) {
    std::vector<int> rest;
    std::ranges::set_difference(numbers_, other.numbers_, std::back_inserter(rest));
    numbers_ = std::move(rest);
    return *this;
  }
  int count() const { return static_cast<int>(numbers_.size()); }
  template <typename Step>
  void for_each(Step step) const {
    for (const int i : numbers_) step(i);
  }

 private:
  std::vector<int> numbers_;
};

// A body or place, with all its columns.
struct body {
  int first_column;
  int size;
  number_set neighbours = {};  // that share an equation with it, and itself; after its turn, those after it
  int turn = -1;
  int last_in_block = -1;
};

std::vector<body> bodies_of(const HXL3_equation_system& system) {
  const std::span<const int> starts = system.column_blocks();
  const int count = static_cast<int>(starts.size());
  std::vector<body> bodies;
  std::vector<int> body_of(system.column_count()), tied;
  for (int i = 0; i < count; ++i) {
    const int size = (i + 1 < count ? starts[i + 1] : system.column_count()) - starts[i];
    bodies.push_back({.first_column = starts[i], .size = size});
    std::fill_n(body_of.begin() + starts[i], size, i);
  }
  for (const HXL3_equation_system::equation& equation : system.all_equations()) {
    if (equation.index > 0) continue;
    tied.clear();
    for (const int column : equation.columns)  // those of a body mostly stand together
      if (tied.empty() || tied.back() != body_of[column]) tied.push_back(body_of[column]);
    for (const int a : tied)
      for (const int b : tied) bodies[a].neighbours.insert(b);
  }
  return bodies;
}

// Always next the body that shares an equation with the fewest others. What it leaves behind ties all of
// these together. Of equals it is the one that was tied last: so a chain is eliminated from its end.
std::vector<int> find_turns(std::vector<body>& bodies) {
  std::vector<int> turns;
  struct place_in_queue {
    int ties;
    int since;  // less the later the last one was made
    int body;
    auto operator<=>(const place_in_queue&) const = default;
  };
  std::set<place_in_queue> left;
  std::vector<place_in_queue> places;
  for (int i = 0; i < std::ssize(bodies); ++i) {
    places.push_back({bodies[i].neighbours.count(), 1, i});
    left.insert(places.back());
  }
  const auto has_turn = [&bodies](int i) { return bodies[i].turn >= 0; };
  while (!left.empty()) {
    const int chosen = left.begin()->body;
    left.erase(left.begin());
    bodies[chosen].turn = static_cast<int>(turns.size());
    turns.push_back(chosen);
    bodies[chosen].neighbours.erase_if(has_turn);
    bodies[chosen].neighbours.for_each([&](int other) {
      const int added = bodies[other].neighbours.add(bodies[chosen].neighbours, has_turn);
      left.erase(places[other]);
      places[other] = {places[other].ties + added - 1, -bodies[chosen].turn, other};
      left.insert(places[other]);
    });
  }
  return turns;
}

// What is eliminated together, and the bodies that it has places in common with.
struct joint_block {
  number_set bodies;
  number_set tied;
  int size = 0, tied_size = 0;
  int places = 0;  // in its rows and columns

  void measure(const std::vector<body>& all) {
    const auto size_of = [&all](const number_set& set) {
      int sum = 0;
      set.for_each([&](int i) { sum += all[i].size; });
      return sum;
    };
    tied -= bodies;
    size = size_of(bodies);
    tied_size = size_of(tied);
    places = size * (size + tied_size);
  }
};

// Long rows are faster than short ones. So a body is eliminated together with the next of its neighbours, as
// long as that takes no more places.
void join_blocks(std::vector<body>& bodies, const std::vector<int>& turns) {
  const int count = static_cast<int>(bodies.size());
  std::vector<joint_block> blocks(count);
  for (int i = 0; i < count; ++i) {
    blocks[i].bodies.insert(i);
    bodies[i].neighbours.for_each([&](int later) {
      blocks[i].tied.insert(later);
      blocks[later].tied.insert(i);
    });
  }
  for (joint_block& each : blocks) each.measure(bodies);

  for (const int i : turns) {
    int next = i;
    bodies[i].neighbours.for_each([&](int later) {
      if (next == i || bodies[later].turn < bodies[next].turn) next = later;
    });
    bodies[i].last_in_block = i;
    if (next == i) continue;
    const int least_size = blocks[i].size + blocks[next].size;
    const int least_places = least_size * (least_size + blocks[next].tied_size - blocks[i].size);
    if (least_places > blocks[i].places + blocks[next].places) continue;
    joint_block joint = blocks[next];
    joint.bodies |= blocks[i].bodies;
    joint.tied |= blocks[i].tied;
    joint.measure(bodies);
    if (joint.places > blocks[i].places + blocks[next].places) continue;
    blocks[next] = std::move(joint);
    bodies[i].last_in_block = next;
  }
  for (const int i : turns | std::views::reverse)
    bodies[i].last_in_block = bodies[bodies[i].last_in_block].last_in_block;
}

}  // namespace

std::vector<HXL3_elimination_block> HXL3_elimination_order(const HXL3_equation_system& system) {
  constexpr int few = 48;  // so many are eliminated in any order before a better one is found
  if (system.column_count() <= few) {
    HXL3_elimination_block all{std::vector<int>(system.column_count()), {}};
    std::iota(all.columns.begin(), all.columns.end(), 0);
    return {all};
  }
  std::vector<body> bodies = bodies_of(system);
  const std::vector<int> turns = find_turns(bodies);
  join_blocks(bodies, turns);

  std::vector<HXL3_elimination_block> blocks;
  std::vector<int> number_of(bodies.size());  // of the block that ends with a body
  for (const int i : turns)
    if (bodies[i].last_in_block == i) {
      number_of[i] = static_cast<int>(blocks.size());
      blocks.emplace_back();
    }
  for (const int i : turns) {
    const int number = number_of[bodies[i].last_in_block];
    for (int k = 0; k < bodies[i].size; ++k) blocks[number].columns.push_back(bodies[i].first_column + k);
    if (bodies[i].last_in_block != i) continue;
    bodies[i].neighbours.for_each([&](int later) {
      std::vector<int>& tied = blocks[number_of[bodies[later].last_in_block]].tied;
      if (tied.empty() || tied.back() != number) tied.push_back(number);
    });
  }
  return blocks;
}
