#pragma once

// The manager's interface: functions on a dimension system. The application fills the system with its
// geometry and constraints, evaluates it, and asks what came of it. The manager knows the application's
// objects only as pointers, and asks about them through the callbacks of application.h.
//
// A function that adds an object answers its handle, or null when it refuses the object; the journal says
// why. Handles must belong to the system and be alive; null handles are ignored. Only one thread may be in
// the manager at a time. During an evaluation a callback may call these functions for another system. Of the
// one being evaluated it may only ask HXL3_enquire_value, by which the callbacks of a non-linear equation get
// their variables.

#include "interface/enumerations.h"

// --- Life and settings of a system ---

// The pointer to the application only tells readers of the journal whose system it is.
HXL3_dimension_system* HXL3_new_dimension_system2(void* application, double linear_resolution,
                                                  double model_size);
// The application hears of all that goes with it (HXL3_erased_node): until then its objects must live.
void HXL3_delete_dimension_system(HXL3_dimension_system* system);

// Lengths below the linear resolution are equal; unusable values fall back on 1e-8 in a model of size 1000.
void HXL3_set_resolution(HXL3_dimension_system* system, double linear_resolution, double model_size);
void HXL3_get_resolution(HXL3_dimension_system* system, double* linear_resolution, double* model_size);
// How finely the statuses of what isn't solved are told apart: HXL3_OP_STATUS_240 gives no reasons, 250 says
// why something isn't consistent, and 260, which is the default, also why a constraint wasn't changed.
void HXL3_set_option(HXL3_dimension_system* system, HXL3_option option);
// In P3 mode all geometry that is in no rigid set is held in place.
void HXL3_set_p3_mode(HXL3_dimension_system* system, bool on);

// Switches the journal of all calls on, or off again; answers whether it is on now.
bool HXL3_journal2(HXL3_dimension_system* system, const char* path);
// Writes the whole model into a text file, to diagnose it elsewhere: with so many samples of each curve that
// the application evaluates, and of each surface in either direction. An older file stays unless the new one
// is complete.
bool HXL3_debug_xmit(HXL3_dimension_system* system, const char* path, int samples);

// What an application may want to hear of the work itself. Each function may be null.
struct HXL3_profiler {
  // After each evaluation: how much geometry was placed directly, how much only went with its rigid set, how
  // many parts were split off, how much geometry was in groups that are solved by iteration, how many such
  // groups there were, and the size of the largest.
  void (*statistics)(int placed, int held_by_set, int parts, int in_groups, int groups,
                     int largest) = nullptr;
  void (*clock)(int* seconds, int* milliseconds) = nullptr;
  // How long a stage took by this clock. The text names it, and then the stages around it.
  void (*stage)(const char* text, int milliseconds) = nullptr;
};
void HXL3_set_profiler(HXL3_dimension_system* system, const HXL3_profiler& profiler);

// --- Building the model ---

// For splines there is HXL3_add_spline_g. Refused is what has no direction where its kind needs one.
HXL3_g_node* HXL3_add_g(HXL3_dimension_system* system, void* geometry);
// What each type means between two geometries stands at HXL3_d_type. Refused are the pairs that aren't named
// there, a geometry with itself or with a rigid set, and a tangency that is to end at a centre.
HXL3_d_node* HXL3_add_d(HXL3_dimension_system* system, void* dimension, HXL3_g_node* first,
                        HXL3_g_node* second);
// The two become mirror images about the plane.
HXL3_d_node* HXL3_add_d3(HXL3_dimension_system* system, void* dimension, HXL3_g_node* first,
                         HXL3_g_node* second, HXL3_g_node* plane);
HXL3_d_node* HXL3_add_dp(HXL3_dimension_system* system, void* dimension, HXL3_p_node* first,
                         HXL3_p_node* second);
HXL3_r_node* HXL3_add_r(HXL3_dimension_system* system, void* dimension, HXL3_g_node* geometry);

// A variable is free, or stands for the value of a distance, angle or radius, which then isn't asked of the
// application.
HXL3_variable_g_node* HXL3_add_v(HXL3_dimension_system* system, void* variable);
HXL3_variable_g_node* HXL3_add_vd(HXL3_dimension_system* system, void* variable, HXL3_d_node* dimension);
HXL3_variable_g_node* HXL3_add_vr(HXL3_dimension_system* system, void* variable, HXL3_r_node* radius);
HXL3_e_node* HXL3_add_e(HXL3_dimension_system* system, void* equation);
HXL3_e_node* HXL3_add_e_const(HXL3_dimension_system* system, void* equation, double constant);
HXL3_p_node* HXL3_parameter_node(HXL3_dimension_system* system, void* parameter, HXL3_g_node* geometry,
                                 HXL3_d_node* dimension);

// Adding a variable to an equation a second time takes its term out again, and answers false.
bool HXL3_add_v_to_e(HXL3_dimension_system* system, void* term, HXL3_e_node* equation,
                     HXL3_variable_g_node* variable);
bool HXL3_add_v_to_e_value(HXL3_dimension_system* system, double coefficient, HXL3_e_node* equation,
                           HXL3_variable_g_node* variable);

// Or frees what is fixed. A fixed member of a rigid set stays in place, and the set can only turn about it.
void HXL3_fix(HXL3_dimension_system* system, HXL3_g_node* geometry);
void HXL3_fix_p(HXL3_dimension_system* system, HXL3_p_node* parameter);
// The members of a rigid set keep their places to each other. Without a set, the geometry leaves the one that
// it is in.
bool HXL3_move_to_set(HXL3_dimension_system* system, HXL3_g_node* geometry, HXL3_g_node* set);

// What depends on an erased node goes with it; the application hears of each through HXL3_erased_node. The
// members of an erased set stay, and are free of each other.
void HXL3_erase_g(HXL3_dimension_system* system, HXL3_g_node* geometry);
void HXL3_erase_d(HXL3_dimension_system* system, HXL3_d_node* dimension);
void HXL3_erase_r(HXL3_dimension_system* system, HXL3_r_node* radius);
void HXL3_erase_v(HXL3_dimension_system* system, HXL3_variable_g_node* variable);
void HXL3_erase_e(HXL3_dimension_system* system, HXL3_e_node* equation);
void HXL3_erase_p(HXL3_dimension_system* system, HXL3_p_node* parameter);

// --- Evaluation; the results go to the application's callbacks during the call ---

// Matrices are four rows of four.
//
// What constraints leave free may drift in an evaluation. The forms with a list take each free group of
// geometry back as a whole, so that the geometry of it that is listed stays in place, the first before the
// others.

// When the application itself has moved geometry, it takes this one, not a re-evaluation.
//
// Geometry that gets new constraints comes to where the others stand, as one with what hangs on it, and these
// stay if they can. When a value is changed back, all that went for it returns.
//
// As a rule, what has to move goes along with what carries it, and stays on its side. With
// HXL3_EVALUATE_NO_PROPAGATION it starts from where it is, on the side where it is there, and with
// HXL3_EVALUATE_RELAXATION what could be placed one by one mostly is placed at once: all share the movement.
void HXL3_evaluate(HXL3_dimension_system* system, HXL3_evaluate_mode mode);
void HXL3_evaluate(HXL3_dimension_system* system, int n, HXL3_g_node* const* list, HXL3_evaluate_mode mode);
// For a model in which only values have changed. A light one tells as much as a full one: what became of
// everything, and what is well defined now. HXL3_INCREMENTAL says that the order of placing was still known
// from the last evaluation, HXL3_FULL that it had to be found anew, or that a drag or HXL3_move_and_evaluate
// came in between.
HXL3_solve_type HXL3_re_evaluate(HXL3_dimension_system* system, bool full, HXL3_evaluate_mode mode);
HXL3_solve_type HXL3_re_evaluate(HXL3_dimension_system* system, int n, HXL3_g_node* const* list, bool full,
                                 HXL3_evaluate_mode mode);
// Forgets what evaluations have found out about the model. Nothing moves.
void HXL3_reset(HXL3_dimension_system* system);
// Back to where everything was before the last HXL3_evaluate (HXL3_UNDO_TO_INITIAL), or before the last
// evaluation of any kind (HXL3_UNDO_TO_PREVIOUS), with the statuses of then. The same call again takes it
// back.
void HXL3_undo_evaluation(HXL3_dimension_system* system, HXL3_undo_mode mode);

// Moves each geometry by its matrix, when it has one, and adds the value to its radius, then evaluates.
HXL3_m_and_e_outcome HXL3_move_and_evaluate(HXL3_dimension_system* system, int n, HXL3_g_node* const* list,
                                            const double (*const* transforms)[4], const double* values,
                                            HXL3_move_eval_mode mode);

// --- Drags ---

// A drag is a series of calls for the same geometry. The first one evaluates the model as well, and answers
// HXL3_FULL. Each further one goes on from where everything is, takes only as long as what moves needs, and
// answers HXL3_INCREMENTAL, unless the mode or the option has changed. Any other evaluation ends the drag,
// and so does a change of the model, but not of values: new ones hold from the next call on, or that fails.
// Those of what can't move with the dragged geometry wait for the next evaluation.
//
// The dragged geometry gets as near to the hand as its constraints allow. With HXL3_DRAG_POSSIBLE that is a
// success, with HXL3_DRAG_SPECIFIC only if it is where it was asked to be. It has moved all the same: a call
// that fails is taken back by HXL3_UNDO_TO_PREVIOUS. HXL3_UNDO_TO_INITIAL takes back the whole drag.
//
// With HXL3_DRAG_MINIMUM_MOVE the others stay, as long as those that are nearer can make way. With
// HXL3_DRAG_RELAXATION all share the movement, and with HXL3_DRAG_MAXIMUM_MOVE they come along.

// The transform counts from where the geometry stood when the drag began, not from the last call. With
// HXL3_DT_AXIAL_ROTATION, the second of two geometries is only the axis, and stays.
HXL3_solve_type HXL3_dynamic_evaluate(HXL3_dimension_system* system, int n, HXL3_g_node* const* list,
                                      const double (*transform)[4], HXL3_drag_result* result,
                                      HXL3_drag_transformation transformation, HXL3_drag_mode mode,
                                      HXL3_drag_option option);
// Draws a point, line, circle, spline or rigid set to a ray through the hand, along the view. A rigid set is
// held by the point that the first call gives: it has to be where the set was grabbed. Surfaces can't be
// dragged so, nor can curves that the application evaluates.
HXL3_solve_type HXL3_dynamic_evaluate_ray(HXL3_dimension_system* system, HXL3_g_node* geometry,
                                          const double* point, const double* direction,
                                          HXL3_drag_result* result, HXL3_drag_mode mode,
                                          HXL3_drag_option option);
// The same for several at once: each further one keeps its distance from the ray.
HXL3_solve_type HXL3_dynamic_evaluate_ray2(HXL3_dimension_system* system, int n, HXL3_g_node* const* list,
                                           const double* point, const double* direction,
                                           HXL3_drag_result* result, HXL3_drag_mode mode,
                                           HXL3_drag_option option);

// Older forms, without undo.
HXL3_solve_type HXL3_old_re_evaluate(HXL3_dimension_system* system, bool full);
HXL3_solve_type HXL3_old_transform_and_evaluate(HXL3_dimension_system* system, int n,
                                                HXL3_g_node* const* list, const double (*transform)[4],
                                                HXL3_drag_mode mode, HXL3_drag_result* result,
                                                HXL3_drag_transformation transformation);
HXL3_solve_type HXL3_old_transform_and_evaluate_ray(HXL3_dimension_system* system, HXL3_g_node* geometry,
                                                    const double* point, const double* direction,
                                                    HXL3_drag_mode mode, HXL3_drag_result* result);

// --- What the last evaluation has found ---

// A rigid set is well defined when none of its geometry can be anywhere else; it may still turn about itself.
HXL3_g_node_status HXL3_status_g(HXL3_dimension_system* system, HXL3_g_node* geometry);
HXL3_g_node_status HXL3_status_v(HXL3_dimension_system* system, HXL3_variable_g_node* variable);
HXL3_g_node_status HXL3_status_p(HXL3_dimension_system* system, HXL3_p_node* parameter);
HXL3_d_node_status HXL3_status_d(HXL3_dimension_system* system, HXL3_d_node* dimension);
HXL3_d_node_status HXL3_status_r(HXL3_dimension_system* system, HXL3_r_node* radius);
HXL3_d_node_status HXL3_status_e(HXL3_dimension_system* system, HXL3_e_node* equation);
int HXL3_underdefined_status_g(HXL3_dimension_system* system, HXL3_g_node* geometry);
// The freedoms of all geometry, those of them that the constraints take, and those of the model as one body.
// It is incomplete, and the second number isn't written, when something couldn't be placed.
HXL3_consbal_status HXL3_constraint_balance(HXL3_dimension_system* system, int* freedoms, int* constrained,
                                            int* rigid_freedoms);

// One vector that describes a freedom, and the kind of that freedom.
struct HXL3_freedom {
  HXL3_dof_status kind = HXL3_DOF_NOT_USED;
  double vector[3] = {};
};

// How a rigid set can still move. A rotation has a point on its axis and a direction; a translation has a
// direction, or the normal of the plane in which it is free. When it turns in all directions there is only
// the point, and when it shifts in all directions only their number.
//
// A freedom is static when the set's other freedoms leave its axis or direction where it is, and else free.
// An instantaneous one is lost, or has another axis or direction, as soon as the set has moved.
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

// How the evaluation has moved the geometry. The answer is the sum of 1 if it moved and 2 if its radius
// changed.
int HXL3_enquire_transform2(HXL3_dimension_system* system, HXL3_g_node* geometry, double (*transform)[4],
                            double* radius_change);
double HXL3_enquire_value(HXL3_dimension_system* system, HXL3_variable_g_node* variable);

// Where a dimension ends on one of its geometries.
void HXL3_enquire_help_point(HXL3_dimension_system* system, HXL3_g_node* geometry, HXL3_d_node* dimension,
                             double* point);
double HXL3_enquire_help_parameter(HXL3_dimension_system* system, HXL3_g_node* geometry,
                                   HXL3_d_node* dimension);
void HXL3_enquire_help_parameters(HXL3_dimension_system* system, HXL3_g_node* geometry,
                                  HXL3_d_node* dimension, double* u, double* v);

// How many places the constraints allow for the node, and in which of them it is, counted from 1. A change
// takes it to the next place at the next HXL3_re_evaluate; HXL3_evaluate chooses anew, from where it stands.
HXL3_chirality_status HXL3_enquire_chirality(HXL3_dimension_system* system, HXL3_g_node* node,
                                             int* n_placements, int* placement);
HXL3_chirality_status HXL3_change_chirality(HXL3_dimension_system* system, HXL3_g_node* node,
                                            int* n_placements, int* placement);

// Whether this dimension could be added between the two.
HXL3_check_result HXL3_check(HXL3_dimension_system* system, void* dimension, HXL3_g_node* first,
                             HXL3_g_node* second);

// --- Lists and relations of the nodes that the application has added ---

// Every function with a capacity answers the number of all nodes, and writes no more than fit. The array of
// nodes and that of their application pointers may be null.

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

// g geometry, s its rigid set, d dimension, r radius, v variable, e equation, p parameter.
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

// There is at most one: answers whether there is.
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

// --- Spline curves, which the manager holds itself ---

// HXL3_bs_data describes a spline, and from then on it takes part in constraints like any other curve. Data
// that make no curve are refused, and leave it as it was.
//
// A rigid spline moves as a whole, and the application hears of that through HXL3_transform. A flexible one
// can bend. Then it hears HXL3_spline_changed, and can ask for the new shape when the evaluation is over. If
// its points are geometry of the model, it follows them, constraints can hold them, and it ends with any of
// them.

HXL3_g_node* HXL3_add_spline_g(HXL3_dimension_system* system, void* geometry, const HXL3_bs_data* data,
                               HXL3_bs_status* status);
// What the data leave out stays as it was. By what a spline was defined at first, it stays defined: by
// control points or by points that it runs through, and either as geometry of the model or not.
HXL3_bs_status HXL3_update_spline(HXL3_dimension_system* system, HXL3_g_node* spline,
                                  const HXL3_bs_data* data);
// Writes the fields that are in the mask. For the lengths of the arrays, ask for the counts first.
HXL3_bs_status HXL3_enquire_spline(HXL3_dimension_system* system, HXL3_g_node* spline, HXL3_bs_data* data);
// The matrix may also scale, shear or project.
HXL3_bs_status HXL3_transform_spline(HXL3_dimension_system* system, HXL3_g_node* spline,
                                     const double (*transform)[4]);
HXL3_bs_status HXL3_spline_parameter_limits(HXL3_dimension_system* system, HXL3_g_node* spline, double* high,
                                            double* low);  // in this order
// The point and so many derivatives, three values each.
HXL3_bs_status HXL3_spline_evaluator(HXL3_dimension_system* system, HXL3_g_node* spline, double t,
                                     int n_derivatives, HXL3_discontinuity_side side, double* values);
// Where the curve is less than `continuity` times continuously differentiable.
HXL3_bs_status HXL3_spline_discontinuities(HXL3_dimension_system* system, HXL3_g_node* spline, int continuity,
                                           int* count, double* values);
