#include "driver/dimension_system.h"

#include <utility>

#include "driver/idimension_system.h"

namespace {

HXL3_implementation* innermost_call = nullptr;

// A driver has no globals while it is being made or ended.
void make_current(const HXL3_idimension_system* driver) {
  if (driver && driver->idimsys_implementation) driver->idimsys_implementation->make_current();
}

void make_current(HXL3_implementation& implementation) {
  implementation.make_current();
  make_current(implementation.driver);
}

}  // namespace

HXL3_api_entry_scope::HXL3_api_entry_scope(const HXL3_dimension_system& system)
    : interrupted(std::exchange(innermost_call, system.implementation.get())) {
  make_current(*innermost_call);
}

// After the outermost call its system stays current.
HXL3_api_entry_scope::~HXL3_api_entry_scope() {
  innermost_call = interrupted;
  if (interrupted) make_current(*interrupted);
}

HXL3_current_system_scope::HXL3_current_system_scope(HXL3_idimension_system* driver)
    : saved_driver(HXL3_current_hxl3_globals().driver) {
  if (!driver) return;
  make_current(driver);
  HXL3_current_hxl3_globals().driver = driver;
}

HXL3_current_system_scope::~HXL3_current_system_scope() {
  make_current(saved_driver);
  HXL3_current_hxl3_globals().driver = saved_driver;
}
