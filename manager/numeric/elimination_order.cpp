#include "numeric/elimination_order.h"

#include <algorithm>
#include <numeric>
#include <span>
#include <unordered_map>
#include <utility>

#include "numeric/dissection.h"
#include "numeric/equation_system.h"
#include "numeric/long_equations.h"

namespace {

constexpr int none = -1;

// Bodies, and places on curves, of which each shares entries of the matrix with each other one. At first
// these are the bodies of an equation. Who is eliminated ties all its neighbours together.
using tie = std::vector<int>;

// An order of least fill: always next the body that is tied to the fewest columns. These are counted as if
// ties had nothing in common but what the last eliminated one has, which takes little time and costs little
// fill (approximate minimum degree; Amestoy, Davis and Duff 1996). Those of a later stage wait for all
// before.
class elimination {
 public:
  // Eliminated together, and the first of these turns that they lead on to.
  struct turn {
    std::vector<int> bodies;
    int size = 0;        // in columns
    int later_size = 0;  // of what they are tied to then
    int next = none;
  };

  elimination(const std::vector<int>& sizes, std::vector<tie> ties, std::vector<int> stages)
      : stage_of_(std::move(stages)),
        size_(sizes),
        ties_(std::move(ties)),
        ties_of_(sizes.size()),
        joined_(sizes.size()),
        degree_(sizes.size()),
        after_(sizes.size(), none),
        before_(sizes.size(), none),
        seen_by_(sizes.size(), none),
        outside_of_(sizes.size()) {
    left_ = std::accumulate(sizes.begin(), sizes.end(), 0);
    first_.assign(left_ + 1, none);
    for (int t = 0; t < std::ssize(ties_); ++t) {
      extent_.push_back(0);
      for (const int i : ties_[t]) {
        ties_of_[i].push_back(t);
        extent_[t] += size_[i];
      }
    }
    turn_of_.assign(ties_.size(), none);
    outside_.resize(ties_.size());
    counted_by_.assign(ties_.size(), none);
    for (int i = static_cast<int>(sizes.size()) - 1; i >= 0; --i) {
      joined_[i] = {i};
      int degree = 0;
      for (const int t : ties_of_[i]) degree += extent_[t] - size_[i];
      enqueue(i, degree);
    }
  }

  std::vector<turn> find_turns() {
    while (left_ > 0) eliminate(take_least());
    return std::move(turns_);
  }

 private:
  // --- Bodies by their degree, the last one first: so a chain is eliminated from its end ---

  void enqueue(int i, int degree) {
    degree = std::clamp(degree, 0, left_);
    degree_[i] = degree;
    if (stage_of_[i] > stage_) return;
    before_[i] = none;
    after_[i] = std::exchange(first_[degree], i);
    if (after_[i] != none) before_[after_[i]] = i;
    least_ = std::min(least_, degree);
  }
  void dequeue(int i) {
    if (stage_of_[i] > stage_) return;
    (before_[i] == none ? first_[degree_[i]] : after_[before_[i]]) = after_[i];
    if (after_[i] != none) before_[after_[i]] = before_[i];
  }
  int take_least() {
    while (first_[least_] == none)
      if (++least_ == std::ssize(first_)) begin_next_stage();
    const int i = first_[least_];
    dequeue(i);
    return i;
  }

  void begin_next_stage() {
    ++stage_;
    least_ = 0;
    for (int i = 0; i < std::ssize(size_); ++i)
      if (stage_of_[i] == stage_ && size_[i] > 0) enqueue(i, degree_[i]);
  }

  // --- One turn ---

  void eliminate(int chosen) {
    const int now = static_cast<int>(turns_.size());
    turns_.emplace_back();
    tie made = unite_ties_of(chosen, now);
    let_go(chosen, now);
    count_outside(made, now);
    by_ties_.clear();
    for (const int i : made) enter(i, now);
    std::erase_if(made, [this](int i) { return size_[i] == 0; });
    int extent = 0;
    for (const int i : made) extent += size_[i];
    for (const int i : made) enqueue(i, outside_of_[i] + extent - size_[i]);
    turns_[now].later_size = extent;
    ties_.push_back(std::move(made));
    extent_.push_back(extent);
    turn_of_.push_back(now);
    outside_.push_back(0);
    counted_by_.push_back(none);
  }
  tie unite_ties_of(int chosen, int now) {
    tie made;
    seen_by_[chosen] = now;
    for (const int t : ties_of_[chosen]) {
      for (const int i : ties_[t])
        if (size_[i] > 0 && std::exchange(seen_by_[i], now) != now) made.push_back(i);
      absorb(t, now);
    }
    return made;
  }
  void absorb(int t, int now) {
    extent_[t] = 0;
    ties_[t] = {};
    if (turn_of_[t] != none) turns_[turn_of_[t]].next = now;
  }
  void let_go(int i, int now) {
    turn& own = turns_[now];
    own.bodies.insert(own.bodies.end(), joined_[i].begin(), joined_[i].end());
    own.size += size_[i];
    left_ -= std::exchange(size_[i], 0);
  }
  // How much else each tie has.
  void count_outside(const tie& made, int now) {
    for (const int i : made) {
      dequeue(i);
      std::erase_if(ties_of_[i], [this](int t) { return extent_[t] == 0; });
      for (const int t : ties_of_[i]) {
        if (std::exchange(counted_by_[t], now) != now) outside_[t] = extent_[t];
        outside_[t] -= size_[i];
      }
    }
  }
  // Who has no other ties is eliminated as well, and who has the same as another one counts as one with it.
  void enter(int i, int now) {
    int outside = 0;
    std::size_t key = 0;
    std::erase_if(ties_of_[i], [&](int t) {
      if (extent_[t] > 0 && outside_[t] == 0) absorb(t, now);
      outside += extent_[t] > 0 ? outside_[t] : 0;
      key += extent_[t] > 0 ? t : 0;
      return extent_[t] == 0;
    });
    if (ties_of_[i].empty()) return let_go(i, now);
    ties_of_[i].push_back(static_cast<int>(ties_.size()));  // that is being made
    for (auto [same, end] = by_ties_.equal_range(key); same != end; ++same)
      if (const int other = same->second;
          stage_of_[other] == stage_of_[i] && ties_of_[other] == ties_of_[i]) {
        joined_[other].insert(joined_[other].end(), joined_[i].begin(), joined_[i].end());
        size_[other] += std::exchange(size_[i], 0);
        return;
      }
    by_ties_.emplace(key, i);
    outside_of_[i] = outside;
  }

  std::vector<int> stage_of_;
  int stage_ = 0;
  std::vector<int> size_;  // of each body, in columns; 0 when it is eliminated, or one with another
  std::vector<tie> ties_;
  std::vector<std::vector<int>> ties_of_;
  std::vector<std::vector<int>> joined_;  // that are one with it, itself included
  std::vector<int> degree_, after_, before_;
  std::vector<int> first_;  // of each degree
  std::vector<int> seen_by_;
  std::vector<int> outside_of_;  // what the other ties of a body have
  std::unordered_multimap<std::size_t, int> by_ties_;
  std::vector<int> extent_;  // of each tie, in columns; 0 when another has it all
  std::vector<int> turn_of_;
  std::vector<int> outside_, counted_by_;
  std::vector<turn> turns_;
  int left_ = 0;  // columns
  int least_ = 0;
};

// The bodies of a system, by their first columns, and what ties them.
struct tied_bodies {
  explicit tied_bodies(const HXL3_equation_system& system)
      : first_columns(system.column_blocks().begin(), system.column_blocks().end()) {
    std::vector<int> body_of(system.column_count());
    for (int i = 0; i < std::ssize(first_columns); ++i) {
      const int end = i + 1 < std::ssize(first_columns) ? first_columns[i + 1] : system.column_count();
      sizes.push_back(end - first_columns[i]);
      std::fill_n(body_of.begin() + first_columns[i], sizes[i], i);
    }
    for (const HXL3_equation_system::equation& equation : system.all_equations()) {
      if (equation.index > 0) continue;
      const int pieces = HXL3_piece_count(equation);
      for (int piece = 0; piece < pieces; ++piece) {
        tie& made = ties.emplace_back();
        if (piece > 0) made.push_back(static_cast<int>(sizes.size()) - 1);  // the sum of those before
        if (piece + 1 < pieces) made.push_back(enter_sum(system));
        const std::span columns = pieces > 1 ? HXL3_piece(equation.columns, piece) : equation.columns;
        for (const int column : columns)  // those of a body mostly stand together
          if (made.empty() || made.back() != body_of[column]) made.push_back(body_of[column]);
        std::ranges::sort(made);
        made.erase(std::ranges::unique(made).begin(), made.end());
      }
    }
    std::ranges::sort(ties);
    ties.erase(std::ranges::unique(ties).begin(), ties.end());
  }

  std::vector<int> first_columns, sizes;
  std::vector<tie> ties;

 private:
  int enter_sum(const HXL3_equation_system& system) {
    first_columns.push_back(system.column_count() + sum_count_++);
    sizes.push_back(1);
    return static_cast<int>(sizes.size()) - 1;
  }
  int sum_count_ = 0;
};

using turn = elimination::turn;

double products_in(const std::vector<turn>& turns) {
  double sum = 0.0;
  for (const turn& each : turns) {
    const double size = each.size, later = each.later_size;
    sum += size * (size * size / 3.0 + size * later + later * later);
  }
  return sum;
}

// A shell of thousands is cheaper to eliminate from its pieces to the cuts between them.
std::vector<turn> find_turns(const tied_bodies& model) {
  constexpr double dear = 1e8;  // products; for less, it takes longer to find cuts than they save
  const auto by_stages = [&model](std::vector<int> stages) {
    return elimination(model.sizes, model.ties, std::move(stages)).find_turns();
  };
  const auto count = static_cast<int>(model.sizes.size());
  std::vector<turn> turns = by_stages(std::vector<int>(count));
  if (const double products = products_in(turns); products > dear)
    if (std::vector<turn> others = by_stages(HXL3_dissect(model.ties, count)); products_in(others) < products)
      return others;
  return turns;
}

// Long rows are faster than short ones. So turns are taken together with the next ones that they lead on to,
// as long as few places are stored in vain. Those that are gone have no size.
void join_turns(std::vector<turn>& turns) {
  constexpr int small = 16;
  constexpr double many = 0.5, few = 0.05;  // of its places
  const auto places = [](double size, double later) { return size * (0.5 * (size + 1.0) + later); };
  std::vector<double> in_vain(turns.size());
  for (std::size_t i = 0; i < turns.size(); ++i) {
    if (turns[i].next == none) continue;
    turn &own = turns[i], &next = turns[own.next];
    const double joint = places(own.size + next.size, next.later_size);
    const double empty = in_vain[i] + in_vain[own.next] + joint - places(own.size, own.later_size) -
                         places(next.size, next.later_size);
    if (empty > (own.size + next.size <= small ? many : few) * joint) continue;
    in_vain[own.next] = empty;
    next.size += std::exchange(own.size, 0);
    next.bodies.insert(next.bodies.end(), own.bodies.begin(), own.bodies.end());
  }
  for (auto each = turns.rbegin(); each != turns.rend(); ++each)
    if (each->next != none && turns[each->next].size == 0) each->next = turns[each->next].next;
}

// Each right behind all that lead on to it.
std::vector<int> put_in_order(const std::vector<turn>& turns) {
  const int count = static_cast<int>(turns.size());
  std::vector<int> extent(count), end(count), order;
  int all = 0;
  for (int i = 0; i < count; ++i) {
    if (turns[i].size == 0) continue;
    ++extent[i];
    (turns[i].next == none ? all : extent[turns[i].next]) += extent[i];
  }
  order.resize(all);
  for (int i = count - 1; i >= 0; --i) {
    if (turns[i].size == 0) continue;
    int& free = turns[i].next == none ? all : end[turns[i].next];
    end[i] = free - 1;
    order[end[i]] = i;
    free -= extent[i];
  }
  return order;
}

}  // namespace

std::vector<HXL3_elimination_block> HXL3_elimination_order(const HXL3_equation_system& system) {
  constexpr int few = 48;  // so many are eliminated in any order before a better one is found
  if (const int count = system.column_count() + HXL3_sum_count(system); count <= few) {
    HXL3_elimination_block all{std::vector<int>(count)};
    std::iota(all.columns.begin(), all.columns.end(), 0);
    return {all};
  }
  tied_bodies model(system);
  std::vector<turn> turns = find_turns(model);
  join_turns(turns);

  std::vector<HXL3_elimination_block> blocks;
  std::vector<int> place_of(model.sizes.size()), block_of(model.sizes.size()), block_at(turns.size(), none);
  int place = 0;
  for (const int i : put_in_order(turns)) {
    block_at[i] = static_cast<int>(blocks.size());
    HXL3_elimination_block& made = blocks.emplace_back();
    for (const int body : turns[i].bodies) {
      block_of[body] = block_at[i];
      place_of[body] = place;
      place += model.sizes[body];
      for (int k = 0; k < model.sizes[body]; ++k) made.columns.push_back(model.first_columns[body] + k);
    }
  }
  for (const turn& each : turns)
    if (each.size > 0 && each.next != none) ++blocks[block_at[each.next]].n_before;

  // What a block shares with later ones stands in its equations, or comes from those that lead on to it.
  std::vector<std::vector<const tie*>> ties_at(blocks.size());
  for (const tie& each : model.ties)
    if (!each.empty()) {
      int first = block_of[each.front()];
      for (const int body : each) first = std::min(first, block_of[body]);
      ties_at[first].push_back(&each);
    }
  std::vector<int> seen_by(place, none), waiting;
  int end = 0;
  for (int i = 0; i < std::ssize(blocks); ++i) {
    std::vector<int>& later = blocks[i].later;
    end += static_cast<int>(blocks[i].columns.size());
    const auto add = [&](int column) {
      if (column >= end && std::exchange(seen_by[column], i) != i) later.push_back(column);
    };
    for (const tie* each : ties_at[i])
      for (const int body : *each)
        for (int k = 0; k < model.sizes[body]; ++k) add(place_of[body] + k);
    for (int n = blocks[i].n_before; n > 0; --n, waiting.pop_back())
      for (const int column : blocks[waiting.back()].later) add(column);
    std::ranges::sort(later);
    waiting.push_back(i);
  }
  return blocks;
}
