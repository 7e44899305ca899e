#pragma once

#include <numeric>
#include <span>
#include <vector>

// Sets of bodies that share an equation each, or other sets of numbers. They stand one after the other in one
// list.
class HXL3_index_sets {
 public:
  int count() const { return static_cast<int>(ends_.size()) - 1; }
  std::span<const int> operator[](int i) const { return std::span(bodies_).subspan(ends_[i], size(i)); }
  std::span<int> operator[](int i) { return std::span(bodies_).subspan(ends_[i], size(i)); }
  int size(int i) const { return ends_[i + 1] - ends_[i]; }

  // One after the other, then they are a new set.
  void add(int body) { bodies_.push_back(body); }
  void close() { ends_.push_back(static_cast<int>(bodies_.size())); }
  void add_all(std::span<const int> bodies) {
    bodies_.insert(bodies_.end(), bodies.begin(), bodies.end());
    close();
  }

  // The other way round: of each of so many bodies, the sets that it is in.
  HXL3_index_sets by_bodies(int body_count) const {
    return by_keys(body_count, count(), [this](int i) { return (*this)[i]; });
  }
  // Of each key below `key_count`, the numbers below `count` that have it among theirs.
  static HXL3_index_sets by_keys(int key_count, int count, auto keys_of) {
    HXL3_index_sets made;
    made.ends_.assign(key_count + 2, 0);
    for (int i = 0; i < count; ++i)
      for (const int key : keys_of(i)) ++made.ends_[key + 2];
    std::partial_sum(made.ends_.begin(), made.ends_.end(), made.ends_.begin());
    made.bodies_.resize(made.ends_.back());
    for (int i = 0; i < count; ++i)
      for (const int key : keys_of(i)) made.bodies_[made.ends_[key + 1]++] = i;
    made.ends_.pop_back();
    return made;
  }

 private:
  std::vector<int> bodies_, ends_{0};
};
