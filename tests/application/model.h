#pragma once

// The objects of the application in memory. The manager gets their addresses as application pointers.
//
// They are plain data: tests set what application.h has no word for, and read what the manager has told.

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

// Where a parameter runs, and where the shape has corners in it.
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

// A spline curve. Its points are control points; or it runs through them, when they have parameters.
struct spline {
  int degree = 3;
  std::vector<vec> points = {};
  std::vector<geometry*> nodes = {};  // the points, when they are geometry of the model
  std::vector<double> parameters = {};
  std::vector<double> weights = {};
  std::vector<double> knots = {};  // by default, one after the other between the ends
  bool is_periodic = false;
  bool is_flexible = false;

  vec at(double t) const;  // of control points
};

inline curve_point along_x(double t) { return {{t, 0, 0}, {1, 0, 0}, {}}; }

struct geometry {
  HXL3_g_type type = HXL3_POINT;
  vec at = {};            // the point, the centre, or a point on it
  vec along = {0, 0, 1};  // direction, axis or normal; for a sweep, where it is swept
  vec major = {1, 0, 0};  // the ellipse's longer axis
  double radius = 0.0;    // of a torus and an ellipse: the major one
  double minor_radius = 0.0;
  double half_angle = 0.0;  // of a cone

  // A curve, the profile of a sweep, or a surface, in coordinates that `placement` moves.
  curve_function curve = {};
  surface_function surface = {};
  std::optional<spline> as_spline = {};  // its control points, as the manager has them
  bool has_new_shape = false;            // in the manager
  interval u = {};
  interval v = {};
  motion placement = {};
  std::optional<int> false_count = {};  // of corners, as answered by an application gone wrong

  geometry* set = nullptr;
  std::vector<geometry*> members = {};  // of a set
  HXL3_dof freedoms = HXL3_DOF_ALL;     // of a set
  vec at_in_set = {};                   // where it was when the set got its last member
  vec along_in_set = {};
  motion placement_in_set = {};
  bool is_fixed = false;
  bool is_moved_while_fixed = false;

  // What the manager has told.
  bool is_added = false;  // without a node, it was refused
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

// How a dimension meets one of its geometries.
struct dimension_end {
  geometry* on = nullptr;
  HXL3_help_points meets = HXL3_DIM_TO_BOUNDARY;
  HXL3_half_space half_space = HXL3_HALF_SPACE_NOT_SPECIFIED;
  vec point = {};  // the help point
  double u = 0.0;  // its parameters, on a curve or surface
  double v = 0.0;
  bool is_given = false;  // by the test: it may be farther than the nearest place
};

struct variable;
struct parameter;

struct dimension {
  HXL3_d_type type = HXL3_DISTANCE;
  dimension_end first;
  dimension_end second;
  geometry* mirror = nullptr;                 // of a symmetry
  geometry* hinge = nullptr;                  // of an angle
  std::array<parameter*, 2> parameters = {};  // that are equal
  double value = 0.0;
  variable* driven_by = nullptr;
  HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED;
  HXL3_surface_orientation orientation = HXL3_SURFACE_ORIENTATION_NOT_SPECIFIED;
  HXL3_d_rigidity rigidity = HXL3_DIMENSION_NON_RIGID;

  // What the manager has told. A radius has an r_node, everything else a node.
  bool is_added = false;
  bool is_erased = false;
  HXL3_d_node* node = nullptr;
  HXL3_r_node* r_node = nullptr;
  HXL3_d_node_status status = HXL3_D_UNKNOWN;

  dimension_end& end(const void* geometry) { return geometry == second.on ? second : first; }

  // Said behind a dimension as it is made: app.distance(p, ball, 2)->to_boundary()
  dimension* to_boundary() { return meeting(HXL3_DIM_TO_BOUNDARY); }
  dimension* to_centre() { return meeting(HXL3_DIM_TO_CENTRE); }
  dimension* to_point(const geometry* on, const vec& point);  // measured at the point of this geometry
  dimension* to_parameter(const geometry* on, double u, double v = 0.0);
  dimension* on_side(const geometry* of, HXL3_half_space side);  // it ends on this side of it
  dimension* aligned(HXL3_alignment how = HXL3_ALIGNMENT_ALIGN);
  dimension* oriented(HXL3_surface_orientation how);
  dimension* about(geometry* axis);

 private:
  dimension* meeting(HXL3_help_points how);
};

struct variable {
  double value = 0.0;
  dimension* of = nullptr;  // stands for the value of this dimension

  bool is_added = false;
  bool is_erased = false;
  HXL3_variable_g_node* node = nullptr;
  HXL3_g_node_status status = HXL3_G_UNKNOWN;
};

struct term {
  double coefficient = 1.0;
  variable* of = nullptr;
};

// The sum of the terms and the constant is 0; or the residual is, which knows the variables in the order of
// the terms.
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

// The place where a dimension meets a curve or surface, as an object of its own.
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
