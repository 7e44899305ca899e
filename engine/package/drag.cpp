// A step of a drag: the dragged elements follow the hand, and the rest of their package gives way.

#include <cmath>
#include <vector>

#include "engine/elements/element.h"
#include "engine/host/host_functions.h"
#include "engine/lists.h"
#include "engine/mathematics/matrices.h"
#include "engine/mathematics/vectors.h"
#include "engine/package/package.h"
#include "engine/package/solve.h"
#include "engine/root.h"
#include "engine/trace/trace.h"

namespace {

std::vector<void*> objects_of(const std::vector<eng_n*>& elements) {
  std::vector<void*> objects;
  for (eng_n* each : elements) objects.push_back(each->getAPP());
  return objects;
}

// --- What becomes of a step, as traces tell it ---

void trace(const char* text) {
  if (fichier_trace(0) != 0) fichier_trace(text, nullptr, nullptr);
}
void trace(const char* title, const HXL3_transform_3d& motion) {
  if (fichier_trace(0) == 0) return;
  double matrix[4][4];
  motion.to_4x4(matrix);
  trace_matrice(16, *matrix, title, nullptr, nullptr);
}

bool looks_for_clashes() { return TOPO != 0 && host::functions.basic_clash != nullptr; }

bool clashes(eng_s* package, const std::vector<eng_n*>& moved, const char* text) {
  if (!looks_for_clashes() || moved.empty()) return false;
  trace(text);
  std::vector<void*> their_objects = objects_of(moved);
  std::vector<void*> all = objects_of(elements_of(package));
  return host::clash(their_objects, all, false);
}

// The step of the hand, as the root knows it. When the step is taken back, so is the root's sum.
class hand {
 public:
  hand() : root_(*REFENGINE->as_root) {}
  const HXL3_transform_3d& step() const { return root_.step; }
  HXL3_transform_3d all_steps() const { return has_matrix() ? root_.drag : HXL3_transform_3d(); }
  void take_back() {
    if (has_matrix()) root_.drag = root_.drag * root_.step.inverse();
  }
  void trace_step(const char* title, const char* title_of_inverse) const {
    if (!has_matrix()) return;
    trace(title, root_.step);
    trace(title_of_inverse, root_.step.inverse());
  }

 private:
  static bool has_matrix() { return MODE_DRAG == DRAG_BY_MATRIX; }

  eng_a::root_data& root_;
};

// The solver takes no surface along a line of sight. A plane beside it is shifted until that lies in it.
void lead_plane_by_motion() {
  eng_n* const dragged = NBR_ELEM_A_DRAGGER > 0 ? ELEM_A_DRAGGER[0] : nullptr;
  if (MODE_DRAG != DRAG_BY_RAY || dragged == nullptr || dragged->identify() != ZYR_PLANE) return;
  eng_pl& plane = static_cast<eng_pl&>(*dragged);
  const HXL3_vec_3d normal = read_vector(plane.normal());
  const auto& [point, direction] = RAY_POUR_DRAGGING;
  constexpr double parallel = 1e-6;
  const bool is_crossed = std::abs(dot(normal, direction)) > parallel * length(direction);
  const HXL3_vec_3d way = dot(point - read_vector(plane.base_point()), normal) * normal;
  double step[4][4];
  HXL3_transform_3d::translation_by(is_crossed ? HXL3_vec_3d{} : way).to_4x4(step);
  REFENGINE->set_matrice_draggante(*step);
}

void move(eng_n* element, const HXL3_transform_3d& motion) {
  double matrix[4][4];
  motion.to_4x4(matrix);
  REFENGINE->new_current_transformation();
  element->maj_and_apply(matrix);
}

// No constraint reaches it, so it follows the hand by itself.
void drag_freely(eng_s* package, eng_n* body, hand& by) {
  if (MODE_DRAG != DRAG_BY_MATRIX) return;
  move(body, by.step());
  if (!clashes(package, {body}, " ->  (la pi\350ce manipul\351e est non contrainte) analyse de clash"))
    return;  // the text is in Latin-1
  move(body, by.step().inverse());
  trace("            et inverse m3d apres clash =", by.step().inverse());
}

// The hand takes a body by its middle, so the solver gets to know all of it: what constraints end on may lie
// on the very hinge about which it is to turn.
g_node* take_hold(package_solver& solver, eng_n* element) {
  if (element->identify() == ZYR_PACKAGE) {
    std::vector<eng_n*> leaves;
    add_leaves(static_cast<eng_s*>(element), leaves);
    for (eng_n* each : leaves) {
      if (!is_package(each)) solver.grasp(each);
    }
  }
  return solver.grasp(element);
}

bool stays(eng_n* element) { return element != nullptr && element->is_specified_fixed() != 0; }

std::vector<g_node*> dragged_nodes(eng_s* package, hand& by) {
  std::vector<g_node*> nodes;
  for (eng_n* each : std::vector(ELEM_A_DRAGGER, ELEM_A_DRAGGER + NBR_ELEM_A_DRAGGER)) {
    if (each == nullptr) continue;
    eng_n* const member = member_of(package, each);
    eng_n* const body = member == nullptr ? each : member;
    if (stays(each) || stays(body)) continue;
    package_solver* const solver = package->as_package->solver.get();
    if (solver == nullptr || solver->node_of(body) == nullptr) {
      drag_freely(package, body, by);
    } else {
      nodes.push_back(take_hold(*solver, is_package(each) ? body : each));
    }
  }
  return nodes;
}

// Their motions wait until the step has succeeded.
void forget_motions(eng_s* package) {
  for (eng_n* each : elements_of(package)) each->reset_mat_data();
}
void apply_motions(eng_s* package) {
  REFENGINE->new_current_transformation();
  for (eng_n* each : elements_of(package)) each->maj_and_apply_delayed();
}
std::vector<eng_n*> moved_elements(eng_s* package) {
  std::vector<eng_n*> moved = elements_of(package);
  std::erase_if(moved, [](eng_n* each) { return each->has_been_really_dragged() == 0; });
  return moved;
}

void undo(eng_s* package) {
  forget_motions(package);
  const current_evaluation scope(package, current_evaluation::motions::kept);
  (*package->as_package->solver)->undo_evaluation(HXL3_UNDO_TO_PREVIOUS);
}

// Answers whether anything has followed the hand. Where nothing can, the hand goes on alone: what it holds
// follows again once it has come back, or has found a way round.
bool try_to_drag(eng_s* package, std::vector<g_node*>& nodes, const hand& by, HXL3_drag_mode mode) {
  ZYRDimensionSystem3& solver = *package->as_package->solver->get();
  HXL3_drag_result result = HXL3_DRAG_FAILED;
  if (const current_evaluation scope(package, current_evaluation::motions::kept);
      MODE_DRAG == DRAG_BY_MATRIX) {
    // The built-in solver adds up the steps itself.
    const HXL3_transform_3d motion = solver.solver_kind() == 1 ? by.step() : by.all_steps();
    double matrix[4][4];
    motion.to_4x4(matrix);
    const bool shifts = REFENGINE->type_de_la_matrice(matrix) != 0;
    solver.dynamic_evaluate(static_cast<int>(nodes.size()), nodes.data(), matrix, &result,
                            shifts ? HXL3_DT_TRANSLATION : HXL3_DT_GENERAL, mode, HXL3_DRAG_POSSIBLE);
  } else {
    double point[3], direction[3];
    getRAY_POUR_DRAGGING(point, direction);
    solver.dynamic_evaluate(nodes[0], point, direction, &result, mode, HXL3_DRAG_POSSIBLE);
  }
  // What takes part in a contradiction goes with the hand as far as the rest allows, but the solver calls
  // each of its steps a failure.
  const eng_s::package_data& its = *package->as_package;
  const bool is_known = its.solver->is_built_in() && !its.contradicting.empty();
  const bool may_stand_still = mode == HXL3_DRAG_MAXIMUM_MOVE;  // nobody tries again
  if ((result == HXL3_DRAG_SUCCEEDED || is_known) && (may_stand_still || !moved_elements(package).empty()))
    return true;
  undo(package);
  forget_motions(package);  // the solver has told of going back where nothing had moved
  return false;
}

void drag(eng_s* package, std::vector<g_node*>& nodes, hand& by) {
  trace(" ");
  trace(" ==> entree dragging avec m3d = ", by.all_steps());
  trace("     ------------------------");
  if (!try_to_drag(package, nodes, by, HXL3_DRAG_MINIMUM_MOVE)) {
    by.trace_step("    drag failed avec smm, cur_matrice draggante =",
                  "            et inverse cur_matrice draggante =");
    trace("   deuxieme essai avec sm = smM");
    const bool is_solved = try_to_drag(package, nodes, by, HXL3_DRAG_MAXIMUM_MOVE);
    if (!is_solved || moved_elements(package).empty()) {
      trace(" ->  echec definitif drag");
      by.trace_step("     avec smm, cur_matrice draggante =", "     et inverse  cur_matrice draggante =");
      if (!is_solved) by.take_back();
      return;
    }
  }
  trace(" ->  succes drag");

  const std::vector<eng_n*> moved = moved_elements(package);
  apply_motions(package);
  if (clashes(package, moved, " ->  analyse de clash")) {
    undo(package);
    apply_motions(package);
    by.take_back();
  }
  forget_motions(package);
}

}  // namespace

void look_for_clashes_at_start(eng_s* package) {
  if (!looks_for_clashes() || elements_of(package).empty()) return;
  trace(" ->  analyse des clashs INITIAUX");
  std::vector<void*> all = objects_of(elements_of(package));
  host::clash(all, all, true);
}

bool drag_step(eng_s* package) {
  if (MODE_DRAG == DRAG_ENDED || REFENGINE == nullptr) return false;
  note_moved_otherwise(package);
  if (!package->as_package->is_in_drag) {
    if (package->as_package->solver) hold_what_stays(package, {PAQUET_A_FIXER});
    package->as_package->is_in_drag = true;
  }
  PAQUET_A_FIXER = package;

  lead_plane_by_motion();
  hand by;
  const scoped_value current(PAQUET_COURANT, package);
  std::vector<g_node*> nodes = dragged_nodes(package, by);
  if (!nodes.empty()) {
    fichier_trace_hxl(package->as_package->solver->get(), '1');
    try {
      drag(package, nodes, by);
    } catch (...) {  // the host hasn't moved all that the solver has
      forget_motions(package);
      package->as_package->solver->let_go();
      throw;
    }
    fichier_trace_hxl(package->as_package->solver->get(), '2');
  }
  MODE_DRAG = DRAG_ENDED;
  return true;
}
