#include "closed_forms/point_resolver.h"

#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"

namespace {

using kind = HXL3_g_node_type;

// False when the constraint asks for anything else.
bool add_locus(const HXL3_d_node& d, const HXL3_g_node& known, std::vector<HXL3_offset_surface>& loci) {
  double distance = 0.0;
  if (d.is_dimension(HXL3_DISTANCE))
    d.stated_value(distance);
  else if (!d.is_dimension(HXL3_COINCIDENT) && !d.is_dimension(HXL3_CONCENTRIC))
    return false;
  const HXL3_geometry& g = *known.geometry;
  const auto add_surface = [&](const auto& core) {
    loci.push_back(HXL3_offset_surface::from(core, g.radius()));
    return d.is_dimension(HXL3_COINCIDENT);
  };
  switch (g.solving_kind()) {
    case kind::point: loci.push_back(HXL3_offset_surface::from(g.position(), distance)); break;
    case kind::line: {
      const std::optional<HXL3_pla_3d> wall = d.wall_on(known);
      loci.push_back(wall ? HXL3_offset_surface::from(*wall, distance)
                          : HXL3_offset_surface::from(HXL3_ray_3d(g), distance));
      break;
    }
    case kind::plane:
      loci.push_back(HXL3_offset_surface::from(HXL3_pla_3d(g), d.side_ahead_of(known) * distance));
      break;
    // A circle is where its plane intersects a sphere.
    case kind::circle: loci.push_back(HXL3_offset_surface::from(HXL3_pla_3d(g), 0.0)); [[fallthrough]];
    case kind::sphere: return add_surface(g.position());
    case kind::cylinder: return add_surface(HXL3_ray_3d(g));
    default: return false;
  }
  loci.back().way_apart = d.way_apart_from(known);
  return true;
}

}  // namespace

HXL3_point_resolver::HXL3_point_resolver(HXL3_g_node& point, std::vector<HXL3_offset_surface> loci)
    : point_(&point), intersection_(std::move(loci), point.geometry->position()) {}

std::optional<HXL3_point_resolver> HXL3_point_resolver::read(HXL3_g_node& point,
                                                             std::span<HXL3_d_node* const> constraints) {
  if (point.type != kind::point) return {};
  std::vector<HXL3_offset_surface> loci;
  loci.reserve(constraints.size());
  for (const HXL3_d_node* d : constraints)
    if (!add_locus(*d, *(d->g_node_2() == &point ? d->g_node_1() : d->g_node_2()), loci)) return {};
  return HXL3_point_resolver(point, std::move(loci));
}

std::optional<HXL3_dir_3d> HXL3_point_resolver::held_along(const HXL3_g_node& point, const HXL3_d_node& by) {
  const bool is_distance = by.is_dimension(HXL3_DISTANCE);
  const HXL3_g_node& other = by.g_node_1() == &point ? *by.g_node_2() : *by.g_node_1();
  const HXL3_geometry& g = *other.geometry;
  if (g.is_plane() && (is_distance || by.is_dimension(HXL3_COINCIDENT))) return g.direction();
  HXL3_dir_3d along;
  if (!is_distance || other.type != kind::point || by.dof() != 1 ||
      normalise(g.position() - point.geometry->position(), along) < HXL3_hardly_any)
    return {};
  return along;
}

HXL3_placed HXL3_point_resolver::place(bool may_have_freedom, HXL3_branch_record* branches) {
  const HXL3_vec_3d start = intersection_.point();
  const HXL3_placed found = intersection_.find(may_have_freedom, branches);
  if (found == HXL3_placed::there)
    point_->geometry->apply_current(HXL3_transform_3d::translation_between(start, intersection_.point()));
  return found;
}
