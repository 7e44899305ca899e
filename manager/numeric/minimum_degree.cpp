#include "numeric/minimum_degree.h"

#include <algorithm>
#include <numeric>
#include <span>
#include <utility>

namespace {

constexpr int none = -1;

// The quotient graph: bodies, and cliques of bodies that share entries of the matrix. At first these are the
// equations. The elimination of a body unites its cliques in a new one.
class quotient_graph {
 public:
  quotient_graph(const std::vector<int>& sizes, const HXL3_index_sets& cliques, std::vector<int> stages)
      : stage_of_(std::move(stages)),
        size_(sizes),
        cliques_(cliques),
        cliques_of_(cliques.transposed(static_cast<int>(sizes.size()))),
        clique_count_(sizes.size()),
        degree_(sizes.size()),
        next_of_degree_(sizes.size(), none),
        last_of_degree_(sizes.size(), none),
        seen_in_(sizes.size(), none),
        outer_degree_(sizes.size()),
        last_merged_(sizes.size()),
        next_body_(sizes.size(), none),
        first_of_hash_(sizes.size(), none),
        next_of_hash_(sizes.size()) {
    columns_left_ = std::accumulate(sizes.begin(), sizes.end(), 0);
    first_of_degree_.assign(columns_left_ + 1, none);
    const std::size_t most_cliques = cliques.count() + sizes.size();
    for (std::vector<int>* each : {&clique_size_, &made_in_, &outside_, &counted_in_})
      each->reserve(most_cliques);
    for (int c = 0; c < cliques.count(); ++c) {
      int size = 0;
      for (const int i : cliques[c]) size += size_[i];
      enter_clique(size, none);
    }
    steps_.reserve(sizes.size());
    for (int i = static_cast<int>(sizes.size()) - 1; i >= 0; --i) {
      last_merged_[i] = i;
      clique_count_[i] = cliques_of_.size(i);
      int degree = 0;
      for (const int c : cliques_of(i)) degree += clique_size_[c] - size_[i];
      enqueue(i, degree);
    }
  }

  HXL3_elimination_tree eliminate_all() {
    while (columns_left_ > 0) eliminate(take_minimum());
    return {std::move(steps_), std::move(next_body_)};
  }

 private:
  // Each step takes at least one clique from all bodies of the new one, and adds that. So they never need
  // more room.
  std::span<int> cliques_of(int i) { return cliques_of_[i].first(clique_count_[i]); }
  void erase_cliques_of(int i, auto is_absorbed) {
    const std::span<int> all = cliques_of(i);
    clique_count_[i] = static_cast<int>(std::remove_if(all.begin(), all.end(), is_absorbed) - all.begin());
  }
  void enter_clique(int size, int step) {
    clique_size_.push_back(size);
    made_in_.push_back(step);
    outside_.push_back(0);
    counted_in_.push_back(none);
  }

  // --- Lists of bodies by degree. The last one comes first: so a chain is eliminated from its end ---

  void enqueue(int i, int degree) {
    degree = std::clamp(degree, 0, columns_left_);
    degree_[i] = degree;
    if (stage_of_[i] > stage_) return;
    last_of_degree_[i] = none;
    next_of_degree_[i] = std::exchange(first_of_degree_[degree], i);
    if (next_of_degree_[i] != none) last_of_degree_[next_of_degree_[i]] = i;
    least_degree_ = std::min(least_degree_, degree);
  }
  void dequeue(int i) {
    if (stage_of_[i] > stage_) return;
    (last_of_degree_[i] == none ? first_of_degree_[degree_[i]] : next_of_degree_[last_of_degree_[i]]) =
        next_of_degree_[i];
    if (next_of_degree_[i] != none) last_of_degree_[next_of_degree_[i]] = last_of_degree_[i];
  }
  int take_minimum() {
    while (first_of_degree_[least_degree_] == none)
      if (++least_degree_ == std::ssize(first_of_degree_)) begin_next_stage();
    const int i = first_of_degree_[least_degree_];
    dequeue(i);
    return i;
  }
  void begin_next_stage() {
    ++stage_;
    least_degree_ = 0;
    for (int i = 0; i < std::ssize(size_); ++i)
      if (stage_of_[i] == stage_ && size_[i] > 0) enqueue(i, degree_[i]);
  }

  // --- One step ---

  void eliminate(int pivot) {
    const int step = static_cast<int>(steps_.size());
    steps_.emplace_back();
    unite_cliques_of(pivot, step);
    add_to_step(pivot, step);
    count_outside(step);
    for (const int i : new_clique_) update(i, step);
    for (const int i : new_clique_) first_of_hash_[hash_of(i)] = none;
    std::erase_if(new_clique_, [this](int i) { return size_[i] == 0; });
    int size = 0;
    for (const int i : new_clique_) size += size_[i];
    for (const int i : new_clique_) enqueue(i, outer_degree_[i] + size - size_[i]);
    steps_[step].border_size = size;
    cliques_.add_all(new_clique_);
    enter_clique(size, step);
  }
  void unite_cliques_of(int pivot, int step) {
    new_clique_.clear();
    seen_in_[pivot] = step;
    for (const int c : cliques_of(pivot)) {
      for (const int i : cliques_[c])
        if (size_[i] > 0 && std::exchange(seen_in_[i], step) != step) new_clique_.push_back(i);
      absorb(c, step);
    }
  }
  void absorb(int clique, int step) {
    clique_size_[clique] = 0;
    if (made_in_[clique] != none) steps_[made_in_[clique]].parent = step;
  }
  void add_to_step(int i, int step) {
    HXL3_elimination_step& own = steps_[step];
    (own.last_body == none ? own.first_body : next_body_[own.last_body]) = i;
    own.last_body = last_merged_[i];
    own.size += size_[i];
    columns_left_ -= std::exchange(size_[i], 0);
  }
  // Of each clique around, the columns that aren't in the new one.
  void count_outside(int step) {
    for (const int i : new_clique_) {
      dequeue(i);
      erase_cliques_of(i, [this](int c) { return clique_size_[c] == 0; });
      for (const int c : cliques_of(i)) {
        if (std::exchange(counted_in_[c], step) != step) outside_[c] = clique_size_[c];
        outside_[c] -= size_[i];
      }
    }
  }
  // A body that is only in the new clique is eliminated as well (mass elimination). A body with the same
  // cliques as another one is merged with it.
  void update(int i, int step) {
    int outer = 0;
    erase_cliques_of(i, [&](int c) {
      if (clique_size_[c] > 0 && outside_[c] == 0) absorb(c, step);
      outer += clique_size_[c] > 0 ? outside_[c] : 0;
      return clique_size_[c] == 0;
    });
    if (clique_count_[i] == 0) return add_to_step(i, step);
    cliques_of_[i][clique_count_[i]++] = cliques_.count();  // the new one
    int& first = first_of_hash_[hash_of(i)];
    for (int other = first; other != none; other = next_of_hash_[other])
      if (stage_of_[other] == stage_of_[i] && std::ranges::equal(cliques_of(other), cliques_of(i))) {
        next_body_[last_merged_[other]] = i;
        last_merged_[other] = last_merged_[i];
        size_[other] += std::exchange(size_[i], 0);
        return;
      }
    next_of_hash_[i] = std::exchange(first, i);
    outer_degree_[i] = outer;
  }
  std::size_t hash_of(int i) {
    std::size_t sum = 0;
    for (const int c : cliques_of(i)) sum += c;
    return sum % first_of_hash_.size();
  }

  std::vector<int> stage_of_;
  int stage_ = 0;
  std::vector<int> size_;  // of each body, in columns; 0 once it is eliminated or merged
  HXL3_index_sets cliques_;
  HXL3_index_sets cliques_of_;
  std::vector<int> clique_count_;  // of each body, that aren't absorbed
  std::vector<int> degree_, next_of_degree_, last_of_degree_, first_of_degree_;
  int least_degree_ = 0;
  std::vector<int> seen_in_;                  // the step, of each body
  std::vector<int> outer_degree_;             // by the cliques of a body beside the new one
  std::vector<int> last_merged_, next_body_;  // the chain of bodies that are merged with each
  std::vector<int> first_of_hash_, next_of_hash_;
  std::vector<int> new_clique_;
  std::vector<int> clique_size_;  // in columns; 0 once it is absorbed
  std::vector<int> made_in_;      // the step, of each clique
  std::vector<int> outside_, counted_in_;
  std::vector<HXL3_elimination_step> steps_;
  int columns_left_ = 0;
};

}  // namespace

HXL3_elimination_tree HXL3_order_by_minimum_degree(const std::vector<int>& sizes,
                                                   const HXL3_index_sets& cliques, std::vector<int> stages) {
  return quotient_graph(sizes, cliques, std::move(stages)).eliminate_all();
}
