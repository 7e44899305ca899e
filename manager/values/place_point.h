#pragma once

#include "foundation/vec_3d.h"

struct HXL3_cir_3d;
struct HXL3_freedom_status;
struct HXL3_pla_3d;
struct HXL3_ray_3d;

// Kernels that place a point or a direction so that it meets its constraints to known geometry, and keep
// whatever these leave free as it is now, the side it lies on included.
//
// They answer how many freedoms the placement takes, or that there is none. Where two mirror solutions exist,
// a choice record names the one to take. The side test next to the kernel gives that of the present solution.
inline constexpr int HXL3_no_placement = -1;

// --- Displacements ---

// What leads from `a` to `b` along the direction, and across it.
inline HXL3_vec_3d HXL3_parallel_offset(const HXL3_vec_3d& a, const HXL3_vec_3d& b,
                                        const HXL3_dir_3d& direction) {
  return dot(b - a, direction) * direction;
}
inline HXL3_vec_3d HXL3_perpendicular_offset(const HXL3_vec_3d& a, const HXL3_vec_3d& b,
                                             const HXL3_dir_3d& direction) {
  return cross(direction, cross(b - a, direction));
}

// --- Points ---

void HXL3_place_point_at_distance_from_point(HXL3_vec_3d& point, const HXL3_vec_3d& centre, double distance);
// Towards the given direction if that is across the line, else to the side on which the point lies.
void HXL3_place_point_at_distance_from_line(HXL3_vec_3d& point, const HXL3_ray_3d& line, double distance,
                                            const HXL3_dir_3d* towards = nullptr);
void HXL3_place_point_at_distance_from_circle(HXL3_vec_3d& point, const HXL3_cir_3d& circle, double distance);

// --- Directions ---

int HXL3_place_direction_at_angle(HXL3_dir_3d& direction, const HXL3_dir_3d& axis, double angle);

int HXL3_place_direction_at_two_angles(HXL3_dir_3d& direction, const HXL3_dir_3d& axis_a,
                                       const HXL3_dir_3d& axis_b, double angle_a, double angle_b,
                                       const HXL3_freedom_status& choice);
HXL3_freedom_status HXL3_direction_side(const HXL3_dir_3d& direction, const HXL3_dir_3d& axis_a,
                                        const HXL3_dir_3d& axis_b);
