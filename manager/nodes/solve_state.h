#pragma once

#include <cstdint>
#include <utility>

#include "interface/enumerations.h"

// How far an evaluation has come with geometry, or a variable. What became of it in the end is its status.
enum class HXL3_solve_state : std::int32_t {
  unsolved,  // where every evaluation starts
  solved,    // taken out of the graph, and still to be placed
  lost,      // has found no place, and stays where it was
  placed,
  held,  // placed where it can't leave
};

// Whether a geometry may move.
enum class HXL3_level : std::int32_t { free, fixed };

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

// As far as the application wants them to be told apart.
HXL3_g_node_status HXL3_as_asked(HXL3_g_node_status found);
HXL3_d_node_status HXL3_as_asked(HXL3_d_node_status found);
