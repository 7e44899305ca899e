#pragma once

#include <algorithm>
#include <memory>
#include <vector>

// A list that most of its holders leave empty: until something enters, it takes the room of a pointer.
template <typename T>
class HXL3_rare_list {
 public:
  bool empty() const { return !elements_ || elements_->empty(); }
  const T* begin() const { return elements_ ? elements_->data() : nullptr; }
  const T* end() const { return elements_ ? elements_->data() + elements_->size() : nullptr; }

  void push_back(const T& element) {
    if (!elements_) elements_ = std::make_unique<std::vector<T>>();
    elements_->push_back(element);
  }
  void remove(const T& element) {
    if (elements_) std::erase(*elements_, element);
  }
  void clear() { elements_.reset(); }

  friend bool operator==(const HXL3_rare_list& a, const std::vector<T>& b) {
    return std::ranges::equal(a, b);
  }

 private:
  std::unique_ptr<std::vector<T>> elements_;
};
