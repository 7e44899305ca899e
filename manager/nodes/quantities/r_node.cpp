#include "nodes/quantities/r_node.h"

#include "model/frustum.h"
#include "nodes/g_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/equal_size.h"
#include "nodes/quantities/variable_g_node.h"

HXL3_r_node::HXL3_r_node(HXL3_g_node& g_node, HXL3_node_list& list, void* application_pointer)
    : HXL3_v_node(nullptr, &list, application_pointer), radius_link_(new HXL3_hr_node(*this, g_node)) {
  HXL3_current_graph().answers_about_geometry.forget(g_node);  // which asks for it
}

HXL3_r_node::HXL3_r_node(HXL3_g_node& g_node, HXL3_node_list& list,
                         std::unique_ptr<HXL3_internal_dimension> internal)
    : HXL3_v_node(std::move(internal), &list, nullptr), radius_link_(new HXL3_hr_node(*this, g_node)) {}

void HXL3_r_node::destroy() {
  if (variable_link) variable_node()->destroy();
  if (!is_internal()) HXL3_frustum::HXL3_erased_node(HXL3_R_NODE, this, application_pointer());
  HXL3_current_graph().answers_about_geometry.forget(g_node());
  radius_link_->destroy();
  HXL3_v_node::destroy();
}

// --- Its geometry ---

void HXL3_r_node::restore_link() { radius_link_->move_to(given_g_node().radius_entries); }

bool HXL3_r_node::is_between_known() const {
  return !variable_link && (g_node().level() == HXL3_level::fixed || g_node().rigid_set());
}

HXL3_set_g_node* HXL3_r_node::common_rigid_set() const { return g_node().rigid_set(); }

bool HXL3_r_node::ends_known() const {
  return g_node().level() == HXL3_level::fixed || g_node().is_in_rigid_set();
}

void HXL3_r_node::set_aside() {
  if (is_set_aside()) return;
  radius_link_->retire();
  mark_solved();
}

void HXL3_r_node::restore_set_aside() {
  if (is_open()) return;
  radius_link_->activate();
  mark_unsolved();
}

void HXL3_r_node::mark_used_and_solved() {
  radius_link_->retire();
  HXL3_v_node::mark_used_and_solved();
}

void HXL3_r_node::mark_radius_solved() {
  mark_solved();
  if (variable_link) variable_link->retire();
  on_solved();
}

void HXL3_r_node::requeue_ends(HXL3_g_node_list& list) {
  if (!g_node().is_taken_out()) g_node().move_to_list(&list);
}

// --- Its value ---

bool HXL3_r_node::required_value(double& value) const {
  value = data_->value();
  return true;
}

bool HXL3_r_node::measure(double& value, const HXL3_geometry*, const HXL3_geometry*, bool, double,
                          HXL3_help_point*, HXL3_help_point*) const {
  value = g_node().geometry->radius();
  return true;
}

HXL3_satisfaction HXL3_r_node::check_radius() const {
  return is_set_aside() ? HXL3_satisfaction::satisfied : check_radius_of(g_node());
}

bool HXL3_r_node::is_met_as_given() const {
  return check_radius_of(given_g_node()) != HXL3_satisfaction::violated;
}

HXL3_satisfaction HXL3_r_node::check_radius_of(const HXL3_g_node& node) const {
  double required = 0.0;
  if (!required_value(required)) return HXL3_satisfaction::violated;
  return HXL3_grade_error(required - node.geometry->radius(), HXL3_linear_resolution());
}

HXL3_equal_size* HXL3_r_node::group_of_link() const {
  return group_link() ? &group_link()->group() : nullptr;
}

// --- An evaluation ---

void HXL3_r_node::reset() {
  radius_link_->activate();
  HXL3_v_node::reset();
}
