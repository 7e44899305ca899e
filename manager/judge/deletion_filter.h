#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

// Reduces an infeasible set to a minimal one (the deletion filter, Chinneck and Dravnieks 1991). An element
// is deleted if the remaining ones are still infeasible; the first elements are tried first. Several are
// deleted at once, twice as many after each success, since a search without a solution takes far longer.
template <class T>
void HXL3_filter_by_deletion(std::vector<T>& set, auto is_infeasible) {
  std::size_t kept = 0, count = set.size();
  while (kept < set.size()) {
    count = std::clamp<std::size_t>(count, 1, set.size() - kept);
    std::vector<T> others = set;
    others.erase(others.begin() + kept, others.begin() + kept + count);
    if (!others.empty() && is_infeasible(others)) {
      set.swap(others);
      count *= 2;
    } else if (count > 1) {
      count /= 2;
    } else {
      ++kept;
    }
  }
}
