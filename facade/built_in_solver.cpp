/*
 * Implements the solver interface on the built-in manager, and holds the choice of solver and the
 * store for callback exceptions. Calls that change or evaluate the model go through changed(),
 * which forgets a drag in progress. Drag steps go through continue_drag instead, and matrix steps
 * are multiplied into one motion since the start of the drag, which is what the manager gets. What
 * a callback has stored is thrown after the manager has returned from an evaluation, a drag step
 * or an undo.
 */
#include <algorithm>
#include <utility>
#include <vector>

#include "facade/back_end_solver.h"
#include "foundation/transform_3d.h"
#include "nodes/g_node.h"

namespace {

// These casts only change the pointer type between facade and manager, and null stays null. The
// type of the argument picks the direction.
HXL3_g_node* g(g_node* node) { return reinterpret_cast<HXL3_g_node*>(node); }
g_node* g(HXL3_g_node* node) { return reinterpret_cast<g_node*>(node); }
HXL3_d_node* d(d_node* node) { return reinterpret_cast<HXL3_d_node*>(node); }
d_node* d(HXL3_d_node* node) { return reinterpret_cast<d_node*>(node); }

// The manager expects the accumulated motion since the start of a drag, the engine passes single steps.
struct drag {
  struct motion {
    HXL3_transform_3d accumulated;
    // Describes the whole accumulated motion, not the last step, so it is saved and undone
    // together with the matrix.
    bool is_translation = true;
  };
  std::vector<g_node*> nodes;  // empty without a drag
  bool is_over = false;        // the next step starts a new drag
  motion now;
  motion before;  // before the last step
};

class built_in_solver : public ZYRDimensionSystem3 {
 public:
  built_in_solver(double linear_resolution, double model_size)
      : system_(HXL3_new_dimension_system2(nullptr, linear_resolution, model_size)) {}
  ~built_in_solver() override { HXL3_delete_dimension_system(system_); }

  g_node* add_g(void* element, int creation_number) override {
    HXL3_g_node* const added = HXL3_add_g(changed(), element);
    // The manager may return null, which then goes back to the caller without a number.
    if (added) added->number = creation_number;
    return g(added);
  }
  d_node* add_d(void* dimension, g_node* first, g_node* second) override {
    return d(HXL3_add_d(changed(), dimension, g(first), g(second)));
  }
  void erase(g_node* node) override { HXL3_erase_g(changed(), g(node)); }
  void erase(d_node* node) override { HXL3_erase_d(changed(), d(node)); }
  void fix(g_node* node) override { HXL3_fix(changed(), g(node)); }
  int move_to_set(g_node* node, g_node* set) override { return HXL3_move_to_set(changed(), g(node), g(set)); }
  // Uses system_ directly, so setting an option does not end a drag.
  void set_option(HXL3_option option) override { HXL3_set_option(system_, option); }

  void evaluate(HXL3_evaluate_mode mode) override {
    HXL3_evaluate(changed(), mode);
    pending_error::rethrow();
  }
  HXL3_solve_type re_evaluate(int full, HXL3_evaluate_mode mode) override {
    const HXL3_solve_type result = HXL3_re_evaluate(changed(), full != 0, mode);
    pending_error::rethrow();
    return result;
  }
  HXL3_solve_type dynamic_evaluate(int n, g_node** nodes, double (*step)[4], HXL3_drag_result* result,
                                   HXL3_drag_transformation transformation, HXL3_drag_mode mode,
                                   HXL3_drag_option option) override {
    continue_drag({nodes, nodes + n});
    // Must follow continue_drag, which clears both motions for a new drag, and precede the
    // product, so that an undo finds the motion without this step.
    drag_.before = drag_.now;
    // The new step is the left factor, and the order matters as soon as a step turns. Steps of 2
    // and 3 along one axis accumulate to 5.
    drag_.now.accumulated = HXL3_transform_3d::from_4x4(step) * drag_.now.accumulated;
    drag_.now.is_translation = drag_.now.is_translation && transformation == HXL3_DT_TRANSLATION;
    double matrix[4][4];
    drag_.now.accumulated.to_4x4(matrix);
    // After continue_drag, drag_.nodes has exactly n entries, so the transform fills this vector
    // exactly.
    std::vector<HXL3_g_node*> dragged(static_cast<std::size_t>(n));
    std::ranges::transform(drag_.nodes, dragged.begin(), [](g_node* node) { return g(node); });
    // After a translation, a turn and another translation, the third call still says general,
    // because its matrix contains the turn.
    const HXL3_solve_type type =
        HXL3_dynamic_evaluate(system_, n, dragged.data(), matrix, result,
                              drag_.now.is_translation ? HXL3_DT_TRANSLATION : HXL3_DT_GENERAL, mode, option);
    pending_error::rethrow();
    return type;
  }
  HXL3_solve_type dynamic_evaluate(g_node* node, double* point, double* direction, HXL3_drag_result* result,
                                   HXL3_drag_mode mode, HXL3_drag_option option) override {
    // A ray is passed on unchanged. Only the dragged node is recorded, to notice when a new drag
    // starts.
    continue_drag({node});
    const HXL3_solve_type type =
        HXL3_dynamic_evaluate_ray(system_, g(node), point, direction, result, mode, option);
    pending_error::rethrow();
    return type;
  }
  // Only a mark: the manager is reset by the next step, and only if that drags the same nodes.
  void end_drag() override { drag_.is_over = true; }
  void undo_evaluation(HXL3_undo_mode mode) override {
    // Swapped rather than copied, so a second call puts the undone step back into the motion.
    std::swap(drag_.now, drag_.before);
    HXL3_undo_evaluation(system_, mode);
    pending_error::rethrow();
  }

  HXL3_d_node_status status(d_node* node) override { return HXL3_status_d(system_, d(node)); }
  HXL3_dof_result_status underdefined_dof(g_node* body, HXL3_freedoms& freedoms) override {
    return HXL3_underdefined_dof(system_, g(body), &freedoms);
  }
  void isormakeredundant(d_node*, int& is_redundant, int& n1, void**& list1, int& n2,
                         void**& list2) override {
    is_redundant = n1 = n2 = 0;
    list1 = list2 = nullptr;
  }
  int get_model_size(double&) override { return 0; }

  int journal(const char* path) override { return HXL3_journal2(system_, path); }
  int debug_xmit(const char* path, int samples) override { return HXL3_debug_xmit(system_, path, samples); }
  int solver_kind() override { return 1; }

 private:
  // Every change of the model ends a drag, also in the manager. The next drag starts from the positions at
  // that time.
  HXL3_dimension_system* changed() {
    drag_ = {};
    return system_;
  }
  void continue_drag(const std::vector<g_node*>& nodes) {
    // The order of the nodes counts, too: the same nodes listed differently start a new drag.
    const bool is_same = nodes == drag_.nodes;
    if (is_same && !drag_.is_over) return;
    // With the same nodes again, the manager is told of the new drag by a reset. With other nodes,
    // only the record here starts over.
    if (is_same) HXL3_reset(system_);
    drag_ = {};
    drag_.nodes = nodes;
  }

  HXL3_dimension_system* const system_;
  drag drag_;
};

// One slot for all solvers: whichever evaluation returns next throws what is stored.
std::exception_ptr waiting;

}  // namespace

std::unique_ptr<ZYRDimensionSystem3> new_solver(ZYRSoftwareConfiguration* configuration,
                                                double linear_resolution, double model_size,
                                                solver_choice choice) {
  // The configuration goes to the back-end only. The built-in manager gets just the resolution and
  // the size.
  if (back_end_is_chosen(choice)) return new_back_end_solver(configuration, linear_resolution, model_size);
  return std::make_unique<built_in_solver>(linear_resolution, model_size);
}

void pending_error::store(std::exception_ptr error) {
  if (!waiting) waiting = std::move(error);
}
bool pending_error::exists() { return waiting != nullptr; }
void pending_error::discard() { waiting = nullptr; }
void pending_error::rethrow() {
  // The slot is emptied before the throw. Otherwise store would keep the old exception and the
  // next evaluation would throw it again.
  if (waiting) std::rethrow_exception(std::exchange(waiting, nullptr));
}
