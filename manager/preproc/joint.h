#pragma once

#include <optional>
#include <span>

#include "foundation/transform_3d.h"
#include "values/motion_space.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_geometry;

// Of motions that are seen from a place, with turns as in this size: those that leave a geometry where it is.
// It may be shifted and turned along itself.
HXL3_motion_space HXL3_motions_that_leave(const HXL3_geometry& g, const HXL3_motion_space& motions,
                                          const HXL3_vec_3d& centre, double size, double tolerance);

// Whether nothing but its two ends takes part: no mirror, axis, shape or number.
bool HXL3_joins_only_its_ends(const HXL3_d_node& d);

// What constraints leave a body while the others stay: a group of motions. Faces on faces, axes on axes,
// places on places and parallel directions can each be gone along again and again, and so can what several of
// them have in common; angles, too, where these leave one axis to turn about, and heights over planes where
// nothing turns. So it is read off the body alone, wherever that is, and is the same everywhere. None where
// only equations know. Angles and heights may leave a mirror place besides: who asks whether a place is the
// only one hears nothing where there are any.
std::optional<HXL3_motion_space> HXL3_find_joint(const HXL3_g_node& body,
                                                 std::span<HXL3_d_node* const> constraints,
                                                 const HXL3_vec_3d& centre, double size,
                                                 bool may_have_mirror_places = true);

// How many a constraint takes by itself, those of directions included.
int HXL3_freedoms_taken(const HXL3_d_node& d);
// A single distance or angle, or a point on a face: then all that the body has still moves, and what hangs on
// it.
bool HXL3_takes_one_freedom(const HXL3_d_node& d);

// How a body can move from where it is. Where distances and angles hold it besides, that is another way with
// each step.
struct HXL3_open_motions {
  HXL3_motion_space now;
  HXL3_motion_space anywhere;  // it never has others than these
  bool can_go_on = true;       // or some may give way for an instant only

  bool is_joint() const { return now.freedoms() == anywhere.freedoms(); }
};
// None where only equations know: what holds it is hardly felt, or it leans against what it is to lie on.
std::optional<HXL3_open_motions> HXL3_find_open_motions(const HXL3_g_node& body,
                                                        std::span<HXL3_d_node* const> constraints,
                                                        const HXL3_vec_3d& centre, double size);

// Goes on along a small motion, seen from the centre, as far as that says.
HXL3_transform_3d HXL3_go_along(const HXL3_small_motion& m, const HXL3_vec_3d& centre, double size);
