#pragma once

// Packages pass many calls on to their elements through virtual functions, because a host may override them.
// With deeply nested packages, this recursion would exhaust the stack. The classes below limit its depth.

#include <algorithm>
#include <cstddef>
#include <functional>
#include <iterator>
#include <map>
#include <utility>
#include <vector>

#include "engine/package/solve.h"

inline constexpr int most_nested_calls = 50;

// At the greatest depth, a call is queued until the calls around it have returned. Its results are added to
// theirs.
template <typename... Results>
class nested_calls {
 public:
  using call = std::function<void(Results&...)>;

  void make(call next, Results&... results) {
    if (depth_ == most_nested_calls) {
      waiting_.push_back(std::move(next));
      return;
    }
    const scoped_value inside(depth_, depth_ + 1);
    try {
      next(results...);
      while (depth_ == most_nested_calls && !waiting_.empty()) {
        next = std::move(waiting_.back());
        waiting_.pop_back();
        next(results...);
      }
    } catch (...) {
      waiting_.clear();
      throw;
    }
  }

 private:
  int depth_ = 0;
  std::vector<call> waiting_;
};

// Two packages are equal when their elements are. With deeply nested packages, the innermost ones are
// compared first, and the comparisons around them look up the results.
class nested_comparison {
 public:
  nested_comparison(eng_s* package, eng_s* other) : inside_(depth_, depth_ + 1) {
    if (depth_ != most_nested_calls) return;
    const auto packages = levels_of(package), others = levels_of(other);
    for (std::size_t level = std::min(packages.size(), others.size()) - 1; level > 0; --level) {
      std::map<std::pair<eng_n*, eng_n*>, int> found;
      for (eng_n* a : packages[level])
        for (eng_n* b : others[level]) found[{a, b}] = a->delta(b, 1);
      known_ = std::move(found);
    }
  }
  ~nested_comparison() {
    if (inside_.before() == 0) known_.clear();
  }
  nested_comparison(const nested_comparison&) = delete;
  nested_comparison& operator=(const nested_comparison&) = delete;

  static int delta(eng_n* a, eng_n* b) {
    const auto known = known_.find({a, b});
    return known != known_.end() ? known->second : a->delta(b, 1);
  }

 private:
  static std::vector<std::vector<eng_n*>> levels_of(eng_s* package) {
    std::vector<std::vector<eng_n*>> levels;
    for (std::vector<eng_n*> next{package}; !next.empty();) {
      levels.push_back(std::exchange(next, {}));
      for (eng_n* each : levels.back())
        std::ranges::copy_if(elements_of(static_cast<eng_s*>(each)), std::back_inserter(next), is_package);
    }
    return levels;
  }

  static inline int depth_ = 0;
  static inline std::map<std::pair<eng_n*, eng_n*>, int> known_;
  scoped_value<int> inside_;
};
