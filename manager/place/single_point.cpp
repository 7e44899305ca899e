/*
 * Supplies the equations for a point held by known points, lines and planes. Each constraint is
 * read once into an offset surface, and each evaluation turns these into residuals with slopes at
 * a trial position. Steps move that position alone; the geometry follows only on commit.
 */
#include "place/single_point.h"

#include <algorithm>
#include <cmath>

#include "nodes/dimensions/d_node.h"

using kind = HXL3_g_node_type;

HXL3_single_point::HXL3_single_point(HXL3_g_node& body)
    : body_(&body), start_(body.geometry->position()), at_(start_) {}

std::optional<HXL3_single_point> HXL3_single_point::read(HXL3_g_node& body,
                                                         std::span<HXL3_d_node* const> constraints) {
  if (body.type != kind::point) return {};
  HXL3_single_point point(body);
  point.surfaces_.reserve(constraints.size());
  // One constraint that can't be read empties the whole result, so no point is solved with a part
  // of its constraints.
  for (const HXL3_d_node* d : constraints)
    if (!point.add(*d)) return {};
  return point;
}

bool HXL3_single_point::add(const HXL3_d_node& d) {
  const bool is_second = d.g_node_2() == body_;
  const HXL3_g_node& known = *(is_second ? d.g_node_1() : d.g_node_2());
  double distance = 0.0;
  if (d.is_dimension(HXL3_DISTANCE))
    d.stated_value(distance);
  else if (!d.is_dimension(HXL3_COINCIDENT) && !d.is_dimension(HXL3_CONCENTRIC))
    return false;
  const HXL3_geometry& g = *known.geometry;
  switch (g.solving_kind()) {
    case kind::point: surfaces_.push_back(HXL3_offset_surface::from(g.position(), distance)); break;
    case kind::line: {
      const std::optional<HXL3_pla_3d> wall = d.wall_on(known);
      surfaces_.push_back(wall ? HXL3_offset_surface::from(*wall, distance)
                               : HXL3_offset_surface::from(HXL3_ray_3d(g), distance));
      break;
    }
    case kind::plane:
      surfaces_.push_back(HXL3_offset_surface::from(HXL3_pla_3d(g), d.side_ahead_of(known) * distance));
      break;
    default: return false;
  }
  surfaces_.back().way_apart = d.way_apart_from(known);
  return true;
}

std::span<const HXL3_single_point::equation> HXL3_single_point::evaluate() {
  equations_.clear();
  equations_.reserve(3 * surfaces_.size());
  for (const HXL3_offset_surface& each : surfaces_) add_equations_of(each);
  return equations_;
}

void HXL3_single_point::add_equations_of(const HXL3_offset_surface& held) {
  // At 7 from a core with a held distance of 5, the residual is 2, along the way from the core. A
  // distance has no slope where it is zero, so a place on the core itself is asked for along
  // perpendicular axes instead: two across a line, three for a point.
  if (!held.is_line() && !held.is_point()) {
    const auto [distance, away] = held.from_core(at_);
    equations_.push_back({distance - held.distance, away});
    return;
  }
  const HXL3_dir_3d along = held.is_line() ? held.core.direction : HXL3_dir_3d::z_axis();
  HXL3_dir_3d e1, e2;
  complete_frame(along, e1, e2);
  const HXL3_vec_3d offset = at_ - held.core.point;
  for (const HXL3_dir_3d& axis : {e1, e2}) equations_.push_back({dot(offset, axis), axis});
  if (held.is_point()) equations_.push_back({dot(offset, along), along});
}

// The shift counts from the position at construction, which isn't renewed here, so this belongs
// once at the end of the steps.
void HXL3_single_point::commit() {
  body_->geometry->apply_current(HXL3_transform_3d::translation_between(start_, at_));
}
