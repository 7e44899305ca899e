#pragma once

#include "numeric/rows/matrix_row.h"

class HXL3_alignment_code;
class HXL3_star_d_node;
struct HXL3_mirrored_g_nodes;

// Two geometries that a plane mirrors onto one another. In the graph that is one row for all arms of the
// star, stating what the star still asks for. The mirror image of the first is compared with the second, in
// the frame of that: first the directions, then the positions.
class HXL3_symmetry_row final : public HXL3_matrix_row {
 public:
  HXL3_symmetry_row(HXL3_equation_system& system, HXL3_star_d_node& arm);
  HXL3_symmetry_row(HXL3_equation_system& system, HXL3_d_node& symmetry);  // as the application has made it
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int equation) const override { return equation < direction_count_; }

 private:
  HXL3_symmetry_row(HXL3_equation_system& system, HXL3_d_node& constraint, const HXL3_mirrored_g_nodes& ends,
                    int rotations, int translations, const HXL3_alignment_code& asked);

  const HXL3_row_end first_;
  const HXL3_row_end second_;
  const HXL3_row_end plane_;
  const int direction_count_;
  const bool is_opposite_;  // the image looks the other way than the second
};
