#pragma once

#include <optional>

#include "closed_forms/incidence.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_geometry;
struct HXL3_pla_3d;

// The conditions of a symmetry on one body, while the other two geometries are known. The body contains a
// mirror image of known geometry, or the mirror between two known geometries.
struct HXL3_symmetry_conditions {
  std::optional<HXL3_direction_pair> directions;  // none of a point
  HXL3_incidence incidence;
};

// None if only equations state it.
std::optional<HXL3_symmetry_conditions> HXL3_read_symmetry(const HXL3_d_node& symmetry,
                                                           const HXL3_g_node& body);

// The conditions by which one geometry is the mirror image of another of its kind.
HXL3_symmetry_conditions HXL3_conditions_of_image(const HXL3_geometry& moving, const HXL3_geometry& original,
                                                  const HXL3_pla_3d& mirror, bool is_opposite = false);
// Moves a geometry to its image, with the smallest rotation. A free radius becomes that of the original.
void HXL3_go_to_image(HXL3_g_node& body, const HXL3_g_node& original, const HXL3_g_node& mirror);
