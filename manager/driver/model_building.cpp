/*
 * Carries out what the application asks to change in the graph: nodes are added, erased, fixed,
 * put into rigid sets, and settings are changed. The methods check their arguments first, so that
 * a refused call leaves the graph alone. Then they find out whether the plan of the last solution
 * can be kept; if so, just the surroundings of the change are opened, otherwise the evaluation is
 * reset. Whatever holds pointers to a node has to let go of it before the node is destroyed.
 */
#include <algorithm>
#include <cstddef>
#include <iterator>
#include <string>

#include "driver/accepted_dimensions.h"
#include "driver/changed_placement.h"
#include "driver/idimension_system.h"
#include "driver/present_step.h"
#include "foundation/journal.h"
#include "foundation/node_walk.h"
#include "foundation/timer.h"
#include "judge/contradictions.h"
#include "model/frustum.h"
#include "nodes/creation_order.h"
#include "nodes/dimensions/equal_parameter_d_node.h"
#include "nodes/dimensions/symmetric_d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "nodes/spline_g_node.h"
#include "order/construction_plan.h"

// A change of the model resets what the last evaluation found out, before anything is touched. What a local
// change can't disturb is kept.

namespace {

// The journal says why a call adds nothing.
std::nullptr_t refuse(const char* reason) {
  // The text is put together only while a journal is kept. Returning a nullptr_t lets every adder
  // pass this on as its own result, whatever kind of node it returns.
  if (HXL3_current_globals().journal) HXL3_journal_note(std::string("Refused: ") + reason);
  return nullptr;
}

constexpr const char* no_pointer = "there is no application pointer";
constexpr const char* not_of_system = "a geometry is missing, or belongs to another system";

}  // namespace

// --- Adding ---

bool HXL3_model_building::is_mine(const HXL3_g_node* g) const {
  // A node belongs to this system when the list it stands in is one of the system's own. Null
  // counts as foreign, so callers need no check of their own before it.
  if (!g) return false;
  const auto lists = node_lists_.g_node_lists();
  return std::ranges::find(lists, g->list()) != lists.end();
}

HXL3_g_node* HXL3_model_building::add_g(void* application_pointer) {
  if (!application_pointer) return refuse(no_pointer);
  const HXL3_g_node_type kind = HXL3_frustum::HXL3_g_identify(application_pointer);
  if (kind == HXL3_g_node_type::spline_curve) return refuse("a spline needs its data, see HXL3_add_spline_g");
  if (!HXL3_frustum::HXL3_has_direction(application_pointer, kind))
    return refuse("the geometry has no direction");

  // The node enters the list of unknown geometry as it is constructed, and take_in does what is
  // common to sets and other geometry. From then on it lives until destroy() is called on it.
  if (kind == HXL3_g_node_type::set)
    return take_in(*new HXL3_set_g_node(application_pointer, node_lists_.unknown_g_nodes));
  return take_in(*new HXL3_g_node(application_pointer, &node_lists_.unknown_g_nodes, kind));
}

HXL3_g_node* HXL3_model_building::take_in(HXL3_g_node& node) {
  system_.drag.end();
  // While there is a p3 set, newcomers go straight into it; sets can't be members and stay
  // outside.
  if (system_.p3_set && !node.as_set_g_node()) move_to_set(&node, system_.p3_set);
  // Asked only after the node may have joined the set, so that the status fits where it ends up.
  if (node.is_fixed()) node.status.current = HXL3_G_FIXED;
  // A free newcomer leaves an existing solution as it is, since nothing is constrained to it yet.
  // A fixed one, or one that comes while there is no solution, makes the next evaluation start
  // afresh.
  if (!system_.has_solution() || node.is_fixed()) system_.evaluation.reset();
  return &node;
}

HXL3_d_node* HXL3_model_building::add_d(void* application_pointer, HXL3_g_node* g1, HXL3_g_node* g2) {
  if (!application_pointer) return refuse(no_pointer);
  if (!is_mine(g1) || !is_mine(g2)) return refuse(not_of_system);
  const HXL3_d_type type = HXL3_frustum::HXL3_dimension_type(application_pointer);
  if (!HXL3_dimension_is_valid(application_pointer, g1, g2, type))
    return refuse("there is no such dimension between the two");

  g1->update_dependants();
  g2->update_dependants();
  // The solution mustn't depend on which end was picked first: the younger one counts as that.
  const bool has_order = type == HXL3_DEPENDENCE || type == HXL3_ANGLE;
  // With ages 3 and 8 the ends are exchanged, and the one with 8 becomes the first; with 8 and 3
  // they stay. For a dependence or an angle the given order is part of the meaning and is left
  // alone.
  const bool are_exchanged = !has_order && HXL3_age_of(*g1) < HXL3_age_of(*g2);
  if (are_exchanged) std::swap(g1, g2);
  // Has to be asked while the graph is still as the last solution knew it. The answer is needed
  // again once the constraint exists, to open what lies around it.
  const bool is_local = system_.last_solution.keep_plan();
  auto* node = new HXL3_d_node(nullptr, *g1, *g2, node_lists_.d_nodes, application_pointer, type);
  // Noted before the node reads anything from the application, whose own first and second end are
  // now the other way round.
  node->are_ends_exchanged = are_exchanged;
  node->update_from_application();
  node->update_position_code();
  node->update_internal_status();
  // Comes last, since the plan looks at the finished constraint and its ends.
  if (is_local) plan_.invalidate_around(*node);
  return node;
}

HXL3_d_node* HXL3_model_building::add_d3(void* application_pointer, HXL3_g_node* g1, HXL3_g_node* g2,
                                         HXL3_g_node* plane) {
  if (!application_pointer) return refuse(no_pointer);
  // The plane is a full third partner: it has to belong to this system, and its dependants are
  // updated like those of the other two. Unlike in add_d, the two ends keep the order in which
  // they were given.
  if (!is_mine(g1) || !is_mine(g2) || !is_mine(plane)) return refuse(not_of_system);
  const HXL3_d_type type = HXL3_frustum::HXL3_dimension_type(application_pointer);
  if (!HXL3_symmetric_dimension_is_valid(g1, g2, plane, type))
    return refuse("these can't be mirror images about that");

  for (HXL3_g_node* g : {g1, g2, plane}) g->update_dependants();
  const bool is_local = system_.last_solution.keep_plan();
  HXL3_d_node* node =
      new HXL3_symmetric_d_node(nullptr, *g1, *g2, *plane, node_lists_.d_nodes, application_pointer);
  node->update_internal_status();
  if (is_local) plan_.invalidate_around(*node);
  return node;
}

HXL3_r_node* HXL3_model_building::add_r(void* application_pointer, HXL3_g_node* g) {
  if (!application_pointer) return refuse(no_pointer);
  if (!is_mine(g)) return refuse(not_of_system);
  if (!g->geometry->has_declared_radius()) return refuse("the geometry has no radius");
  // The same order as in add_d, but a radius has one geometry only, so that alone is opened
  // afterwards.
  const bool is_local = system_.last_solution.keep_plan();
  auto* node = new HXL3_r_node(*g, node_lists_.r_nodes, application_pointer);
  node->update_internal_status();
  g->update_dependants();
  if (is_local) system_.last_solution.invalidate(*g);
  return node;
}

HXL3_e_node* HXL3_model_building::add_e(void* application_pointer) {
  if (!application_pointer) return refuse(no_pointer);
  // The answer isn't needed: without terms the equation touches no geometry, so there is nothing
  // around it to open. That it has come is noted in take_in.
  system_.last_solution.keep_plan();
  return take_in(*new HXL3_e_node(application_pointer, node_lists_.e_nodes));
}

HXL3_e_node* HXL3_model_building::add_e_const(void* application_pointer, double constant) {
  if (!application_pointer) return refuse(no_pointer);
  system_.last_solution.keep_plan();
  return take_in(*new HXL3_e_node(application_pointer, node_lists_.e_nodes, constant));
}

HXL3_e_node* HXL3_model_building::take_in(HXL3_e_node& equation) {
  equation.update_internal_status();
  equation.update_from_application();
  // This note is how the next evaluation hears of the equation.
  node_lists_.changes.add(equation);
  return &equation;
}

HXL3_variable_g_node* HXL3_model_building::add_v(void* application_pointer, HXL3_v_node* owner) {
  if (!application_pointer) return refuse(no_pointer);
  // Without an owner this is a free variable. With one it stands for the owner's value, so a
  // dimension that has none is refused.
  if (owner) {
    const HXL3_d_node* d = owner->as_d_node();
    if (d && !d->has_value()) return refuse("the dimension has no value");
    owner->update_from_application();
    if (HXL3_r_node* r = owner->as_r_node())
      node_lists_.geometry_answers.invalidate(r->g_node());  // which asks for it
    // An owner has one variable at most. A second call returns the present one, and the pointer
    // given this time isn't used.
    if (HXL3_variable_g_node* present = owner->variable_node()) return present;
  }
  system_.last_solution.keep_plan();
  auto* node = new HXL3_variable_g_node(application_pointer, node_lists_.unknown_g_nodes, owner);
  // The status is worked out again because the constraint now has a variable in place of a set
  // value.
  if (owner) owner->update_internal_status();
  return node;
}

// --- Equations ---

namespace {

// The one that already joins the two; false when there is none.
bool remove_term(HXL3_e_node& e, const HXL3_variable_g_node& v) {
  HXL3_cf_node* term = e.link_to(v);
  if (term) term->destroy();
  return term != nullptr;
}

}  // namespace

void HXL3_model_building::note_terms(HXL3_e_node& e, HXL3_variable_g_node& v) {
  // Called before a term comes or goes, whichever it will be: both the equation and the variable
  // are noted as changed.
  system_.last_solution.keep_plan();
  node_lists_.changes.add(e);
  node_lists_.changes.add(static_cast<HXL3_basic_g_node&>(v));
}

bool HXL3_model_building::add_v_to_e(void* application_pointer, HXL3_e_node* e, HXL3_variable_g_node* v) {
  if (!application_pointer || !e || !v) return false;
  note_terms(*e, *v);
  // The call works as a switch. The first one for a pair adds the term and returns true, the
  // second removes it and returns false, the third adds it again. So false doesn't by itself mean
  // that nothing was done.
  if (remove_term(*e, *v)) return false;
  new HXL3_cf_node(*v, *e, application_pointer);
  e->update_internal_status();
  return true;
}

bool HXL3_model_building::add_v_to_e_value(double coefficient, HXL3_e_node* e, HXL3_variable_g_node* v) {
  if (!e || !v) return false;
  note_terms(*e, *v);
  // The type is asked first, so an equation that isn't linear keeps the term it has. Otherwise
  // this switches like add_v_to_e, with the coefficient given here instead of a pointer to ask the
  // application with.
  if (!e->is_linear_type() || remove_term(*e, *v)) return false;
  new HXL3_cf_node(*v, *e, coefficient);
  e->update_internal_status();
  return true;
}

// --- Parameter nodes ---

HXL3_p_node* HXL3_model_building::parameter_node(void* application_pointer, HXL3_g_node* g, HXL3_d_node* d) {
  HXL3_p_node* node = g && d ? g->add_p_node(*d, application_pointer) : nullptr;
  // There may already be a node for this pair that the evaluation has made for itself; that one
  // isn't handed out. Null and the application's own nodes are returned without a reset.
  if (!node || !node->is_internal()) return node;
  system_.evaluation.reset();  // destroys the one that the last evaluation has made there
  // The reset has left the old pointer dangling, so the node is asked for anew.
  return g->add_p_node(*d, application_pointer);
}

HXL3_d_node* HXL3_model_building::add_dp(void* application_pointer, HXL3_p_node* p1, HXL3_p_node* p2) {
  if (!application_pointer) return refuse(no_pointer);
  // Compares the geometry itself: two parameters on different curves are refused even when the
  // curves are alike.
  if (!p1 || !p2 || &p1->g_node() != &p2->g_node())
    return refuse("the parameters aren't those of one curve or surface");
  system_.evaluation.reset();
  return new HXL3_equal_parameter_d_node(*p1, *p2, node_lists_.d_nodes, application_pointer);
}

void HXL3_model_building::fix_p(HXL3_p_node* p) {
  if (!p) return;
  system_.evaluation.reset();
  // A second call frees the parameter again.
  p->toggle_fixed();
}

// --- Erasing; what depends on the node goes with it ---

void HXL3_model_building::erase_node(HXL3_node* node) {
  if (!node) return;
  // The widest way to erase, for what can't be confined to its surroundings. The contradictions
  // may name the node, so they are dropped while it still exists.
  contradictions_.forget();
  system_.evaluation.reset();
  node->destroy();
}

void HXL3_model_building::erase_d(HXL3_d_node* d) {
  if (!d) return;
  // The constraint has to be whole for both steps before the last: the contradictions look it up,
  // and the plan finds its surroundings through its ends.
  contradictions_.leave(*d, node_lists_.changes);
  if (system_.last_solution.keep_plan()) plan_.invalidate_around(*d);
  d->destroy();
}
void HXL3_model_building::erase_r(HXL3_r_node* r) {
  if (!r) return;
  contradictions_.leave(*r, node_lists_.changes);
  if (system_.last_solution.keep_plan()) system_.last_solution.invalidate(r->g_node());
  // A note of the radius left among the changes would point to a destroyed node at the next
  // evaluation.
  node_lists_.changes.remove(*r);
  r->destroy();
}
void HXL3_model_building::erase_e(HXL3_e_node* e) {
  const auto is_determined = [](const HXL3_cf_node* link) { return link->variable().is_determined; };
  // An equation goes alone only if no contradiction names it and all its variables are determined;
  // one without terms passes too. The plan is asked last, so it is touched only when the other
  // conditions hold.
  if (!e || contradictions_.names(*e) || !std::ranges::all_of(e->links(), is_determined) ||
      !system_.last_solution.keep_plan())
    return erase_node(e);
  // Its variables may be free once it is gone. They have to be noted now, since the links that
  // lead to them go with the equation.
  for (const HXL3_cf_node* link : e->links())
    node_lists_.changes.add(static_cast<HXL3_basic_g_node&>(link->variable()));
  node_lists_.changes.remove(*e);
  e->destroy();
}
void HXL3_model_building::erase_p(HXL3_p_node* p) { erase_node(p); }

// Without the variable the constraint may lie between known geometry again.
void HXL3_model_building::erase_v(HXL3_variable_g_node* v) {
  // Fetched first, because the variable can't be asked once it is destroyed. The constraint itself
  // outlives it, and is noted and gets its new status below, whichever way the variable went.
  HXL3_v_node* driven = v ? v->main_node() : nullptr;
  if (v && v->is_determined && !(driven && contradictions_.names(*driven)) &&
      system_.last_solution.keep_plan())
    v->destroy();
  else
    erase_node(v);
  if (!driven) return;
  node_lists_.changes.add(*driven);
  driven->update_internal_status();
}

namespace {

// Nothing refers to the geometry from any side: constraints in use or set aside, radii,
// symmetries, splines through it and other references all count.
bool is_unconstrained(const HXL3_g_node& g) {
  return g.h_nodes.is_empty() && g.set_aside_h_nodes.is_empty() && g.radius_entries.is_empty() &&
         g.symmetries.empty() && g.point_of_splines.empty() && !g.is_referred_to();
}

// With only its own constraints.
bool can_go_alone(HXL3_g_node& g) {
  if (const HXL3_set_g_node* set = g.as_set_g_node()) return set->member_list.is_empty();
  // Unlike in is_unconstrained, dimensions and radii are allowed here, since they are erased along
  // with it and their surroundings can be opened.
  return g.point_of_splines.empty() && !g.is_referred_to() && !g.is_fixed();
}

// Its set was reported as movable since this member is: without it, that may no longer be so.
bool moves_alone_in_set(const HXL3_g_node& g) {
  const auto can_move = [](const HXL3_g_node& node) { return node.status.current == HXL3_G_UNDER_DEFINED; };
  if (!g.set_entry || !can_move(g)) return false;
  // For a set of three where only this member is under-defined the answer is true; if a second one
  // is as well, the set is still movable without this one and it is false. Auxiliary members don't
  // count.
  for (const HXL3_si_node& entry : g.rigid_set()->member_list)
    if (&entry.member != &g && !entry.member.is_auxiliary() && can_move(entry.member)) return false;
  return true;
}

// No placement depends on the node.
bool can_go_quietly(HXL3_g_node& g) {
  if (const HXL3_set_g_node* set = g.as_set_g_node()) return set->member_list.is_empty();
  // A member that is itself fixed may be what holds its whole set, so it can't go quietly.
  return is_unconstrained(g) && (!g.set_entry || !g.is_itself_fixed);
}

}  // namespace

void HXL3_model_building::erase_g(HXL3_g_node* g) {
  if (!g) return;
  system_.drag.end();
  while (!g->point_of_splines.empty()) erase_g(g->point_of_splines.back());
  // The splines through this point are gone by now. The contradictions have to let go of its
  // constraints while these can still be reached from it.
  contradictions_.leave_at(*g, node_lists_.changes);
  const bool is_set_out_of_date = moves_alone_in_set(*g);
  // These questions are settled before anything is changed, since the steps below alter what they
  // look at.
  const bool is_quiet = can_go_quietly(*g) && (!is_set_out_of_date || system_.last_solution.is_plan_valid());
  // A lone point goes quietly and leaves the plan alone. A point with a distance to another can go
  // alone, but its surroundings are opened. A set that still has members does neither, and all is
  // reset.
  if (system_.last_solution.is_plan_valid() && (is_quiet || can_go_alone(*g))) {
    if (is_set_out_of_date) system_.last_solution.note_changed_freedoms({g->rigid_set()});
    system_.chirality.mirror_places.clear();
    if (!is_quiet) system_.last_solution.invalidate_for_erasing(*g);
    node_lists_.changes.remove(*g);
  } else {
    system_.drag.forget();
    system_.last_solution.lose_track_of_changes();
    system_.evaluation.reset();
  }
  // The internal points of a spline disappear with it, so whatever remembers them has to forget
  // them too.
  std::vector<HXL3_g_node*> leaving{g};
  if (const HXL3_spline_g_node* spline = g->as_spline_g_node())  // with its internal points
    std::ranges::copy_if(spline->shaping_points(), std::back_inserter(leaving), &HXL3_g_node::is_auxiliary);
  for (const HXL3_g_node* each : leaving) {
    plan_.erase(*each);
    system_.last_solution.forget(*each);
    system_.motion_history.forget(*each);
  }
  // One by one, so that the constraints between the members of a set count again.
  if (HXL3_set_g_node* set = g->as_set_g_node())
    while (const HXL3_si_node* entry = set->member_list.first()) move_to_set(&entry->member, nullptr);
  // Last of all, since everything above still reads the node.
  g->destroy();
}

// --- Fixing, and rigid sets ---

namespace {

// What an undo would take back: the new member is rigid with its set, and both stay.
void forget_motion(HXL3_g_node& g) {
  // For a set or one of its members the whole set is reset, so that no member keeps a motion the
  // others have lost. Geometry in no set is reset alone.
  HXL3_set_g_node* set = g.as_set_g_node() ? g.as_set_g_node() : g.rigid_set();
  if (!set) return g.geometry->reset();
  set->geometry->reset();
  for (const HXL3_g_node* member : set->own_members()) member->geometry->reset();
}

bool has_moved(const HXL3_g_node& node) {
  return !node.geometry->last_change().motion.is_identity() || !node.geometry->full_transform().is_identity();
}

}  // namespace

// An undo moves the member back with its set, as if it had been in it before. But a member that has moved by
// itself stays, and the set with it.
bool HXL3_model_building::join(HXL3_g_node& g, HXL3_set_g_node& set) {
  // Both have to stand at the present step before they are joined, otherwise motions of different
  // steps would be compared and copied.
  present_step_.bring(g);
  present_step_.bring(set);
  const bool is_done = set.add_member(g);
  if (has_moved(g))
    forget_motion(g);
  else
    static_cast<HXL3_undoable_transform&>(*g.geometry) = *set.geometry;
  return is_done;
}

void HXL3_model_building::fix(HXL3_g_node* g) {
  if (!g) return;
  // Where the last evaluation holds rigid sets by their members, it has to end first.
  const bool is_local =
      !g->set_entry && node_lists_.determined_sets.empty() && system_.last_solution.keep_plan();
  if (!is_local) system_.evaluation.reset();
  // Runs once before the switch and once after it, as what moves along with the geometry can be
  // different when it is fixed and when it is free. After a reset there is nothing to open.
  const auto open_all = [&] {
    if (!is_local) return;
    system_.last_solution.invalidate(*g);
    HXL3_for_each_moving({{g}, {}},
                         [this](HXL3_g_node& node) { system_.last_solution.invalidate_around(node); });
  };
  open_all();
  // This is a switch: fixing what is fixed frees it.
  g->toggle_fixed();
  g->step_when_fixed = present_step_.number();
  g->after_fix_change();
  open_all();
}

bool HXL3_model_building::move_to_set(HXL3_g_node* g, HXL3_g_node* set) {
  const HXL3_timer timer("HXL3_idimension_system::move_to_set");
  system_.drag.end();
  if (!g) return false;
  // Sets aren't nested. To take a set out of any set is already done, to put it into one fails.
  if (g->as_set_g_node()) return !set;
  // Null means the p3 set while there is one, and no set at all otherwise. So a member taken out
  // of its set in that mode ends up in the p3 set.
  HXL3_set_g_node* const target = set ? set->as_set_g_node() : system_.p3_set;
  if (set && !target) return false;
  HXL3_set_g_node* const present = g->rigid_set();
  if (present == target) return true;

  // A newcomer that nothing is constrained to can join without disturbing any placement, so the
  // solution is kept. Whoever was in a set before, or has constraints, takes the long way below.
  if (target && !present && g->list() == &node_lists_.unknown_g_nodes && is_unconstrained(*g) &&
      system_.last_solution.is_plan_valid() && system_.last_solution.keep_plan()) {
    join(*g, *target);
    g->after_fix_change();
    return true;
  }

  system_.drag.forget();
  system_.last_solution.lose_track_of_changes();
  system_.evaluation.reset();
  // The old set has to be left before the new one is joined. Going from one set to another does
  // both; with no target, leaving is all there is to do and counts as success.
  if (present) g->rigid_set()->remove_member(*g);
  const bool is_done = !target || join(*g, *target);
  g->after_fix_change();
  return is_done;
}

// --- Settings ---

void HXL3_model_building::set_option(HXL3_option option) {
  // Both ends of the range are allowed, and this relies on the order of the enumerators. Anything
  // outside is ignored without a change.
  if (option < HXL3_OP_STATUS_240 || option > HXL3_OP_STATUS_CURRENT) return;
  node_lists_.changes.stop_tracking();
  HXL3_current_globals().op_status_option = option == HXL3_OP_STATUS_CURRENT ? HXL3_OP_STATUS_260 : option;
}

void HXL3_model_building::set_resolution(double linear, double model_size) {
  // What was found with the old resolution needn't hold with the new one.
  system_.evaluation.reset();
  HXL3_current_globals().set_resolution(linear, model_size);
}

void HXL3_model_building::get_resolution(double* linear, double* model_size) const {
  const HXL3_globals& settings = HXL3_current_globals();
  // Either pointer may be null when only the other value is wanted.
  if (linear) *linear = settings.linear_resolution;
  if (model_size) *model_size = settings.model_size;
}

void HXL3_model_building::set_p3_mode(bool on) {
  if (on == (system_.p3_set != nullptr)) return;
  system_.evaluation.reset();

  // Gathered before the mode changes, because the comparison is with the old state: when switching
  // on, p3_set is null and this finds what is in no set; when switching off, it finds the members
  // of the p3 set. The list also keeps the walk apart from the moves.
  std::vector<HXL3_g_node*> to_move;
  for (HXL3_g_node& g : HXL3_geometry_of(node_lists_.unknown_g_nodes))
    if (g.rigid_set() == system_.p3_set) to_move.push_back(&g);

  HXL3_set_g_node* const ended = system_.p3_set;
  if (on) {
    system_.p3_set = new HXL3_set_g_node(node_lists_.unknown_g_nodes);
    // The set is fixed while it is still empty, before the members come in.
    fix(system_.p3_set);
  } else {
    // Has to be null before the moves: move_to_set takes a null set for the p3 set as long as
    // there is one, and the members would stay where they are. The old set is destroyed only after
    // they have left.
    system_.p3_set = nullptr;
  }
  for (HXL3_g_node* g : to_move) move_to_set(g, system_.p3_set);
  if (ended) ended->destroy();
}

// --- What the application may have changed ---

namespace {

bool has_lost_hold(const HXL3_d_node& d) {
  // The constraint was reported as solved, and no longer holds because the application's curve or
  // surface has changed underneath it.
  return !d.between_known && !d.is_internal() && d.reported.current == HXL3_D_SOLVED &&
         HXL3_ends_on_evaluated(d) && !d.is_satisfied();
}

}  // namespace

void HXL3_model_building::update_cache() {
  const HXL3_timer timer("HXL3_idimension_system::update_cache");
  // What is remembered of the application's answers goes first, so that the check for lost
  // constraints at the end looks at present geometry and values.
  node_lists_.motions_within_sets.clear();
  node_lists_.geometry_answers.refresh();
  node_lists_.dimension_answers.refresh();
  for (HXL3_e_node& e : node_lists_.e_nodes) e.update_from_application();
  // Only worth the search while single changes are tracked; otherwise there is no list of them to
  // add to.
  if (node_lists_.changes.are_known() && node_lists_.seen.has_geometry(HXL3_kinds_seen::evaluated))
    for (HXL3_d_node& d : node_lists_.d_nodes)
      if (has_lost_hold(d)) node_lists_.changes.add(d);
}
