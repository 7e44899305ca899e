#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/thresholds.h"
#include "model/dimension_help_points.h"
#include "model/dimension_value.h"
#include "model/geometry.h"
#include "model/relations.h"
#include "values/closest_pair.h"

// The relative position of two geometries whose distance is measured at their boundaries: side by side, one
// inside the other, or intersecting. It determines the signs of their radii in the distance between the
// centres.

namespace {

struct measured_end {
  bool is_to_centre;
  HXL3_vec_3d point;   // help point: at the boundary, or the centre
  HXL3_vec_3d centre;  // point of the centre or axis closest to the help point
};

// 1: the boundary faces along the direction, 2: against it, 0: the end has no boundary.
int side_along(const HXL3_geometry& g, const measured_end& end, const HXL3_dir_3d& direction) {
  const double tolerance = HXL3_linear_resolution();
  if (!end.is_to_centre) return dot(end.point - end.centre, direction) < -tolerance ? 2 : 1;
  if (g.is_plane()) return dot(g.direction(), direction) < -tolerance ? 2 : 1;
  return 0;
}

// The position code of boundaries that touch or intersect, by how far one reaches into the other. Equal radii
// count as side by side, except for coincident surfaces, such as a pin in its hole.
std::int8_t overlap_code(double centre_distance, double radius1, double radius2, bool are_surfaces) {
  const double reach = centre_distance + HXL3_linear_resolution();
  const bool first_is_larger = radius1 > radius2 - HXL3_linear_resolution();
  if (reach > radius1 + radius2) return 1;
  const bool are_coincident = are_surfaces && HXL3_is_zero_length(centre_distance);
  if ((reach > radius1 && reach > radius2) || (HXL3_equal_lengths(radius1, radius2) && !are_coincident))
    return 2;
  if (reach > std::abs(radius1 - radius2)) return first_is_larger ? 3 : 4;
  return first_is_larger ? 5 : 6;
}

// The position of geometry that isn't parallel yet, but will be: a plane with a line or cylinder, or two
// nearly parallel axes. Their present closest points may be far from the model. So the position is measured
// at the reference points, across the axes.
class reference_position {
 public:
  reference_position(const HXL3_geometry& g1, const HXL3_geometry& g2) : g1_(g1), g2_(g2) {
    if (!is_straight(g1) || !is_straight(g2) || (g1.is_plane() && g2.is_plane())) return;
    if (g1.is_plane() || g2.is_plane()) {
      const HXL3_dir_3d &normal = (g1.is_plane() ? g1 : g2).direction(),
                        &axis = (g1.is_plane() ? g2 : g1).direction();
      across_ = normal - dot(normal, axis) * axis;
      is_apart_ = true;
    } else {
      across_ = HXL3_offset_between_axes(g1, g2);
      const double around =
          std::min(5.0 * distance(g1.position(), g2.position()), HXL3_current_globals().model_size);
      is_apart_ = HXL3_direction_sine(g1, g2) * around < length(across_);
    }
    is_apart_ &= !is_zero(across_);
  }
  explicit operator bool() const { return is_apart_; }

  // Places the help points across the axes: between the two, on the far side of the one that contains the
  // other, or at an intersection.
  void place(bool to_centre1, bool to_centre2, HXL3_help_point& place1, HXL3_help_point& place2) const {
    // The reference point of a plane is arbitrary, so that of the other geometry counts. Two axes are treated
    // symmetrically.
    const HXL3_vec_3d here = g1_.is_plane()   ? g2_.position()
                             : g2_.is_plane() ? g1_.position()
                                              : 0.5 * (g1_.position() + g2_.position());
    const HXL3_vec_3d centre1 = g1_.closest_point_to(here, true), centre2 = g2_.closest_point_to(here, true);
    const HXL3_dir_3d across = unit_or(centre2 - centre1, unit(across_));
    const double apart = distance(centre1, centre2), r1 = to_centre1 ? 0.0 : g1_.radius_or_none(),
                 r2 = to_centre2 ? 0.0 : g2_.radius_or_none();
    if (apart < r1 + r2 && apart > std::abs(r1 - r2)) {
      const double ahead = (apart * apart + r1 * r1 - r2 * r2) / (2.0 * apart);
      const HXL3_dir_3d sideways = unit(cross((g1_.is_plane() ? g2_ : g1_).direction(), across));
      const HXL3_vec_3d cut = centre1 + ahead * across + std::sqrt(r1 * r1 - ahead * ahead) * sideways;
      place1.set_point(cut);
      place2.set_point(cut);
      return;
    }
    const bool contains_first = apart < r2 - r1, contains_second = apart < r1 - r2;
    place1.set_point(centre1 + (contains_first ? -r1 : r1) * across);
    place2.set_point(centre2 + (contains_second ? r2 : -r2) * across);
  }

 private:
  static bool is_straight(const HXL3_geometry& g) {
    using kind = HXL3_g_node_type;
    return g.is_plane() || g.solving_kind() == kind::line || g.solving_kind() == kind::cylinder;
  }

  const HXL3_geometry &g1_, &g2_;
  HXL3_vec_3d across_;
  bool is_apart_ = false;
};

}  // namespace

HXL3_position_code HXL3_dimension_position_code(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                                const HXL3_geometry& g2) {
  if ((!g1.has_radius() && !g2.has_radius()) || HXL3_touch_on_flat_side(dimension)) return {};
  const auto is_to_centre = [&dimension](const HXL3_geometry& g) {
    return g.n_parameters() > 0 || dimension.is_to_centre(g);
  };
  const bool centre1 = is_to_centre(g1), centre2 = is_to_centre(g2);
  if (centre1 && centre2) return {};

  HXL3_help_point place1(g1, centre1), place2(g2, centre2);
  const reference_position pair(g1, g2);
  const bool has_stored_help_point = dimension.help_status(g1) == HXL3_DIM_TO_HELP_POINT ||
                                     dimension.help_status(g2) == HXL3_DIM_TO_HELP_POINT;
  HXL3_dimension_place_help_points(dimension, g1, g2, {}, place1, place2);
  const bool is_satisfied = HXL3_equal_lengths(distance(place1.point(), place2.point()), dimension.value());
  if (pair && !has_stored_help_point && !is_satisfied) pair.place(centre1, centre2, place1, place2);
  // Circles in different planes have several pairs of points with parallel tangents. The closest pair counts.
  const bool are_inclined_circles = g1.solving_kind() == HXL3_g_node_type::circle &&
                                    g2.solving_kind() == g1.solving_kind() &&
                                    !HXL3_directions_parallel(g1, g2);
  if (are_inclined_circles && !dimension.keeps_places && !is_satisfied)
    HXL3_find_closest_pair(HXL3_new_geo_3d(g1, centre1), HXL3_new_geo_3d(g2, centre2)).place(place1, place2);
  const auto measured = [](const HXL3_geometry& g, const HXL3_help_point& place, bool to_centre) {
    const HXL3_vec_3d point = place.point();
    return measured_end{to_centre, point, g.has_radius() ? g.closest_point_to(point, true) : point};
  };
  const measured_end end1 = measured(g1, place1, centre1), end2 = measured(g2, place2, centre2);

  const HXL3_vec_3d gap = end1.point - end2.point, between_centres = end1.centre - end2.centre;
  const double tolerance = HXL3_linear_resolution();
  const auto is_sphere = [](const HXL3_geometry& g) { return g.solving_kind() == HXL3_g_node_type::sphere; };
  // Spheres of equal radius can only touch from outside.
  const bool are_equal_spheres = dimension.type() == HXL3_TANGENT && is_sphere(g1) && is_sphere(g2) &&
                                 HXL3_equal_lengths(g1.radius(), g2.radius());
  if (length(gap) <= tolerance || are_equal_spheres) {
    if ((centre1 && g1.has_radius()) || (centre2 && g2.has_radius()))  // only one radius enters the distance
      return HXL3_position_code::from_sides(centre1 ? 0 : 2, centre2 ? 0 : 1, true);
    return {overlap_code(length(between_centres), g1.radius_or_none(), g2.radius_or_none(),
                         g1.is_surface() && g2.is_surface())};
  }
  const HXL3_dir_3d direction = unit(gap);
  return HXL3_position_code::from_sides(side_along(g1, end1, direction), side_along(g2, end2, direction),
                                        dot(between_centres, direction) > tolerance);
}

void HXL3_dimension_data::store_position_code(const HXL3_geometry& g1, const HXL3_geometry& g2,
                                              bool has_position) {
  position_code = has_position ? HXL3_dimension_position_code(*this, g1, g2) : HXL3_position_code();
}

HXL3_position_signs HXL3_position_code::signs() const {
  constexpr HXL3_position_signs touching[] = {{0, 0, 1},  {-1, 1, 1},   {1, -1, -1}, {-1, -1, 1}, {1, 1, 1},
                                              {1, 1, -1}, {-1, -1, -1}, {-1, 1, -1}, {1, -1, 1}};
  if (!has_sides()) return value >= 0 && value <= 8 ? touching[value] : touching[0];
  const int digits = value - first_of_sides;
  const auto sign = [](int digit) { return digit == 2 ? -1 : digit; };
  return {sign(digits % 3), sign(digits / 3 % 3), digits < 9 ? -1 : 1};
}

// --- Requested position ---

namespace {

int sign_of(HXL3_half_space side) {
  return side == HXL3_HALF_SPACE_POSITIVE ? 1 : side == HXL3_HALF_SPACE_NEGATIVE ? -1 : 0;
}
int sign_of(HXL3_surface_orientation facing) {
  return facing == HXL3_SURFACE_ORIENTATION_ALIGN        ? 1
         : facing == HXL3_SURFACE_ORIENTATION_ANTI_ALIGN ? -1
                                                         : 0;
}

// The requested distance, sides and surface orientation, and the relative positions that they allow.
class requested_position {
 public:
  requested_position(const HXL3_dimension_data& dimension, const HXL3_geometry& g1, const HXL3_geometry& g2)
      : value_(dimension.value()),
        radius1_(dimension.is_to_centre(g1) ? 0.0 : g1.radius_or_none()),
        radius2_(dimension.is_to_centre(g2) ? 0.0 : g2.radius_or_none()),
        side1_(sign_of(dimension.half_space(g1))),
        side2_(sign_of(dimension.half_space(g2))),
        facing_(sign_of(dimension.surface_orientation())),
        is_on_plane_side_((g1.is_plane() && side1_ != 0) || (g2.is_plane() && side2_ != 0)),
        has_stored_help_point_(keeps_side(dimension, g1) || keeps_side(dimension, g2)),
        is_evaluated_(g1.n_parameters() > 0 || g2.n_parameters() > 0),
        must_contain_first_(side2_ < 0 && radius2_ > 0.0 && !g1.is_plane()),
        must_contain_second_(side1_ < 0 && radius1_ > 0.0 && !g2.is_plane()),
        can_contain_first_(can_contain(g2, g1)),
        can_contain_second_(can_contain(g1, g2)),
        is_circle1_(g1.solving_kind() == HXL3_g_node_type::circle),
        is_circle2_(g2.solving_kind() == HXL3_g_node_type::circle) {}

  // The allowed position that is closest to the present one. The signs of one or both ends are reversed. A
  // circle is reversed before the other end, because its circumference can lie on any side of its centre.
  HXL3_position_signs choose(const HXL3_position_signs& present) const {
    std::array<std::pair<int, int>, 4> sign_changes{{{1, 1}, {-1, -1}, {-1, 1}, {1, -1}}};
    if (is_circle1_ != is_circle2_) std::swap(sign_changes[1], sign_changes[is_circle1_ ? 2 : 3]);
    for (const auto& [change1, change2] : sign_changes) {
      HXL3_position_signs signs{change1 * present.end1, change2 * present.end2};
      // A negative distance between the centres reverses the direction of measuring. With a specified side of
      // a plane it doesn't: a centre behind the plane has a negative distance. Coincident centres count as
      // reversed, so that the outer radius can grow.
      signs.third = is_on_plane_side_ || between_centres(signs) > HXL3_linear_resolution() ? 1 : -1;
      if (is_allowed(signs) && is_shortest(signs)) return signs;
    }
    // There isn't enough space inside: the radius of the outer geometry has to grow.
    if (must_contain_second_) return {std::abs(present.end1), std::abs(present.end2), -1};
    if (must_contain_first_) return {-std::abs(present.end1), -std::abs(present.end2), -1};
    return present;
  }

 private:
  double between_centres(const HXL3_position_signs& signs) const {
    return value_ - signs.end1 * radius1_ + signs.end2 * radius2_;
  }

  bool is_allowed(const HXL3_position_signs& signs) const {
    return signs.end1 * side1_ <= 0 && signs.end2 * side2_ >= 0 && signs.end1 * signs.end2 * facing_ >= 0;
  }

  // Whether the end has a stored help point, which determines its side.
  static bool keeps_side(const HXL3_dimension_data& dimension, const HXL3_geometry& g) {
    return g.has_radius() && dimension.help_status(g) == HXL3_DIM_TO_HELP_POINT;
  }

  // Whether the round geometry can contain the other one.
  static bool can_contain(const HXL3_geometry& round, const HXL3_geometry& other) {
    const HXL3_g_node_type core = other.centre_kind();
    if (round.centre_kind() != HXL3_g_node_type::line || core != HXL3_g_node_type::line)
      return core == HXL3_g_node_type::point;
    return HXL3_direction_sine(round, other) < HXL3_noticeable;
  }

  // The distance between the boundaries for a given distance between the centres.
  double gap_at(double centres) const {
    // the dimension may end on the far side of intersecting geometry
    if (side1_ != 0 || side2_ != 0 || facing_ != 0)
      return std::min(std::abs(centres - radius1_ - radius2_),
                      std::abs(centres - std::abs(radius1_ - radius2_)));
    const double side_by_side = centres - radius1_ - radius2_;
    const double within_second = can_contain_first_ ? radius2_ - radius1_ - centres : 0.0;
    const double within_first = can_contain_second_ ? radius1_ - radius2_ - centres : 0.0;
    return std::max({side_by_side, within_first, within_second, 0.0});
  }

  // Whether the shortest distance between the boundaries is the requested one.
  bool is_shortest(const HXL3_position_signs& signs) const {
    if (has_stored_help_point_) return true;
    // With equal radii, the distance is the same on both sides: it is measured where both boundaries face
    // outwards.
    if (signs.end1 < 0 && signs.end2 < 0 && HXL3_equal_lengths(radius1_, radius2_)) return false;
    const double centres = std::abs(between_centres(signs));
    if (is_evaluated_ && HXL3_is_zero_length(centres)) return false;  // the surface intersects the axis
    return gap_at(centres) > value_ - HXL3_linear_resolution();
  }

  double value_;
  double radius1_, radius2_;    // 0 for an end that is measured to its centre
  int side1_, side2_, facing_;  // 1 or -1, or 0 if not specified
  bool is_on_plane_side_;
  bool has_stored_help_point_;
  bool is_evaluated_;                              // at least one of the geometries
  bool must_contain_first_, must_contain_second_;  // one geometry has to contain the other
  bool can_contain_first_, can_contain_second_;
  bool is_circle1_, is_circle2_;
};

// A help point on a circle and an evaluated curve or surface can be anywhere on the circumference: the radius
// isn't in the direction of the distance.
bool is_on_circumference(const HXL3_geometry& circle, const HXL3_geometry& other) {
  return circle.solving_kind() == HXL3_g_node_type::circle && other.n_parameters() > 0;
}

}  // namespace

HXL3_position_code HXL3_dimension_requested_position(const HXL3_dimension_data& dimension,
                                                     const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                     HXL3_position_code present) {
  if (present.is_unspecified() || dimension.type() != HXL3_DISTANCE || dimension.value() < 0.0)
    return present;
  if (is_on_circumference(g1, g2) || is_on_circumference(g2, g1)) return present;
  const HXL3_position_signs signs = present.signs();
  const HXL3_position_signs requested = requested_position(dimension, g1, g2).choose(signs);
  return requested == signs ? present : HXL3_position_code::from_signs(requested);
}
