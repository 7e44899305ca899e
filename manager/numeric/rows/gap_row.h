#pragma once

#include "numeric/rows/matrix_row.h"
#include "values/contact_search.h"

// A distance that ends where its geometries are nearest, or a tangency where they touch. There the gap grows
// by what one of them moves along it, so that no parameters of the places have to be solved for: they are
// found wherever the geometries are.
class HXL3_gap_row final : public HXL3_matrix_row {
 public:
  static bool states(const HXL3_d_node& d);

  HXL3_gap_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;
  bool evaluate_beside(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end first_;
  const HXL3_row_end second_;
  const HXL3_row_number radius1_;
  const HXL3_row_number radius2_;
  const HXL3_row_number asked_;
  const bool is_tangency_;
  mutable std::optional<HXL3_moving_contact> contact_;  // the gap is followed from there; else always anew
  mutable HXL3_moving_pair pair_;
  bool is_nearest_ = false;  // the contact was at the start: nothing shall come nearer

  // A descent comes back to where it was: the last answers are worth more than their room. Where shapes
  // change, none lasts.
  struct answer {
    std::array<HXL3_transform_3d, 2> motions;
    std::array<double, 3> numbers;
    HXL3_nearest_places places;
    std::array<HXL3_vec_3d, 2> shapes;
  };
  std::array<HXL3_vec_3d, 2> points_of_shapes(const HXL3_nearest_places& places) const;
  HXL3_nearest_places find_places() const;
  HXL3_nearest_places next_places() const;
  void follow(const HXL3_contact& place) const;
  void stay_nearest();  // if nothing is nearer now
  HXL3_vec_3d beside_its_middle(int end, const HXL3_vec_3d& place,
                                const HXL3_geometry_eval_cache& geometry) const;
  const bool are_rigid_;
  const bool may_grow_;                // one of them, or shrink: nothing asks for its radius
  const std::array<bool, 2> is_bent_;  // by others that are solved for
  mutable std::array<answer, 4> answers_;
  mutable std::size_t answer_count_ = 0;
};
