#pragma once

#include <cstdint>
#include <utility>

#include "interface/enumerations.h"

// The progress of an evaluation for a geometry or variable. The final result is its status.
enum class HXL3_solve_state : std::int32_t {
  unsolved,  // initial state
  failed,    // no solution was found: it stays where it was
  placed,
  determined,  // placed, and can't move
};

// The status from the last evaluation, until the end of the present one, and two earlier ones for undo.
template <typename Status>
class HXL3_status_history {
 public:
  Status current{};

  // Whether no evaluation has set the status yet.
  bool is_new() const { return current == Status{}; }

  void accept() { initial_ = previous_ = current; }
  void save_as_previous() { previous_ = current; }
  void swap(HXL3_undo_mode which) {
    std::swap(current, which == HXL3_UNDO_TO_INITIAL ? initial_ : previous_);
  }
  Status before(HXL3_undo_mode which) const { return which == HXL3_UNDO_TO_INITIAL ? initial_ : previous_; }

 private:
  Status previous_{};
  Status initial_{};
};

// The status as it is reported with the present option (HXL3_set_option).
HXL3_g_node_status HXL3_reported_status(HXL3_g_node_status found);
HXL3_d_node_status HXL3_reported_status(HXL3_d_node_status found);
