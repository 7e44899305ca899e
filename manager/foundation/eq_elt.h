#pragma once

// An element of a class of equal things (union-find). Elements never move, and the classes die as a whole.
class HXL3_eq_elt {
 public:
  HXL3_eq_elt() = default;
  HXL3_eq_elt(const HXL3_eq_elt&) = delete;
  HXL3_eq_elt& operator=(const HXL3_eq_elt&) = delete;

  // The root, which stands for the class. Afterwards it is the parent of this element or the element itself.
  HXL3_eq_elt* find();

  static void join(HXL3_eq_elt& a, HXL3_eq_elt& b);

  // The members of a class form a ring; those of the class that was joined to another come after the others.
  HXL3_eq_elt* first_member() { return find()->last->next; }
  HXL3_eq_elt* next_member() const { return next; }

 private:
  HXL3_eq_elt* parent_ = nullptr;
  HXL3_eq_elt* next = this;
  // Of the class; kept by the root alone.
  HXL3_eq_elt* last = this;
  int size = 1;
};
