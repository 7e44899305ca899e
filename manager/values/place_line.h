#pragma once

#include "values/place_point.h"

struct HXL3_cir_3d;

// Kernels that place a line, on the rules of place_point.h. More than one distance is met by
// HXL3_held_line.

// Across itself, away from the point: in the given direction if that is across the line, else to the side of
// the line itself.
int HXL3_place_line_at_distance_from_point(HXL3_ray_3d& line, const HXL3_vec_3d& point, double distance,
                                           const HXL3_dir_3d* away = nullptr);
void HXL3_offset_line_from_line(HXL3_ray_3d& line, const HXL3_ray_3d& other, double distance,
                                const HXL3_dir_3d& away);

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
