#pragma once

#include <algorithm>
#include <string_view>

#include "application/application.h"
#include "driver/dimension_system.h"
#include "foundation/resolution_statistics.h"

// Whether this strategy has solved a problem since the whole model was last placed.
inline bool was_solved_by(application& app, const char* strategy) {
  const HXL3_api_entry_scope entry(*app.system());
  return std::ranges::count(HXL3_current_globals().statistics->strategies, std::string_view(strategy)) > 0;
}
