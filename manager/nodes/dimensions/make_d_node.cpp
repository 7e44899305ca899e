#include "nodes/dimensions/make_d_node.h"

#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/equal_radius.h"

namespace {

HXL3_d_node& make(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list, HXL3_new_dimension dimension) {
  auto& made = *new HXL3_d_node(std::move(dimension), g1, g2, list);
  made.reset();
  return made;
}

}  // namespace

HXL3_d_node& HXL3_make_d_node(HXL3_g_node& g1, HXL3_g_node& g2, std::int32_t type, HXL3_node_list& list,
                              HXL3_alignment alignment) {
  HXL3_share_component(g1, g2);
  return make(g1, g2, list, HXL3_int_dim_tva(type, 0.0, alignment));
}

HXL3_d_node& HXL3_make_d_node_from(HXL3_g_node& g1, HXL3_g_node& g2, std::int32_t type, HXL3_node_list& list,
                                   HXL3_d_node& source, HXL3_alignment alignment) {
  HXL3_dimension_data* record = source.dimension_data();
  if (!record || record->n_help_points() == 0) return HXL3_make_d_node(g1, g2, type, list, alignment);
  HXL3_share_component(g1, g2);
  return make(g1, g2, list, HXL3_int_dim_tvp(type, 0.0, *record));
}

HXL3_d_node& HXL3_make_d_node_valued(HXL3_g_node& g1, HXL3_g_node& g2, std::int32_t type, double value,
                                     HXL3_node_list& list, HXL3_alignment alignment, int half_space_code) {
  HXL3_share_component(g1, g2);
  return make(g1, g2, list, HXL3_int_dim_tvah(type, value, alignment, half_space_code));
}

void HXL3_share_component(HXL3_g_node& g1, HXL3_g_node& g2) {
  const int number1 = g1.set_or_self()->component_number(), number2 = g2.set_or_self()->component_number();
  if (number1 == 0) g1.set_component_number(number2);
  if (number2 == 0) g2.set_component_number(number1);
}

// --- What the present geometry fulfils ---

HXL3_alignment HXL3_current_alignment(const HXL3_g_node& g1, const HXL3_g_node& g2, std::int32_t type) {
  const HXL3_geometry &a = *g1.geometry, &b = *g2.geometry;
  const bool has_sense = type == HXL3_PARALLEL || (type == HXL3_COINCIDENT && g1.type == g2.type) ||
                         (type == HXL3_DISTANCE && a.is_plane() && b.is_plane());
  if (!has_sense || !a.has_direction() || !b.has_direction()) return HXL3_ALIGNMENT_NOT_SPECIFIED;
  return HXL3_directions_opposed(a, b) ? HXL3_ALIGNMENT_ANTI_ALIGN : HXL3_ALIGNMENT_ALIGN;
}

namespace {

void imply(HXL3_g_node& g1, HXL3_g_node& g2, std::int32_t type, HXL3_node_list& list) {
  HXL3_make_d_node(g1, g2, type, list, HXL3_current_alignment(g1, g2, type)).set_quiet();
}

}  // namespace

void HXL3_imply_concentric(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list) {
  imply(g1, g2, HXL3_CONCENTRIC, list);
}

void HXL3_imply_concentric_equal_radius(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list) {
  HXL3_imply_concentric(g1, g2, list);
  if (g1.geometry->has_radius() && g2.geometry->has_radius()) HXL3_make_equal_radius_group(g1, g2);
}

void HXL3_imply_parallel(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list) {
  imply(g1, g2, HXL3_PARALLEL, list);
}

namespace {

// What touches in one place can cross in another, and then the constraint may not find where it touches.
bool imply_tangent(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list) {
  HXL3_d_node& made = HXL3_make_d_node(g1, g2, HXL3_TANGENT, list);
  made.set_quiet();
  if (made.is_met()) return true;
  made.destroy();
  return false;
}

}  // namespace

bool HXL3_imply_contact(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list) {
  const HXL3_geometry &a = *g1.geometry, &b = *g2.geometry;
  if (a.n_parameters() > 0 || b.n_parameters() > 0) return false;
  if (HXL3_lies_on(a, false, b, false))
    HXL3_make_d_node(g1, g2, HXL3_COINCIDENT, list).set_quiet();
  else if (HXL3_lies_on(a, true, b, true))
    HXL3_imply_concentric(g1, g2, list);
  else
    return HXL3_geometries_tangent(a, b, nullptr, nullptr) && imply_tangent(g1, g2, list);
  return true;
}

bool HXL3_imply_perpendicular(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list) {
  const HXL3_geometry &a = *g1.geometry, &b = *g2.geometry;
  if (!a.has_direction() || !b.has_direction() || !HXL3_directions_perpendicular(a, b)) return false;
  HXL3_make_d_node(g1, g2, HXL3_PERPENDICULAR, list).set_quiet();
  return true;
}
