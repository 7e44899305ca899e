#pragma once

#include <algorithm>
#include <numeric>
#include <span>
#include <vector>

// Sets of bodies that share an equation each. They stand one after the other in one list.
class HXL3_ties {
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
  HXL3_ties by_bodies(int body_count) const {
    HXL3_ties made;
    made.ends_.assign(body_count + 2, 0);
    for (const int body : bodies_) ++made.ends_[body + 2];
    std::partial_sum(made.ends_.begin(), made.ends_.end(), made.ends_.begin());
    made.bodies_.resize(bodies_.size());
    for (int i = 0; i < count(); ++i)
      for (const int body : (*this)[i]) made.bodies_[made.ends_[body + 1]++] = i;
    made.ends_.pop_back();
    return made;
  }

 private:
  std::vector<int> bodies_, ends_{0};
};

// The numbers below `count` by their keys, which are below `key_count`.
class HXL3_buckets {
 public:
  HXL3_buckets(int key_count, int count, auto key_of) : ends_(key_count + 2), numbers_(count) {
    for (int i = 0; i < count; ++i) ++ends_[key_of(i) + 2];
    std::partial_sum(ends_.begin(), ends_.end(), ends_.begin());
    for (int i = 0; i < count; ++i) numbers_[ends_[key_of(i) + 1]++] = i;
  }
  std::span<int> operator[](int key) {
    return std::span(numbers_).subspan(ends_[key], ends_[key + 1] - ends_[key]);
  }

 private:
  std::vector<int> ends_, numbers_;
};
