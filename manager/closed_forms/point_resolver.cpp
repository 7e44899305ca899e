// Places a point, and whatever else is placed by its centre.

#include "closed_forms/contact.h"
#include "closed_forms/point_on_surfaces.h"
#include "model/dimension_data.h"
#include "model/geometry.h"
#include "values/place_point.h"

namespace {

using closed_form = HXL3_closed_form;
using constraints = HXL3_fixed_constraint_list;

// What lies on a circle isn't just placed by its axis.
bool is_on_circle(const HXL3_fixed_constraint& to) {
  return to.type == HXL3_COINCIDENT && to.fixed_kind() == HXL3_g_node_type::circle;
}

char letter_of(const HXL3_fixed_constraint& to) {
  const char letter = HXL3_letter_of(to);
  if (letter != 'A' && letter != 'M' && to.fixed_kind() == HXL3_g_node_type::circle)
    return !is_on_circle(to) && to.fixed_side_given() ? 'C' : 'D';
  return letter == 'F' || letter == 'L' || letter == 'P' ? 'D' : letter;
}

// --- At distances from planes, lines and points ---

class surfaces {
 public:
  explicit surfaces(const constraints& to) {
    for (int i = 0; i < to.count(); ++i) items_[count_++] = surface_of(to[i]);
    for (int i = 0; i < to.count(); ++i)
      if (is_on_circle(to[i])) add_plane_of_circle(to[i].plane());
  }
  operator std::span<const HXL3_offset_surface>() const { return {items_, count_}; }

 private:
  static HXL3_offset_surface surface_of(const HXL3_fixed_constraint& to) {
    if (to.wall) return HXL3_offset_surface::from(*to.wall, to.value);
    switch (HXL3_letter_of(to)) {
      case 'F': return HXL3_offset_surface::from(to.plane(), to.value_ahead());
      case 'P': return HXL3_offset_surface::from(to.point(), to.value);
      default: break;
    }
    const double distance = is_on_circle(to) ? to.fixed_geometry->radius() : to.value;
    return HXL3_offset_surface::from(to.ray(), distance);
  }
  // Circles often lie in one plane with each other.
  void add_plane_of_circle(const HXL3_pla_3d& plane) {
    for (std::size_t i = 0; i < count_; ++i)
      if (items_[i].shape == HXL3_offset_surface::form::plane &&
          parallel(items_[i].core.direction, plane.normal))
        return;
    items_[count_++] = HXL3_offset_surface::from(plane, 0.0);
  }

  HXL3_offset_surface items_[HXL3_most_surfaces];
  std::size_t count_ = 0;
};

closed_form on_surfaces(HXL3_vec_3d& point, const constraints& to, HXL3_branch& branch) {
  const HXL3_vec_3d now = point;
  const surfaces held(to);
  const closed_form result = HXL3_place_on_surfaces(point, held, branch);
  branch.measure = HXL3_independence_of_surfaces(branch.finds_present() ? now : point, held);
  return result;
}

// --- Beside curves and surfaces, at the place where the constraint ends on them ---

closed_form beside_curve(HXL3_vec_3d& point, const constraints& to, HXL3_branch&) {
  if (to[0].fixed_kind() == HXL3_g_node_type::circle) {
    HXL3_place_point_at_distance_from_circle(point, to[0].circle(), to[0].value_to_curve());
    return closed_form::placed;
  }
  const std::optional<HXL3_ray_3d> tangent = HXL3_tangent_at_contact(to[0]);
  if (!tangent) return closed_form::failed;
  point -= HXL3_parallel_offset(tangent->point, point, tangent->direction);
  HXL3_place_point_at_distance_from_line(point, *tangent, to[0].value_to_curve());
  return closed_form::placed;
}

closed_form beside_surface(HXL3_vec_3d& point, const constraints& to, HXL3_branch& branch) {
  const std::optional<HXL3_ray_3d> normal = HXL3_normal_at_contact(to[0]);
  branch.measure = normal ? HXL3_surely_placeable : HXL3_unplaceable_measure;
  if (!normal) return closed_form::failed;
  const bool is_sweep = to[0].fixed_kind() == HXL3_g_node_type::sweep_surface;
  const HXL3_vec_3d along_sweep =
      is_sweep ? HXL3_parallel_offset(normal->point, point, to[0].fixed_geometry->direction())
               : HXL3_vec_3d();
  point = normal->point + along_sweep + to[0].value_ahead() * normal->direction;
  return closed_form::placed;
}

// --- As a mirror image ---

closed_form mirrored(HXL3_vec_3d& point, const constraints& to, HXL3_branch&) {
  point = reflect(to[0].point(), HXL3_pla_3d(*to[0].third_geometry));
  return closed_form::placed;
}

constexpr HXL3_placing_case<HXL3_vec_3d> cases[] = {
    {"D", on_surfaces},    {"DD", on_surfaces},   {"DDD", on_surfaces}, {"C", beside_curve},
    {"W", beside_surface}, {"S", beside_surface}, {"M", mirrored},
};

}  // namespace

const HXL3_single_resolver* HXL3_point_resolver() {
  static const HXL3_table_resolver<HXL3_vec_3d> resolver({cases, letter_of});
  return &resolver;
}
