#pragma once

// What the manager asks of its application, and what it tells it. The application defines these functions
// and the manager is linked against them; inside the manager they are called through frustum.h only.
//
// An application pointer (geometry, dimension, variable, equation, term, parameter) is the one that the
// application gave when it added the object; the manager never looks inside. Points and directions are
// three doubles, and every output that is given must be written. Answers are used as they are: there is no
// failure channel, apart from the statuses of equations.

#include "interface/enumerations.h"

// --- Geometry, in the application's current coordinates ---

// Directions may have any length but 0. While one has none, nothing about its geometry is solved.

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
// The radius is that at the point; alpha is half the opening angle, and the cone widens along its axis.
void HXL3_cone_data(void* geometry, double* point, double* axis, double* radius, double* sin_alpha,
                    double* cos_alpha);
void HXL3_torus_data(void* geometry, double* centre, double* axis, double* major_radius, double* minor_radius,
                     HXL3_torus_type* type);
void HXL3_ellipse_data(void* geometry, double* centre, double* axis, double* major_axis, double* major_radius,
                       double* minor_radius);
HXL3_dof HXL3_dof_of_set(void* set);

// The result of an evaluation: apply this rigid motion (rows of a matrix, translation in the last column),
// or take this radius. The members of a rigid set are told one by one, and so is the set: its motion must not
// be applied to them again.
void HXL3_transform(const double (*matrix)[4], void* geometry);
void HXL3_set_radius(double radius, void* geometry);
// How geometry has moved within its rigid set since the last evaluation, where the application has solved
// what lies in there: the rows of a matrix, or null. All stays on its side of it, and goes along where it
// hangs there.
const double* HXL3_motion_within_set(void* geometry);
// How the application has moved all geometry of the system as one since then, or null.
const double* HXL3_motion_of_all();

// --- Curves, sweeps and surfaces that the application evaluates ---

// Outputs of the evaluators and of the discontinuity data may be null: they aren't wanted. Discontinuities
// are numbered from 1, and the value arrays have room for the number answered before.

HXL3_parametric_type HXL3_parametric_curve_limits(double* low, double* high, void* geometry);
void HXL3_parametric_curve_evaluator(double* point, double* first, double* second, void* geometry, double t);
int HXL3_pcurve_n_discons(void* geometry);
void HXL3_pcurve_discon_values(void* geometry, double* values);
void HXL3_pcurve_discon_data(double* point, double* first, double* second, void* geometry, int index,
                             double t, HXL3_discontinuity_side side);

// Of the profile that is swept along the direction.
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

// Other geometry has moved that the shape of this one follows (HXL3_DEPENDENCE). HXL3_enquire_transform2
// tells where it is now. The evaluator takes the new shape here, and keeps it until the next call:
// evaluations try many places.
void HXL3_parametric_regenerate(void* geometry);
// An evaluation has bent the spline curve.
void HXL3_spline_changed(void* geometry);

// --- Dimensions ---

HXL3_d_type HXL3_dimension_type(void* dimension);
double HXL3_dimension_value(void* dimension);  // a length, of which only the amount counts; or radians
// The HXL3_g_node of the line about which the angle turns, or null. It turns right-handed, from the first
// geometry to the second, by 0 to 2π. Geometry that leans to the line has only the angle between the two, up
// to π: for more it has to lie across.
void* HXL3_angle_axis(void* dimension);
HXL3_alignment HXL3_dimension_align(void* dimension);
HXL3_half_space HXL3_dimension_half_space(void* dimension, void* geometry);
HXL3_surface_orientation HXL3_dimension_surface_orientation(void* dimension);
HXL3_d_rigidity HXL3_dimension_rigid(void* dimension);
// Of dimensions that can't hold together, those with the greatest number are left out first, and with one all
// of its group. Null: it belongs to none.
int HXL3_dimension_priority(void* dimension);
void* HXL3_dimension_group(void* dimension);

// Where the dimension ends on one of its geometries, and for HXL3_DIM_TO_HELP_POINT the point; in the other
// cases that isn't read. On curves and surfaces that the application evaluates it is given by parameters
// instead. It is asked of round geometry and of sweeps, and where they touch, the place is a start for the
// search. The updates say where an evaluation has moved it.
HXL3_help_points HXL3_dimension_point(double* point, void* dimension, void* geometry);
double HXL3_dimension_parameter(void* dimension, void* geometry);
void HXL3_dimension_parameters(double* u, double* v, void* dimension, void* geometry);
void HXL3_dimension_point_update(const double* point, void* dimension, void* geometry);
void HXL3_dimension_parameter_update(double t, void* dimension, void* geometry);
void HXL3_dimension_parameters_update(double u, double v, void* dimension, void* geometry);

// --- Variables and equations ---

// The terms of a linear equation and its constant add up to 0: a = 2 b + 3 has the coefficients 1 and -2, and
// the constant -3. The residual of a non-linear one must become 0. It is asked at the present values of the
// variables, which HXL3_enquire_value tells.
double HXL3_variable_start_value(void* variable);
void HXL3_variable_new_value(double value, void* variable);
HXL3_e_type HXL3_equation_type(void* equation);
double HXL3_equation_constant_value(void* equation);
double HXL3_equation_coefficient_value(void* equation, void* variable, void* term);
HXL3_equation_status HXL3_equation_residual(void* equation, double* residual);
HXL3_equation_status HXL3_equation_derivative_value(void* equation, void* variable, void* term,
                                                    double* derivative);

// --- Statuses, told when they change; enumerations.h says what they mean ---

void HXL3_g_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* geometry);
void HXL3_new_underdefined_status(int previous, int current, void* geometry);
void HXL3_d_status(HXL3_d_node_status previous, HXL3_d_node_status current, void* dimension);
void HXL3_v_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* variable);
void HXL3_p_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* parameter);
void HXL3_e_status(HXL3_d_node_status previous, HXL3_d_node_status current, void* equation);
// The node is gone, by itself, with another one or with its system, and the object isn't asked about any
// more.
void HXL3_erased_node(HXL3_node_type type, void* node, void* application_pointer);
