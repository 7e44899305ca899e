#pragma once

// The interface of the manager: functions on a dimension system. An application adds its geometry and
// constraints to a system, evaluates it, and enquires the results. The manager knows the application's
// objects only as pointers, and reads their data through the callbacks in application.h.
//
// Functions that add an object return its handle, or null if the object is refused; the journal then tells
// the reason. A handle must belong to the given system, and its node must not have been erased. Null handles
// are ignored.
//
// Only one thread at a time may call the manager. During an evaluation, callbacks may call these functions
// for other systems. For the system that is being evaluated they may only call HXL3_enquire_value, which
// tells the callbacks of a non-linear equation the present values of their variables.

#include "interface/enumerations.h"

// --- Creation and settings of a system ---

// `application` is only written to the journal, to identify the system.
HXL3_dimension_system* HXL3_new_dimension_system2(void* application, double linear_resolution,
                                                  double model_size);
// Erases all nodes and reports each of them through HXL3_erased_node. The application's objects must exist
// until then.
void HXL3_delete_dimension_system(HXL3_dimension_system* system);

// Lengths count as equal if they differ by less than the linear resolution. Invalid values are replaced by a
// resolution of 1e-8 and a model size of 1000.
void HXL3_set_resolution(HXL3_dimension_system* system, double linear_resolution, double model_size);
void HXL3_get_resolution(HXL3_dimension_system* system, double* linear_resolution, double* model_size);
// How detailed the statuses of unsatisfied nodes are. HXL3_OP_STATUS_240 gives no reasons. HXL3_OP_STATUS_250
// tells why a node isn't consistent. HXL3_OP_STATUS_260, the default, also tells why a constraint wasn't
// changed.
void HXL3_set_option(HXL3_dimension_system* system, HXL3_option option);
// In P3 mode, all geometry outside of rigid sets is fixed.
void HXL3_set_p3_mode(HXL3_dimension_system* system, bool on);

// Switches the journal of all calls on, or off if it is on. Returns whether it is on afterwards.
bool HXL3_journal2(HXL3_dimension_system* system, const char* path);
// Writes the whole model to a text file, so that it can be diagnosed elsewhere. A curve that the application
// evaluates is written as `samples` points, a surface as a grid with `samples` points in each direction. An
// existing file is replaced only when the new one is complete. Returns whether the file was written.
bool HXL3_debug_xmit(HXL3_dimension_system* system, const char* path, int samples);

// Optional callbacks that observe the solver. Each of them may be null.
struct HXL3_profiler {
  // Called after each evaluation. `placed`: geometry placed in closed form; `held_by_set`: geometry placed
  // with its rigid set; `parts`: always 0; `in_groups`: geometry in groups that were solved by iteration;
  // `groups`: the number of these groups; `largest`: the size of the largest one.
  void (*statistics)(int placed, int held_by_set, int parts, int in_groups, int groups,
                     int largest) = nullptr;
  void (*clock)(int* seconds, int* milliseconds) = nullptr;
  // The duration of a stage, measured by `clock`. The text names the stage, followed by the stages that
  // contain it.
  void (*stage)(const char* text, int milliseconds) = nullptr;
};
void HXL3_set_profiler(HXL3_dimension_system* system, const HXL3_profiler& profiler);

// --- Building the model ---

// Adds geometry or a rigid set. Splines are added by HXL3_add_spline_g. Lines, planes, circles and cylinders
// are refused if their direction is a zero vector.
HXL3_g_node* HXL3_add_g(HXL3_dimension_system* system, void* geometry);
// The types of constraints are described at HXL3_d_type. Refused are pairs of geometries for which the type
// isn't described there, constraints between a geometry and itself, constraints on a rigid set, and
// tangencies that end at a centre.
HXL3_d_node* HXL3_add_d(HXL3_dimension_system* system, void* dimension, HXL3_g_node* first,
                        HXL3_g_node* second);
// The two geometries become mirror images of each other in the plane.
HXL3_d_node* HXL3_add_d3(HXL3_dimension_system* system, void* dimension, HXL3_g_node* first,
                         HXL3_g_node* second, HXL3_g_node* plane);
// The two parameter nodes get equal parameters. They have to be on the same curve or surface.
HXL3_d_node* HXL3_add_dp(HXL3_dimension_system* system, void* dimension, HXL3_p_node* first,
                         HXL3_p_node* second);
HXL3_r_node* HXL3_add_r(HXL3_dimension_system* system, void* dimension, HXL3_g_node* geometry);

// A variable is either free, or the value of a distance, angle or radius. Such a dimension takes its value
// from the variable, not from the application.
HXL3_variable_g_node* HXL3_add_v(HXL3_dimension_system* system, void* variable);
HXL3_variable_g_node* HXL3_add_vd(HXL3_dimension_system* system, void* variable, HXL3_d_node* dimension);
HXL3_variable_g_node* HXL3_add_vr(HXL3_dimension_system* system, void* variable, HXL3_r_node* radius);
HXL3_e_node* HXL3_add_e(HXL3_dimension_system* system, void* equation);
HXL3_e_node* HXL3_add_e_const(HXL3_dimension_system* system, void* equation, double constant);
// The parameters of the place where the dimension ends on a curve or surface, as a node of their own. They
// can be fixed (HXL3_fix_p) or equal to those of another node (HXL3_add_dp).
HXL3_p_node* HXL3_parameter_node(HXL3_dimension_system* system, void* parameter, HXL3_g_node* geometry,
                                 HXL3_d_node* dimension);

// Adds a term to an equation. If the equation contains the variable already, its term is removed instead, and
// the function returns false.
bool HXL3_add_v_to_e(HXL3_dimension_system* system, void* term, HXL3_e_node* equation,
                     HXL3_variable_g_node* variable);
bool HXL3_add_v_to_e_value(HXL3_dimension_system* system, double coefficient, HXL3_e_node* equation,
                           HXL3_variable_g_node* variable);

// Fixes free geometry, and frees fixed geometry. If a member of a rigid set is fixed, the set keeps only the
// motions that leave this member where it is. It keeps none if the member is a cone, a torus, an ellipse, a
// spline, or a curve or surface that the application evaluates, except a sweep.
void HXL3_fix(HXL3_dimension_system* system, HXL3_g_node* geometry);
void HXL3_fix_p(HXL3_dimension_system* system, HXL3_p_node* parameter);
// Moves geometry into a rigid set, whose members keep their positions relative to each other. If `set` is
// null, the geometry leaves its set. Returns whether the geometry is now in this set, or in none.
bool HXL3_move_to_set(HXL3_dimension_system* system, HXL3_g_node* geometry, HXL3_g_node* set);

// Erases the node and all nodes that depend on it, and reports each of them through HXL3_erased_node. The
// members of an erased rigid set stay, and can then move independently.
void HXL3_erase_g(HXL3_dimension_system* system, HXL3_g_node* geometry);
void HXL3_erase_d(HXL3_dimension_system* system, HXL3_d_node* dimension);
void HXL3_erase_r(HXL3_dimension_system* system, HXL3_r_node* radius);
void HXL3_erase_v(HXL3_dimension_system* system, HXL3_variable_g_node* variable);
void HXL3_erase_e(HXL3_dimension_system* system, HXL3_e_node* equation);
void HXL3_erase_p(HXL3_dimension_system* system, HXL3_p_node* parameter);

// --- Evaluation. The results are reported through the application's callbacks during the call ---

// Matrices have four rows of four values.
//
// Geometry that isn't fully constrained may drift during an evaluation. The overloads with a list correct
// this: each free component of the model is moved back as a rigid body, so that its listed geometry stays in
// place. If not all of it can, geometry that comes first in the list has priority.

// Evaluates the whole model. When the application itself has moved geometry, this function must be called,
// not HXL3_re_evaluate.
//
// Geometry with new constraints is moved to the existing geometry, together with the parts that are connected
// to it. The existing geometry stays in place if possible. When a value is changed back, the geometry that
// had moved for it returns.
//
// With HXL3_EVALUATE_STANDARD, geometry first follows the geometry that it depends on, and stays on its side
// of it. With HXL3_EVALUATE_NO_PROPAGATION, it is solved from its present position, and stays on the side
// where it lies there. With HXL3_EVALUATE_RELAXATION, most bodies that could be solved one after the other
// are solved simultaneously, so that they share the motion.
void HXL3_evaluate(HXL3_dimension_system* system, HXL3_evaluate_mode mode);
void HXL3_evaluate(HXL3_dimension_system* system, int n, HXL3_g_node* const* list, HXL3_evaluate_mode mode);
// Evaluates a model in which only values have changed. The results don't depend on `full`: all statuses are
// up to date in either case. Returns HXL3_INCREMENTAL if the construction plan of the last evaluation was
// used again. Returns HXL3_FULL if it had to be determined anew, or if a drag or HXL3_move_and_evaluate came
// in between.
HXL3_solve_type HXL3_re_evaluate(HXL3_dimension_system* system, bool full, HXL3_evaluate_mode mode);
HXL3_solve_type HXL3_re_evaluate(HXL3_dimension_system* system, int n, HXL3_g_node* const* list, bool full,
                                 HXL3_evaluate_mode mode);
// Discards what evaluations have found out about the model. No geometry moves.
void HXL3_reset(HXL3_dimension_system* system);
// Returns all geometry to where it was before the last HXL3_evaluate (HXL3_UNDO_TO_INITIAL), or before the
// last evaluation of any kind (HXL3_UNDO_TO_PREVIOUS), and restores the statuses of that time. A second call
// with the same mode reverses the first one. After an undo to the initial state, HXL3_UNDO_TO_PREVIOUS has no
// effect. Geometry that was fixed since then stays, and its rigid set with it.
void HXL3_undo_evaluation(HXL3_dimension_system* system, HXL3_undo_mode mode);

// Moves each geometry by its matrix, unless that is null, adds the value to its radius, and evaluates the
// model from there.
HXL3_m_and_e_outcome HXL3_move_and_evaluate(HXL3_dimension_system* system, int n, HXL3_g_node* const* list,
                                            const double (*const* transforms)[4], const double* values,
                                            HXL3_move_eval_mode mode);

// --- Drags ---

// A drag is a series of calls with the same geometry. The first call also evaluates the model, and returns
// HXL3_FULL. Each further call starts from the present positions, takes only as long as the moving bodies
// need, and returns HXL3_INCREMENTAL, unless the mode or the option has changed. Any other evaluation ends
// the drag, and so does a change of the model. Changes of values don't end it. They take effect at the next
// call, which fails if they can't be satisfied. Values of constraints on geometry that can't move with the
// dragged one take effect at the next evaluation. Variables that are the value of a radius keep it in a drag.
//
// The dragged geometry moves as close to the target as its constraints allow. With HXL3_DRAG_POSSIBLE the
// call has then succeeded, with HXL3_DRAG_SPECIFIC only if the target is reached. The geometry has moved in
// either case. HXL3_UNDO_TO_PREVIOUS takes back a failed call, HXL3_UNDO_TO_INITIAL the whole drag.
//
// With HXL3_DRAG_MINIMUM_MOVE, a body only moves if the bodies closer to the dragged geometry can't make way.
// But if a part turns on a hinge, all parts between it and its base share the motion. With
// HXL3_DRAG_RELAXATION, all connected bodies do. With HXL3_DRAG_MAXIMUM_MOVE, they move along with the
// dragged geometry.

// The transform is relative to the positions at the start of the drag, not to the last call. With
// HXL3_DT_AXIAL_ROTATION and two geometries, the second one is the axis of rotation, and doesn't move.
HXL3_solve_type HXL3_dynamic_evaluate(HXL3_dimension_system* system, int n, HXL3_g_node* const* list,
                                      const double (*transform)[4], HXL3_drag_result* result,
                                      HXL3_drag_transformation transformation, HXL3_drag_mode mode,
                                      HXL3_drag_option option);
// Drags a point, line, circle, spline or rigid set to a ray: the line of sight through the cursor. A rigid
// set is held by the `point` of the first call, which has to be the place where the user grabbed the set.
// Surfaces can't be dragged to a ray, nor can curves that the application evaluates.
HXL3_solve_type HXL3_dynamic_evaluate_ray(HXL3_dimension_system* system, HXL3_g_node* geometry,
                                          const double* point, const double* direction,
                                          HXL3_drag_result* result, HXL3_drag_mode mode,
                                          HXL3_drag_option option);
// The same for several geometries. All but the first keep their distance from the ray.
HXL3_solve_type HXL3_dynamic_evaluate_ray2(HXL3_dimension_system* system, int n, HXL3_g_node* const* list,
                                           const double* point, const double* direction,
                                           HXL3_drag_result* result, HXL3_drag_mode mode,
                                           HXL3_drag_option option);

// Older forms, which can't be undone.
HXL3_solve_type HXL3_old_re_evaluate(HXL3_dimension_system* system, bool full);
HXL3_solve_type HXL3_old_transform_and_evaluate(HXL3_dimension_system* system, int n,
                                                HXL3_g_node* const* list, const double (*transform)[4],
                                                HXL3_drag_mode mode, HXL3_drag_result* result,
                                                HXL3_drag_transformation transformation);
HXL3_solve_type HXL3_old_transform_and_evaluate_ray(HXL3_dimension_system* system, HXL3_g_node* geometry,
                                                    const double* point, const double* direction,
                                                    HXL3_drag_mode mode, HXL3_drag_result* result);

// --- Results of the last evaluation ---

// A rigid set is well defined if none of its members can move to another place. Motions that map each member
// onto itself don't count, such as the rotation of a set with a single line.
HXL3_g_node_status HXL3_status_g(HXL3_dimension_system* system, HXL3_g_node* geometry);
HXL3_g_node_status HXL3_status_v(HXL3_dimension_system* system, HXL3_variable_g_node* variable);
HXL3_g_node_status HXL3_status_p(HXL3_dimension_system* system, HXL3_p_node* parameter);
HXL3_d_node_status HXL3_status_d(HXL3_dimension_system* system, HXL3_d_node* dimension);
HXL3_d_node_status HXL3_status_r(HXL3_dimension_system* system, HXL3_r_node* radius);
HXL3_d_node_status HXL3_status_e(HXL3_dimension_system* system, HXL3_e_node* equation);
int HXL3_underdefined_status_g(HXL3_dimension_system* system, HXL3_g_node* geometry);
// `freedoms` is the number of degrees of freedom of all geometry, `constrained` the number that the
// constraints remove, and `rigid_freedoms` the number for the whole model as one rigid body. If some geometry
// couldn't be placed, the function returns HXL3_CONSBAL_INCOMPLETE and doesn't write `constrained`.
HXL3_consbal_status HXL3_constraint_balance(HXL3_dimension_system* system, int* freedoms, int* constrained,
                                            int* rigid_freedoms);

// A vector that describes a degree of freedom, and its kind.
struct HXL3_freedom {
  HXL3_dof_status kind = HXL3_DOF_NOT_USED;
  double vector[3] = {};
};

// The degrees of freedom of a rigid set. A rotation is described by a point on its axis and the direction of
// the axis. A translation is described by its direction, or by the normal of the plane in which the set can
// move. If the set can rotate about all axes through a point, only the point is given. If it can translate in
// all directions, only the number of translations is given.
//
// A freedom is static if the set's other freedoms leave its axis or direction unchanged, otherwise it is
// free. An instantaneous freedom is lost, or gets another axis or direction, as soon as the set moves.
struct HXL3_freedoms {
  int finite_rotations = 0;
  int instantaneous_rotations = 0;
  int finite_translations = 0;
  int instantaneous_translations = 0;
  HXL3_freedom rotation_point_1;
  HXL3_freedom rotation_axis_1;
  HXL3_freedom rotation_point_2;
  HXL3_freedom rotation_axis_2;
  HXL3_freedom translation_1;
  HXL3_freedom translation_2;
};
HXL3_dof_result_status HXL3_underdefined_dof(HXL3_dimension_system* system, HXL3_g_node* set,
                                             HXL3_freedoms* freedoms);

// The motion of the geometry in the last evaluation. Returns the sum of 1 if the geometry has moved and 2 if
// its radius has changed.
int HXL3_enquire_transform2(HXL3_dimension_system* system, HXL3_g_node* geometry, double (*transform)[4],
                            double* radius_change);
double HXL3_enquire_value(HXL3_dimension_system* system, HXL3_variable_g_node* variable);

// The help point of a dimension: the place where it ends on one of its geometries. On a curve or surface it
// is also given by its parameters.
void HXL3_enquire_help_point(HXL3_dimension_system* system, HXL3_g_node* geometry, HXL3_d_node* dimension,
                             double* point);
double HXL3_enquire_help_parameter(HXL3_dimension_system* system, HXL3_g_node* geometry,
                                   HXL3_d_node* dimension);
void HXL3_enquire_help_parameters(HXL3_dimension_system* system, HXL3_g_node* geometry,
                                  HXL3_d_node* dimension, double* u, double* v);

// `n_placements` is the number of positions that the constraints allow for the node, `placement` the present
// one, counted from 1. HXL3_change_chirality selects the next position, to which the node moves at the next
// HXL3_re_evaluate. HXL3_evaluate selects a position anew, by where the node is.
HXL3_chirality_status HXL3_enquire_chirality(HXL3_dimension_system* system, HXL3_g_node* node,
                                             int* n_placements, int* placement);
HXL3_chirality_status HXL3_change_chirality(HXL3_dimension_system* system, HXL3_g_node* node,
                                            int* n_placements, int* placement);

// Whether the dimension could be added between the two geometries without a conflict. It isn't added.
HXL3_check_result HXL3_check(HXL3_dimension_system* system, void* dimension, HXL3_g_node* first,
                             HXL3_g_node* second);

// --- Lists of the application's nodes, and their relations ---

// Functions with a capacity return the number of all nodes, and write at most as many as the arrays can hold.
// Either array may be null: the nodes, or their application pointers.

int HXL3_list_g_nodes(HXL3_dimension_system* system, int capacity, HXL3_g_node** nodes, void** pointers);
int HXL3_list_d_nodes(HXL3_dimension_system* system, int capacity, HXL3_d_node** nodes, void** pointers);
int HXL3_list_r_nodes(HXL3_dimension_system* system, int capacity, HXL3_r_node** nodes, void** pointers);
int HXL3_list_v_nodes(HXL3_dimension_system* system, int capacity, HXL3_variable_g_node** nodes,
                      void** pointers);
int HXL3_list_e_nodes(HXL3_dimension_system* system, int capacity, HXL3_e_node** nodes, void** pointers);
int HXL3_list_p_nodes(HXL3_dimension_system* system, int capacity, HXL3_p_node** nodes, void** pointers);

void* HXL3_application_pointer(HXL3_dimension_system* system, HXL3_g_node* node);
void* HXL3_application_pointer(HXL3_dimension_system* system, HXL3_d_node* node);
void* HXL3_application_pointer(HXL3_dimension_system* system, HXL3_r_node* node);
void* HXL3_application_pointer(HXL3_dimension_system* system, HXL3_variable_g_node* node);
void* HXL3_application_pointer(HXL3_dimension_system* system, HXL3_e_node* node);
void* HXL3_application_p_pointer(HXL3_dimension_system* system, HXL3_p_node* node);

// In the names of these functions, g is a geometry, s its rigid set, d a dimension, r a radius, v a variable,
// e an equation and p a parameter node.
int HXL3_get_r_of_g(HXL3_dimension_system* system, HXL3_g_node* g, int capacity, HXL3_r_node** nodes,
                    void** pointers);
int HXL3_get_d_of_g(HXL3_dimension_system* system, HXL3_g_node* g, int capacity, HXL3_d_node** nodes,
                    void** pointers);
int HXL3_get_g_of_g(HXL3_dimension_system* system, HXL3_g_node* g, int capacity, HXL3_g_node** nodes,
                    void** pointers);
int HXL3_get_p_of_g(HXL3_dimension_system* system, HXL3_g_node* g, int capacity, HXL3_p_node** nodes,
                    void** pointers);
int HXL3_get_g_of_d(HXL3_dimension_system* system, HXL3_d_node* d, int capacity, HXL3_g_node** nodes,
                    void** pointers);
int HXL3_get_p_of_d(HXL3_dimension_system* system, HXL3_d_node* d, int capacity, HXL3_p_node** nodes,
                    void** pointers);
int HXL3_get_d_of_p(HXL3_dimension_system* system, HXL3_p_node* p, int capacity, HXL3_d_node** nodes,
                    void** pointers);
int HXL3_get_e_of_v(HXL3_dimension_system* system, HXL3_variable_g_node* v, int capacity, HXL3_e_node** nodes,
                    void** pointers);
int HXL3_get_v_of_e(HXL3_dimension_system* system, HXL3_e_node* e, int capacity, HXL3_variable_g_node** nodes,
                    void** pointers);

// There is at most one such node. The functions return whether it exists.
bool HXL3_get_s_of_g(HXL3_dimension_system* system, HXL3_g_node* g, HXL3_g_node** node, void** pointer);
bool HXL3_get_g_of_r(HXL3_dimension_system* system, HXL3_r_node* r, HXL3_g_node** node, void** pointer);
bool HXL3_get_v_of_r(HXL3_dimension_system* system, HXL3_r_node* r, HXL3_variable_g_node** node,
                     void** pointer);
bool HXL3_get_v_of_d(HXL3_dimension_system* system, HXL3_d_node* d, HXL3_variable_g_node** node,
                     void** pointer);
bool HXL3_get_g_of_p(HXL3_dimension_system* system, HXL3_p_node* p, HXL3_g_node** node, void** pointer);
bool HXL3_get_r_of_v(HXL3_dimension_system* system, HXL3_variable_g_node* v, HXL3_r_node** node,
                     void** pointer);
bool HXL3_get_d_of_v(HXL3_dimension_system* system, HXL3_variable_g_node* v, HXL3_d_node** node,
                     void** pointer);

// --- Spline curves, whose shape the manager stores ---

// A spline is described by HXL3_bs_data. Once added, it takes part in constraints like any other curve. Data
// that don't describe a curve are refused, and an existing spline stays as it was.
//
// A rigid spline only moves as a whole, and its motion is reported through HXL3_transform. A flexible spline
// can also bend, which is reported through HXL3_spline_changed. The application can read the new shape after
// the evaluation. If the points of the spline are geometry of the model, the curve follows them, constraints
// can refer to them, and the spline is erased together with any of them.

HXL3_g_node* HXL3_add_spline_g(HXL3_dimension_system* system, void* geometry, const HXL3_bs_data* data,
                               HXL3_bs_status* status);
// Fields that aren't in the mask keep their values. The kind of definition can't change: a spline is defined
// either by control points or by interpolation points, and its points either are geometry of the model or
// not.
HXL3_bs_status HXL3_update_spline(HXL3_dimension_system* system, HXL3_g_node* spline,
                                  const HXL3_bs_data* data);
// Writes the fields that are in the mask. The counts tell how long the arrays have to be: enquire them first.
HXL3_bs_status HXL3_enquire_spline(HXL3_dimension_system* system, HXL3_g_node* spline, HXL3_bs_data* data);
// The matrix may also scale, shear or project the spline.
HXL3_bs_status HXL3_transform_spline(HXL3_dimension_system* system, HXL3_g_node* spline,
                                     const double (*transform)[4]);
HXL3_bs_status HXL3_spline_parameter_limits(HXL3_dimension_system* system, HXL3_g_node* spline, double* high,
                                            double* low);  // high comes first
// Writes the point at t and its first `n_derivatives` derivatives, three values each.
HXL3_bs_status HXL3_spline_evaluator(HXL3_dimension_system* system, HXL3_g_node* spline, double t,
                                     int n_derivatives, HXL3_discontinuity_side side, double* values);
// The parameters at which the curve is less than `continuity` times continuously differentiable.
HXL3_bs_status HXL3_spline_discontinuities(HXL3_dimension_system* system, HXL3_g_node* spline, int continuity,
                                           int* count, double* values);
