/*
 * Keeps an unknown number as a base plus an undoable change, and passes it on to the constraints
 * that it drives. The base is read at construction and in reset(), set_value() then records
 * changes and copies the target into the linked constraints, and output_to_application() reports
 * the result and makes it the new base. When a change is cleared or undone, set_value() runs again
 * so that the driven constraints agree with the variable.
 */
#include "nodes/quantities/variable_g_node.h"

#include <cmath>
#include <numbers>

#include "model/frustum.h"
#include "nodes/caller_arrays.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"

// --- HXL3_variable_value ---

void HXL3_variable_value::set_base(double x) {
  base_ = starts_from_application_ ? HXL3_frustum::HXL3_variable_start_value(application_pointer_) : x;
}

void HXL3_variable_value::output() {
  // Taken before base_ and change are altered: a base of 10 with a change of 2 reports 12, and 12
  // becomes the base. A change within the tolerance isn't reported but still enters the base.
  const double x = value();
  if (std::abs(change.current()) > HXL3_singular)
    HXL3_frustum::HXL3_variable_new_value(x, application_pointer_);
  base_ = x;
  change.take_in();
}

// --- Construction ---

HXL3_variable_g_node::HXL3_variable_g_node(void* application_pointer, HXL3_g_node_list& list,
                                           HXL3_v_node* main_node)
    : HXL3_basic_g_node(&list), value_(application_pointer, application_pointer && !main_node) {
  type = HXL3_g_node_type::variable;
  HXL3_current_graph().seen.note_geometry(type);
  if (main_node) {
    const HXL3_d_node* d = main_node->as_d_node();
    double stated = 0.0;  // determines the number of whole turns of an angle
    // read_start_value() measures a planar angle relative to value(), so the stated angle has to
    // be in the base by then.
    if (d && d->stated_value(stated)) value_.set_base(stated);
    main_link_ = new HXL3_cf_node(*this, *main_node);
  }
  read_start_value();
  set_value(value());  // makes it the target value of the constraint
}

void HXL3_variable_g_node::destroy() {
  // main_node() goes through main_link_, so the constraint is told before the links are destroyed.
  // The equations below are also found through the links.
  if (main_link_) main_node()->clear_value_holder();
  HXL3_changes& changes = HXL3_current_graph().changes;
  for (const HXL3_cf_node& link : links)
    if (HXL3_e_node* e = link.partner.as_e_node()) changes.add(*e);
  changes.remove(static_cast<HXL3_basic_g_node&>(*this));
  links.destroy_nodes();
  if (!is_auxiliary()) HXL3_frustum::HXL3_erased_node(HXL3_V_NODE, this, application_pointer());
  HXL3_basic_g_node::destroy();
}

HXL3_d_node* HXL3_variable_g_node::main_dimension() const {
  return main_link_ ? main_node()->as_d_node() : nullptr;
}

HXL3_r_node* HXL3_variable_g_node::main_radius() const {
  return main_link_ ? main_node()->as_r_node() : nullptr;
}

bool HXL3_variable_g_node::is_angle() const { return main_link_ && main_node()->is_angle_like(); }

bool HXL3_variable_g_node::is_length() const { return main_link_ && !is_angle(); }

// --- Its value ---

namespace {

// The angle plus the multiple of 2π that brings it closest to another one.
double nearest_equivalent(double angle, double to) {
  const double difference = angle - to;
  if (std::abs(difference) <= std::numbers::pi) return angle;
  // remainder() lies between -π and π. For an angle of 0.1 near 6.2 the difference -6.1 becomes
  // about 0.183, and the answer is 6.383, which is 0.1 plus one turn.
  return to + std::remainder(difference, 2 * std::numbers::pi);
}

}  // namespace

bool HXL3_variable_g_node::measured_value(double& x) const {
  if (!main_link_ || !main_node()->measure(x)) return false;
  if (main_node()->is_planar_angle()) x = nearest_equivalent(x, value());
  return true;
}

void HXL3_variable_g_node::set_value(double x) {
  value_.set_value(x);
  if (!main_link_) return;
  // A distance or radius gets the magnitude: at -5 the variable keeps its sign, while the
  // constraints get 5.
  const double target = is_angle() ? x : std::abs(x);
  for (HXL3_cf_node& link : links)
    if (double* holder = link.partner.value_holder()) *holder = target;
}

void HXL3_variable_g_node::read_start_value() {
  const HXL3_as_drawn view;
  double x = 0.0;
  measured_value(x);
  // Without a main constraint x is still 0 here. A free variable of the application ignores it and
  // asks for its own start value; an internal one starts from 0.
  value_.set_base(x);
}

// --- An evaluation ---

void HXL3_variable_g_node::reset() {
  // Read while the old change still counts, so that a planar angle stays in the turn it had last;
  // start_step() then drops the change.
  read_start_value();
  start_step();
  is_determined = false;
  HXL3_basic_g_node::reset();
}

// The driven constraints may still have the value of a trial.
void HXL3_variable_g_node::start_step() {
  value_.change.clear();
  set_value(value());
}

void HXL3_variable_g_node::report_status(HXL3_undo_mode since) {
  if (!is_auxiliary() && status.before(since) != status.current)
    HXL3_frustum::HXL3_v_status(status.before(since), status.current, application_pointer());
}

void HXL3_variable_g_node::output_to_application() {
  if (is_auxiliary()) return;
  value_.output();
  HXL3_current_graph().geometry_answers.invalidate(*this);
}

void HXL3_variable_g_node::undo_to_initial() {
  value_.change.undo();
  // Leaves the variable itself as it is, since the difference added is 0; the call is made for the
  // targets of the driven constraints.
  set_value(value());
}

void HXL3_variable_g_node::undo_to_previous() {
  value_.change.merge();
  set_value(value());
  HXL3_basic_g_node::undo_to_previous();
}

void HXL3_variable_g_node::save_as_previous() {
  value_.change.commit();
  HXL3_basic_g_node::save_as_previous();
}

// --- Lists for the application ---

int HXL3_variable_g_node::linked_equations(int room, HXL3_e_node** nodes, void** pointers) const {
  HXL3_caller_arrays<HXL3_e_node> equations(room, nodes, pointers);
  for (const HXL3_cf_node& link : links)
    if (HXL3_e_node* equation = link.partner.as_e_node()) equations.add(*equation);
  return equations.count();
}
