/*
 * Pairs a surface that is known only by evaluation with a point, curve or other surface.
 * pair_solve is the way in: it asks find_common_normal, which picks a system of equations by the
 * type of the other value and hands it to HXL3_search_tangent. If there is no common normal and
 * the status accepts a bound, the edges are searched for a point, and for other values the nearest
 * places are sought in turns. An answer that isn't a least distance is tried again from a better
 * start.
 */
#include <algorithm>
#include <limits>
#include <optional>

#include "values/help_point.h"
#include "values/surface_3d.h"
#include "values/tangent_search.h"

// A surface and another value pair where they have a common normal. Newton's method finds the parameters of
// the surface there, with those of the other value if that is known by evaluation too.

HXL3_surface_evaluation HXL3_sur_3d::evaluate_surface(double u, double v, HXL3_discontinuity_side side_u,
                                                      HXL3_discontinuity_side side_v) const {
  return geometry->evaluate_surface(u, v, side_u, side_v);
}
void HXL3_sur_3d::surface_limits(HXL3_parameter_range& u, HXL3_parameter_range& v) const {
  geometry->parametric_surface_limits(u, v);
}

namespace {

template <std::size_t N>
using place_on_surface = HXL3_surface_place<N>;

// The surface takes two unknowns in a row, u at the index first and v after it. With two surfaces
// the second one begins at 2.
template <std::size_t N>
bool evaluate(place_on_surface<N>& place, const HXL3_geo_3d& surface, const double* at,
              const HXL3_nr_unknown* unknowns, std::size_t first = 0) {
  return place.evaluate(*surface.sur(), at[first], at[first + 1], unknowns[first].side,
                        unknowns[first + 1].side, first);
}

using surface_parameters = std::array<double, 2>;

// --- Where the normal of the surface ... ---

// ... leads to a point,
bool find_foot(surface_parameters& uv, const HXL3_geo_3d& surface, const HXL3_vec_3d& point,
               HXL3_nr_status* status) {
  return HXL3_search_tangent(
      uv, {&surface}, HXL3_compared::lengths, status,
      [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<2>& residuals) {
        place_on_surface<2> here;
        if (!evaluate(here, surface, at, unknowns)) return false;
        const HXL3_jet_vector<2> offset = point - here.point;
        // Both vanish where the way to the point stands upright on the surface. That holds for a
        // greatest distance as well, so solve has to check which one it is.
        residuals = {dot(offset, here.along_u), dot(offset, here.along_v)};
        return true;
      });
}

// One step along the surface, towards the point. It needs no curvature, which may lead astray far from it.
void approach(surface_parameters& uv, const HXL3_geo_3d& surface, const HXL3_vec_3d& point) {
  // Both parameters step from the same evaluation, taken before either changes.
  HXL3_parameter_range u, v;
  surface.sur()->surface_limits(u, v);
  const HXL3_surface_evaluation at = surface.sur()->evaluate_surface(uv[0], uv[1]);
  const auto step = [&point, &at](double& t, const HXL3_vec_3d& tangent, const HXL3_parameter_range& range) {
    if (is_zero(tangent)) return;
    const double longest = 0.25 * range.length();
    // The part along the tangent, turned into a change of parameter: a tangent of length 2 and a
    // point 6 ahead give 12 / 4 = 3. On a range of length 8 that is cut to 2, as the tangent says
    // little about places far away.
    const double change = dot(point - at.point, tangent) / dot(tangent, tangent);
    t = HXL3_clamp_or_wrap_parameter(range, t + std::clamp(change, -longest, longest));
  };
  step(uv[0], at.u, u);
  step(uv[1], at.v, v);
}

// Unless it starts at another one, it ends where the distance is least, if there is such a place near by.
bool solve(surface_parameters& uv, const HXL3_geo_3d& surface, const HXL3_vec_3d& point,
           HXL3_nr_status* status) {
  constexpr int most_approaches = 4;
  const auto has_stayed = [&](const surface_parameters& found) {
    HXL3_parameter_range u, v;
    surface.sur()->surface_limits(u, v);
    return HXL3_is_same_place(u, uv[0], found[0]) && HXL3_is_same_place(v, uv[1], found[1]);
  };
  std::optional<surface_parameters> other;
  surface_parameters nearer = uv;
  for (int i = 0; i < most_approaches; ++i) {
    // Newton's method works on a copy, so that the next approach goes on from the last one and not
    // from where a search has strayed to.
    surface_parameters found = nearer;
    if (find_foot(found, surface, point, status)) {
      // A start that already is a solution is kept, even where the distance is greatest, so that
      // solving again doesn't make the surface jump to another place.
      if (has_stayed(found) ||
          HXL3_is_least_distance(surface.sur()->evaluate_surface(found[0], found[1]), point)) {
        uv = found;
        return true;
      }
      if (!other) other = found;
    }
    approach(nearer, surface, point);
  }
  // No least distance was found, so the first foot has to do. Without any, uv stays as it was.
  if (other) uv = *other;
  return other.has_value();
}

// ... leads to a line, and stands across it,
bool solve(surface_parameters& uv, const HXL3_geo_3d& surface, const HXL3_ray_3d& line,
           HXL3_nr_status* status) {
  const double size = HXL3_common_size({&surface}, &line.point);
  const HXL3_jet_vector<2> direction = line.direction;
  return HXL3_search_tangent(
      uv, {&surface}, HXL3_compared::angles, status,
      [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<2>& residuals) {
        place_on_surface<2> here;
        if (!evaluate(here, surface, at, unknowns)) return false;
        // The first makes the normal stand across the line, the second makes it meet the line. The
        // second is a length, and is divided by the size to be comparable with the first.
        residuals = {dot(direction, here.normal),
                     dot(line.point - here.point, cross(direction, here.normal)) / size};
        return true;
      });
}

// ... or is that of a plane.
bool solve(surface_parameters& uv, const HXL3_geo_3d& surface, const HXL3_pla_3d& plane,
           HXL3_nr_status* status) {
  const HXL3_jet_vector<2> normal = plane.normal;
  return HXL3_search_tangent(
      uv, {&surface}, HXL3_compared::angles, status,
      [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<2>& residuals) {
        place_on_surface<2> here;
        if (!evaluate(here, surface, at, unknowns)) return false;
        // Only directions count: where the plane lies doesn't matter for the parameters.
        residuals = {dot(normal, here.along_u), dot(normal, here.along_v)};
        return true;
      });
}

// The surface has a common normal ...

using three_parameters = std::array<double, 3>;

// ... with a curve that runs across it,
bool solve_curve(three_parameters& uvt, const HXL3_geo_3d& surface, const HXL3_geo_3d& curve,
                 HXL3_nr_status* status) {
  const double size = HXL3_common_size({&surface, &curve});
  return HXL3_search_tangent(
      uvt, {&surface, &curve}, HXL3_compared::angles, status,
      [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<3>& residuals) {
        place_on_surface<3> here;
        HXL3_curve_place<3> there;
        if (!evaluate(here, surface, at, unknowns) || !there.evaluate(curve, at[2], unknowns[2].side, 2))
          return false;
        const HXL3_jet_vector<3> offset = there.point - here.point;
        // The first two put the offset along the normal. Where curve and surface meet, the offset
        // is zero and they say nothing about directions; the third still does, since it uses the
        // normal and not the offset.
        residuals = {dot(offset, here.along_u) / size, dot(offset, here.along_v) / size,
                     dot(there.tangent, here.normal)};
        return true;
      });
}

// ... with the ruling of a sweep,
bool solve_sweep(three_parameters& uvt, const HXL3_geo_3d& surface, const HXL3_geo_3d& sweep,
                 HXL3_nr_status* status) {
  const double size = HXL3_common_size({&surface, &sweep});
  return HXL3_search_tangent(
      uvt, {&surface, &sweep}, HXL3_compared::angles, status,
      [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<3>& residuals) {
        place_on_surface<3> here;
        HXL3_ruling_place<3> there;
        if (!evaluate(here, surface, at, unknowns) ||
            !there.evaluate(*sweep.swp(), at[2], unknowns[2].side, 2))
          return false;
        // The normals are parallel, and the place lies straight above the ruling, without a part
        // across it. Where it lies along the ruling is no unknown, so three are enough.
        residuals = {dot(there.normal, here.along_u), dot(there.normal, here.along_v),
                     dot(here.point - there.point, there.across) / size};
        return true;
      });
}

using four_parameters = std::array<double, 4>;

// ... or with another surface.
bool solve_surface(four_parameters& both, const HXL3_geo_3d& surface, const HXL3_geo_3d& other,
                   HXL3_nr_status* status) {
  const double size = HXL3_common_size({&surface, &other});
  return HXL3_search_tangent(
      both, {&surface, &other}, HXL3_compared::angles, status,
      [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<4>& residuals) {
        place_on_surface<4> here, there;
        if (!evaluate(here, surface, at, unknowns) || !evaluate(there, other, at, unknowns, 2)) return false;
        const HXL3_jet_vector<4> offset = here.point - there.point;
        // The first two put the offset along the normal of this surface, the other two make the
        // second surface parallel to it. As the normal is used for those, they still hold the
        // directions where the surfaces touch.
        residuals = {dot(offset, here.along_u) / size, dot(offset, here.along_v) / size,
                     dot(here.normal, there.along_u), dot(here.normal, there.along_v)};
        return true;
      });
}

// --- The edge of a surface ---

// The place on a value that is nearest to a point, from a place near it. It may be at an edge.
bool move_nearest(const HXL3_geo_3d& value, HXL3_help_point& place, const HXL3_vec_3d& point,
                  HXL3_nr_status* status) {
  // A circle has a parameter, yet is solved directly. A torus has a circle as well, but is a
  // surface, and so needs the search.
  const bool has_closed_form = value.cir() ? !value.sur() : !value.has_parameter() && !value.sur();
  if (has_closed_form) {
    HXL3_vec_3d nearest, same_point;
    value.pair_solve_2(nearest, same_point, point);
    place.set_point(nearest);
    return true;
  }
  HXL3_help_point at_point{HXL3_geo_3d(point)};
  // The place is both the start and the answer.
  return value.pair_solve(place, point, at_point, place, at_point, status);
}

}  // namespace

bool HXL3_sur_3d::find_common_normal(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                                     const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                                     HXL3_help_point& on_other, HXL3_nr_status* status) const {
  const HXL3_geo_3d surface = HXL3_sur_3d(*geometry);
  // The start is read before anything is written, since pair_solve also passes the same objects as
  // hints and answers.
  const HXL3_surface_parameters start = hint.uv();
  surface_parameters uv{start.u, start.v};
  // The place on the surface is known; the other value pairs with it as with a point.
  const auto pair_place = [&] {
    // The solvers for points, lines and planes find only uv. Pairing the other value with the
    // place there yields its own half of the answer.
    const HXL3_vec_3d place = evaluate_surface(uv[0], uv[1]).point;
    HXL3_help_point at_place{HXL3_geo_3d(place)};
    other.pair_solve(other_hint, place, at_place, on_other, at_place);
    on_this.set_uv(uv[0], uv[1]);
    return true;
  };
  switch (other.solve_type()) {
    case HXL3_g_node_type::point:
    // A normal of a sphere runs through its centre, so solving for the centre is enough.
    case HXL3_g_node_type::sphere: return solve(uv, surface, *other.vec(), status) && pair_place();
    case HXL3_g_node_type::line:
    // In the same way, a normal of a cylinder meets its axis at a right angle.
    case HXL3_g_node_type::cylinder: return solve(uv, surface, *other.ray(), status) && pair_place();
    case HXL3_g_node_type::plane: return solve(uv, surface, *other.pla(), status) && pair_place();
    case HXL3_g_node_type::circle:
    case HXL3_g_node_type::ellipse:
    case HXL3_g_node_type::parametric_curve:
    case HXL3_g_node_type::spline_curve:
    case HXL3_g_node_type::iso_parameter_curve: {
      three_parameters uvt{start.u, start.v, other_hint.parameter()};
      if (!solve_curve(uvt, surface, other, status)) return false;
      on_this.set_uv(uvt[0], uvt[1]);
      on_other.set_parameter(uvt[2]);
      return true;
    }
    case HXL3_g_node_type::sweep_surface: {
      three_parameters uvt{start.u, start.v, other_hint.parameter()};
      if (!solve_sweep(uvt, surface, other, status)) return false;
      on_this.set_uv(uvt[0], uvt[1]);
      on_other.set_parameter(uvt[2]);
      // The parameter only tells which ruling it is. The place along it comes from projecting the
      // place on the surface.
      on_other.set_point(other.swp()->ruling(uvt[2]).project(evaluate_surface(uvt[0], uvt[1]).point));
      return true;
    }
    case HXL3_g_node_type::parametric_surface: {
      const HXL3_surface_parameters there = other_hint.uv();
      four_parameters both{start.u, start.v, there.u, there.v};
      if (!solve_surface(both, surface, other, status)) return false;
      on_this.set_uv(both[0], both[1]);
      on_other.set_uv(both[2], both[3]);
      return true;
    }
    // The other value does the work with the roles exchanged, hence the swapped order of hints and
    // answers.
    default: return other.pair_solve(other_hint, surface, hint, on_other, on_this, status);
  }
}

namespace {

// Of curves, sweeps and surfaces.
bool is_same_place(const HXL3_geo_3d& value, const HXL3_help_point& a, const HXL3_help_point& b) {
  // On a surface both parameters have to agree, each by its own range.
  if (!value.sur()) return HXL3_is_same_place(value.parameter_range(), a.parameter(), b.parameter());
  HXL3_parameter_range u, v;
  value.sur()->surface_limits(u, v);
  return HXL3_is_same_place(u, a.uv().u, b.uv().u) && HXL3_is_same_place(v, a.uv().v, b.uv().v);
}

HXL3_movable_place movable(const HXL3_geo_3d& value, const HXL3_help_point& at) {
  if (!value.sur()) return value.evaluate(at.parameter());
  return value.sur()->evaluate_surface(at.uv().u, at.uv().v);
}

}  // namespace

bool HXL3_sur_3d::pair_solve(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                             const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                             HXL3_help_point& on_other, HXL3_nr_status* status) const {
  const HXL3_help_point start = hint, other_start = other_hint;  // the answer may go where they are
  if (!find_common_normal(start, other, other_start, on_this, on_other, status)) {
    // Without leave to accept a bound, only a common normal counts as an answer.
    if (!status || !status->accept_bound) return false;
    // A point is compared with the edges directly. Working in turns would gain nothing for it, as
    // each round itself asks for the place nearest to a point.
    return other.solve_type() == HXL3_g_node_type::point
               ? pair_solve_on_boundary(start, *other.vec(), on_this, on_other, status)
               : pair_solve_in_turns(start, other, other_start, on_this, on_other, status);
  }
  // Two that are evaluated may have many common normals.
  if (!other.has_parameter() && !other.sur()) return true;
  const HXL3_geo_3d surface = HXL3_sur_3d(*geometry);
  const auto is_least = [&](const HXL3_help_point& here, const HXL3_help_point& there) {
    // The direction of the sweep is passed along, because its evaluation at a parameter tells
    // about the profile only. For other values it is zero.
    const HXL3_vec_3d along = other.swp() ? HXL3_vec_3d(other.swp()->direction) : HXL3_vec_3d();
    return HXL3_is_least_distance(movable(surface, here), movable(other, there), along);
  };
  const bool has_stayed =
      is_same_place(surface, start, on_this) && is_same_place(other, other_start, on_other);
  // As with a point, a pair that was a solution from the start is kept, whether its distance is
  // least or not.
  if (has_stayed || is_least(on_this, on_other)) return true;
  HXL3_help_point here = start, there = other_start;
  // The rounds lead towards a lesser distance and may touch an edge on the way, so they get a
  // status of their own that allows it and leaves the caller's alone. Newton's method then has to
  // confirm a common normal from there. If any of this fails, the first answer stands.
  HXL3_nr_status on_the_way{.accept_bound = true};
  if (pair_solve_in_turns(start, other, other_start, here, there, &on_the_way) &&
      find_common_normal(here, other, there, here, there, nullptr) && is_least(here, there)) {
    on_this = here;
    on_other = there;
  }
  return true;
}

bool HXL3_sur_3d::pair_solve_on_boundary(const HXL3_help_point& hint, const HXL3_vec_3d& point,
                                         HXL3_help_point& on_this, HXL3_help_point& on_point,
                                         HXL3_nr_status* status) const {
  HXL3_parameter_range u, v;
  surface_limits(u, v);
  HXL3_help_point nearest(*geometry);
  double least = std::numeric_limits<double>::infinity();
  // Offers the nearest place on one edge, where one parameter is fixed and the other runs. The
  // nearest of all is kept; of equal ones, the first.
  const auto offer = [&](bool along_u, double fixed) {
    HXL3_help_point here(*geometry), there{HXL3_geo_3d(point)};
    if (!HXL3_iso_par_3d(*geometry, along_u, fixed).pair_solve(hint, point, there, here, there, status))
      return;
    const double gap = distance(here.point(), point);
    if (gap >= least) return;
    least = gap;
    nearest = here;
  };
  // The edges at the ends of v run along u, and the other way round. A periodic parameter has no
  // ends.
  if (!v.periodic)
    for (const double end : {v.low, v.high}) offer(true, end);
  if (!u.periodic)
    for (const double end : {u.low, u.high}) offer(false, end);
  // Nothing was offered, as on a surface that is closed in both directions, or no edge could be
  // solved.
  if (!std::isfinite(least)) return false;
  on_this.place_near(nearest);
  on_point.set_point(point);
  // The caller must pass a status; pair_solve only comes here with one that accepts a bound.
  status->code = HXL3_nr_code::on_edge;
  return true;
}

// Goes to and fro: the place on the other value nearest to here, then the place on the surface
// nearest to that, until the surface place moves by less than the tolerance. When the rounds run
// out, the last places are taken as they are.
bool HXL3_sur_3d::pair_solve_in_turns(const HXL3_help_point& hint, const HXL3_geo_3d& other,
                                      const HXL3_help_point& other_hint, HXL3_help_point& on_this,
                                      HXL3_help_point& on_other, HXL3_nr_status* status) const {
  constexpr int most_rounds = 100;
  const double nothing = HXL3_current_globals().numeric_length_tolerance;
  const HXL3_geo_3d surface = HXL3_sur_3d(*geometry);
  const bool is_round = other.cyl() || other.sph();
  const HXL3_geo_3d core = is_round ? other.geo() : other;
  // In the rounds a cylinder or a sphere is replaced by its core. The given hint belongs to the
  // whole value, so the core starts with one of its own.
  HXL3_help_point here = hint, there = is_round ? HXL3_help_point(core) : other_hint;
  HXL3_vec_3d last, last_step;
  for (int round = 1; round <= most_rounds; ++round) {
    const HXL3_vec_3d before = here.point();
    if (!move_nearest(core, there, before, status)) return false;
    HXL3_vec_3d aim = there.point();
    const HXL3_vec_3d step = aim - last;
    // Kept before the aim is moved ahead, so that steps are measured between places really found.
    last = aim;
    // Steps shrink slowly where the values are nearly parallel, so each fourth round leaps ahead.
    // Steps of 4 and then 2 along the same line give 8 and 16, so each is half the one before. The
    // first step is measured from the origin and means nothing, but by the fourth round it is no
    // longer used.
    const double ahead =
        round % 4 == 0 ? HXL3_steps_to_come(dot(step, last_step), dot(last_step, last_step)) : 0.0;
    aim += ahead * step;
    last_step = step;
    if (!move_nearest(surface, here, aim, status)) return false;
    // A round that leapt ahead doesn't count as standing still, whatever distance it covered.
    if (ahead == 0.0 && distance(here.point(), before) < nothing) break;
  }
  on_this.place_near(here);
  if (is_round) {
    const HXL3_vec_3d place = here.point();
    HXL3_help_point at_place{HXL3_geo_3d(place)};
    // Now the whole cylinder or sphere is paired with the place found on the surface, from its own
    // hint.
    return other.pair_solve(other_hint, place, at_place, on_other, at_place);
  }
  on_other.place_near(there);
  return true;
}

bool HXL3_sur_3d::intersect_line(HXL3_surface_parameters& place, const HXL3_ray_3d& line) const {
  const HXL3_geo_3d surface = HXL3_sur_3d(*geometry);
  HXL3_dir_3d across1, across2;
  // A place is on the line if its offset has no part along two directions across it. How far along
  // the line it lies isn't restricted, so the start decides which crossing is found.
  complete_frame(line.direction, across1, across2);
  surface_parameters uv{place.u, place.v};
  const bool is_found = HXL3_search_tangent(
      uv, {&surface}, HXL3_compared::lengths, nullptr,
      [&](const double* at, const HXL3_nr_unknown* unknowns, HXL3_residuals<2>& residuals) {
        place_on_surface<2> here;
        if (!evaluate(here, surface, at, unknowns)) return false;
        const HXL3_jet_vector<2> offset = here.point - line.point;
        residuals = {dot(offset, HXL3_jet_vector<2>(across1)), dot(offset, HXL3_jet_vector<2>(across2))};
        return true;
      });
  // If nothing is found, the caller's place stays as it was.
  if (is_found) place = {uv[0], uv[1]};
  return is_found;
}
