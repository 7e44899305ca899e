#include "foundation/timer.h"
#include "graph/preproc/classes/join_geometry.h"
#include "graph/preproc/preproc.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"

// A constraint can say something about directions or centres without being about them: two planes have a
// distance only if they are parallel. These passes say it explicitly, for all that looks for it later.

using kind = HXL3_g_node_type;

namespace {

// Makes sure that an open constraint of this type joins the ends of the source; with an alignment, only one
// of that counts.
void imply(HXL3_d_node& source, std::int32_t type, HXL3_node_list& list,
           HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED) {
  HXL3_g_node &g1 = *source.g_node_1(), &g2 = *source.g_node_2();
  if (!g1.find_open_d_node_to(g2, type, alignment)) HXL3_make_d_node(g1, g2, type, list, alignment);
}

void imply_parallel(HXL3_d_node& source, HXL3_node_list& list) {
  const HXL3_alignment sense = source.symmetry_sign();
  const bool has_planes = source.g_node_1()->geometry->is_plane() && source.g_node_2()->geometry->is_plane();
  const auto faces =
      has_planes ? static_cast<HXL3_alignment>(source.surface_orientation()) : HXL3_ALIGNMENT_NOT_SPECIFIED;
  if (sense || !faces) imply(source, HXL3_PARALLEL, list, sense);
  if (faces && faces != sense) imply(source, HXL3_PARALLEL, list, faces);
}

// The plane may go past the side of the circle or over its face.
bool is_circle_beside_or_over_plane(const HXL3_d_node& d) {
  const auto joins = [&d](kind a, kind b) {
    return d.g_node_1()->geometry->solving_kind() == a && d.g_node_2()->geometry->solving_kind() == b;
  };
  return !d.is_coincident() && !d.is_concentric() &&
         (joins(kind::circle, kind::plane) || joins(kind::plane, kind::circle));
}

}  // namespace

void HXL3_preproc::add_implied_except_same_centre() {
  const HXL3_timer timer("HXL3_preproc::add_implied_except_same_centre");
  if (!node_lists.seen.has_geometry(HXL3_kinds_seen::round | HXL3_kinds_seen::directed)) return;
  for (HXL3_d_node& d : node_lists.d_nodes) {
    if (d.is_set_aside() || d.makes_identical()) continue;
    if (d.variable_link && d.is_between_fixed_or_set()) continue;
    if (d.g_node_1()->component_number() != d.g_node_2()->component_number()) continue;
    if (is_circle_beside_or_over_plane(d)) continue;
    if (d.implies_parallel())
      imply_parallel(d, node_lists.d_nodes);
    else if (d.implies_perpendicular())
      imply(d, HXL3_PERPENDICULAR, node_lists.d_nodes);
    else if (d.is_radius_coincidence() && !d.is_concentric())
      imply(d, HXL3_CONCENTRIC, node_lists.d_nodes);
  }
}

void HXL3_preproc::add_directions_to_circles() {
  if (!node_lists.seen.has_geometry(HXL3_kind_bit(kind::circle))) return;
  for (HXL3_d_node& d : node_lists.d_nodes)
    if (!d.is_set_aside() && is_circle_beside_or_over_plane(d)) {
      HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
      if (d.implies_parallel()) HXL3_make_parallel(g1, g2, true);
      if (d.implies_perpendicular()) HXL3_make_perpendicular(g1, g2, true);
    }
}

void HXL3_preproc::add_parallel_to_same_centre() {
  const HXL3_timer timer("HXL3_preproc::add_parallel_to_same_centre");
  if (!node_lists.seen.has_geometry(HXL3_kinds_seen::directed)) return;
  for (HXL3_d_node& d : node_lists.d_nodes)
    if (!d.is_set_aside() && !d.ends_not_open() && d.makes_identical() &&
        d.g_node_1()->geometry->has_direction() && d.g_node_2()->geometry->has_direction())
      imply_parallel(d, node_lists.d_nodes);
}
