#include "foundation/eq_elt.h"

#include <utility>

HXL3_eq_elt* HXL3_eq_elt::find() {
  if (parent_ == nullptr) return this;
  HXL3_eq_elt* const root = parent_->find();
  if (parent_ != root) {
    on_union(*parent_);
    parent_ = root;
  }
  return root;
}

void HXL3_eq_elt::join(HXL3_eq_elt& a, HXL3_eq_elt& b) {
  HXL3_eq_elt* const root_a = a.find();
  HXL3_eq_elt* const root_b = b.find();
  if (root_a == root_b) return;
  HXL3_eq_elt* const last_member = root_b->last;
  std::swap(root_a->last->next, last_member->next);

  const auto [smaller, larger] =
      root_a->size > root_b->size ? std::pair(root_b, root_a) : std::pair(root_a, root_b);
  smaller->parent_ = larger;
  larger->size += smaller->size;
  larger->last = last_member;
}

void HXL3_sign_elt::join_with_sign(HXL3_sign_elt& a, HXL3_sign_elt& b, int relation) {
  if (relation == 0 || relative_sign(a, b) != 0) return;
  auto* const root_of_a = static_cast<HXL3_sign_elt*>(a.find());
  auto* const root_of_b = static_cast<HXL3_sign_elt*>(b.find());
  const int sign_between_roots = (relation < 0 ? -1 : 1) * a.sign * b.sign;
  join(a, b);
  (root_of_a->parent() != nullptr ? root_of_a : root_of_b)->sign = sign_between_roots;
}

int HXL3_sign_elt::relative_sign(HXL3_sign_elt& a, HXL3_sign_elt& b) {
  return a.find() == b.find() ? a.sign * b.sign : 0;
}

void HXL3_sign_elt::on_union(const HXL3_eq_elt& old_parent) {
  sign *= static_cast<const HXL3_sign_elt&>(old_parent).sign;
}
