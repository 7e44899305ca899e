#pragma once

#include <utility>

#include "foundation/mark.h"
#include "nodes/g_node.h"
#include "search/steps_ahead.h"

// The nodes that can be reached from one across certain constraints: the start, then all that lies behind its
// first constraint, then behind the next, each node once.
//
//   for (HXL3_g_node& node : HXL3_reached_nodes(start, [](const HXL3_h_node& half) { return ...; }))
//
// `crosses` is asked for every half of a node, after the body of the loop has seen that node. What was
// reached stays marked as long as the object lives.
template <typename Crosses>
class HXL3_reached_nodes {
 public:
  // Halves in a state behind the last one aren't looked at.
  HXL3_reached_nodes(HXL3_g_node& start, Crosses crosses, HXL3_h_state last = HXL3_h_state::used)
      : crosses_(std::move(crosses)), last_state_(last) {
    add(start);
  }
  ~HXL3_reached_nodes() {
    for (HXL3_g_node* node : marked_) node->clear_mark(mark_);
  }
  HXL3_reached_nodes(const HXL3_reached_nodes&) = delete;
  HXL3_reached_nodes& operator=(const HXL3_reached_nodes&) = delete;

  class iterator {
   public:
    explicit iterator(HXL3_reached_nodes& reached) : reached_(reached) { reached_.take_next(); }
    HXL3_g_node& operator*() const { return *reached_.current_.node; }
    iterator& operator++() {
      reached_.go_on();
      reached_.take_next();
      return *this;
    }
    bool operator==(std::default_sentinel_t) const { return !reached_.current_.node; }

   private:
    HXL3_reached_nodes& reached_;
  };
  iterator begin() { return iterator(*this); }
  std::default_sentinel_t end() const { return {}; }

  // --- For the body of the loop ---

  // A node that is reached in another way, before all that lies behind the current one's constraints.
  void add(HXL3_g_node& node) { ahead_.append({&node, nullptr}); }
  // Doesn't go on from the current node. It isn't even looked at what hangs on it, which may be thousands.
  void turn_back() { turned_back_ = true; }

  bool has_reached(const HXL3_g_node& node) const { return node.is_marked(mark_); }
  bool came_by(const HXL3_h_node& half) const { return &half == current_.arrival; }  // to the current node
  bool has_loop() const { return has_loop_; }  // two ways led to one node

 private:
  struct step {
    HXL3_g_node* node;
    const HXL3_h_node* arrival;  // the half by which the walk comes to the node
  };

  void take_next() {
    while ((current_ = ahead_.take()).node && has_reached(*current_.node))
      has_loop_ |= current_.arrival != nullptr;
    if (!current_.node) return;
    current_.node->set_mark(mark_);
    marked_.append(current_.node);
  }

  void go_on() {
    if (!std::exchange(turned_back_, false)) {
      for (const HXL3_h_node& half : current_.node->h_nodes) {
        if (half.state() > last_state_) break;
        if (&half != current_.arrival && crosses_(half))
          ahead_.append({half.partner()->owner(), half.partner()});
      }
    }
  }

  const Crosses crosses_;
  const HXL3_h_state last_state_;
  const HXL3_mark mark_;
  step current_{};
  bool turned_back_ = false;
  bool has_loop_ = false;
  HXL3_ptr_array<HXL3_g_node> marked_;
  HXL3_steps_ahead<step> ahead_;
};

// The halves on all nodes that `joins` spans, up to a state, but for those by which the walk goes and comes.
template <typename Joins, typename Take>
void HXL3_for_each_leaving(HXL3_g_node& start, HXL3_h_state last, Joins joins, Take take) {
  HXL3_reached_nodes reached(start, joins, last);
  for (HXL3_g_node& node : reached)
    for (HXL3_h_node& half : node.h_nodes) {
      if (half.state() > last) break;
      if (!joins(half) && !reached.came_by(half)) take(half);
    }
}
