/*
 * Restates the constraints on a single point as equations for its position. `read` gathers the
 * known geometries as points, lines or planes with distances, and gives up at the first constraint
 * that fits none of these. `evaluate` then yields residuals with unit gradients at the trial
 * position `at_`, and `commit` carries the geometry there.
 */
#include "numeric/bodies/single_point.h"

#include "nodes/dimensions/d_node.h"

using kind = HXL3_g_node_type;

HXL3_single_point::HXL3_single_point(HXL3_g_node& body) : body_(&body), at_(body.geometry->position()) {}

std::optional<HXL3_single_point> HXL3_single_point::read(HXL3_g_node& body,
                                                         std::span<HXL3_d_node* const> constraints) {
  if (body.type != kind::point) return {};
  HXL3_single_point point(body);
  point.surfaces_.reserve(constraints.size());
  for (const HXL3_d_node* d : constraints)
    if (!point.add(*d)) return {};
  return point;
}

bool HXL3_single_point::add(const HXL3_d_node& d) {
  const bool is_second = d.g_node_2() == body_;
  const HXL3_geometry& known = *(is_second ? d.g_node_1() : d.g_node_2())->geometry;
  const kind on = known.solving_kind();
  if (on != kind::point && on != kind::line && on != kind::plane) return false;
  double distance = 0.0;
  if (d.is_dimension(HXL3_DISTANCE))
    d.stated_value(distance);
  else if (!d.is_dimension(HXL3_COINCIDENT) && !d.is_dimension(HXL3_CONCENTRIC))
    return false;
  if (on == kind::plane) {
    // Only planes take a sign from the alignment, which tells the sides apart; for points and
    // lines just the magnitude of the distance counts.
    const HXL3_alignment_code side = d.alignment_code_for(*d.g_node_2());
    distance *= is_second ? side.sign1() : side.sign2();
  }
  const auto direction = on == kind::point ? std::nullopt : std::optional(known.direction());
  surfaces_.push_back({known.position(), direction, on == kind::plane, distance});
  return true;
}

// The result views a member that the next call overwrites.
std::span<const HXL3_single_point::equation> HXL3_single_point::evaluate() {
  equations_.clear();
  for (const surface& each : surfaces_) add_equations_of(each);
  return equations_;
}

void HXL3_single_point::add_equations_of(const surface& held) {
  const HXL3_vec_3d offset = at_ - held.point;
  if (held.is_plane) {
    equations_.push_back({dot(offset, *held.direction) - held.distance, *held.direction});
    return;
  }
  const HXL3_vec_3d apart = held.direction ? offset - dot(offset, *held.direction) * *held.direction : offset;
  const HXL3_dir_3d along = held.direction.value_or(HXL3_dir_3d::z_axis());
  // At distance zero the gradient of a length has no direction, so each component must vanish by
  // itself: two across a line, three from a point.
  if (held.distance == 0.0) {
    HXL3_dir_3d e1, e2;
    complete_frame(along, e1, e2);
    for (const HXL3_dir_3d& axis : {e1, e2}) equations_.push_back({dot(apart, axis), axis});
    if (!held.direction) equations_.push_back({dot(apart, along), along});
    return;
  }
  HXL3_dir_3d outward;
  // For a point at (3, 4, 0) that is held 2 from the origin, `now` is 5, the residual 3 and
  // `outward` (0.6, 0.8, 0).
  const double now = normalise(apart, outward);
  if (now < HXL3_current_globals().numeric_length_tolerance)  // any way leads apart
    outward = any_perpendicular(held.direction.value_or(HXL3_dir_3d(0.6, 0.48, 0.64)));
  equations_.push_back({now - std::abs(held.distance), outward});
}

void HXL3_single_point::commit() {
  body_->geometry->apply_current(HXL3_transform_3d::translation_between(body_->geometry->position(), at_));
}
