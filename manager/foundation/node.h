#pragma once

#include <cstdint>
#include <iterator>

#include "foundation/pooled.h"

class HXL3_node_list;

// Base of all nodes of a model. A node is an element of one intrusive, circular, doubly linked list: it
// enters at construction, and leaves when it is destroyed or moved.
class HXL3_node : public HXL3_pooled {
 public:
  // Enters at the front. The list may be null.
  explicit HXL3_node(HXL3_node_list* list) : list_(list) { link(); }
  HXL3_node(const HXL3_node&) = delete;
  HXL3_node& operator=(const HXL3_node&) = delete;

  // Doesn't leave the list: a listed node is deleted by destroy().
  virtual ~HXL3_node() = default;
  // Removes the node from its list and deletes it. Derived classes first release dependent nodes.
  virtual void destroy();

  HXL3_node_list* list() const { return list_; }
  HXL3_node* next() const { return next_; }
  HXL3_node* prev() const { return prev_; }

  void move_to_front();
  void move_to_back();
  void move_to_list(HXL3_node_list* list);  // to its front, unless the node is in this list already

 protected:
  void unlink();  // for a node that is a member of another one

  // The owner of the list, for the typed owner() of a derived class. The list must have been made with this
  // Owner.
  template <typename Owner>
  Owner* list_owner() const;

 private:
  void link();

  HXL3_node_list* list_;
  HXL3_node* next_ = this;
  HXL3_node* prev_ = this;
};

// A node that the application describes: a geometry, a variable or a constraint. Nodes that only link these
// to each other aren't queried.
class HXL3_queried_node : public HXL3_node {
 public:
  using HXL3_node::HXL3_node;

  // Reads all data from the application. Returns true when the node has to be queried again at the next
  // evaluation, whatever the application notifies.
  virtual bool query_application() { return false; }

  std::int32_t answer_index = -1;  // index in HXL3_answer_cache
  std::int32_t last_step = 0;      // see HXL3_present_step
};

// The head of a list. It doesn't own the nodes, which must be destroyed before it.
class HXL3_node_list {
 public:
  HXL3_node_list() = default;
  HXL3_node_list(const HXL3_node_list&) = delete;
  HXL3_node_list& operator=(const HXL3_node_list&) = delete;

  HXL3_node* first() const { return first_; }
  bool is_empty() const { return !first_; }
  int count() const;

  // Each node enters at the front of the other list, so their order is reversed.
  void move_all_to(HXL3_node_list& other);
  void destroy_nodes();

 protected:
  explicit HXL3_node_list(void* owner) : owner_(owner) {}

  void* owner_ = nullptr;

 private:
  friend HXL3_node;

  HXL3_node* first_ = nullptr;
};

inline void HXL3_node::move_to_back() {
  if (!list_ || list_->first_ != this) move_to_front();  // then the list begins at the next node
  if (list_) list_->first_ = next_;
}

template <typename Owner>
Owner* HXL3_node::list_owner() const {
  return list_ ? static_cast<Owner*>(list_->owner_) : nullptr;
}

// Iterates from the first node. Nodes that enter behind the current one are visited, those that enter at the
// front aren't. The current node must stay in the list: see HXL3_removable. Neighbours may lie far apart in
// memory, so the next node is prefetched.
template <typename Node>
class HXL3_node_iterator {
 public:
  HXL3_node_iterator() = default;
  explicit HXL3_node_iterator(const HXL3_node_list& nodes) : list(&nodes), current(nodes.first()) {
    if (current) fetch(current->next());
  }

  Node& operator*() const { return static_cast<Node&>(*current); }
  Node* operator->() const { return static_cast<Node*>(current); }
  HXL3_node_iterator& operator++() {
    HXL3_node* const next = current->next();
    fetch(next->next());
    current = next == list->first() ? nullptr : next;
    return *this;
  }
  bool operator==(std::default_sentinel_t) const { return !current; }

 private:
  static void fetch(const HXL3_node* node) {
    constexpr int cache_line = 64, lines = 3;  // with the members that most loops read
    for (int i = 0; i < lines; ++i) __builtin_prefetch(reinterpret_cast<const char*>(node) + i * cache_line);
  }

  const HXL3_node_list* list = nullptr;
  HXL3_node* current = nullptr;
};

// A list with the classes of its nodes and of its owner.
template <typename Node, typename Owner = void>
class HXL3_typed_list : public HXL3_node_list {
 public:
  explicit HXL3_typed_list(Owner* owner = nullptr) : HXL3_node_list(owner) {}

  Owner* owner() const { return static_cast<Owner*>(owner_); }
  Node* first() const { return static_cast<Node*>(HXL3_node_list::first()); }

  HXL3_node_iterator<Node> begin() const { return HXL3_node_iterator<Node>(*this); }
  std::default_sentinel_t end() const { return {}; }
};

inline HXL3_node_iterator<HXL3_node> begin(const HXL3_node_list& list) {
  return HXL3_node_iterator<HXL3_node>(list);
}
inline std::default_sentinel_t end(const HXL3_node_list&) { return {}; }
