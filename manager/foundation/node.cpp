/*
 * Keeps the ring of nodes in step with the list's pointer to its first node; a move unlinks before
 * it links, since linking overwrites the node's neighbours.
 */
#include "foundation/node.h"

void HXL3_node::destroy() {
  unlink();
  delete this;
}

void HXL3_node::link() {
  HXL3_node* const successor = list_ ? list_->first_ : nullptr;
  next_ = successor ? successor : this;
  // The predecessor of the first node is the last one, so the newcomer closes the ring between
  // them.
  prev_ = successor ? successor->prev_ : this;
  next_->prev_ = this;
  prev_->next_ = this;
  if (list_) list_->first_ = this;
}

void HXL3_node::unlink() {
  next_->prev_ = prev_;
  prev_->next_ = next_;
  if (list_ && list_->first_ == this) list_->first_ = next_ == this ? nullptr : next_;
}

void HXL3_node::move_to_front() {
  unlink();
  link();
}

void HXL3_node::move_to_list(HXL3_node_list* list) {
  if (list == list_) return;
  unlink();
  list_ = list;
  link();
}

int HXL3_node_list::count() const {
  int nodes = 0;
  for ([[maybe_unused]] const HXL3_node& node : *this) ++nodes;
  return nodes;
}

void HXL3_node_list::move_all_to(HXL3_node_list& other) {
  // A move within the same list does nothing, so the loop would never end.
  if (&other == this) return;
  while (first_) first_->move_to_list(&other);
}

void HXL3_node_list::destroy_nodes() {
  while (first_) first_->destroy();
}
