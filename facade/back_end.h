/*
 * Lets a constraint solver be supplied by a separate library, through one class that faces both
 * sides. The library calls the static functions without a prefix; apart from the two availability
 * queries, these pair by name and parameters with the pure virtual do_ functions that a back-end
 * overrides. In the other direction, the back-end calls the static HXL3_ functions, which lead to
 * the application. One plug object, held in the static _Bridge, serves the whole process, so the
 * solver travels along as an argument instead of being the object called. Nodes cross the border
 * as pointers to types left incomplete here.
 */
#pragma once

// The interface for an alternative solver.
//
// The back-end is a library "ZYRPQVPlug" with a function `extern "C" void ZYRDimensionSystem3PQV_INIT()`.
// This function stores an instance of a class derived from ZYRDimensionSystem3Plug in _Bridge. The virtual
// functions do the same as the functions of the same name in manager/interface/hxl3.h, which is part of the
// sources of HXL3. The back-end reads geometry and reports results through the static functions at the end of
// the class.

#include "../manager/interface/enumerations.h"
#include "../platform/api.h"

// Opaque handles, defined by the back-end.
class d_node;
// The node types stay incomplete on this side, so a handle can be stored, compared and passed on
// but not dereferenced. They are unrelated classes, which lets overloads such as erase and status
// tell the kinds of node apart; with void* for all of them those overloads would collide.
class e_node;
class g_node;
class p_node;
class r_node;
class v_node;

// Used here as a pointer only, so this declaration is enough and the header need not pull in the
// definition.
class ZYRSoftwareConfiguration;

// One system of constraints. The back-end creates, owns and deletes it.
class HXL3_API ZYRConstraintSolver {
 public:
  // Has to be asked for: declaring the copy constructor below, even as deleted, suppresses the
  // implicit default constructor, and a derived solver needs one to build its base.
  ZYRConstraintSolver() = default;
  // Moves are ruled out too, because an rvalue ends up at the deleted copy. A solver is therefore
  // known by its address, which is what the plug functions pass around.
  ZYRConstraintSolver(const ZYRConstraintSolver&) = delete;
  ZYRConstraintSolver& operator=(const ZYRConstraintSolver&) = delete;
  // Virtual, so that destroying a solver through a pointer to this base runs the back-end's
  // destructor as well. It also comes ahead of the two functions below in the virtual table, and
  // their slots would shift if it were moved or dropped.
  virtual ~ZYRConstraintSolver();

  // This function and the next have no static counterpart in ZYRDimensionSystem3Plug. They are
  // called on the solver itself, so the caller needs a live, non-null pointer.
  virtual double GetActualModelSize() = 0;
  virtual void UseNew3DRigidificationHeuristic(bool use) = 0;
};

// Binary compatibility: virtual functions keep their slots. Of several overloads, the one with the later slot
// is declared first, as compilers for Windows require.
class HXL3_API ZYRDimensionSystem3Plug {
 public:
  ZYRDimensionSystem3Plug(const ZYRDimensionSystem3Plug&) = delete;
  ZYRDimensionSystem3Plug& operator=(const ZYRDimensionSystem3Plug&) = delete;
  // The slots of the do_ functions are counted from this first virtual declaration. The number of
  // table entries a destructor takes differs between compiler families, so the library and the
  // back-end must be built for the same C++ ABI.
  virtual ~ZYRDimensionSystem3Plug();

  // --- Implemented by the back-end ---

  // Decides whether the back-end is used when the environment leaves this open, and sets _Env and _EnvOnce.
  virtual void do_check_environment() = 0;

  // The do_ functions are all pure, so a back-end that leaves one out stays abstract and cannot be
  // instantiated. The pointer returned here is what comes back as the solver argument of the later
  // calls.
  virtual ZYRConstraintSolver* do_Create(ZYRSoftwareConfiguration* configuration, void* application_data,
                                         double linear_resolution, double model_size) = 0;
  // The solver goes back to the side that allocated it instead of being deleted by the caller,
  // although its destructor is public: two libraries on Windows may use different heaps.
  virtual void do_Delete(ZYRConstraintSolver* solver) = 0;
  virtual void do_set_option(ZYRConstraintSolver* solver, HXL3_option option) = 0;

  virtual g_node* do_add_g(ZYRConstraintSolver* solver, void* app) = 0;
  // An example of the slot rule: compilers for Windows place overloads of one name side by side,
  // in reverse order of declaration. The three do_add_d thus get their slots in the order two
  // p_node, three g_node, two g_node, which is how the static add_d are listed further down.
  // Sorting these lines differently would make an already built back-end receive the wrong call.
  virtual d_node* do_add_d(ZYRConstraintSolver* solver, void* app, g_node* first, g_node* second) = 0;
  virtual d_node* do_add_d(ZYRConstraintSolver* solver, void* app, g_node* first, g_node* second,
                           g_node* plane) = 0;
  virtual d_node* do_add_d(ZYRConstraintSolver* solver, void* app, p_node* first, p_node* second) = 0;
  virtual r_node* do_add_r(ZYRConstraintSolver* solver, void* app, g_node* geometry) = 0;
  virtual void do_fix(ZYRConstraintSolver* solver, g_node* geometry) = 0;
  virtual void do_fix(ZYRConstraintSolver* solver, p_node* parameter) = 0;
  virtual int do_move_to_set(ZYRConstraintSolver* solver, g_node* geometry, g_node* set) = 0;
  // The only function of the plug that yields a p_node, from one geometry and one dimension. It
  // has to be called before the p_node overloads of do_add_d, do_fix, do_erase and do_status can
  // be used.
  virtual p_node* do_parameter_node(ZYRConstraintSolver* solver, void* app, g_node* geometry,
                                    d_node* dimension) = 0;
  // The static type of the handle alone selects the overload. A bare nullptr fits all six equally
  // well and does not compile, and a void* fits none of them without a cast.
  virtual void do_erase(ZYRConstraintSolver* solver, g_node* geometry) = 0;
  virtual void do_erase(ZYRConstraintSolver* solver, d_node* dimension) = 0;
  virtual void do_erase(ZYRConstraintSolver* solver, r_node* radius) = 0;
  virtual void do_erase(ZYRConstraintSolver* solver, v_node* variable) = 0;
  virtual void do_erase(ZYRConstraintSolver* solver, e_node* equation) = 0;
  virtual void do_erase(ZYRConstraintSolver* solver, p_node* parameter) = 0;
  // A variable is made from a dimension, from a radius or from neither, depending on the overload.
  // The v_node is what do_add_v_to_e and do_value expect, so this call precedes both.
  virtual v_node* do_add_v(ZYRConstraintSolver* solver, void* app, d_node* dimension) = 0;
  virtual v_node* do_add_v(ZYRConstraintSolver* solver, void* app, r_node* radius) = 0;
  virtual v_node* do_add_v(ZYRConstraintSolver* solver, void* app) = 0;
  virtual e_node* do_add_e(ZYRConstraintSolver* solver, void* app) = 0;
  virtual e_node* do_add_e(ZYRConstraintSolver* solver, void* app, double constant) = 0;
  // The two forms differ in their second argument, a void* or a double. A literal 0 converts to
  // either equally well and is rejected as ambiguous; 0.0 or an int variable selects the
  // coefficient form, and nullptr the app form.
  virtual int do_add_v_to_e(ZYRConstraintSolver* solver, void* app, e_node* equation, v_node* variable) = 0;
  virtual int do_add_v_to_e(ZYRConstraintSolver* solver, double coefficient, e_node* equation,
                            v_node* variable) = 0;
  // Both values are doubles, in the same order as in do_Create: resolution first, then size.
  // Swapped arguments would compile unnoticed.
  virtual void do_set_resolution(ZYRConstraintSolver* solver, double linear_resolution,
                                 double model_size) = 0;
  virtual void do_get_resolution(ZYRConstraintSolver* solver, double* linear_resolution,
                                 double* model_size) = 0;

  // The result type depends on the kind of node: g_node, v_node and p_node report an
  // HXL3_g_node_status; d_node, r_node and e_node report an HXL3_d_node_status. Changing the
  // handle type in a call can therefore require another type for the variable that receives the
  // status.
  virtual HXL3_g_node_status do_status(ZYRConstraintSolver* solver, g_node* geometry) = 0;
  virtual HXL3_d_node_status do_status(ZYRConstraintSolver* solver, d_node* dimension) = 0;
  virtual HXL3_d_node_status do_status(ZYRConstraintSolver* solver, r_node* radius) = 0;
  virtual HXL3_g_node_status do_status(ZYRConstraintSolver* solver, v_node* variable) = 0;
  virtual HXL3_d_node_status do_status(ZYRConstraintSolver* solver, e_node* equation) = 0;
  virtual HXL3_g_node_status do_status(ZYRConstraintSolver* solver, p_node* parameter) = 0;
  // Besides the returned status, three counts go out through pointers of the same type, so nothing
  // but their position tells them apart.
  virtual HXL3_consbal_status do_constraint_balance(ZYRConstraintSolver* solver, int* freedoms,
                                                    int* constrained, int* rigid_freedoms) = 0;
  virtual int do_underdefined_status(ZYRConstraintSolver* solver, g_node* geometry) = 0;
  // After the solver and the set come four counts, rotations before translations and finite before
  // instantaneous, and then six pairs of a kind and its values: 2 + 4 + 12 = 18 arguments. Each
  // kind stands directly before its own double pointer. Exchanging two whole pairs, such as axis 1
  // and axis 2, still compiles, so check positions when editing a call.
  virtual HXL3_dof_result_status do_underdefined_dof(
      ZYRConstraintSolver* solver, g_node* set, int* finite_rotations, int* instantaneous_rotations,
      int* finite_translations, int* instantaneous_translations, HXL3_dof_status* rotation_point_1_kind,
      double* rotation_point_1, HXL3_dof_status* rotation_axis_1_kind, double* rotation_axis_1,
      HXL3_dof_status* rotation_point_2_kind, double* rotation_point_2, HXL3_dof_status* rotation_axis_2_kind,
      double* rotation_axis_2, HXL3_dof_status* translation_1_kind, double* translation_1,
      HXL3_dof_status* translation_2_kind, double* translation_2) = 0;
  // matrix points to rows of four doubles, so matrix[i][j] lies 4 * i + j doubles from the start;
  // matrix[3][2], for instance, is at offset 14. Unlike the matrix of HXL3_transform it is not
  // const, so the back-end can write to it.
  virtual int do_transform(ZYRConstraintSolver* solver, g_node* geometry, double (*matrix)[4],
                           double* radius_change) = 0;
  virtual double do_value(ZYRConstraintSolver* solver, v_node* variable) = 0;
  virtual void do_help_point(ZYRConstraintSolver* solver, g_node* geometry, d_node* dimension,
                             double* point) = 0;
  // A single parameter fits in the return value, while do_help_parameters needs pointers for its
  // two. In the help functions geometry precedes dimension; the HXL3_dimension_ callbacks take
  // them the other way round.
  virtual double do_help_parameter(ZYRConstraintSolver* solver, g_node* geometry, d_node* dimension) = 0;
  virtual void do_help_parameters(ZYRConstraintSolver* solver, g_node* geometry, d_node* dimension, double* u,
                                  double* v) = 0;

  virtual void do_evaluate(ZYRConstraintSolver* solver, HXL3_evaluate_mode mode) = 0;
  // The array arrives as a bare pointer, so n is all that tells the back-end where it ends. The
  // same goes for the other functions that take n and nodes.
  virtual void do_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes, HXL3_evaluate_mode mode) = 0;
  virtual HXL3_solve_type do_re_evaluate(ZYRConstraintSolver* solver, int full, HXL3_evaluate_mode mode) = 0;
  virtual HXL3_solve_type do_re_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes, int full,
                                         HXL3_evaluate_mode mode) = 0;
  // This function and do_change_chirality have identical parameters and result types, so the
  // compiler does not notice if one is called in place of the other.
  virtual HXL3_chirality_status do_enquire_chirality(ZYRConstraintSolver* solver, g_node* node,
                                                     int* n_placements, int* placement) = 0;
  virtual HXL3_chirality_status do_change_chirality(ZYRConstraintSolver* solver, g_node* node,
                                                    int* n_placements, int* placement) = 0;
  virtual void do_reset(ZYRConstraintSolver* solver) = 0;
  // matrices is an array of pointers to matrices, which leaves room for a separate one per node,
  // with radius_changes as a parallel array of numbers. The matrix form of do_dynamic_evaluate has
  // a single matrix for its whole node list.
  virtual HXL3_m_and_e_outcome do_move_and_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes,
                                                    double (**matrices)[4], double* radius_changes,
                                                    HXL3_move_eval_mode mode) = 0;
  // The overloads take eight arguments with a matrix, seven with a single node, and eight with a
  // node list, a point and a direction. The two long ones are told apart from the fourth argument
  // on: a pointer to rows of four doubles against a plain double*. Passing &matrix[0][0] therefore
  // does not fit the matrix form.
  virtual HXL3_solve_type do_dynamic_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes,
                                              double (*matrix)[4], HXL3_drag_result* result,
                                              HXL3_drag_transformation transformation, HXL3_drag_mode mode,
                                              HXL3_drag_option option) = 0;
  virtual HXL3_solve_type do_dynamic_evaluate(ZYRConstraintSolver* solver, g_node* node, double* point,
                                              double* direction, HXL3_drag_result* result,
                                              HXL3_drag_mode mode, HXL3_drag_option option) = 0;
  virtual HXL3_solve_type do_dynamic_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes,
                                              double* point, double* direction, HXL3_drag_result* result,
                                              HXL3_drag_mode mode, HXL3_drag_option option) = 0;
  virtual void do_undo_evaluation(ZYRConstraintSolver* solver, HXL3_undo_mode mode) = 0;

  virtual HXL3_check_result do_check(ZYRConstraintSolver* solver, void* app, g_node* first,
                                     g_node* second) = 0;
  virtual int do_debug_xmit(ZYRConstraintSolver* solver, const char* path, int samples) = 0;
  virtual int do_journal(ZYRConstraintSolver* solver, const char* path) = 0;
  virtual void do_set_p3_mode(ZYRConstraintSolver* solver, int on) = 0;
  // The do_old_ functions answer with a plain int instead of HXL3_solve_type, and this one has no
  // mode. In do_old_transform_and_evaluate the mode stands before the result, the reverse of
  // do_dynamic_evaluate, so an argument list cannot be carried over unchanged.
  virtual int do_old_re_evaluate(ZYRConstraintSolver* solver, int full) = 0;
  virtual int do_old_transform_and_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes,
                                            double (*matrix)[4], HXL3_drag_mode mode,
                                            HXL3_drag_result* result,
                                            HXL3_drag_transformation transformation) = 0;
  virtual int do_old_transform_and_evaluate(ZYRConstraintSolver* solver, g_node* node, double* point,
                                            double* direction, HXL3_drag_mode mode,
                                            HXL3_drag_result* result) = 0;
  // Counts and lists are references, so the back-end can set the caller's own variables: for a
  // first list of three entries, n1 would be 3 and list1 would point to the first of them. The
  // caller must supply variables of exactly these types, not temporaries or null.
  virtual void do_IsRedundant_(ZYRConstraintSolver* solver, d_node* dimension, int& is_redundant, int& n1,
                               d_node**& list1, int& n2, d_node**& list2) = 0;
  // This is the last slot of the table. A further virtual function belongs after it and needs a
  // name not used above: compilers for Windows would put another do_erase beside the existing ones
  // and shift every slot behind them. The lists hold void* here, not handles as in
  // do_IsRedundant_.
  virtual void do_GetRedundancy_(ZYRConstraintSolver* solver, d_node* dimension, int& is_redundant, int& n1,
                                 void**& list1, int& n2, void**& list2) = 0;

  // --- Called by the library; they return defaults without a back-end ---

  static short IsAvailable();
  // Whether the environment variable ZYRUsePQV is set and the back-end agrees.
  static short IsAvailableAndEnv();

  // What this returns is to be given back through Delete, not through a delete expression, for the
  // reason stated at do_Delete.
  static ZYRConstraintSolver* Create(ZYRSoftwareConfiguration* configuration, void* application_data,
                                     double linear_resolution, double model_size);
  static void Delete(ZYRConstraintSolver* solver);
  static void set_option(ZYRConstraintSolver* solver, HXL3_option option);

  static g_node* add_g(ZYRConstraintSolver* solver, void* app);
  // The static overloads are listed in the opposite order to the virtual ones. Static functions
  // have no slots, so their order does not affect binary compatibility.
  static d_node* add_d(ZYRConstraintSolver* solver, void* app, p_node* first, p_node* second);
  static d_node* add_d(ZYRConstraintSolver* solver, void* app, g_node* first, g_node* second, g_node* plane);
  static d_node* add_d(ZYRConstraintSolver* solver, void* app, g_node* first, g_node* second);
  static r_node* add_r(ZYRConstraintSolver* solver, void* app, g_node* geometry);
  static void fix(ZYRConstraintSolver* solver, p_node* parameter);
  static void fix(ZYRConstraintSolver* solver, g_node* geometry);
  static int move_to_set(ZYRConstraintSolver* solver, g_node* geometry, g_node* set);
  static p_node* parameter_node(ZYRConstraintSolver* solver, void* app, g_node* geometry, d_node* dimension);
  static void erase(ZYRConstraintSolver* solver, p_node* parameter);
  static void erase(ZYRConstraintSolver* solver, e_node* equation);
  static void erase(ZYRConstraintSolver* solver, v_node* variable);
  static void erase(ZYRConstraintSolver* solver, r_node* radius);
  static void erase(ZYRConstraintSolver* solver, d_node* dimension);
  static void erase(ZYRConstraintSolver* solver, g_node* geometry);
  static v_node* add_v(ZYRConstraintSolver* solver, void* app);
  static v_node* add_v(ZYRConstraintSolver* solver, void* app, r_node* radius);
  static v_node* add_v(ZYRConstraintSolver* solver, void* app, d_node* dimension);
  static e_node* add_e(ZYRConstraintSolver* solver, void* app, double constant);
  static e_node* add_e(ZYRConstraintSolver* solver, void* app);
  static int add_v_to_e(ZYRConstraintSolver* solver, double coefficient, e_node* equation, v_node* variable);
  static int add_v_to_e(ZYRConstraintSolver* solver, void* app, e_node* equation, v_node* variable);
  static void set_resolution(ZYRConstraintSolver* solver, double linear_resolution, double model_size);
  static void get_resolution(ZYRConstraintSolver* solver, double* linear_resolution, double* model_size);

  static HXL3_g_node_status status(ZYRConstraintSolver* solver, p_node* parameter);
  static HXL3_d_node_status status(ZYRConstraintSolver* solver, e_node* equation);
  static HXL3_g_node_status status(ZYRConstraintSolver* solver, v_node* variable);
  static HXL3_d_node_status status(ZYRConstraintSolver* solver, r_node* radius);
  static HXL3_d_node_status status(ZYRConstraintSolver* solver, d_node* dimension);
  static HXL3_g_node_status status(ZYRConstraintSolver* solver, g_node* geometry);
  static HXL3_consbal_status constraint_balance(ZYRConstraintSolver* solver, int* freedoms, int* constrained,
                                                int* rigid_freedoms);
  static int underdefined_status(ZYRConstraintSolver* solver, g_node* geometry);
  static HXL3_dof_result_status underdefined_dof(
      ZYRConstraintSolver* solver, g_node* set, int* finite_rotations, int* instantaneous_rotations,
      int* finite_translations, int* instantaneous_translations, HXL3_dof_status* rotation_point_1_kind,
      double* rotation_point_1, HXL3_dof_status* rotation_axis_1_kind, double* rotation_axis_1,
      HXL3_dof_status* rotation_point_2_kind, double* rotation_point_2, HXL3_dof_status* rotation_axis_2_kind,
      double* rotation_axis_2, HXL3_dof_status* translation_1_kind, double* translation_1,
      HXL3_dof_status* translation_2_kind, double* translation_2);
  // Not to be confused with HXL3_transform: here the library asks the back-end, whereas there the
  // back-end passes a matrix to the application.
  static int transform(ZYRConstraintSolver* solver, g_node* geometry, double (*matrix)[4],
                       double* radius_change);
  static double value(ZYRConstraintSolver* solver, v_node* variable);
  static void help_point(ZYRConstraintSolver* solver, g_node* geometry, d_node* dimension, double* point);
  static double help_parameter(ZYRConstraintSolver* solver, g_node* geometry, d_node* dimension);
  static void help_parameters(ZYRConstraintSolver* solver, g_node* geometry, d_node* dimension, double* u,
                              double* v);

  static void evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes, HXL3_evaluate_mode mode);
  static void evaluate(ZYRConstraintSolver* solver, HXL3_evaluate_mode mode);
  static HXL3_solve_type re_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes, int full,
                                     HXL3_evaluate_mode mode);
  static HXL3_solve_type re_evaluate(ZYRConstraintSolver* solver, int full, HXL3_evaluate_mode mode);
  static HXL3_chirality_status enquire_chirality(ZYRConstraintSolver* solver, g_node* node, int* n_placements,
                                                 int* placement);
  static HXL3_chirality_status change_chirality(ZYRConstraintSolver* solver, g_node* node, int* n_placements,
                                                int* placement);
  static void reset(ZYRConstraintSolver* solver);
  static HXL3_m_and_e_outcome move_and_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes,
                                                double (**matrices)[4], double* radius_changes,
                                                HXL3_move_eval_mode mode);
  static HXL3_solve_type dynamic_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes, double* point,
                                          double* direction, HXL3_drag_result* result, HXL3_drag_mode mode,
                                          HXL3_drag_option option);
  static HXL3_solve_type dynamic_evaluate(ZYRConstraintSolver* solver, g_node* node, double* point,
                                          double* direction, HXL3_drag_result* result, HXL3_drag_mode mode,
                                          HXL3_drag_option option);
  static HXL3_solve_type dynamic_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes,
                                          double (*matrix)[4], HXL3_drag_result* result,
                                          HXL3_drag_transformation transformation, HXL3_drag_mode mode,
                                          HXL3_drag_option option);
  static void undo_evaluation(ZYRConstraintSolver* solver, HXL3_undo_mode mode);

  static HXL3_check_result check(ZYRConstraintSolver* solver, void* app, g_node* first, g_node* second);
  static int debug_xmit(ZYRConstraintSolver* solver, const char* path, int samples);
  static int journal(ZYRConstraintSolver* solver, const char* path);
  static void set_p3_mode(ZYRConstraintSolver* solver, int on);
  static int old_re_evaluate(ZYRConstraintSolver* solver, int full);
  static int old_transform_and_evaluate(ZYRConstraintSolver* solver, g_node* node, double* point,
                                        double* direction, HXL3_drag_mode mode, HXL3_drag_result* result);
  static int old_transform_and_evaluate(ZYRConstraintSolver* solver, int n, g_node** nodes,
                                        double (*matrix)[4], HXL3_drag_mode mode, HXL3_drag_result* result,
                                        HXL3_drag_transformation transformation);
  static void IsRedundant_(ZYRConstraintSolver* solver, d_node* dimension, int& is_redundant, int& n1,
                           d_node**& list1, int& n2, d_node**& list2);
  static void GetRedundancy_(ZYRConstraintSolver* solver, d_node* dimension, int& is_redundant, int& n1,
                             void**& list1, int& n2, void**& list2);

  // --- Called by the back-end: see manager/interface/application.h ---

  static HXL3_g_type HXL3_g_identify(void* geometry);
  // The callbacks identify objects by void* and have no solver argument. A g_node* or d_node*
  // converts to void* silently, so passing a handle instead of the application's own pointer would
  // compile.
  static void HXL3_point_point(double* point, void* geometry);
  static void HXL3_line_point(double* point, void* geometry);
  static double HXL3_circle_radius(void* geometry);
  static void HXL3_plane_normal(double* normal, void* geometry);
  static void HXL3_cylinder_center(double* point, void* geometry);
  static void HXL3_cylinder_axis(double* axis, void* geometry);
  static double HXL3_cylinder_radius(void* geometry);
  static void HXL3_sphere_center(double* centre, void* geometry);
  static double HXL3_sphere_radius(void* geometry);
  static HXL3_dof HXL3_dof_of_set(void* set);
  static void HXL3_transform(const double (*matrix)[4], void* geometry);
  static void HXL3_set_radius(double radius, void* geometry);
  static HXL3_parametric_type HXL3_parametric_curve_limits(double* low, double* high, void* geometry);
  static void HXL3_parametric_curve_evaluator(double* point, double* first, double* second, void* geometry,
                                              double t);
  static void HXL3_pcurve_discon_data(double* point, double* first, double* second, void* geometry, int index,
                                      double t, HXL3_discontinuity_side side);
  static HXL3_parametric_type HXL3_sweep_limits(double* low, double* high, void* geometry);
  static void HXL3_sweep_evaluator(double* point, double* first, double* second, void* geometry, double t);
  static int HXL3_sweep_n_discons(void* geometry);
  // values comes without a length, so the caller must provide enough room beforehand;
  // HXL3_sweep_n_discons gives the number.
  static void HXL3_sweep_discon_values(void* geometry, double* values);
  static void HXL3_sweep_discon_data(double* point, double* first, double* second, void* geometry, int index,
                                     double t, HXL3_discontinuity_side side);
  static void HXL3_sweep_direction(double* direction, void* geometry);
  static void HXL3_parametric_surface_limits(HXL3_parametric_type* type_u, double* low_u, double* high_u,
                                             HXL3_parametric_type* type_v, double* low_v, double* high_v,
                                             void* geometry);
  static void HXL3_parametric_surface_evaluator(double* point, double* du, double* dv, double* duu,
                                                double* duv, double* dvv, void* geometry, double u, double v);
  static HXL3_d_type HXL3_dimension_type(void* dimension);
  static double HXL3_dimension_value(void* dimension);
  static void* HXL3_angle_axis(void* dimension);
  static HXL3_alignment HXL3_dimension_align(void* dimension);
  static HXL3_half_space HXL3_dimension_half_space(void* dimension, void* geometry);
  static HXL3_surface_orientation HXL3_dimension_surface_orientation(void* dimension);
  static HXL3_d_rigidity HXL3_dimension_rigid(void* dimension);
  static HXL3_help_points HXL3_dimension_point(double* point, void* dimension, void* geometry);
  static double HXL3_dimension_parameter(void* dimension, void* geometry);
  static void HXL3_dimension_parameters(double* u, double* v, void* dimension, void* geometry);
  // This function and the next carry numbers from the back-end to the application, which is why t,
  // u and v are passed by value.
  static void HXL3_dimension_parameter_update(double t, void* dimension, void* geometry);
  static void HXL3_dimension_parameters_update(double u, double v, void* dimension, void* geometry);
  static HXL3_e_type HXL3_equation_type(void* equation);
  static double HXL3_equation_coefficient_value(void* equation, void* variable, void* term);
  static HXL3_equation_status HXL3_equation_residual(void* equation, double* residual);
  static void HXL3_g_status(HXL3_g_node_status previous, HXL3_g_node_status current, void* geometry);

 protected:
  // Defaulted explicitly because the deleted copy constructor suppresses the implicit one.
  // Protected, as it serves only as the base part of a back-end class.
  ZYRDimensionSystem3Plug() = default;
  static void GetBridgeOnce();

  // Being static, this is one pointer for all solvers: a second back-end stored here would replace
  // the first. It is protected, not private, so that a back-end can reach it through its derived
  // class.
  static ZYRDimensionSystem3Plug* _Bridge;
  static short _Once;     // the back-end was searched for
  // Zero alone cannot tell undecided from decided against; _EnvOnce makes that distinction, so the
  // two have to be set together.
  static short _Env;      // it is to be used
  static short _EnvOnce;  // it has decided that

 private:
  static bool answers(ZYRConstraintSolver* solver);
};
