#pragma once

#include <algorithm>
#include <vector>

// A new array with the contents of the list, which the host releases; null for an empty list.
template <class T>
T* new_array(const std::vector<T>& list, int& n) {
  n = static_cast<int>(list.size());
  if (list.empty()) return nullptr;
  T* result = new T[list.size()];
  std::copy(list.begin(), list.end(), result);
  return result;
}

// The array of the list itself; null for an empty list.
template <class T>
T* lent_array(std::vector<T>& list, int& n) {
  n = static_cast<int>(list.size());
  return list.empty() ? nullptr : list.data();
}

// Both return whether the value was found.
template <class T, class Value>
bool remove_first(std::vector<T>& list, const Value& value) {
  const auto found = std::find(list.begin(), list.end(), value);
  if (found == list.end()) return false;
  list.erase(found);
  return true;
}
template <class T, class Value>
bool remove_last(std::vector<T>& list, const Value& value) {
  const auto found = std::find(list.rbegin(), list.rend(), value);
  if (found == list.rend()) return false;
  list.erase(std::next(found).base());
  return true;
}

template <class T, class Value>
bool contains(const std::vector<T>& list, const Value& value) {
  return std::find(list.begin(), list.end(), value) != list.end();
}

// For lists from which objects remove themselves when they are deleted. Deleting one object may delete
// others.
template <class T, class Condition>
void delete_where(const std::vector<T*>& list, Condition condition) {
  for (;;) {
    const auto found = std::find_if(list.rbegin(), list.rend(), condition);
    if (found == list.rend()) return;
    delete *found;
  }
}
