/*
 * Creates and deletes dimension systems and changes their settings. A system owns its globals,
 * which in turn lead to the driver and the journal; an entry scope comes first in each function
 * here that uses them directly. The other settings go through HXL3_call.
 */
#include "interface/call.h"
#include "interface/hxl3.h"

// --- Creation and deletion ---

HXL3_dimension_system* HXL3_new_dimension_system2(void* application, double linear_resolution,
                                                  double model_size) {
  return new HXL3_dimension_system(application, linear_resolution, model_size);
}

void HXL3_delete_dimension_system(HXL3_dimension_system* system) { delete system; }

HXL3_dimension_system::HXL3_dimension_system(void* application, double linear_resolution, double model_size)
    : globals(std::make_unique<HXL3_globals>()) {
  const HXL3_api_entry_scope entry(*this);
  const HXL3_journal_call call("HXL3_new_dimension_system2");  // the journal of a new system is off
  // Never null: the system's own address stands for a missing handle, and restate_creation turns
  // it back into null.
  globals->application_handle = application ? application : this;
  // The pointer isn't kept here; the destructor reaches the driver through globals->driver.
  new HXL3_idimension_system(linear_resolution, model_size);
}

HXL3_dimension_system::~HXL3_dimension_system() {
  const HXL3_api_entry_scope entry(*this);
  // The journal is released after the driver is deleted, so that the deletion can still be
  // written.
  HXL3_journalled("HXL3_delete_dimension_system", this, [this] { delete globals->driver; });
  if (globals->journal) HXL3_journal_release();
}

// --- Settings ---

using system_driver = HXL3_idimension_system;

void HXL3_set_resolution(HXL3_dimension_system* system, double linear_resolution, double model_size) {
  HXL3_call("HXL3_set_resolution", system, &HXL3_model_building::set_resolution, linear_resolution,
            model_size);
}

void HXL3_get_resolution(HXL3_dimension_system* system, double* linear_resolution, double* model_size) {
  HXL3_call("HXL3_get_resolution", system, &HXL3_model_building::get_resolution,
            HXL3_journal_output{linear_resolution}, HXL3_journal_output{model_size});
}

void HXL3_set_option(HXL3_dimension_system* system, HXL3_option option) {
  HXL3_call("HXL3_set_option", system, &HXL3_model_building::set_option, option);
}

void HXL3_set_p3_mode(HXL3_dimension_system* system, bool on) {
  HXL3_call("HXL3_set_p3_mode", system, &HXL3_model_building::set_p3_mode, on);
}

// Not journalled, as it doesn't pass through HXL3_call. The entry scope must come before
// HXL3_current_globals(), which isn't told which system is meant.
void HXL3_set_profiler(HXL3_dimension_system* system, const HXL3_profiler& profiler) {
  const HXL3_api_entry_scope entry(*system);
  const HXL3_globals& globals = HXL3_current_globals();
  globals.driver->report_statistics = profiler.statistics;
  globals.timer_registry->clock = profiler.clock;
  globals.timer_registry->report = profiler.stage;
}

bool HXL3_debug_xmit(HXL3_dimension_system* system, const char* path, int samples) {
  const auto work = [&](system_driver& current) { return current.enquiries.debug_xmit(path, samples, true); };
  return HXL3_call_refreshed("HXL3_debug_xmit", system, work, path, samples);
}
