#include "engine/package/package_solver.h"

#include <unordered_set>
#include <utility>

#include "engine/constraints/constraint.h"
#include "engine/constraints/constraint_type.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/host/settings.h"
#include "engine/lists.h"
#include "engine/mathematics/matrices.h"
#include "engine/package/package.h"
#include "engine/root.h"
#include "engine/trace/trace.h"

namespace {

solver_choice choice_for(int& version) {
  if (SOLVER_FORCED != nullptr) {
    const bool is_built_in = *SOLVER_FORCED == '0';
    version = is_built_in ? 1 : 2;
    return is_built_in ? solver_choice::built_in : solver_choice::back_end;
  }
  return version < 2 ? solver_choice::back_end_if_available : solver_choice::back_end;
}

eng_n* fixed_by(eng_c& constraint) {
  ZYR_type_cst type;
  eng_n *element, *none;
  constraint.lread(type, element, none);
  return element;
}

bool is_dimension(eng_c& constraint) { return constraint.non_de_type_fixe() != 0; }

std::vector<eng_n*> ends_of(eng_c& constraint) {
  const auto& dimension = *static_cast<eng_d&>(constraint).as_dimension;
  if (dimension.first == nullptr || dimension.second == nullptr) return {};
  return {dimension.first, dimension.second};
}

void trace_node(const char* text, void* object, void* node) {
  fichier_trace_hist(text, object, node, nullptr, nullptr);
}

// With numbers for all objects, each change of the model can be followed.
template <class... Items>
void trace_change(const char* text, const Items&... items) {
  if (NNF == nullptr || fichier_trace(-1) == 0) return;
  std::ofstream out = open_trace();
  out << text;
  ((out << "   " << items), ...);
  out << "   \n";
}

}  // namespace

eng_n* body_of(eng_s* package, eng_n* element) {
  if (is_package(element)) return nullptr;
  eng_n* const member = member_of(package, element);
  eng_n* const body = member != nullptr ? member : whole(element);
  return body == element ? nullptr : body;
}

std::vector<eng_n*> bodies_at(eng_s* package, eng_c* constraint) {
  std::vector<eng_n*> bodies =
      is_dimension(*constraint) ? ends_of(*constraint) : std::vector{fixed_by(*constraint)};
  for (eng_n*& each : bodies)
    if (eng_n* const body = body_of(package, each)) each = body;
  return bodies;
}

// --- Life ---

package_solver::package_solver(eng_s& package) : package_(package) {
  const solver_choice choice = choice_for(package.as_package->version);
  solver_ = new_solver(nullptr, tolerances().linear, tolerances().size, choice);
  solver_->set_option(HXL3_OP_STATUS_240);
  trace_node("hxl3d : creation _dsp    :", solver_.get(), nullptr);
  if (TRACE_LOG_SOLVER != nullptr && fichier_trace(-1) != 0)
    open_trace() << (is_built_in() ? "use_HXL_solver\n" : "use_PQV_solver\n");
  const bool journals = has_text(TRACE_HXL) && TRACE_HXL[1] != '0';
  if (journals) solver_->journal("hxl3.jou");
}

package_solver::~package_solver() {
  if (DSP_COURANT == solver_.get()) DSP_COURANT = nullptr;
  for (const auto& [element, its] : entries_) remove_last(element->as_element->solvers, this);
  for (eng_c* each : constraints_of(&package_)) {
    each->as_constraint->has_entered = each->as_constraint->is_active = false;
    each->as_constraint->node = nullptr;
  }
  entries_.clear();
  trace_node("hxl3d : erase _dsp    :", solver_.get(), nullptr);
}

// --- Nodes of elements ---

bool package_solver::older::operator()(const eng_n* a, const eng_n* b) const {
  return a->as_element->creation_number < b->as_element->creation_number;
}

package_solver::entry& package_solver::use(eng_n* element) {
  const auto [found, is_new] = entries_.try_emplace(element);
  entry& its = found->second;
  ++its.users;
  if (!is_new) return its;
  element->as_element->solvers.push_back(this);
  its.node = solver_->add_g(element, element->as_element->creation_number);
  trace_change("add_g    :ag, num, this :", element, element->getMAXn(), its.node);
  trace_node(
      is_package(element) ? "hxl3d add_g    set   : eng_s / g :" : "hxl3d add_g act_in_d : eng_n / g1:",
      element, its.node);
  put_into_body(element, its);
  return its;
}

void package_solver::put_into_body(eng_n* element, entry& its) {
  eng_n* const body = body_of(&package_, element);
  if (body == its.body) return;
  its.body = body;
  solver_->move_to_set(its.node, body == nullptr ? nullptr : need_node(body));
}

void package_solver::update_bodies() {
  std::vector<std::pair<eng_n*, entry*>> all;  // bodies may be added meanwhile
  for (auto& [element, its] : entries_) {
    if (body_of(&package_, element) != its.body) all.emplace_back(element, &its);
  }
  for (const auto& [element, its] : all) put_into_body(element, *its);
}

void package_solver::release(eng_n* element) {
  const auto found = entries_.find(element);
  if (found != entries_.end() && --found->second.users == 0) erase(element);
}

void package_solver::erase(eng_n* element) {
  const auto found = entries_.find(element);
  const entry its = found->second;
  entries_.erase(found);
  grasped_.erase(element);
  motions_.erase(element);
  remove_last(element->as_element->solvers, this);
  trace_node("hxl3d : erase g1     :", its.node, nullptr);
  trace_change("erase_g  :gn :", its.node);
  solver_->erase(its.node);
}

void package_solver::forget(eng_n* element) {
  if (!entries_.contains(element)) return;
  for (auto& [member, its] : entries_) {
    if (its.body != element) continue;
    solver_->move_to_set(its.node, nullptr);
    its.body = nullptr;
  }
  for (eng_c* each : std::vector(element->as_element->constraints)) {
    if (each->inpaq() == &package_) leave(*each);
  }
  if (entries_.contains(element)) erase(element);
}

g_node* package_solver::node_of(eng_n* element) const {
  const auto found = entries_.find(element);
  return found == entries_.end() ? nullptr : found->second.node;
}

g_node* package_solver::need_node(eng_n* element) {
  const auto found = entries_.find(element);
  if (found != entries_.end() && found->second.is_kept) return found->second.node;
  entry& its = use(element);
  its.is_kept = true;
  return its.node;
}

g_node* package_solver::grasp(eng_n* element) {
  return grasped_.insert(element).second ? use(element).node : node_of(element);
}
void package_solver::let_go() {
  solver_->end_drag();
  for (eng_n* each : std::exchange(grasped_, {})) release(each);
}

// --- Staying in place ---

void package_solver::hold(eng_n* element, bool is_held) {
  const auto found = entries_.find(element);
  if (found != entries_.end()) hold(found->second, is_held);
}
void package_solver::hold(entry& its, bool is_held) {
  if (its.is_held == is_held) return;
  its.is_held = is_held;
  solver_->fix(its.node);
  trace_node("hxl3d : switch fix dans HXL  g_p :", its.node, nullptr);
}

void package_solver::hold_only(const std::vector<eng_n*>& elements) {
  const std::unordered_set<eng_n*> held(elements.begin(), elements.end());
  for (auto& [element, its] : entries_) hold(its, held.contains(element));
}

bool package_solver::holds(eng_n* element) const {
  const auto found = entries_.find(element);
  return found != entries_.end() && found->second.is_held;
}

// --- What moves below ---

void package_solver::note_motion(eng_n* element, double (*matrix)[4]) {
  const bool is_below = element != &package_;
  if (is_below && (PAQUET_COURANT == nullptr || package_.est_un_ancetre_de(PAQUET_COURANT) == 0)) return;
  const auto [found, is_first] = motions_.try_emplace(element);
  double* const noted = found->second.data();
  const HXL3_transform_3d motion = read_motion(*matrix);
  write_motion(is_first ? motion : motion * read_motion(noted), noted);
  if (is_below) package_.setuptodate(0);
}
const double* package_solver::motion_of(eng_n* element) const {
  const auto found = motions_.find(element);
  return found == motions_.end() ? nullptr : found->second.data();
}

// --- Constraints ---

void package_solver::enter(eng_c& constraint) {
  if (constraint.as_constraint->has_entered) return;
  constraint.as_constraint->has_entered = true;
  if (!is_dimension(constraint)) return;
  // In the order in which their bodies were made: it mustn't matter which was picked first.
  std::vector<eng_n*> ends = ends_of(constraint);
  std::ranges::sort(ends, {}, [this](eng_n* end) {
    eng_n* const body = body_of(&package_, end);
    return (body != nullptr ? body : end)->as_element->creation_number;
  });
  for (eng_n* end : ends) use(end);
}

void package_solver::activate(eng_c& constraint) {
  auto& its = *constraint.as_constraint;
  if (its.is_active || its.is_released) return;
  const bool is_fix = !is_dimension(constraint);
  const auto ends = is_fix ? std::vector{fixed_by(constraint)} : ends_of(constraint);
  if (ends.empty()) return;
  its.is_active = true;
  if (is_fix) return hold(ends[0], true);
  if (eng_ln* const hinge = static_cast<eng_d&>(constraint).get_hinge()) need_node(hinge);
  has_evaluated_values &= !constraint_type::of(constraint.type_viewforhxl()).has_value;
  its.node = solver_->add_d(&constraint, node_of(ends[0]), node_of(ends[1]));
  trace_change("add_dim   :ad, num, gn1,gn2, this :", &constraint, constraint.getid(), node_of(ends[0]),
               node_of(ends[1]), "    ", its.node);
  fichier_trace_hist("hxl3d add_d act_in_d : eng_d / _d , g1, g2 ", &constraint, its.node, node_of(ends[0]),
                     node_of(ends[1]));
}

void package_solver::deactivate(eng_c& constraint) {
  auto& its = *constraint.as_constraint;
  if (!its.is_active) return;
  its.is_active = false;
  if (!is_dimension(constraint)) return hold(fixed_by(constraint), false);
  if (its.node == nullptr) return;
  trace_node("hxl3d : erase _d     :", its.node, nullptr);
  trace_change("erase_dim:dn :", its.node);
  solver_->erase(std::exchange(its.node, nullptr));
}

void package_solver::leave(eng_c& constraint) {
  deactivate(constraint);
  if (!std::exchange(constraint.as_constraint->has_entered, false) || !is_dimension(constraint)) return;
  for (eng_n* end : ends_of(constraint)) release(end);
}

void package_solver::enter_or_leave(eng_c& constraint, bool enters, bool is_whole) {
  if (enters) {
    enter(constraint);
    if (is_whole) activate(constraint);
  } else if (is_whole) {
    leave(constraint);
  } else {
    deactivate(constraint);
  }
}
