/*
 * Finds lines or axes whose asked distance can't be had where they cross, and makes them parallel.
 * For both of a pair it gathers heights over planes, from constraints and from rigid sets, with a
 * sign along the normal of the plane. It then takes each height of one with each of the other,
 * joins their planes by the gap between them, and compares what a crossing would give with what is
 * asked. A value that isn't known stays an empty optional and leads to no conclusion.
 */
#include <cmath>
#include <optional>
#include <unordered_map>
#include <vector>

#include "foundation/timer.h"
#include "graph/preproc/classes/join_geometry.h"
#include "graph/preproc/preproc.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/equal_radius.h"
#include "search/edge_collectors.h"

// Two lines or axes that run along one plane, at heights 1 and 3 above it, are 2 apart wherever they cross.
// If any other distance is asked for, they can only be parallel.

namespace {

using kind = HXL3_g_node_type;

bool is_axis(const HXL3_g_node& node) {
  return node.has_type(HXL3_kind_bit(kind::line) | HXL3_kind_bit(kind::circle) |
                       HXL3_kind_bit(kind::cylinder));
}

// This holds for the whole node only if it runs along the plane, as it is measured from a single
// position. So callers check the directions first.
double distance_to_plane(const HXL3_g_node& node, const HXL3_g_node& plane) {
  return std::abs(dot(node.geometry->position() - plane.geometry->position(), plane.geometry->direction()));
}

// None where it is free, or depends on a radius.
std::optional<double> stated_distance(const HXL3_d_node& d) {
  double value = 0.0;
  if (d.is_concentric()) return 0.0;
  if (!d.is_dimension(HXL3_DISTANCE) || d.variable_link || d.depends_on(*d.given_g_node_1()) ||
      d.depends_on(*d.given_g_node_2()) || !d.stated_value(value))
    return {};
  return std::abs(value);
}

// Between axes. Drums that touch have it by their radii, as long as these are given.
std::optional<double> asked_between_axes(const HXL3_d_node& d) {
  if (d.is_dimension(HXL3_DISTANCE)) return stated_distance(d);
  double value = 0.0;
  const bool is_known = !d.given_g_node_1()->radius_free() && !d.given_g_node_2()->radius_free() &&
                        d.required_value(value, true);
  return is_known ? std::optional(std::abs(value)) : std::nullopt;
}

// That far ahead of a plane, on the side that is asked for or where it is now. None where that is open.
std::optional<double> ahead_of(const HXL3_g_node& plane, const HXL3_g_node& other, double distance,
                               HXL3_half_space asked = HXL3_HALF_SPACE_NOT_SPECIFIED) {
  if (HXL3_is_zero_length(distance)) return 0.0;
  if (asked) return asked == HXL3_HALF_SPACE_POSITIVE ? distance : -distance;
  const double now =
      dot(other.geometry->position() - plane.geometry->position(), plane.geometry->direction());
  // A distance of 3 becomes -3 if the other one is now at -0.5. If it lies on the plane, neither
  // sign can be preferred.
  return HXL3_is_zero_length(now) ? std::nullopt : std::optional(std::copysign(distance, now));
}

struct height {
  HXL3_g_node* plane;
  double value;
};
using heights = std::vector<height>;

// A cylinder that touches the plane has its axis as high as its radius.
std::optional<double> height_of_touching(const HXL3_d_node& d, HXL3_g_node& round) {
  if (!d.is_dimension(HXL3_TANGENT) || round.type != kind::cylinder) return {};
  if (!round.radius_free()) return round.geometry->radius();
  const HXL3_r_node* radius = HXL3_own_radius_of(round);
  double value = 0.0;
  return radius && radius->required_value(value) ? std::optional(value) : std::nullopt;
}

heights stated_heights(HXL3_g_node& line) {
  HXL3_half_edges edges;
  HXL3_collect_edges_across_identities(line, edges);
  heights found;
  for (int i = 0; i < edges.count(); ++i) {
    HXL3_g_node* far = edges[i]->partner()->owner();
    HXL3_d_node& d = edges[i]->d_node();
    // Only a line at right angles to the normal has one height along its whole length.
    if (far->type != kind::plane || !d.implies_perpendicular()) continue;
    auto value = stated_distance(d);
    if (!value) value = height_of_touching(d, *edges[i]->given_g_node());
    if (value) value = ahead_of(*far, line, *value, d.half_space_of(*far));
    if (value) found.push_back({far, *value});
  }
  return found;
}

// A line that is rigid with a plane needs no constraint to it: its height is measured from where
// both are now. The planes tried are those over which the other line has a stated height.
void add_rigid_heights(const HXL3_g_node& line, const heights& of_other, heights& found) {
  for (const height& h : of_other)
    if (line.is_rigid_with(*h.plane) && HXL3_directions_perpendicular(*line.geometry, *h.plane->geometry))
      found.push_back({h.plane, ahead_of(*h.plane, line, distance_to_plane(line, *h.plane)).value_or(0.0)});
}

// How far the second plane is ahead of the first, along the normal of the first; swapping the
// planes may change the sign.
std::optional<double> gap_between(HXL3_g_node& plane1, HXL3_g_node& plane2) {
  if (HXL3_g_node::same_centre(plane1, plane2)) return 0.0;
  if (plane1.is_rigid_with(plane2) && HXL3_directions_parallel(*plane1.geometry, *plane2.geometry))
    return ahead_of(plane1, plane2, distance_to_plane(plane1, plane2)).value_or(0.0);
  const HXL3_d_node* d = plane1.find_open_d_node_to(plane2, HXL3_DISTANCE);
  const auto value = d ? stated_distance(*d) : std::nullopt;
  return value ? ahead_of(plane1, plane2, *value, d->half_space_of(plane1)) : std::nullopt;
}

// What is drawn nearly parallel stays on its sides of the planes; else they may be on any.
bool can_cross_at(double distance, double height1, double height2, double gap, bool keep_sides) {
  // The first height keeps its sign, since turning all three signs changes nothing in the absolute
  // value. With heights 1 and 3 over one plane the gap is 0: kept sides allow only a distance of
  // 2, free ones 2 or 4.
  for (const double side2 : {1.0, -1.0})
    for (const double side : {1.0, -1.0})
      if ((!keep_sides || side2 + side == 2.0) &&
          HXL3_equal_lengths(std::abs(side * gap + side2 * height2 - height1), distance))
        return true;
  return false;
}

bool can_not_cross(const HXL3_d_node& distance, const heights& of_line1, const heights& of_line2) {
  constexpr double nearly_parallel = 0.2;
  const auto asked = asked_between_axes(distance);
  if (!asked) return false;
  const bool keep_sides =
      HXL3_direction_sine(*distance.g_node_1()->geometry, *distance.g_node_2()->geometry) < nearly_parallel;
  // A crossing would have to agree with every pair of heights, so a single pair that contradicts
  // it is enough.
  for (const height& h1 : of_line1)
    for (const height& h2 : of_line2) {
      const auto gap = gap_between(*h1.plane, *h2.plane);
      // Heights are added along the normal of the first plane, so one over a plane that faces the
      // other way changes sign. With a gap of 5, a height of 3 over such a plane lies at 5 - 3 =
      // 2.
      const bool is_opposite = HXL3_direction_cosine(*h1.plane->geometry, *h2.plane->geometry) < 0.0;
      if (gap && !can_cross_at(*asked, h1.value, is_opposite ? -h2.value : h2.value, *gap, keep_sides))
        return true;
    }
  return false;
}

}  // namespace

void HXL3_preproc::l_l_pl_triangles() {
  const HXL3_timer timer("HXL3_preproc::l_l_pl_triangles");
  if (!node_lists.seen.has_plane()) return;
  // Holds only heights from constraints, collected once for each line however many distances it
  // has.
  std::unordered_map<HXL3_g_node*, heights> stated;
  const auto heights_of = [&](HXL3_g_node& line) -> const heights& {
    const auto [entry, is_new] = stated.try_emplace(&line);
    if (is_new) entry->second = stated_heights(line);
    return entry->second;
  };
  for (HXL3_d_node& d : node_lists.d_nodes) {
    HXL3_g_node &line1 = *d.g_node_1(), &line2 = *d.g_node_2();
    if (d.is_set_aside() || d.ends_not_open() ||
        !(d.is_dimension(HXL3_DISTANCE) || d.is_dimension(HXL3_TANGENT)) || !is_axis(line1) ||
        !is_axis(line2) || line1.is_parallel(line2) || line1.is_rigid_with(line2))
      continue;
    // These are copies, because rigid heights are added for this pair only. Both calls below read
    // the stated heights again, so what was added to one line isn't passed on to the other.
    heights of_line1 = heights_of(line1), of_line2 = heights_of(line2);
    add_rigid_heights(line1, heights_of(line2), of_line1);
    add_rigid_heights(line2, heights_of(line1), of_line2);
    if (can_not_cross(d, of_line1, of_line2)) HXL3_make_parallel(line1, line2, false);
  }
}
