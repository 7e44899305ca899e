#pragma once

#include <array>
#include <cassert>
#include <cstdint>
#include <utility>

#include "foundation/globals.h"
#include "foundation/seldom.h"

// Every undoable value has two working copies. The phase of the current system says which of them counts: 1,
// but for comparisons, which use the other one as long as this lives.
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

// As long as it lives, all is read where the application has it, as if nothing had moved since. Nothing can
// be changed there.
class HXL3_as_drawn : HXL3_phase_scope {
 public:
  HXL3_as_drawn() : HXL3_phase_scope(0) {}
};

// A change that evaluations make to a value and that can be taken back.
//
// The total is what earlier steps did, the current change what this step adds to it. To undo a step, the
// change is turned into its own inverse and then committed like any other. The changes are numbers or
// vectors, which add up, or rigid motions, which are composed.
template <typename Change>
class HXL3_undoable {
 public:
  const Change& current() const { return is_changed() ? copy(phase()) : unchanged; }
  bool is_changed() const { return is_changed_[phase()]; }
  const Change& total() const { return has_total_ ? *total_ : unchanged; }
  // What the change was, also when it has been taken in.
  const Change& made() const { return is_changed() || is_taken_in() ? copy(phase()) : unchanged; }
  bool is_folded() const { return is_folded_; }
  // Another one after every change and in every phase: what was found out about the value holds as long as
  // this stays.
  std::uint32_t revision() const { return 4 * revision_ + static_cast<std::uint32_t>(phase()); }

  // What the value was before has become what it is now. So nothing is left on top of it, but the change is
  // kept for the way back.
  void take_in() { is_taken_in_ |= std::exchange(is_changed_[1], false); }
  // It has become another one before any change.
  void note_other_base() { ++revision_; }

  void set(const Change& change) {
    assert(phase() != 0);  // as drawn there is nothing to change
    store(phase(), change);
    ++revision_;
  }
  void add(const Change& change) { set(compose(change, current())); }
  void clear() {
    assert(phase() != 0);
    if (is_taken_in()) {  // the trial counts from there, too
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

  // Turns the change into the way back to the initial state; a second call turns it round again.
  void undo() {
    if (!is_folded_) set(compose(made(), total()));
    is_folded_ = true;
    set(inverse(made()));
    is_inverted_ = !is_inverted_;
  }

  // Turns the change into the way back to the previous state. False, and nothing done, when it leads back
  // already.
  bool merge() {
    if (is_inverted_) return false;
    if (is_folded_) set(compose(made(), inverse(total())));
    is_folded_ = false;
    set_total(compose(made(), total()));
    set(inverse(made()));
    return true;
  }

  // Closes a step: its change enters the total.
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
  bool is_folded_ = false;    // the change contains the total
  bool is_inverted_ = false;  // the change leads from the new state back
  // In each phase; as drawn nothing is. Most are unchanged, and then the copies needn't be read or written.
  std::array<bool, 3> is_changed_{};
  bool has_total_ = false;
  HXL3_seldom<Change> total_;  // none in a first evaluation
  HXL3_seldom<Change> second_copy_;
  Change first_copy_{};
};

using HXL3_undoable_real = HXL3_undoable<double>;
