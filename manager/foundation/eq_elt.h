#pragma once

// An element of a class of equal things (union-find). Elements never move, and the classes die as a whole.
class HXL3_eq_elt {
 public:
  HXL3_eq_elt() = default;
  virtual ~HXL3_eq_elt() = default;
  HXL3_eq_elt(const HXL3_eq_elt&) = delete;
  HXL3_eq_elt& operator=(const HXL3_eq_elt&) = delete;

  // The root, which stands for the class. Afterwards it is the parent of this element or the element itself.
  HXL3_eq_elt* find();
  HXL3_eq_elt* parent() const { return parent_; }  // null for a root

  static void join(HXL3_eq_elt& a, HXL3_eq_elt& b);

  // The members of a class form a ring; those of the class that was joined to another come after the others.
  HXL3_eq_elt* first_member() { return find()->last->next; }
  HXL3_eq_elt* next_member() const { return next; }

 protected:
  // The class was joined to another, and find() is about to hang this element directly under the new root.
  // The old parent already hangs there.
  virtual void on_union(const HXL3_eq_elt& /*old_parent*/) {}

 private:
  HXL3_eq_elt* parent_ = nullptr;
  HXL3_eq_elt* next = this;
  // Of the class; kept by the root alone.
  HXL3_eq_elt* last = this;
  int size = 1;
};

// An element that also knows whether it agrees with the other members of its class or is opposite to them.
class HXL3_sign_elt : public HXL3_eq_elt {
 public:
  // A relation above 0 says that the two agree, one below 0 that they are opposite. It tells nothing when it
  // is 0 or when the two are in one class already.
  static void join_with_sign(HXL3_sign_elt& a, HXL3_sign_elt& b, int relation);

  // 1 or -1, and 0 for members of different classes.
  static int relative_sign(HXL3_sign_elt& a, HXL3_sign_elt& b);

 protected:
  void on_union(const HXL3_eq_elt& old_parent) override;

 private:
  int sign = 1;  // relative to the parent; always 1 for a root
};
