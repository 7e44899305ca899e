#pragma once

#include <cstdint>
#include <utility>

#include "interface/enumerations.h"

// How far an evaluation has come with geometry, or a variable. What became of it in the end is its status.
enum class HXL3_solve_state : std::int32_t {
  unsolved,  // where every evaluation starts
  failed,    // has found no place, and stays where it was
  placed,
  determined,  // placed where it can't leave
};

// What the last evaluation has found, until the present one judges in its end. An undo returns to one of the
// two earlier ones.
template <typename Status>
class HXL3_status_history {
 public:
  Status current{};

  // No evaluation has judged it yet.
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

// As far as the application wants them to be told apart.
HXL3_g_node_status HXL3_reported_status(HXL3_g_node_status found);
HXL3_d_node_status HXL3_reported_status(HXL3_d_node_status found);
