/*
 * Collects features that two bodies share and tells whether a further one must then be shared as
 * well. Directions and the offsets between known features give a rotation of the second body, and
 * the coincident features then narrow down its translation. If the bodies can still turn about an
 * axis, several sample placements stand for all angles. The answer is yes if the feature is shared
 * in each of the placements and no translation left free leads away from it. Adding a feature
 * makes the placements out of date, and they are computed again when a question needs them.
 */
#include "preproc/relative_placement.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/thresholds.h"

namespace {

using shape = HXL3_feature::shape;
using kind = HXL3_g_node_type;

// Whether a known feature can contribute to this one. Most planes are perpendicular to each other, and then
// none does.
bool may_imply(const HXL3_shared_feature& known, const HXL3_shared_feature& asked) {
  if (asked.here.kind != shape::plane || !asked.is_coincident || known.here.kind == shape::point) return true;
  // What counts for a coincident plane is its place along the normal. A plane perpendicular to it
  // and a line along that normal both leave this place free.
  return known.is_coincident &&
         (known.here.kind == shape::plane ? !HXL3_are_perpendicular(known.here.along, asked.here.along)
                                          : !HXL3_are_parallel(known.here.along, asked.here.along));
}

// The part of the way between two features that is the same from anywhere on both.
HXL3_vec_3d constant_offset(const HXL3_feature& from, const HXL3_feature& to) {
  HXL3_vec_3d way = to.at - from.at;
  const auto project_on = [&way](const HXL3_vec_3d& normal) { way = dot(way, normal) * normal; };
  // Lines that are not parallel keep their distance along the common normal alone, which is 0 if
  // they meet.
  if (from.kind == shape::line && to.kind == shape::line && !HXL3_are_parallel(from.along, to.along)) {
    project_on(unit(cross(from.along, to.along)));
    return way;
  }
  for (const auto& [plane, other] : {std::pair(&from, &to), std::pair(&to, &from)}) {
    if (plane->kind != shape::plane) continue;
    const bool is_parallel =
        other->kind == shape::point ||
        (other->kind == shape::plane ? HXL3_are_parallel(plane->along, other->along)
                                     : HXL3_are_perpendicular(plane->along, other->along));
    if (!is_parallel) return {};
    project_on(plane->along);
  }
  // Sliding along a line must not count: from the point (3, 4, 5) to the z axis, (-3, -4, -5)
  // becomes (-3, -4, 0).
  for (const HXL3_feature* line : {&from, &to})
    if (line->kind == shape::line) way -= dot(way, line->along) * line->along;
  return way;
}

bool satisfies(const HXL3_rotation& rotation, const HXL3_direction_pair& asked) {
  return equal(HXL3_rotate_direction(rotation, asked.from), asked.to);
}

HXL3_flat_locus locus_of(const HXL3_rotation& rotation, const HXL3_shared_feature& shared) {
  const auto& [here, there, is_coincident] = shared;
  const kind locus = here.kind == shape::point  ? kind::point
                     : here.kind == shape::line ? kind::line
                                                : kind::plane;
  // All translations that bring the turned feature onto the other one. With planes across z at
  // heights 5 here and 2 there and no rotation, these are the ones with z = 3.
  return {locus, here.along, here.at - rotation * there.at};
}

// So that no translation that is still free leads away from the feature.
bool determines(const HXL3_translation& translation, const HXL3_feature& feature) {
  const auto is_fixed = [&translation](const HXL3_vec_3d& direction) {
    return length(translation.free_part(direction)) < HXL3_negligible;
  };
  HXL3_dir_3d e1 = HXL3_dir_3d::x_axis(), e2 = HXL3_dir_3d::y_axis();
  if (feature.kind != shape::point) complete_frame(feature.along, e1, e2);
  // A plane needs its normal fixed, a line the two directions across it, and a point all three.
  return (feature.kind == shape::line || is_fixed(feature.along)) &&
         (feature.kind == shape::plane || (is_fixed(e1) && is_fixed(e2)));
}

}  // namespace

void HXL3_relative_placement::add(const HXL3_shared_feature& known) {
  // A placement takes there to here, so here has to be the same body in each.
  known_.push_back(known_.empty() || known.here.body == known_.front().here.body ? known : known.inverse());
  are_found_ = false;
}

bool HXL3_relative_placement::implies(const HXL3_shared_feature& asked) const {
  if (known_.size() < 2) return false;  // it only implies itself
  const HXL3_shared_feature seen = asked.here.body == known_.front().here.body ? asked : asked.inverse();
  if (std::ranges::none_of(known_, [&seen](const auto& each) { return may_imply(each, seen); })) return false;
  if (!std::exchange(are_found_, true)) find_placements();
  return !placements_.empty() && distance(seen.here.at, known_.front().here.at) <= reach_ &&
         std::ranges::all_of(placements_, [&seen](const placement& as) { return satisfies(as, seen); });
}

void HXL3_relative_placement::find_placements() const {
  placements_.clear();
  std::vector<HXL3_direction_pair> directions;
  for (const auto& [here, there, is_coincident] : known_)
    if (here.kind != shape::point) directions.push_back({there.along, here.along});
  const auto determine_rotation = [&directions] {
    return std::ranges::any_of(directions, [&directions](const HXL3_direction_pair& each) {
      return length(cross(each.to, directions.front().to)) > HXL3_nearly_parallel;
    });
  };
  // Shared directions that are not all parallel fix the rotation for any distance. Otherwise it
  // rests on offsets, whose rounding errors count for more the farther away a feature is.
  reach_ = determine_rotation() ? std::numeric_limits<double>::infinity() : 0.0;
  for (std::size_t i = 1; i < known_.size(); ++i)
    for (std::size_t k = 0; k < i; ++k) {
      if (!known_[i].is_coincident || !known_[k].is_coincident) continue;
      // The offset between two pins gives the second direction that their parallel axes lack.
      const HXL3_vec_3d here = constant_offset(known_[i].here, known_[k].here),
                        there = constant_offset(known_[i].there, known_[k].there);
      if (!HXL3_is_zero_length(length(here) - length(there))) return;  // they contradict each other
      if (is_zero(here)) continue;
      directions.push_back({unit(there), unit(here)});
      reach_ = std::max(reach_, length(here) / HXL3_clearly_less);
    }
  if (directions.empty()) return;
  const HXL3_rotation rotation = HXL3_find_rotation(directions);
  // A feature that is shared at three angles about the axis is shared at all angles.
  const int enough = determine_rotation() ? 1 : 3;
  for (int i = 0; i < enough; ++i) {
    // The first angle is 0, so a rotation that is fully determined is taken as it is; otherwise 1
    // and 2 radians follow. A turn about the first direction keeps that one satisfied.
    const HXL3_rotation turn = HXL3_rotation_from_axis_angle(directions.front().to, std::sin(i), std::cos(i));
    const std::optional<placement> found = find_placement(turn * rotation, directions);
    if (!found) return placements_.clear();
    placements_.push_back(*found);
  }
}

std::optional<HXL3_relative_placement::placement> HXL3_relative_placement::find_placement(
    const HXL3_rotation& rotation, std::span<const HXL3_direction_pair> directions) const {
  const auto is_satisfied = [&rotation](const auto& each) { return ::satisfies(rotation, each); };
  if (!std::ranges::all_of(directions, is_satisfied)) return {};
  HXL3_translation translation(HXL3_nearly_parallel);
  for (const HXL3_shared_feature& each : known_)
    if (each.is_coincident) translation.move_onto(locus_of(rotation, each));
  // Checked after all of them have moved the translation, as known features can contradict each
  // other.
  const auto is_there = [&](const HXL3_shared_feature& each) {
    return !each.is_coincident || locus_of(rotation, each).is_reached_by(translation.vector());
  };
  if (!std::ranges::all_of(known_, is_there)) return {};
  return placement{rotation, translation};
}

bool HXL3_relative_placement::satisfies(const placement& as, const HXL3_shared_feature& asked) {
  const auto& [here, there, is_coincident] = asked;
  if (here.kind != shape::point && !::satisfies(as.rotation, {there.along, here.along})) return false;
  // Being reached now isn't enough: while the translation can still slide away from the feature,
  // the two just happen to meet.
  return !is_coincident || (locus_of(as.rotation, asked).is_reached_by(as.translation.vector()) &&
                            determines(as.translation, here));
}
