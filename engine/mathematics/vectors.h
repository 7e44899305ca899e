#pragma once

// Conversion of vectors: the engine calculates with those of the manager, and exchanges three doubles or a
// vector_3D with the host. Nothing here depends on a dimension system.

#include "foundation/vec_3d.h"

struct vector_3D;

inline HXL3_vec_3d read_vector(const double* v) { return {v[0], v[1], v[2]}; }
HXL3_vec_3d read_vector(const vector_3D& v);
inline void write_vector(const HXL3_vec_3d& v, double* out) {
  out[0] = v.x;
  out[1] = v.y;
  out[2] = v.z;
}
inline void write_if_wanted(const HXL3_vec_3d& v, double* out) {
  if (out != nullptr) write_vector(v, out);
}
vector_3D host_vector(const HXL3_vec_3d& v);
// For arguments that a host may leave out.
bool all_given(const auto*... pointers) { return (... && (pointers != nullptr)); }

// From 0 to π, between vectors of any length.
double angle_between(const HXL3_vec_3d& a, const HXL3_vec_3d& b);
// From 0 to below 2π, counterclockwise about the axis.
double angle_about(const HXL3_vec_3d& axis, const HXL3_vec_3d& a, const HXL3_vec_3d& b);

// A unit vector normal to z. Equal vectors have equal results.
HXL3_vec_3d across(const HXL3_vec_3d& z);
