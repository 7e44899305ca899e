#pragma once

#include "numeric/rows/target_distance.h"

// Distances and coincidence of centres, axes and planes. (With help points on curves, circles or surfaces:
// curve_rows.h and surface_row.h.)

// Whether both axes are held parallel, by this constraint or by another one between them. Otherwise their
// distance is measured where they cross, which may be far off.
bool HXL3_are_held_parallel(const HXL3_d_node& d);

// A distance. Its derivatives are a unit force along the direction of measuring, at the points between which
// it is measured.
//
// From a plane and between crossing axes it is signed, by the sides of HXL3_d_node::alignment_code: so the
// ends stay on their sides.
class HXL3_dimension_row final : public HXL3_pair_row {
 public:
  HXL3_dimension_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  enum class measured {
    from_first_plane,
    from_second_plane,
    across_axes,
    from_first_axis,
    from_second_axis,
    between_points
  };
  struct separation;
  separation measure() const;
  static measured how_measured(const HXL3_d_node& d);

  const measured measured_;
  // 1 or -1: the side of the plane on which the other end lies, or how two axes pass each other.
  const int side_;
  const HXL3_vec_3d separation_direction_;  // direction in which coincident ends part
  const HXL3_target_distance target_;
  // Of the target where the distance has no sign: -1 for a negative value, which means the same distance. A
  // radius doesn't change it: one that is too small for what lies in it has to grow. A variable may change
  // it: then this is 0.
  const double sign_;
};

// The same between two points, with a constant target. Most large models have hardly anything else.
class HXL3_point_distance_row final : public HXL3_pair_row {
 public:
  HXL3_point_distance_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_vec_3d separation_direction_;
  const double target_;
};

// Coincident points, spheres, axes and circles, by coordinates in the frame of one of them: an equation for
// each degree of freedom that this takes, also of a radius.
class HXL3_coincidence_row final : public HXL3_matrix_row {
 public:
  HXL3_coincidence_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const int coordinates_;
  const HXL3_row_end frame_;
  const HXL3_row_end other_;
  const HXL3_row_value radius_;
  const HXL3_row_value other_radius_;
};

// Coincident or concentric ellipses, tori and cones, which are otherwise known by evaluation. The equations
// determine the directions, too.
class HXL3_axis_coincidence_row final : public HXL3_matrix_row {
 public:
  HXL3_axis_coincidence_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int equation) const override { return equation >= coordinates_; }

 private:
  const int coordinates_;
  const HXL3_row_end frame_;
  const HXL3_row_end other_;
  const bool is_opposite_;  // the directions
};

// A circle on a sphere, with its centre on the axis of the circle.
class HXL3_section_row final : public HXL3_matrix_row {
 public:
  HXL3_section_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& circle, HXL3_g_node& sphere);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end circle_;
  const HXL3_row_end sphere_;
  const HXL3_row_value circle_radius_;
  const HXL3_row_value sphere_radius_;
};

// Two coincident sweeps of the same profile: by the points where the profiles start, and the rotation about
// their direction.
class HXL3_sweep_coincidence_row final : public HXL3_pair_row {
 public:
  HXL3_sweep_coincidence_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int equation) const override { return equation == 2; }
};
