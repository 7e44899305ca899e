/*
 * Builds internal dimensions from a type with either an alignment or a value, and resets each one
 * before returning it, so that callers get it ready for use. It also reads off how two directions
 * are aligned at present.
 */
#include "nodes/dimensions/make_d_node.h"

#include "model/relations.h"
#include "nodes/dimensions/d_node.h"

namespace {

HXL3_d_node& make(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list, HXL3_new_dimension dimension) {
  auto& made = *new HXL3_d_node(std::move(dimension), g1, g2, list);
  made.reset();
  return made;
}

}  // namespace

HXL3_d_node& HXL3_make_d_node(HXL3_g_node& g1, HXL3_g_node& g2, std::int32_t type, HXL3_node_list& list,
                              HXL3_alignment alignment) {
  return make(g1, g2, list, HXL3_int_dim_ta(type, alignment));
}

HXL3_d_node& HXL3_make_d_node_valued(HXL3_g_node& g1, HXL3_g_node& g2, std::int32_t type, double value,
                                     HXL3_node_list& list) {
  return make(g1, g2, list, HXL3_int_dim_tv(type, value));
}

HXL3_alignment HXL3_current_alignment(const HXL3_g_node& g1, const HXL3_g_node& g2, std::int32_t type) {
  const HXL3_geometry &a = *g1.geometry, &b = *g2.geometry;
  // Coincidence has a sense only between nodes of equal type, and distance only between two
  // planes. A point on a plane, for instance, yields not specified.
  const bool has_sense = type == HXL3_PARALLEL || (type == HXL3_COINCIDENT && g1.type == g2.type) ||
                         (type == HXL3_DISTANCE && a.is_plane() && b.is_plane());
  if (!has_sense || !a.has_direction() || !b.has_direction()) return HXL3_ALIGNMENT_NOT_SPECIFIED;
  return HXL3_directions_opposed(a, b) ? HXL3_ALIGNMENT_ANTI_ALIGN : HXL3_ALIGNMENT_ALIGN;
}
