/*
 * Finds rotations from direction pairs, translations from loci, and the best motion for pairs of
 * points. A translation grows with each move_onto, which adds only movement perpendicular to the
 * directions determined before. Earlier loci therefore stay satisfied, and the order of calls
 * decides which one prevails in a conflict.
 */
#include "values/rigid_motion.h"

#include <algorithm>

HXL3_rotation HXL3_find_rotation(std::span<const HXL3_direction_pair> pairs) {
  if (pairs.empty()) return {};
  const HXL3_direction_pair& first = pairs.front();
  const HXL3_rotation onto_first = HXL3_rotation_between(first.from, first.to);
  if (pairs.size() == 1) return onto_first;
  const auto sine = [&first](const HXL3_direction_pair& other) {
    return length(cross(first.from, other.from));
  };
  const HXL3_direction_pair& second = *std::ranges::max_element(pairs, {}, sine);
  const HXL3_dir_3d& axis = first.to;
  const auto project = [&axis](const HXL3_vec_3d& v) { return v - dot(v, axis) * axis; };
  // Both directions are flattened into the plane across the axis, so the second rotation only
  // turns about it and the first pair stays satisfied. If all pairs are parallel, nothing is left
  // to turn by.
  const HXL3_vec_3d from = project(onto_first * second.from), to = project(second.to);
  if (HXL3_is_zero_angle(length(from)) || HXL3_is_zero_angle(length(to))) return onto_first;
  // The axis is passed along because two opposite directions alone don't determine the axis of a
  // half turn.
  return HXL3_rotation_between(unit(from), unit(to), &axis) * onto_first;
}

bool HXL3_flat_locus::is_reached_by(const HXL3_vec_3d& translation) const {
  // Only the missing part that matters for the kind is tested: a plane with normal z and offset
  // (0, 0, 5) is reached by (7, 0, 5) too.
  const HXL3_vec_3d rest = offset - translation;
  switch (kind) {
    case HXL3_g_node_type::plane: return HXL3_is_zero_length(dot(rest, direction));
    case HXL3_g_node_type::line: return is_zero(cross(rest, direction));
    default: return is_zero(rest);
  }
}

void HXL3_translation::move_onto(const HXL3_flat_locus& locus) {
  if (is_determined()) return;
  if (locus.kind == HXL3_g_node_type::plane)
    return move_along(locus.direction, dot(locus.direction, locus.offset));
  if (locus.kind != HXL3_g_node_type::line) {
    vector_ += free_part(locus.offset - vector_);
    // The basis isn't filled up here, so free_part has to test for full rank before it reads it.
    rank_ = 3;
    return;
  }
  HXL3_dir_3d e1, e2;
  complete_frame(locus.direction, e1, e2);
  if (rank_ == 0) {
    vector_ = locus.offset - dot(locus.offset, locus.direction) * locus.direction;
    basis_ = {e1, e2};
    rank_ = 2;
    return;
  }
  // A line counts as two planes through it, either of which may add nothing new.
  move_along(e1, dot(e1, locus.offset));
  move_along(e2, dot(e2, locus.offset));
}

void HXL3_translation::move_along(const HXL3_dir_3d& normal, double distance) {
  if (is_determined()) return;
  const HXL3_vec_3d free = free_part(normal);
  const double size = length(free);
  if (size < least_free_part_) return;
  const HXL3_vec_3d direction = free / size;
  // Moving along the free part gains only `size` per unit, hence the division. With x determined,
  // vector (2, 0, 0), normal (0.6, 0.8, 0) and distance 4, the step is (4 - 1.2) / 0.8 = 3.5 along
  // y.
  vector_ += (distance - dot(normal, vector_)) / size * direction;
  basis_[rank_++] = direction;
}

HXL3_vec_3d HXL3_translation::free_part(HXL3_vec_3d of) const {
  if (is_determined()) return {};
  for (int i = 0; i < rank_; ++i) of -= dot(of, basis_[i]) * basis_[i];
  return of;
}
std::optional<HXL3_dir_3d> HXL3_translation::last_free_direction() const {
  return rank_ == 2 ? std::optional(unit(cross(basis_[0], basis_[1]))) : std::nullopt;
}

std::optional<HXL3_dir_3d> HXL3_translation::any_free_direction() const {
  if (rank_ == 0) return HXL3_dir_3d::x_axis();
  return rank_ == 1 ? any_perpendicular(unit(basis_[0])) : last_free_direction();
}

namespace {

HXL3_vec_3d centroid_of(std::span<const HXL3_point_pair> pairs, HXL3_vec_3d HXL3_point_pair::*at) {
  HXL3_vec_3d sum;
  for (const HXL3_point_pair& each : pairs) sum += each.*at;
  // Needs at least one pair.
  return 1.0 / static_cast<double>(pairs.size()) * sum;
}

}  // namespace

// The translation takes one centroid to the other. The rotation is found by iteration: the torque of the
// remaining offsets gives each next axis and angle.
HXL3_transform_3d HXL3_rigid_fit(std::span<const HXL3_point_pair> pairs) {
  constexpr int steps = 10;
  const HXL3_vec_3d from = centroid_of(pairs, &HXL3_point_pair::from),
                    to = centroid_of(pairs, &HXL3_point_pair::to);
  HXL3_transform_3d motion;
  for (int step = 0; step < steps; ++step) {
    HXL3_vec_3d torque;
    double inertia = 0.0;
    for (const HXL3_point_pair& each : pairs) {
      const HXL3_vec_3d at = motion.rotation * (each.from - from);
      torque += cross(at, each.to - to);
      inertia += dot(at, at);
    }
    HXL3_dir_3d axis;
    // Torque over inertia is the sine of the angle for points in a plane across the axis: 30
    // degrees give 0.5 radians, and the next step turns most of the rest. A single pair has no
    // inertia and isn't rotated.
    const double angle = inertia > 0.0 ? normalise(1.0 / inertia * torque, axis) : 0.0;
    if (angle == 0.0) break;
    motion.rotation =
        HXL3_rotation_from_axis_angle(axis, -std::sin(angle), std::cos(angle)) * motion.rotation;
  }
  // This has to come last, as the translation depends on the final rotation.
  motion.place_point(from, to);
  return motion;
}
