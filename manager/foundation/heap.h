#pragma once

#include <utility>

#include "foundation/stack.h"

// A queue that hands out its elements in order. compare(a, b) is positive when a comes after b. Of equal
// elements none is exchanged needlessly: the order in which they leave depends on the order of pushing alone.
template <typename T, typename Compare = int (*)(T, T)>
class HXL3_heap {
 public:
  explicit HXL3_heap(Compare comparison = {}) : compare(std::move(comparison)) {}

  int count() const { return elements.count(); }
  bool is_empty() const { return elements.is_empty(); }
  void clear() { elements.clear(); }

  void push(T element) {
    int place = elements.append(element) - 1;
    while (place > 0) {
      const int parent = (place - 1) / 2;
      if (compare(elements[parent], element) <= 0) break;
      elements[place] = elements[parent];
      place = parent;
    }
    elements[place] = element;
  }

  // Takes the first element; an empty heap answers null.
  T pop() {
    const T last = elements.pop();
    if (elements.is_empty()) return last;
    const T first = elements[0];
    int place = 0;
    for (int child = first_child(place); child < count() && compare(last, elements[child]) > 0;
         child = first_child(place)) {
      elements[place] = elements[child];
      place = child;
    }
    elements[place] = last;
    return first;
  }

 private:
  // The child that comes first, the right one of equals.
  int first_child(int place) const {
    const int left = 2 * place + 1, right = left + 1;
    return right < count() && compare(elements[left], elements[right]) >= 0 ? right : left;
  }

  HXL3_stack<T> elements;
  Compare compare;
};
