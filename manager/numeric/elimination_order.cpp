#include "numeric/elimination_order.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <span>
#include <utility>

#include "numeric/index_sets.h"
#include "numeric/long_equations.h"
#include "numeric/nested_dissection.h"
#include "numeric/subdiagram.h"

namespace {

constexpr int none = -1;

// An order of least fill: always next the body that is tied to the fewest columns. These are counted as if
// ties had nothing in common but what the last eliminated one has, which takes little time and costs little
// fill (approximate minimum degree; Amestoy, Davis and Duff 1996). Those of a later stage wait for all
// before.
//
// The bodies of a tie, and places on curves, share entries of the matrix with each other. At first these are
// the bodies of an equation. Who is eliminated ties all its neighbours together.
class elimination {
 public:
  // Eliminated together, and the first of these turns that they lead on to.
  struct turn {
    int first_body = none, last_body = none;  // in a chain
    int size = 0;                             // in columns
    int later_size = 0;                       // of what they are tied to then
    int next = none;
  };
  struct plan {
    std::vector<turn> turns;
    std::vector<int> next_body;  // in the chain of its turn
  };

  elimination(const std::vector<int>& sizes, const HXL3_index_sets& ties, std::vector<int> stages)
      : stage_of_(std::move(stages)),
        size_(sizes),
        ties_(ties),
        ties_of_(ties.by_bodies(static_cast<int>(sizes.size()))),
        tie_count_(sizes.size()),
        degree_(sizes.size()),
        after_(sizes.size(), none),
        before_(sizes.size(), none),
        seen_by_(sizes.size(), none),
        outside_of_(sizes.size()),
        last_joined_(sizes.size()),
        next_body_(sizes.size(), none),
        first_by_ties_(sizes.size(), none),
        next_by_ties_(sizes.size()) {
    left_ = std::accumulate(sizes.begin(), sizes.end(), 0);
    first_.assign(left_ + 1, none);
    const std::size_t most_ties = ties.count() + sizes.size();
    for (std::vector<int>* each : {&extent_, &turn_of_, &outside_, &counted_by_}) each->reserve(most_ties);
    for (int t = 0; t < ties.count(); ++t) {
      int extent = 0;
      for (const int i : ties[t]) extent += size_[i];
      enter_tie(extent, none);
    }
    turns_.reserve(sizes.size());
    for (int i = static_cast<int>(sizes.size()) - 1; i >= 0; --i) {
      last_joined_[i] = i;
      tie_count_[i] = ties_of_.size(i);
      int degree = 0;
      for (const int t : ties_of(i)) degree += extent_[t] - size_[i];
      enqueue(i, degree);
    }
  }

  plan find_plan() {
    while (left_ > 0) eliminate(take_least());
    return {std::move(turns_), std::move(next_body_)};
  }

 private:
  // Each turn takes at least one from all whom it ties, and adds one: they never need more room.
  std::span<int> ties_of(int i) { return ties_of_[i].first(tie_count_[i]); }
  void erase_ties_of(int i, auto is_gone) {
    const std::span<int> all = ties_of(i);
    tie_count_[i] = static_cast<int>(std::remove_if(all.begin(), all.end(), is_gone) - all.begin());
  }
  void enter_tie(int extent, int made_in) {
    extent_.push_back(extent);
    turn_of_.push_back(made_in);
    outside_.push_back(0);
    counted_by_.push_back(none);
  }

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
    unite_ties_of(chosen, now);
    let_go(chosen, now);
    count_outside(now);
    for (const int i : made_) enter(i, now);
    for (const int i : made_) first_by_ties_[key_of(i)] = none;
    std::erase_if(made_, [this](int i) { return size_[i] == 0; });
    int extent = 0;
    for (const int i : made_) extent += size_[i];
    for (const int i : made_) enqueue(i, outside_of_[i] + extent - size_[i]);
    turns_[now].later_size = extent;
    ties_.add_all(made_);
    enter_tie(extent, now);
  }
  void unite_ties_of(int chosen, int now) {
    made_.clear();
    seen_by_[chosen] = now;
    for (const int t : ties_of(chosen)) {
      for (const int i : ties_[t])
        if (size_[i] > 0 && std::exchange(seen_by_[i], now) != now) made_.push_back(i);
      absorb(t, now);
    }
  }
  void absorb(int t, int now) {
    extent_[t] = 0;
    if (turn_of_[t] != none) turns_[turn_of_[t]].next = now;
  }
  void let_go(int i, int now) {
    turn& own = turns_[now];
    (own.last_body == none ? own.first_body : next_body_[own.last_body]) = i;
    own.last_body = last_joined_[i];
    own.size += size_[i];
    left_ -= std::exchange(size_[i], 0);
  }
  // How much else each tie has.
  void count_outside(int now) {
    for (const int i : made_) {
      dequeue(i);
      erase_ties_of(i, [this](int t) { return extent_[t] == 0; });
      for (const int t : ties_of(i)) {
        if (std::exchange(counted_by_[t], now) != now) outside_[t] = extent_[t];
        outside_[t] -= size_[i];
      }
    }
  }
  // Who has no other ties is eliminated as well, and who has the same as another one counts as one with it.
  void enter(int i, int now) {
    int outside = 0;
    erase_ties_of(i, [&](int t) {
      if (extent_[t] > 0 && outside_[t] == 0) absorb(t, now);
      outside += extent_[t] > 0 ? outside_[t] : 0;
      return extent_[t] == 0;
    });
    if (tie_count_[i] == 0) return let_go(i, now);
    ties_of_[i][tie_count_[i]++] = ties_.count();  // that is being made
    int& first = first_by_ties_[key_of(i)];
    for (int other = first; other != none; other = next_by_ties_[other])
      if (stage_of_[other] == stage_of_[i] && std::ranges::equal(ties_of(other), ties_of(i))) {
        next_body_[last_joined_[other]] = i;
        last_joined_[other] = last_joined_[i];
        size_[other] += std::exchange(size_[i], 0);
        return;
      }
    next_by_ties_[i] = std::exchange(first, i);
    outside_of_[i] = outside;
  }
  std::size_t key_of(int i) {
    std::size_t sum = 0;
    for (const int t : ties_of(i)) sum += t;
    return sum % first_by_ties_.size();
  }

  std::vector<int> stage_of_;
  int stage_ = 0;
  std::vector<int> size_;  // of each body, in columns; 0 when it is eliminated, or one with another
  HXL3_index_sets ties_;
  HXL3_index_sets ties_of_;
  std::vector<int> tie_count_;  // that are left of these
  std::vector<int> degree_, after_, before_;
  std::vector<int> first_;  // of each degree
  std::vector<int> seen_by_;
  std::vector<int> outside_of_;               // what the other ties of a body have
  std::vector<int> last_joined_, next_body_;  // a chain of those that are one with it
  std::vector<int> made_;                     // the next tie
  std::vector<int> first_by_ties_, next_by_ties_;
  std::vector<int> extent_;  // of each tie, in columns; 0 when another has it all
  std::vector<int> turn_of_;
  std::vector<int> outside_, counted_by_;
  std::vector<turn> turns_;
  int left_ = 0;  // columns
  int least_ = 0;
};

// The bodies of a system, by their first columns, and what ties them.
struct tied_bodies {
  explicit tied_bodies(const HXL3_subdiagram& system)
      : first_columns(system.column_blocks().begin(), system.column_blocks().end()) {
    std::vector<int> body_of(system.unknown_count());
    for (int i = 0; i < std::ssize(first_columns); ++i) {
      const int end = i + 1 < std::ssize(first_columns) ? first_columns[i + 1] : system.unknown_count();
      sizes.push_back(end - first_columns[i]);
      std::fill_n(body_of.begin() + first_columns[i], sizes[i], i);
    }
    HXL3_index_sets stated;
    std::vector<int> bodies;
    for (const HXL3_subdiagram::equation& equation : system.all_equations()) {
      if (equation.index > 0) continue;
      const int pieces = HXL3_piece_count(equation);
      for (int piece = 0; piece < pieces; ++piece) {
        bodies.clear();
        if (piece > 0) bodies.push_back(static_cast<int>(sizes.size()) - 1);  // the sum of those before
        if (piece + 1 < pieces) bodies.push_back(enter_sum(system));
        const std::span columns = pieces > 1 ? HXL3_piece(equation.columns, piece) : equation.columns;
        for (const int column : columns)  // those of a body mostly stand together
          if (bodies.empty() || bodies.back() != body_of[column]) bodies.push_back(body_of[column]);
        std::ranges::sort(bodies);
        bodies.erase(std::ranges::unique(bodies).begin(), bodies.end());
        if (!bodies.empty()) stated.add_all(bodies);
      }
    }
    enter_each_once(stated);
  }

  int count() const { return static_cast<int>(sizes.size()); }

  std::vector<int> first_columns, sizes;
  HXL3_index_sets ties;

 private:
  int enter_sum(const HXL3_subdiagram& system) {
    first_columns.push_back(system.unknown_count() + sum_count_++);
    sizes.push_back(1);
    return static_cast<int>(sizes.size()) - 1;
  }
  void enter_each_once(const HXL3_index_sets& stated) {
    HXL3_index_sets by_first =
        HXL3_index_sets::by_keys(count(), stated.count(), [&](int t) { return stated[t].first(1); });
    for (int i = 0; i < count(); ++i) {
      const std::span<int> some = by_first[i];
      std::ranges::sort(
          some, [&](int a, int b) { return std::ranges::lexicographical_compare(stated[a], stated[b]); });
      for (std::size_t k = 0; k < some.size(); ++k)
        if (k == 0 || !std::ranges::equal(stated[some[k - 1]], stated[some[k]]))
          ties.add_all(stated[some[k]]);
    }
  }
  int sum_count_ = 0;
};

using turn = elimination::turn;
using plan = elimination::plan;

double products_in(const std::vector<turn>& turns) {
  double sum = 0.0;
  for (const turn& each : turns) {
    const double size = each.size, later = each.later_size;
    sum += size * (size * size / 3.0 + size * later + later * later);
  }
  return sum;
}

// A shell of thousands is cheaper to eliminate from its pieces to the cuts between them.
plan find_plan(const tied_bodies& model) {
  constexpr double dear = 1e8;  // products; for less, it takes longer to find cuts than they save
  const auto by_stages = [&model](std::vector<int> stages) {
    return elimination(model.sizes, model.ties, std::move(stages)).find_plan();
  };
  plan found = by_stages(std::vector<int>(model.count()));
  if (const double products = products_in(found.turns); products > dear)
    if (plan other = by_stages(HXL3_nested_dissection(model.ties, model.count()));
        products_in(other.turns) < products)
      return other;
  return found;
}

// Long rows are faster than short ones. So turns are taken together with the next ones that they lead on to,
// as long as few places are stored in vain. Those that are gone have no size.
void join_turns(plan& found) {
  std::vector<turn>& turns = found.turns;
  constexpr int small = 16;
  constexpr double many = 0.2, few = 0.05;  // of its places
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
    found.next_body[std::exchange(next.last_body, own.last_body)] = own.first_body;
  }
  for (auto each = turns.rbegin(); each != turns.rend(); ++each)
    if (each->next != none && turns[each->next].size == 0) each->next = turns[each->next].next;
}

// Each right behind all that lead on to it. Of these, whose turn was last comes first: it mostly has the most
// before it, and what the others change in later ones needn't wait for all that.
std::vector<int> put_in_order(const std::vector<turn>& turns) {
  const int count = static_cast<int>(turns.size());
  std::vector<int> extent(count), free(count), order;
  int all = 0, first_free = 0;
  for (int i = 0; i < count; ++i) {
    if (turns[i].size == 0) continue;
    ++extent[i];
    (turns[i].next == none ? all : extent[turns[i].next]) += extent[i];
  }
  order.resize(all);
  for (int i = count - 1; i >= 0; --i) {
    if (turns[i].size == 0) continue;
    int& place = turns[i].next == none ? first_free : free[turns[i].next];
    free[i] = place;
    place += extent[i];
    order[place - 1] = i;
  }
  return order;
}

}  // namespace

std::vector<HXL3_elimination_block> HXL3_elimination_order(const HXL3_subdiagram& system) {
  constexpr int few = 48;  // so many are eliminated in any order before a better one is found
  if (const int count = system.unknown_count() + HXL3_sum_count(system); count <= few) {
    std::vector<HXL3_elimination_block> all(1);
    all.front().columns.resize(count);
    std::iota(all.front().columns.begin(), all.front().columns.end(), 0);
    return all;
  }
  const tied_bodies model(system);
  plan found = find_plan(model);
  join_turns(found);
  const std::vector<turn>& turns = found.turns;

  std::vector<HXL3_elimination_block> blocks;
  std::vector<int> order, row_of(model.count());  // of bodies
  std::vector<int> block_at(turns.size(), none), end_of, first_columns;
  for (const int i : put_in_order(turns)) {
    block_at[i] = static_cast<int>(blocks.size());
    std::vector<int>& columns = blocks.emplace_back().columns;
    columns.reserve(turns[i].size);
    for (int body = turns[i].first_body; body != none; body = found.next_body[body]) {
      row_of[body] = static_cast<int>(order.size());
      order.push_back(body);
      for (int k = 0; k < model.sizes[body]; ++k) columns.push_back(model.first_columns[body] + k);
    }
    end_of.push_back(static_cast<int>(order.size()));
  }
  for (const turn& each : turns)
    if (each.size > 0 && each.next != none) ++blocks[block_at[each.next]].n_before;
  int place = 0;
  for (const int body : order) first_columns.push_back(std::exchange(place, place + model.sizes[body]));

  // What a block shares with later ones stands in its equations, or comes from those that lead on to it.
  std::vector<int> seen_by(model.count(), none), waiting;
  HXL3_index_sets later;  // of each block: bodies, by their rows
  const HXL3_index_sets by_first = HXL3_index_sets::by_keys(model.count(), model.ties.count(), [&](int t) {
    int first = model.count();
    for (const int body : model.ties[t]) first = std::min(first, row_of[body]);
    return std::array{first};
  });
  for (int i = 0, row = 0; i < std::ssize(blocks); ++i) {
    const auto add = [&](int other) {
      if (other >= end_of[i] && std::exchange(seen_by[other], i) != i) later.add(other);
    };
    for (; row < end_of[i]; ++row)
      for (const int t : by_first[row])
        for (const int body : model.ties[t]) add(row_of[body]);
    for (int n = blocks[i].n_before; n > 0; --n, waiting.pop_back())
      for (int k = 0; k < later.size(waiting.back()); ++k) add(later[waiting.back()][k]);
    later.close();
    std::ranges::sort(later[i]);
    for (const int other : later[i])
      for (int k = 0; k < model.sizes[order[other]]; ++k) blocks[i].later.push_back(first_columns[other] + k);
    waiting.push_back(i);
  }
  return blocks;
}
