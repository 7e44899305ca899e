#pragma once

#include <optional>
#include <span>

#include "closed_forms/meeting.h"
#include "closed_forms/placed.h"
#include "closed_forms/told_turns.h"

class HXL3_d_node;
class HXL3_g_node;

struct HXL3_asked_of_steps {
  HXL3_rotation turned;  // as far as directions alone tell how
  std::span<const HXL3_meeting> places;
  std::span<const HXL3_direction_pair> turns;
  std::span<const HXL3_told_turns::lean> leans;
  std::span<HXL3_d_node* const> followed;  // see HXL3_followed_place
  bool may_be_far;                         // where it may be loose
};

// Places what nothing tells how to turn before it is there: a line that touches four balls, or a body on six
// rods. Each of them says how far one place of the body has to go, and which way. All together tell a short
// step, and each is much shorter than the last one. So it also goes where constraints end on curves and
// surfaces. What may grow gets the radius that fits. One that may be loose goes no farther than it has to.
// None where they lead to no place near by.
std::optional<HXL3_placed> HXL3_step_there(HXL3_g_node& body, const HXL3_asked_of_steps& asked, bool may_grow,
                                           bool may_be_loose);
