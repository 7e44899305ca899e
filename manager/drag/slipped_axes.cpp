#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "drag/mechanism.h"
#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/subdiagram.h"
#include "values/closest_pair.h"
#include "values/ray_3d.h"

namespace {

using two_axes = std::array<HXL3_ray_3d, 2>;

// Seen along their common normal, the axes have the distance `aside` at their points, and cross at a distance
// of aside / lean from there.
bool cross_far_off(const two_axes& axes, double size) {
  constexpr double far = 10.0;        // sizes of the mechanism
  constexpr double rounding = 1e-14;  // sine between parallel axes
  const HXL3_dir_3d& direction = axes[0].direction;
  const HXL3_vec_3d across = cross(direction, axes[1].direction);
  const double lean = length(across);
  if (lean <= rounding) return false;
  const double aside = std::abs(dot(axes[1].point - axes[0].point, cross(direction, across))) / lean;
  return aside > size * std::max(HXL3_negligible, far * lean);
}

// The lines along which both ends touch after these motions: their axes, or the nearest ruling of a sweep,
// which comes first. None for other geometry.
std::optional<two_axes> find_axes(const HXL3_d_node& d, const std::array<HXL3_transform_3d, 2>& motions) {
  const auto& ends = d.ends();
  const auto is_sweep = [&ends](int end) { return ends[end]->type == HXL3_g_node_type::sweep_surface; };
  const auto is_axis = [&ends](int end) { return ends[end]->has_type(HXL3_axial_kinds); };
  const int first = is_sweep(1) ? 1 : 0, second = 1 - first;
  if (!is_axis(second) || !(is_axis(first) || is_sweep(first))) return std::nullopt;
  two_axes axes;
  for (const int end : {first, second}) {
    const HXL3_ray_3d before(*ends[end]->geometry);
    axes[end == second] = {motions[end].apply_to_point(before.point),
                           unit(motions[end].apply_to_vector(before.direction))};
  }
  if (is_sweep(first)) {
    HXL3_moving_pair pair(HXL3_new_geo_3d(*ends[first]->geometry),
                          HXL3_new_geo_3d(*ends[second]->geometry, true));
    pair.move(0, motions[first], 0.0);
    pair.move(1, motions[second], 0.0);
    axes[0].point = pair.closest_pair().first;
  }
  return axes;
}

}  // namespace

bool HXL3_dragged_mechanism::hold_slipped_axes(HXL3_subdiagram& system, bool is_stuck) {
  const auto motion_of = [&system](HXL3_g_node* end) {
    HXL3_g_node* body = HXL3_free_body_of(*end);
    return body ? system.entry(*body).carrier->body.place().motion() : HXL3_transform_3d();
  };
  const std::size_t count = parallel_axes_.size();
  for (HXL3_d_node* d : constraints_) {
    const bool may_touch = d->is_dimension(HXL3_TANGENT) || d->is_dimension(HXL3_DISTANCE);
    if (!may_touch || always_parallel_.contains(d) || std::ranges::count(parallel_axes_, d) > 0) continue;
    const std::optional<two_axes> before = find_axes(*d, {});
    if (!before) continue;
    const bool are_parallel = parallel((*before)[0].direction, (*before)[1].direction);
    const auto have_slipped = [&] {
      return cross_far_off(*find_axes(*d, {motion_of(d->g_node_1()), motion_of(d->g_node_2())}), size_) &&
             (are_parallel || !cross_far_off(*before, size_));
    };
    if (is_stuck ? are_parallel : have_slipped()) parallel_axes_.push_back(d);
  }
  return parallel_axes_.size() > count;
}
