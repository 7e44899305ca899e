#pragma once

#include "foundation/vec_3d.h"
#include "values/meeting.h"

struct HXL3_freedom_status;

// What a line cuts out of a circle, cylinder or sphere, or one circle out of another in its plane: the two
// meeting points lie symmetrically about the middle. Where they only touch, the half length is 0.
struct HXL3_chord {
  HXL3_meeting meeting = HXL3_meeting::none;  // none, one or two; many when two circles are the same
  HXL3_vec_3d middle;
  HXL3_vec_3d direction;
  double half_length = 0.0;

  // `foot` is the place of the line nearest to the centre or axis, and `core` the place there nearest to the
  // line. When the line misses, the middle is the place on the surface nearest to it.
  static HXL3_chord of_line(const HXL3_vec_3d& core, const HXL3_vec_3d& foot, const HXL3_vec_3d& direction,
                            double radius);
  // Of two circles with the common normal `normal`.
  static HXL3_chord of_circles(const HXL3_vec_3d& centre_a, double radius_a, const HXL3_vec_3d& centre_b,
                               double radius_b, const HXL3_vec_3d& normal);

  HXL3_vec_3d first() const { return middle + half_length * direction; }
  HXL3_vec_3d second() const { return middle - half_length * direction; }

  // Overwrites `point` with the end that the choice record names, else with the one on the side of `point`.
  // Answers one or none.
  HXL3_meeting choose(HXL3_vec_3d& point, const HXL3_freedom_status* choice) const;
};
