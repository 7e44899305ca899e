#pragma once

// Conversion of motions to the matrices of the host: four rows of four values.

#include "foundation/transform_3d.h"

inline HXL3_transform_3d read_motion(const double* matrix) {
  return HXL3_transform_3d::from_4x4(reinterpret_cast<const double(*)[4]>(matrix));
}
inline void write_motion(const HXL3_transform_3d& motion, double* matrix) {
  motion.to_4x4(reinterpret_cast<double(*)[4]>(matrix));
}
double* new_matrix(const HXL3_transform_3d& motion);  // for the host to release

// For a model of this size: whether no point moves, or rotates, by more than the tolerance.
bool moves_nothing(const HXL3_transform_3d& motion, double tolerance, double size);
bool is_translation(const HXL3_transform_3d& motion, double tolerance, double size);

// The motion with the smallest rotation that moves one ray onto another.
HXL3_transform_3d ray_onto_ray(const HXL3_vec_3d& from, const HXL3_vec_3d& from_direction,
                               const HXL3_vec_3d& to, const HXL3_vec_3d& to_direction);
