/*
 * Keeps a place as the sum of base_ and change_, and chooses by the declared kind of geometry
 * which of their fields count. The set_base functions write base_ directly, while the move
 * functions turn a target into its difference from current() and add that to change_. Reading goes
 * through position_of(), which takes a stored point as it is or evaluates the geometry at the
 * parameters. rebase() ends the cycle by making the sum the new base.
 */
#include "model/dd_help_point.h"

#include "model/geometry.h"

namespace {

using kind = HXL3_g_node_type;

// A sweep surface is listed here and in has_parameter(), so its point and its u are both in use. A
// circle is in neither list: its place is the angle in u.
bool stores_point(const HXL3_geometry& g) {
  switch (g.declared_kind()) {
    case kind::point:
    case kind::line:
    case kind::plane:
    case kind::cylinder:
    case kind::sphere:
    case kind::sweep_surface: return true;
    default: return false;
  }
}

HXL3_surface_parameters normalised(const HXL3_geometry& surface, double u, double v) {
  HXL3_parameter_range range_u, range_v;
  surface.parametric_surface_limits(range_u, range_v);
  return {HXL3_clamp_or_wrap_parameter(range_u, u), HXL3_clamp_or_wrap_parameter(range_v, v)};
}

}  // namespace

std::unique_ptr<HXL3_dd_help_point> HXL3_make_dd_help_point(const HXL3_geometry& geometry) {
  const HXL3_help_point place(geometry);
  if (!place.has_vector() && !place.has_parameter() && !place.has_uv()) return nullptr;
  return std::make_unique<HXL3_dd_help_point>(geometry);
}

bool HXL3_dd_help_point::has_parameter() const {
  switch (geometry_->declared_kind()) {
    case kind::ellipse:
    case kind::parametric_curve:
    case kind::spline_curve:
    case kind::sweep_surface: return true;
    default: return false;
  }
}

bool HXL3_dd_help_point::has_uv() const {
  switch (geometry_->declared_kind()) {
    case kind::torus:
    case kind::cone:
    case kind::parametric_surface: return true;
    default: return false;
  }
}

bool HXL3_dd_help_point::is_specified_by_parameters() const {
  switch (geometry_->declared_kind()) {
    case kind::parametric_curve:
    case kind::spline_curve:
    case kind::sweep_surface:
    case kind::parametric_surface: return true;
    default: return false;
  }
}

// A circle, ellipse, torus or cone is specified by a point but stored by parameters, so
// set_base_point() has to convert.
bool HXL3_dd_help_point::is_specified_by_point() const {
  return !is_specified_by_parameters() || geometry_->declared_kind() == kind::sweep_surface;
}

// --- Reading ---

HXL3_vec_3d HXL3_dd_help_point::position_of(const HXL3_stored_place& place) const {
  if (stores_point(*geometry_)) return place.point;
  if (has_uv()) return geometry_->evaluate_surface(place.u, place.v).point;
  return geometry_->evaluate(place.u).point;
}

void HXL3_dd_help_point::copy_to_help_point(HXL3_help_point& target) const {
  const HXL3_stored_place place = current();
  if (target.has_uv() && has_uv()) return target.set_uv(place.u, place.v);
  target.set_parameter(place.u);
  // The parameter is also valid on a copy with another motion. The point follows from it.
  const bool is_placed = target.has_parameter() && !stores_point(*geometry_);
  // A sweep gets both values, since its parameter selects a ruling but not the point on it.
  if (target.has_vector() && !is_placed) target.set_point(position_of(place));
}

bool HXL3_dd_help_point::has_moved() const {
  // start_at() changes the base itself, so the comparison below could find no motion and the
  // better parameter would go unreported.
  if (replaced_parameter_) return true;
  const HXL3_stored_place now = current();
  if (has_uv()) return now.u != base_.u || now.v != base_.v;
  const auto placed_at = [this](const HXL3_stored_place& place) {
    HXL3_help_point on(*geometry_);
    on.set_parameter(place.u);
    return on;
  };
  // Just u enters this comparison, so a sweep point that slides along its ruling doesn't count as
  // moved here.
  return !placed_at(base_).equal(placed_at(now), true);
}

// --- Setting the base ---

bool HXL3_dd_help_point::has_base(const HXL3_stored_place& place) const {
  const double length_tolerance = HXL3_current_globals().numeric_length_tolerance;
  const auto is_same = [](double a, double b) {
    return std::abs(a - b) <= HXL3_singular * std::max(1.0, std::abs(a));
  };
  // The parameter tolerance is relative above 1 and absolute below: at u = 50 it is 50 times
  // HXL3_singular, at u = 0.2 it is HXL3_singular itself.
  return distance(base_.point, place.point) <= length_tolerance && is_same(base_.u, place.u) &&
         is_same(base_.v, place.v);
}

void HXL3_dd_help_point::set_base_point(const HXL3_vec_3d& point) {
  base_.point = point;
  if (!is_specified_by_point() || stores_point(*geometry_)) return;
  const HXL3_surface_parameters at = geometry_->parameters_of_point(point);
  if (has_uv())
    set_base_uv_parameters(at.u, at.v);
  else
    set_base_parameter(at.u);
}

void HXL3_dd_help_point::set_base_parameter(double t) { base_.u = geometry_->normalise_parameter(t); }

void HXL3_dd_help_point::set_base_uv_parameters(double u, double v) {
  const HXL3_surface_parameters at = normalised(*geometry_, u, v);
  base_.u = at.u;
  base_.v = at.v;
}

void HXL3_dd_help_point::set_base_from_help_point(const HXL3_help_point& place) {
  base_ = {place.point(), place.parameter(), 0.0};
  if (has_uv()) {
    base_.u = place.uv().u;
    base_.v = place.uv().v;
  } else if (geometry_->declared_kind() == kind::circle) {
    // `place` may refer to another object for the same circle, with another start of its angles.
    base_.u = geometry_->parameters_of_point(base_.point).u;
  }
}

void HXL3_dd_help_point::start_at(const HXL3_help_point& place) {
  replaced_parameter_ = base_.u;
  set_base_parameter(place.parameter());
}

void HXL3_dd_help_point::set_application_parameter(double t) {
  // If the application had 0.2 and start_at() chose 0.7, a repeated answer of 0.2 returns here and
  // the base stays 0.7. An answer of 0.3 goes on and becomes the base.
  if (replaced_parameter_ == geometry_->normalise_parameter(t)) return;
  replaced_parameter_.reset();
  set_base_parameter(t);
}

void HXL3_dd_help_point::rebase() {
  replaced_parameter_.reset();
  const HXL3_stored_place now = current();
  // `now` has to be read before this assignment. The point is written for parametric kinds too, so
  // that reported_point() follows the present position.
  base_ = {position_of(now), now.u, now.v};
  change_.take_in();
}

// --- Moving ---

// The geometry returns to the start of the step, and a stored point moves with it.
void HXL3_dd_help_point::set_undo_change() {
  if (!is_fixed) change_.clear();
  // For a fixed sweep the change keeps its u and v, and just the point part returns to zero.
  if (stores_point(*geometry_)) change_.set({{}, change_.current().u, change_.current().v});
}

void HXL3_dd_help_point::move_parameter_to(double t) {
  // With base 0.2 and change 0.1, a move to 0.5 adds 0.5 - 0.3 = 0.2, not the distance from the
  // base.
  if (!is_fixed) change_.add({{}, geometry_->normalise_parameter(t) - current().u, 0.0});
}

void HXL3_dd_help_point::move_uv_to(double u, double v) {
  if (is_fixed) return;
  const HXL3_stored_place now = current();
  const HXL3_surface_parameters at = normalised(*geometry_, u, v);
  change_.add({{}, at.u - now.u, at.v - now.v});
}

void HXL3_dd_help_point::move_to_point(const HXL3_vec_3d& point, const HXL3_geometry* on) {
  // is_fixed isn't tested for a stored point, so that a sweep point with a fixed parameter can
  // still move along its ruling.
  if (stores_point(*geometry_)) {
    const HXL3_vec_3d stored = on ? on->current_transform().inverse().apply_to_point(point) : point;
    change_.add({stored - current().point, 0.0, 0.0});
  } else if (is_specified_by_point()) {
    const HXL3_surface_parameters at = (on ? on : geometry_)->parameters_of_point(point);
    if (has_uv())
      move_uv_to(at.u, at.v);
    else
      move_parameter_to(at.u);
  }
}

void HXL3_dd_help_point::move_to_help_point(const HXL3_help_point& place, const HXL3_geometry* on) {
  if (has_uv()) return move_uv_to(place.uv().u, place.uv().v);
  if (has_parameter()) move_parameter_to(place.parameter());
  // A sweep needs this call after its parameter was moved; a circle comes here alone and gets its
  // angle from the point.
  if (!has_parameter() || stores_point(*geometry_)) move_to_point(place.point(), on);
}
