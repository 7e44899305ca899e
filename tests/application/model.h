#pragma once

// The objects of the application in memory. Their addresses are the application pointers.
//
// They are plain data: tests set what application.h has no function for, and read what the manager has
// reported.

#include <functional>
#include <optional>
#include <vector>

#include "application/vec.h"
#include "interface/enumerations.h"

namespace in_memory {

struct curve_point {
  vec point, first, second;
};
struct surface_point {
  vec point, u, v, uu, uv, vv;
};

// The range of a parameter, and the parameters of corners.
struct interval {
  double low = 0.0;
  double high = 1.0;
  bool is_periodic = false;
  std::vector<double> corners = {};

  double middle() const { return 0.5 * (low + high); }
};

struct geometry;

using curve_function = std::function<curve_point(double t)>;
using surface_function = std::function<surface_point(double u, double v)>;

// A spline curve. With parameters, its points are interpolation points, otherwise control points.
struct spline {
  int degree = 3;
  std::vector<vec> points = {};
  std::vector<geometry*> nodes = {};  // the points, if they are geometry of the model
  std::vector<double> parameters = {};
  std::vector<double> weights = {};
  std::vector<double> knots = {};  // by default uniform, with the degree as multiplicity at the ends
  bool is_periodic = false;
  bool is_flexible = false;

  vec at(double t) const;  // for control points
};

inline curve_point along_x(double t) { return {{t, 0, 0}, {1, 0, 0}, {}}; }

struct geometry {
  HXL3_g_type type = HXL3_POINT;
  vec at = {};            // the point, the centre, or a point of the geometry
  vec along = {0, 0, 1};  // direction, axis or normal; of a sweep, the direction in which it is swept
  vec major = {1, 0, 0};  // major axis of an ellipse
  double radius = 0.0;    // of a torus or ellipse: the major radius
  double minor_radius = 0.0;
  double half_angle = 0.0;  // of a cone

  // A curve, the profile of a sweep, or a surface, before the motion `placement`.
  curve_function curve = {};
  surface_function surface = {};
  std::optional<spline> as_spline = {};  // with the manager's control points
  bool has_new_shape = false;            // reported by the manager, but not read yet
  interval u = {};
  interval v = {};
  motion placement = {};
  std::optional<int> false_count = {};  // an invalid number of corners, to return instead of the right one

  geometry* set = nullptr;
  std::vector<geometry*> members = {};  // of a set
  HXL3_dof freedoms = HXL3_DOF_ALL;     // of a set
  vec at_in_set = {};                   // position when the set got its last member
  vec along_in_set = {};
  motion placement_in_set = {};
  bool is_fixed = false;
  bool is_moved_while_fixed = false;

  // Reported by the manager.
  bool is_added = false;  // with a null node: it was refused
  bool is_erased = false;
  HXL3_g_node* node = nullptr;
  HXL3_g_node_status status = HXL3_G_UNKNOWN;
  int underdefined_status = 0;
  int n_moves = 0;
  int n_radius_changes = 0;
  int n_regenerations = 0;

  void move(const motion& by);
  curve_point evaluate(double t) const;
  surface_point evaluate(double s, double t) const;
};

// One end of a dimension.
struct dimension_end {
  geometry* on = nullptr;
  HXL3_help_points meets = HXL3_DIM_TO_BOUNDARY;
  HXL3_half_space half_space = HXL3_HALF_SPACE_NOT_SPECIFIED;
  vec point = {};  // the help point
  double u = 0.0;  // its parameters, on a curve or surface
  double v = 0.0;
  bool is_given = false;  // specified by the test: it needn't be the closest point
};

struct variable;
struct parameter;

struct dimension {
  HXL3_d_type type = HXL3_DISTANCE;
  dimension_end first;
  dimension_end second;
  geometry* mirror = nullptr;                 // of a symmetry
  geometry* hinge = nullptr;                  // of an angle
  std::array<parameter*, 2> parameters = {};  // of an equal-parameter constraint
  double value = 0.0;
  variable* driven_by = nullptr;
  HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED;
  HXL3_surface_orientation orientation = HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED;
  HXL3_d_rigidity rigidity = HXL3_DIMENSION_NON_RIGID;
  int priority = 0;

  // Reported by the manager. A radius has an r_node, all others a node.
  bool is_added = false;
  bool is_erased = false;
  HXL3_d_node* node = nullptr;
  HXL3_r_node* r_node = nullptr;
  HXL3_d_node_status status = HXL3_D_UNKNOWN;

  dimension_end& end(const void* geometry) { return geometry == second.on ? second : first; }

  // Details of a dimension, for calls like app.distance(p, ball, 2)->to_boundary()
  dimension* to_boundary() { return meeting(HXL3_DIM_TO_BOUNDARY); }
  dimension* to_centre() { return meeting(HXL3_DIM_TO_CENTRE); }
  dimension* to_point(const geometry* on, const vec& point);  // with a help point on this geometry
  dimension* to_parameter(const geometry* on, double u, double v = 0.0);
  // with the other end on this side of the geometry
  dimension* on_side(const geometry* of, HXL3_half_space side);
  dimension* aligned(HXL3_alignment how = HXL3_ALIGNMENT_ALIGN);
  dimension* oriented(HXL3_surface_orientation how);
  dimension* about(geometry* axis);

 private:
  dimension* meeting(HXL3_help_points how);
};

struct variable {
  double value = 0.0;
  dimension* of = nullptr;  // the variable is the value of this dimension

  bool is_added = false;
  bool is_erased = false;
  HXL3_variable_g_node* node = nullptr;
  HXL3_g_node_status status = HXL3_G_UNKNOWN;
};

struct term {
  double coefficient = 1.0;
  variable* of = nullptr;
};

// Either the sum of the terms and the constant is 0, or the residual. It takes the values of the variables in
// the order of the terms.
struct equation {
  std::vector<term> terms = {};
  double constant = 0.0;
  std::function<double(const std::vector<double>&)> residual = {};
  std::function<double(const variable&)> current_value = {};  // during an evaluation

  bool is_added = false;
  bool is_erased = false;
  HXL3_e_node* node = nullptr;
  HXL3_d_node_status status = HXL3_D_UNKNOWN;
};

// The parameters of a dimension's help point on a curve or surface.
struct parameter {
  geometry* on = nullptr;
  dimension* of = nullptr;
  bool is_fixed = false;

  bool is_added = false;
  bool is_erased = false;
  HXL3_p_node* node = nullptr;
  HXL3_g_node_status status = HXL3_G_UNKNOWN;
};

}  // namespace in_memory
