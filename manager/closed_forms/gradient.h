#pragma once

#include "values/offset_surface.h"

// Where a constraint pushes a point. How independent several of them are tells how well they determine it.
struct HXL3_gradient {
  enum class form {
    across,  // the value changes along the direction, and stays in the plane across
    along,   // the point is held on a line: it can only move along the direction
    none,    // the point is held where it is, or could be pushed anywhere
  };
  HXL3_dir_3d direction;
  form shape = form::across;
};

HXL3_gradient HXL3_gradient_of(const HXL3_offset_surface& surface, const HXL3_vec_3d& point);

// From 0, where one follows from the others, to 1, where they are perpendicular.
double HXL3_gradient_independence(const HXL3_gradient& a, const HXL3_gradient& b);
double HXL3_gradient_independence(const HXL3_gradient& a, const HXL3_gradient& b, const HXL3_gradient& c);
// The same of two angles to known directions, which direct something: the sine between them, seen along it.
double HXL3_independence_of_angles(const HXL3_dir_3d& directed, const HXL3_dir_3d& a, const HXL3_dir_3d& b);
