/*
 * Places two bodies that are each hinged to known geometry and joined to each other by a pin, like
 * the arms of a linkage. Each arm first goes to its own constraints, which leaves it one rotation.
 * Seen along the parallel hinges, the pin then lies where two circles cross, and both arms are
 * turned for it. Everything runs within a trial, which is kept if all linked constraints hold at
 * the end.
 */
#include "place/hinged_pair.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "linked/trial.h"
#include "nodes/dimensions/d_node.h"
#include "place/place_body.h"
#include "preproc/joint.h"
#include "values/ray_3d.h"

namespace {

struct arm {
  HXL3_g_node* body;
  std::vector<HXL3_d_node*> own = {};  // constraints to known geometry
  HXL3_g_node* pin = nullptr;
  HXL3_ray_3d hinge = {};

  // Returns false if its joint isn't a hinge.
  bool find_hinge(double size) {
    const HXL3_vec_3d centre = body->centroid();
    const std::optional<HXL3_motion_space> joint = HXL3_find_joint(*body, own, centre, size);
    // With one freedom left the motion is a rotation, a slide or a screw. The test below sorts out
    // the last two: a slide has no turning speed, and a screw shifts along its axis.
    if (!joint || joint->freedoms() != 1) return false;
    const auto& [turn, shift] = joint->basis().front();
    const double speed = normalise(turn, hinge.direction);
    if (speed < HXL3_negligible || std::abs(dot(shift, hinge.direction)) > HXL3_negligible * speed)
      return false;
    // The centroid's shift is measured in units of the size, so it is scaled back to reach a point
    // on the axis.
    hinge.point = centre + size / speed * cross(hinge.direction, shift);
    return true;
  }
  bool go_to_hinge() {
    const HXL3_transform_3d back = body->geometry->current_transform().inverse();
    if (HXL3_place_body(*body, own, true) != HXL3_placed::there) return false;
    // The hinge was found at the old place, so it is carried along by the motion just made.
    const HXL3_transform_3d motion = body->geometry->current_transform() * back;
    hinge = {motion.apply_to_point(hinge.point), motion.apply_to_direction(hinge.direction)};
    return true;
  }
  HXL3_vec_3d radius_vector(const HXL3_dir_3d& axis) const {
    const HXL3_vec_3d offset = pin->geometry->position() - hinge.point;
    return offset - dot(offset, axis) * axis;
  }
  void turn(const HXL3_vec_3d& from, const HXL3_vec_3d& to, const HXL3_dir_3d& axis) const {
    // Dividing by both lengths gives sine and cosine without computing an angle. Neither vector
    // may be zero, and both must lie across the axis.
    const double square = length(from) * length(to);
    body->geometry->apply_current(HXL3_transform_3d::rotation_about(
        hinge.point, axis, -dot(axis, cross(from, to)) / square, dot(from, to) / square));
  }
};

// Returns false unless the bodies are two arms with a common pin.
bool find_arms(const HXL3_linked_bodies& linked, std::array<arm, 2>& arms) {
  const auto is_of = [&arms](HXL3_g_node& end, int i) { return HXL3_free_body_of(end) == arms[i].body; };
  for (HXL3_d_node* d : linked.constraints) {
    HXL3_g_node *first = d->g_node_1(), *second = d->g_node_2();
    // After this the first end belongs to the first arm wherever the constraint touches that arm.
    if (is_of(*second, 0) || is_of(*first, 1)) std::swap(first, second);
    if (!is_of(*first, 0) || !is_of(*second, 1)) {
      arms[is_of(*first, 0) ? 0 : 1].own.push_back(d);
    } else if (!arms[0].pin && d->is_coincident_or_concentric() && first->type == second->type &&
               !first->geometry->is_plane()) {
      // The first suitable constraint becomes the pin. Others between the arms aren't stored, but
      // the final check covers them.
      arms[0].pin = first, arms[1].pin = second;
    }
  }
  return arms[0].pin;
}

// Where the circles of both pins cross.
bool turn_to_pin(const arm& left, const arm& right) {
  const HXL3_dir_3d axis = left.hinge.direction;
  if (!parallel(axis, right.hinge.direction)) return false;
  HXL3_vec_3d apart = right.hinge.point - left.hinge.point;
  apart = apart - dot(apart, axis) * axis;
  const HXL3_vec_3d of_left = left.radius_vector(axis), of_right = right.radius_vector(axis);
  HXL3_dir_3d along;
  const double distance = normalise(apart, along), radius = length(of_left);
  if (distance < HXL3_linear_resolution()) return false;
  // With the hinges 5 apart and radii 4 and 3, the crossing lies 0.5 * (5 + 7 / 5) = 3.2 along the
  // line between them and sqrt(16 - 10.24) = 2.4 aside.
  const double far = 0.5 * (distance + (dot(of_left, of_left) - dot(of_right, of_right)) / distance);
  const double high = std::sqrt(std::max(0.0, radius * radius - far * far));
  const HXL3_vec_3d aside = cross(axis, along);
  const double now = dot(of_left + of_right, aside);
  // Circles that don't meet have a height of 0 and end here too, as do pins too near the middle
  // line to tell which crossing is meant.
  if (high <= HXL3_small_fraction * radius || std::abs(now) < HXL3_small_fraction * high) return false;
  const HXL3_vec_3d pin = far * along + std::copysign(high, now) * aside;
  left.turn(of_left, pin, axis);
  // The crossing is measured from the left hinge, so the right arm needs it from its own: (3.2,
  // 2.4) - (5, 0) = (-1.8, 2.4), which has length 3.
  right.turn(of_right, pin - apart, axis);
  return true;
}

}  // namespace

bool HXL3_place_hinged_pair(const HXL3_linked_bodies& linked, double size) {
  if (linked.bodies.size() != 2 || !linked.variables.empty()) return false;
  // The trial has to begin before the arms go to their hinges, as that moves them already.
  HXL3_trial turned(linked);
  std::array<arm, 2> arms{arm{linked.bodies[0]}, arm{linked.bodies[1]}};
  if (!find_arms(linked, arms) || !arms[0].find_hinge(size) || !arms[1].find_hinge(size) ||
      !std::ranges::all_of(arms, &arm::go_to_hinge) || !turn_to_pin(arms[0], arms[1]))
    return false;
  HXL3_let_members_follow(linked.bodies);
  return turned.keep(linked.hold());
}
