// Constraints in the solver of their package.

#include <algorithm>

#include "engine/cones/cone.h"
#include "engine/constraints/constraint.h"
#include "engine/constraints/constraint_type.h"
#include "engine/elements/element.h"
#include "engine/host/engine_values.h"
#include "engine/package/package.h"
#include "engine/trace/trace.h"

namespace {

// Null while the constraint is in no package, so node_of, update_in_solver and get_status test the
// result before using it.
package_solver* solver_of(eng_c* constraint) {
  eng_s* const package = constraint->inpaq();
  return package == nullptr ? nullptr : package->as_package->solver.get();
}
// Null unless the constraint is marked as attached. Clearing is_attached in resetnoeud is
// therefore enough to make its ends appear without nodes; the solver isn't asked.
g_node* node_of(eng_c* constraint, eng_n* element) {
  package_solver* const solver = solver_of(constraint);
  return solver == nullptr || element == nullptr || !constraint->as_constraint->is_attached
             ? nullptr
             : solver->node_of(element);
}

void update_in_solver(eng_c* constraint, int mode, bool with_dimension) {
  if (package_solver* const solver = solver_of(constraint))
    solver->update(*constraint, mode == 1, with_dimension);
}

}  // namespace

// For a dimension, user(3, ...) exchanges an axis or centre for its cylinder or sphere, unless the
// dimension refers to the axis or centre itself. A fix fills only the first end.
constraint_ends selected_ends(eng_c* constraint) {
  if (constraint->non_de_type_fixe() == 0) {
    eng_n* const fixed = constraint->as_constraint->fixed;
    return {fixed == nullptr ? nullptr : round_surface_of(fixed), nullptr};
  }
  eng_d* const dimension = static_cast<eng_d*>(constraint);
  eng_n *const first = dimension->as_dimension->first, *const second = dimension->as_dimension->second;
  // A single missing end empties the whole pair.
  if (first == nullptr || second == nullptr) return {};
  return {first->user(3, dimension), second->user(3, dimension)};
}

// --- Fix constraints ---

void eng_f::noeuds(d_node*& node, eng_n*& first, eng_n*& second, g_node*& first_node, g_node*& second_node) {
  node = nullptr;
  second_node = nullptr;
  first = selected_ends(this).first;
  second = nullptr;
  first_node = node_of(this, first);
}
g_node* eng_f::reference_activement(eng_n* element) {
  return element == as_constraint->fixed ? node_of(this, element) : nullptr;
}
void eng_f::resetnoeud(int) { as_constraint->is_attached = false; }
void eng_f::active_in_HXL(int mode, void*, g_node*, g_node*, int with_dimension) {
  update_in_solver(this, mode, with_dimension != 0);
}

// --- Dimensions ---

void eng_d::noeuds(d_node*& node, eng_n*& first, eng_n*& second, g_node*& first_node, g_node*& second_node) {
  // The dimension's own node is handed out even while it is detached, whereas node_of then gives
  // null for both ends.
  node = as_constraint->node;
  const constraint_ends ends = selected_ends(this);
  first = ends.first;
  second = ends.second;
  first_node = node_of(this, first);
  second_node = node_of(this, second);
}
// The element may be the cylinder or sphere of an end.
g_node* eng_d::reference_activement(eng_n* element) {
  // Whichever of the two matches, the node is that of user(3, this), the same one that noeuds
  // gives.
  for (eng_n* end : {as_dimension->first, as_dimension->second})
    if (end != nullptr && element != nullptr && (end == element || end->user(3, this) == element))
      return node_of(this, end->user(3, this));
  return nullptr;
}
// The two states are independent: 3 drops the dimension's node and leaves the ends attached, any
// other value detaches the ends and keeps the node.
void eng_d::resetnoeud(int which) {
  if (which == 3)
    as_constraint->node = nullptr;
  else
    as_constraint->is_attached = false;
}
void eng_d::active_in_HXL(int mode, void*, g_node*, g_node*, int with_dimension) {
  update_in_solver(this, mode, with_dimension != 0);
}

ZYR_dim_status eng_d::get_status() {
  package_solver* const solver = solver_of(this);
  d_node* const node = as_constraint->node;
  if (solver == nullptr || node == nullptr) return ZYR_NOTHING_TO_REPORT;
  switch ((*solver)->status(node)) {
    case HXL3_D_OVER_DEFINED: return ZYR_OVER_DEFINED;
    case HXL3_D_NOT_CONSISTENT: return ZYR_NOT_CONSISTENT;
    case HXL3_D_NOT_CHANGED: return ZYR_NOT_CHANGED;
    // Any further status of the solver counts as nothing to report.
    default: return ZYR_NOTHING_TO_REPORT;
  }
}

// --- Its kind ---

// The user's kind, if it can be measured. Contacts of cones and circles are split into simpler constraints.
ZYR_type_cst eng_d::UTexceptCone() {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return ZYR_NO_CONSTRAINT;
  const ZYR_type_elem a = composite_of(first)->identify(), b = composite_of(second)->identify();
  if (a == ZYR_CONE || a == ZYR_CIRCLE || b == ZYR_CIRCLE) return type();
  // Not symmetric: a cone as first end has already returned type(), while with a cone as second
  // end the user's kind still holds if one of the ends is round.
  if (b != ZYR_CONE || is_round(first->user(3, this)) || is_round(second->user(3, this)))
    return get_UserType();
  return type();
}

// Unless the solver handles cylinders and spheres, it receives their axes and centres, and a contact is a
// distance.
ZYR_type_cst eng_d::type_viewforhxl() {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return type();
  eng_n *const a = round_surface_of(first), *const b = round_surface_of(second);
  const auto is_hidden = [this](eng_n* element) {
    return element->is_a_eng_cd() != 0 && static_cast<eng_cd*>(element)->is_hidden(this) != 0;
  };
  if (is_hidden(a) || is_hidden(b)) return type();
  if (USE_CYL_AND_SPH_OF_HXL != 0) return UTexceptCone();
  if (type() == ZYR_COINCIDENCE && is_round(a) && is_round(b)) return type();  // coaxial or concentric
  const bool touches = type() == ZYR_TANGENCY || type() == ZYR_COINCIDENCE;
  // A point on a cylinder of radius 5 becomes a distance, because the solver receives the axis,
  // which is 5 away. Two coinciding round surfaces have returned above, since their axes or
  // centres coincide as well.
  return touches && (is_round(a) || is_round(b)) ? ZYR_DISTANCE : type();
}

// --- Copies of cones ---

void eng_d::refresh(int full) {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return;
  eng_n *const a = composite_of(first), *const b = composite_of(second);
  // The order counts: a cone followed by a sphere always returns early below, a sphere followed by
  // a cone only for a tangency.
  const auto are = [a, b](ZYR_type_elem x, ZYR_type_elem y) {
    return a->identify() == x && b->identify() == y;
  };
  const auto is_any = [a, b](ZYR_type_elem x) { return a->identify() == x || b->identify() == x; };
  const bool touches = get_UserType() == ZYR_TANGENCY;
  // These constraints only need the apex and axis.
  if (!is_any(ZYR_CONE) || is_any(ZYR_CIRCLE) || are(ZYR_CONE, ZYR_SPHERE) ||
      (are(ZYR_SPHERE, ZYR_CONE) && touches) ||
      (are(ZYR_CONE, ZYR_CONE) && (touches || get_UserType() == ZYR_COINCIDENCE)))
    return;
  if (de_type_extradimcone() != 0) {
    // Only the leader passes the call on, so the members of a group don't each refresh the
    // original again. The leader then goes on to update its own copies.
    if (get_duplique() == nullptr || is_leader() == 0) return;
    get_duplique()->refresh(full);
  }

  // Stays 0 unless a full refresh is wanted. This also avoids get_aligned, which may have to ask
  // the host.
  const int alignment =
      full != 0 && (has_an_alignment() != 0 || has_an_orientation() != 0) ? int{get_aligned()} : 0;
  for (eng_n* each : {get_extracone1(), get_extracone2()}) {
    extracone* const copy = static_cast<extracone*>(each);
    eng_cn* const source = copy == nullptr ? nullptr : copy->get_source_cone();
    if (source == nullptr) continue;
    double tangent[6] = {}, meridian[6] = {}, generator[6] = {};
    // Each copy is built from its source cone and the element at the opposite end, so two cones
    // serve as each other's partner. A negative value, such as -1, is raised to 0.
    construct_for(get_UserType(), source, source == a ? b : a, alignment, std::max(value(), 0.0), tangent,
                  meridian, generator);
    copy->update_construction_elements(tangent, meridian, generator);
  }
}

// --- Its kind in traces ---

void eng_d::type_for_trace(char* text, ZYR_type_cst& type_shown) {
  eng_n *const first = as_dimension->first, *const second = as_dimension->second;
  if (first == nullptr || second == nullptr) return;
  // Writes a blank to text[2] and the terminating zero to text[3], so the buffer needs at least
  // four characters. The name goes in front without a terminator of its own, and a digit may later
  // replace the blank.
  std::copy_n(" ", 2, text + 2);
  eng_d* const original = get_duplique();
  type_shown = shows_parts()                 ? type()
               : de_type_extradimcone() == 0 ? get_UserType()
               : original == nullptr         ? ZYR_NO_CONSTRAINT
                                             : original->get_UserType();
  const ZYR_type_elem a = round_surface_of(first)->identify(), b = round_surface_of(second)->identify();
  const bool is_line_on_cylinder =
      (a == ZYR_LINE && b == ZYR_CYLINDER) || (a == ZYR_CYLINDER && b == ZYR_LINE);
  if (getZYRI() == nullptr && type() == ZYR_PARALLELISM && is_line_on_cylinder) {
    type_shown = ZYR_NO_CONSTRAINT;
    return;
  }
  const std::string_view name = constraint_type::of(type_shown).name;
  std::ranges::copy(name, text);
  if (type_shown != ZYR_TANGENCY) return;
  eng_d* third = nullptr;
  eng_d* const sister = get_sister(third);
  const ZYR_type_elem ka = composite_of(first)->identify(), kb = composite_of(second)->identify();
  // Two touching cones get 1 without a sister, 3 when the sister is an angle, and 2 for any other
  // sister.
  if (ka == ZYR_CONE && kb == ZYR_CONE)
    text[2] = sister == nullptr ? '1' : sister->type() == ZYR_ANGLE ? '3' : '2';
  if (ka == ZYR_SPHERE && kb == ZYR_CONE) text[2] = '2';
}
