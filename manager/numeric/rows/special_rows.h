#pragma once

#include "numeric/rows/asked_distance.h"
#include "numeric/rows/row_place.h"

// Dimensions whose ordinary equations would depend on others at the solution, because a third geometry ties
// the two already. With the third in the equation it says what is left to say.

// The distance of two geometries, or their common centre, along the only direction that the third leaves
// them: of two points on a line, of a line and what else lies in one plane, or of two axes across a third.
class HXL3_distance_along_row final : public HXL3_matrix_row {
 public:
  // From an end to the other one. Beside a plane it is a line or an axis.
  HXL3_distance_along_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& from, HXL3_g_node& third);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  HXL3_vec_3d direction() const;

  const HXL3_row_end from_;
  const HXL3_row_end to_;
  const HXL3_row_end third_;
  const HXL3_asked_distance asked_;
  const bool is_in_plane_;
  double sign_ = 1.0;  // of the way from one to the other
};

// Circles in one plane touch where their centres are as far apart as the radii say.
class HXL3_circle_tangency_row final : public HXL3_matrix_row {
 public:
  HXL3_circle_tangency_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end first_, second_;
  const HXL3_asked_distance asked_;
};

// A tangency whose contact is known already: a point or a line that lies on both geometries. There the normal
// of one is perpendicular to the tangents of the other. The dimension is the tangency; or one by which the
// contact lies on one of the two, and then the tangency sees to that.
class HXL3_singular_tangent_row final : public HXL3_matrix_row {
 public:
  // The third geometry is the contact, or else the other one that it lies on. Surfaces that touch in a mere
  // point take two equations.
  HXL3_singular_tangent_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& third,
                            bool has_second_equation);
  struct roles {
    HXL3_g_node* contact;
    HXL3_g_node* tangent;  // that tells its tangents there
    HXL3_g_node* normal;   // and the one that tells its normal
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
  int steepest_ = 2;    // of the axes of a sphere: that which points most towards the contact
  double scale_ = 1.0;  // makes residuals lengths
};

// The same for a sphere and a parametric surface, or a circle and a curve in its plane. The contact is where
// the given dimension ends there.
class HXL3_singular_surface_tangent_row final : public HXL3_matrix_row {
 public:
  HXL3_singular_surface_tangent_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& sphere,
                                    HXL3_g_node& surface, HXL3_d_node& on_surface);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end sphere_;
  const HXL3_row_place surface_;
};
