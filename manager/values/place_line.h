#pragma once

#include "values/place_point.h"

struct HXL3_cir_3d;

// Kernels that place a line, on the rules of place_point.h. More than one distance is met by
// HXL3_held_line.

// Without a turn, across itself. From the inside of the circle it gets outside when that is too far.
void HXL3_place_line_at_distance_from_circle(HXL3_ray_3d& line, const HXL3_cir_3d& circle, double distance);

// Turns the line into the plane of the circle.
int HXL3_place_line_tangent_to_circle(HXL3_ray_3d& line, const HXL3_cir_3d& circle,
                                      const HXL3_freedom_status& choice);

// Two circles of one plane. The three choices are the side of each circle, and the sense of the line.
int HXL3_place_line_tangent_to_two_circles(HXL3_ray_3d& line, const HXL3_cir_3d& circle_a,
                                           const HXL3_cir_3d& circle_b, HXL3_freedom_status choices);
HXL3_freedom_status HXL3_two_circles_tangent_side(const HXL3_ray_3d& line, const HXL3_cir_3d& circle_a,
                                                  const HXL3_cir_3d& circle_b);
