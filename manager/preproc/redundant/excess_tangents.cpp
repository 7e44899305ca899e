#include <algorithm>
#include <vector>

#include "foundation/timer.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "preproc/preproc.h"
#include "search/common_neighbours.h"

// What touches a circle also touches the cylinder around it. So a tangency carries over to geometry that lies
// together with one of its ends, or with both: where two parallel discs touch, their cylinders do. Tangencies
// that others carry over are not needed.

namespace {

using kind = HXL3_g_node_type;

// `end` and `touched` are tangent; `next` lies together with `end`. Is it tangent to `touched` too?
bool carries_over(const HXL3_g_node& end, const HXL3_g_node& next, const HXL3_g_node& touched) {
  const auto leads = [&](kind from, kind to) { return end.type == from && next.type == to; };
  const kind far = touched.type;
  if (leads(kind::circle, kind::cylinder))
    return far == kind::line || far == kind::circle || (far == kind::cylinder && end.is_parallel(touched));
  if (leads(kind::cylinder, kind::circle))
    return far == kind::plane || (far == kind::cylinder && next.is_parallel(touched)) ||
           (far == kind::line && next.coplanar_with(touched));
  if (leads(kind::line, kind::cylinder)) return far == kind::circle;
  if (leads(kind::line, kind::plane))
    return touched.is_perpendicular(next) &&
           (far == kind::circle || (far == kind::cylinder && touched.is_perpendicular(end)));
  if (leads(kind::plane, kind::line))
    return (far == kind::cylinder && next.is_perpendicular(touched)) ||
           (far == kind::circle && next.coplanar_with(touched));
  return false;
}

bool is_tangent(const HXL3_d_node& d) { return d.is_dimension(HXL3_TANGENT); }
bool is_coincident(const HXL3_d_node& d) { return d.is_coincident(); }

void retire_carried_over(HXL3_d_node& tangent) {
  HXL3_g_node *end1 = tangent.g_node_1(), *end2 = tangent.g_node_2();
  if (end1->h_count > end2->h_count) std::swap(end1, end2);

  for (auto* end : {end1, end2}) {
    HXL3_g_node& touched = *(end == end1 ? end2 : end1);
    for (const HXL3_common_neighbour& next : HXL3_common_neighbours(*end, is_coincident, touched, is_tangent))
      if (next.to_second != &tangent && carries_over(*end, *next.node, touched))
        next.to_second->make_pending();
  }

  std::vector<HXL3_d_node*> ties;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(*end1))
    if (half.d_node().is_coincident()) ties.push_back(&half.d_node());
  for (HXL3_d_node* tie : ties) {
    HXL3_g_node& next1 = *tie->other_end(end1);
    for (const HXL3_common_neighbour& next2 : HXL3_common_neighbours(next1, is_tangent, *end2, is_coincident))
      if (next2.to_first != &tangent &&
          ((carries_over(*end1, next1, *end2) && carries_over(*end2, *next2.node, next1)) ||
           (carries_over(*end2, *next2.node, *end1) && carries_over(*end1, next1, *next2.node))))
        next2.to_first->make_pending();
  }
}

// Those to points and lines come first; an axis counts as a line.
std::vector<HXL3_d_node*> tangents_of(const HXL3_g_node& node) {
  std::vector<HXL3_d_node*> found;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node))
    if (is_tangent(half.d_node()) && half.partner()->owner()->n_parameters() == 0)
      found.push_back(&half.d_node());
  std::ranges::stable_sort(found, {}, [&](const HXL3_d_node* d) {
    const kind far = d->other_end(&node)->type;
    return far == kind::cylinder ? kind::line : far;
  });
  return found;
}

}  // namespace

void HXL3_preproc::make_excess_tangents_redundant() {
  const HXL3_timer timer("HXL3_preproc::make_excess_tangents_redundant");
  if (!node_lists.seen.has_dimension(HXL3_TANGENT)) return;
  for (kind round : {kind::circle, kind::cylinder})
    for (const HXL3_g_node& node : HXL3_geometry_of(node_lists.unknown_g_nodes)) {
      if (node.type != round) continue;
      for (HXL3_d_node* tangent : tangents_of(node))
        if (!tangent->ends_not_open()) retire_carried_over(*tangent);
    }
}
