/*
 * Connects a tiny solver, which can only make points coincide, to the plug interface, and logs
 * calls by name. Once installed, the single bridge creates solvers, fills them with nodes and
 * starts their evaluation. A solver owns its nodes and hands out pointers to them, while positions
 * are read and changed through functions of the plug. Points have to be in a set before an
 * evaluation, which moves sets rather than points. The log is one list that all solvers share.
 */
#include "back_end/back_end.h"

#include <deque>
#include <utility>

#include "facade/back_end.h"

// Serves for points and for sets. evaluate() moves the element of a point's set, and asks that set
// whether it is fixed, so fixing the point alone changes nothing.
class g_node {
 public:
  void* element = nullptr;
  g_node* set = nullptr;
  bool is_fixed = false;
};
class d_node {
 public:
  void* dimension = nullptr;
  g_node* first = nullptr;
  g_node* second = nullptr;
  // Marked rather than removed, so that pointers to this node and its neighbours stay valid.
  bool is_erased = false;
};

namespace {

using plug = ZYRDimensionSystem3Plug;

class solver : public ZYRConstraintSolver {
 public:
  double GetActualModelSize() override { return 123; }
  void UseNew3DRigidificationHeuristic(bool use) override {
    calls_of_back_end().push_back(use ? "new heuristic" : "old heuristic");
  }

  // Goes through the dimensions once, in the order they were added, without iterating. Positions
  // are read anew for each, so a later one starts from where the earlier ones left the bodies.
  void evaluate() {
    for (const d_node& each : dimensions) {
      if (each.is_erased) continue;
      double from[3], to[3];
      plug::HXL3_point_point(from, each.first->element);
      plug::HXL3_point_point(to, each.second->element);
      g_node* body = each.first->set;
      // The first body moves unless it is fixed; then the second does, and the swap reverses the
      // shift. With points at (1, 2, 3) and (4, 6, 3), the first moves by (3, 4, 0), or the second
      // by (-3, -4, 0).
      if (body->is_fixed) {
        body = each.second->set;
        std::swap(from, to);
      }
      const double shift[4][4] = {
          {1, 0, 0, to[0] - from[0]}, {0, 1, 0, to[1] - from[1]}, {0, 0, 1, to[2] - from[2]}, {0, 0, 0, 1}};
      plug::HXL3_transform(shift, body->element);
    }
  }

  // A deque doesn't move its elements when it grows at the end, and the node pointers handed out
  // rely on that. A vector would move them.
  std::deque<g_node> geometry;
  std::deque<d_node> dimensions;
};

// The cast is unchecked. It holds because do_Create() makes solvers of this type.
solver& at(ZYRConstraintSolver* which) { return static_cast<solver&>(*which); }

// Functions that only record the call.
#define RECORD(Result, name, ...)          \
  Result do_##name(__VA_ARGS__) override { \
    calls_of_back_end().push_back(#name);  \
    return static_cast<Result>(0);         \
  }
using S = ZYRConstraintSolver*;

class bridge : public plug {
 public:
  static void install() {
    static bridge instance;
    _Bridge = &instance;
  }

  void do_check_environment() override { _Env = _EnvOnce = 1; }
  ZYRConstraintSolver* do_Create(ZYRSoftwareConfiguration*, void*, double, double) override {
    calls_of_back_end().push_back("Create");
    return new solver;
  }
  // The nodes go with their solver, so pointers from do_add_g() and do_add_d() end here.
  void do_Delete(S s) override {
    calls_of_back_end().push_back("Delete");
    delete s;
  }
  g_node* do_add_g(S s, void* element) override { return &at(s).geometry.emplace_back(g_node{element}); }
  d_node* do_add_d(S s, void* dimension, g_node* first, g_node* second) override {
    return &at(s).dimensions.emplace_back(d_node{dimension, first, second});
  }
  int do_move_to_set(S, g_node* node, g_node* set) override {
    node->set = set;
    return 1;
  }
  // A second call frees the node again.
  void do_fix(S, g_node* node) override { node->is_fixed = !node->is_fixed; }
  void do_erase(S, d_node* node) override { node->is_erased = true; }
  void do_evaluate(S s, HXL3_evaluate_mode) override {
    calls_of_back_end().push_back("evaluate");
    at(s).evaluate();
  }
  HXL3_d_node_status do_status(S, d_node*) override { return HXL3_D_SOLVED; }

  // The cast of 0 yields null, zero or nothing, depending on the result type. Overloads share one
  // entry: both recorded forms of add_d leave the same name, while the one implemented above
  // leaves none.
  RECORD(void, set_option, S, HXL3_option)
  RECORD(d_node*, add_d, S, void*, g_node*, g_node*, g_node*)
  RECORD(d_node*, add_d, S, void*, p_node*, p_node*)
  RECORD(r_node*, add_r, S, void*, g_node*)
  RECORD(void, fix, S, p_node*)
  RECORD(p_node*, parameter_node, S, void*, g_node*, d_node*)
  RECORD(void, erase, S, g_node*)
  RECORD(void, erase, S, r_node*)
  RECORD(void, erase, S, v_node*)
  RECORD(void, erase, S, e_node*)
  RECORD(void, erase, S, p_node*)
  RECORD(v_node*, add_v, S, void*, d_node*)
  RECORD(v_node*, add_v, S, void*, r_node*)
  RECORD(v_node*, add_v, S, void*)
  RECORD(e_node*, add_e, S, void*)
  RECORD(e_node*, add_e, S, void*, double)
  RECORD(int, add_v_to_e, S, void*, e_node*, v_node*)
  RECORD(int, add_v_to_e, S, double, e_node*, v_node*)
  RECORD(void, set_resolution, S, double, double)
  RECORD(void, get_resolution, S, double*, double*)
  RECORD(HXL3_g_node_status, status, S, g_node*)
  RECORD(HXL3_d_node_status, status, S, r_node*)
  RECORD(HXL3_g_node_status, status, S, v_node*)
  RECORD(HXL3_d_node_status, status, S, e_node*)
  RECORD(HXL3_g_node_status, status, S, p_node*)
  RECORD(HXL3_consbal_status, constraint_balance, S, int*, int*, int*)
  RECORD(int, underdefined_status, S, g_node*)
  RECORD(HXL3_dof_result_status, underdefined_dof, S, g_node*, int*, int*, int*, int*, HXL3_dof_status*,
         double*, HXL3_dof_status*, double*, HXL3_dof_status*, double*, HXL3_dof_status*, double*,
         HXL3_dof_status*, double*, HXL3_dof_status*, double*)
  RECORD(int, transform, S, g_node*, double (*)[4], double*)
  RECORD(double, value, S, v_node*)
  RECORD(void, help_point, S, g_node*, d_node*, double*)
  RECORD(double, help_parameter, S, g_node*, d_node*)
  RECORD(void, help_parameters, S, g_node*, d_node*, double*, double*)
  RECORD(void, evaluate, S, int, g_node**, HXL3_evaluate_mode)
  RECORD(HXL3_solve_type, re_evaluate, S, int, HXL3_evaluate_mode)
  RECORD(HXL3_solve_type, re_evaluate, S, int, g_node**, int, HXL3_evaluate_mode)
  RECORD(HXL3_chirality_status, enquire_chirality, S, g_node*, int*, int*)
  RECORD(HXL3_chirality_status, change_chirality, S, g_node*, int*, int*)
  RECORD(void, reset, S)
  RECORD(HXL3_m_and_e_outcome, move_and_evaluate, S, int, g_node**, double (**)[4], double*,
         HXL3_move_eval_mode)
  RECORD(HXL3_solve_type, dynamic_evaluate, S, int, g_node**, double (*)[4], HXL3_drag_result*,
         HXL3_drag_transformation, HXL3_drag_mode, HXL3_drag_option)
  RECORD(HXL3_solve_type, dynamic_evaluate, S, g_node*, double*, double*, HXL3_drag_result*, HXL3_drag_mode,
         HXL3_drag_option)
  RECORD(HXL3_solve_type, dynamic_evaluate, S, int, g_node**, double*, double*, HXL3_drag_result*,
         HXL3_drag_mode, HXL3_drag_option)
  RECORD(void, undo_evaluation, S, HXL3_undo_mode)
  RECORD(HXL3_check_result, check, S, void*, g_node*, g_node*)
  RECORD(int, debug_xmit, S, const char*, int)
  RECORD(int, journal, S, const char*)
  RECORD(void, set_p3_mode, S, int)
  RECORD(int, old_re_evaluate, S, int)
  RECORD(int, old_transform_and_evaluate, S, int, g_node**, double (*)[4], HXL3_drag_mode, HXL3_drag_result*,
         HXL3_drag_transformation)
  RECORD(int, old_transform_and_evaluate, S, g_node*, double*, double*, HXL3_drag_mode, HXL3_drag_result*)
  RECORD(void, IsRedundant_, S, d_node*, int&, int&, d_node**&, int&, d_node**&)
  RECORD(void, GetRedundancy_, S, d_node*, int&, int&, void**&, int&, void**&)
};

}  // namespace

// Created on first use, so the order of static initialization doesn't matter. Nothing here empties
// it: earlier calls stay until a caller clears the list.
std::vector<std::string>& calls_of_back_end() {
  static std::vector<std::string> calls;
  return calls;
}

extern "C" void ZYRDimensionSystem3PQV_INIT() { bridge::install(); }
