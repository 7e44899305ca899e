#pragma once

#include <array>
#include <cassert>
#include <cstdint>
#include <utility>

#include "foundation/globals.h"
#include "foundation/heap_optional.h"

// Each undoable value has two working copies. The phase of the current system selects one of them: 1 for the
// real values, 2 for a comparison, 0 for the values of the application. It is restored at the end of the
// scope.
class HXL3_phase_scope {
 public:
  explicit HXL3_phase_scope(int phase)
      : saved_phase_(std::exchange(HXL3_current_globals().undo_phase, phase)) {}
  ~HXL3_phase_scope() { HXL3_current_globals().undo_phase = saved_phase_; }
  HXL3_phase_scope(const HXL3_phase_scope&) = delete;
  HXL3_phase_scope& operator=(const HXL3_phase_scope&) = delete;

 private:
  const int saved_phase_;
};

// Within its scope, all values are read as the application has them, without the changes of the evaluation.
// They can't be changed there.
class HXL3_as_drawn : HXL3_phase_scope {
 public:
  HXL3_as_drawn() : HXL3_phase_scope(0) {}
};

// An undoable change of a value, made by evaluations.
//
// The total is the change of all earlier steps, the current change that of the present step. To undo a step,
// the change is replaced by its inverse and then committed like any other. Changes are numbers or vectors,
// which are added, or rigid motions, which are composed.
template <typename Change>
class HXL3_undoable {
 public:
  const Change& current() const { return is_changed() ? copy(phase()) : unchanged; }
  bool is_changed() const { return is_changed_[phase()]; }
  const Change& total() const { return has_total_ ? *total_ : unchanged; }
  // The change of this step, also after take_in().
  const Change& made() const { return is_changed() || is_taken_in() ? copy(phase()) : unchanged; }
  bool is_folded() const { return is_folded_; }
  // Different after each change and in each phase. Results that depend on the value may be cached with it.
  std::uint32_t revision() const { return 4 * revision_ + static_cast<std::uint32_t>(phase()); }

  // The base value now includes the change. So the current change is none, but it is kept for undo().
  void take_in() { is_taken_in_ |= std::exchange(is_changed_[1], false); }
  // The base value has changed.
  void note_other_base() { ++revision_; }

  void set(const Change& change) {
    assert(phase() != 0);  // the values of the application are constant
    store(phase(), change);
    ++revision_;
  }
  void add(const Change& change) { set(compose(change, current())); }
  void clear() {
    assert(phase() != 0);
    if (is_taken_in()) {  // the copy of phase 2 is relative to the same base
      store(2, compose(is_changed_[2] ? copy(2) : unchanged, inverse(copy(1))));
      is_taken_in_ = false;
    }
    revision_ += std::exchange(is_changed_[phase()], false);
  }

  void reset() {
    is_changed_ = {};
    has_total_ = is_taken_in_ = is_folded_ = is_inverted_ = false;
    ++revision_;
  }

  // Replaces the change by the one back to the initial state. A second call inverts it again.
  void undo() {
    if (!is_folded_) set(compose(made(), total()));
    is_folded_ = true;
    set(inverse(made()));
    is_inverted_ = !is_inverted_;
  }

  // Replaces the change by the one back to the previous state. Returns false without effect when it is
  // inverted already.
  bool merge() {
    if (is_inverted_) return false;
    if (is_folded_) set(compose(made(), inverse(total())));
    is_folded_ = false;
    set_total(compose(made(), total()));
    set(inverse(made()));
    return true;
  }

  // Ends a step: its change is added to the total.
  void commit() {
    const bool has_moved = is_changed() || is_taken_in();
    if (has_moved || is_folded_) {
      const Change change = is_inverted_ ? inverse(made()) : made();
      set_total(is_folded_ ? change : compose(change, total()));
    }
    is_folded_ = is_folded_ && is_inverted_;
    is_inverted_ = false;
  }

 private:
  static constexpr Change unchanged{};

  static int phase() { return HXL3_current_globals().undo_phase; }
  bool is_taken_in() const { return is_taken_in_ && phase() == 1; }
  const Change& copy(int of_phase) const { return of_phase == 1 ? first_copy_ : *second_copy_; }
  void store(int for_phase, const Change& change) {
    if (for_phase == 1)
      first_copy_ = change, is_taken_in_ = false;
    else
      second_copy_ = change;
    is_changed_[for_phase] = true;
  }

  void set_total(const Change& total) {
    total_ = total;
    has_total_ = true;
  }

  static Change compose(const Change& later, const Change& earlier) {
    if constexpr (requires { earlier.inverse(); })
      return later * earlier;
    else
      return earlier + later;
  }
  static Change inverse(const Change& change) {
    if constexpr (requires { change.inverse(); })
      return change.inverse();
    else
      return -change;
  }

  std::uint32_t revision_ = 1;
  bool is_taken_in_ = false;  // the change of phase 1
  bool is_folded_ = false;    // the change includes the total
  bool is_inverted_ = false;  // the change leads back from the new state
  // By phase, false in phase 0. Most values are unchanged, so that their copies needn't be read or written.
  std::array<bool, 3> is_changed_{};
  bool has_total_ = false;
  HXL3_heap_optional<Change> total_;  // none in a first evaluation
  HXL3_heap_optional<Change> second_copy_;
  Change first_copy_{};
};

using HXL3_undoable_real = HXL3_undoable<double>;
