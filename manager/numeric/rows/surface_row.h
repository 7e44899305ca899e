#pragma once

#include "numeric/rows/row_place.h"
#include "numeric/rows/target_distance.h"

// A dimension between a surface and any other geometry, at least one of which has parameters: the distance
// from the tangent plane of the surface. The other equations, one for each parameter, say that the help
// points face each other:
//
// - The other end is parallel to that plane: a line or curve is perpendicular to the normal, and a surface
// has the same
//   normal, or the opposite one. These equations compare directions, since they must hold also when the gap
//   is closed.
// - The other help point lies on the normal. Along a direction in which an end slides freely it always does.
class HXL3_surface_row final : public HXL3_matrix_row {
 public:
  HXL3_surface_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int equation) const override { return equation > 0 && equation <= direction_count(); }

 private:
  int direction_count() const;
  void state_directions(HXL3_equation* equations, const HXL3_located_place& surface,
                        HXL3_located_place& other) const;
  void state_offsets(HXL3_equation* equations, const HXL3_located_place& surface,
                     const HXL3_located_place& other) const;

  const HXL3_row_place surface_;
  const HXL3_row_place other_;
  const HXL3_target_distance target_;
  const double side_;
  const bool slide_alike_;  // along parallel lines
  double sense_;            // 1 for equal normals, -1 for opposite ones
};
