#pragma once

#include <bit>
#include <iterator>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

// The work list of nearly every pass over the graph, made to live on the caller's stack: the first 128
// elements need no allocation, and an element never moves once it is stored. Range-for walks from the last
// element to the first, and doesn't meet what is appended meanwhile.
template <typename T>
class HXL3_stack {
  static_assert(std::is_trivially_copyable_v<T>);

 public:
  class iterator {
   public:
    iterator(const HXL3_stack& elements, int elements_left) : stack(&elements), left(elements_left) {}
    const T& operator*() const { return stack->slot(left - 1); }
    iterator& operator++() {
      --left;
      return *this;
    }
    bool operator==(std::default_sentinel_t) const { return left == 0; }

   private:
    const HXL3_stack* stack;
    int left;
  };

  HXL3_stack() = default;
  HXL3_stack(const HXL3_stack&) = delete;
  HXL3_stack& operator=(const HXL3_stack&) = delete;

  int count() const { return count_; }
  bool is_empty() const { return count_ == 0; }

  // Answers the new count.
  int append(T element) {
    if (count_ == capacity()) chunks.push_back(std::make_unique_for_overwrite<T[]>(capacity() + first_size));
    slot(count_) = element;
    return ++count_;
  }
  // Takes the last element; an empty stack answers null (0).
  T pop() { return count_ == 0 ? T{} : slot(--count_); }

  // Element 0 is the one appended last; beyond the first one stands null (0).
  T get_from_end(int index) const { return index < 0 || index >= count_ ? T{} : slot(count_ - 1 - index); }

  // An element by the order of appending, which must be there.
  T& operator[](int index) { return slot(index); }
  const T& operator[](int index) const { return slot(index); }

  // The others keep their order.
  template <typename Test>
  void remove_if(Test test) {
    int kept = 0;
    for (int i = 0; i < count_; ++i)
      if (const T element = slot(i); !test(element)) slot(kept++) = element;
    count_ = kept;
  }

  void clear() {
    chunks.clear();
    count_ = 0;
  }

  iterator begin() const { return iterator(*this, count_); }
  std::default_sentinel_t end() const { return {}; }

 private:
  static constexpr int first_size = 128;

  // Every chunk is twice as large as the one before it, so chunk k starts at element 128 (2^k - 1).
  int capacity() const { return first_size * ((2 << chunks.size()) - 1); }
  const T& slot(int index) const {
    if (index < first_size) return first_chunk[index];
    const int chunk = std::bit_width(static_cast<unsigned>(index) / first_size + 1) - 1;
    return chunks[chunk - 1][index - first_size * ((1 << chunk) - 1)];
  }
  T& slot(int index) { return const_cast<T&>(std::as_const(*this).slot(index)); }

  int count_ = 0;
  std::vector<std::unique_ptr<T[]>> chunks;  // after the first one
  T first_chunk[first_size];
};

template <typename T>
using HXL3_ptr_array = HXL3_stack<T*>;
