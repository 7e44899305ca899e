/*
 * Finds directions perpendicular to one or two others. Parallel ones have no usable cross product,
 * so common_normal then turns to any_perpendicular, on which complete_frame builds, too.
 */
#include "foundation/vec_3d.h"

double unit_normal(const HXL3_dir_3d& a, const HXL3_dir_3d& b, HXL3_dir_3d& normal) {
  // The product is 2 (a × b), hence the half. For nearly parallel directions b - a loses little to
  // rounding.
  return normalise(cross(b + a, b - a), normal) / 2.0;
}

HXL3_dir_3d common_normal(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  HXL3_dir_3d normal;
  const double sine = unit_normal(a, b, normal);
  return HXL3_is_zero_angle(sine) ? any_perpendicular(a) : normal;
}

HXL3_dir_3d any_perpendicular(const HXL3_vec_3d& d) {
  // Two directions that are unlikely in a model. At most one of them is parallel to d.
  static const HXL3_dir_3d first = unit({1.1198765432198765, 0.22298765432198767, 0.33339876543219876});
  static const HXL3_dir_3d second = unit({0.11987654321987655, -1.2229876543219877, -0.33339876543219876});
  const HXL3_vec_3d normal = cross(d, first);
  return unit(HXL3_is_zero_angle(length(normal)) ? cross(d, second) : normal);
}

void complete_frame(const HXL3_dir_3d& d, HXL3_dir_3d& e1, HXL3_dir_3d& e2) {
  e1 = any_perpendicular(d);
  e2 = unit(cross(d, e1));
}
