/*
 * Finds, for each node, the first one met that has like geometry, so that this node stands for its
 * class. Each geometry is reduced to one number, the key, and only nodes of the same group with
 * keys within a tolerance are compared in full. Unlike geometry may share a key, since `are_alike`
 * decides, but like geometry must get keys within the tolerance or its class would fall apart.
 */
#include "search/like_geometry.h"

#include "model/relations.h"
#include "nodes/g_node.h"

using kind = HXL3_g_node_type;

namespace {

// In no direction that a model would have, so that only like geometry has like keys.
constexpr HXL3_vec_3d askew{0.5417, 0.3193, 0.7776};

double direction_key(const HXL3_geometry& g) {
  const double cosine = dot(g.direction(), askew);
  return cosine * cosine;  // the same for either sense
}

// The place of a line or plane is where it is nearest to the origin.
HXL3_vec_3d nearest_to_origin(const HXL3_geometry& g) {
  // The direction needs unit length here; for a plane it is the normal. With position (3, 4, 5)
  // and direction (0, 0, 1), `along` is (0, 0, 5): a plane is placed there, a line at (3, 4, 0).
  const HXL3_vec_3d along = dot(g.position(), g.direction()) * g.direction();
  return g.is_plane() ? along : g.position() - along;
}

}  // namespace

HXL3_g_node& HXL3_like_geometry::first_like(HXL3_g_node& node, int group) {
  const double key = key_of(*node.geometry), tolerance = key_tolerance(*node.geometry);
  const auto end = first_nodes_.upper_bound({group, key + tolerance});
  for (auto entry = first_nodes_.lower_bound({group, key - tolerance}); entry != end; ++entry)
    if (are_alike(*entry->second, node)) return *entry->second;
  // Filed under the key it has now, so a node that moves later would be looked for in the wrong
  // place.
  first_nodes_.emplace(std::pair(group, key), &node);
  return node;
}

bool HXL3_like_geometry::are_alike(const HXL3_g_node& a, const HXL3_g_node& b) const {
  if (&a == &b) return true;
  const HXL3_geometry &g1 = *a.geometry, &g2 = *b.geometry;
  switch (likeness_) {
    case HXL3_likeness::whole: return a.type == b.type && HXL3_lies_on(g1, false, g2, false);
    case HXL3_likeness::centre:
      return g1.surface_centre_kind() == g2.surface_centre_kind() && HXL3_lies_on(g1, true, g2, true);
    case HXL3_likeness::direction: return HXL3_directions_parallel(g1, g2);
  }
  return false;
}

double HXL3_like_geometry::key_of(const HXL3_geometry& g) const {
  if (likeness_ == HXL3_likeness::direction) return direction_key(g);
  const bool is_whole = likeness_ == HXL3_likeness::whole;
  const bool is_endless = g.is_plane() || g.centre_kind() == kind::line;
  const bool has_place = !is_endless || (is_whole && g.solving_kind() == kind::circle);
  double key = dot(has_place ? g.position() : nearest_to_origin(g), askew);
  // The direction key is a bare number; the model size turns it into a length that can be added to
  // the others.
  if (is_endless) key += HXL3_current_globals().model_size * direction_key(g);
  if (is_whole && g.has_radius()) key += g.radius();
  return key;
}

double HXL3_like_geometry::key_tolerance(const HXL3_geometry& g) const {
  const HXL3_globals& settings = HXL3_current_globals();
  if (likeness_ == HXL3_likeness::direction) return 4.0 * settings.angular_resolution;
  return 8.0 * (settings.linear_resolution + settings.angular_resolution * length(g.position()));
}
