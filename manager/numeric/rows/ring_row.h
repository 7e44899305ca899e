#pragma once

#include "numeric/rows/dimension_row.h"

class HXL3_renormalise_d_node;

// A constraint that a split has made twice, see renormalise_d_node.h, when both members of the ring are
// solved for: each measures what the other one does.
class HXL3_ring_row final : public HXL3_matrix_row {
 public:
  HXL3_ring_row(HXL3_equation_system& system, HXL3_renormalise_d_node& member);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return is_angle_; }

 private:
  struct side {
    HXL3_row_end first;
    HXL3_row_end second;
    HXL3_measured_distance distance;
  };
  side side_of(HXL3_d_node& member);

  const side here_;
  const side there_;
  const bool is_angle_;
  const bool is_reversed_;  // one of the two angles is counted from the opposite direction
};
