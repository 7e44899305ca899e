/*
 * Declares the calls through which the manager reads geometry, dimensions and equations from the
 * application, and returns the solver's results to it. Objects are named by untyped pointers, so
 * the caller must know the kind and pick the matching function. Input is pulled by the query
 * functions. Results go back through the transform, radius and update calls, and changes of status
 * are sent as a previous and a current value.
 */
#pragma once

// Calls of the application's callbacks. For each function of application.h there is one with the same name,
// which writes the call to the journal, and uses the manager's types. Directions are normalised.

#include <optional>
#include <vector>

#include "foundation/transform_3d.h"
#include "interface/enumerations.h"
#include "values/evaluation.h"
#include "values/g_node_type.h"

namespace HXL3_frustum {

// --- Geometry ---

struct cone {
  // Lies on the axis where `radius` is measured, so it isn't the apex. The distance to the apex is
  // radius * cos_alpha / sin_alpha: a radius of 3 with sine 0.6 and cosine 0.8 gives 4.
  HXL3_vec_3d point;
  HXL3_dir_3d axis;
  double radius = 0.0;  // at `point`
  double sin_alpha = 0.0;
  double cos_alpha = 0.0;
};

// The minor radius may arrive as 0. The reader in geometry.cpp raises it to the linear resolution
// before it is stored.
struct torus {
  HXL3_vec_3d centre;
  HXL3_dir_3d axis;
  double major_radius = 0.0;
  double minor_radius = 0.0;
};

// `major_axis` becomes the reference direction of the geometry data. For an ellipse this direction
// therefore comes from the application and isn't chosen by the manager.
struct ellipse {
  HXL3_vec_3d centre;
  HXL3_dir_3d axis;
  HXL3_dir_3d major_axis;
  double major_radius = 0.0;
  double minor_radius = 0.0;
};

HXL3_g_node_type HXL3_g_identify(void* geometry);
HXL3_vec_3d HXL3_point_point(void* geometry);
HXL3_vec_3d HXL3_line_point(void* geometry);
bool HXL3_has_direction(void* geometry, HXL3_g_node_type kind);  // or the kind has none
HXL3_dir_3d HXL3_line_direction(void* geometry);
HXL3_vec_3d HXL3_circle_center(void* geometry);
HXL3_dir_3d HXL3_circle_axis(void* geometry);
double HXL3_circle_radius(void* geometry);
HXL3_vec_3d HXL3_plane_point(void* geometry);
HXL3_dir_3d HXL3_plane_normal(void* geometry);
HXL3_vec_3d HXL3_cylinder_center(void* geometry);
HXL3_dir_3d HXL3_cylinder_axis(void* geometry);
double HXL3_cylinder_radius(void* geometry);
HXL3_vec_3d HXL3_sphere_center(void* geometry);
double HXL3_sphere_radius(void* geometry);
cone HXL3_cone_data(void* geometry);
torus HXL3_torus_data(void* geometry);
ellipse HXL3_ellipse_data(void* geometry);
// Kept as `freedoms` in the geometry data, where a change of it counts as a change of the set.
HXL3_dof HXL3_dof_of_set(void* set);
std::vector<HXL3_dir_3d> HXL3_axes_of_set(void* set);  // two, or none
// The motion is relative to where the application has the geometry now. Sending the same motion
// twice would move it twice.
void HXL3_transform(const HXL3_transform_3d& transform, void* geometry);
// Unlike the motion, the radius is absolute: for a present radius of 5 and a growth of 0.5, 5.5 is
// passed.
void HXL3_set_radius(double radius, void* geometry);

// --- Curves, sweeps and surfaces ---

// The values of discontinuities are queried together with their number. An invalid number counts as 0.
// Indices of discontinuities start at 0.

HXL3_parameter_range HXL3_parametric_curve_limits(void* geometry);
// Has no argument for a side, so it can't tell the two sides of a discontinuity apart.
// HXL3_pcurve_discon_data takes an index and a side for that.
HXL3_curve_evaluation HXL3_parametric_curve_evaluator(void* geometry, double t);
std::vector<double> HXL3_pcurve_discon_values(void* geometry);
HXL3_curve_evaluation HXL3_pcurve_discon_data(void* geometry, int index, double t,
                                              HXL3_discontinuity_side side);

HXL3_parameter_range HXL3_sweep_limits(void* geometry);
HXL3_curve_evaluation HXL3_sweep_evaluator(void* geometry, double t);
std::vector<double> HXL3_sweep_discon_values(void* geometry);
HXL3_curve_evaluation HXL3_sweep_discon_data(void* geometry, int index, double t,
                                             HXL3_discontinuity_side side);
// The one property of a sweep that is stored in the geometry data. Its profile is known by
// evaluation.
HXL3_dir_3d HXL3_sweep_direction(void* geometry);

// The two lists are independent and may differ in length, so an index into one means nothing in
// the other.
struct surface_discontinuities {
  std::vector<double> u;
  std::vector<double> v;
};

void HXL3_parametric_surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v, void* geometry);
HXL3_surface_evaluation HXL3_parametric_surface_evaluator(void* geometry, double u, double v);
surface_discontinuities HXL3_psurf_discon_values(void* geometry);
// Index and side are given separately for u and v, because a point can lie on a discontinuity in
// both directions at once.
HXL3_surface_evaluation HXL3_psurf_discon_data(void* geometry, int index_u, int index_v, double u, double v,
                                               HXL3_discontinuity_side side_u,
                                               HXL3_discontinuity_side side_v);

// An empty result means that there is no motion to use, which differs from an identity motion.
// Test it before dereferencing.
std::optional<HXL3_transform_3d> HXL3_motion_within_set(void* geometry);
std::optional<HXL3_transform_3d> HXL3_motion_of_all();

void HXL3_parametric_regenerate(void* geometry);
void HXL3_spline_changed(void* geometry);

// --- Dimensions ---

HXL3_d_type HXL3_dimension_type(void* dimension);
double HXL3_dimension_value(void* dimension);
HXL3_g_node* HXL3_angle_axis(void* dimension);
HXL3_alignment HXL3_dimension_align(void* dimension);
HXL3_half_space HXL3_dimension_half_space(void* dimension, void* geometry);
HXL3_surface_orientation HXL3_dimension_surface_orientation(void* dimension);
HXL3_d_rigidity HXL3_dimension_rigid(void* dimension);
int HXL3_dimension_priority(void* dimension);
void* HXL3_dimension_group(void* dimension);
// Only writes the point for HXL3_DIM_TO_HELP_POINT.
HXL3_help_points HXL3_dimension_point(HXL3_vec_3d& point, void* dimension, void* geometry);
// One number suffices on a curve or a sweep. A parametric surface needs two, which the next
// function returns through its references.
double HXL3_dimension_parameter(void* dimension, void* geometry);
void HXL3_dimension_parameters(double& u, double& v, void* dimension, void* geometry);
void HXL3_dimension_point_update(const HXL3_vec_3d& point, void* dimension, void* geometry);
void HXL3_dimension_parameter_update(double t, void* dimension, void* geometry);
void HXL3_dimension_parameters_update(double u, double v, void* dimension, void* geometry);

// --- Variables and equations ---

double HXL3_variable_start_value(void* variable);
void HXL3_variable_new_value(double value, void* variable);
HXL3_e_type HXL3_equation_type(void* equation);
double HXL3_equation_constant_value(void* equation);
double HXL3_equation_coefficient_value(void* equation, void* variable, void* term);
// The return value is a status and the number comes back through the reference, so check the
// status before using the number.
HXL3_equation_status HXL3_equation_residual(void* equation, double& residual);
HXL3_equation_status HXL3_equation_derivative_value(void* equation, void* variable, void* term,
                                                    double& derivative);

// --- Statuses ---

void HXL3_g_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* geometry);
// These are plain numbers, not a status enumeration like in the neighbouring calls.
void HXL3_new_underdefined_status(int previous, int current, void* geometry);
void HXL3_d_status(HXL3_d_node_status previous, HXL3_d_node_status current, void* dimension);
void HXL3_v_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* variable);
void HXL3_p_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* parameter);
void HXL3_e_status(HXL3_d_node_status previous, HXL3_d_node_status current, void* equation);
void HXL3_erased_node(HXL3_node_type type, void* node, void* application_pointer);

}  // namespace HXL3_frustum
