#include "foundation/undoable_transform.h"

#include <utility>

namespace {

bool in_first_phase() { return HXL3_current_globals().undo_phase == 1; }

}  // namespace

void HXL3_undoable_transform::set_transform(const HXL3_transform_3d& motion) {
  change_.set({motion, current_value()});
}

void HXL3_undoable_transform::set_value(double value) { change_.set({current_transform(), value}); }

void HXL3_undoable_transform::add_to_value(double growth) { set_value(current_value() + growth); }

void HXL3_undoable_transform::apply_current(const HXL3_transform_3d& motion) {
  set_transform(motion * current_transform());
}

void HXL3_undoable_transform::apply_change(const HXL3_transform_3d& place, const HXL3_transform_3d* motion) {
  set_undo_change();
  if (change_.is_folded() || !undo_enabled())
    apply_current(place);
  else if (motion)
    apply_current(*motion);
  else
    apply_current(place * (saved_ ? *saved_ : change_.total().motion).inverse());
}

void HXL3_undoable_transform::apply_current_saving(const HXL3_transform_3d& motion) {
  if (in_first_phase() && undo_enabled() && !next_saved_)
    next_saved_ =
        std::make_shared<HXL3_transform_3d>(change_.is_folded() ? current_transform() : full_transform());
  apply_current(motion);
}

void HXL3_undoable_transform::set_saved(const HXL3_transform_3d* place) {
  if (!in_first_phase() || !undo_enabled()) return;
  next_saved_ = place ? std::make_shared<HXL3_transform_3d>(*place) : nullptr;
}

void HXL3_undoable_transform::clear_change() {
  change_.clear();
  if (in_first_phase()) next_saved_ = change_.is_folded() ? nullptr : saved_;
}

void HXL3_undoable_transform::set_inverse_of_total() {
  change_.set_inverse_of_total();
  if (in_first_phase()) next_saved_.reset();
}

void HXL3_undoable_transform::set_undo_change() {
  change_.set_undo_change();
  if (undo_enabled() && saved_ && !change_.is_folded())
    change_.set({*saved_ * change_.total().motion.inverse()});
  if (in_first_phase()) next_saved_.reset();
}

void HXL3_undoable_transform::reset() {
  change_.reset();
  saved_.reset();
  next_saved_.reset();
}

void HXL3_undoable_transform::undo() { change_.undo(); }

void HXL3_undoable_transform::merge() {
  if (change_.merge()) std::swap(saved_, next_saved_);
}

void HXL3_undoable_transform::commit() {
  change_.commit();
  saved_ = next_saved_;
}

HXL3_transform_3d HXL3_undoable_transform::current_change(const HXL3_undoable_transform& reference) const {
  if (change_.is_folded()) return current_transform();
  if (!reference.undo_enabled()) return full_transform();
  if (!reference.saved_) return current_transform();
  return current_transform() * reference.change_.total().motion * reference.saved_->inverse();
}
