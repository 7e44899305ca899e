#pragma once

#include <memory>
#include <optional>

// An optional value on the heap, for members that few objects have. An empty one takes the size of a pointer.
template <typename T>
class HXL3_heap_optional {
 public:
  HXL3_heap_optional() = default;
  HXL3_heap_optional(const HXL3_heap_optional& other)
      : value_(other ? std::make_unique<T>(*other) : nullptr) {}
  HXL3_heap_optional& operator=(const HXL3_heap_optional& other) {
    return *this = other ? std::optional<T>(*other) : std::nullopt;
  }
  HXL3_heap_optional& operator=(const std::optional<T>& value) {
    if (value && value_)
      *value_ = *value;
    else
      value_ = value ? std::make_unique<T>(*value) : nullptr;
    return *this;
  }

  explicit operator bool() const { return value_ != nullptr; }
  const T& operator*() const { return *value_; }
  const T* operator->() const { return value_.get(); }

 private:
  std::unique_ptr<T> value_;
};
