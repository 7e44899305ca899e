#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/thresholds.h"
#include "model/dimension_help_points.h"
#include "model/dimension_value.h"
#include "model/geometry.h"
#include "model/relations.h"
#include "values/closest_pair.h"

// How two geometries lie that are measured at their boundaries: side by side, one in the other, or cutting
// each other. It tells how their radii enter the distance.

namespace {

struct measured_end {
  bool is_to_centre;
  HXL3_vec_3d point;   // at the boundary, or the centre
  HXL3_vec_3d centre;  // the place on the axis or the centre next to it
};

// 1 outwards, 2 inwards along the direction; 0 for an end that has no boundary.
int side_along(const HXL3_geometry& g, const measured_end& end, const HXL3_dir_3d& direction) {
  const double tolerance = HXL3_linear_resolution();
  if (!end.is_to_centre) return dot(end.point - end.centre, direction) < -tolerance ? 2 : 1;
  if (g.is_plane()) return dot(g.direction(), direction) < -tolerance ? 2 : 1;
  return 0;
}

// Of boundaries that touch, by how much of one is within the other. Two of one size touch side by side, but
// surfaces may also be drawn on each other, as those of a pin and its hole.
std::int8_t overlap_code(double centre_distance, double radius1, double radius2, bool are_surfaces) {
  const double reach = centre_distance + HXL3_linear_resolution();
  const bool first_is_larger = radius1 > radius2 - HXL3_linear_resolution();
  if (reach > radius1 + radius2) return 1;
  const bool lie_on_each_other = are_surfaces && HXL3_is_zero_length(centre_distance);
  if ((reach > radius1 && reach > radius2) || (HXL3_equal_lengths(radius1, radius2) && !lie_on_each_other))
    return 2;
  if (reach > std::abs(radius1 - radius2)) return first_is_larger ? 3 : 4;
  return first_is_larger ? 5 : 6;
}

// While a plane isn't parallel yet to what it has a distance from, it runs through it somewhere, and axes
// that are nearly parallel, or will be, pass each other far off. What counts is how things lie where they
// are.
class seen_from_here {
 public:
  seen_from_here(const HXL3_geometry& g1, const HXL3_geometry& g2) : g1_(g1), g2_(g2) {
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

  // Where the two are nearest across their axes: side by side, one in the other, or where they cut each
  // other.
  void place(bool to_centre1, bool to_centre2, HXL3_help_point& place1, HXL3_help_point& place2) const {
    // A plane has its point anywhere, and of two axes none tells before the other.
    const HXL3_vec_3d here = g1_.is_plane()   ? g2_.position()
                             : g2_.is_plane() ? g1_.position()
                                              : 0.5 * (g1_.position() + g2_.position());
    const HXL3_vec_3d centre1 = g1_.closest_point_to(here, true), centre2 = g2_.closest_point_to(here, true);
    const HXL3_dir_3d across = unit_or(centre2 - centre1, unit(across_));
    const double apart = distance(centre1, centre2), r1 = to_centre1 ? 0.0 : g1_.radius_or_none(),
                 r2 = to_centre2 ? 0.0 : g2_.radius_or_none();
    if (apart < r1 + r2 && apart > std::abs(r1 - r2)) {
      const double ahead = (apart * apart + r1 * r1 - r2 * r2) / (2.0 * apart);
      const HXL3_dir_3d aside = unit(cross((g1_.is_plane() ? g2_ : g1_).direction(), across));
      const HXL3_vec_3d cut = centre1 + ahead * across + std::sqrt(r1 * r1 - ahead * ahead) * aside;
      place1.set_point(cut);
      place2.set_point(cut);
      return;
    }
    const bool holds_first = apart < r2 - r1, holds_second = apart < r1 - r2;
    place1.set_point(centre1 + (holds_first ? -r1 : r1) * across);
    place2.set_point(centre2 + (holds_second ? r2 : -r2) * across);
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
  const seen_from_here pair(g1, g2);
  const bool is_kept = dimension.help_status(g1) == HXL3_DIM_TO_HELP_POINT ||
                       dimension.help_status(g2) == HXL3_DIM_TO_HELP_POINT;
  HXL3_dimension_place_help_points(dimension, g1, g2, {}, place1, place2);
  const bool does_hold = HXL3_equal_lengths(distance(place1.point(), place2.point()), dimension.value());
  if (pair && !is_kept && !does_hold) pair.place(centre1, centre2, place1, place2);
  // Rims that lean have further places with the same tangent, on far sides of them.
  const bool are_leaning_rims = g1.solving_kind() == HXL3_g_node_type::circle &&
                                g2.solving_kind() == g1.solving_kind() && !HXL3_directions_parallel(g1, g2);
  if (are_leaning_rims && !dimension.keeps_places && !does_hold)
    HXL3_find_closest_pair(HXL3_new_geo_3d(g1, centre1), HXL3_new_geo_3d(g2, centre2)).place(place1, place2);
  const auto measured = [](const HXL3_geometry& g, const HXL3_help_point& place, bool to_centre) {
    const HXL3_vec_3d point = place.point();
    return measured_end{to_centre, point, g.has_radius() ? g.closest_point_to(point, true) : point};
  };
  const measured_end end1 = measured(g1, place1, centre1), end2 = measured(g2, place2, centre2);

  const HXL3_vec_3d gap = end1.point - end2.point, between_centres = end1.centre - end2.centre;
  const double tolerance = HXL3_linear_resolution();
  const auto is_ball = [](const HXL3_geometry& g) { return g.solving_kind() == HXL3_g_node_type::sphere; };
  // Of one size, they would be one if they touched from inside.
  const bool are_equal_balls = dimension.type() == HXL3_TANGENT && is_ball(g1) && is_ball(g2) &&
                               HXL3_equal_lengths(g1.radius(), g2.radius());
  if (length(gap) <= tolerance || are_equal_balls) {
    if ((centre1 && g1.has_radius()) || (centre2 && g2.has_radius()))  // only one radius counts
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

// --- As the dimension asks for it ---

namespace {

int sign_of(HXL3_half_space side) {
  return side == HXL3_HALF_SPACE_POSITIVE ? 1 : side == HXL3_HALF_SPACE_NEGATIVE ? -1 : 0;
}
int sign_of(HXL3_surface_orientation facing) {
  return facing == HXL3_SURFACE_ORIENTATION_ALIGN        ? 1
         : facing == HXL3_SURFACE_ORIENTATION_ANTI_ALIGN ? -1
                                                         : 0;
}

// What is asked for: the distance, on which side of an end the other one lies, and whether their surfaces
// face the same way there.
class asked_position {
 public:
  asked_position(const HXL3_dimension_data& dimension, const HXL3_geometry& g1, const HXL3_geometry& g2)
      : value_(dimension.value()),
        radius1_(dimension.is_to_centre(g1) ? 0.0 : g1.radius_or_none()),
        radius2_(dimension.is_to_centre(g2) ? 0.0 : g2.radius_or_none()),
        side1_(sign_of(dimension.half_space(g1))),
        side2_(sign_of(dimension.half_space(g2))),
        facing_(sign_of(dimension.surface_orientation())),
        is_on_plane_side_((g1.is_plane() && side1_ != 0) || (g2.is_plane() && side2_ != 0)),
        is_to_kept_place_(keeps_side(dimension, g1) || keeps_side(dimension, g2)),
        is_evaluated_(g1.n_parameters() > 0 || g2.n_parameters() > 0),
        is_around_first_(side2_ < 0 && radius2_ > 0.0 && !g1.is_plane()),
        is_around_second_(side1_ < 0 && radius1_ > 0.0 && !g2.is_plane()),
        can_hold_first_(can_hold(g2, g1)),
        can_hold_second_(can_hold(g1, g2)),
        is_rim1_(g1.solving_kind() == HXL3_g_node_type::circle),
        is_rim2_(g2.solving_kind() == HXL3_g_node_type::circle) {}

  // Of the positions that are possible the one nearest to the present. It turns one end or both around: an
  // end without a boundary has no sign to turn. The rim of a circle may lie to any side of its centre, so it
  // turns before the other end does.
  HXL3_position_signs choose(const HXL3_position_signs& present) const {
    std::array<std::pair<int, int>, 4> turns{{{1, 1}, {-1, -1}, {-1, 1}, {1, -1}}};
    if (is_rim1_ != is_rim2_) std::swap(turns[1], turns[is_rim1_ ? 2 : 3]);
    for (const auto& [turn1, turn2] : turns) {
      HXL3_position_signs signs{turn1 * present.end1, turn2 * present.end2};
      // On a side of a plane, a centre that lies behind it has a negative distance. Where one centre is in
      // the other, the radius around both may still grow, but not shrink: what is nearest would be on the far
      // side.
      signs.third = is_on_plane_side_ || between_centres(signs) > HXL3_linear_resolution() ? 1 : -1;
      if (is_asked(signs) && is_reached(signs)) return signs;
    }
    // What lies within has no room there: so the radius around it has to grow.
    if (is_around_second_) return {std::abs(present.end1), std::abs(present.end2), -1};
    if (is_around_first_) return {-std::abs(present.end1), -std::abs(present.end2), -1};
    return present;
  }

 private:
  double between_centres(const HXL3_position_signs& signs) const {
    return value_ - signs.end1 * radius1_ + signs.end2 * radius2_;
  }

  bool is_asked(const HXL3_position_signs& signs) const {
    return signs.end1 * side1_ <= 0 && signs.end2 * side2_ >= 0 && signs.end1 * signs.end2 * facing_ >= 0;
  }

  // A place on a curve or surface has no opposite.
  static bool keeps_side(const HXL3_dimension_data& dimension, const HXL3_geometry& g) {
    return g.has_radius() && dimension.help_status(g) == HXL3_DIM_TO_HELP_POINT;
  }

  // Whether the round geometry can lie around all of the other.
  static bool can_hold(const HXL3_geometry& round, const HXL3_geometry& other) {
    const HXL3_g_node_type core = other.centre_kind();
    if (round.centre_kind() != HXL3_g_node_type::line || core != HXL3_g_node_type::line)
      return core == HXL3_g_node_type::point;
    return HXL3_direction_sine(round, other) < HXL3_noticeable;
  }

  // How far the boundaries are apart when the centres are so.
  double gap_at(double centres) const {
    if (side1_ != 0 || side2_ != 0 || facing_ != 0)  // it may end on the far side of what cuts the other
      return std::min(std::abs(centres - radius1_ - radius2_),
                      std::abs(centres - std::abs(radius1_ - radius2_)));
    const double beside = centres - radius1_ - radius2_;
    const double within_second = can_hold_first_ ? radius2_ - radius1_ - centres : 0.0;
    const double within_first = can_hold_second_ ? radius1_ - radius2_ - centres : 0.0;
    return std::max({beside, within_first, within_second, 0.0});
  }

  // Boundaries are measured where they are nearest to each other.
  bool is_reached(const HXL3_position_signs& signs) const {
    if (is_to_kept_place_) return true;
    // Two of one size are as near to each other on either side. They are measured where both face outwards.
    if (signs.end1 < 0 && signs.end2 < 0 && HXL3_equal_lengths(radius1_, radius2_)) return false;
    const double centres = std::abs(between_centres(signs));
    if (is_evaluated_ && HXL3_is_zero_length(centres)) return false;  // its surface runs through the axis
    return gap_at(centres) > value_ - HXL3_linear_resolution();
  }

  double value_;
  double radius1_, radius2_;    // of the boundaries at which it is measured
  int side1_, side2_, facing_;  // 1 or -1, or 0 when it isn't asked for
  bool is_on_plane_side_;
  bool is_to_kept_place_;
  bool is_evaluated_;                        // one of the two
  bool is_around_first_, is_around_second_;  // the other one, as it is asked for
  bool can_hold_first_, can_hold_second_;
  bool is_rim1_, is_rim2_;
};

// Anywhere on its rim, so that its radius doesn't lie along the distance.
bool meets_rim(const HXL3_geometry& circle, const HXL3_geometry& other) {
  return circle.solving_kind() == HXL3_g_node_type::circle && other.n_parameters() > 0;
}

}  // namespace

HXL3_position_code HXL3_dimension_asked_position(const HXL3_dimension_data& dimension,
                                                 const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                 HXL3_position_code present) {
  if (present.is_unspecified() || dimension.type() != HXL3_DISTANCE || dimension.value() < 0.0)
    return present;
  if (meets_rim(g1, g2) || meets_rim(g2, g1)) return present;
  const HXL3_position_signs signs = present.signs();
  const HXL3_position_signs asked = asked_position(dimension, g1, g2).choose(signs);
  return asked == signs ? present : HXL3_position_code::from_signs(asked);
}
