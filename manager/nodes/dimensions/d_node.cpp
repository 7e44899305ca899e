#include "nodes/dimensions/d_node.h"

#include "model/dimension_help_points.h"
#include "model/frustum.h"
#include "nodes/caller_arrays.h"
#include "nodes/cf_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/p_node.h"
#include "nodes/quantities/variable_g_node.h"

// --- Construction ---

HXL3_d_node::HXL3_d_node(std::unique_ptr<HXL3_internal_dimension> internal, HXL3_g_node& g1, HXL3_g_node& g2,
                         HXL3_node_list& list, void* application_pointer, std::optional<std::int32_t> type)
    : HXL3_v_node(list, !application_pointer),
      type_(type.value_or(HXL3_DISTANCE)),
      ends_{&g1, &g2},
      first_half_edge_(*this, g1),
      second_half_edge_(*this, g2) {
  if (application_pointer || internal) {
    data_ = std::make_unique<HXL3_dimension_data>(application_pointer, std::move(internal), this,
                                                  g1.geometry.get(), g2.geometry.get(), type);
    type_ = data_->type();
    note_help_points();
  }
  if (is_internal()) move_to_back();
  HXL3_current_graph().dimension_answers.add(*this);
}

HXL3_d_node::~HXL3_d_node() {
  if (answer_index >= 0) HXL3_current_graph().dimension_answers.remove(*this);
}

void HXL3_d_node::destroy() {
  // A dimension that fixes a parameter only refers to the parameter node, which belongs to another dimension.
  for (const HXL3_h_node* half_edge : {&h_node_1(), &h_node_2()})
    if (half_edge->p_node && !is_dimension(HXL3_SHARED_PARAMETER)) half_edge->p_node->destroy();
  if (variable_link) {
    // The main variable of this dimension is erased with it.
    HXL3_variable_g_node& variable = *variable_node();
    if (variable.main_node() == this)
      variable.destroy();
    else
      variable_link->destroy();
  }
  if (!is_internal()) {
    HXL3_current_graph().changes.remove(*this);
    HXL3_frustum::HXL3_erased_node(HXL3_D_NODE, this, application_pointer());
  }
  h_node_2().destroy();
  h_node_1().destroy();
  HXL3_v_node::destroy();
}

// --- What it is ---

bool HXL3_d_node::is_rigid() const { return dimension_data() && dimension_data()->is_rigid(); }

// --- An evaluation ---

void HXL3_d_node::reset() {
  HXL3_v_node::reset();
  update_record();
  update_position_code();
  compute_dof();
}

bool HXL3_d_node::query_application() {
  HXL3_v_node::query_application();
  // With a reversed alignment, it counts as a new constraint: parts may turn over for it.
  if (was_satisfied && has_new_value && !directions_in_sense()) was_satisfied = has_new_value = false;
  note_help_points();
  checked_state_ = {};
  freedom_count_ = -1;
  return is_internal();  // a copy shares its data, and isn't informed when they change
}

void HXL3_d_node::note_help_points() const {
  if (data_ && data_->n_help_points() > 0) HXL3_current_graph().seen.note_help_points();
}

void HXL3_d_node::refresh_between_known() { update_record(); }

void HXL3_d_node::update_record() {
  if (!data_ || joins_points()) return;
  const auto has_p_node = [this](HXL3_g_node* end) {
    return end->geometry->n_parameters() > 0 && end->find_p_node(*this);
  };
  data_->has_parameter_nodes = has_p_node(g_node_1()) || has_p_node(g_node_2());
  const HXL3_geometry &g1 = *g_node_1()->geometry, &g2 = *g_node_2()->geometry;
  data_->update(g1, g2);
  match_sides_to_directions();
  if (const HXL3_g_node* plane = common_plane())
    data_->update_flat_side(g1, g2, plane->geometry->direction(), g_node_2()->is_fixed());
}

// Planes that touch keep their last sides. These contradict the directions when one of the planes has turned
// over, or has to turn over for another alignment. It is taken to be the one that isn't fixed, or the newer
// one. It stays on its side of the other plane, which now lies on the opposite side of it.
void HXL3_d_node::match_sides_to_directions() {
  const HXL3_g_node &end1 = *g_node_1(), &end2 = *g_node_2();
  auto& [side1, side2] = data_->half_space_pair;
  if (!is_dimension(HXL3_DISTANCE) || half_space_code() != 0 || !end1.geometry->is_plane() ||
      !end2.geometry->is_plane() || side1 == HXL3_side::none || side2 == HXL3_side::none)
    return;
  const bool are_opposite = data_->are_opposite(*end1.geometry, *end2.geometry);
  if ((HXL3_is_positive(side1) == HXL3_is_positive(side2)) == are_opposite) return;
  const bool turns_first = end2.is_fixed() || (!end1.is_fixed() && end1.number > end2.number);
  HXL3_side& of_turned = turns_first ? side1 : side2;
  of_turned = HXL3_is_positive(of_turned) ? HXL3_side::inferred_negative : HXL3_side::inferred_positive;
}

// The search for a contact starts at the help points. From their initial positions it could find a place
// where a line crosses a curve instead of touching it.
void HXL3_d_node::update_record_in_place() {
  std::vector<std::pair<const HXL3_geometry*, HXL3_help_point>> places;
  if (data_ && data_->n_help_points() > 0)
    for (const HXL3_g_node* end : ends()) {
      HXL3_help_point place(*end->geometry);
      if (HXL3_help_point_location(*end->geometry, *data_, place))
        places.emplace_back(end->geometry.get(), place);
    }
  update_record();
  for (const auto& [geometry, place] : places) data_->set_help_parameters_for(*geometry, place);
}

void HXL3_d_node::report_status(HXL3_undo_mode since) {
  if (is_internal()) return;
  HXL3_v_node::report_status(since);
  for (const HXL3_h_node* half_edge : {&first_half_edge_, &second_half_edge_})
    if (half_edge->p_node) half_edge->p_node->report_status();
}

void HXL3_d_node::output_help_points() {
  if (data_) data_->output_help_points();
}

void HXL3_d_node::save_as_previous() {
  HXL3_v_node::save_as_previous();
  if (data_) data_->commit_help_points();
}

// --- Ends that can't move against each other, since they are fixed or in one set ---

HXL3_set_g_node* HXL3_d_node::common_rigid_set() const {
  return g_node_1()->same_rigid_set(*g_node_2()) ? g_node_1()->rigid_set() : nullptr;
}

bool HXL3_d_node::ends_fixed() const { return g_node_1()->is_fixed() && g_node_2()->is_fixed(); }

// --- For the caller ---

int HXL3_d_node::g_nodes(int room, HXL3_g_node** nodes, void** pointers) const {
  HXL3_caller_arrays ends(room, nodes, pointers);
  ends.add(are_ends_exchanged ? *g_node_2() : *g_node_1());
  ends.add(are_ends_exchanged ? *g_node_1() : *g_node_2());
  return ends.count();
}

int HXL3_d_node::p_nodes(int room, HXL3_p_node** nodes, void** pointers) {
  HXL3_caller_arrays parameters(room, nodes, pointers);
  for (HXL3_g_node* end : ends()) {
    HXL3_p_node* parameter = end->find_p_node(*this);
    if (parameter && !parameter->is_internal()) parameters.add(*parameter);
  }
  return parameters.count();
}
