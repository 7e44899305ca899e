#pragma once

#include <algorithm>
#include <array>

// A list in place, for the few things of which there can only be so many.
template <typename T, int room>
class HXL3_short_list {
 public:
  int size() const { return size_; }
  bool is_empty() const { return size_ == 0; }
  void add(const T& element) { elements_[size_++] = element; }
  void remove(int i) {
    std::move(begin() + i + 1, end(), begin() + i);
    --size_;
  }

  T& operator[](int i) { return elements_[i]; }
  const T& operator[](int i) const { return elements_[i]; }
  T* begin() { return elements_.data(); }
  T* end() { return begin() + size_; }
  const T* begin() const { return elements_.data(); }
  const T* end() const { return begin() + size_; }

 private:
  std::array<T, room> elements_{};
  int size_ = 0;
};
