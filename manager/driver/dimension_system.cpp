/*
 * Makes a system's globals current on entry to an interface call and the interrupted ones on exit,
 * so scopes must end in reverse order.
 */
#include "driver/dimension_system.h"

#include <utility>

namespace {

HXL3_globals* innermost_call = nullptr;

}  // namespace

HXL3_api_entry_scope::HXL3_api_entry_scope(const HXL3_dimension_system& system)
    : interrupted(std::exchange(innermost_call, system.globals.get())) {
  innermost_call->make_current();
}

HXL3_api_entry_scope::~HXL3_api_entry_scope() {
  innermost_call = interrupted;
  if (interrupted) interrupted->make_current();
}
