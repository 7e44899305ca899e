#pragma once

#include <vector>

class HXL3_changes;
class HXL3_v_node;

// The way of changed values from what holds now to what is asked for. At once, a value that gets several
// times as large may lead to another solution than bit by bit.
class HXL3_value_steps {
 public:
  explicit HXL3_value_steps(const HXL3_changes& changes);

  int count() const { return count_; }
  void go_to(int step);  // the last one is what is asked for

 private:
  struct way {
    HXL3_v_node* constraint;
    double from, to;
  };
  std::vector<way> ways_;
  double greatest_ratio_ = 1.0;
  int count_ = 1;
};
