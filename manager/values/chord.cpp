/*
 * Finds where a line or a second circle meets a circle, as a middle and a half length along a
 * direction, and picks one of the two ends. The distance is sorted into miss, touch and cut with
 * the linear resolution as tolerance.
 */
#include "values/chord.h"

#include <cmath>

#include "foundation/globals.h"
#include "values/freedom_status.h"

HXL3_chord HXL3_chord::of_line(const HXL3_vec_3d& core, const HXL3_vec_3d& foot, const HXL3_vec_3d& direction,
                               double radius) {
  const double resolution = HXL3_linear_resolution();
  const double offset = distance(core, foot);
  if (offset > radius + resolution)
    return {HXL3_meeting::none, core + radius / offset * (foot - core), direction, 0.0};
  if (offset > radius - resolution) return {HXL3_meeting::one, foot, direction, 0.0};
  // With radius 5 and offset 3 the half length is √(2 · 8) = 4.
  return {HXL3_meeting::two, foot, direction, std::sqrt((radius - offset) * (radius + offset))};
}

HXL3_chord HXL3_chord::of_circles(const HXL3_vec_3d& centre_a, double radius_a, const HXL3_vec_3d& centre_b,
                                  double radius_b, const HXL3_vec_3d& normal) {
  const double resolution = HXL3_linear_resolution();
  const double gap = distance(centre_a, centre_b);
  const double sum = radius_a + radius_b;
  const double difference = radius_a - radius_b;

  HXL3_chord chord;
  if (gap < resolution) {
    if (std::abs(difference) < resolution) chord.meeting = HXL3_meeting::many;
    return chord;
  }
  if (gap > sum + resolution || gap < std::abs(difference) - resolution) return chord;

  const HXL3_vec_3d towards_b = (centre_b - centre_a) / gap;
  // For radii 4 and 3 at gap 5 the middle lies 0.5 · (5 + 7/5) = 3.2 from centre_a, and the half
  // length below is 2.4.
  chord.middle = centre_a + 0.5 * (gap + difference * sum / gap) * towards_b;
  chord.direction = cross(normal, towards_b);
  // Touching circles leave before the root is taken, as its product can be negative within the
  // tolerance.
  if (gap > sum - resolution || gap < std::abs(difference) + resolution) {
    chord.meeting = HXL3_meeting::one;
    return chord;
  }
  chord.meeting = HXL3_meeting::two;
  chord.half_length =
      0.5 * std::sqrt((gap + difference) * (gap - difference) * (sum - gap) * (sum + gap)) / gap;
  return chord;
}

HXL3_meeting HXL3_chord::choose(HXL3_vec_3d& point, const HXL3_freedom_status* choice) const {
  // Without a choice record, a point within the resolution of the middle, measured along the
  // direction, gets the second end.
  const bool take_first =
      choice ? choice->choice() != 0 : dot(point - middle, direction) > HXL3_linear_resolution();
  point = take_first ? first() : second();
  return meeting == HXL3_meeting::none ? HXL3_meeting::none : HXL3_meeting::one;
}
