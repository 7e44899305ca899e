/*
 * Finds the root of a class, and merges two classes along with their circular member lists.
 */
#include "foundation/eq_elt.h"

#include <utility>

HXL3_eq_elt* HXL3_eq_elt::find() { return parent_ ? parent_ = parent_->find() : this; }

void HXL3_eq_elt::join(HXL3_eq_elt& a, HXL3_eq_elt& b) {
  HXL3_eq_elt* const root_a = a.find();
  HXL3_eq_elt* const root_b = b.find();
  if (root_a == root_b) return;
  HXL3_eq_elt* const last_member = root_b->last;
  // Exchanging the successors makes one circle of two: the last of a leads to the first of b, and
  // the last of b to the first of a.
  std::swap(root_a->last->next, last_member->next);

  const auto [smaller, larger] =
      root_a->size > root_b->size ? std::pair(root_b, root_a) : std::pair(root_a, root_b);
  smaller->parent_ = larger;
  larger->size += smaller->size;
  larger->last = last_member;
}
