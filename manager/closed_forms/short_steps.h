#pragma once

#include <optional>
#include <span>

#include "closed_forms/meeting.h"
#include "closed_forms/placed.h"
#include "closed_forms/told_turns.h"

class HXL3_d_node;
class HXL3_g_node;

// Places what nothing tells how to turn before it is there: a line that touches four balls, or a body on six
// rods. Each of them says how far one place of the body has to go, and which way. All together tell a short
// step, and each is much shorter than the last one. So it also goes where constraints end on curves and
// surfaces: see HXL3_followed_place. What may grow gets the radius that fits. None where they lead to no
// place near by.
std::optional<HXL3_placed> HXL3_step_there(HXL3_g_node& body, std::span<const HXL3_meeting> places,
                                           std::span<const HXL3_turn> turns,
                                           std::span<const HXL3_told_turns::lean> leans,
                                           std::span<HXL3_d_node* const> followed, bool may_grow);

// The same for what may be loose, once it is turned. It is shifted as little as it can. None where a turn may
// lead there sooner.
std::optional<HXL3_placed> HXL3_shift_there(HXL3_g_node& body, const HXL3_transform_3d& turned,
                                            std::span<const HXL3_meeting> places,
                                            std::span<HXL3_d_node* const> followed);
