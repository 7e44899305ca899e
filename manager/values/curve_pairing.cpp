#include "values/common_normal.h"
#include "values/curve_3d.h"
#include "values/help_point.h"
#include "values/tangent_search.h"

// The distance between a curve and another value is stationary where the curve runs across their common
// normal.

HXL3_curve_evaluation HXL3_par_3d::evaluate(double t, HXL3_discontinuity_side side) const {
  return geometry->evaluate(t, side);
}
HXL3_parameter_range HXL3_par_3d::parameter_range() const { return geometry->parameter_limits(); }

HXL3_curve_evaluation HXL3_iso_par_3d::evaluate(double t, HXL3_discontinuity_side side) const {
  // Only the running parameter takes the requested side. Its partial derivatives serve as the
  // first and second derivative of the curve.
  if (runs_along_u) {
    const HXL3_surface_evaluation at = geometry->evaluate_surface(t, fixed_parameter, side, HXL3_DS_UPPER);
    return {at.point, at.u, at.uu};
  }
  const HXL3_surface_evaluation at = geometry->evaluate_surface(fixed_parameter, t, HXL3_DS_UPPER, side);
  return {at.point, at.v, at.vv};
}
HXL3_parameter_range HXL3_iso_par_3d::parameter_range() const {
  HXL3_parameter_range u, v;
  // Both ranges have to be fetched, though only that of the running parameter is returned.
  geometry->parametric_surface_limits(u, v);
  return runs_along_u ? u : v;
}

namespace {

template <typename Curve>
bool find_tangent(const Curve& curve, HXL3_dir_3d& tangent, const HXL3_help_point& where) {
  // Where the tangent is undefined, the caller's value stays untouched.
  const HXL3_curve_tangent at = evaluate_tangent(curve, where.parameter());
  if (at.is_defined()) tangent = at.tangent;
  return at.is_defined();
}

// --- Where the curve runs across ... ---

using parameter = std::array<double, 1>;

// ... what leads to a point,
bool solve(parameter& t, const HXL3_geo_3d& curve, const HXL3_vec_3d& point, HXL3_nr_status* status) {
  return HXL3_search_tangent(
      t, {&curve}, HXL3_compared::lengths, status,
      [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<1>& residuals) {
        HXL3_curve_place<1> place;
        if (!place.evaluate(curve, at[0], unknowns[0].side, 0)) return false;
        // Zero where the offset to the point is perpendicular to the curve. For a curve along the
        // x axis and the point (4, 3, 0), the offset at t is (4 - t, 3, 0), so the residual is 4 -
        // t and vanishes at t = 4.
        residuals = {dot(point - place.point, place.tangent)};
        return true;
      });
}

// ... what leads to a line the short way,
bool solve(parameter& t, const HXL3_geo_3d& curve, const HXL3_ray_3d& line, HXL3_nr_status* status) {
  return HXL3_search_tangent(
      t, {&curve}, HXL3_compared::lengths, status,
      [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<1>& residuals) {
        HXL3_curve_place<1> place;
        if (!place.evaluate(curve, at[0], unknowns[0].side, 0)) return false;
        const HXL3_jet_vector<1> offset = line.point - place.point;
        const HXL3_jet_vector<1> direction = line.direction;
        // The second product removes what both vectors have along the line. With the line along z,
        // offset (5, 0, 7) and tangent (0.6, 0, 0.8), this is 8.6 - 7 * 0.8 = 3, the same as 5 *
        // 0.6 from the parts across the line.
        residuals = {dot(offset, place.tangent) - dot(offset, direction) * dot(place.tangent, direction)};
        return true;
      });
}

// ... or the normal of a plane.
bool solve(parameter& t, const HXL3_geo_3d& curve, const HXL3_pla_3d& plane, HXL3_nr_status* status) {
  const bool is_found = HXL3_search_tangent(
      t, {&curve}, HXL3_compared::angles, status,
      [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<1>& residuals) {
        HXL3_curve_place<1> place;
        if (!place.evaluate(curve, at[0], unknowns[0].side, 0)) return false;
        // Zero where the curve runs parallel to the plane.
        residuals = {dot(HXL3_jet_vector<1>(plane.normal), place.tangent)};
        return true;
      });
  // A curve that keeps approaching the plane has no parallel place. Then an end of the curve can
  // be taken instead, and this gap is what its ends are compared by.
  const auto gap = [&](double at) { return plane.distance_to_point(curve.evaluate(at).point); };
  return is_found || HXL3_take_nearer_end(t, curve, status, gap);
}

using parameters = std::array<double, 2>;

// Where both curves run across what leads from one to the other. Where they meet there is no such direction:
// that counts too, if the search comes upon it.
bool solve_curves(parameters& ts, const HXL3_geo_3d& a, const HXL3_geo_3d& b, HXL3_nr_status* status) {
  const double touching = HXL3_current_globals().numeric_length_tolerance;
  // Set by the conditions and read by the search below. touched_at has no value until this is
  // true.
  bool has_touched = false;
  parameters touched_at;
  const auto conditions = [&](const double* at, const HXL3_nr_unknown* unknowns,
                              HXL3_residuals<2>& residuals) {
    HXL3_curve_place<2> on_a, on_b;
    if (!on_a.evaluate(a, at[0], unknowns[0].side, 0) || !on_b.evaluate(b, at[1], unknowns[1].side, 1))
      return false;
    HXL3_jet_vector<2> between = on_a.point - on_b.point;
    // So close to each other, the points give no reliable direction. The place is noted before the
    // evaluation is refused, so that the search can still return it.
    if (length(between.value) < touching) {
      has_touched = true;
      touched_at = {at[0], at[1]};
      return false;
    }
    if (!normalise(between)) return false;
    // Take the x axis and a line parallel to y at height 2. From (0, 1, 2) to (1, 0, 0) the unit
    // direction gives about 0.41 and -0.41. From (0, 0, 2) to (0, 0, 0) it gives 0 and 0, which is
    // the common normal.
    residuals = {dot(between, on_a.tangent), dot(between, on_b.tangent)};
    return true;
  };
  const auto search = [&](parameters& at) {
    // A regular solution has precedence. Only when none is found does a meeting point count as
    // success.
    if (HXL3_search_tangent(at, {&a, &b}, HXL3_compared::angles, status, conditions)) return true;
    if (has_touched) at = touched_at;
    return has_touched;
  };
  const auto approach = [&](parameters& at) {
    parameter on_a{at[0]}, on_b{at[1]};
    // Each curve in turn is searched against a fixed point of the other: first a against the
    // present point of b, then b against the new point of a. If the first fails, the second isn't
    // run and b keeps its parameter.
    const bool is_found = solve(on_a, a, b.evaluate(on_b[0]).point, status) &&
                          solve(on_b, b, a.evaluate(on_a[0]).point, status);
    at = {on_a[0], on_b[0]};
    return is_found;
  };
  return HXL3_search_least_distance(ts, a, b, {}, search, approach);
}

// Where a curve and the ruling of a sweep have a common normal.
bool solve_sweep(parameters& ts, const HXL3_geo_3d& curve, const HXL3_geo_3d& sweep, HXL3_nr_status* status) {
  // The second residual is a length while the first is a product of directions. Dividing by a
  // common size makes them comparable: 0.5 across at a size of 50 counts as 0.01.
  const double size = HXL3_common_size({&curve, &sweep});
  const auto search = [&](parameters& both) {
    return HXL3_search_tangent(
        both, {&curve, &sweep}, HXL3_compared::angles, status,
        [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<2>& residuals) {
          HXL3_curve_place<2> place;
          HXL3_ruling_place<2> ruling;
          if (!place.evaluate(curve, at[0], unknowns[0].side, 0) ||
              !ruling.evaluate(*sweep.swp(), at[1], unknowns[1].side, 1))
            return false;
          // The first demands that the curve runs perpendicular to the normal at the ruling, the
          // second that this ruling is the one level with the place on the curve.
          residuals = {dot(ruling.normal, place.tangent),
                       dot(ruling.point - place.point, ruling.across) / size};
          return true;
        });
  };
  const auto approach = [&](parameters& at) {
    parameter on_curve{at[0]};
    // Alternates as for two curves, with the ruling as a line: first the curve against the present
    // ruling, then the ruling nearest to the new point. That second step works on at[1] directly,
    // so only at[0] is copied back.
    const bool is_found = solve(on_curve, curve, sweep.swp()->ruling(at[1]), status) &&
                          sweep.swp()->nearest_ruling(at[1], curve.evaluate(on_curve[0]).point, status);
    at[0] = on_curve[0];
    return is_found;
  };
  return HXL3_search_least_distance(ts, curve, sweep, sweep.swp()->direction, search, approach);
}

}  // namespace

bool HXL3_par_3d::tangent_at(HXL3_dir_3d& tangent, const HXL3_help_point& where) const {
  return find_tangent(*this, tangent, where);
}
bool HXL3_iso_par_3d::tangent_at(HXL3_dir_3d& tangent, const HXL3_help_point& where) const {
  return find_tangent(*this, tangent, where);
}

bool HXL3_par_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other, HXL3_nr_status* status) const {
  return pair_solve_curve(*this, hint, other, other_hint, on_this, on_other, status);
}

bool HXL3_par_3d::pair_solve_curve(const HXL3_geo_3d& curve, const HXL3_help_point& hint,
                                   const HXL3_geo_3d& other, const HXL3_help_point& other_hint,
                                   HXL3_help_point& on_curve, HXL3_help_point& on_other,
                                   HXL3_nr_status* status) {
  parameter t{hint.parameter()};
  // To be called once t is solved. The curve is replaced by a simple value at that place, and the
  // other value finds its own point against it. What comes back for the replacement is dropped,
  // because the curve is described by its parameter.
  const auto pair_place = [&] {
    const HXL3_curve_evaluation at = curve.evaluate(t[0]);
    const HXL3_geo_3d place = HXL3_partner_on_curve({at.point, unit(at.first)}, other);
    HXL3_help_point at_place(place);
    other.pair_solve(other_hint, place, at_place, on_other, at_place);
    on_curve.set_parameter(t[0]);
    return true;
  };

  switch (other.solve_type()) {
    // A sphere is searched by its centre, and a cylinder below by its axis. The radius doesn't
    // change where the curve runs across the normal, and matters only for the point found by
    // pair_place.
    case HXL3_g_node_type::point:
    case HXL3_g_node_type::sphere: return solve(t, curve, *other.vec(), status) && pair_place();
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::cylinder: return solve(t, curve, *other.ray(), status) && pair_place();
    case HXL3_g_node_type::plane: return solve(t, curve, *other.pla(), status) && pair_place();
    case HXL3_g_node_type::circle:
    case HXL3_g_node_type::ellipse:
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve:
    case HXL3_g_node_type::iso_parameter_curve: {
      parameters both{t[0], other_hint.parameter()};
      // On failure neither result is written.
      if (!solve_curves(both, curve, other, status)) return false;
      on_curve.set_parameter(both[0]);
      on_other.set_parameter(both[1]);
      return true;
    }
    case HXL3_g_node_type::sweep_surface: {
      parameters both{t[0], other_hint.parameter()};
      if (!solve_sweep(both, curve, other, status)) return false;
      on_curve.set_parameter(both[0]);
      on_other.set_parameter(both[1]);
      // The parameter only names a ruling, so the point along it is added: the projection of the
      // place on the curve.
      on_other.set_point(other.swp()->ruling(both[1]).project(curve.evaluate(both[0]).point));
      return true;
    }
    // The roles are swapped, hints and results alike. The other type must solve this pair itself:
    // if it handed the pair back, the calls wouldn't end.
    default: return other.pair_solve(other_hint, curve, hint, on_other, on_curve, status);
  }
}

// The hint may lie on the surface, in place of the curve.
bool HXL3_iso_par_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                                 const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                                 HXL3_help_point& on_other, HXL3_nr_status* status) const {
  if (!hint.has_uv()) return pair_solve_curve(*this, hint, other, other_hint, on_this, on_other, status);
  // Only the running parameter is a start. With u running and v fixed at 0.5, a hint of (2, 0.7)
  // starts at 2, and a solution at 2.3 is returned as (2.3, 0.5).
  const HXL3_surface_parameters start = hint.uv();
  HXL3_help_point on_curve{HXL3_geo_3d(*this)};
  on_curve.set_parameter(runs_along_u ? start.u : start.v);
  // on_curve is both hint and result here, so a hint has to be read before the result is written.
  if (!pair_solve_curve(*this, on_curve, other, other_hint, on_curve, on_other, status)) return false;
  const double t = on_curve.parameter();
  if (runs_along_u)
    on_this.set_uv(t, fixed_parameter);
  else
    on_this.set_uv(fixed_parameter, t);
  return true;
}
