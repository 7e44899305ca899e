#pragma once

#include <vector>

class HXL3_changes;
class HXL3_v_node;

// Leads changed values from what holds now to their targets in increments (numerical continuation). In one
// step, a value that gets several times as large may lead to another solution.
class HXL3_value_continuation {
 public:
  explicit HXL3_value_continuation(const HXL3_changes& changes);

  bool is_useful() const { return greatest_ratio_ != 1.0; }
  // Values are now at a share of their way; 1 is the target. The first increment is short: it shows in which
  // direction the bodies move, and then increments get longer.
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
