/*
 * Turns a value into a point, ellipse, sphere, cone or evaluated shape with up to two parameters
 * and two extrusions, and computes its points, derivatives, support points and normals. The
 * constructor fixes the form once, and evaluation branches on it. The shape data stay in the
 * unmoved frame: evaluate_unmoved() works there and moved() applies the motion afterwards, so a
 * new motion needs nothing rebuilt. Parameter ranges are cut at discontinuities, and
 * next_interval() leads from one piece to the next. The free directions gather the extrusions of
 * two shapes and slide a pair of points along them.
 */
#include "values/moving_shape.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/globals.h"
#include "model/geometry.h"
#include "model/parameter_interval.h"
#include "values/help_point.h"

using std::numbers::pi;

HXL3_moving_shape::HXL3_moving_shape(const HXL3_geo_3d& value, representation by) : value_(value) {
  constexpr HXL3_parameter_range longitude{0.0, 2.0 * pi, true}, latitude{-0.5 * pi, 0.5 * pi, false};
  const bool is_core = by == representation::core;
  const HXL3_geometry* geometry = value.geometry();
  const HXL3_g_node_type kind = value.g_type();
  if (const HXL3_vec_3d* point = value.vec()) centre_ = *point;
  if (value.cyl()) add_extrusion(value.cyl()->axis.direction);
  // Only the radius is kept here, so the form stays a point without parameters. The extrusion
  // added above is what makes the core of a cylinder a line.
  if (is_core && (value.sph() || value.cyl())) {
    radius_ = value.sph() ? value.sph()->radius : value.cyl()->radius;
  } else if (value.sph() || value.cyl() || kind == HXL3_g_node_type::circle) {
    form_ = value.sph() ? form::sphere : form::ellipse;
    set_semi_axes(value.sph()   ? value.sph()->radius
                  : value.cyl() ? value.cyl()->radius
                                : value.cir()->radius);
    add_parameter(longitude);
    if (value.sph()) add_parameter(latitude);
  } else if (is_core && kind == HXL3_g_node_type::torus) {
    form_ = form::ellipse;
    set_semi_axes(geometry->major_radius());
    add_parameter(longitude);
    radius_ = geometry->minor_radius();
  } else if (kind == HXL3_g_node_type::ellipse) {
    form_ = form::ellipse;
    semi_axis1_ = geometry->major_radius() * geometry->reference_direction();
    semi_axis2_ = geometry->minor_radius() * cross(geometry->direction(), geometry->reference_direction());
    add_parameter(longitude);
  } else if (kind == HXL3_g_node_type::cone) {
    // A cone also answers to value.sur(), so it has to be caught before the general surface below,
    // or it would be evaluated there instead of by its closed form.
    form_ = form::cone;
    set_semi_axes(1.0);
    // Turning this axis over also reverses cross(u, v), on which normal() relies. A second call of
    // set_semi_axes() would undo it, but change_radius() never makes one for a cone.
    semi_axis2_ = -semi_axis2_;  // the longitude of a cone runs clockwise
    radius_slope_ = geometry->cone_sin_alpha() / geometry->cone_cos_alpha();
    // The first parameter is the height along the axis from the base circle. It starts at the
    // apex, where the radius has shrunk to 0: a base radius of 2 and a slope of 0.5 give -2 / 0.5
    // = -4. The height must be added before the longitude, since evaluate_unmoved() reads them as
    // at[0] and at[1].
    add_parameter(
        {-geometry->major_radius() / radius_slope_, std::numeric_limits<double>::infinity(), false});
    add_parameter(longitude);
  } else if (const HXL3_sur_3d* surface = value.sur()) {
    form_ = form::evaluated;
    HXL3_parameter_range u, v;
    surface->surface_limits(u, v);
    add_parameter(u, geometry->discontinuity_record_u());
    add_parameter(v, geometry->discontinuity_record_v());
  } else if (value.has_parameter()) {
    form_ = form::evaluated;
    add_parameter(value.parameter_range(), geometry ? geometry->discontinuity_record() : nullptr);
    if (value.swp()) add_extrusion(value.swp()->direction);
  } else if (const HXL3_pla_3d* plane = value.pla()) {
    complete_frame(plane->normal, extrusions_[0], extrusions_[1]);
    extrusion_count_ = 2;
  } else if (const HXL3_ray_3d* line = value.ray()) {
    add_extrusion(line->direction);
  }
}

void HXL3_moving_shape::set_semi_axes(double radius) {
  // The circle lends only its directions, which are scaled by the radius given. The result depends
  // on nothing but value_ and that radius, so change_radius() can call this again. A sphere has no
  // axis of its own and takes the z axis.
  const HXL3_cir_3d circle = value_.cyl()   ? HXL3_cir_3d(value_.cyl()->axis, 1.0)
                             : value_.sph() ? HXL3_cir_3d(value_.sph()->centre, HXL3_dir_3d::z_axis(), 1.0)
                             : value_.cir() ? *value_.cir()
                                            : HXL3_cir_3d(*value_.geometry());
  semi_axis1_ = radius * circle.e1;
  semi_axis2_ = radius * circle.e2;
  semi_axis3_ = radius * circle.axis.direction;
}

void HXL3_moving_shape::add_parameter(const HXL3_parameter_range& range,
                                      const HXL3_parameter_interval* discontinuities) {
  is_periodic_[parameter_count_] = range.periodic;
  std::vector<interval>& added = intervals_[parameter_count_++];
  std::vector<double> ends;
  if (discontinuities) ends = discontinuities->values();
  if (ends.empty()) return added.push_back({range.low, range.high, range.periodic});
  std::ranges::sort(ends);
  if (range.periodic) {
    // A closed range is cut at its discontinuities alone, so the last piece runs over the seam: a
    // range from 0 to 10 with discontinuities at 3 and 7 gives 3 to 7 and 7 to 13. An open range
    // gives 0 to 3, 3 to 7 and 7 to 10.
    ends.push_back(ends.front() + range.length());
  } else {
    ends.insert(ends.begin(), range.low);
    ends.push_back(range.high);
  }
  // Duplicate discontinuities, or one at the end of an open range, would give pieces of no length,
  // which are left out. A closed curve with a single corner keeps one piece that isn't marked
  // periodic, so its derivatives are still taken from the proper side at the corner.
  for (std::size_t i = 1; i < ends.size(); ++i)
    if (ends[i] - ends[i - 1] > range.tolerance()) added.push_back({ends[i - 1], ends[i], false});
  if (added.empty()) added.push_back({range.low, range.high, range.periodic});  // a range without length
}

const HXL3_moving_shape::interval& HXL3_moving_shape::interval_at(int parameter, double t) const {
  const std::vector<interval>& all = intervals_[parameter];
  // A corner shared by two pieces belongs to the lower one. A parameter outside all pieces gets
  // the first or the last one; it isn't brought into the period first.
  const auto found = std::ranges::find_if(all, [t](const interval& each) { return t <= each.high; });
  return found == all.end() ? all.back() : *found;
}

const HXL3_moving_shape::interval* HXL3_moving_shape::next_interval(int parameter, const interval& on,
                                                                    bool is_upwards) const {
  const std::vector<interval>& all = intervals_[parameter];
  const interval &first = all.front(), &last = all.back();
  if (on.is_periodic) return nullptr;
  // Neighbours are found by address, so `on` must be an element of intervals_ itself and not a
  // copy. On a closed curve with a single corner, the piece is its own neighbour.
  if (&on == (is_upwards ? &last : &first)) {
    if (!is_periodic_[parameter]) return nullptr;
    return is_upwards ? &first : &last;
  }
  return is_upwards ? &on + 1 : &on - 1;
}

bool HXL3_moving_shape::is_at_end(const parameters& at) const {
  for (int i = 0; i < parameter_count_; ++i) {
    // At an inner corner interval_at() gives the lower piece, which has a neighbour above, so that
    // is no end. The apex of a cone and the poles of a sphere do count as ends, because their
    // intervals stop there.
    const interval& on = interval_at(i, at[i]);
    const bool is_low = at[i] <= on.low, is_high = at[i] >= on.high;
    if (!on.is_periodic && (is_low || is_high) && !next_interval(i, on, is_high)) return true;
  }
  return false;
}

bool HXL3_moving_shape::change_radius(double radius) {
  const bool is_round = value_.sph() || value_.cyl(), is_circle = value_.g_type() == HXL3_g_node_type::circle;
  // On a core only the distance to the boundary changes, not the points, so the answer is false.
  // On a boundary the third semi-axis serves as the record of the current radius, as value_ keeps
  // the old one.
  if (parameter_count_ == 0 && is_round) radius_ = radius;
  if (parameter_count_ == 0 || !(is_round || is_circle) || length(semi_axis3_) == radius) return false;
  set_semi_axes(radius);
  return true;
}

HXL3_surface_evaluation HXL3_moving_shape::evaluate_unmoved(const parameters& at,
                                                            const interval_pair& on) const {
  const auto of_curve = [](const HXL3_curve_evaluation& c) {
    return HXL3_surface_evaluation{
        .point = c.point, .u = c.first, .v = {}, .uu = c.second, .uv = {}, .vv = {}};
  };
  if (form_ == form::point) return of_curve({centre_, {}, {}});
  if (form_ == form::evaluated) {
    // The side matters only at a corner, where the derivatives jump. Without an interval the upper
    // side is taken.
    const auto side = [&](int i) { return on[i] ? on[i]->side(at[i]) : HXL3_DS_UPPER; };
    if (value_.sur()) return value_.sur()->evaluate_surface(at[0], at[1], side(0), side(1));
    return of_curve(value_.evaluate(at[0], side(0)));
  }
  const double angle = form_ == form::cone ? at[1] : at[0];
  const double cosine = std::cos(angle), sine = std::sin(angle);
  const HXL3_vec_3d spoke = cosine * semi_axis1_ + sine * semi_axis2_,
                    tangent = cosine * semi_axis2_ - sine * semi_axis1_;
  if (form_ == form::ellipse) return of_curve({centre_ + spoke, tangent, -spoke});
  if (form_ == form::cone) {
    // Rounding can put the height slightly below the apex, where the radius would turn negative
    // and the spoke would point to the opposite side.
    const double radius = std::max(0.0, value_.sur()->geometry->major_radius() + at[0] * radius_slope_);
    return {.point = centre_ + at[0] * semi_axis3_ + radius * spoke,
            .u = semi_axis3_ + radius_slope_ * spoke,
            .v = radius * tangent,
            .uu = {},
            .uv = radius_slope_ * tangent,
            .vv = -radius * spoke};
  }
  // Here the spoke is the radius at the equator. Towards the poles its cosine factor shrinks, and
  // with it the derivative by longitude.
  const double c = std::cos(at[1]), s = std::sin(at[1]);
  return {.point = centre_ + c * spoke + s * semi_axis3_,
          .u = c * tangent,
          .v = c * semi_axis3_ - s * spoke,
          .uu = -c * spoke,
          .uv = -s * tangent,
          .vv = -c * spoke - s * semi_axis3_};
}

double HXL3_moving_shape::support_parameter(const HXL3_vec_3d& direction) const {
  // The spoke cos(t) * a + sin(t) * b goes farthest where its derivative along the direction is 0,
  // so tan(t) is the ratio of the two dot products. With semi-axes of 2 along x and 1 along y, the
  // direction (0.6, 0.8, 0) gives atan2(0.8, 1.2), about 0.59, and a support distance of
  // hypot(1.2, 0.8), about 1.44. At right angles to the plane both products are 0, and so is the
  // distance.
  return std::atan2(dot(direction, motion_.rotation * semi_axis2_),
                    dot(direction, motion_.rotation * semi_axis1_));
}
double HXL3_moving_shape::support_distance(const HXL3_dir_3d& direction) const {
  return std::hypot(dot(direction, motion_.rotation * semi_axis1_),
                    dot(direction, motion_.rotation * semi_axis2_));
}

HXL3_vec_3d HXL3_moving_shape::unmoved_point(const parameters& at) const {
  if (form_ != form::evaluated) return {};
  interval_pair on{};
  for (int i = 0; i < parameter_count_; ++i) on[i] = &interval_at(i, at[i]);
  return evaluate_unmoved(at, on).point;
}

HXL3_moving_shape::parameters HXL3_moving_shape::parameters_on_cone(const HXL3_vec_3d& point) const {
  const HXL3_vec_3d from_base = point - motion_.apply_to_point(centre_);
  const auto along = [&](const HXL3_vec_3d& v) { return dot(from_base, motion_.rotation * v); };
  // This keeps the height and longitude of the point, so it suits a point that is already on the
  // cone. The clamp holds the height at or above the apex.
  return {std::clamp(along(semi_axis3_), intervals_[0].front().low, intervals_[0].back().high),
          std::atan2(along(semi_axis2_), along(semi_axis1_))};
}

HXL3_moving_shape::parameters HXL3_moving_shape::foot_on_cone(const HXL3_vec_3d& point) const {
  const HXL3_vec_3d from_base = point - motion_.apply_to_point(centre_);
  const auto along = [&](const HXL3_vec_3d& v) { return dot(from_base, motion_.rotation * v); };
  const double x = along(semi_axis1_), y = along(semi_axis2_);
  const double base = value_.sur()->geometry->major_radius();
  // The offset from the foot must be at right angles to the cone's straight line, whose direction
  // is (1, slope) in height and radius. With a base radius of 2 and a slope of 0.5, a point at
  // height 1 and 5 from the axis gives (1 + 0.5 * 3) / 1.25 = 2. The radius there is 3, and the
  // offset (-1, 2) is indeed perpendicular to (1, 0.5). Nothing is clamped, so the height can fall
  // below the apex.
  return {(along(semi_axis3_) + radius_slope_ * (std::hypot(x, y) - base)) /
              (1.0 + radius_slope_ * radius_slope_),
          std::atan2(y, x)};
}

HXL3_vec_3d HXL3_moving_shape::normal(const HXL3_vec_3d& point, const parameters& at) const {
  const bool is_torus = value_.g_type() == HXL3_g_node_type::torus;
  if (is_torus || value_.sph() || value_.cyl()) {
    // value_ knows nothing of the motion, so the point is taken back to the unmoved frame,
    // projected there, and the core point is moved forward again. The result is as long as the
    // distance from the core, not a unit vector.
    const HXL3_vec_3d unmoved = motion_.inverse().apply_to_point(point);
    const HXL3_vec_3d core = is_torus ? value_.cir()->project(unmoved) : value_.geo().project(unmoved);
    return point - motion_.apply_to_point(core);
  }
  if (form_ == form::cone) {
    const HXL3_surface_evaluation here = evaluate(at);
    // At the apex the derivative by longitude vanishes, and the cross product would have no
    // direction.
    return length(here.v) > HXL3_singular ? cross(here.u, here.v) : -(motion_.rotation * semi_axis3_);
  }
  HXL3_help_point contact(value_);
  // Both kinds of parameter are set, as the value may be a surface with u and v or a sweep with
  // one curve parameter.
  contact.set_uv(at[0], at[1]);
  contact.set_parameter(at[0]);
  return motion_.rotation * value_.geometry()->surface_normal(contact);
}

HXL3_surface_evaluation HXL3_moving_shape::moved(const HXL3_surface_evaluation& unmoved) const {
  HXL3_surface_evaluation e = unmoved;
  e.point = motion_.apply_to_point(e.point);
  // Derivatives are directions, so they are rotated but not translated. Those of missing
  // parameters are zero and can be skipped.
  if (parameter_count_ > 0)
    for (HXL3_vec_3d* v : {&e.u, &e.uu}) *v = motion_.rotation * *v;
  if (parameter_count_ > 1)
    for (HXL3_vec_3d* v : {&e.v, &e.uv, &e.vv}) *v = motion_.rotation * *v;
  return e;
}

// --- Free directions ---

HXL3_free_directions::HXL3_free_directions(const HXL3_moving_shape& first, const HXL3_moving_shape& second,
                                           bool assume_parallel) {
  const bool is_first_plane = first.extrusion_count() == 2, is_second_plane = second.extrusion_count() == 2;
  // A line that deviates minutely from a plane beside it would add a third free direction, and
  // then no distance would be left between them. With assume_parallel the line's direction is left
  // out.
  if (!assume_parallel || !is_second_plane)
    for (int i = 0; i < first.extrusion_count(); ++i) add(first.extrusion(i), true);
  if (!assume_parallel || !is_first_plane)
    for (int i = 0; i < second.extrusion_count(); ++i) add(second.extrusion(i), false);
}

// Gram-Schmidt. Linearly dependent directions are left out.
void HXL3_free_directions::add(const HXL3_vec_3d& direction, bool is_of_first) {
  const HXL3_vec_3d rest = perpendicular_part(direction);
  // For a unit direction, the length of the rest is the sine of its angle to the directions
  // already held. This bound also keeps the divisor in align() away from 0.
  if (count_ == 3 || length(rest) < HXL3_angular_resolution()) return;
  directions_[count_] = direction;
  is_of_first_[count_] = is_of_first;
  basis_[count_++] = unit(rest);
}

// Back substitution: the last direction is the only one with a part along its basis vector.
void HXL3_free_directions::align(HXL3_vec_3d& first, HXL3_vec_3d& second) const {
  // Sliding along a direction also changes the parts along earlier basis vectors, so those have to
  // come later. Take (1, 0, 0) of the first shape and (0.6, 0.8, 0) of the second, with points at
  // the origin and at (5, 4, 5). The last direction moves the second point back by 4 / 0.8 = 5 to
  // (2, 0, 5), then the first point goes to (2, 0, 0), which leaves the offset (0, 0, 5).
  for (int i = count_ - 1; i >= 0; --i) {
    const double along = dot(second - first, basis_[i]) / dot(directions_[i], basis_[i]);
    if (is_of_first_[i])
      first += along * directions_[i];
    else
      second -= along * directions_[i];
  }
}
