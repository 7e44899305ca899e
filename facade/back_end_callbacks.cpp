// Callbacks of a back-end call the same functions as those of the built-in manager.

#include "facade/back_end.h"
#include "interface/application.h"

// The leading :: is essential in all these forwarders. Inside a member function the plain name
// finds the member itself, so without :: the call would recurse endlessly instead of reaching the
// global function.
HXL3_g_type ZYRDimensionSystem3Plug::HXL3_g_identify(void* geometry) { return ::HXL3_g_identify(geometry); }
// Nothing is allocated or checked on the way. The back-end must supply the room for the result,
// and its pointers reach the global function unchanged.
void ZYRDimensionSystem3Plug::HXL3_point_point(double* point, void* geometry) {
  ::HXL3_point_point(point, geometry);
}
void ZYRDimensionSystem3Plug::HXL3_line_point(double* point, void* geometry) {
  ::HXL3_line_point(point, geometry);
}
double ZYRDimensionSystem3Plug::HXL3_circle_radius(void* geometry) { return ::HXL3_circle_radius(geometry); }
void ZYRDimensionSystem3Plug::HXL3_plane_normal(double* normal, void* geometry) {
  ::HXL3_plane_normal(normal, geometry);
}
void ZYRDimensionSystem3Plug::HXL3_cylinder_center(double* point, void* geometry) {
  ::HXL3_cylinder_center(point, geometry);
}
void ZYRDimensionSystem3Plug::HXL3_cylinder_axis(double* axis, void* geometry) {
  ::HXL3_cylinder_axis(axis, geometry);
}
double ZYRDimensionSystem3Plug::HXL3_cylinder_radius(void* geometry) {
  return ::HXL3_cylinder_radius(geometry);
}
void ZYRDimensionSystem3Plug::HXL3_sphere_center(double* centre, void* geometry) {
  ::HXL3_sphere_center(centre, geometry);
}
double ZYRDimensionSystem3Plug::HXL3_sphere_radius(void* geometry) { return ::HXL3_sphere_radius(geometry); }
HXL3_dof ZYRDimensionSystem3Plug::HXL3_dof_of_set(void* set) { return ::HXL3_dof_of_set(set); }
// Data flows outwards here: the matrix is an input, which const lets the compiler enforce, and it
// stands before the geometry it applies to.
void ZYRDimensionSystem3Plug::HXL3_transform(const double (*matrix)[4], void* geometry) {
  ::HXL3_transform(matrix, geometry);
}
void ZYRDimensionSystem3Plug::HXL3_set_radius(double radius, void* geometry) {
  ::HXL3_set_radius(radius, geometry);
}
// There are two kinds of result: the limits go out through low and high, and the parametric type
// is the return value, so it has to be passed back as well.
HXL3_parametric_type ZYRDimensionSystem3Plug::HXL3_parametric_curve_limits(double* low, double* high,
                                                                           void* geometry) {
  return ::HXL3_parametric_curve_limits(low, high, geometry);
}
void ZYRDimensionSystem3Plug::HXL3_parametric_curve_evaluator(double* point, double* first, double* second,
                                                              void* geometry, double t) {
  ::HXL3_parametric_curve_evaluator(point, first, second, geometry, t);
}
// index and t are neighbours whose types convert into each other. Swapping them would compile, at
// best with a warning, and cut off the fraction: t = 2.75 would arrive as index 2.
void ZYRDimensionSystem3Plug::HXL3_pcurve_discon_data(double* point, double* first, double* second,
                                                      void* geometry, int index, double t,
                                                      HXL3_discontinuity_side side) {
  ::HXL3_pcurve_discon_data(point, first, second, geometry, index, t, side);
}
HXL3_parametric_type ZYRDimensionSystem3Plug::HXL3_sweep_limits(double* low, double* high, void* geometry) {
  return ::HXL3_sweep_limits(low, high, geometry);
}
// The parameter types equal those of HXL3_parametric_curve_evaluator, so the wrong name after ::
// would still build and send the query to the wrong function.
void ZYRDimensionSystem3Plug::HXL3_sweep_evaluator(double* point, double* first, double* second,
                                                   void* geometry, double t) {
  ::HXL3_sweep_evaluator(point, first, second, geometry, t);
}
int ZYRDimensionSystem3Plug::HXL3_sweep_n_discons(void* geometry) { return ::HXL3_sweep_n_discons(geometry); }
// Here the geometry comes first and the output last, unlike in HXL3_sweep_evaluator and
// HXL3_sweep_direction.
void ZYRDimensionSystem3Plug::HXL3_sweep_discon_values(void* geometry, double* values) {
  ::HXL3_sweep_discon_values(geometry, values);
}
void ZYRDimensionSystem3Plug::HXL3_sweep_discon_data(double* point, double* first, double* second,
                                                     void* geometry, int index, double t,
                                                     HXL3_discontinuity_side side) {
  ::HXL3_sweep_discon_data(point, first, second, geometry, index, t, side);
}
void ZYRDimensionSystem3Plug::HXL3_sweep_direction(double* direction, void* geometry) {
  ::HXL3_sweep_direction(direction, geometry);
}
// A surface has two parameter directions and so two parametric types. They go out through type_u
// and type_v, whereas the curve version can return its single one.
void ZYRDimensionSystem3Plug::HXL3_parametric_surface_limits(HXL3_parametric_type* type_u, double* low_u,
                                                             double* high_u, HXL3_parametric_type* type_v,
                                                             double* low_v, double* high_v, void* geometry) {
  ::HXL3_parametric_surface_limits(type_u, low_u, high_u, type_v, low_v, high_v, geometry);
}
// Six double pointers stand in a row and the compiler cannot tell them apart. Exchanging duv and
// dvv, for example, would build and give the back-end wrong derivatives, so the order has to match
// the global function exactly.
void ZYRDimensionSystem3Plug::HXL3_parametric_surface_evaluator(double* point, double* du, double* dv,
                                                                double* duu, double* duv, double* dvv,
                                                                void* geometry, double u, double v) {
  ::HXL3_parametric_surface_evaluator(point, du, dv, duu, duv, dvv, geometry, u, v);
}
HXL3_d_type ZYRDimensionSystem3Plug::HXL3_dimension_type(void* dimension) {
  return ::HXL3_dimension_type(dimension);
}
double ZYRDimensionSystem3Plug::HXL3_dimension_value(void* dimension) {
  return ::HXL3_dimension_value(dimension);
}
// The untyped pointer is handed back as received, so a null result reaches the back-end as null.
void* ZYRDimensionSystem3Plug::HXL3_angle_axis(void* dimension) { return ::HXL3_angle_axis(dimension); }
HXL3_alignment ZYRDimensionSystem3Plug::HXL3_dimension_align(void* dimension) {
  return ::HXL3_dimension_align(dimension);
}
// Both arguments are void*, so exchanging them would compile. The order, dimension before
// geometry, is the same in all the HXL3_dimension_ forwarders that take both.
HXL3_half_space ZYRDimensionSystem3Plug::HXL3_dimension_half_space(void* dimension, void* geometry) {
  return ::HXL3_dimension_half_space(dimension, geometry);
}
HXL3_surface_orientation ZYRDimensionSystem3Plug::HXL3_dimension_surface_orientation(void* dimension) {
  return ::HXL3_dimension_surface_orientation(dimension);
}
HXL3_d_rigidity ZYRDimensionSystem3Plug::HXL3_dimension_rigid(void* dimension) {
  return ::HXL3_dimension_rigid(dimension);
}
HXL3_help_points ZYRDimensionSystem3Plug::HXL3_dimension_point(double* point, void* dimension,
                                                               void* geometry) {
  return ::HXL3_dimension_point(point, dimension, geometry);
}
double ZYRDimensionSystem3Plug::HXL3_dimension_parameter(void* dimension, void* geometry) {
  return ::HXL3_dimension_parameter(dimension, geometry);
}
// Here u and v are pointers to be filled; in HXL3_dimension_parameters_update they are plain
// doubles travelling the other way.
void ZYRDimensionSystem3Plug::HXL3_dimension_parameters(double* u, double* v, void* dimension,
                                                        void* geometry) {
  ::HXL3_dimension_parameters(u, v, dimension, geometry);
}
void ZYRDimensionSystem3Plug::HXL3_dimension_parameter_update(double t, void* dimension, void* geometry) {
  ::HXL3_dimension_parameter_update(t, dimension, geometry);
}
void ZYRDimensionSystem3Plug::HXL3_dimension_parameters_update(double u, double v, void* dimension,
                                                               void* geometry) {
  ::HXL3_dimension_parameters_update(u, v, dimension, geometry);
}
HXL3_e_type ZYRDimensionSystem3Plug::HXL3_equation_type(void* equation) {
  return ::HXL3_equation_type(equation);
}
// Three void* follow one another, so only their order, equation, variable, term, keeps them apart.
double ZYRDimensionSystem3Plug::HXL3_equation_coefficient_value(void* equation, void* variable, void* term) {
  return ::HXL3_equation_coefficient_value(equation, variable, term);
}
// The residual goes out through the pointer, and the returned status is a separate result that
// must not be dropped. The object stands before the output here.
HXL3_equation_status ZYRDimensionSystem3Plug::HXL3_equation_residual(void* equation, double* residual) {
  return ::HXL3_equation_residual(equation, residual);
}
// previous and current share one type. Exchanging them would compile and report a change from one
// status to another backwards.
void ZYRDimensionSystem3Plug::HXL3_g_status(HXL3_g_node_status previous, HXL3_g_node_status current,
                                            void* geometry) {
  ::HXL3_g_status(previous, current, geometry);
}
