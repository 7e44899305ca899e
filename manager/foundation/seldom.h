#pragma once

#include <memory>
#include <optional>

// An optional value that few have. It stands apart, so that the others take no room for it.
template <typename T>
class HXL3_seldom {
 public:
  HXL3_seldom() = default;
  HXL3_seldom(const HXL3_seldom& other) : value_(other ? std::make_unique<T>(*other) : nullptr) {}
  HXL3_seldom& operator=(const HXL3_seldom& other) {
    return *this = other ? std::optional<T>(*other) : std::nullopt;
  }
  HXL3_seldom& operator=(const std::optional<T>& value) {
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
