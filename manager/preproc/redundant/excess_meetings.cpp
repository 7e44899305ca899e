#include <algorithm>
#include <unordered_set>

#include "foundation/timer.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/relation_classes.h"
#include "preproc/classes/join_geometry.h"
#include "preproc/preproc.h"
#include "search/edge_collectors.h"

namespace {

// Where an axis or centre is known to be: the centres of the points that it is tied to, and of the planes
// that it lies in.
std::unordered_set<const void*> places_of(HXL3_g_node& node, bool with_planes) {
  HXL3_half_edges edges;
  HXL3_collect_edges_across_identities(node, edges);
  std::unordered_set<const void*> found;
  for (int i = 0; i < edges.count(); ++i) {
    HXL3_g_node& far = *edges[i]->partner()->owner();
    const bool is_place =
        far.type == HXL3_g_node_type::point || (with_planes && far.type == HXL3_g_node_type::plane);
    if (!is_place || !edges[i]->d_node().is_concentric()) continue;
    found.insert(HXL3_centre_of(far));
  }
  return found;
}

// Both go through one point, or cross in one plane.
bool is_implied(HXL3_d_node& meeting) {
  HXL3_g_node &a = *meeting.g_node_1(), &b = *meeting.g_node_2();
  const bool are_axes = a.geometry->has_axis() && b.geometry->has_axis();
  const auto of_b = places_of(b, are_axes);
  return std::ranges::any_of(places_of(a, are_axes), [&](const void* place) { return of_b.contains(place); });
}

}  // namespace

void HXL3_preproc::make_excess_intersects_redundant() {
  const HXL3_timer timer("HXL3_preproc::make_excess_intersects_redundant");
  if (!node_lists.seen.has_dimension(HXL3_MEETING)) return;
  for (HXL3_d_node& d : node_lists.d_nodes) {
    if (d.is_set_aside() || d.ends_not_open() || !d.is_dimension(HXL3_MEETING)) continue;
    HXL3_g_node &a = *d.g_node_1(), &b = *d.g_node_2();
    if (!a.is_parallel(b)) {
      if (is_implied(d)) d.make_pending();
    } else if (!a.is_perpendicular(b) && !a.is_perpendicular_second(b)) {
      // Parallel axes that meet are one.
      HXL3_make_same_centre(a, b, true);
      d.make_pending();
    }
  }
}
