#pragma once

// The two arrays in which an application receives nodes and their application pointers. Either array may be
// null. Nodes that don't fit are counted, but not written.
template <typename Node>
class HXL3_caller_arrays {
 public:
  HXL3_caller_arrays(int room, Node** nodes, void** pointers)
      : room_(room), nodes_(nodes), pointers_(pointers) {}

  void add(Node& node) {
    if (count_ < room_) {
      if (nodes_) nodes_[count_] = &node;
      if (pointers_) pointers_[count_] = node.application_pointer();
    }
    ++count_;
  }
  int count() const { return count_; }

 private:
  const int room_;
  Node** const nodes_;
  void** const pointers_;
  int count_ = 0;
};
