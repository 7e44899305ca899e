#pragma once

#include <iterator>

#include "foundation/node.h"

// Ranges over a node list for range-for, made by the two functions at the end. They hold no reference to the
// range that they are made from, so they can be nested.
template <typename Iterator>
struct HXL3_node_walk {
  Iterator start;

  Iterator begin() const { return start; }
  std::default_sentinel_t end() const { return {}; }
};
template <typename Iterator>
HXL3_node_walk(Iterator) -> HXL3_node_walk<Iterator>;

template <typename Iterator, typename View>
class HXL3_view_iterator {
 public:
  HXL3_view_iterator(Iterator start, View wanted_view) : node(start), view(wanted_view) { find(); }

  auto& operator*() const { return *current; }
  HXL3_view_iterator& operator++() {
    ++node;
    find();
    return *this;
  }
  bool operator==(std::default_sentinel_t) const { return !current; }

 private:
  void find() {
    for (current = nullptr; node != std::default_sentinel; ++node)
      if ((current = view(*node))) return;
  }

  Iterator node;
  View view;
  decltype(view(*node)) current;
};

template <typename Iterator>
class HXL3_removable_iterator {
 public:
  explicit HXL3_removable_iterator(Iterator start) : next(start) { ++*this; }

  auto& operator*() const { return *current; }
  HXL3_removable_iterator& operator++() {
    current = next == std::default_sentinel ? nullptr : &*next;
    if (current) ++next;
    return *this;
  }
  bool operator==(std::default_sentinel_t) const { return !current; }

 private:
  Iterator next;
  decltype(&*next) current;
};

// The nodes as seen by `view`, which takes a node and returns a pointer, or null to skip it.
template <typename Nodes, typename View>
auto HXL3_views(const Nodes& nodes, View view) {
  return HXL3_node_walk{HXL3_view_iterator(nodes.begin(), view)};
}

// The same nodes, while the current one may be destroyed or moved to another list. The next one may not.
template <typename Nodes>
auto HXL3_removable(const Nodes& nodes) {
  using std::begin;
  return HXL3_node_walk{HXL3_removable_iterator(begin(nodes))};
}
