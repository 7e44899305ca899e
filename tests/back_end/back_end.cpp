#include "back_end/back_end.h"

#include <deque>
#include <utility>

#include "facade/back_end.h"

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

  void evaluate() {
    for (const d_node& each : dimensions) {
      if (each.is_erased) continue;
      double from[3], to[3];
      plug::HXL3_point_point(from, each.first->element);
      plug::HXL3_point_point(to, each.second->element);
      g_node* body = each.first->set;
      if (body->is_fixed) {
        body = each.second->set;
        std::swap(from, to);
      }
      const double shift[4][4] = {
          {1, 0, 0, to[0] - from[0]}, {0, 1, 0, to[1] - from[1]}, {0, 0, 1, to[2] - from[2]}, {0, 0, 0, 1}};
      plug::HXL3_transform(shift, body->element);
    }
  }

  std::deque<g_node> geometry;
  std::deque<d_node> dimensions;
};

solver& at(ZYRConstraintSolver* which) { return static_cast<solver&>(*which); }

// What it only remembers.
#define REMEMBER(Result, name, ...)        \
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
  void do_fix(S, g_node* node) override { node->is_fixed = !node->is_fixed; }
  void do_erase(S, d_node* node) override { node->is_erased = true; }
  void do_evaluate(S s, HXL3_evaluate_mode) override {
    calls_of_back_end().push_back("evaluate");
    at(s).evaluate();
  }
  HXL3_d_node_status do_status(S, d_node*) override { return HXL3_D_SOLVED; }

  REMEMBER(void, set_option, S, HXL3_option)
  REMEMBER(d_node*, add_d, S, void*, g_node*, g_node*, g_node*)
  REMEMBER(d_node*, add_d, S, void*, p_node*, p_node*)
  REMEMBER(r_node*, add_r, S, void*, g_node*)
  REMEMBER(void, fix, S, p_node*)
  REMEMBER(p_node*, parameter_node, S, void*, g_node*, d_node*)
  REMEMBER(void, erase, S, g_node*)
  REMEMBER(void, erase, S, r_node*)
  REMEMBER(void, erase, S, v_node*)
  REMEMBER(void, erase, S, e_node*)
  REMEMBER(void, erase, S, p_node*)
  REMEMBER(v_node*, add_v, S, void*, d_node*)
  REMEMBER(v_node*, add_v, S, void*, r_node*)
  REMEMBER(v_node*, add_v, S, void*)
  REMEMBER(e_node*, add_e, S, void*)
  REMEMBER(e_node*, add_e, S, void*, double)
  REMEMBER(int, add_v_to_e, S, void*, e_node*, v_node*)
  REMEMBER(int, add_v_to_e, S, double, e_node*, v_node*)
  REMEMBER(void, set_resolution, S, double, double)
  REMEMBER(void, get_resolution, S, double*, double*)
  REMEMBER(HXL3_g_node_status, status, S, g_node*)
  REMEMBER(HXL3_d_node_status, status, S, r_node*)
  REMEMBER(HXL3_g_node_status, status, S, v_node*)
  REMEMBER(HXL3_d_node_status, status, S, e_node*)
  REMEMBER(HXL3_g_node_status, status, S, p_node*)
  REMEMBER(HXL3_consbal_status, constraint_balance, S, int*, int*, int*)
  REMEMBER(int, underdefined_status, S, g_node*)
  REMEMBER(HXL3_dof_result_status, underdefined_dof, S, g_node*, int*, int*, int*, int*, HXL3_dof_status*,
           double*, HXL3_dof_status*, double*, HXL3_dof_status*, double*, HXL3_dof_status*, double*,
           HXL3_dof_status*, double*, HXL3_dof_status*, double*)
  REMEMBER(int, transform, S, g_node*, double (*)[4], double*)
  REMEMBER(double, value, S, v_node*)
  REMEMBER(void, help_point, S, g_node*, d_node*, double*)
  REMEMBER(double, help_parameter, S, g_node*, d_node*)
  REMEMBER(void, help_parameters, S, g_node*, d_node*, double*, double*)
  REMEMBER(void, evaluate, S, int, g_node**, HXL3_evaluate_mode)
  REMEMBER(HXL3_solve_type, re_evaluate, S, int, HXL3_evaluate_mode)
  REMEMBER(HXL3_solve_type, re_evaluate, S, int, g_node**, int, HXL3_evaluate_mode)
  REMEMBER(HXL3_chirality_status, enquire_chirality, S, g_node*, int*, int*)
  REMEMBER(HXL3_chirality_status, change_chirality, S, g_node*, int*, int*)
  REMEMBER(void, reset, S)
  REMEMBER(HXL3_m_and_e_outcome, move_and_evaluate, S, int, g_node**, double (**)[4], double*,
           HXL3_move_eval_mode)
  REMEMBER(HXL3_solve_type, dynamic_evaluate, S, int, g_node**, double (*)[4], HXL3_drag_result*,
           HXL3_drag_transformation, HXL3_drag_mode, HXL3_drag_option)
  REMEMBER(HXL3_solve_type, dynamic_evaluate, S, g_node*, double*, double*, HXL3_drag_result*, HXL3_drag_mode,
           HXL3_drag_option)
  REMEMBER(HXL3_solve_type, dynamic_evaluate, S, int, g_node**, double*, double*, HXL3_drag_result*,
           HXL3_drag_mode, HXL3_drag_option)
  REMEMBER(void, undo_evaluation, S, HXL3_undo_mode)
  REMEMBER(HXL3_check_result, check, S, void*, g_node*, g_node*)
  REMEMBER(int, debug_xmit, S, const char*, int)
  REMEMBER(int, journal, S, const char*)
  REMEMBER(void, set_p3_mode, S, int)
  REMEMBER(int, old_re_evaluate, S, int)
  REMEMBER(int, old_transform_and_evaluate, S, int, g_node**, double (*)[4], HXL3_drag_mode,
           HXL3_drag_result*, HXL3_drag_transformation)
  REMEMBER(int, old_transform_and_evaluate, S, g_node*, double*, double*, HXL3_drag_mode, HXL3_drag_result*)
  REMEMBER(void, IsRedundant_, S, d_node*, int&, int&, d_node**&, int&, d_node**&)
  REMEMBER(void, GetRedundancy_, S, d_node*, int&, int&, void**&, int&, void**&)
};

}  // namespace

std::vector<std::string>& calls_of_back_end() {
  static std::vector<std::string> calls;
  return calls;
}

extern "C" void ZYRDimensionSystem3PQV_INIT() { bridge::install(); }
