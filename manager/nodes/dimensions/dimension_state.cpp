#include <algorithm>
#include <iterator>

#include "model/dimension_value.h"
#include "nodes/cf_node.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/equal_size.h"
#include "nodes/quantities/p_node.h"
#include "search/reached_nodes.h"

// How the solving stages take a dimension out of the graph and bring it back.

// --- Freedoms that it removes ---

void HXL3_d_node::compute_dof() const {
  if (!data_)
    freedom_count_ = 0;
  else if (is_dimension(HXL3_SHARED_PARAMETER))
    freedom_count_ = 1;
  else
    freedom_count_ = HXL3_dimension_n_dof(*data_, *g_node_1()->geometry, *g_node_2()->geometry);
}

int HXL3_d_node::dof() const {
  if (freedom_count_ < 0) compute_dof();
  return freedom_count_;
}

int HXL3_d_node::direction_dof() const {
  return HXL3_dimension_type::of(dimension_type()).direction_freedoms;
}

int HXL3_d_node::position_dof() const {
  return HXL3_dimension_type::of(dimension_type()).takes_place ? dof() : 0;
}

// --- Its parameters ---

int HXL3_d_node::end_p_nodes(HXL3_p_node*& first, HXL3_p_node*& second) const {
  first = second = nullptr;
  if (!has_fixed_p_node && !has_equal_para_member) return 0;
  first = g_node_1()->find_p_node(*this);
  second = g_node_2()->find_p_node(*this);
  return int{first && first->is_fixed()} + int{second && second->is_fixed()};
}

std::vector<HXL3_d_node*> HXL3_d_node::held_parameters() const {
  std::vector<HXL3_d_node*> found;
  if (!has_fixed_p_node) return found;
  HXL3_p_node *first, *second;
  end_p_nodes(first, second);
  for (const HXL3_p_node* parameter : {first, second}) {
    if (!parameter || !parameter->is_fixed() || parameter->d_node() != this) continue;
    for (int i = 0; i < parameter->n_parameters(); ++i)
      if (HXL3_d_node* holding = parameter->parameter_dimension(i)) found.push_back(holding);
  }
  return found;
}

std::vector<HXL3_d_node*> HXL3_d_node::parameter_dimensions() const {
  std::vector<HXL3_d_node*> found = held_parameters();
  std::ranges::copy(equal_para_members(), std::back_inserter(found));
  return found;
}

// They may have gone to identical geometry.
std::vector<HXL3_d_node*> HXL3_d_node::equal_para_members() const {
  std::vector<HXL3_d_node*> members;
  if (!has_equal_para_member) return members;
  const auto leads_to_identical = [](const HXL3_h_node& half) {
    return half.is_open() && half.d_node().makes_identical();
  };
  for (const HXL3_g_node& node : HXL3_reached_nodes(*g_node_1(), leads_to_identical))
    for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
      const HXL3_p_node* parameter = half.d_node().member_p_node();
      if (parameter && parameter->d_node() == this) members.push_back(&half.d_node());
    }
  return members;
}

HXL3_equal_size* HXL3_d_node::equal_size_group() const {
  return equality_link() ? &equality_link()->group() : nullptr;
}

bool HXL3_d_node::share_linked_value(const HXL3_d_node& other) const {
  for (const HXL3_d_node* member : equal_para_members())
    for (const HXL3_d_node* other_member : other.equal_para_members())
      if (member->equal_size_group() == other_member->equal_size_group()) return true;
  return false;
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

// --- Out of the graph, and back ---

void HXL3_d_node::set_aside() {
  if (is_set_aside()) return;
  for (HXL3_d_node* dimension : parameter_dimensions()) dimension->set_aside();
  h_node_1().set_aside();
  h_node_2().set_aside();
  note_change();
  mark_solved();
}

void HXL3_d_node::restore_set_aside() {
  h_node_1().restore_set_aside();
  h_node_2().restore_set_aside();
}

bool HXL3_d_node::make_pending() {
  if (is_set_aside() || ends_not_open()) return false;
  for (HXL3_d_node* dimension : parameter_dimensions()) dimension->make_pending();
  h_node_1().set_pending();
  h_node_2().set_pending();
  note_change();
  return true;
}

void HXL3_d_node::reset_ends_state() {
  if (is_set_aside() || !ends_not_open()) return;
  reset_h_nodes();
  mark_unsolved();
}

void HXL3_d_node::release_ends() {
  reset_h_nodes();
  if (data_) data_->reload_free_help_points();
}

// --- Solved ---

void HXL3_d_node::mark_used_and_solved() {
  h_nodes_to_used();
  mark_solved();
}

void HXL3_d_node::mark_solved_numerically() {
  mark_solved();
  if (!variable_link) note_solved();
}

void HXL3_d_node::note_solved() {
  note_change();
  if (variable_link) variable_link->retire();
}
