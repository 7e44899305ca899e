/*
 * Makes two lines or axes parallel where the distance stated between them could not hold if they
 * crossed. For such a distance, the heights of both over planes are gathered, first those that
 * constraints state, then those measured over planes rigid with the axis. One pair of planes a
 * known gap apart whose heights can't add up to the distance decides. Stated heights are kept per
 * line for the length of the call, while measured ones depend on the other line and go into
 * copies.
 */
#include <cmath>
#include <optional>
#include <unordered_map>
#include <vector>

#include "foundation/timer.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/equal_radius.h"
#include "preproc/classes/join_geometry.h"
#include "preproc/preproc.h"
#include "search/edge_collectors.h"

// Two lines or axes that run along one plane, at heights 1 and 2 above it, are 1 or 3 apart wherever they
// cross. If any other distance is asked for, they can only be parallel.

namespace {

using kind = HXL3_g_node_type;

bool is_axis(const HXL3_g_node& node) {
  return node.has_type(HXL3_kind_bit(kind::line) | HXL3_kind_bit(kind::circle) |
                       HXL3_kind_bit(kind::cylinder));
}

// Measures from the position of the node only, so the result is a height only if the node runs
// along the plane. Callers check this first.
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
  // The side is dropped here; can_cross_at tries both.
  return std::abs(value);
}

struct height {
  HXL3_g_node* plane;
  double value;
};
using heights = std::vector<height>;

// A cylinder that touches the plane has its axis as high as its radius.
std::optional<height> height_of_touching(HXL3_d_node& d, HXL3_g_node& round, HXL3_g_node& plane) {
  if (!d.is_dimension(HXL3_TANGENT) || round.type != kind::cylinder) return {};
  if (!round.radius_free()) return height{&plane, round.geometry->radius()};
  // While the radius is free, its present value may still change, so only a value required by the
  // cylinder's own radius counts.
  const HXL3_r_node* radius = HXL3_own_radius_of(round);
  double value = 0.0;
  if (!radius || !radius->required_value(value)) return {};
  return height{&plane, value};
}

heights stated_heights(HXL3_g_node& line) {
  HXL3_half_edges edges;
  HXL3_collect_edges_across_identities(line, edges);
  heights found;
  for (int i = 0; i < edges.count(); ++i) {
    HXL3_g_node* far = edges[i]->partner()->owner();
    HXL3_d_node& d = edges[i]->d_node();
    // Only a line that runs along the plane has the same height wherever it may cross another.
    if (far->type != kind::plane || !d.implies_perpendicular()) continue;
    if (const auto value = stated_distance(d))
      found.push_back({far, *value});
    else if (const auto touching = height_of_touching(d, *edges[i]->given_g_node(), *far))
      found.push_back(*touching);
  }
  return found;
}

// A plane of the other line that is rigid with this one links the two, though no constraint states
// this line's height over it.
void add_rigid_heights(const HXL3_g_node& line, const heights& of_other, heights& found) {
  for (const height& h : of_other)
    if (line.is_rigid_with(*h.plane) && HXL3_directions_perpendicular(*line.geometry, *h.plane->geometry))
      found.push_back({h.plane, distance_to_plane(line, *h.plane)});
}

std::optional<double> gap_between(HXL3_g_node& plane1, HXL3_g_node& plane2) {
  if (HXL3_g_node::same_centre(plane1, plane2)) return 0.0;
  if (plane1.is_rigid_with(plane2) && HXL3_directions_parallel(*plane1.geometry, *plane2.geometry))
    return distance_to_plane(plane1, plane2);
  const HXL3_d_node* d = plane1.find_open_d_node_to(plane2, HXL3_DISTANCE);
  return d ? stated_distance(*d) : std::nullopt;
}

// On whichever sides of the planes the lines are.
bool can_cross_at(double distance, double height1, double height2, double gap) {
  // Heights 1 and 2 with a gap of 5 give 8, 2, 4 or 6. The first height keeps its sign, since
  // turning all three signs gives the same distance.
  for (double second : {height2, -height2})
    for (double third : {gap, -gap})
      if (HXL3_equal_lengths(std::abs(height1 + second + third), distance)) return true;
  return false;
}

bool can_not_cross(const HXL3_d_node& distance, const heights& of_line1, const heights& of_line2) {
  const auto asked = stated_distance(distance);
  if (!asked) return false;
  for (const height& h1 : of_line1)
    for (const height& h2 : of_line2) {
      const auto gap = gap_between(*h1.plane, *h2.plane);
      // An unknown gap proves nothing, so the search goes on with the next pair of planes.
      if (gap && !can_cross_at(*asked, h1.value, h2.value, *gap)) return true;
    }
  return false;
}

}  // namespace

void HXL3_preproc::l_l_pl_triangles() {
  const HXL3_timer timer("HXL3_preproc::l_l_pl_triangles");
  if (!node_lists.seen.has_plane()) return;
  std::unordered_map<HXL3_g_node*, heights> stated;
  const auto heights_of = [&](HXL3_g_node& line) -> const heights& {
    const auto [entry, is_new] = stated.try_emplace(&line);
    if (is_new) entry->second = stated_heights(line);
    return entry->second;
  };
  for (HXL3_d_node& d : node_lists.d_nodes) {
    HXL3_g_node &line1 = *d.g_node_1(), &line2 = *d.g_node_2();
    if (d.is_set_aside() || d.ends_not_open() || !d.is_dimension(HXL3_DISTANCE) || !is_axis(line1) ||
        !is_axis(line2) || line1.is_parallel(line2) || line1.is_rigid_with(line2))
      continue;
    heights of_line1 = heights_of(line1), of_line2 = heights_of(line2);
    // Both calls read the stored heights, not the copies, so the second doesn't go through planes
    // that the first has added.
    add_rigid_heights(line1, heights_of(line2), of_line1);
    add_rigid_heights(line2, heights_of(line1), of_line2);
    if (can_not_cross(d, of_line1, of_line2)) HXL3_make_parallel(line1, line2, false);
  }
}
