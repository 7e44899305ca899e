#pragma once

#include <memory>

// An uninitialised array whose size is known at run time. Up to `inline_size` elements need no allocation.
template <typename T, int inline_size>
class HXL3_work_array {
 public:
  explicit HXL3_work_array(int size) {
    if (size > inline_size) allocated = std::make_unique_for_overwrite<T[]>(size);
  }

  T* data() { return allocated ? allocated.get() : small; }
  T& operator[](int i) { return data()[i]; }

 private:
  std::unique_ptr<T[]> allocated;
  T small[inline_size];
};
