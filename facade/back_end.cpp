/*
 * Forwards the calls of a constraint solver to a back-end that is looked up at run time, so that
 * callers need not test for its presence before each call. The static pointer _Bridge is the
 * shared state: a lookup that is tried once gives the back-end its chance to set it, and the
 * forwarding functions then pass their arguments to the matching do_ function. Where _Bridge or
 * the solver is null, they do nothing or return a fixed neutral value. The forwarding functions
 * don't start the lookup themselves, so the availability query has to come before the first solver
 * is created.
 */
#include "facade/back_end.h"

#include "platform/environment.h"
#include "platform/library.h"

namespace {

// Stands in for a result of the functions that return HXL3_solve_type when no solve has run. The
// cast is needed because -1 is a plain integer and the type is an enumeration.
constexpr auto not_solved = HXL3_solve_type(-1);

}  // namespace

// These four are initialized with constants, which C++ does before any dynamic initialization. A
// back-end that sets _Bridge while the program starts therefore doesn't have its pointer
// overwritten here.
ZYRDimensionSystem3Plug* ZYRDimensionSystem3Plug::_Bridge = nullptr;
short ZYRDimensionSystem3Plug::_Once = 0;
// Read by IsAvailableAndEnv() as its answer. Zero means no, which is also the answer as long as
// nothing has set it.
short ZYRDimensionSystem3Plug::_Env = 0;
short ZYRDimensionSystem3Plug::_EnvOnce = 0;

// Defaulted here and not inside the classes, so the destructors are compiled in this file.
ZYRConstraintSolver::~ZYRConstraintSolver() = default;
ZYRDimensionSystem3Plug::~ZYRDimensionSystem3Plug() = default;

// --- Finding the back-end ---

void ZYRDimensionSystem3Plug::GetBridgeOnce() {
  // The flag records that a lookup was tried, not that it succeeded. After a failed attempt later
  // calls return here too, so a library that appears while the program runs isn't picked up.
  if (_Once != 0) return;
  // Set before the lookup, so that a call that comes back here while the library is being loaded
  // or installed returns at once and doesn't start a second lookup.
  _Once = 1;
  // Both strings are lookup keys and have to agree with the names under which the back-end is
  // built. A mismatch isn't reported: it looks the same as a back-end that isn't installed.
  const HXL3_function install = HXL3_find_function("ZYRPQVPlug", "ZYRDimensionSystem3PQV_INIT");
  // Nothing is returned from the installation. Whether it worked shows only in _Bridge, which is
  // why IsAvailable() tests that pointer and not the result of the lookup.
  if (install != nullptr) install();
}

// The first call may load the library and so can be slow; later ones only compare a pointer. The
// result is 1 or 0.
short ZYRDimensionSystem3Plug::IsAvailable() {
  GetBridgeOnce();
  return _Bridge != nullptr;
}

short ZYRDimensionSystem3Plug::IsAvailableAndEnv() {
  // Initialized on the first call and kept for the rest of the run, so a later change of the
  // environment variable has no effect. Only the presence of a value counts, not its text.
  static const bool is_asked_for = HXL3_environment_value("ZYRUsePQV") != nullptr;
  // The order of the tests matters. Without the variable, IsAvailable() isn't called and this
  // function doesn't cause the library to be loaded. With it, IsAvailable() has to come before the
  // call through _Bridge, since it is what shows the pointer to be non-null. _EnvOnce is only read
  // here, so the check is repeated on each call until something else makes it non-zero.
  if (is_asked_for && IsAvailable() && _EnvOnce == 0) _Bridge->do_check_environment();
  return _Env != 0;
}

// --- Calls of the back-end ---

// The back-end may have failed to create a solver.
bool ZYRDimensionSystem3Plug::answers(ZYRConstraintSolver* solver) {
  // The guard of the forwarding functions that take a solver. It only reads _Bridge and doesn't
  // look for the back-end. A non-null solver is passed on as it is, so a pointer to a solver that
  // was already deleted isn't detected.
  return _Bridge != nullptr && solver != nullptr;
}

// Tests _Bridge directly because there is no solver yet to give to answers(). A null result can be
// handed to the other functions, which then return their neutral values, so a caller may check it
// once or not at all.
ZYRConstraintSolver* ZYRDimensionSystem3Plug::Create(ZYRSoftwareConfiguration* configuration,
                                                     void* application_data, double linear_resolution,
                                                     double model_size) {
  return _Bridge != nullptr
             ? _Bridge->do_Create(configuration, application_data, linear_resolution, model_size)
             : nullptr;
}
// A null solver is ignored, as with the delete operator. The caller's pointer is passed by value
// and keeps its old value, so it mustn't be used afterwards.
void ZYRDimensionSystem3Plug::Delete(ZYRConstraintSolver* solver) {
  if (answers(solver)) _Bridge->do_Delete(solver);
}
void ZYRDimensionSystem3Plug::set_option(ZYRConstraintSolver* solver, HXL3_option option) {
  if (answers(solver)) _Bridge->do_set_option(solver, option);
}

// A null node means that nothing was added. It can't be told from here whether the back-end
// refused or was absent, as both arrive as null.
g_node* ZYRDimensionSystem3Plug::add_g(ZYRConstraintSolver* solver, void* app) {
  return answers(solver) ? _Bridge->do_add_g(solver, app) : nullptr;
}
// The overloads of add_d differ only in the types and number of their nodes. The compiler picks
// the do_add_d with the same parameters, so a new overload needs its counterpart in the back-end
// interface.
d_node* ZYRDimensionSystem3Plug::add_d(ZYRConstraintSolver* solver, void* app, p_node* first,
                                       p_node* second) {
  return answers(solver) ? _Bridge->do_add_d(solver, app, first, second) : nullptr;
}
d_node* ZYRDimensionSystem3Plug::add_d(ZYRConstraintSolver* solver, void* app, g_node* first, g_node* second,
                                       g_node* plane) {
  return answers(solver) ? _Bridge->do_add_d(solver, app, first, second, plane) : nullptr;
}
d_node* ZYRDimensionSystem3Plug::add_d(ZYRConstraintSolver* solver, void* app, g_node* first,
                                       g_node* second) {
  return answers(solver) ? _Bridge->do_add_d(solver, app, first, second) : nullptr;
}
r_node* ZYRDimensionSystem3Plug::add_r(ZYRConstraintSolver* solver, void* app, g_node* geometry) {
  return answers(solver) ? _Bridge->do_add_r(solver, app, geometry) : nullptr;
}
void ZYRDimensionSystem3Plug::fix(ZYRConstraintSolver* solver, p_node* parameter) {
  if (answers(solver)) _Bridge->do_fix(solver, parameter);
}
void ZYRDimensionSystem3Plug::fix(ZYRConstraintSolver* solver, g_node* geometry) {
  if (answers(solver)) _Bridge->do_fix(solver, geometry);
}
// Here 0 is the answer without a back-end, whereas underdefined_status() and transform() give -1
// in that case.
int ZYRDimensionSystem3Plug::move_to_set(ZYRConstraintSolver* solver, g_node* geometry, g_node* set) {
  return answers(solver) ? _Bridge->do_move_to_set(solver, geometry, set) : 0;
}
p_node* ZYRDimensionSystem3Plug::parameter_node(ZYRConstraintSolver* solver, void* app, g_node* geometry,
                                                d_node* dimension) {
  return answers(solver) ? _Bridge->do_parameter_node(solver, app, geometry, dimension) : nullptr;
}
// The overload is chosen by the node type alone. A bare nullptr would fit all the erase functions
// equally well and not compile, so a null node has to have a type.
void ZYRDimensionSystem3Plug::erase(ZYRConstraintSolver* solver, p_node* parameter) {
  if (answers(solver)) _Bridge->do_erase(solver, parameter);
}
void ZYRDimensionSystem3Plug::erase(ZYRConstraintSolver* solver, e_node* equation) {
  if (answers(solver)) _Bridge->do_erase(solver, equation);
}
void ZYRDimensionSystem3Plug::erase(ZYRConstraintSolver* solver, v_node* variable) {
  if (answers(solver)) _Bridge->do_erase(solver, variable);
}
void ZYRDimensionSystem3Plug::erase(ZYRConstraintSolver* solver, r_node* radius) {
  if (answers(solver)) _Bridge->do_erase(solver, radius);
}
void ZYRDimensionSystem3Plug::erase(ZYRConstraintSolver* solver, d_node* dimension) {
  if (answers(solver)) _Bridge->do_erase(solver, dimension);
}
void ZYRDimensionSystem3Plug::erase(ZYRConstraintSolver* solver, g_node* geometry) {
  if (answers(solver)) _Bridge->do_erase(solver, geometry);
}
v_node* ZYRDimensionSystem3Plug::add_v(ZYRConstraintSolver* solver, void* app) {
  return answers(solver) ? _Bridge->do_add_v(solver, app) : nullptr;
}
v_node* ZYRDimensionSystem3Plug::add_v(ZYRConstraintSolver* solver, void* app, r_node* radius) {
  return answers(solver) ? _Bridge->do_add_v(solver, app, radius) : nullptr;
}
v_node* ZYRDimensionSystem3Plug::add_v(ZYRConstraintSolver* solver, void* app, d_node* dimension) {
  return answers(solver) ? _Bridge->do_add_v(solver, app, dimension) : nullptr;
}
e_node* ZYRDimensionSystem3Plug::add_e(ZYRConstraintSolver* solver, void* app, double constant) {
  return answers(solver) ? _Bridge->do_add_e(solver, app, constant) : nullptr;
}
e_node* ZYRDimensionSystem3Plug::add_e(ZYRConstraintSolver* solver, void* app) {
  return answers(solver) ? _Bridge->do_add_e(solver, app) : nullptr;
}
// This overload takes a number and the next one an application pointer in the same place. A
// literal 0 converts equally well to both and is ambiguous; write 0.0 to mean the coefficient.
int ZYRDimensionSystem3Plug::add_v_to_e(ZYRConstraintSolver* solver, double coefficient, e_node* equation,
                                        v_node* variable) {
  return answers(solver) ? _Bridge->do_add_v_to_e(solver, coefficient, equation, variable) : 0;
}
int ZYRDimensionSystem3Plug::add_v_to_e(ZYRConstraintSolver* solver, void* app, e_node* equation,
                                        v_node* variable) {
  return answers(solver) ? _Bridge->do_add_v_to_e(solver, app, equation, variable) : 0;
}
void ZYRDimensionSystem3Plug::set_resolution(ZYRConstraintSolver* solver, double linear_resolution,
                                             double model_size) {
  if (answers(solver)) _Bridge->do_set_resolution(solver, linear_resolution, model_size);
}
// Without a solver the two outputs aren't written, so the caller should give them values
// beforehand.
void ZYRDimensionSystem3Plug::get_resolution(ZYRConstraintSolver* solver, double* linear_resolution,
                                             double* model_size) {
  if (answers(solver)) _Bridge->do_get_resolution(solver, linear_resolution, model_size);
}

// The status type follows the kind of node: parameters, variables and geometry have a g status,
// while equations, radii and dimensions have a d status. The fallback is the unknown value of the
// same family.
HXL3_g_node_status ZYRDimensionSystem3Plug::status(ZYRConstraintSolver* solver, p_node* parameter) {
  return answers(solver) ? _Bridge->do_status(solver, parameter) : HXL3_G_UNKNOWN;
}
HXL3_d_node_status ZYRDimensionSystem3Plug::status(ZYRConstraintSolver* solver, e_node* equation) {
  return answers(solver) ? _Bridge->do_status(solver, equation) : HXL3_D_UNKNOWN;
}
HXL3_g_node_status ZYRDimensionSystem3Plug::status(ZYRConstraintSolver* solver, v_node* variable) {
  return answers(solver) ? _Bridge->do_status(solver, variable) : HXL3_G_UNKNOWN;
}
HXL3_d_node_status ZYRDimensionSystem3Plug::status(ZYRConstraintSolver* solver, r_node* radius) {
  return answers(solver) ? _Bridge->do_status(solver, radius) : HXL3_D_UNKNOWN;
}
HXL3_d_node_status ZYRDimensionSystem3Plug::status(ZYRConstraintSolver* solver, d_node* dimension) {
  return answers(solver) ? _Bridge->do_status(solver, dimension) : HXL3_D_UNKNOWN;
}
HXL3_g_node_status ZYRDimensionSystem3Plug::status(ZYRConstraintSolver* solver, g_node* geometry) {
  return answers(solver) ? _Bridge->do_status(solver, geometry) : HXL3_G_UNKNOWN;
}
// With HXL3_CONSBAL_NOT_EVALUATED from the fallback the three counts are left as they were. Look
// at the returned status before reading them.
HXL3_consbal_status ZYRDimensionSystem3Plug::constraint_balance(ZYRConstraintSolver* solver, int* freedoms,
                                                                int* constrained, int* rigid_freedoms) {
  return answers(solver) ? _Bridge->do_constraint_balance(solver, freedoms, constrained, rigid_freedoms)
                         : HXL3_CONSBAL_NOT_EVALUATED;
}
int ZYRDimensionSystem3Plug::underdefined_status(ZYRConstraintSolver* solver, g_node* geometry) {
  return answers(solver) ? _Bridge->do_underdefined_status(solver, geometry) : -1;
}
// Many neighbouring parameters have the same type, so the compiler wouldn't notice two of them
// swapped. Keep the order here and in the forwarded call identical when changing either. None of
// the outputs is written when the fallback HXL3_DOF_UNKNOWN is returned.
HXL3_dof_result_status ZYRDimensionSystem3Plug::underdefined_dof(
    ZYRConstraintSolver* solver, g_node* set, int* finite_rotations, int* instantaneous_rotations,
    int* finite_translations, int* instantaneous_translations, HXL3_dof_status* rotation_point_1_kind,
    double* rotation_point_1, HXL3_dof_status* rotation_axis_1_kind, double* rotation_axis_1,
    HXL3_dof_status* rotation_point_2_kind, double* rotation_point_2, HXL3_dof_status* rotation_axis_2_kind,
    double* rotation_axis_2, HXL3_dof_status* translation_1_kind, double* translation_1,
    HXL3_dof_status* translation_2_kind, double* translation_2) {
  return answers(solver)
             ? _Bridge->do_underdefined_dof(
                   solver, set, finite_rotations, instantaneous_rotations, finite_translations,
                   instantaneous_translations, rotation_point_1_kind, rotation_point_1, rotation_axis_1_kind,
                   rotation_axis_1, rotation_point_2_kind, rotation_point_2, rotation_axis_2_kind,
                   rotation_axis_2, translation_1_kind, translation_1, translation_2_kind, translation_2)
             : HXL3_DOF_UNKNOWN;
}
// On the fallback of -1 neither the matrix nor the radius change is touched, so the caller
// shouldn't apply them.
int ZYRDimensionSystem3Plug::transform(ZYRConstraintSolver* solver, g_node* geometry, double (*matrix)[4],
                                       double* radius_change) {
  return answers(solver) ? _Bridge->do_transform(solver, geometry, matrix, radius_change) : -1;
}
// The fallback 0.0 is an ordinary number and doesn't show that a solver was absent. A caller that
// needs the difference has to test its solver pointer.
double ZYRDimensionSystem3Plug::value(ZYRConstraintSolver* solver, v_node* variable) {
  return answers(solver) ? _Bridge->do_value(solver, variable) : 0.0;
}
void ZYRDimensionSystem3Plug::help_point(ZYRConstraintSolver* solver, g_node* geometry, d_node* dimension,
                                         double* point) {
  if (answers(solver)) _Bridge->do_help_point(solver, geometry, dimension, point);
}
double ZYRDimensionSystem3Plug::help_parameter(ZYRConstraintSolver* solver, g_node* geometry,
                                               d_node* dimension) {
  return answers(solver) ? _Bridge->do_help_parameter(solver, geometry, dimension) : 0.0;
}
void ZYRDimensionSystem3Plug::help_parameters(ZYRConstraintSolver* solver, g_node* geometry,
                                              d_node* dimension, double* u, double* v) {
  if (answers(solver)) _Bridge->do_help_parameters(solver, geometry, dimension, u, v);
}

// Returns nothing, so the outcome has to be asked for afterwards with status(). Without a solver
// that gives the unknown value, which keeps the two calls consistent.
void ZYRDimensionSystem3Plug::evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes,
                                       HXL3_evaluate_mode mode) {
  if (answers(solver)) _Bridge->do_evaluate(solver, n, nodes, mode);
}
void ZYRDimensionSystem3Plug::evaluate(ZYRConstraintSolver* solver, HXL3_evaluate_mode mode) {
  if (answers(solver)) _Bridge->do_evaluate(solver, mode);
}
// For a null solver this returns not_solved, that is -1, while old_re_evaluate() returns 0 for the
// same input. The results of the two can't be compared with the same test.
HXL3_solve_type ZYRDimensionSystem3Plug::re_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes,
                                                     int full, HXL3_evaluate_mode mode) {
  return answers(solver) ? _Bridge->do_re_evaluate(solver, n, nodes, full, mode) : not_solved;
}
HXL3_solve_type ZYRDimensionSystem3Plug::re_evaluate(ZYRConstraintSolver* solver, int full,
                                                     HXL3_evaluate_mode mode) {
  return answers(solver) ? _Bridge->do_re_evaluate(solver, full, mode) : not_solved;
}
HXL3_chirality_status ZYRDimensionSystem3Plug::enquire_chirality(ZYRConstraintSolver* solver, g_node* node,
                                                                 int* n_placements, int* placement) {
  return answers(solver) ? _Bridge->do_enquire_chirality(solver, node, n_placements, placement)
                         : HXL3_NOT_EVALUATED;
}
// Takes the same arguments as enquire_chirality() and has the same fallback, in which the number
// of placements and the placement stay as the caller left them.
HXL3_chirality_status ZYRDimensionSystem3Plug::change_chirality(ZYRConstraintSolver* solver, g_node* node,
                                                                int* n_placements, int* placement) {
  return answers(solver) ? _Bridge->do_change_chirality(solver, node, n_placements, placement)
                         : HXL3_NOT_EVALUATED;
}
void ZYRDimensionSystem3Plug::reset(ZYRConstraintSolver* solver) {
  if (answers(solver)) _Bridge->do_reset(solver);
}
// The matrices come as pointers to rows of four, reached through one more pointer, unlike the
// single matrix of dynamic_evaluate(). The fallback reports a failure, so a caller that handles
// failed moves also covers an absent back-end.
HXL3_m_and_e_outcome ZYRDimensionSystem3Plug::move_and_evaluate(ZYRConstraintSolver* solver, int n,
                                                                g_node** nodes, double (**matrices)[4],
                                                                double* radius_changes,
                                                                HXL3_move_eval_mode mode) {
  return answers(solver) ? _Bridge->do_move_and_evaluate(solver, n, nodes, matrices, radius_changes, mode)
                         : HXL3__M_AND_E_FAILED;
}
HXL3_solve_type ZYRDimensionSystem3Plug::dynamic_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes,
                                                          double* point, double* direction,
                                                          HXL3_drag_result* result, HXL3_drag_mode mode,
                                                          HXL3_drag_option option) {
  return answers(solver)
             ? _Bridge->do_dynamic_evaluate(solver, n, nodes, point, direction, result, mode, option)
             : not_solved;
}
HXL3_solve_type ZYRDimensionSystem3Plug::dynamic_evaluate(ZYRConstraintSolver* solver, g_node* node,
                                                          double* point, double* direction,
                                                          HXL3_drag_result* result, HXL3_drag_mode mode,
                                                          HXL3_drag_option option) {
  return answers(solver) ? _Bridge->do_dynamic_evaluate(solver, node, point, direction, result, mode, option)
                         : not_solved;
}
// This overload moves the nodes by a matrix, the two above by a point and a direction. In all
// three the drag result isn't written when not_solved comes from the fallback.
HXL3_solve_type ZYRDimensionSystem3Plug::dynamic_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes,
                                                          double (*matrix)[4], HXL3_drag_result* result,
                                                          HXL3_drag_transformation transformation,
                                                          HXL3_drag_mode mode, HXL3_drag_option option) {
  return answers(solver)
             ? _Bridge->do_dynamic_evaluate(solver, n, nodes, matrix, result, transformation, mode, option)
             : not_solved;
}
void ZYRDimensionSystem3Plug::undo_evaluation(ZYRConstraintSolver* solver, HXL3_undo_mode mode) {
  if (answers(solver)) _Bridge->do_undo_evaluation(solver, mode);
}

HXL3_check_result ZYRDimensionSystem3Plug::check(ZYRConstraintSolver* solver, void* app, g_node* first,
                                                 g_node* second) {
  return answers(solver) ? _Bridge->do_check(solver, app, first, second) : HXL3_CHECK_UNKNOWN;
}
// Returns 0 without using the path when there is no solver, so no file is made in that case.
int ZYRDimensionSystem3Plug::debug_xmit(ZYRConstraintSolver* solver, const char* path, int samples) {
  return answers(solver) ? _Bridge->do_debug_xmit(solver, path, samples) : 0;
}
int ZYRDimensionSystem3Plug::journal(ZYRConstraintSolver* solver, const char* path) {
  return answers(solver) ? _Bridge->do_journal(solver, path) : 0;
}
void ZYRDimensionSystem3Plug::set_p3_mode(ZYRConstraintSolver* solver, int on) {
  if (answers(solver)) _Bridge->do_set_p3_mode(solver, on);
}
int ZYRDimensionSystem3Plug::old_re_evaluate(ZYRConstraintSolver* solver, int full) {
  return answers(solver) ? _Bridge->do_old_re_evaluate(solver, full) : 0;
}
// The mode comes before the result here, the reverse of dynamic_evaluate(), and there is no drag
// option. Arguments can't be copied from one call to the other unchanged. The fallback is 0 and
// not -1.
int ZYRDimensionSystem3Plug::old_transform_and_evaluate(ZYRConstraintSolver* solver, g_node* node,
                                                        double* point, double* direction, HXL3_drag_mode mode,
                                                        HXL3_drag_result* result) {
  return answers(solver)
             ? _Bridge->do_old_transform_and_evaluate(solver, node, point, direction, mode, result)
             : 0;
}
int ZYRDimensionSystem3Plug::old_transform_and_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes,
                                                        double (*matrix)[4], HXL3_drag_mode mode,
                                                        HXL3_drag_result* result,
                                                        HXL3_drag_transformation transformation) {
  return answers(solver)
             ? _Bridge->do_old_transform_and_evaluate(solver, n, nodes, matrix, mode, result, transformation)
             : 0;
}
// The answer comes back only through the references. Without a solver they keep their values, so
// set is_redundant and both counts to 0 before the call; otherwise the lists could be read with
// stale counts.
void ZYRDimensionSystem3Plug::IsRedundant_(ZYRConstraintSolver* solver, d_node* dimension, int& is_redundant,
                                           int& n1, d_node**& list1, int& n2, d_node**& list2) {
  if (answers(solver)) _Bridge->do_IsRedundant_(solver, dimension, is_redundant, n1, list1, n2, list2);
}
// Differs from IsRedundant_() in the element type of the lists: void pointers here, dimension
// nodes there. The same rule holds for the outputs, which are left alone when there is no solver.
void ZYRDimensionSystem3Plug::GetRedundancy_(ZYRConstraintSolver* solver, d_node* dimension,
                                             int& is_redundant, int& n1, void**& list1, int& n2,
                                             void**& list2) {
  if (answers(solver)) _Bridge->do_GetRedundancy_(solver, dimension, is_redundant, n1, list1, n2, list2);
}
