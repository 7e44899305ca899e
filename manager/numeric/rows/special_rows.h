#pragma once

#include "numeric/rows/row_place.h"
#include "numeric/rows/target_distance.h"

// Dimensions whose ordinary equations would be singular at the solution, because both ends are constrained to
// a third geometry. With that in the equations they are regular.

// The distance of two geometries along the only direction that the third one leaves them: two points on a
// line, a line and other geometry in one plane, or two axes across a third one.
class HXL3_distance_along_row final : public HXL3_matrix_row {
 public:
  // With a plane as the third geometry, `from` is a line or axis.
  HXL3_distance_along_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& from, HXL3_g_node& third);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  HXL3_vec_3d direction() const;

  const HXL3_row_end from_;
  const HXL3_row_end to_;
  const HXL3_row_end third_;
  const HXL3_target_distance target_;
  const bool is_in_plane_;
  double sign_ = 1.0;  // of the second end along that direction
};

// Tangent circles in one plane, by the distance of their centres.
class HXL3_circle_tangency_row final : public HXL3_pair_row {
 public:
  HXL3_circle_tangency_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_target_distance target_;
};

// A tangency with a known contact: a point or line that lies on both geometries. There, the normal of one is
// perpendicular to the tangents of the other. The dimension is the tangency, or one by which the contact lies
// on a geometry of a tangent pair.
class HXL3_singular_tangent_row final : public HXL3_matrix_row {
 public:
  // The third geometry is the contact, or the other one that it lies on. Surfaces that touch in a single
  // point take two equations.
  HXL3_singular_tangent_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& third,
                            bool has_second_equation);
  struct roles {
    HXL3_g_node* contact;
    HXL3_g_node* tangent;  // gives its tangents there
    HXL3_g_node* normal;   // gives its normal
  };
  static roles assign_roles(const HXL3_d_node& d, HXL3_g_node& third);
  HXL3_singular_tangent_row(HXL3_subdiagram& system, HXL3_d_node& d, const roles& ends,
                            bool has_second_equation);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  // A tangent runs along an axis of the geometry, or around it.
  struct tangent_axis {
    const HXL3_dir_3d& direction;
    bool runs_around;
  };
  tangent_axis axis(int equation) const;

  const HXL3_row_end contact_;
  const HXL3_row_end tangent_;
  const HXL3_row_end normal_;
  int steepest_ = 2;    // the axis of a sphere that points most towards the contact
  double scale_ = 1.0;  // makes residuals lengths
};

// The same for a sphere and a parametric surface, or a circle and a curve in its plane. The contact is the
// help point of the given dimension. With a point instead of the sphere, it holds the help point there.
class HXL3_singular_surface_tangent_row final : public HXL3_matrix_row {
 public:
  HXL3_singular_surface_tangent_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& sphere,
                                    HXL3_g_node& surface, HXL3_d_node& on_surface);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end sphere_;
  const HXL3_row_place surface_;
};
