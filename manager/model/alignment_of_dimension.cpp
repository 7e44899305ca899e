#include <cstdlib>

#include "model/dimension_data.h"
#include "model/geometry.h"

// Derives the alignment code of a dimension from its sides and its surface alignment.

namespace {

using code = HXL3_alignment_code;

// The weight of a side, with its sign. Sides that the application specifies have priority over those that
// were read from the geometry.
int weight_of(HXL3_side side, int otherwise) {
  const int size = HXL3_is_given(side) ? 3 : 2;
  return HXL3_is_positive(side) ? size : HXL3_is_negative(side) ? -size : otherwise;
}

int end_weight(const HXL3_geometry& g, HXL3_side side) {
  const bool is_flat_circle = g.solving_kind() == HXL3_g_node_type::circle;
  if (!is_flat_circle && !g.is_surface()) return 0;
  return !is_flat_circle && g.has_radius() ? 3 : weight_of(side, -1);
}

// The weight of the alignment of two surfaces: positive if their normals point the same way.
int relative_weight(const HXL3_dimension_data& dimension, const HXL3_geometry& g1, const HXL3_geometry& g2) {
  if (!g1.is_surface() || !g2.is_surface()) return 0;
  if (g1.is_plane() && g2.is_plane()) return dimension.are_opposite(g1, g2) ? -3 : 3;
  return weight_of(dimension.alignment_value, 1);
}

int choice(int weight) { return weight > 0 ? 1 : weight < 0 ? -1 : 0; }

code from_axis_pair(const HXL3_half_space_pair& sides) {
  const int side = choice(weight_of(sides.end2, 0));
  return {side, side};
}

// The sides of two surfaces and their alignment depend on each other: any two determine the third. The one
// with the smallest weight is adapted.
code from_surface_pair(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                       const HXL3_geometry& g2) {
  int weight1 = end_weight(g1, dimension.half_space_pair.end1),
      weight2 = end_weight(g2, dimension.half_space_pair.end2);
  const int size1 = std::abs(weight1), size2 = std::abs(weight2);
  const int relative = relative_weight(dimension, g1, g2);
  const bool ends_are_stronger = std::abs(relative) < size1 && std::abs(relative) < size2;
  if (!ends_are_stronger && relative * weight1 * weight2 >= 0) {
    if (size1 > size2)
      weight2 = -relative * weight1;
    else
      weight1 = -relative * weight2;
  }
  return {choice(weight1), choice(weight2)};
}

}  // namespace

code code::from_dimension(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                          const HXL3_geometry& g2) {
  if (dimension.type_class() != HXL3_DISTANCE_LIKE) return {};
  if (g1.has_axis() && g2.has_axis()) return from_axis_pair(dimension.half_space_pair);
  if (!g1.is_surface() && !g2.is_surface()) return {};
  return from_surface_pair(dimension, g1, g2);
}
