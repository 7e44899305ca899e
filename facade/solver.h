#pragma once

// The solver of one package: the built-in manager, or an alternative back-end in another library. It is
// chosen when the solver is created.
//
// Objects of the engine are opaque pointers here, and nodes are opaque handles for the engine.

#include <exception>
#include <memory>

#include "interface/hxl3.h"

class d_node;
class g_node;
class ZYRSoftwareConfiguration;

class ZYRDimensionSystem3 {
 public:
  virtual ~ZYRDimensionSystem3() = default;

  // The creation number determines the order of the bodies, whatever the order of the calls.
  virtual g_node* add_g(void* element, int creation_number) = 0;
  virtual d_node* add_d(void* dimension, g_node* first, g_node* second) = 0;
  virtual void erase(g_node* node) = 0;
  virtual void erase(d_node* node) = 0;
  virtual void fix(g_node* node) = 0;  // or releases a fixed node
  virtual int move_to_set(g_node* node, g_node* set) = 0;
  virtual void set_option(HXL3_option option) = 0;

  // These functions throw the exception of a callback after the solver has returned.
  virtual void evaluate(HXL3_evaluate_mode mode) = 0;
  virtual HXL3_solve_type re_evaluate(int full, HXL3_evaluate_mode mode) = 0;
  // A drag step: a motion from the present position.
  virtual HXL3_solve_type dynamic_evaluate(int n, g_node** nodes, double (*step)[4], HXL3_drag_result* result,
                                           HXL3_drag_transformation transformation, HXL3_drag_mode mode,
                                           HXL3_drag_option option) = 0;
  virtual HXL3_solve_type dynamic_evaluate(g_node* node, double* point, double* direction,
                                           HXL3_drag_result* result, HXL3_drag_mode mode,
                                           HXL3_drag_option option) = 0;
  virtual void end_drag() = 0;  // the next step starts a new drag
  virtual void undo_evaluation(HXL3_undo_mode mode) = 0;

  virtual HXL3_d_node_status status(d_node* node) = 0;
  virtual HXL3_dof_result_status underdefined_dof(g_node* body, HXL3_freedoms& freedoms) = 0;
  // Whether the dimension is redundant, and two lists of dimensions that make it so. Only with a back-end.
  virtual void isormakeredundant(d_node* node, int& is_redundant, int& n1, void**& list1, int& n2,
                                 void**& list2) = 0;
  virtual int get_model_size(double& size) = 0;  // only with a back-end

  virtual int journal(const char* path) = 0;
  virtual int debug_xmit(const char* path, int samples) = 0;
  // 1 the built-in manager, 2 a back-end, 0 a back-end that has failed to create a solver.
  virtual int solver_kind() = 0;
};

enum class solver_choice { built_in, back_end, back_end_if_available };

// Throws a ZYRInputError when the back-end is required and unavailable.
std::unique_ptr<ZYRDimensionSystem3> new_solver(ZYRSoftwareConfiguration* configuration,
                                                double linear_resolution, double model_size,
                                                solver_choice choice);

// An exception must not pass through a solver. The exception of a callback is stored here until the solver
// has returned. Until then, callbacks return neutral values and apply no motions.
class pending_error {
 public:
  static void store(std::exception_ptr error);  // keeps the first one
  static bool exists();
  static void rethrow();  // if there is one
  // For an exception between evaluations, while the model was changed: the next evaluation calls the callback
  // again.
  static void discard();
};
