/*
 * Tells whether two constraints on one geometry can hold together: 1 for yes, 0 for no, -1 where
 * it can't be told. The graph is asked first, and a yes follows if the far ends are both held,
 * share a rigid set or are linked by a further constraint. Failing that, the angle and distance
 * between the far ends are measured in both placements of an evaluation and compared.
 */
#include <cmath>
#include <optional>

#include "foundation/undoable.h"
#include "model/measure.h"
#include "nodes/dimensions/d_node.h"
#include "search/masked_paths.h"

// Two constraints that ask for the same of a geometry, like two distances of a point, can only both hold as
// long as the geometries at their other ends keep their places towards each other.

namespace {

// A scoped enumeration has no bit operators of its own, hence the casts.
HXL3_search_mask drop_radius(HXL3_search_mask mask) {
  return static_cast<HXL3_search_mask>(static_cast<std::uint32_t>(mask) &
                                       ~static_cast<std::uint32_t>(HXL3_search_mask::radius));
}

// What the constraint needs of the geometry, apart from a radius that is known without it.
HXL3_search_mask mask_for(const HXL3_h_node& half, HXL3_g_node& geometry) {
  const HXL3_search_mask mask = HXL3_half_edge_mask(half);
  // The count has to be 0 for a radius that isn't free and 1 for one that is. Two constraints of
  // which just one involves such a radius can then still have equal masks.
  const bool has_known_radius =
      geometry.geometry->has_radius() && geometry.radius_entries.count() == int{geometry.radius_free()};
  return has_known_radius ? drop_radius(mask) : mask;
}

// The geometry at the other end of a constraint, with what the constraint needs of it. The mask is
// computed from node, so node has to be declared first.
struct far_end {
  explicit far_end(const HXL3_h_node& near)
      : node(*near.partner()->owner()), mask(mask_for(*near.partner(), node)) {}

  bool is_by_centre() const { return mask == HXL3_search_mask_of_type(node.geometry->centre_kind()); }
  bool has_direction() const {
    return (static_cast<std::uint32_t>(mask) & static_cast<std::uint32_t>(HXL3_search_mask::direction)) != 0;
  }

  HXL3_g_node& node;
  HXL3_search_mask mask;
};

// By a constraint of the same sort.
bool are_linked(const far_end& from, const far_end& to, bool by_angle) {
  // Looks one constraint beyond the cluster of the first end, not along longer chains. Between two
  // angles the link has to be purely angular as well, since a distance alone doesn't hold a
  // direction.
  HXL3_ptr_array<HXL3_h_node> leaving;
  HXL3_collect_cluster_edges(from.node, from.mask, leaving, &leaving);
  for (const HXL3_h_node* half : leaving) {
    const HXL3_d_node& d = half->d_node();
    if (d.is_star() || (by_angle && !d.is_purely_angular())) continue;
    const HXL3_h_node& reached = *half->partner();
    // The link has to need the same of the second end as the pair does, or it would hold something
    // else about it.
    if (mask_for(reached, to.node) == to.mask && HXL3_related_by_mask(*reached.owner(), to.mask, to.node))
      return true;
  }
  return false;
}

// In both placements of an evaluation. No answer where it can't be measured.
std::optional<bool> measures_alike(double tolerance, auto measure) {
  double values[2];
  for (const int phase : {1, 2}) {
    // Selects the placement that is measured, for one turn of the loop.
    const HXL3_phase_scope placement(phase);
    if (!measure(values[phase - 1])) return {};
  }
  return std::abs(values[0] - values[1]) <= tolerance;
}

std::optional<bool> keep_their_places(const far_end& a, const far_end& b) {
  const auto is_determined = [](const far_end& end) {
    return end.node.solve_state == HXL3_solve_state::well_defined;
  };
  if (!a.node.defined_before || !b.node.defined_before) return {};
  if (is_determined(a) && is_determined(b)) return true;

  const HXL3_geometry &g1 = *a.node.geometry, &g2 = *b.node.geometry;
  const HXL3_globals& settings = HXL3_current_globals();
  if (a.has_direction() && b.has_direction()) {
    const std::optional<bool> same_angle = measures_alike(
        settings.angular_resolution, [&](double& angle) { return HXL3_angle_between(g1, g2, angle); });
    // A changed angle is a no, and a failed measurement is passed on as no answer. An equal angle
    // is enough if just the direction is needed; otherwise the distance has to stay the same too.
    if (!same_angle.value_or(false) || a.mask == HXL3_search_mask::direction) return same_angle;
  }
  if (g1.n_parameters() > 0 || g2.n_parameters() > 0) return {};
  return measures_alike(settings.linear_resolution, [&](double& distance) {
    return HXL3_closest_distance(g1, g2, distance, a.is_by_centre(), b.is_by_centre());
  });
}

}  // namespace

int HXL3_g_node::dimension_pair_consistent(HXL3_h_node& a, HXL3_h_node& b) {
  const HXL3_d_node &d1 = a.d_node(), &d2 = b.d_node();
  const bool are_angular = d1.is_purely_angular() && d2.is_purely_angular();
  const bool are_positional = d1.is_purely_positional() && d2.is_purely_positional();
  if (d1.is_star() || d2.is_star() || !(are_angular || are_positional)) return -1;
  // The masks are compared as they are and then without known radii. If they differ both ways, the
  // two don't ask for the same of this geometry.
  if (HXL3_half_edge_mask(a) != HXL3_half_edge_mask(b) && mask_for(a, *this) != mask_for(b, *this)) return 0;

  const far_end end1(a), end2(b);
  if ((end1.node.level_not_0() && end2.node.level_not_0()) || end1.node.same_rigid_set(end2.node)) return 1;
  // Tried from either end, as the search leaves from the cluster of its first argument and treats
  // the two differently.
  if (are_linked(end1, end2, are_angular) || are_linked(end2, end1, are_angular)) return 1;
  // Comes last because it shows that the ends kept their places in one evaluation, not that
  // something holds them there.
  const std::optional<bool> kept = keep_their_places(end1, end2);
  return kept ? int{*kept} : -1;
}
