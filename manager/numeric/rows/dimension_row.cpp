/*
 * States distances, coincidences and concentric positions of centres, axes and planes as residuals
 * with derivatives. The constructors settle what must not change during the solution: how a
 * distance is measured, on which side the ends lie, whose frame is used and how many equations
 * there are. evaluate() then reads the present positions and radii. Distances are single equations
 * along the direction of measuring; coincidences use coordinates in a frame, because a distance of
 * 0 has no derivative. In those frames the two axes across come before the direction, so that
 * taking fewer coordinates leaves sliding along the axis free.
 */
#include "numeric/rows/dimension_row.h"

#include <algorithm>
#include <cmath>

#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/rows/angle_row.h"
#include "numeric/rows/lean.h"
#include "values/offset_surface.h"

using kind = HXL3_g_node_type;

// --- Distances ---

bool HXL3_are_held_parallel(const HXL3_d_node& d) {
  const HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
  if (d.implies_parallel()) return true;
  if (!g1.geometry->has_axis() || !g2.geometry->has_axis()) return false;
  // Looks for a parallel constraint directly between the two ends and in the same list as d. Axes
  // that are parallel by way of a third element aren't found.
  for (const HXL3_h_node& half : g1.h_nodes)
    if (half.partner()->owner() == &g2 && half.d_node().is_dimension(HXL3_PARALLEL) &&
        half.d_node().list() == d.list())
      return true;
  return false;
}

// The side depends on how the distance is measured, so measured_ has to stay declared before
// side_: members are initialised in the order of their declaration.
HXL3_dimension_row::HXL3_dimension_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_pair_row(system, d, 1),
      measured_(how_measured(d)),
      side_(measured_ == measured::across_axes
                ? d.alignment_code().end1
                : d.side_of_other_end(*(d.g_node_2()->geometry->is_plane() ? d.g_node_2() : d.g_node_1()))),
      separation_direction_(d.separation_direction(*d.g_node_1())),
      target_(target_distance(d)),
      sign_(d.variable_link                 ? 0.0
            : target_value(d).value() < 0.0 ? -1.0
                                            : 1.0) {}

HXL3_dimension_row::measured HXL3_dimension_row::how_measured(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  // The order of these tests matters. A plane takes precedence over an axis and an axis over a
  // point, and of two planes the second is used, which the choice of side_ in the constructor
  // matches.
  if (g2.is_plane()) return measured::from_second_plane;
  if (g1.is_plane()) return measured::from_first_plane;
  if (g1.has_axis() && g2.has_axis() && !HXL3_are_held_parallel(d)) return measured::across_axes;
  if (g1.has_axis()) return measured::from_first_axis;
  return g2.has_axis() ? measured::from_second_axis : measured::between_points;
}

// What measure() hands to evaluate(). With has_side the distance is signed; the cases without a
// side clear it.
struct HXL3_dimension_row::separation {
  HXL3_separation second_from_first;
  HXL3_vec_3d at;  // the point where it is measured
  bool has_side = true;
};

HXL3_dimension_row::separation HXL3_dimension_row::measure() const {
  const HXL3_vec_3d &point1 = first_->point, &point2 = second_->point;
  const HXL3_dir_3d &direction1 = first_->direction, &direction2 = second_->direction;
  // Signed distance of the second point from the plane through the first one, positive on the side
  // of the normal.
  const auto ahead_of_first = [&](const HXL3_dir_3d& normal) {
    return HXL3_separation_from(HXL3_pla_3d(point1, normal), point2);
  };
  switch (measured_) {
    // The normal is turned so that the distance is positive while the ends keep their side. With a
    // point at height 5 above the second plane, side_ is 1 and the normal points down; from the
    // point to the plane that gives 5. Below the plane it would become negative.
    case measured::from_second_plane: return {ahead_of_first(oriented(side_ > 0, direction2)), point1};
    case measured::from_first_plane: return {ahead_of_first(oriented(side_ < 0, direction1)), point2};
    case measured::across_axes:
      if (!parallel(direction1, direction2)) {
        HXL3_vec_3d on_first, on_second;
        // The closest points supply the place where the force acts. The distance itself is the
        // offset along the common normal, which is the same for any two points of the axes.
        HXL3_ray_3d(point1, direction1).closest_points(on_first, on_second, {point2, direction2});
        const HXL3_dir_3d across = unit(cross(direction1, direction2));
        // Axes that were parallel have no side yet, and get the one where they are.
        const bool is_behind = side_ != 0 ? side_ > 0 : dot(on_second - on_first, across) < 0.0;
        return {ahead_of_first(oriented(is_behind, across)), on_second};
      }
      [[fallthrough]];
    // Parallel axes arrive here, too, since they have no common normal of their own. The distance
    // of the second point from the first axis is then that of the axes.
    case measured::from_first_axis:
      return {HXL3_separation_from(HXL3_ray_3d(point1, direction1), point2, separation_direction_), point2,
              false};
    case measured::from_second_axis:
      // The ray runs through the first point in the direction of the second axis. The distance is
      // the same as from the axis itself, but it still leads from the first end to the second, as
      // push_apart requires.
      return {HXL3_separation_from(HXL3_ray_3d(point1, direction2), point2, separation_direction_), point1,
              false};
    case measured::between_points: break;
  }
  return {HXL3_separation_from(point1, point2, separation_direction_), point2, false};
}

bool HXL3_dimension_row::evaluate(HXL3_equation* equations) const {
  const auto [now, at, has_side] = measure();
  equations[0].push_apart(first_, second_, at, now.away);
  // A signed distance keeps the sign of its target. Otherwise sign_ is applied, or the present
  // sign if a variable may change it. A value of -5 at a distance of 3 gives 3 - 5 = -2. If a
  // radius brings the target to -2 while sign_ is 1, the residual is 3 + 2 = 5, which moving the
  // ends can't remove.
  const double sign = has_side ? 1.0 : sign_ != 0.0 ? sign_ : target_.value() < 0.0 ? -1.0 : 1.0;
  equations[0].residual = now.distance - sign * target_.value();
  target_.change(equations[0], -sign);
  return true;
}

HXL3_point_distance_row::HXL3_point_distance_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_pair_row(system, d, 1),
      separation_direction_(d.separation_direction(*d.g_node_1())),
      target_(std::abs(target_value(d).value())) {}

bool HXL3_point_distance_row::evaluate(HXL3_equation* equations) const {
  const HXL3_separation now = HXL3_separation_from(first_->point, second_->point, separation_direction_);
  equations[0].residual = now.distance - target_;
  // The target is constant, so there is no derivative for it.
  equations[0].push_apart(first_, second_, second_->point, now.away);
  return true;
}

// --- What lies together ---

namespace {

bool have_axis(const HXL3_d_node& d) {
  return d.g_node_1()->geometry->has_axis() || d.g_node_2()->geometry->has_axis();
}

// Coincident axes can slide along each other; circles can't.
int coordinate_count(const HXL3_d_node& d) {
  const bool are_circles = d.g_node_1()->type == kind::circle && d.g_node_2()->type == kind::circle;
  // No more coordinates than degrees of freedom are stated, as further ones would be redundant.
  return std::min(d.dof(), have_axis(d) && !are_circles ? 2 : 3);
}

// With an equation for the radii, if one of them can change.
int coincidence_count(const HXL3_d_node& d) {
  const bool can_change = d.g_node_1()->radius_free() || d.g_node_2()->radius_free();
  // With a dof() of 4 and no axis, three equations are coordinates and the fourth is left for the
  // radii. evaluate() recognises this by comparing both counts.
  return can_change ? d.dof() : coordinate_count(d);
}

// The end whose frame is used: one with an axis, if there is any.
HXL3_g_node& frame_end(const HXL3_d_node& d) {
  // The second end is used if it alone has an axis; the coordinates across an axis would mean
  // nothing in the frame of a point.
  return have_axis(d) && !d.g_node_1()->geometry->has_axis() ? *d.g_node_2() : *d.g_node_1();
}

}  // namespace

HXL3_coincidence_row::HXL3_coincidence_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_matrix_row(system, d, coincidence_count(d)),
      coordinates_(coordinate_count(d)),
      frame_(end(frame_end(d))),
      other_(end(*d.other_end(&frame_end(d)))),
      radius_(radius(frame_)),
      other_radius_(radius(other_)) {}

bool HXL3_coincidence_row::evaluate(HXL3_equation* equations) const {
  const HXL3_dir_3d* axes[] = {&frame_->across[0], &frame_->across[1], &frame_->direction};
  for (int i = 0; i < coordinates_; ++i) {
    equations[i].residual = dot(other_->point - frame_->point, *axes[i]);
    equations[i].push_apart(frame_, other_, other_->point, *axes[i]);
  }
  if (coordinates_ == equation_count()) return true;
  // The equation for the radii follows directly after the coordinates.
  HXL3_equation& radii = equations[coordinates_];
  radii.residual = other_radius_.value() - radius_.value();
  radii.change(other_radius_, 1.0);
  radii.change(radius_, -1.0);
  return true;
}

namespace {

bool has_declared_axis(const HXL3_g_node& g) {
  return g.geometry->has_axis() || HXL3_has_evaluated_axis(*g.geometry);
}

// Then both open in the same direction.
bool are_same_cone(const HXL3_d_node& d) {
  return d.is_dimension(HXL3_COINCIDENT) && d.g_node_1()->geometry->declared_kind() == kind::cone;
}

// A common axis leaves the ends free to slide along it, and a point has no direction.
int axis_equation_count(const HXL3_d_node& d) {
  const bool is_same_place = d.is_dimension(HXL3_COINCIDENT);
  const bool have_directions = has_declared_axis(*d.g_node_1()) && has_declared_axis(*d.g_node_2());
  const bool are_ellipses = d.g_node_1()->geometry->declared_kind() == kind::ellipse;
  // Two coincident ellipses take 3 coordinates, 2 equations for the direction and 1 for the
  // rotation about it: 6 in all. Concentric cones with directions take 2 + 2 = 4.
  return (is_same_place ? 3 : 2) + (have_directions ? 2 : 0) + (is_same_place && are_ellipses ? 1 : 0);
}

HXL3_g_node& axis_end(const HXL3_d_node& d) {
  return has_declared_axis(*d.g_node_1()) ? *d.g_node_1() : *d.g_node_2();
}

}  // namespace

HXL3_axis_coincidence_row::HXL3_axis_coincidence_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_matrix_row(system, d, axis_equation_count(d)),
      coordinates_(d.is_dimension(HXL3_COINCIDENT) ? 3 : 2),
      frame_(end(axis_end(d))),
      other_(end(*d.other_end(&axis_end(d)))),
      is_opposite_(!are_same_cone(d) && HXL3_shall_be_opposite(d)) {}

bool HXL3_axis_coincidence_row::evaluate(HXL3_equation* equations) const {
  // Equal cones may be given by different circles.
  const HXL3_vec_3d centre = other_->apex_or_centre(), offset = centre - frame_->apex_or_centre();
  const HXL3_dir_3d* axes[] = {&frame_->across[0], &frame_->across[1], &frame_->direction};
  for (int i = 0; i < coordinates_; ++i) {
    equations[i].residual = dot(offset, *axes[i]);
    equations[i].push_apart(frame_, other_, centre, *axes[i]);
  }
  HXL3_equation* directions = equations + coordinates_;
  const int direction_count = equation_count() - coordinates_;
  // The sense was chosen in the constructor. If an end has no direction, the count below is 0 and
  // the lean isn't stated.
  const HXL3_lean lean(other_->direction, oriented(is_opposite_, frame_->direction));
  for (int i = 0; i < std::min(direction_count, 2); ++i)
    lean.state(directions[i], frame_, frame_->across[i], other_);
  if (direction_count == 3) {
    // Aligns the ellipses within their plane: the first axis of one has to be perpendicular to the
    // second axis of the other. Half a turn satisfies this as well, and gives the same ellipse.
    directions[2].residual = dot(frame_->across[0], other_->across[1]);
    directions[2].turn_apart(frame_, other_, cross(other_->across[1], frame_->across[0]));
  }
  return true;
}

HXL3_section_row::HXL3_section_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& circle,
                                   HXL3_g_node& sphere)
    : HXL3_matrix_row(system, d, 1),
      circle_(end(circle)),
      sphere_(end(sphere)),
      circle_radius_(radius(circle_)),
      sphere_radius_(radius(sphere_)) {}

bool HXL3_section_row::evaluate(HXL3_equation* equations) const {
  const HXL3_vec_3d offset = circle_->point - sphere_->point;
  // Distance from the centre of the sphere to the circle, by Pythagoras: with the centres 3 apart
  // and a circle of radius 4 it is 5, which the radius of the sphere has to match. This presumes
  // that the sphere's centre lies on the axis of the circle, which this single equation doesn't
  // ensure.
  const double reach = std::hypot(length(offset), circle_radius_.value());
  // The derivatives are divided by the reach.
  if (reach == 0.0) return false;
  equations[0].residual = reach - sphere_radius_.value();
  // Not a unit vector: in the example its length is 3/5, and the derivative for the circle's
  // radius is 4/5. With both centres in one place it vanishes, and the radii alone determine the
  // residual.
  equations[0].push_apart(sphere_, circle_, circle_->point, offset / reach);
  equations[0].change(circle_radius_, circle_radius_.value() / reach);
  equations[0].change(sphere_radius_, -1.0);
  return true;
}

HXL3_sweep_coincidence_row::HXL3_sweep_coincidence_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_pair_row(system, d, 3) {}

bool HXL3_sweep_coincidence_row::evaluate(HXL3_equation* equations) const {
  // The offset along the sweep direction isn't compared, so the starting points may differ by a
  // slide along it.
  for (int i : {0, 1}) {
    equations[i].residual = dot(second_->point - first_->point, first_->across[i]);
    equations[i].push_apart(first_, second_, second_->point, first_->across[i]);
  }
  // The second axes across may not lean towards the first one, which excludes a rotation about the
  // sweep direction. Unlike a product that is 0 for both senses, the lean is taken from the second
  // axis in its own sense.
  HXL3_lean(second_->across[1], first_->across[1]).state(equations[2], first_, first_->across[0], second_);
  return true;
}
