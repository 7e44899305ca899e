/*
 * Toggles the journal of a dimension system: one call switches it on if it is off, the next
 * switches it off. Since the system exists before its journal, switching on first writes the call
 * that would have created it and a few notes about its contents. The calls restated here get empty
 * work, so they are written without being carried out.
 */
#include <string>
#include <string_view>

#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "foundation/journal.h"
#include "interface/hxl3.h"

namespace {

constexpr const char* default_path = "hxl3.jou";

void note_contents(const HXL3_node_lists& lists) {
  const int geometry = lists.unknown_g_nodes.count() + lists.resolved_g_nodes.count();
  const int dimensions = lists.d_nodes.count();
  const int radii = lists.r_nodes.count();
  const int equations = lists.e_nodes.count();
  if (geometry + dimensions + radii + equations == 0) return;
  HXL3_journal_note("The initial state of this 3D HXL is non-empty. ");
  HXL3_journal_note("Number of geometry nodes: " + std::to_string(geometry));
  HXL3_journal_note("Number of dimension nodes: " + std::to_string(dimensions));
  HXL3_journal_note("Number of radius nodes: " + std::to_string(radii));
  HXL3_journal_note("Number of equation nodes: " + std::to_string(equations));
}

// The system was created before the journal was switched on: writes the call that created it.
void restate_creation(const HXL3_dimension_system* system) {
  // The constructor stores the system itself as the handle if the application gave none, so that
  // case is written as null.
  const HXL3_globals& settings = HXL3_current_globals();
  const void* handle = settings.application_handle == system ? nullptr : settings.application_handle;
  HXL3_journalled(
      "HXL3_dimension_system", system, [] {}, handle, settings.linear_resolution, settings.model_size);
  HXL3_journal_note("3D HXL Version " + std::string(HXL3_version));
  HXL3_journal_note("Build Date/Time " __DATE__ " " __TIME__);
  note_contents(HXL3_current_graph());
}

void restate_option(const HXL3_dimension_system* system) {
  const HXL3_option option = HXL3_current_globals().op_status_option;
  if (option == HXL3_globals{}.op_status_option) return;
  HXL3_journalled(
      "HXL3_set_option", system, [] {}, option);
}

}  // namespace

// Returns whether the journal is on afterwards: false means either that it was switched off or
// that the file couldn't be acquired.
bool HXL3_journal2(HXL3_dimension_system* system, const char* path) {
  const HXL3_api_entry_scope entry(*system);
  // Both sources are null-terminated strings, so data() can be passed on as a C string.
  const std::string_view file = path != nullptr ? path : default_path;
  const bool on = HXL3_current_globals().journal == nullptr;
  if (on) {
    if (!HXL3_journal_acquire(file.data())) return false;
    restate_creation(system);
  }
  restate_option(system);

  const auto answer = [on] { return on; };
  if (file.empty() || file == default_path) {
    HXL3_journalled("HXL3_journal", system, answer);
  } else {
    const auto write_path = [file](HXL3_journal_call& call) { call.item('"' + std::string(file) + '"'); };
    HXL3_journalled("HXL3_journal2", system, answer, write_path);
  }

  if (!on) {
    // Written while the journal is still open, so that it ends with a deletion; the system itself
    // lives on.
    HXL3_journalled("HXL3_delete_dimension_system0", system, [] {});
    HXL3_journal_release();
  }
  return on;
}
