#pragma once

#include "numeric/rows/asked_distance.h"
#include "numeric/rows/row_place.h"

// A dimension between a surface and any other geometry, at least one of which has parameters: the distance
// from the tangent plane of the surface. The other equations, one for each parameter, say that the two face
// each other there:
//
// - The other end is tangent to that plane: a line and a curve are perpendicular to the normal, and a surface
//   has the same normal, in the sense that is asked for. These compare directions, since they must hold also
//   when the gap has closed.
// - It lies straight ahead. Where one of the ends can slide freely, this is so in that direction anyway.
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
  const HXL3_asked_distance asked_;
  const double side_;
  const bool slide_alike_;  // along parallel lines
  double sense_;            // of the normals: -1 when they are opposite
};
