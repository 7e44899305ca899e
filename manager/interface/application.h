#pragma once

// The callbacks of the manager. An application defines these functions, and the manager is linked against
// them. Inside the manager they are called through frustum.h.
//
// Application pointers (of a geometry, dimension, variable, equation, term or parameter) are those that the
// application gave when it added the object. The manager never dereferences them. Points and directions are
// arrays of three doubles. Every output that isn't null must be written. Only the callbacks of equations can
// report a failure: all other answers are used as they are.

#include "interface/enumerations.h"

// --- Geometry, in the application's current coordinates ---

// Directions needn't have unit length. While the direction of a geometry is a zero vector, no constraints on
// this geometry are solved.

HXL3_g_type HXL3_g_identify(void* geometry);
void HXL3_point_point(double* point, void* geometry);
void HXL3_line_point(double* point, void* geometry);
void HXL3_line_direction(double* direction, void* geometry);
void HXL3_circle_center(double* centre, void* geometry);
void HXL3_circle_axis(double* axis, void* geometry);
double HXL3_circle_radius(void* geometry);
void HXL3_plane_point(double* point, void* geometry);
void HXL3_plane_normal(double* normal, void* geometry);
void HXL3_cylinder_center(double* point, void* geometry);
void HXL3_cylinder_axis(double* axis, void* geometry);
double HXL3_cylinder_radius(void* geometry);
void HXL3_sphere_center(double* centre, void* geometry);
double HXL3_sphere_radius(void* geometry);
// `radius` is the radius at `point`, alpha half the opening angle. The radius increases along the axis.
void HXL3_cone_data(void* geometry, double* point, double* axis, double* radius, double* sin_alpha,
                    double* cos_alpha);
void HXL3_torus_data(void* geometry, double* centre, double* axis, double* major_radius, double* minor_radius,
                     HXL3_torus_type* type);
void HXL3_ellipse_data(void* geometry, double* centre, double* axis, double* major_axis, double* major_radius,
                       double* minor_radius);
HXL3_dof HXL3_dof_of_set(void* set);
// Two perpendicular directions of the set, such as the normals of two faces of a box, even if no constraint
// ends on these faces. If the set has to turn over, it turns about such a direction, so that a box stays
// parallel to its neighbours. Both are zero vectors if the application knows none.
void HXL3_axes_of_set(double* first, double* second, void* set);

// The results of an evaluation: a rigid motion to apply to the geometry (the rows of a matrix, with the
// translation in the last column), and a new radius. They are reported for a rigid set and for each of its
// members: the motion of the set must not be applied to its members again.
void HXL3_transform(const double (*matrix)[4], void* geometry);
void HXL3_set_radius(double radius, void* geometry);
// The motion of the geometry within its rigid set since the last evaluation, if the application itself has
// solved the geometry of this set: the rows of a matrix, or null. Connected geometry follows this motion and
// stays on its side.
const double* HXL3_motion_within_set(void* geometry);
// The motion that the application has applied to all geometry of the system since the last evaluation, or
// null.
const double* HXL3_motion_of_all();

// --- Curves, sweeps and surfaces that the application evaluates ---

// Outputs of the evaluators and of the discontinuity data may be null if they aren't needed. Discontinuities
// are numbered from 1. The arrays for their values have as many elements as the preceding call returned.

HXL3_parametric_type HXL3_parametric_curve_limits(double* low, double* high, void* geometry);
void HXL3_parametric_curve_evaluator(double* point, double* first, double* second, void* geometry, double t);
int HXL3_pcurve_n_discons(void* geometry);
void HXL3_pcurve_discon_values(void* geometry, double* values);
void HXL3_pcurve_discon_data(double* point, double* first, double* second, void* geometry, int index,
                             double t, HXL3_discontinuity_side side);

// The profile, which is swept along HXL3_sweep_direction.
HXL3_parametric_type HXL3_sweep_limits(double* low, double* high, void* geometry);
void HXL3_sweep_evaluator(double* point, double* first, double* second, void* geometry, double t);
int HXL3_sweep_n_discons(void* geometry);
void HXL3_sweep_discon_values(void* geometry, double* values);
void HXL3_sweep_discon_data(double* point, double* first, double* second, void* geometry, int index, double t,
                            HXL3_discontinuity_side side);
void HXL3_sweep_direction(double* direction, void* geometry);

void HXL3_parametric_surface_limits(HXL3_parametric_type* type_u, double* low_u, double* high_u,
                                    HXL3_parametric_type* type_v, double* low_v, double* high_v,
                                    void* geometry);
void HXL3_parametric_surface_evaluator(double* point, double* du, double* dv, double* duu, double* duv,
                                       double* dvv, void* geometry, double u, double v);
void HXL3_psurf_n_discons(void* geometry, int* n_u, int* n_v);
void HXL3_psurf_discon_values(void* geometry, double* values_u, double* values_v);
void HXL3_psurf_discon_data(double* point, double* du, double* dv, double* duu, double* duv, double* dvv,
                            void* geometry, int index_u, int index_v, double u, double v,
                            HXL3_discontinuity_side side_u, HXL3_discontinuity_side side_v);

// Geometry has moved on which the shape of this one depends (HXL3_DEPENDENCE). HXL3_enquire_transform2
// returns its present motion. From now on the evaluator must use the new shape, until the next call. An
// evaluation tries many positions, so this is called often.
void HXL3_parametric_regenerate(void* geometry);
// An evaluation has changed the shape of the spline curve.
void HXL3_spline_changed(void* geometry);

// --- Dimensions ---

HXL3_d_type HXL3_dimension_type(void* dimension);
double HXL3_dimension_value(void* dimension);  // a length, whose sign is ignored, or an angle in radians
// The HXL3_g_node of the line that is the axis of the angle, or null. The angle is then measured
// counterclockwise about this axis, from the first geometry to the second, between 0 and 2π. This requires
// that both directions are perpendicular to the axis. Otherwise the angle between the two directions counts,
// which is at most π.
void* HXL3_angle_axis(void* dimension);
HXL3_alignment HXL3_dimension_align(void* dimension);
HXL3_half_space HXL3_dimension_half_space(void* dimension, void* geometry);
HXL3_surface_orientation HXL3_dimension_surface_orientation(void* dimension);
HXL3_d_rigidity HXL3_dimension_rigid(void* dimension);
// If dimensions are in conflict, those with the greatest priority number are left out first, each together
// with all dimensions of its group. Null: the dimension belongs to no group.
int HXL3_dimension_priority(void* dimension);
void* HXL3_dimension_group(void* dimension);

// The place where the dimension ends on one of its geometries. The point is only used with
// HXL3_DIM_TO_HELP_POINT. On curves and surfaces that the application evaluates, parameters define the place
// instead of a point.
//
// HXL3_dimension_point is called for round geometry and for sweeps. For a tangency, the place is where the
// search for the contact starts.
//
// The update functions report where an evaluation has moved the place.
HXL3_help_points HXL3_dimension_point(double* point, void* dimension, void* geometry);
double HXL3_dimension_parameter(void* dimension, void* geometry);
void HXL3_dimension_parameters(double* u, double* v, void* dimension, void* geometry);
void HXL3_dimension_point_update(const double* point, void* dimension, void* geometry);
void HXL3_dimension_parameter_update(double t, void* dimension, void* geometry);
void HXL3_dimension_parameters_update(double u, double v, void* dimension, void* geometry);

// --- Variables and equations ---

// The terms and the constant of a linear equation add up to 0: a = 2 b + 3 has the coefficients 1 and -2 and
// the constant -3. For a non-linear equation, the residual has to become 0. The callbacks compute it from the
// present values of the variables, which HXL3_enquire_value returns.
double HXL3_variable_start_value(void* variable);
void HXL3_variable_new_value(double value, void* variable);
HXL3_e_type HXL3_equation_type(void* equation);
double HXL3_equation_constant_value(void* equation);
double HXL3_equation_coefficient_value(void* equation, void* variable, void* term);
HXL3_equation_status HXL3_equation_residual(void* equation, double* residual);
HXL3_equation_status HXL3_equation_derivative_value(void* equation, void* variable, void* term,
                                                    double* derivative);

// --- Statuses, reported when they change (see enumerations.h) ---

void HXL3_g_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* geometry);
void HXL3_new_underdefined_status(int previous, int current, void* geometry);
void HXL3_d_status(HXL3_d_node_status previous, HXL3_d_node_status current, void* dimension);
void HXL3_v_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* variable);
void HXL3_p_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* parameter);
void HXL3_e_status(HXL3_d_node_status previous, HXL3_d_node_status current, void* equation);
// The node has been erased: by itself, with a node that it depends on, or with its system. The manager
// doesn't refer to the application's object any more.
void HXL3_erased_node(HXL3_node_type type, void* node, void* application_pointer);
