#pragma once

#include <vector>

class HXL3_changes;
class HXL3_v_node;

// Changes values from their present measures to their targets in increments (numerical continuation). In one
// step, a value that becomes several times as large may lead to another solution.
class HXL3_value_continuation {
 public:
  explicit HXL3_value_continuation(const HXL3_changes& changes);

  bool is_useful() const { return greatest_ratio_ != 1.0; }
  // Share 0 is the present measure, and share 1 the target. The first increment is short: it shows in which
  // direction the bodies move. Later increments get longer.
  double share_after(double share) const;
  void go_to(double share);

 private:
  struct changed_value {
    HXL3_v_node* constraint;
    double from, to;
  };
  std::vector<changed_value> values_;
  double greatest_ratio_ = 1.0;
};
