#pragma once

#include "numeric/subdiagram.h"

// Places one rigid set as a whole against the geometry around it.
class HXL3_set_subdiagram : public HXL3_subdiagram {
 public:
  static constexpr int no_limit = -1;

  // Constraints to nodes with a higher number don't count.
  explicit HXL3_set_subdiagram(HXL3_set_g_node& set, int number_limit = no_limit);

  // Only a trial: nothing moves. The quality tells how well the solution is determined.
  bool try_solve(double& quality);
  int resolved_freedoms() const;
};
