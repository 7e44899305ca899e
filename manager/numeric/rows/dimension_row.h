#pragma once

#include "numeric/rows/asked_distance.h"

// Distances between centres, axes and planes, and their coincidence. (Where one ends at a place on a curve, a
// circle or a surface: curve_rows.h and surface_row.h.)

// Whether both axes are, by the constraint itself or by another one that is stated with it. Else those that
// lean ever so little would cross far off.
bool HXL3_are_held_parallel(const HXL3_d_node& d);

// It pushes its ends apart along the direction in which it is measured, at the places between which it is:
// that is all that its derivatives are.
//
// From a plane or between crossing axes it is signed, and the sides on which the ends lie are those of
// HXL3_d_node::alignment_code: so the iteration doesn't end on the other side.
class HXL3_dimension_row final : public HXL3_matrix_row {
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

  const HXL3_row_end first_;
  const HXL3_row_end second_;
  const measured measured_;
  // 1 or -1: where the other end shall lie in front of a plane, or how two lines pass one another.
  const int side_;
  const HXL3_vec_3d way_apart_;  // of what lies together
  const HXL3_asked_distance asked_;
  // Where the distance has none: -1 for a value against the direction of measuring, which is as far. No
  // radius turns it: one that is too small for what lies within has to grow. A variable may: that has 0.
  const double sign_;
};

// The same between two points at a given distance: of these most groups are made.
class HXL3_point_distance_row final : public HXL3_matrix_row {
 public:
  HXL3_point_distance_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end first_;
  const HXL3_row_end second_;
  const HXL3_vec_3d way_apart_;
  const double asked_;
};

// Points, spheres, axes and circles that lie together, by coordinates in the frame of one of them; an
// equation for each freedom that this takes. It may concern the radii too.
class HXL3_coincidence_row final : public HXL3_matrix_row {
 public:
  HXL3_coincidence_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const int coordinates_;
  const HXL3_row_end frame_;
  const HXL3_row_end other_;
  const HXL3_row_number radius_;
  const HXL3_row_number other_radius_;
};

// The same for ellipses, tori and cones, which are otherwise solved by evaluation: a common axis, or one in
// the place of the other. It says everything about the directions too.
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

// A circle that lies on a sphere, with the centre of that on its axis.
class HXL3_section_row final : public HXL3_matrix_row {
 public:
  HXL3_section_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& circle, HXL3_g_node& sphere);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end circle_;
  const HXL3_row_end sphere_;
  const HXL3_row_number circle_radius_;
  const HXL3_row_number sphere_radius_;
};

class HXL3_equal_radius_row final : public HXL3_matrix_row {
 public:
  HXL3_equal_radius_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_number radius1_;
  const HXL3_row_number radius2_;
};

// Two sweeps of one profile along one direction that lie together: by where their profiles start, and how
// they are turned about the direction.
class HXL3_sweep_coincidence_row final : public HXL3_matrix_row {
 public:
  HXL3_sweep_coincidence_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int equation) const override { return equation == 2; }

 private:
  const HXL3_row_end first_;
  const HXL3_row_end second_;
};
