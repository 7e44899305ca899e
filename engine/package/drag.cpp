// One step of a drag: the dragged elements follow the hand, and the solver moves the rest of the package.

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

// --- Traces ---

void trace(const char* text) {
  if (fichier_trace(0) != 0) fichier_trace(text, nullptr, nullptr);
}
void trace(const char* title, const HXL3_transform_3d& motion) {
  if (fichier_trace(0) == 0) return;
  double matrix[4][4];
  motion.to_4x4(matrix);
  trace_matrice(16, *matrix, title, nullptr, nullptr);
}

bool are_clashes_checked() { return TOPO != 0 && host::functions.basic_clash != nullptr; }

bool has_clash(eng_s* package, const std::vector<eng_n*>& moved, const char* text) {
  if (!are_clashes_checked() || moved.empty()) return false;
  trace(text);
  std::vector<void*> moved_objects = objects_of(moved);
  std::vector<void*> all = objects_of(elements_of(package));
  const scoped_value is_busy(package->as_package->is_busy, true);
  return host::clash(moved_objects, all, false);
}

// The motion of the hand, as the root stores it. Undoing a step also changes the accumulated motion.
class hand_motion {
 public:
  hand_motion() : root_(*REFENGINE->as_root) {}
  const HXL3_transform_3d& step() const { return root_.step; }
  HXL3_transform_3d accumulated() const { return has_matrix() ? root_.drag : HXL3_transform_3d(); }
  void undo_step() {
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

// The solver can't drag a plane to a line of sight. The plane is translated until it contains this line. When
// the line crosses the plane, the plane stays.
void convert_ray_to_translation() {
  eng_n* const dragged = NBR_ELEM_A_DRAGGER > 0 ? ELEM_A_DRAGGER[0] : nullptr;
  if (MODE_DRAG != DRAG_BY_RAY || dragged == nullptr || dragged->identify() != ZYR_PLANE) return;
  eng_pl& plane = static_cast<eng_pl&>(*dragged);
  const HXL3_vec_3d normal = read_vector(plane.normal());
  const auto& [point, direction] = RAY_POUR_DRAGGING;
  constexpr double parallel = 1e-6;  // sine between the line and the plane
  const bool is_crossed = std::abs(dot(normal, direction)) > parallel * length(direction);
  const HXL3_vec_3d offset = dot(point - read_vector(plane.base_point()), normal) * normal;
  double step[4][4];
  HXL3_transform_3d::translation_by(is_crossed ? HXL3_vec_3d{} : offset).to_4x4(step);
  REFENGINE->set_matrice_draggante(*step);
}

void move(eng_n* element, const HXL3_transform_3d& motion) {
  double matrix[4][4];
  motion.to_4x4(matrix);
  REFENGINE->new_current_transformation();
  element->maj_and_apply(matrix);
}

// For a body without constraints.
void drag_unconstrained(eng_s* package, eng_n* body, hand_motion& hand) {
  if (MODE_DRAG != DRAG_BY_MATRIX) return;
  move(body, hand.step());
  if (!has_clash(package, {body}, " ->  (la pi\350ce manipul\351e est non contrainte) analyse de clash"))
    return;  // the text is in Latin-1
  move(body, hand.step().inverse());
  trace("            et inverse m3d apres clash =", hand.step().inverse());
}

// The solver drags a body by its centre, so it needs all elements of the body. Those with constraints may all
// lie on the axis of a hinge about which the body should rotate.
g_node* add_dragged_nodes(package_solver& solver, eng_n* element) {
  if (element->identify() == ZYR_PACKAGE) {
    std::vector<eng_n*> leaves;
    add_leaves(static_cast<eng_s*>(element), leaves);
    for (eng_n* each : leaves) {
      if (!is_package(each)) solver.add_dragged_node(each);
    }
  }
  return solver.add_dragged_node(element);
}

bool is_fixed_by_host(eng_n* element) { return element != nullptr && element->is_specified_fixed() != 0; }

// Moves dragged bodies without constraints at once. Returns the nodes of the others, which the solver drags.
std::vector<g_node*> drag_or_collect_nodes(eng_s* package, hand_motion& hand) {
  std::vector<g_node*> nodes;
  for (eng_n* each : std::vector(ELEM_A_DRAGGER, ELEM_A_DRAGGER + NBR_ELEM_A_DRAGGER)) {
    if (each == nullptr) continue;
    eng_n* const member = member_of(package, each);
    eng_n* const body = member == nullptr ? each : member;
    if (is_fixed_by_host(each) || is_fixed_by_host(body)) continue;
    package_solver* const solver = package->as_package->solver.get();
    if (solver == nullptr || solver->node_of(body) == nullptr) {
      drag_unconstrained(package, body, hand);
    } else {
      nodes.push_back(add_dragged_nodes(*solver, is_package(each) ? body : each));
    }
  }
  return nodes;
}

// The elements store their motions until the step has succeeded.
void discard_motions(eng_s* package) {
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

void undo_step(eng_s* package) {
  discard_motions(package);
  const current_evaluation scope(package, current_evaluation::motions::stored);
  (*package->as_package->solver)->undo_evaluation(HXL3_UNDO_TO_PREVIOUS);
}

// Returns whether the step has succeeded. When no element can follow, the hand moves on alone; the elements
// follow again when it is back within their reach.
bool try_to_drag(eng_s* package, std::vector<g_node*>& nodes, const hand_motion& hand, HXL3_drag_mode mode) {
  ZYRDimensionSystem3& solver = *package->as_package->solver->get();
  HXL3_drag_result result = HXL3_DRAG_FAILED;
  if (const current_evaluation scope(package, current_evaluation::motions::stored);
      MODE_DRAG == DRAG_BY_MATRIX) {
    // The built-in solver adds up the steps itself.
    const HXL3_transform_3d motion = solver.solver_kind() == 1 ? hand.step() : hand.accumulated();
    double matrix[4][4];
    motion.to_4x4(matrix);
    const bool is_translation = REFENGINE->type_de_la_matrice(matrix) != 0;
    solver.dynamic_evaluate(static_cast<int>(nodes.size()), nodes.data(), matrix, &result,
                            is_translation ? HXL3_DT_TRANSLATION : HXL3_DT_GENERAL, mode, HXL3_DRAG_POSSIBLE);
  } else {
    double point[3], direction[3];
    getRAY_POUR_DRAGGING(point, direction);
    solver.dynamic_evaluate(nodes[0], point, direction, &result, mode, HXL3_DRAG_POSSIBLE);
  }
  // The solver reports every step of a part in conflict as failed, although the part follows the hand as far
  // as the other constraints allow.
  const eng_s::package_data& data = *package->as_package;
  const bool is_in_known_conflict = data.solver->is_built_in() && !data.conflicts.empty();
  // A drag by a line of sight begins where the element is, so its first step moves nothing. After an attempt
  // in maximum move, the built-in solver would go on to move everything.
  const bool begins_at_rest = MODE_DRAG == DRAG_BY_RAY && data.solver->is_built_in();
  const bool may_stay = mode == HXL3_DRAG_MAXIMUM_MOVE || begins_at_rest;
  if ((result == HXL3_DRAG_SUCCEEDED || is_in_known_conflict) &&
      (may_stay || !moved_elements(package).empty()))
    return true;
  undo_step(package);
  discard_motions(package);  // the solver has reported the motions of the undo
  return false;
}

void drag(eng_s* package, std::vector<g_node*>& nodes, hand_motion& hand) {
  trace(" ");
  trace(" ==> entree dragging avec m3d = ", hand.accumulated());
  trace("     ------------------------");
  if (!try_to_drag(package, nodes, hand, HXL3_DRAG_MINIMUM_MOVE)) {
    hand.trace_step("    drag failed avec smm, cur_matrice draggante =",
                    "            et inverse cur_matrice draggante =");
    trace("   deuxieme essai avec sm = smM");
    const bool is_solved = try_to_drag(package, nodes, hand, HXL3_DRAG_MAXIMUM_MOVE);
    if (!is_solved || moved_elements(package).empty()) {
      trace(" ->  echec definitif drag");
      hand.trace_step("     avec smm, cur_matrice draggante =", "     et inverse  cur_matrice draggante =");
      if (!is_solved) hand.undo_step();
      return;
    }
  }
  trace(" ->  succes drag");

  const std::vector<eng_n*> moved = moved_elements(package);
  apply_motions(package);
  if (has_clash(package, moved, " ->  analyse de clash")) {
    undo_step(package);
    apply_motions(package);
    hand.undo_step();
  }
  discard_motions(package);
}

}  // namespace

void check_clashes_at_start(eng_s* package) {
  if (!are_clashes_checked() || elements_of(package).empty()) return;
  trace(" ->  analyse des clashs INITIAUX");
  std::vector<void*> all = objects_of(elements_of(package));
  host::clash(all, all, true);
}

bool drag_step(eng_s* package) {
  if (MODE_DRAG == DRAG_ENDED || REFENGINE == nullptr) return false;
  invalidate_last_solve(package);
  if (!package->as_package->is_in_drag) {
    if (package->as_package->solver) update_fixed_elements(package, {PAQUET_A_FIXER});
    package->as_package->is_in_drag = true;
  }
  PAQUET_A_FIXER = package;

  convert_ray_to_translation();
  hand_motion hand;
  const scoped_value current(PAQUET_COURANT, package);
  std::vector<g_node*> nodes = drag_or_collect_nodes(package, hand);
  if (!nodes.empty()) {
    fichier_trace_hxl(package->as_package->solver->get(), '1');
    try {
      drag(package, nodes, hand);
    } catch (...) {  // only some of the elements have moved
      discard_motions(package);
      package->as_package->solver->end_drag();
      throw;
    }
    fichier_trace_hxl(package->as_package->solver->get(), '2');
  }
  MODE_DRAG = DRAG_ENDED;
  return true;
}
