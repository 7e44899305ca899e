#pragma once

#include <cstdint>
#include <utility>

#include "interface/enumerations.h"

// How far solving came with a node. One scale for geometry and for constraints, with the gravest verdicts at
// its lower end: what has several keeps the lowest, until a stage takes it up again. Reported statuses are
// derived from it.
enum class HXL3_solve_state : std::int32_t {
  dropped = 0,
  over_defined = 1,  // what is known already contradicts it, or none of its ends could be placed
  unsolved = 2,      // where every evaluation starts
  unusable = 3,      // its numerical row can't be used
  redundant = 4,
  between_fixed = 5,
  between_set_members = 6,
  inconsistent_unknown = 7,
  inconsistent_other = 8,
  inconsistent_dimensions = 9,
  not_changed = 10,
  solved = 11,         // settled, and for geometry: still to be placed
  well_defined = 12,   // for geometry: placed where it was before
  under_defined = 13,  // for geometry: placed, and free to be elsewhere
  never_evaluated = 14,
};

// Whether a geometry may move.
enum class HXL3_level : std::int32_t { free = 0, fixed = 1 };

// A status as the application last heard it, with the two earlier ones that an undo returns to.
template <typename Status>
struct HXL3_status_history {
  Status current{};
  Status previous{};
  Status initial{};

  void accept() { initial = previous = current; }
  void save_as_previous() { previous = current; }
  void swap(HXL3_undo_mode which) { std::swap(current, which == HXL3_UNDO_TO_INITIAL ? initial : previous); }
  Status before(HXL3_undo_mode which) const { return which == HXL3_UNDO_TO_INITIAL ? initial : previous; }
};
