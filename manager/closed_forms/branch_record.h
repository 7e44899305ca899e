#pragma once

#include <cstddef>
#include <vector>

// Constraints often leave two solution branches, such as both sides of an axis. A closed form takes the
// nearer one. To find all solutions, it is run again and again, until it has taken each combination of
// branches.
class HXL3_branch_record {
 public:
  // At each choice of a run, in the same order each time.
  bool takes_other() {
    if (next_ == taken_.size()) taken_.push_back(false);
    return taken_[next_++];
  }
  // False when all combinations were taken.
  bool begin_next_run() {
    taken_.resize(next_);
    next_ = 0;
    while (!taken_.empty() && taken_.back()) taken_.pop_back();
    if (taken_.empty()) return false;
    return taken_.back() = true;
  }

  // An iteration finds one solution, and doesn't tell how many others there are.
  void miss_some() { knows_all_ = false; }
  bool knows_all() const { return knows_all_; }

 private:
  std::vector<bool> taken_;
  std::size_t next_ = 0;
  bool knows_all_ = true;
};
