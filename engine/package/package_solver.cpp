/*
 * Keeps the model that a solver holds for one package in step with its elements and constraints.
 * Changes of constraints arrive in update: attaching gives the ends of a dimension their nodes,
 * activating enters the dimension between them or fixes an element, and removal goes the opposite
 * way. Nodes are counted by their users, which are attached dimensions, a drag and a lasting
 * requirement; the last one to leave erases the node. Each node also sits in the set of the body
 * its element belongs to, and entries_ records both sides of that link. Motions are collected
 * separately for each element.
 */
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

// A forced solver is also written back to the version of the package. Otherwise any version below
// 2, such as the initial -1, accepts the built-in solver when there is no back end.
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
  // A fix constraint holds one element, so the second one read is dropped.
  return element;
}

bool is_dimension(eng_c& constraint) { return constraint.non_de_type_fixe() != 0; }

std::vector<eng_n*> ends_of(eng_c& constraint) {
  const auto& dimension = *static_cast<eng_d&>(constraint).as_dimension;
  // A dimension with a missing end yields no ends at all. Callers can thus rely on getting either
  // two or none, and activate leaves such a dimension alone.
  if (dimension.first == nullptr || dimension.second == nullptr) return {};
  return {dimension.first, dimension.second};
}

void trace_node(const char* text, void* object, void* node) {
  fichier_trace_hist(text, object, node, nullptr, nullptr);
}

// With numbered objects (NNF), traces show every change of the model.
template <class... Items>
void trace_change(const char* text, const Items&... items) {
  if (NNF == nullptr || fichier_trace(-1) == 0) return;
  std::ofstream out = open_trace();
  out << text;
  ((out << "   " << items), ...);
  out << "   \n";
}

}  // namespace

// Prefers the member of the package that holds the element, then its composite. Packages have no
// body, nor has an element that would be its own; otherwise its node would be put into its own
// set.
eng_n* body_of(eng_s* package, eng_n* element) {
  if (is_package(element)) return nullptr;
  eng_n* const member = member_of(package, element);
  eng_n* const body = member != nullptr ? member : composite_of(element);
  return body == element ? nullptr : body;
}

std::vector<eng_n*> bodies_at(eng_s* package, eng_c* constraint) {
  std::vector<eng_n*> bodies =
      is_dimension(*constraint) ? ends_of(*constraint) : std::vector{fixed_by(*constraint)};
  for (eng_n*& each : bodies)
    if (eng_n* const body = body_of(package, each)) each = body;
  return bodies;
}

// --- Construction and destruction ---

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
  // The current solver must not point to one that is gone.
  if (DSP_COURANT == solver_.get()) DSP_COURANT = nullptr;
  for (const auto& [element, entry] : entries_) remove_last(element->as_element->solvers, this);
  // With the flags cleared, the constraints can be attached to a new solver; attach would skip
  // them otherwise.
  for (eng_c* each : constraints_of(&package_)) {
    each->as_constraint->is_attached = each->as_constraint->is_active = false;
    each->as_constraint->node = nullptr;
  }
  entries_.clear();
  trace_node("hxl3d : erase _dsp    :", solver_.get(), nullptr);
}

// --- Nodes of elements ---

bool package_solver::older::operator()(const eng_n* a, const eng_n* b) const {
  // Elements with the same creation number are equal in this order, so a container sorted by it
  // would keep only one of them.
  return a->as_element->creation_number < b->as_element->creation_number;
}

// The first user creates the node, later ones are only counted. Each call must be matched by a
// remove_user, unless the element is removed as a whole.
package_solver::node_entry& package_solver::add_user(eng_n* element) {
  const auto [found, is_new] = entries_.try_emplace(element);
  node_entry& entry = found->second;
  ++entry.n_users;
  if (!is_new) return entry;
  element->as_element->solvers.push_back(this);
  entry.node = solver_->add_g(element, element->as_element->creation_number);
  trace_change("add_g    :ag, num, this :", element, element->getMAXn(), entry.node);
  trace_node(
      is_package(element) ? "hxl3d add_g    set   : eng_s / g :" : "hxl3d add_g act_in_d : eng_n / g1:",
      element, entry.node);
  // This may add an entry for the body while entry is still in use, so references into entries_
  // must survive insertions.
  update_body(element, entry);
  return entry;
}

void package_solver::update_body(eng_n* element, node_entry& entry) {
  eng_n* const body = body_of(&package_, element);
  if (body == entry.body) return;
  // The old body is found through entry.body, so the element leaves its members before the field
  // changes.
  if (entry.body != nullptr) remove_last(entries_.at(entry.body).members, element);
  entry.body = body;
  // Requiring the node of the body also creates its entry, on which the lookup in the next line
  // relies. That node stays when its last member leaves.
  solver_->move_to_set(entry.node, body == nullptr ? nullptr : require_node(body));
  if (body != nullptr) entries_.at(body).members.push_back(element);
}

void package_solver::update_bodies() {
  std::vector<std::pair<eng_n*, node_entry*>> changed;  // updating them may add entries
  for (auto& [element, entry] : entries_) {
    if (body_of(&package_, element) != entry.body) changed.emplace_back(element, &entry);
  }
  // The bodies are compared again in there, so an entry that has been settled in the meantime is
  // passed over.
  for (const auto& [element, entry] : changed) update_body(element, *entry);
}

void package_solver::remove_user(eng_n* element) {
  const auto found = entries_.find(element);
  if (found != entries_.end() && --found->second.n_users == 0) erase(element);
}

// The element must have an entry. Its content is moved out first, since the node and the body are
// still needed after the entry is gone.
void package_solver::erase(eng_n* element) {
  const auto found = entries_.find(element);
  const node_entry entry = std::move(found->second);
  entries_.erase(found);
  if (entry.body != nullptr) remove_last(entries_.at(entry.body).members, element);
  dragged_.erase(element);
  motions_.erase(element);
  remove_last(element->as_element->solvers, this);
  trace_node("hxl3d : erase g1     :", entry.node, nullptr);
  trace_change("erase_g  :gn :", entry.node);
  solver_->erase(entry.node);
}

// Removes the node whoever still uses it. Members and constraints are released first, so nothing
// in the tables refers to it at the end.
void package_solver::remove(eng_n* element) {
  const auto found = entries_.find(element);
  if (found == entries_.end()) return;
  for (eng_n* member : std::exchange(found->second.members, {})) {
    node_entry& entry = entries_.at(member);
    solver_->move_to_set(entry.node, nullptr);
    // A member that still named this body would make a later lookup with at throw, once the entry
    // is erased.
    entry.body = nullptr;
  }
  for (eng_c* each : std::vector(element->as_element->constraints)) {
    if (each->inpaq() == &package_) detach(*each);
  }
  // Detaching the last dimension may have erased the entry already, which makes the iterator from
  // above unusable. An entry held by a drag or a requirement is still there.
  if (entries_.contains(element)) erase(element);
}

g_node* package_solver::node_of(eng_n* element) const {
  const auto found = entries_.find(element);
  return found == entries_.end() ? nullptr : found->second.node;
}

// The requirement counts as a single user however often it is asked for, so the node outlasts its
// dimensions until remove.
g_node* package_solver::require_node(eng_n* element) {
  const auto found = entries_.find(element);
  if (found != entries_.end() && found->second.is_required) return found->second.node;
  node_entry& entry = add_user(element);
  entry.is_required = true;
  return entry.node;
}

g_node* package_solver::add_dragged_node(eng_n* element) {
  // An element counts as one user for the whole drag, even when it is added again.
  return dragged_.insert(element).second ? add_user(element).node : node_of(element);
}
void package_solver::end_drag() {
  solver_->end_drag();
  // The set is emptied before the loop, because removing the last user also erases the element
  // from dragged_.
  for (eng_n* each : std::exchange(dragged_, {})) remove_user(each);
}

// --- Fixed elements ---

void package_solver::set_fixed(eng_n* element, bool is_fixed) {
  const auto found = entries_.find(element);
  if (found != entries_.end()) set_fixed(found->second, is_fixed);
}
void package_solver::set_fixed(node_entry& entry, bool is_fixed) {
  // The solver is given only the node and not the wanted state, so it must be called just when the
  // state changes.
  if (entry.is_fixed == is_fixed) return;
  entry.is_fixed = is_fixed;
  solver_->fix(entry.node);
  trace_node("hxl3d : switch fix dans HXL  g_p :", entry.node, nullptr);
}

// Frees every known element that isn't in the list. Listed elements without a node are passed
// over.
void package_solver::fix_only(const std::vector<eng_n*>& elements) {
  const std::unordered_set<eng_n*> fixed(elements.begin(), elements.end());
  for (auto& [element, entry] : entries_) set_fixed(entry, fixed.contains(element));
}

bool package_solver::is_fixed(eng_n* element) const {
  const auto found = entries_.find(element);
  return found != entries_.end() && found->second.is_fixed;
}

// --- Motions since the last evaluation ---

void package_solver::record_motion(eng_n* element, double (*matrix)[4]) {
  const bool is_below = element != &package_;
  // A motion of an element counts only while a package below this one is being evaluated. The
  // motion of the package itself is always recorded.
  if (is_below && (PAQUET_COURANT == nullptr || package_.est_un_ancetre_de(PAQUET_COURANT) == 0)) return;
  const auto [found, is_first] = motions_.try_emplace(element);
  double* const recorded = found->second.data();
  const HXL3_transform_3d motion = read_motion(*matrix);
  // Successive motions are merged into one, the latest on the left: M1 followed by M2 leaves M2 *
  // M1.
  write_motion(is_first ? motion : motion * read_motion(recorded), recorded);
  if (is_below) package_.setuptodate(0);
}
const double* package_solver::motion_of(eng_n* element) const {
  const auto found = motions_.find(element);
  return found == motions_.end() ? nullptr : found->second.data();
}

// --- Constraints ---

void package_solver::attach(eng_c& constraint) {
  // The flag keeps the ends from being counted twice when a constraint is added again.
  if (constraint.as_constraint->is_attached) return;
  constraint.as_constraint->is_attached = true;
  // A fix constraint counts as no user: it only marks an element that has a node for another
  // reason.
  if (!is_dimension(constraint)) return;
  // In the order in which their bodies were created: the result must not depend on the order of the ends.
  std::vector<eng_n*> ends = ends_of(constraint);
  // An end with a body is ranked by the number of the body. End 9 in body 2 comes before end 5
  // without a body.
  std::ranges::sort(ends, {}, [this](eng_n* end) {
    eng_n* const body = body_of(&package_, end);
    return (body != nullptr ? body : end)->as_element->creation_number;
  });
  for (eng_n* end : ends) add_user(end);
}

void package_solver::activate(eng_c& constraint) {
  eng_c::constraint_data& data = *constraint.as_constraint;
  if (data.is_active || data.is_released) return;
  const bool is_fix = !is_dimension(constraint);
  const auto ends = is_fix ? std::vector{fixed_by(constraint)} : ends_of(constraint);
  // The constraint stays inactive here, so it can be activated later, once both ends are set.
  if (ends.empty()) return;
  data.is_active = true;
  if (is_fix) return set_fixed(ends[0], true);
  // The hinge is not one of the counted ends, so its node is required separately.
  if (eng_ln* const hinge = static_cast<eng_d&>(constraint).get_hinge()) require_node(hinge);
  // A dimension with a value switches the flag off; one without a value leaves it as it is.
  has_evaluated_values &= !constraint_type::of(constraint.type_viewforhxl()).has_value;
  // Both ends have their nodes from attach, which must have run before.
  data.node = solver_->add_d(&constraint, node_of(ends[0]), node_of(ends[1]));
  trace_change("add_dim   :ad, num, gn1,gn2, this :", &constraint, constraint.getid(), node_of(ends[0]),
               node_of(ends[1]), "    ", data.node);
  fichier_trace_hist("hxl3d add_d act_in_d : eng_d / _d , g1, g2 ", &constraint, data.node, node_of(ends[0]),
                     node_of(ends[1]));
}

void package_solver::deactivate(eng_c& constraint) {
  eng_c::constraint_data& data = *constraint.as_constraint;
  if (!data.is_active) return;
  data.is_active = false;
  if (!is_dimension(constraint)) return set_fixed(fixed_by(constraint), false);
  if (data.node == nullptr) return;
  trace_node("hxl3d : erase _d     :", data.node, nullptr);
  trace_change("erase_dim:dn :", data.node);
  solver_->erase(std::exchange(data.node, nullptr));
}

void package_solver::detach(eng_c& constraint) {
  // The dimension has to leave the solver first, since removing the users may erase the nodes it
  // ends on.
  deactivate(constraint);
  // The flag is cleared in the same step, so the users are given back only once.
  if (!std::exchange(constraint.as_constraint->is_attached, false) || !is_dimension(constraint)) return;
  for (eng_n* end : ends_of(constraint)) remove_user(end);
}

void package_solver::update(eng_c& constraint, bool is_added, bool with_dimension) {
  if (is_added) {
    attach(constraint);
    if (with_dimension) activate(constraint);
  } else if (with_dimension) {
    detach(constraint);
  } else {
    // The ends keep their nodes, so the dimension can be activated again in a later step.
    deactivate(constraint);
  }
}
