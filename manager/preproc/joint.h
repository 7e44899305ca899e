#pragma once

#include <optional>
#include <span>

#include "foundation/transform_3d.h"
#include "values/motion_space.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_geometry;

// Motions are small ones, seen from a centre, with rotations as lengths on a lever of the given size.

// Of the given motions, the ones that leave a geometry in place. It may slide along itself and rotate about
// its axis.
HXL3_motion_space HXL3_motions_that_leave(const HXL3_geometry& g, const HXL3_motion_space& motions,
                                          const HXL3_vec_3d& centre, double size, double tolerance);

// Whether nothing but its two ends takes part: no mirror, axis, dependent shape or variable.
bool HXL3_joins_only_its_ends(const HXL3_d_node& d);

// A joint: the motions that constraints leave a body while all other bodies stay. They form a group, so they
// are the same wherever the body goes by them. Coincidences and parallel directions allow that, angles where
// one axis is left, and heights over planes where no rotation is. None for anything else. Angles and heights
// also have a second solution; where that matters, they count as anything else.
std::optional<HXL3_motion_space> HXL3_find_joint(const HXL3_g_node& body,
                                                 std::span<HXL3_d_node* const> constraints,
                                                 const HXL3_vec_3d& centre, double size,
                                                 bool may_have_mirror_places = true);

// How many a constraint takes by itself, those of directions included.
int HXL3_freedoms_taken(const HXL3_d_node& d);
// A single distance or angle, or a point on a plane. Whatever else joins the body, each part of it still
// moves.
bool HXL3_takes_one_freedom(const HXL3_d_node& d);

// The motions of a body from where it is. Where distances and angles hold it, these change with each step.
struct HXL3_open_motions {
  HXL3_motion_space now;
  HXL3_motion_space anywhere;  // it never has others than these
  bool can_go_on = true;       // or some may only exist for an instant

  bool is_joint() const { return now.freedoms() == anywhere.freedoms(); }
};
// None where constraints are nearly dependent, or don't hold, so that only equations can tell.
std::optional<HXL3_open_motions> HXL3_find_open_motions(const HXL3_g_node& body,
                                                        std::span<HXL3_d_node* const> constraints,
                                                        const HXL3_vec_3d& centre, double size);

// The screw motion that begins with a small motion.
HXL3_transform_3d HXL3_go_along(const HXL3_small_motion& m, const HXL3_vec_3d& centre, double size);
