#include "numeric/elimination_order.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <numeric>
#include <ranges>
#include <utility>

#include "numeric/equation_system.h"

namespace {

// A set of small numbers.
class bit_set {
 public:
  explicit bit_set(int size) : words_((size + 63) / 64) {}

  void insert(int i) { words_[i / 64] |= bit(i); }
  void erase(int i) { words_[i / 64] &= ~bit(i); }
  bit_set& operator|=(const bit_set& other) {
    for (std::size_t i = 0; i < words_.size(); ++i) words_[i] |= other.words_[i];
    return *this;
  }
  bit_set& operator-=(const bit_set& other) {
    for (std::size_t i = 0; i < words_.size(); ++i) words_[i] &= ~other.words_[i];
    return *this;
  }
  int count() const {
    int sum = 0;
    for (const std::uint64_t word : words_) sum += std::popcount(word);
    return sum;
  }
  template <typename Step>
  void for_each(Step step) const {
    for (std::size_t i = 0; i < words_.size(); ++i)
      for (std::uint64_t rest = words_[i]; rest; rest &= rest - 1)
        step(static_cast<int>(64 * i) + std::countr_zero(rest));
  }

 private:
  static std::uint64_t bit(int i) { return std::uint64_t{1} << i % 64; }

  std::vector<std::uint64_t> words_;
};

// A body or place, with all its columns.
struct body {
  int first_column;
  int size;
  bit_set neighbours;  // that share an equation with it; after its turn, those that come later
  int turn = -1;
  int last_in_block = -1;
};

std::vector<body> bodies_of(const HXL3_equation_system& system) {
  const std::vector<int>& starts = system.column_blocks();
  const int count = static_cast<int>(starts.size());
  std::vector<body> bodies;
  std::vector<int> body_of(system.column_count());
  for (int i = 0; i < count; ++i) {
    const int size = (i + 1 < count ? starts[i + 1] : system.column_count()) - starts[i];
    bodies.push_back({.first_column = starts[i], .size = size, .neighbours = bit_set(count)});
    std::fill_n(body_of.begin() + starts[i], size, i);
  }
  for (const HXL3_equation_system::equation& equation : system.all_equations()) {
    if (equation.index > 0) continue;
    for (const int a : equation.columns)
      for (const int b : equation.columns)
        if (body_of[a] != body_of[b]) bodies[body_of[a]].neighbours.insert(body_of[b]);
  }
  return bodies;
}

// Always next the body that shares an equation with the fewest others. What it leaves behind ties all of
// these together. Of equals it is the one that was tied last: so a chain is eliminated from its end.
std::vector<int> find_turns(std::vector<body>& bodies) {
  std::vector<int> turns, left;
  std::vector<std::pair<int, int>> ties;  // how many there are, and less the later the last one was made
  for (int i = 0; i < std::ssize(bodies); ++i) {
    left.push_back(i);
    ties.emplace_back(bodies[i].neighbours.count(), 1);
  }
  while (!left.empty()) {
    const auto next = std::ranges::min_element(left, {}, [&](int i) { return ties[i]; });
    const int chosen = *next;
    left.erase(next);
    bodies[chosen].turn = static_cast<int>(turns.size());
    turns.push_back(chosen);
    bodies[chosen].neighbours.for_each([&](int other) {
      bit_set& neighbours = bodies[other].neighbours;
      neighbours |= bodies[chosen].neighbours;
      neighbours.erase(other);
      neighbours.erase(chosen);
      ties[other] = {neighbours.count(), -bodies[chosen].turn};
    });
  }
  return turns;
}

// What is eliminated together, and the bodies that it has places in common with.
struct joint_block {
  bit_set bodies;
  bit_set tied;
  int size = 0;
  int places = 0;  // in its rows and columns

  void measure(const std::vector<body>& all) {
    const auto size_of = [&all](const bit_set& set) {
      int sum = 0;
      set.for_each([&](int i) { sum += all[i].size; });
      return sum;
    };
    tied -= bodies;
    size = size_of(bodies);
    places = size * (size + size_of(tied));
  }
};

// Long rows are faster than short ones. So a body is eliminated together with the next of its neighbours, as
// long as that takes no more places.
void join_blocks(std::vector<body>& bodies, const std::vector<int>& turns) {
  const int count = static_cast<int>(bodies.size());
  std::vector<joint_block> blocks(count, {bit_set(count), bit_set(count)});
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
  constexpr int few = 24;  // so many are eliminated in any order before a better one is found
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
