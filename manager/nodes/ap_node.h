#pragma once

#include "foundation/node_walk.h"

// An entry by which an object hangs in a second list, such as a member in the list of its set. An entry can
// retire: it then waits behind the live ones and isn't counted (HXL3_node_list::live_count).
class HXL3_ap_node : public HXL3_node {
 public:
  explicit HXL3_ap_node(HXL3_node_list& list) : HXL3_node(&list) { ++list.live_count; }
  void destroy() override;

  bool is_live() const { return is_live_; }
  void activate();
  void retire();

 private:
  bool is_live_ = true;
};

template <typename Entry>
class HXL3_live_iterator : public HXL3_node_iterator<Entry> {
 public:
  using HXL3_node_iterator<Entry>::HXL3_node_iterator;

  HXL3_live_iterator& operator++() {
    HXL3_node_iterator<Entry>::operator++();
    return *this;
  }
  bool operator==(std::default_sentinel_t end) const {
    return HXL3_node_iterator<Entry>::operator==(end) || !(*this)->is_live();
  }
};

