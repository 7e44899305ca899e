/*
 * Keeps a constraint in step with the application's data and reports its status. A query notes
 * changes with the graph, while the status goes out separately, after the ends have become known
 * or unknown relative to each other. Help points and the value holder live in the constraint data,
 * so their calls do nothing where there is none.
 */
#include "nodes/v_node.h"

#include "nodes/cf_node.h"
#include "nodes/node_lists.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"

HXL3_v_node::HXL3_v_node(HXL3_node_list& list, bool is_internal)
    : HXL3_queried_node(&list), number(++HXL3_current_graph().node_count), is_internal_(is_internal) {}

HXL3_v_node::~HXL3_v_node() = default;

void* HXL3_v_node::application_pointer() const { return data_ ? data_->application_pointer() : nullptr; }

// --- An evaluation ---

void HXL3_v_node::reset() { between_known = false; }

void HXL3_v_node::start_step() {
  if (!data_) return;
  data_->reload_fixed_help_points();
  data_->reload_free_help_points();
}

void HXL3_v_node::update_from_application() {
  if (answer_index < 0)
    query_application();
  else
    HXL3_current_graph().dimension_answers.refresh(*this);
}

// The answer is false even after a change: that is told by the graph's list of changes and by
// has_new_value.
bool HXL3_v_node::query_application() {
  bool is_changed = variable_link && variable_link->refresh_coefficient();
  if (data_ && data_->reload_cache())
    is_changed |= !variable_link || as_d_node();  // a driven radius has nothing else that can change
  if (is_changed && !is_internal()) {
    HXL3_current_graph().changes.add(*this);
    has_new_value = !reported.is_new();
  }
  return false;
}

void HXL3_v_node::report_status(HXL3_undo_mode since) {
  if (!is_internal()) data_->report_status(reported.before(since), reported.current);
}

void HXL3_v_node::undo_to_initial() {
  if (data_) data_->undo_help_points();
}

void HXL3_v_node::undo_to_previous() {
  if (data_) data_->merge_help_points();
  reported.swap(HXL3_UNDO_TO_PREVIOUS);
}

void HXL3_v_node::update_internal_status() {
  const bool is_known = is_between_known();
  bool has_changed = is_known != between_known;
  between_known = is_known;
  if (has_changed) {
    if (is_known)
      set_aside();
    else
      restore_set_aside();
  }

  HXL3_d_node_status found = HXL3_D_UNKNOWN;
  if (is_known) found = common_rigid_set() ? HXL3_D_BETWEEN_SET_MEMBERS : HXL3_D_BETWEEN_FIXED;
  found = HXL3_reported_status(found);
  // Known ends can pass from fixed to a common rigid set, which changes the status while
  // between_known stays true. With unknown ends, a differing status alone reports nothing.
  has_changed |= is_known && found != reported.current;
  if (!has_changed) return;

  // the application isn't queried for constraints between known geometry
  HXL3_current_graph().dimension_answers.invalidate(*this);
  // The old status has to be saved before it is overwritten, since the report gives both.
  reported.save_as_previous();
  reported.current = found;
  report_status(HXL3_UNDO_TO_PREVIOUS);
  reported.accept();
}

// --- Its value ---

HXL3_variable_g_node* HXL3_v_node::variable_node() const {
  return variable_link ? &variable_link->variable() : nullptr;
}

bool HXL3_v_node::unlink_variable(HXL3_cf_node* link) {
  // A link other than the present one changes nothing, and the caller learns that from the answer.
  if (variable_link != link) return false;
  variable_link = nullptr;
  HXL3_current_graph().dimension_answers.invalidate(*this);
  return true;
}

void HXL3_v_node::clear_value_holder() {
  if (data_) data_->clear_value_holder();
}
