/*
 * Keeps the terms of an equation and detects what has changed since the last query. Links are
 * appended to the list, and variable_link follows the last one as they come and go. In an
 * evaluation, query_application refreshes the constant and the coefficients, and adds the equation
 * to the graph's changes if one of them differs or a non-linear equation is no longer satisfied.
 */
#include "nodes/quantities/e_node.h"

#include <algorithm>
#include <utility>

#include "model/frustum.h"
#include "nodes/caller_arrays.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/variable_g_node.h"

HXL3_e_node::HXL3_e_node(void* application_pointer, HXL3_node_list& list)
    : HXL3_v_node(list, false),
      application_pointer_(application_pointer),
      type_(HXL3_frustum::HXL3_equation_type(application_pointer)) {}

// type_ keeps its linear default, and query_application doesn't ask for a constant given here.
HXL3_e_node::HXL3_e_node(void* application_pointer, HXL3_node_list& list, double constant)
    : HXL3_v_node(list, false),
      application_pointer_(application_pointer),
      has_given_constant_(true),
      constant_(constant) {}

// Each link has to take itself out of links_ when destroyed, or this loop wouldn't end.
void HXL3_e_node::destroy() {
  while (!links_.empty()) links_.back()->destroy();
  HXL3_frustum::HXL3_erased_node(HXL3_E_NODE, this, application_pointer());
  HXL3_v_node::destroy();
}

// --- Its terms ---

// Either list may be long, so both are searched in parallel.
HXL3_cf_node* HXL3_e_node::link_to(const HXL3_variable_g_node& variable) const {
  auto of_variable = variable.links.begin();
  // If the variable has 2 links and the equation 50, the search ends after 2 steps.
  for (HXL3_cf_node* link : links_) {
    if (of_variable == variable.links.end()) break;
    if (&of_variable->partner == this) return &*of_variable;
    if (&link->variable() == &variable) return link;
    ++of_variable;
  }
  return nullptr;
}

void HXL3_e_node::add_link(HXL3_cf_node& link) {
  links_.push_back(&link);
  variable_link = &link;
}

bool HXL3_e_node::unlink_variable(HXL3_cf_node* link) {
  const auto found = std::find(links_.rbegin(), links_.rend(), link);  // usually the last one
  if (found == links_.rend()) return false;
  // The base of a reverse iterator lies one element further on, hence the step: with a, b, c and c
  // found, c is erased.
  links_.erase(std::next(found).base());
  variable_link = links_.empty() ? nullptr : links_.back();
  return true;
}

int HXL3_e_node::variables(int room, HXL3_variable_g_node** nodes, void** pointers) const {
  HXL3_caller_arrays<HXL3_variable_g_node> found(room, nodes, pointers);
  for (const HXL3_cf_node* link : links_) found.add(link->variable());
  return found.count();
}

bool HXL3_e_node::is_angular() const {
  // all_of holds for an empty list, so that case is excluded first.
  return is_linear_type() && !links_.empty() &&
         std::ranges::all_of(links_, [](const HXL3_cf_node* link) { return link->variable().is_angle(); });
}

// --- An evaluation ---

bool HXL3_e_node::query_application() {
  // the function can't be compared: it has changed if the equation isn't satisfied any more
  bool is_changed = is_non_linear_type() && !is_satisfied();
  if (is_linear_type() && !has_given_constant_) {
    const double now = HXL3_frustum::HXL3_equation_constant_value(application_pointer());
    is_changed = std::exchange(constant_, now) != now;
  }
  // The right side of |= is evaluated even if is_changed is already true, so every coefficient is
  // refreshed.
  for (HXL3_cf_node* link : links_) is_changed |= link->refresh_coefficient();
  if (is_changed) HXL3_current_graph().changes.add(*this);
  return true;  // only the application knows the function
}

void HXL3_e_node::report_status(HXL3_undo_mode since) {
  if (reported.before(since) != reported.current)
    HXL3_frustum::HXL3_e_status(reported.before(since), reported.current, application_pointer());
}
