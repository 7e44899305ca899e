/*
 * Counts a strategy in the current statistics, if any are kept and it solved its problem.
 */
#include "foundation/strategies.h"

#include "foundation/globals.h"
#include "foundation/resolution_statistics.h"

void HXL3_note_strategy(const char* name, bool is_solved) {
  if (HXL3_resolution_statistics* statistics = HXL3_current_globals().statistics; statistics && is_solved)
    statistics->add_strategy(name);
}
