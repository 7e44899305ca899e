#include "foundation/vec_3d.h"

#include <numbers>

#include "foundation/parameter.h"

HXL3_vec_3d balanced_cross(const HXL3_vec_3d& a, const HXL3_vec_3d& b) {
  const double resolution = HXL3_current_g3_globals().angular_resolution;
  const double size_a = length(a);
  const double size_b = length(b);
  if (size_a <= resolution || size_b <= resolution) return cross(a, b);
  const double ratio = size_a / size_b;
  const HXL3_vec_3d sum = a + ratio * b;
  return cross(sum, b - sum / (2.0 * ratio));
}

bool between(const HXL3_vec_3d& start, const HXL3_vec_3d& end, const HXL3_vec_3d& point) {
  if (coincident(start, end)) return coincident(point, start);
  return dot(point - start, point - end) < HXL3_current_g3_globals().linear_resolution * distance(start, end);
}

double unit_normal(const HXL3_dir_3d& a, const HXL3_dir_3d& b, HXL3_dir_3d& normal) {
  return normalise(cross(b + a, b - a), normal) / 2.0;
}

HXL3_dir_3d common_normal(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
  HXL3_dir_3d normal;
  const double sine = unit_normal(a, b, normal);
  return sine < HXL3_current_g3_globals().angular_resolution ? any_perpendicular(a) : normal;
}

HXL3_dir_3d any_perpendicular(const HXL3_vec_3d& d) {
  // Two directions that no model is likely to use, and that are never both parallel to d.
  static const HXL3_dir_3d first = unit({1.1198765432198765, 0.22298765432198767, 0.33339876543219876});
  static const HXL3_dir_3d second = unit({0.11987654321987655, -1.2229876543219877, -0.33339876543219876});
  const HXL3_vec_3d normal = cross(d, first);
  return unit(length(normal) > HXL3_current_g3_globals().angular_resolution ? normal : cross(d, second));
}

void complete_frame(const HXL3_dir_3d& d, HXL3_dir_3d& e1, HXL3_dir_3d& e2) {
  e1.assign(any_perpendicular(d));
  e2 = {unit(cross(d, e1)), e2.class_id};
}

double HXL3_normalise_angle(double angle) {
  return HXL3_wrap_periodic(angle, 0.0, 2.0 * std::numbers::pi, HXL3_current_g3_globals().angular_resolution);
}
