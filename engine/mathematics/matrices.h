#pragma once

// Motions between the engine's form and that of the host: four rows of four, one after the other.

#include "foundation/transform_3d.h"

inline HXL3_transform_3d read_motion(const double* matrix) {
  return HXL3_transform_3d::from_4x4(reinterpret_cast<const double(*)[4]>(matrix));
}
inline void write_motion(const HXL3_transform_3d& motion, double* matrix) {
  motion.to_4x4(reinterpret_cast<double(*)[4]>(matrix));
}
double* new_matrix(const HXL3_transform_3d& motion);  // for the host to release

// In a model of that size, nothing is further off than the tolerance.
bool moves_nothing(const HXL3_transform_3d& motion, double tolerance, double size);
bool is_translation(const HXL3_transform_3d& motion, double tolerance, double size);

// The shortest motion of one ray onto another. Opposite directions make half a turn.
HXL3_transform_3d ray_onto_ray(const HXL3_vec_3d& from, const HXL3_vec_3d& from_direction,
                               const HXL3_vec_3d& to, const HXL3_vec_3d& to_direction);
