/*
 * Describes a geometry by up to two parameters, by slides along which it extends straight, and by
 * a radius that is kept apart when only its core is taken. The constructor picks a form. Circles,
 * ellipses, cones and balls are then evaluated from two spokes and a pole, and other curves and
 * surfaces by the geometry itself. All of this stays in the starting position; the motion is
 * applied to the results, or to the vectors that a point is compared with. Free directions gather
 * the slides of two places, and settle the gap between two points along them.
 */
#include "values/moving_place.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/globals.h"
#include "model/geometry.h"
#include "model/parameter_interval.h"
#include "values/help_point.h"

using std::numbers::pi;

HXL3_moving_place::HXL3_moving_place(const HXL3_geo_3d& value, taken_by how) : value_(value) {
  constexpr HXL3_parameter_range around{0.0, 2.0 * pi, true}, from_pole_to_pole{-0.5 * pi, 0.5 * pi, false};
  // As a core, a sphere is its centre and a cylinder its axis, without parameters, and a torus is
  // the circle of its major radius. The other radius goes to radius_.
  const bool is_core = how == taken_by::core;
  const HXL3_geometry* geometry = value.geometry();
  const HXL3_g_node_type kind = value.g_type();
  if (const HXL3_vec_3d* point = value.vec()) centre_ = *point;
  // The slide stands for the length of the cylinder, so at most the angle around it is left as a
  // parameter.
  if (value.cyl()) add_slide(value.cyl()->axis.direction);
  if (is_core && (value.sph() || value.cyl())) {
    radius_ = value.sph() ? value.sph()->radius : value.cyl()->radius;
  } else if (value.sph() || value.cyl() || kind == HXL3_g_node_type::circle) {
    form_ = value.sph() ? form::ball : form::round;
    run_round(value.sph() ? value.sph()->radius : value.cyl() ? value.cyl()->radius : value.cir()->radius);
    run(around);
    if (value.sph()) run(from_pole_to_pole);
  } else if (is_core && kind == HXL3_g_node_type::torus) {
    form_ = form::round;
    run_round(geometry->major_radius());
    run(around);
    radius_ = geometry->minor_radius();
  } else if (kind == HXL3_g_node_type::ellipse) {
    form_ = form::round;
    // Spokes of different lengths make an ellipse of the round form, with the same formulas as a
    // circle.
    first_spoke_ = geometry->major_radius() * geometry->reference_direction();
    second_spoke_ = geometry->minor_radius() * cross(geometry->direction(), geometry->reference_direction());
    run(around);
  } else if (kind == HXL3_g_node_type::cone) {
    form_ = form::cone;
    // The spokes have unit length, as the radius changes along the axis. The first parameter is
    // the height above the base circle, the second the angle. With a base radius of 10 and a slope
    // of 0.5 the height starts at -20, where the radius is 10 - 20 * 0.5 = 0: the apex.
    run_round(1.0);
    second_spoke_ = -second_spoke_;  // it turns the other way
    slope_ = geometry->cone_sin_alpha() / geometry->cone_cos_alpha();
    run({-geometry->major_radius() / slope_, std::numeric_limits<double>::infinity(), false});
    run(around);
  } else if (const HXL3_sur_3d* surface = value.sur()) {
    form_ = form::evaluated;
    HXL3_parameter_range u, v;
    surface->surface_limits(u, v);
    run(u, geometry->discontinuity_record_u());
    run(v, geometry->discontinuity_record_v());
  } else if (value.has_parameter()) {
    form_ = form::evaluated;
    run(value.parameter_range(), geometry ? geometry->discontinuity_record() : nullptr);
    if (value.swp()) add_slide(value.swp()->direction);
  } else if (const HXL3_pla_3d* plane = value.pla()) {
    complete_frame(plane->normal, slides_[0], slides_[1]);
    slide_count_ = 2;
  } else if (const HXL3_ray_3d* line = value.ray()) {
    add_slide(line->direction);
  }
}

void HXL3_moving_place::run_round(double radius) {
  const HXL3_cir_3d circle = value_.cyl()   ? HXL3_cir_3d(value_.cyl()->axis, 1.0)
                             : value_.sph() ? HXL3_cir_3d(value_.sph()->centre, HXL3_dir_3d::z_axis(), 1.0)
                             : value_.cir() ? *value_.cir()
                                            : HXL3_cir_3d(*value_.geometry());
  first_spoke_ = radius * circle.e1;
  second_spoke_ = radius * circle.e2;
  // Its length is the radius too: a ball needs that at its poles, and change_radius compares with
  // it.
  pole_ = radius * circle.axis.direction;
}

// Adds the next parameter, so the order of the calls decides which index it gets. Corners split
// its range into pieces, so that each can be evaluated from its own side where they join.
void HXL3_moving_place::run(const HXL3_parameter_range& range, const HXL3_parameter_interval* corners) {
  leads_round_[count_] = range.periodic;
  std::vector<piece>& made = pieces_[count_++];
  std::vector<double> ends;
  if (corners) ends = corners->values();
  if (ends.empty()) return made.push_back({range.low, range.high, range.periodic});
  std::ranges::sort(ends);
  if (range.periodic) {
    // The first corner returns one period later to close the ring: corners at 1 and 4 give pieces
    // from 1 to 4 and from 4 to 1 + 2 pi, for a period of 2 pi.
    ends.push_back(ends.front() + range.length());
  } else {
    ends.insert(ends.begin(), range.low);
    ends.push_back(range.high);
  }
  for (std::size_t i = 1; i < ends.size(); ++i)
    if (ends[i] - ends[i - 1] > range.tolerance()) made.push_back({ends[i - 1], ends[i], false});
  if (made.empty()) made.push_back({range.low, range.high, range.periodic});  // it has no length
}

const HXL3_moving_place::piece& HXL3_moving_place::piece_at(int parameter, double t) const {
  const std::vector<piece>& all = pieces_[parameter];
  // A value where two pieces join belongs to the lower one, and a value beyond the last piece to
  // the last.
  const auto found = std::ranges::find_if(all, [t](const piece& each) { return t <= each.high; });
  return found == all.end() ? all.back() : *found;
}

// The piece must be an element of pieces_, not a copy, because it is found by its address. A ring
// with a single corner has one piece, which is its own neighbour.
const HXL3_moving_place::piece* HXL3_moving_place::next_piece(int parameter, const piece& on,
                                                              bool is_upwards) const {
  const std::vector<piece>& all = pieces_[parameter];
  const piece &first = all.front(), &last = all.back();
  if (on.is_closed) return nullptr;
  if (&on == (is_upwards ? &last : &first)) {
    if (!leads_round_[parameter]) return nullptr;
    return is_upwards ? &first : &last;
  }
  return is_upwards ? &on + 1 : &on - 1;
}

bool HXL3_moving_place::is_end(const parameters& at) const {
  for (int i = 0; i < count_; ++i) {
    const piece& on = piece_at(i, at[i]);
    const bool is_low = at[i] <= on.low, is_high = at[i] >= on.high;
    // A corner between two pieces is no end, and neither is the seam of a ring. The apex of a cone
    // is one.
    if (!on.is_closed && (is_low || is_high) && !next_piece(i, on, is_high)) return true;
  }
  return false;
}

// Tells whether points of the place have moved. For the core of a sphere or cylinder only the
// radius kept apart changes, so the answer is false.
bool HXL3_moving_place::change_radius(double radius) {
  const bool is_round = value_.sph() || value_.cyl(), is_circle = value_.g_type() == HXL3_g_node_type::circle;
  if (count_ == 0 && is_round) radius_ = radius;
  if (count_ == 0 || !(is_round || is_circle) || length(pole_) == radius) return false;
  run_round(radius);
  return true;
}

HXL3_surface_evaluation HXL3_moving_place::evaluate_at_start(const parameters& at,
                                                             const pieces_at& on) const {
  const auto of_curve = [](const HXL3_curve_evaluation& c) {
    return HXL3_surface_evaluation{
        .point = c.point, .u = c.first, .v = {}, .uu = c.second, .uv = {}, .vv = {}};
  };
  if (form_ == form::fixed) return of_curve({centre_, {}, {}});
  if (form_ == form::evaluated) {
    // At a corner the derivatives differ from side to side, and the piece tells which are meant.
    const auto side = [&](int i) { return on[i] ? on[i]->side(at[i]) : HXL3_DS_UPPER; };
    if (value_.sur()) return value_.sur()->evaluate_surface(at[0], at[1], side(0), side(1));
    return of_curve(value_.evaluate(at[0], side(0)));
  }
  const double angle = form_ == form::cone ? at[1] : at[0];
  const double cosine = std::cos(angle), sine = std::sin(angle);
  const HXL3_vec_3d spoke = cosine * first_spoke_ + sine * second_spoke_,
                    tangent = cosine * second_spoke_ - sine * first_spoke_;
  if (form_ == form::round) return of_curve({centre_ + spoke, tangent, -spoke});
  if (form_ == form::cone) {
    // Rounding near the apex must not make the radius negative, which would turn the spoke to the
    // other side.
    const double radius = std::max(0.0, value_.sur()->geometry->major_radius() + at[0] * slope_);
    return {.point = centre_ + at[0] * pole_ + radius * spoke,
            .u = pole_ + slope_ * spoke,
            .v = radius * tangent,
            .uu = {},
            .uv = slope_ * tangent,
            .vv = -radius * spoke};
  }
  // The second angle rises from the equator: at 0 the point is at the spoke, at pi / 2 at the
  // pole, where the derivative by the first angle vanishes.
  const double c = std::cos(at[1]), s = std::sin(at[1]);
  return {.point = centre_ + c * spoke + s * pole_,
          .u = c * tangent,
          .v = c * pole_ - s * spoke,
          .uu = -c * spoke,
          .uv = -s * tangent,
          .vv = -c * spoke - s * pole_};
}

// The angle of the point that lies farthest in a direction, which on an ellipse isn't the angle of
// the direction. With spokes (3, 0) and (0, 1) and the direction (1, 1) it is atan2(1, 3), about
// 18 degrees. reach_along gives how far that point lies from the centre along a unit direction.
double HXL3_moving_place::parameter_towards(const HXL3_vec_3d& direction) const {
  return std::atan2(dot(direction, motion_.rotation * second_spoke_),
                    dot(direction, motion_.rotation * first_spoke_));
}
double HXL3_moving_place::reach_along(const HXL3_dir_3d& direction) const {
  return std::hypot(dot(direction, motion_.rotation * first_spoke_),
                    dot(direction, motion_.rotation * second_spoke_));
}

HXL3_vec_3d HXL3_moving_place::point_of_shape(const parameters& at) const {
  if (form_ != form::evaluated) return {};
  pieces_at on{};
  for (int i = 0; i < count_; ++i) on[i] = &piece_at(i, at[i]);
  return evaluate_at_start(at, on).point;
}

HXL3_moving_place::parameters HXL3_moving_place::parameters_on_cone(const HXL3_vec_3d& point) const {
  const HXL3_vec_3d from_base = point - motion_.apply_to_point(centre_);
  const auto along = [&](const HXL3_vec_3d& v) { return dot(from_base, motion_.rotation * v); };
  // The pole has unit length here, so the dot product is the height itself.
  return {std::clamp(along(pole_), pieces_[0].front().low, pieces_[0].back().high),
          std::atan2(along(second_spoke_), along(first_spoke_))};
}

HXL3_moving_place::parameters HXL3_moving_place::foot_on_cone(const HXL3_vec_3d& point) const {
  const HXL3_vec_3d from_base = point - motion_.apply_to_point(centre_);
  const auto along = [&](const HXL3_vec_3d& v) { return dot(from_base, motion_.rotation * v); };
  const double x = along(first_spoke_), y = along(second_spoke_);
  const double base = value_.sur()->geometry->major_radius();
  // The foot of the perpendicular on the ruling at the point's angle. With base radius 10 and
  // slope 1, a point at height 0 and 14 from the axis gives (0 + 1 * (14 - 10)) / 2 = 2, where the
  // radius is 12. The height isn't clamped, so it can lie beyond the apex.
  return {(along(pole_) + slope_ * (std::hypot(x, y) - base)) / (1.0 + slope_ * slope_), std::atan2(y, x)};
}

HXL3_vec_3d HXL3_moving_place::normal(const HXL3_vec_3d& point, const parameters& at) const {
  const bool is_torus = value_.g_type() == HXL3_g_node_type::torus;
  if (is_torus || value_.sph() || value_.cyl()) {
    // The geometry itself is never moved, so the point is taken back to the start and the core
    // point forward again. The result isn't of unit length.
    const HXL3_vec_3d at_start = motion_.inverse().apply_to_point(point);
    const HXL3_vec_3d core = is_torus ? value_.cir()->project(at_start) : value_.geo().project(at_start);
    return point - motion_.apply_to_point(core);
  }
  if (form_ == form::cone) {
    const HXL3_surface_evaluation here = evaluate(at);
    // At the apex the derivative around the cone vanishes and the cross product with it. The axis,
    // away from the side that widens, takes its place.
    return length(here.v) > HXL3_singular ? cross(here.u, here.v) : -(motion_.rotation * pole_);
  }
  HXL3_help_point place(value_);
  place.set_uv(at[0], at[1]);
  place.set_parameter(at[0]);
  return motion_.rotation * value_.geometry()->surface_normal(place);
}

HXL3_surface_evaluation HXL3_moving_place::moved(const HXL3_surface_evaluation& from_start) const {
  HXL3_surface_evaluation e = from_start;
  e.point = motion_.apply_to_point(e.point);
  // Derivatives are vectors: they turn with the motion, but aren't translated.
  if (count_ > 0)
    for (HXL3_vec_3d* v : {&e.u, &e.uu}) *v = motion_.rotation * *v;
  if (count_ > 1)
    for (HXL3_vec_3d* v : {&e.v, &e.uv, &e.vv}) *v = motion_.rotation * *v;
  return e;
}

// --- What doesn't count ---

HXL3_free_directions::HXL3_free_directions(const HXL3_moving_place& first, const HXL3_moving_place& second,
                                           bool lie_along) {
  // With `lie_along`, the slides of a plane stand in for those of a place that isn't one.
  const bool is_first_plane = first.slide_count() == 2, is_second_plane = second.slide_count() == 2;
  if (!lie_along || !is_second_plane)
    for (int i = 0; i < first.slide_count(); ++i) add(first.slide(i), true);
  if (!lie_along || !is_first_plane)
    for (int i = 0; i < second.slide_count(); ++i) add(second.slide(i), false);
}

// What is parallel to those before adds nothing.
void HXL3_free_directions::add(const HXL3_vec_3d& direction, bool is_of_first) {
  const HXL3_vec_3d rest = across(direction);
  if (count_ == 3 || length(rest) < HXL3_angular_resolution()) return;
  // The direction is kept as given, while the basis holds only its part across the earlier ones.
  // So no direction has a component along a later basis vector, on which settle depends.
  directions_[count_] = direction;
  is_of_first_[count_] = is_of_first;
  basis_[count_++] = unit(rest);
}

void HXL3_free_directions::settle(HXL3_vec_3d& first, HXL3_vec_3d& second) const {
  // Going backwards, each step leaves the gaps closed before it closed. With directions (1, 0, 0)
  // and (1, 1, 0) of the first place and a gap of (5, 2, 0), the second direction is used twice,
  // which leaves (3, 0, 0) for the first. What lies across all directions remains as the gap.
  for (int i = count_ - 1; i >= 0; --i) {
    const double along = dot(second - first, basis_[i]) / dot(directions_[i], basis_[i]);
    if (is_of_first_[i])
      first += along * directions_[i];
    else
      second -= along * directions_[i];
  }
}
