#pragma once

#include <cstdint>
#include <iterator>

class HXL3_node_list;

// Base of all that a model consists of. A node lives in one list, a ring that its nodes form
// themselves: it enters at construction and leaves when it is destroyed or moved.
class HXL3_node {
 public:
  // Enters the list at its front. A node without a list stands alone.
  explicit HXL3_node(HXL3_node_list* list) : list_(list) { link(); }
  HXL3_node(const HXL3_node&) = delete;
  HXL3_node& operator=(const HXL3_node&) = delete;

  // Does not leave the list: the life of a listed node ends by destroy().
  virtual ~HXL3_node() = default;
  // Takes the node out of its list and deletes it; deriving classes first release what hangs on it.
  virtual void destroy();

  HXL3_node_list* list() const { return list_; }
  HXL3_node* next() const { return next_; }
  HXL3_node* prev() const { return prev_; }

  void move_to_front();
  void move_to_back();
  void move_to_list(HXL3_node_list* list);  // to its front; who is in it stays

 protected:
  void unlink();  // the end of a node that is part of another one

  // What holds the node's list, for the typed owner() of a deriving class.
  // The list was made with the same Owner.
  template <typename Owner>
  Owner* list_owner() const;

 private:
  void link();

  HXL3_node_list* list_;
  HXL3_node* next_ = this;
  HXL3_node* prev_ = this;
};

// A node that the application tells something about: geometry, a variable or a constraint. What only ties
// these to one another does without.
class HXL3_told_node : public HXL3_node {
 public:
  using HXL3_node::HXL3_node;

  // Reads all that the application says about it. True when it has to do so next time, too, whatever is said
  // then.
  virtual bool ask_application() { return false; }

  std::int32_t last_answers = -1;  // place in HXL3_last_answers
  std::int32_t last_step = 0;      // see HXL3_present_step
};

// The head of a ring of nodes. It doesn't own them: whoever ends a list ends its nodes first.
class HXL3_node_list {
 public:
  HXL3_node_list() = default;
  HXL3_node_list(const HXL3_node_list&) = delete;
  HXL3_node_list& operator=(const HXL3_node_list&) = delete;

  HXL3_node* first() const { return first_; }
  bool is_empty() const { return !first_; }
  int count() const;

  // The nodes arrive one by one at the front of the other list, so in reverse order.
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
  if (!list_ || list_->first_ != this) move_to_front();  // from there the ring only has to begin at the next
  if (list_) list_->first_ = next_;
}

template <typename Owner>
Owner* HXL3_node::list_owner() const {
  return list_ ? static_cast<Owner*>(list_->owner_) : nullptr;
}

// Walks a ring from its first node. The next node is looked up when the step is taken, so a walk meets what
// entered behind the current node, never what entered at the front. Neighbours can lie far apart in memory:
// the next one is fetched while the caller looks at this one.
// The current node must stay: see HXL3_removable.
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
    constexpr int cache_line = 64, lines = 3;  // that hold what most walks ask for
    for (int i = 0; i < lines; ++i) __builtin_prefetch(reinterpret_cast<const char*>(node) + i * cache_line);
  }

  const HXL3_node_list* list = nullptr;
  HXL3_node* current = nullptr;
};

// A list that knows the class of its nodes, and of the object that holds it.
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
