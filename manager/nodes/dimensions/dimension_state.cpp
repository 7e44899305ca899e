/*
 * Counts the freedoms that a dimension removes, once on first use, and handles the parameters that
 * place its help points. Other dimensions can fix such a parameter. Setting this dimension aside
 * starts with those, then takes both half-edges and finally the node itself.
 */
#include <algorithm>

#include "model/dimension_value.h"
#include "nodes/cf_node.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/p_node.h"

// The freedoms that a dimension removes, and the parameters of its help points.

// --- Degrees of freedom ---

void HXL3_d_node::compute_dof() const {
  const HXL3_dimension_data* data = dimension_data();  // a copy uses the data of its original
  const auto is_axis = [](const HXL3_g_node* end) {
    return end->geometry->centre_kind() == HXL3_g_node_type::line;
  };
  // Centres that meet on an axis can still slide along it, so 2 freedoms go; without an axis all 3
  // do. This case comes first because it needs no dimension data.
  if (brings_centres_together())
    freedom_count_ = std::ranges::any_of(ends(), is_axis) ? 2 : 3;
  else if (!data)
    freedom_count_ = 0;
  else if (is_dimension(HXL3_SHARED_PARAMETER))
    freedom_count_ = 1;
  else
    freedom_count_ = HXL3_dimension_n_dof(*data, *g_node_1()->geometry, *g_node_2()->geometry);
}

int HXL3_d_node::dof() const {
  // A negative count means not yet computed, since 0 is a valid result.
  if (freedom_count_ < 0) compute_dof();
  return freedom_count_;
}

int HXL3_d_node::direction_dof() const {
  return HXL3_dimension_type::of(dimension_type()).direction_freedoms;
}

// --- Parameters ---

int HXL3_d_node::end_p_nodes(HXL3_p_node*& first, HXL3_p_node*& second) const {
  // Both outputs are cleared before the early return, so callers can test them even when the
  // result is 0. A parameter node that is found but not fixed is returned without being counted.
  first = second = nullptr;
  if (!has_fixed_p_node) return 0;
  first = g_node_1()->find_p_node(*this);
  second = g_node_2()->find_p_node(*this);
  return int{first && first->is_fixed()} + int{second && second->is_fixed()};
}

std::vector<HXL3_d_node*> HXL3_d_node::fixed_parameter_dimensions() const {
  std::vector<HXL3_d_node*> found;
  if (!has_fixed_p_node) return found;
  HXL3_p_node *first, *second;
  end_p_nodes(first, second);
  for (const HXL3_p_node* parameter : {first, second}) {
    // A node found at an end may belong to another dimension, and what fixes it is then left out.
    if (!parameter || !parameter->is_fixed() || parameter->d_node() != this) continue;
    for (int i = 0; i < parameter->n_parameters(); ++i)
      if (HXL3_d_node* fixing = parameter->parameter_dimension(i)) found.push_back(fixing);
  }
  return found;
}

bool HXL3_d_node::fix_help_point(const HXL3_g_node& end) {
  if (!data_ || !data_->has_help_point_for(*end.geometry)) return false;
  data_->fix_help_point_for(*end.geometry);
  data_->reset_help_point_for(*end.geometry);
  return true;
}

void HXL3_d_node::unfix_help_point(const HXL3_g_node& end) {
  if (data_) data_->unfix_help_point_for(*end.geometry);
}

void HXL3_d_node::set_aside() {
  if (is_set_aside()) return;
  for (HXL3_d_node* dimension : fixed_parameter_dimensions()) dimension->set_aside();
  h_node_1().set_aside();
  h_node_2().set_aside();
  HXL3_v_node::set_aside();
}

// The dimensions that fix its parameters aren't restored from here.
void HXL3_d_node::restore_set_aside() {
  if (!is_set_aside()) return;
  h_node_1().restore_set_aside();
  h_node_2().restore_set_aside();
  HXL3_v_node::restore_set_aside();
}
