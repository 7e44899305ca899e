#pragma once

#include <vector>

class HXL3_changes;
class HXL3_v_node;

// The way of changed values from what holds now to what is asked for. At once, a value that gets several
// times as large may lead to another solution than bit by bit.
class HXL3_value_steps {
 public:
  explicit HXL3_value_steps(const HXL3_changes& changes);

  bool are_any() const { return greatest_ratio_ != 1.0; }
  // From 0 to 1, which is what is asked for. What only gets larger goes straight: after a small step it is
  // known where, and the next ones are longer.
  double part_after(double part) const;
  void go_to(double part);

 private:
  struct way {
    HXL3_v_node* constraint;
    double from, to;
  };
  std::vector<way> ways_;
  double greatest_ratio_ = 1.0;
};
