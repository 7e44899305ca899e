#pragma once

// An element of an equivalence class (union-find, with path compression and union by size). Elements have
// fixed addresses, and a class is destroyed as a whole.
class HXL3_eq_elt {
 public:
  HXL3_eq_elt() = default;
  HXL3_eq_elt(const HXL3_eq_elt&) = delete;
  HXL3_eq_elt& operator=(const HXL3_eq_elt&) = delete;

  // The root, which represents the class. Afterwards it is the parent of this element, or the element itself.
  HXL3_eq_elt* find();

  static void join(HXL3_eq_elt& a, HXL3_eq_elt& b);

  // The members of a class are a circular list. join(a, b) appends the members of b to those of a.
  HXL3_eq_elt* first_member() { return find()->last->next; }
  HXL3_eq_elt* next_member() const { return next; }

 private:
  HXL3_eq_elt* parent_ = nullptr;
  HXL3_eq_elt* next = this;
  // Of the class, valid in the root only.
  HXL3_eq_elt* last = this;
  int size = 1;
};
