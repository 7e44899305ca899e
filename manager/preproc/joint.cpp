/*
 * Works out which small motions the constraints leave to a body while the geometry at their other
 * ends stays in place. It starts with the six freedoms of a free body and removes what the
 * constraints take. HXL3_find_joint handles those that hold a feature in place, and angles and
 * heights by special rules; HXL3_find_open_motions falls back on gradients, which hold only at the
 * present place. Small motions are relative to a centre and store rotations multiplied by the
 * size, so HXL3_go_along needs the same centre and size to turn them into a transform.
 */
#include "preproc/joint.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "closed_forms/incidence.h"
#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "linked/stated_constraints.h"
#include "nodes/dimensions/d_node.h"

namespace {

using kind = HXL3_g_node_type;

// A feature of the body that stays in place, where that is all that a constraint asks for.
struct fixed_feature {
  // None means that only the direction is held, with no position.
  kind is;
  HXL3_vec_3d at;
  HXL3_dir_3d along;
};

// At such an angle the directions are parallel, which takes two rotations, while other angles take
// one.
bool is_zero_angle(const HXL3_d_node& d) {
  double angle = 0.0;
  return d.is_dimension(HXL3_ANGLE) && d.stated_value(angle) && d.brings_together(angle) &&
         HXL3_joins_only_its_ends(d);
}

std::optional<fixed_feature> find_fixed_feature(const HXL3_g_node& body, const HXL3_d_node& d) {
  // The feature is taken from the end on this body, as it is this body that moves about the
  // centre.
  const bool is_first = HXL3_free_body_of(*d.g_node_1()) == &body;
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry, &own = is_first ? g1 : g2;
  const auto both = [&](kind first, kind second) -> std::optional<fixed_feature> {
    const bool is_simple =
        first == kind::point || first == kind::line || first == kind::plane || first == kind::circle;
    // Only like features fix each other. A point on a line can still slide, so it is left to the
    // other rules.
    if (first != second || !is_simple) return {};
    return fixed_feature{first, own.position(), first == kind::point ? HXL3_dir_3d() : own.direction()};
  };
  switch (d.dimension_type()) {
    case HXL3_ANGLE:
      if (!is_zero_angle(d)) return {};
      [[fallthrough]];
    case HXL3_PARALLEL:
      if (!g1.has_direction() || !g2.has_direction()) return {};
      return fixed_feature{kind::none, {}, own.direction()};
    case HXL3_COINCIDENT:
      if (g1.solving_kind() != g2.solving_kind()) return {};  // anywhere on it
      return both(g1.surface_centre_kind(), g2.surface_centre_kind());
    case HXL3_CONCENTRIC: return both(g1.centre_kind(), g2.centre_kind());
    case HXL3_DISTANCE:
      // With the centres together, a distance holds like a concentric constraint. Otherwise only
      // two planes fix each other, at whatever distance.
      if (d.brings_centres_together()) return both(g1.centre_kind(), g2.centre_kind());
      [[fallthrough]];
    case HXL3_TANGENT:
      if (!g1.is_plane() || !g2.is_plane()) return {};
      return fixed_feature{kind::plane, own.position(), own.direction()};
    default: return {};
  }
}

void fix(HXL3_motion_space& open, const fixed_feature& feature, const HXL3_vec_3d& centre, double size,
         double tolerance) {
  const auto fix_along = [&](const HXL3_vec_3d& direction) {
    // The gradient of how far the feature moves along the direction. Its rotation part is the
    // lever over the size: 50 away from the centre at size 100, it has length 0.5.
    open.remove_direction({1.0 / size * cross(feature.at - centre, direction), direction}, tolerance);
  };
  HXL3_dir_3d first(1, 0, 0), second(0, 1, 0);
  // A direction takes the two rotations that would tilt it. A plane adds one translation and makes
  // three, a line adds two and makes four, a circle adds three and makes five. A point takes its
  // three translations and no rotation.
  if (feature.is != kind::point) {
    complete_frame(feature.along, first, second);
    open.remove_direction({first, {}}, tolerance);
    open.remove_direction({second, {}}, tolerance);
  }
  if (feature.is != kind::none && feature.is != kind::plane) {
    fix_along(first);
    fix_along(second);
  }
  if (feature.is == kind::point || feature.is == kind::circle) fix_along(cross(first, second));
  if (feature.is == kind::plane) fix_along(feature.along);
}

// A feature fixes a motion if the derivative of its place is greater than this.
double least_derivative(double size) { return std::max(HXL3_negligible, HXL3_shortest_lever() / size); }

// A rotation about the only axis changes all angles but those with the axis itself. None where there are more
// rotations.
std::optional<HXL3_motion_space> keep_angle(const HXL3_motion_space& open, const HXL3_d_node& d) {
  const HXL3_motion_space turns = open.orthogonal_to(open.translations());
  // Without rotations, the angle can't change and nothing is taken.
  if (turns.freedoms() != 1) return turns.is_empty() ? std::optional(open) : std::nullopt;
  const HXL3_vec_3d& axis = turns.basis().front().rotation;
  const auto lies_along = [&axis](const HXL3_g_node* end) {
    // The rotation in the basis isn't of unit length, so the tolerance is scaled by it.
    return length(cross(axis, end->geometry->direction())) <= HXL3_negligible * length(axis);
  };
  return std::ranges::any_of(d.ends(), lies_along) ? open : open.translations();
}
// None where the body can rotate: rotation and translation together may keep the height.
std::optional<HXL3_motion_space> keep_height(const HXL3_motion_space& open, const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  if (open.translations().freedoms() < open.freedoms()) return {};
  const HXL3_dir_3d normal = g1.is_plane() ? g1.direction() : g2.direction();
  // Keeps the translations without a part along the normal, that is, those that slide along the
  // plane.
  return open.kernel_of(
      [&normal](const HXL3_small_motion& m) {
        return HXL3_small_motion{{}, dot(m.translation, normal) * normal};
      },
      HXL3_negligible);
}

bool is_height(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  return (d.is_dimension(HXL3_DISTANCE) || d.is_dimension(HXL3_COINCIDENT)) &&
         (g1.is_plane() || g2.is_plane()) && !g1.has_radius() && !g2.has_radius() && g1.n_parameters() == 0 &&
         g2.n_parameters() == 0;
}

}  // namespace

HXL3_motion_space HXL3_motions_that_leave(const HXL3_geometry& g, const HXL3_motion_space& motions,
                                          const HXL3_vec_3d& centre, double size, double tolerance) {
  const kind is = g.surface_centre_kind();
  // Only these four kinds can be held by fix. For others a default space is returned, whatever
  // motions were passed in.
  if (is != kind::point && is != kind::line && is != kind::plane && is != kind::circle) return {};
  HXL3_motion_space left = motions;
  fix(left, {is, g.position(), is == kind::point ? HXL3_dir_3d() : g.direction()}, centre, size, tolerance);
  return left;
}

bool HXL3_joins_only_its_ends(const HXL3_d_node& d) {
  return !d.variable_link && !d.is_dependence() && !d.symmetry_plane() && !d.angle_axis();
}

// None if some constraint fits no rule. For example, a circle feature takes five freedoms and
// leaves the rotation about its axis; an angle between directions off that axis then takes the
// last one.
std::optional<HXL3_motion_space> HXL3_find_joint(const HXL3_g_node& body,
                                                 std::span<HXL3_d_node* const> constraints,
                                                 const HXL3_vec_3d& centre, double size,
                                                 bool may_have_mirror_places) {
  std::optional<HXL3_motion_space> open = HXL3_motion_space::of_free_body();
  std::vector<const HXL3_d_node*> angles, heights;
  for (const HXL3_d_node* d : constraints) {
    if (!HXL3_joins_only_its_ends(*d)) return {};
    const std::optional<fixed_feature> found = find_fixed_feature(body, *d);
    if (!found) {
      // Angles and heights can be met in several places, such as on either side of a plane, so
      // they count only if the caller accepts that.
      if (!may_have_mirror_places) return {};
      const bool is_angle = d->is_purely_angular();
      if (!is_angle && !is_height(*d)) return {};
      (is_angle ? angles : heights).push_back(d);
      continue;
    }
    fix(*open, *found, centre, size, least_derivative(size));
  }
  // A line over a plane is parallel to it.
  for (const HXL3_d_node* d : heights)
    if (d->implies_perpendicular()) angles.push_back(d);
  for (const HXL3_d_node* d : angles)
    if (open) open = keep_angle(*open, *d);
  // Heights come after the angles, because keep_height gives up while the body can rotate, and an
  // angle may just have taken the last rotation.
  for (const HXL3_d_node* d : heights)
    if (open) open = keep_height(*open, *d);
  return open;
}

int HXL3_freedoms_taken(const HXL3_d_node& d) {
  if (is_zero_angle(d)) return 2;
  return d.dof() + static_cast<int>(d.implied_directions());
}

bool HXL3_takes_one_freedom(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  const auto is_point = [](const HXL3_geometry& g) { return g.solving_kind() == kind::point; };
  if (HXL3_freedoms_taken(d) != 1) return false;
  switch (d.dimension_type()) {
    case HXL3_DISTANCE: return !HXL3_brings_centres_together(d) && !HXL3_lies_within_other(d);
    case HXL3_ANGLE:
    // Near parallel directions, an angle hardly changes with a small rotation, so no single
    // freedom can be named.
    case HXL3_PERPENDICULAR: return length(cross(g1.direction(), g2.direction())) > HXL3_small_fraction;
    case HXL3_COINCIDENT: return (is_point(g1) && g2.is_plane()) || (g1.is_plane() && is_point(g2));
    default: return false;
  }
}

namespace {

// The gradients of a distance or an angle. None where they aren't clear.
std::optional<HXL3_motion_basis> find_gradients(const HXL3_d_node& d, const HXL3_motion_space& open,
                                                const HXL3_vec_3d& centre, double size) {
  const HXL3_geometry *end = d.g_node_1()->geometry.get(), *on = d.g_node_2()->geometry.get();
  // Puts the smaller kind first, which halves the cases. The tests below rely on points coming
  // before lines and lines before planes.
  if (on->solving_kind() < end->solving_kind()) std::swap(end, on);
  const kind is = end->solving_kind(), is_on = on->solving_kind();
  HXL3_motion_basis gradients;
  const auto add = [&](const HXL3_vec_3d& at, const HXL3_dir_3d& away) {
    gradients.push_back({1.0 / size * cross(at - centre, away), away});
  };
  HXL3_dir_3d across;
  const bool have_directions = end->has_direction() && on->has_direction(),
             do_cross = have_directions &&
                        normalise(cross(end->direction(), on->direction()), across) > HXL3_small_fraction;
  if (d.is_purely_angular() || (is == kind::line && is_on == kind::plane)) {
    if (!do_cross) return {};
    // Rotation about the common perpendicular is the only one that changes the angle at once. For
    // a line along a plane, it is the one that tilts the line towards the plane.
    gradients.push_back({across, {}});
    if (d.is_purely_angular()) return gradients;
  }
  const bool is_distance = d.is_dimension(HXL3_DISTANCE), lies_on = d.is_dimension(HXL3_COINCIDENT);
  if ((!is_distance && !lies_on) || (is != kind::point && is != kind::line)) return {};
  HXL3_vec_3d at = end->position();
  if (is_on == kind::plane) {
    add(at, on->direction());
    return gradients;
  }
  if (is_on != kind::point && is_on != kind::line) return {};
  if (is == kind::point && (lies_on || d.brings_centres_together())) {
    // A point on a line is held in both directions across the line and can slide along it.
    HXL3_dir_3d first, second;
    complete_frame(on->direction(), first, second);
    add(at, first);
    add(at, second);
    return gradients;
  }
  HXL3_vec_3d way = at - on->closest_point_to(at);
  if (do_cross) {
    // Lines that cross are nearest to each other on their common perpendicular, so the gradient
    // acts there and not at the position of the line.
    HXL3_vec_3d there;
    HXL3_ray_3d(*end).closest_points(at, there, HXL3_ray_3d(*on));
    way = across;
  } else if (is == kind::line) {  // parallel lines, if they stay so
    const auto turns = [on](const HXL3_small_motion& m) {
      // A rotation about the direction of the lines keeps them parallel. Any other would make them
      // cross, and then the distance follows another formula.
      return length(cross(m.rotation, on->direction())) > HXL3_negligible;
    };
    if (std::ranges::any_of(open.basis(), turns)) return {};
  }
  HXL3_dir_3d along;
  // Without any distance between them, there is no direction in which it grows.
  if (normalise(way, along) < HXL3_negligible) return {};
  add(at, along);
  return gradients;
}

}  // namespace

std::optional<HXL3_open_motions> HXL3_find_open_motions(const HXL3_g_node& body,
                                                        std::span<HXL3_d_node* const> constraints,
                                                        const HXL3_vec_3d& centre, double size) {
  // A joint keeps its motions wherever the body goes, so both spaces are the same.
  if (const auto joint = HXL3_find_joint(body, constraints, centre, size)) return {{*joint, *joint}};
  HXL3_motion_space joint = HXL3_motion_space::of_free_body();
  std::vector<const HXL3_d_node*> values;
  for (const HXL3_d_node* d : constraints) {
    if (!HXL3_joins_only_its_ends(*d)) return {};
    const std::optional<fixed_feature> found = find_fixed_feature(body, *d);
    if (!found) {
      values.push_back(d);
      continue;
    }
    const HXL3_geometry &g1 = *d->g_node_1()->geometry, &g2 = *d->g_node_2()->geometry;
    // The directions aren't parallel yet, so the constraint doesn't hold at the present place and
    // its motions would mean nothing.
    if (found->is != kind::point && length(cross(g1.direction(), g2.direction())) > HXL3_negligible)
      return {};
    fix(joint, *found, centre, size, least_derivative(size));
  }
  HXL3_open_motions open{joint, joint};
  for (const HXL3_d_node* d : values) {
    const auto gradients = find_gradients(*d, joint, centre, size);
    if (!gradients) return {};
    for (const HXL3_small_motion& gradient : *gradients) {
      // The part of the gradient that earlier constraints have left open. Near zero, the
      // constraint takes nothing new; two equal gradients leave 0 for the second. A value in
      // between is too unclear to decide.
      const double left = length(open.now.project(gradient));
      if (left > HXL3_negligible && left < HXL3_small_fraction) return {};
      // A gradient that takes nothing here may take something one step further, so the motions
      // found may not last.
      open.can_go_on &= left >= HXL3_small_fraction;
      open.now.remove_direction(gradient);
    }
  }
  // If no motion is left, there is no next step that could change the result.
  open.can_go_on |= open.now.is_empty();
  return open;
}

// Angles are right-handed.
HXL3_transform_3d HXL3_go_along(const HXL3_small_motion& m, const HXL3_vec_3d& centre, double size) {
  HXL3_dir_3d axis;
  // Undoes the scaling by the size to get the angle in radians.
  const double angle = normalise(1.0 / size * m.rotation, axis);
  // Without a rotation there is no axis, and the division by the angle below would fail.
  if (angle < HXL3_relative_rounding) return HXL3_transform_3d::translation_by(m.translation);
  // Moves the axis so that turning about it also gives the translation across it. With the axis
  // along z, an angle of 0.1 and a translation of 1 along x, it passes 10 from the centre along y.
  const HXL3_vec_3d on_axis = centre + 1.0 / angle * cross(axis, m.translation);
  const auto turn = HXL3_transform_3d::rotation_about(on_axis, axis, -std::sin(angle), std::cos(angle));
  // What is left is the translation along the axis, which makes the motion a screw. The order
  // doesn't matter, since shifting along an axis and turning about it can be swapped.
  return HXL3_transform_3d::translation_by(dot(axis, m.translation) * axis) * turn;
}
