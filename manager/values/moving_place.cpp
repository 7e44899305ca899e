#include "values/moving_place.h"

#include <algorithm>
#include <numbers>

#include "foundation/globals.h"
#include "model/geometry.h"
#include "model/parameter_interval.h"

using std::numbers::pi;

HXL3_moving_place::HXL3_moving_place(const HXL3_geo_3d& value, taken_by how) : value_(value) {
  constexpr HXL3_parameter_range around{0.0, 2.0 * pi, true}, from_pole_to_pole{-0.5 * pi, 0.5 * pi, false};
  const bool is_core = how == taken_by::core;
  const HXL3_geometry* geometry = value.geometry();
  if (const HXL3_sph_3d* sphere = value.sph()) {
    circle_ = {sphere->centre, HXL3_dir_3d::z_axis(), sphere->radius};
    is_on_circle_ = !is_core;
    if (is_core) {
      radius_ = sphere->radius;
    } else {
      run(around);
      run(from_pole_to_pole);
    }
  } else if (const HXL3_cyl_3d* cylinder = value.cyl()) {
    circle_ = {cylinder->axis, cylinder->radius};
    is_on_circle_ = !is_core;
    if (is_core)
      radius_ = cylinder->radius;
    else
      run(around);
    add_slide(cylinder->axis.direction);
  } else if (is_core && value.g_type() == HXL3_g_node_type::torus) {
    circle_ = *value.cir();
    is_on_circle_ = true;
    radius_ = geometry->minor_radius();
    run(around);
  } else if (const HXL3_sur_3d* surface = value.sur()) {
    HXL3_parameter_range u, v;
    surface->surface_limits(u, v);
    run(u, geometry->discontinuity_record_u());
    run(v, geometry->discontinuity_record_v());
  } else if (value.solve_type() == HXL3_g_node_type::circle) {
    circle_ = *value.cir();
    is_on_circle_ = true;
    run(around);
  } else if (value.has_parameter()) {
    run(value.parameter_range(), geometry ? geometry->discontinuity_record() : nullptr);
    if (value.swp()) add_slide(value.swp()->direction);
  } else if (const HXL3_pla_3d* plane = value.pla()) {
    complete_frame(plane->normal, slides_[0], slides_[1]);
    slide_count_ = 2;
  } else if (const HXL3_ray_3d* line = value.ray()) {
    add_slide(line->direction);
  }
}

void HXL3_moving_place::run(const HXL3_parameter_range& range, const HXL3_parameter_interval* corners) {
  std::vector<piece>& made = pieces_[count_++];
  std::vector<double> ends;
  if (corners) ends = corners->values();
  if (ends.empty()) return made.push_back({range.low, range.high, range.periodic});
  std::ranges::sort(ends);
  if (range.periodic) {
    ends.push_back(ends.front() + range.length());
  } else {
    ends.insert(ends.begin(), range.low);
    ends.push_back(range.high);
  }
  for (std::size_t i = 1; i < ends.size(); ++i)
    if (ends[i] - ends[i - 1] > range.tolerance()) made.push_back({ends[i - 1], ends[i], false});
}

bool HXL3_moving_place::change_radius(double radius) {
  const bool is_core = !is_on_circle_ || value_.g_type() == HXL3_g_node_type::torus;
  if (is_core) {
    if (value_.sph() || value_.cyl()) radius_ = radius;
    return false;
  }
  if (circle_.radius == radius) return false;
  circle_.radius = radius;
  return true;
}

HXL3_surface_evaluation HXL3_moving_place::evaluate_at_start(const parameters& at,
                                                             const pieces_at& on) const {
  const auto of_curve = [](const HXL3_curve_evaluation& c) {
    return HXL3_surface_evaluation{
        .point = c.point, .u = c.first, .v = {}, .uu = c.second, .uv = {}, .vv = {}};
  };
  if (count_ == 0) return of_curve({*value_.vec(), {}, {}});
  if (is_on_circle_ && count_ == 1) return of_curve(circle_.evaluate(at[0]));
  if (is_on_circle_) {
    const HXL3_curve_evaluation equator = circle_.evaluate(at[0]);
    const HXL3_vec_3d &centre = circle_.axis.point, spoke = equator.point - centre,
                      pole = circle_.radius * circle_.axis.direction;
    const double c = std::cos(at[1]), s = std::sin(at[1]);
    return {.point = centre + c * spoke + s * pole,
            .u = c * equator.first,
            .v = c * pole - s * spoke,
            .uu = -c * spoke,
            .uv = -s * equator.first,
            .vv = -c * spoke - s * pole};
  }
  const auto side = [&](int i) { return on[i] ? on[i]->side(at[i]) : HXL3_DS_UPPER; };
  if (value_.sur()) return value_.sur()->evaluate_surface(at[0], at[1], side(0), side(1));
  return of_curve(value_.evaluate(at[0], side(0)));
}

HXL3_surface_evaluation HXL3_moving_place::evaluate(const parameters& at, const pieces_at& on) const {
  HXL3_surface_evaluation e = evaluate_at_start(at, on);
  e.point = motion_.apply_to_point(e.point);
  for (HXL3_vec_3d* v : {&e.u, &e.v, &e.uu, &e.uv, &e.vv}) *v = motion_.rotation * *v;
  return e;
}

// --- What doesn't count ---

HXL3_free_directions::HXL3_free_directions(const HXL3_moving_place& first, const HXL3_moving_place& second,
                                           bool lie_along) {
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
  directions_[count_] = direction;
  is_of_first_[count_] = is_of_first;
  basis_[count_++] = unit(rest);
}

void HXL3_free_directions::settle(HXL3_vec_3d& first, HXL3_vec_3d& second) const {
  for (int i = count_ - 1; i >= 0; --i) {
    const double along = dot(second - first, basis_[i]) / dot(directions_[i], basis_[i]);
    if (is_of_first_[i])
      first += along * directions_[i];
    else
      second -= along * directions_[i];
  }
}
