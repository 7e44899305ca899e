/*
 * Keeps the motion and the value of a geometry as one undoable change. A setter of either passes
 * the other on as it stands, because change_.set takes both. The rest is forwarded to change_.
 */
#include "foundation/undoable_transform.h"

void HXL3_undoable_transform::set_transform(const HXL3_transform_3d& motion) {
  change_.set({motion, current_value()});
}

void HXL3_undoable_transform::set_value(double value) { change_.set({current_transform(), value}); }

void HXL3_undoable_transform::add_to_value(double growth) { set_value(current_value() + growth); }

void HXL3_undoable_transform::apply_current(const HXL3_transform_3d& motion) {
  // The new motion stands on the left, so it acts after the present one.
  set_transform(motion * current_transform());
}

void HXL3_undoable_transform::clear_change() { change_.clear(); }
void HXL3_undoable_transform::set_inverse_of_total() { change_.set_inverse_of_total(); }
void HXL3_undoable_transform::set_undo_change() { change_.set_undo_change(); }
void HXL3_undoable_transform::reset() { change_.reset(); }
void HXL3_undoable_transform::undo() { change_.undo(); }
void HXL3_undoable_transform::merge() { change_.merge(); }
void HXL3_undoable_transform::commit() { change_.commit(); }

HXL3_transform_3d HXL3_undoable_transform::step_motion() const {
  // The total comes in only while the change isn't folded and undo is off.
  return change_.is_folded() || undo_enabled() ? current_transform() : full_transform();
}
