#pragma once

#include <numeric>
#include <span>
#include <vector>

// Sets of indices, stored one after the other in one list (compressed rows). For example, the cliques of a
// sparse symmetric matrix: an equation makes an entry of the normal matrix for each pair of its bodies.
class HXL3_index_sets {
 public:
  int count() const { return static_cast<int>(ends_.size()) - 1; }
  std::span<const int> operator[](int i) const { return std::span(indices_).subspan(ends_[i], size(i)); }
  std::span<int> operator[](int i) { return std::span(indices_).subspan(ends_[i], size(i)); }
  int size(int i) const { return ends_[i + 1] - ends_[i]; }

  // What is added one by one becomes a set when it is closed.
  void add(int index) { indices_.push_back(index); }
  void close() { ends_.push_back(static_cast<int>(indices_.size())); }
  void add_all(std::span<const int> set) {
    indices_.insert(indices_.end(), set.begin(), set.end());
    close();
  }

  // For each index below the given number, the sets that have it.
  HXL3_index_sets transposed(int index_count) const {
    return by_keys(index_count, count(), [this](int i) { return (*this)[i]; });
  }
  // For each key below `key_count`, the numbers below `count` that have it among their keys.
  static HXL3_index_sets by_keys(int key_count, int count, auto keys_of) {
    HXL3_index_sets made;
    made.ends_.assign(key_count + 2, 0);
    for (int i = 0; i < count; ++i)
      for (const int key : keys_of(i)) ++made.ends_[key + 2];
    std::partial_sum(made.ends_.begin(), made.ends_.end(), made.ends_.begin());
    made.indices_.resize(made.ends_.back());
    for (int i = 0; i < count; ++i)
      for (const int key : keys_of(i)) made.indices_[made.ends_[key + 1]++] = i;
    made.ends_.pop_back();
    return made;
  }

 private:
  std::vector<int> indices_, ends_{0};
};
