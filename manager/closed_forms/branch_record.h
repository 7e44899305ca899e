#pragma once

#include <cstddef>
#include <vector>

// Constraints often leave two branches of a solution, such as both sides of an axis that is to be passed. A
// closed form takes the nearer one. Where it is asked for all places, it is run again and again, until each
// way was taken.
class HXL3_branch_record {
 public:
  // At each choice of a run, in the same order each time.
  bool takes_other() {
    if (next_ == taken_.size()) taken_.push_back(false);
    return taken_[next_++];
  }
  // False when all ways were taken.
  bool begin_next_run() {
    taken_.resize(next_);
    next_ = 0;
    while (!taken_.empty() && taken_.back()) taken_.pop_back();
    if (taken_.empty()) return false;
    return taken_.back() = true;
  }

  // Where steps lead to a place, nobody knows how many others there are.
  void miss_some() { knows_all_ = false; }
  bool knows_all() const { return knows_all_; }

 private:
  std::vector<bool> taken_;
  std::size_t next_ = 0;
  bool knows_all_ = true;
};
