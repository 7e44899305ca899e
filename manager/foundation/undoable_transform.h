#pragma once

#include "foundation/pooled.h"
#include "foundation/transform_3d.h"
#include "foundation/undoable.h"

// The change of a geometry: a rigid motion, and the growth of its value (the radius).
struct HXL3_geometry_change {
  HXL3_transform_3d motion;
  double value = 0;

  friend HXL3_geometry_change operator*(const HXL3_geometry_change& later,
                                        const HXL3_geometry_change& earlier) {
    return {later.motion * earlier.motion, earlier.value + later.value};
  }
  HXL3_geometry_change inverse() const { return {motion.inverse(), -value}; }
};

// The base of all geometry: its undoable change since its source was read.
class HXL3_undoable_transform : public HXL3_pooled {
 public:
  HXL3_undoable_transform() = default;
  HXL3_undoable_transform(const HXL3_undoable_transform&) = default;
  HXL3_undoable_transform& operator=(const HXL3_undoable_transform&) = default;
  virtual ~HXL3_undoable_transform() = default;

  void set_transform(const HXL3_transform_3d& motion) { change_.set({motion, current_value()}); }
  void apply_current(const HXL3_transform_3d& motion) {
    set_transform(has_changed() ? motion * current_transform() : motion);
  }
  void set_value(double value) { change_.set({current_transform(), value}); }
  void set_change(const HXL3_geometry_change& change) { change_.set(change); }
  void add_to_value(double growth) { set_value(current_value() + growth); }

  // See HXL3_undoable.
  void clear_change() { change_.clear(); }
  void reset() { change_.reset(); }
  void undo() { change_.undo(); }
  void merge() { change_.merge(); }
  void commit() { change_.commit(); }

  // The change of the current phase. None in phase 0, and after take_in_change().
  const HXL3_geometry_change& current_change() const { return change_.current(); }
  const HXL3_transform_3d& current_transform() const { return current_change().motion; }
  double current_value() const { return current_change().value; }
  bool has_changed() const { return change_.is_changed(); }
  const HXL3_geometry_change& last_change() const { return change_.made(); }  // also after take_in_change()
  std::uint32_t revision() const { return change_.revision(); }

  HXL3_transform_3d full_transform() const { return current_transform() * change_.total().motion; }
  HXL3_transform_3d motion_since_start() const {  // of all steps that can be undone
    return change_.is_folded() ? current_transform() : full_transform();
  }
  double growth_since_start() const {
    return change_.is_folded() ? current_value() : current_value() + change_.total().value;
  }
  // Both, also after take_in_change().
  HXL3_geometry_change change_since_start() const {
    return change_.is_folded() ? change_.made() : change_.made() * change_.total();
  }

 protected:
  void take_in_change() { change_.take_in(); }
  void note_other_source() { change_.note_other_base(); }

 private:
  HXL3_undoable<HXL3_geometry_change> change_;
};
