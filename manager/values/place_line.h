#pragma once

#include "values/place_point.h"

struct HXL3_cir_3d;

// Kernels that place a line, on the rules of place_point.h. Its direction has been settled before, except
// where it becomes a tangent: the line then moves across itself, and so keeps its place along itself.
//
// The distance of two lines is signed: it counts along the cross product of their directions, the placed
// line's first. Between parallel lines only its size matters.

// Away from the point in the given direction if that is across the line, else to the side of the line itself.
int HXL3_place_line_at_distance_from_point(HXL3_ray_3d& line, const HXL3_vec_3d& point, double distance,
                                           const HXL3_dir_3d* away = nullptr);

int HXL3_place_line_at_distances_from_two_points(HXL3_ray_3d& line, const HXL3_vec_3d& point_a,
                                                 const HXL3_vec_3d& point_b, double distance_a,
                                                 double distance_b, const HXL3_freedom_status& choice);
HXL3_freedom_status HXL3_two_points_side(const HXL3_ray_3d& line, const HXL3_vec_3d& point_a,
                                         const HXL3_vec_3d& point_b);

// A given direction replaces the cross product; for parallel lines it says on which side to stay.
int HXL3_place_line_at_distance_from_line(HXL3_ray_3d& line, const HXL3_ray_3d& other, double distance,
                                          const HXL3_dir_3d* away = nullptr);
void HXL3_offset_line_from_line(HXL3_ray_3d& line, const HXL3_ray_3d& other, double distance,
                                const HXL3_dir_3d& away);

// Without a choice the line stays on its side.
int HXL3_place_line_at_distances_from_two_lines(HXL3_ray_3d& line, const HXL3_ray_3d& line_a,
                                                const HXL3_ray_3d& line_b, double distance_a,
                                                double distance_b,
                                                const HXL3_freedom_status* choice = nullptr);
// The caller knows which of the lines are parallel to this one.
HXL3_freedom_status HXL3_two_lines_side(const HXL3_ray_3d& line, const HXL3_ray_3d& line_a,
                                        bool is_parallel_to_a, const HXL3_ray_3d& line_b,
                                        bool is_parallel_to_b);

// When both distances can't hold, the line ends where one of them does: that from the point if it is to be
// kept, else that from the line.
int HXL3_place_line_at_distances_from_line_and_point(HXL3_ray_3d& line, const HXL3_ray_3d& other,
                                                     const HXL3_vec_3d& point, double line_distance,
                                                     double point_distance, const HXL3_freedom_status& choice,
                                                     bool keep_point);
HXL3_freedom_status HXL3_line_and_point_side(const HXL3_ray_3d& line, const HXL3_ray_3d& other,
                                             const HXL3_vec_3d& point);

// The line is parallel to the plane.
int HXL3_place_line_at_distances_from_line_and_plane(HXL3_ray_3d& line, const HXL3_ray_3d& other,
                                                     const HXL3_pla_3d& plane, double line_distance,
                                                     double plane_distance,
                                                     const HXL3_freedom_status& choice);
HXL3_freedom_status HXL3_line_and_plane_side(const HXL3_ray_3d& line, const HXL3_ray_3d& other,
                                             const HXL3_pla_3d& plane);

// Turns the line into the plane of the circle.
int HXL3_place_line_tangent_to_circle(HXL3_ray_3d& line, const HXL3_cir_3d& circle,
                                      const HXL3_freedom_status& choice);
HXL3_freedom_status HXL3_circle_tangent_side(const HXL3_ray_3d& line, const HXL3_cir_3d& circle);

// Two circles of one plane. The three choices are the side of each circle, and the sense of the line.
int HXL3_place_line_tangent_to_two_circles(HXL3_ray_3d& line, const HXL3_cir_3d& circle_a,
                                           const HXL3_cir_3d& circle_b, HXL3_freedom_status choices);
HXL3_freedom_status HXL3_two_circles_tangent_side(const HXL3_ray_3d& line, const HXL3_cir_3d& circle_a,
                                                  const HXL3_cir_3d& circle_b);
