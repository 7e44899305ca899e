/*
 * Keeps items inside the object, in the order of push_back, which can be called at most `most`
 * times.
 */
#pragma once

#include <array>
#include <compare>
#include <cstddef>

// A list of at most `most` items, without allocation.
template <typename T, std::size_t most>
class HXL3_short_list {
 public:
  using value_type = T;

  void push_back(const T& item) { items_[count_++] = item; }

  std::size_t size() const { return count_; }
  bool empty() const { return count_ == 0; }
  const T& front() const { return items_.front(); }
  const T& back() const { return items_[count_ - 1]; }
  const T* begin() const { return items_.data(); }
  const T* end() const { return items_.data() + count_; }
  // Compares the unfilled places first too; they hold T{}, so (1) and (1, 0) differ only by
  // count_.
  auto operator<=>(const HXL3_short_list&) const = default;

 private:
  std::array<T, most> items_{};
  std::size_t count_ = 0;
};
