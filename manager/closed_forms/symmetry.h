#pragma once

#include <optional>

#include "closed_forms/meeting.h"

class HXL3_d_node;
class HXL3_g_node;

// What a symmetry tells of a body while the others that take part are known: the body has the image of a
// known geometry, or the mirror between two.
struct HXL3_told_by_symmetry {
  std::optional<HXL3_turn> turn;  // none of a point
  HXL3_meeting place;
};

// None when it takes the equations to tell.
std::optional<HXL3_told_by_symmetry> HXL3_read_symmetry(const HXL3_d_node& symmetry, const HXL3_g_node& body);
