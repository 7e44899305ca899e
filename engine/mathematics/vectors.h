#pragma once

// The engine calculates with the manager's vectors, and exchanges three doubles or a vector_3D with its host.
// It does so outside any dimension system too: nothing here depends on the resolutions of one.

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
// A host may leave out any of them.
bool all_given(const auto*... pointers) { return (... && (pointers != nullptr)); }

// From 0 to π, between vectors of any length.
double angle_between(const HXL3_vec_3d& a, const HXL3_vec_3d& b);
// From 0 to below 2π, counterclockwise about an axis that shows where the common normal of the two points.
double angle_about(const HXL3_vec_3d& axis, const HXL3_vec_3d& a, const HXL3_vec_3d& b);

// A direction across z, always the same one.
HXL3_vec_3d across(const HXL3_vec_3d& z);
