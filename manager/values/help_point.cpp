/*
 * Keeps the place of a dimension's end in the form that suits its geometry, and evaluates it on
 * demand. The kind of the geometry selects the form on construction, and with it whether an
 * evaluator is needed. Reading takes a stored vector or evaluates the parameters. Writing
 * normalises a curve parameter first, then brings a stored vector into line with it, so that the
 * two agree afterwards on a circle.
 */
#include "values/help_point.h"

#include "model/geometry.h"
#include "values/geo_3d.h"

namespace {

// --- A curve may be a geometry or a value ---

HXL3_curve_evaluation evaluate(const HXL3_geometry* curve, double t) { return curve->evaluate(t); }
HXL3_curve_evaluation evaluate(const auto& curve, double t) { return curve.evaluate(t); }

double normalise(const HXL3_geometry* curve, double t) { return curve->normalise_parameter(t); }
double normalise(const auto& curve, double t) {
  return HXL3_clamp_or_wrap_parameter(curve.parameter_range(), t);
}

// Whether the parameters of a point have a closed form.
bool has_parameters_of_point(const HXL3_geometry& geometry) {
  // Where the declared kind differs from the solving kind, as for a torus solved as a surface, the
  // shape is known in closed form. A circle needs its own test, since it is solved as a circle.
  return geometry.solving_kind() == HXL3_g_node_type::circle ||
         geometry.declared_kind() != geometry.solving_kind();
}

}  // namespace

HXL3_help_point::place HXL3_help_point::place_on(HXL3_g_node_type kind) {
  switch (kind) {
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::plane:
    case HXL3_g_node_type::cylinder:
    case HXL3_g_node_type::sphere: return place::free;
    case HXL3_g_node_type::circle: return place::circle;
    case HXL3_g_node_type::ellipse:
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve: return place::curve;
    case HXL3_g_node_type::sweep_surface: return place::ruling;
    case HXL3_g_node_type::torus:
    case HXL3_g_node_type::cone:
    case HXL3_g_node_type::parametric_surface: return place::surface;
    default: return place::none;
  }
}

HXL3_help_point::HXL3_help_point(const HXL3_geometry& geometry, bool centre)
    : place_(place_on(centre ? geometry.centre_kind() : geometry.declared_kind())) {
  // Without parameters the evaluator stays a null pointer, which geometry() then returns.
  if (has_parameter() || has_uv()) evaluator_ = &geometry;
}

HXL3_help_point::HXL3_help_point(const HXL3_geo_3d& value, bool centre)
    : place_(place_on(centre ? value.geo().g_type() : value.g_type())) {
  if (!has_parameter() && !has_uv()) return;
  // With `centre` a circle is placed on its axis and has returned above, so cir() is read just for
  // a point on the circle itself.
  if (place_ == place::circle)
    evaluator_ = *value.cir();
  else
    evaluator_ = value.geometry();
}

const HXL3_geometry* HXL3_help_point::geometry() const {
  const auto* geometry = std::get_if<const HXL3_geometry*>(&evaluator_);
  return geometry ? *geometry : nullptr;
}

HXL3_vec_3d HXL3_help_point::curve_point(double t) const {
  return std::visit([t](const auto& curve) { return evaluate(curve, t).point; }, evaluator_);
}

double HXL3_help_point::normalise_parameter(double t) const {
  return std::visit([t](const auto& curve) { return normalise(curve, t); }, evaluator_);
}

// --- Reading ---

HXL3_vec_3d HXL3_help_point::point() const {
  switch (place_) {
    case place::curve: return curve_point(parameters_.u);
    case place::surface: return geometry()->evaluate_surface(parameters_.u, parameters_.v).point;
    default: return point_;
  }
}

// --- Writing ---

void HXL3_help_point::set_point(const HXL3_vec_3d& point) {
  if (place_ == place::free || place_ == place::ruling) {
    // On a ruling, this leaves the parameter alone. The next set_parameter projects the point onto
    // the ruling.
    point_ = point;
  } else if (const auto* circle = std::get_if<HXL3_cir_3d>(&evaluator_)) {
    set_parameter(circle->angle_of(point));
  } else if (geometry() && has_parameters_of_point(*geometry())) {
    const HXL3_surface_parameters there = geometry()->parameters_of_point(point);
    if (has_uv())
      parameters_ = there;
    else
      set_parameter(there.u);
  }
}

void HXL3_help_point::set_parameter(double t) {
  if (!has_parameter()) return;
  parameters_.u = normalise_parameter(t);
  if (place_ == place::circle) point_ = curve_point(parameters_.u);
  // Projecting the old point onto the new ruling keeps its position along the sweep direction as
  // the ruling moves.
  if (place_ == place::ruling)
    point_ = HXL3_ray_3d(curve_point(parameters_.u), geometry()->direction()).project(point_);
}

void HXL3_help_point::set_uv(double u, double v) {
  // Unlike a curve parameter, these are stored as given, neither clamped nor wrapped.
  if (has_uv()) parameters_ = {u, v};
}

void HXL3_help_point::place_near(const HXL3_help_point& other) {
  // Without a parameter to copy, the angle has to be found from the point.
  if (place_ == place::circle && !other.has_parameter()) return set_point(other.point());
  // This must precede set_parameter, which on a ruling projects the point copied here.
  if (has_vector()) point_ = other.point();
  if (place_ == place::circle)
    parameters_.u = normalise_parameter(other.parameter());  // the point is copied already
  else if (has_uv())
    parameters_ = other.uv();
  else
    set_parameter(other.parameter());
}
