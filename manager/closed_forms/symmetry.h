#pragma once

#include <optional>

#include "closed_forms/meeting.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_geometry;
struct HXL3_pla_3d;

// What a symmetry tells of a body while the others that take part are known: the body has the image of a
// known geometry, or the mirror between two.
struct HXL3_told_by_symmetry {
  std::optional<HXL3_direction_pair> turn;  // none of a point
  HXL3_meeting place;
};

// None when it takes the equations to tell.
std::optional<HXL3_told_by_symmetry> HXL3_read_symmetry(const HXL3_d_node& symmetry, const HXL3_g_node& body);

// How one geometry gets to where another of its kind is seen in a mirror.
HXL3_told_by_symmetry HXL3_tell_image(const HXL3_geometry& moving, const HXL3_geometry& original,
                                      const HXL3_pla_3d& mirror, bool is_opposite = false);
// Goes there, turning as little as it can, and takes the radius if it may have any.
void HXL3_go_to_image(HXL3_g_node& body, const HXL3_g_node& original, const HXL3_g_node& mirror);
