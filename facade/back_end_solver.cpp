/*
 * Adapts the solver interface of the facade to the plug of an alternative back-end, and decides
 * whether that back-end is used. One solver handle is created with the object, passed to the plug
 * by the forwarding calls, and deleted with the object. Calls that evaluate or undo let the plug
 * return first and then rethrow what a callback has stored in pending_error. new_solver asks
 * back_end_is_chosen before it calls new_back_end_solver.
 */
#include "facade/back_end_solver.h"

#include "facade/back_end.h"
#include "platform/environment.h"
#include "platform/errors.h"

// A setting: see engine/host.h.
extern HXL3_API char* PQV_MIGRATION_OFF;

namespace {

using plug = ZYRDimensionSystem3Plug;

// Read when the library is loaded, like all settings.
const bool uses_new_rigidification =
    HXL3_environment_value("PQV_USE_NEW_RIGIDIFICATION_HEURISTIC") != nullptr;

// A package solved by the back-end. If that has failed to create a solver, all functions return defaults.
class back_end_solver : public ZYRDimensionSystem3 {
 public:
  back_end_solver(ZYRSoftwareConfiguration* configuration, double linear_resolution, double model_size)
      : solver_(plug::Create(configuration, nullptr, linear_resolution, model_size)) {
    // Only the presence of the environment variable counts, not its value. The null check has to
    // come first, because this is a member call on the solver itself.
    if (solver_ != nullptr && !uses_new_rigidification) solver_->UseNew3DRigidificationHeuristic(false);
  }
  ~back_end_solver() override { plug::Delete(solver_); }

  // The creation number is dropped, so the back-end sees the bodies in the order of the calls.
  g_node* add_g(void* element, int) override { return plug::add_g(solver_, element); }
  d_node* add_d(void* dimension, g_node* first, g_node* second) override {
    return plug::add_d(solver_, dimension, first, second);
  }
  void erase(g_node* node) override { plug::erase(solver_, node); }
  void erase(d_node* node) override { plug::erase(solver_, node); }
  void fix(g_node* node) override { plug::fix(solver_, node); }
  int move_to_set(g_node* node, g_node* set) override { return plug::move_to_set(solver_, node, set); }
  void set_option(HXL3_option option) override { plug::set_option(solver_, option); }

  void evaluate(HXL3_evaluate_mode mode) override {
    plug::evaluate(solver_, mode);
    pending_error::rethrow();
  }
  HXL3_solve_type re_evaluate(int full, HXL3_evaluate_mode mode) override {
    return rethrow_after(plug::re_evaluate(solver_, full, mode));
  }
  // The matrix is handed over as it comes. Nothing is accumulated here, unlike for the built-in
  // manager.
  HXL3_solve_type dynamic_evaluate(int n, g_node** nodes, double (*matrix)[4], HXL3_drag_result* result,
                                   HXL3_drag_transformation transformation, HXL3_drag_mode mode,
                                   HXL3_drag_option option) override {
    return rethrow_after(
        plug::dynamic_evaluate(solver_, n, nodes, matrix, result, transformation, mode, option));
  }
  HXL3_solve_type dynamic_evaluate(g_node* node, double* point, double* direction, HXL3_drag_result* result,
                                   HXL3_drag_mode mode, HXL3_drag_option option) override {
    return rethrow_after(plug::dynamic_evaluate(solver_, node, point, direction, result, mode, option));
  }
  void end_drag() override { plug::reset(solver_); }
  void undo_evaluation(HXL3_undo_mode mode) override {
    plug::undo_evaluation(solver_, mode);
    pending_error::rethrow();
  }

  HXL3_d_node_status status(d_node* node) override { return plug::status(solver_, node); }
  HXL3_dof_result_status underdefined_dof(g_node* body, HXL3_freedoms& f) override {
    // Each point, axis and translation goes out as two pointers, its kind and its vector, so the
    // results land directly in f.
    return plug::underdefined_dof(
        solver_, body, &f.finite_rotations, &f.instantaneous_rotations, &f.finite_translations,
        &f.instantaneous_translations, &f.rotation_point_1.kind, f.rotation_point_1.vector,
        &f.rotation_axis_1.kind, f.rotation_axis_1.vector, &f.rotation_point_2.kind,
        f.rotation_point_2.vector, &f.rotation_axis_2.kind, f.rotation_axis_2.vector, &f.translation_1.kind,
        f.translation_1.vector, &f.translation_2.kind, f.translation_2.vector);
  }
  void isormakeredundant(d_node* node, int& is_redundant, int& n1, void**& list1, int& n2,
                         void**& list2) override {
    // Cleared first, so that a call that writes nothing still leaves zero counts and null lists.
    is_redundant = n1 = n2 = 0;
    list1 = list2 = nullptr;
    plug::GetRedundancy_(solver_, node, is_redundant, n1, list1, n2, list2);
  }
  // Without a solver, size keeps the value of the caller and the result is 0, so test the result
  // before using size.
  int get_model_size(double& size) override {
    if (solver_ != nullptr) size = solver_->GetActualModelSize();
    return solver_ != nullptr;
  }

  int journal(const char* path) override { return plug::journal(solver_, path); }
  int debug_xmit(const char* path, int samples) override { return plug::debug_xmit(solver_, path, samples); }
  int solver_kind() override { return solver_ == nullptr ? 0 : 2; }

 private:
  // The argument is evaluated before this function is entered, so the back-end has returned by the
  // time an exception is thrown. The result is then lost.
  static HXL3_solve_type rethrow_after(HXL3_solve_type result) {
    pending_error::rethrow();
    return result;
  }

  // Owned here and released in the destructor through the plug that created it.
  ZYRConstraintSolver* const solver_;
};

}  // namespace

bool back_end_is_chosen(solver_choice choice) {
  switch (choice) {
    case solver_choice::built_in: return false;
    case solver_choice::back_end:
      // A required back-end fails here, before a solver object exists, instead of falling back to
      // the built-in manager.
      if (!plug::IsAvailable()) throw ZYRInputError();
      return true;
    case solver_choice::back_end_if_available: break;
  }
  // Here an unavailable back-end is no error: false makes new_solver create the built-in manager.
  return PQV_MIGRATION_OFF != nullptr ? plug::IsAvailableAndEnv() : plug::IsAvailable();
}

std::unique_ptr<ZYRDimensionSystem3> new_back_end_solver(ZYRSoftwareConfiguration* configuration,
                                                         double linear_resolution, double model_size) {
  return std::make_unique<back_end_solver>(configuration, linear_resolution, model_size);
}
