#pragma once

// The solver of one package. What solves is chosen when it is made, once and for good: the built-in manager,
// or the solver of a back-end that another library supplies.
//
// It knows the engine's objects only as pointers, and the engine its nodes only as handles.

#include <exception>
#include <memory>

#include "interface/hxl3.h"

class d_node;
class g_node;
class ZYRSoftwareConfiguration;

class ZYRDimensionSystem3 {
 public:
  virtual ~ZYRDimensionSystem3() = default;

  // Who is older counts as made first, whichever constraint has brought it.
  virtual g_node* add_g(void* element, int creation_number) = 0;
  virtual d_node* add_d(void* dimension, g_node* first, g_node* second) = 0;
  virtual void erase(g_node* node) = 0;
  virtual void erase(d_node* node) = 0;
  virtual void fix(g_node* node) = 0;  // or frees what is fixed
  virtual int move_to_set(g_node* node, g_node* set) = 0;
  virtual void set_option(HXL3_option option) = 0;

  // What a callback throws during these is thrown when they are through.
  virtual void evaluate(HXL3_evaluate_mode mode) = 0;
  virtual HXL3_solve_type re_evaluate(int full, HXL3_evaluate_mode mode) = 0;
  // The matrix is the latest step of the drag, a motion from where things are.
  virtual HXL3_solve_type dynamic_evaluate(int n, g_node** nodes, double (*step)[4], HXL3_drag_result* result,
                                           HXL3_drag_transformation transformation, HXL3_drag_mode mode,
                                           HXL3_drag_option option) = 0;
  virtual HXL3_solve_type dynamic_evaluate(g_node* node, double* point, double* direction,
                                           HXL3_drag_result* result, HXL3_drag_mode mode,
                                           HXL3_drag_option option) = 0;
  virtual void end_drag() = 0;  // the next step begins another one, from where things are then
  virtual void undo_evaluation(HXL3_undo_mode mode) = 0;

  virtual HXL3_d_node_status status(d_node* node) = 0;
  virtual HXL3_dof_result_status underdefined_dof(g_node* body, HXL3_freedoms& freedoms) = 0;
  // Only a back-end can tell: whether the dimension is redundant, and two lists of dimensions with which it
  // is.
  virtual void isormakeredundant(d_node* node, int& is_redundant, int& n1, void**& list1, int& n2,
                                 void**& list2) = 0;
  virtual int get_model_size(double& size) = 0;  // only a back-end has its own

  virtual int journal(const char* path) = 0;
  virtual int debug_xmit(const char* path, int samples) = 0;
  virtual int
  solver_kind() = 0;  // 1 the built-in manager, 2 a back-end, 0 a back-end that has made no solver
};

enum class solver_choice { built_in, back_end, back_end_if_available };

// Throws a ZYRInputError when the back-end is required and isn't there.
std::unique_ptr<ZYRDimensionSystem3> new_solver(ZYRSoftwareConfiguration* configuration,
                                                double linear_resolution, double model_size,
                                                solver_choice choice);

// A callback must not throw through a solver. What it has to throw waits here until the solver has returned;
// from then on callbacks answer what is neutral, and nothing more moves.
class waiting_error {
 public:
  static void keep(std::exception_ptr error);  // the first one counts
  static bool exists();
  static void rethrow();  // if there is one
  // What was thrown while the model changed, between evaluations. The next one asks the same again.
  static void forget();
};
