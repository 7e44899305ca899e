#pragma once

#include "application/application.h"
#include "driver/dimension_system.h"
#include "foundation/resolution_statistics.h"

// Whether this strategy has solved a problem of the last evaluation.
inline bool was_solved_by(application& app, const char* strategy) {
  const HXL3_api_entry_scope entry(*app.system());
  return HXL3_current_globals().statistics->solved_by.contains(strategy);
}
