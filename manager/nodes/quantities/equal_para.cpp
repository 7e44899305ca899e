/*
 * Holds one parameter, t of a curve or u or v of a surface, equal at several contact places. A
 * place joins as an extra dimension whose entry in the group's list stays live until the member is
 * settled, then retires to the back. When one live member is left, resolve_group() settles that
 * one too and moves the group to the resolved nodes. In the later placing, compute_position()
 * reads the parameter at the last member and writes it to the others that aren't fixed. After
 * hand_over_geometry() it leaves the parameters alone.
 */
#include "nodes/quantities/equal_para.h"

#include "model/dimension_help_points.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/p_node.h"

namespace {

HXL3_d_node& dimension_in(const HXL3_hes_node& entry) { return *entry.member.as_d_node(); }
HXL3_p_node& parameter_in(const HXL3_hes_node& entry) { return *dimension_in(entry).member_p_node(); }
// By the application, or since what meets there can't move.
bool is_fixed(const HXL3_hes_node& entry) {
  const HXL3_p_node& place = parameter_in(entry);
  return place.is_fixed() || place.d_node()->between_known;
}

// What can be placed once the member is settled.
void requeue_ends(const HXL3_hes_node& entry, HXL3_g_node_list& list) {
  const HXL3_d_node& dimension = dimension_in(entry);
  for (HXL3_g_node* end : {dimension.g_node_1(), dimension.g_node_2()})
    end->set_or_self()->requeue_with_relatives(list);
}

}  // namespace

// --- The common parameter ---

double HXL3_equal_para::parameter_of(const HXL3_hes_node& entry) const {
  const HXL3_p_node& place = parameter_in(entry);
  // The parameter is read from the help point, so the help points are moved before the reading.
  place.d_node()->move_help_points();
  return place.parameter_value(parameter_index);
}

void HXL3_equal_para::set_parameter(const HXL3_hes_node& entry) {
  const HXL3_p_node& place = parameter_in(entry);
  const HXL3_geometry& geometry = *place.g_node().geometry;
  HXL3_dimension_data& data = *place.d_node()->dimension_data();
  if (place.n_parameters() == 1) {
    data.set_help_parameter_for(geometry, value);
  } else {
    // The setter takes both surface parameters, so the one that isn't shared is read and written
    // back: with index 1 and a common value of 0.5, a place at (0.2, 0.7) gets (0.2, 0.5).
    double u = 0.0, v = 0.0;
    data.help_uv_parameters_for(geometry, u, v);
    (parameter_index == 0 ? u : v) = value;
    data.set_help_uv_for(geometry, u, v);
  }
  // Holds the shared parameter alone; the other one of a surface isn't held here.
  if (parameter_index == 0)
    data.hold_first_parameter_for(geometry);
  else
    data.hold_second_parameter_for(geometry);
}

bool HXL3_equal_para::common_value(double& common) const {
  common = value;
  return true;
}

// Prefers a member that can't change, live or retired, then the first live one, then the one that
// value_source() names. An empty group keeps its old value.
void HXL3_equal_para::refresh_value() {
  if (members.is_empty()) return;
  const auto reference = [this]() -> const HXL3_hes_node& {
    for (const HXL3_hes_node& entry : members)
      if (is_fixed(entry)) return entry;
    return member_count() > 0 ? *members.first() : value_source();
  };
  value = parameter_of(reference());
}

// --- Resolution ---

void HXL3_equal_para::resolve_group(HXL3_g_node_list* list) {
  // Several live members still depend on each other, so none is settled here; without a list there
  // is nothing to do.
  if (member_count() > 1) {
    if (!list) return;
    for (const HXL3_hes_node& entry : members)
      if (entry.is_live()) requeue_ends(entry, *list);
  } else if (member_count() == 1) {
    // The reference is taken before retiring, since afterwards the entry is no longer counted as
    // live. A further call finds a count of 0 and changes nothing.
    HXL3_hes_node& last = *members.first();
    last.member.mark_solved();
    last.retire();
    last.member.mark_ends_used();
    solve_state = HXL3_solve_state::solved;
    move_to_list(&HXL3_current_graph().resolved_g_nodes);
    if (list) requeue_ends(last, *list);
  }
}

bool HXL3_equal_para::compute_position(bool propagate) {
  // The free member is null until the group is taken out and all members are settled, so no value
  // is spread before that.
  if (single_free_member() && !is_solved_numerically_) {
    value = parameter_of(value_source());
    for (const HXL3_hes_node& entry : members)
      if (!is_fixed(entry)) set_parameter(entry);
  }
  return HXL3_equal_size::compute_position(propagate);
}

void HXL3_equal_para::hand_over_geometry() {
  HXL3_equal_size::hand_over_geometry();
  is_solved_numerically_ = true;
}

// --- The members as dimensions ---

HXL3_equal_para_d_node::HXL3_equal_para_d_node(HXL3_p_node& p_node, HXL3_equal_para& group,
                                               HXL3_node_list& list)
    : HXL3_d_node(HXL3_int_dim_tv(HXL3_SHARED_PARAMETER), p_node.g_node(), p_node.other_g_node(), list),
      p_node_(p_node),
      entry_(new HXL3_hes_node(*this, group)) {}

HXL3_equal_para_d_node* HXL3_make_equal_para_d_node(HXL3_p_node& p_node, HXL3_equal_para& group,
                                                    HXL3_node_list& list) {
  // Tested before anything is created, so a refusal leaves nothing behind: a curve place with 1
  // parameter can't join a surface group with 2.
  if (const HXL3_hes_node* present = group.members.first())
    if (present->member.as_d_node()->member_p_node()->n_parameters() != p_node.n_parameters()) return nullptr;
  auto* member = new HXL3_equal_para_d_node(p_node, group, list);
  p_node.d_node()->has_equal_para_member = true;
  member->reset();
  member->update_position_code();
  return member;
}

void HXL3_equal_para_d_node::destroy() {
  entry_->destroy();
  HXL3_d_node::destroy();
}

HXL3_satisfaction HXL3_equal_para_d_node::check_satisfied(HXL3_g_node*, HXL3_g_node*) const {
  double common = 0.0;
  if (!group().common_value(common)) return HXL3_satisfaction::not_checkable;
  const HXL3_geometry& geometry = *p_node_.g_node().geometry;
  HXL3_help_point present(geometry);
  HXL3_help_point_location(geometry, *p_node_.d_node()->dimension_data(), present);
  // The copy differs from the present point in the shared parameter alone, so the comparison isn't
  // disturbed by the other one.
  HXL3_help_point asked = present;
  if (p_node_.n_parameters() == 1) {
    asked.set_parameter(common);
  } else {
    const HXL3_surface_parameters at = present.uv();
    if (parameter_index() == 0)
      asked.set_uv(common, at.v);
    else
      asked.set_uv(at.u, common);
  }
  return asked.equal(present) ? HXL3_satisfaction::satisfied : HXL3_satisfaction::violated;
}

// --- Its place in the graph while solving ---

void HXL3_equal_para_d_node::set_aside() {
  // Retiring comes before the count is read below. If one live member remains, its own call
  // retires it, the count becomes 0 and the recursion ends.
  entry_->retire();
  mark_ends_used();
  HXL3_d_node::set_aside();
  if (group().member_count() == 1) group().members.first()->member.set_aside();  // equal to itself
}

void HXL3_equal_para_d_node::note_solved() { entry_->retire(); }

void HXL3_equal_para_d_node::mark_solved_numerically() {
  mark_solved();
  entry_->retire();
}

void HXL3_equal_para_d_node::hand_over(HXL3_g_node_list& list) {
  if (group().solve_state != HXL3_solve_state::solved) requeue_linked(list);
}

void HXL3_equal_para_d_node::reopen_paired_member() {
  HXL3_v_node* last = group().single_free_member();
  if (!last) return;
  // The list is circular and the free member stands at its back, so its successor is the first
  // entry. Of all retired members, just that one reopens the free member; the others do nothing
  // here.
  const HXL3_node* next = last->as_d_node()->equality_link()->next();
  if (next == entry_) last->as_d_node()->reset_h_nodes();
}

void HXL3_equal_para_d_node::use_last_member() {
  if (group().single_free_member() == this) h_nodes_to_used();
}

void HXL3_equal_para_d_node::reopen_last_member() {
  if (group().single_free_member() == this) reset_h_nodes();
}
