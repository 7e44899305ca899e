#include "place/hinged_pair.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "place/place_body.h"
#include "preproc/joint.h"
#include "values/ray_3d.h"

namespace {

struct arm {
  HXL3_g_node* body;
  std::vector<HXL3_d_node*> own = {};  // to what stands
  HXL3_g_node* pin = nullptr;
  HXL3_ray_3d hinge = {};

  // False when it does anything else than turn.
  bool find_hinge(double size) {
    const HXL3_vec_3d centre = body->centroid();
    const std::optional<HXL3_motion_space> joint = HXL3_find_joint(*body, own, centre, size);
    if (!joint || joint->freedoms() != 1) return false;
    const auto& [turn, shift] = joint->basis().front();
    const double speed = normalise(turn, hinge.direction);
    if (speed < HXL3_hardly_any || std::abs(dot(shift, hinge.direction)) > HXL3_hardly_any * speed)
      return false;
    hinge.point = centre + size / speed * cross(hinge.direction, shift);
    return true;
  }
  bool go_to_hinge() {
    const HXL3_transform_3d back = body->geometry->current_transform().inverse();
    if (HXL3_place_body(*body, own, true) != HXL3_placed::there) return false;
    const HXL3_transform_3d motion = body->geometry->current_transform() * back;
    hinge = {motion.apply_to_point(hinge.point), motion.apply_to_direction(hinge.direction)};
    return true;
  }
  HXL3_vec_3d reach(const HXL3_dir_3d& axis) const {
    const HXL3_vec_3d all = pin->geometry->position() - hinge.point;
    return all - dot(all, axis) * axis;
  }
  void swing(const HXL3_vec_3d& from, const HXL3_vec_3d& to, const HXL3_dir_3d& axis) const {
    const double square = length(from) * length(to);
    body->geometry->apply_current(HXL3_transform_3d::rotation_about(
        hinge.point, axis, -dot(axis, cross(from, to)) / square, dot(from, to) / square));
  }
};

}  // namespace

bool HXL3_swing_together(const HXL3_linked_bodies& linked, double size) {
  if (linked.bodies.size() != 2 || !linked.numbers.empty()) return false;
  std::array<arm, 2> arms{arm{linked.bodies[0]}, arm{linked.bodies[1]}};
  const auto is_moved_by = [&arms](HXL3_g_node& end, int i) {
    return HXL3_free_body_of(end) == arms[i].body;
  };
  for (HXL3_d_node* d : linked.constraints) {
    HXL3_g_node *first = d->g_node_1(), *second = d->g_node_2();
    if (is_moved_by(*second, 0) || is_moved_by(*first, 1)) std::swap(first, second);
    if (!is_moved_by(*first, 0) || !is_moved_by(*second, 1)) {
      arms[is_moved_by(*first, 0) ? 0 : 1].own.push_back(d);
    } else if (!arms[0].pin && d->is_coincident_or_concentric() && first->type == second->type &&
               !first->geometry->is_plane()) {
      arms[0].pin = first, arms[1].pin = second;
    }
  }
  if (!arms[0].pin || !arms[0].find_hinge(size) || !arms[1].find_hinge(size) ||
      !std::ranges::all_of(arms, &arm::go_to_hinge))
    return false;

  const auto& [left, right] = arms;
  const HXL3_dir_3d axis = left.hinge.direction;
  if (!parallel(axis, right.hinge.direction)) return false;
  HXL3_vec_3d apart = right.hinge.point - left.hinge.point;
  apart = apart - dot(apart, axis) * axis;
  const HXL3_vec_3d of_left = left.reach(axis), of_right = right.reach(axis);
  HXL3_dir_3d along;
  const double way = normalise(apart, along), radius = length(of_left);
  if (way < HXL3_linear_resolution()) return false;
  const double far = 0.5 * (way + (dot(of_left, of_left) - dot(of_right, of_right)) / way);
  const double high = std::sqrt(std::max(0.0, radius * radius - far * far));
  const HXL3_vec_3d aside = cross(axis, along);
  const double now = dot(of_left + of_right, aside);
  if (high <= HXL3_slight * radius || std::abs(now) < HXL3_slight * high) return false;
  const HXL3_vec_3d meeting = far * along + std::copysign(high, now) * aside;
  left.swing(of_left, meeting, axis);
  right.swing(of_right, meeting - apart, axis);
  HXL3_let_members_follow(linked.bodies);
  return linked.hold();
}
