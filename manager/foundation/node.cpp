#include "foundation/node.h"

void HXL3_node::destroy() {
  unlink();
  delete this;
}

void HXL3_node::link(HXL3_node* before) {
  HXL3_node* const successor = before ? before : list_ ? list_->first_ : nullptr;
  next_ = successor ? successor : this;
  prev_ = successor ? successor->prev_ : this;
  next_->prev_ = this;
  prev_->next_ = this;
  if (list_ && !before) list_->first_ = this;
}

void HXL3_node::unlink() {
  next_->prev_ = prev_;
  prev_->next_ = next_;
  if (list_ && list_->first_ == this) list_->first_ = next_ == this ? nullptr : next_;
}

void HXL3_node::move_to_front() {
  unlink();
  link(nullptr);
}

void HXL3_node::move_to_back() {
  move_to_front();
  if (list_) list_->first_ = next_;
}

void HXL3_node::move_to_list(HXL3_node_list* list, HXL3_node* before) {
  if (before == this || (list == list_ && !before)) return;
  unlink();
  list_ = list;
  link(before);
}

int HXL3_node_list::count() const {
  int nodes = 0;
  for ([[maybe_unused]] const HXL3_node& node : *this) ++nodes;
  return nodes;
}

void HXL3_node_list::move_all_to(HXL3_node_list& other) {
  if (&other == this) return;
  while (first_) first_->move_to_list(&other);
}

void HXL3_node_list::destroy_nodes() {
  while (first_) first_->destroy();
}
