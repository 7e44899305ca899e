#pragma once

#include "numeric/rows/matrix_row.h"
#include "values/contact_search.h"

// A distance between the nearest points of its ends, or a tangency. To first order the gap grows by the
// relative displacement along it, so the parameters of these points are no unknowns: they are found anew at
// each state.
class HXL3_gap_row final : public HXL3_matrix_row {
 public:
  static bool states(const HXL3_d_node& d);

  HXL3_gap_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;
  bool evaluate_beside(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end first_;
  const HXL3_row_end second_;
  const HXL3_row_value radius1_;
  const HXL3_row_value radius2_;
  const HXL3_row_value target_;
  const bool is_tangency_;
  mutable std::optional<HXL3_moving_contact> contact_;  // followed nearest points; else searched for anew
  mutable HXL3_moving_pair pair_;
  bool is_nearest_ = false;  // at the start, the contact was the nearest point: so it has to be later

  // Solvers come back to earlier states, and a search takes long. So the last answers are kept, unless shapes
  // change.
  struct answer {
    std::array<HXL3_transform_3d, 2> motions;
    std::array<double, 3> numbers;
    HXL3_closest_pair places;
    std::array<HXL3_vec_3d, 2> shapes;
  };
  std::array<HXL3_vec_3d, 2> points_of_shapes(const HXL3_closest_pair& places) const;
  HXL3_closest_pair find_places() const;
  HXL3_closest_pair next_places() const;
  void follow(const HXL3_contact& place) const;
  void stay_nearest();  // follows the nearest points, if there is a single pair
  HXL3_vec_3d beside_its_middle(int end, const HXL3_vec_3d& place,
                                const HXL3_geometry_eval_cache& geometry) const;
  const bool are_rigid_;
  const bool may_grow_;                // a radius, which no constraint asks for
  const std::array<bool, 2> is_bent_;  // by other geometry of the subdiagram
  mutable std::array<answer, 4> answers_;
  mutable std::size_t answer_count_ = 0;
};
