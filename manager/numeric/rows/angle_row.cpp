/*
 * Turns constraints on directions into equations: each row writes residuals, with their
 * derivatives for rotations of the ends and for a target that may change. The sense of parallel
 * directions and the axis about which they last opened are taken in the constructors and kept, so
 * that the sense can't flip while evaluate() is repeated on moving geometry. An unsigned angle is
 * measured by itself, a signed one about an axis, and parallel directions by how far one leans
 * from the other. Where two directions define no axis of rotation, the unsigned angle borrows one,
 * while the signed angle may report failure.
 */
#include "numeric/rows/angle_row.h"

#include <cmath>
#include <numbers>

#include "foundation/parameter.h"
#include "foundation/thresholds.h"
#include "model/relations.h"
#include "nodes/body_axes.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/rows/dimension_row.h"
#include "numeric/rows/lean.h"

using std::numbers::pi;

namespace {

// Added to the target value.
double angle_offset(const HXL3_d_node& d) { return d.is_dimension(HXL3_PERPENDICULAR) ? pi / 2.0 : 0.0; }

}  // namespace

bool HXL3_shall_be_opposite(const HXL3_d_node& d, const HXL3_dir_3d& now1, const HXL3_dir_3d& now2) {
  // A sign of 0 leaves the choice to the present directions. Perpendicular ones, with a dot
  // product within the resolution of 0, count as the same sense.
  const HXL3_alignment asked = d.symmetry_sign();
  return asked ? asked == HXL3_ALIGNMENT_ANTI_ALIGN : dot(now1, now2) < -HXL3_angular_resolution();
}
bool HXL3_shall_be_opposite(const HXL3_d_node& d) {
  return HXL3_shall_be_opposite(d, d.g_node_1()->geometry->direction(), d.g_node_2()->geometry->direction());
}

HXL3_angle_row::HXL3_angle_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_pair_row(system, d, 1),
      target_(target_value(d)),
      offset_(angle_offset(d)),
      opening_(d.separation_direction(*d.g_node_1())) {}

HXL3_angle_row::HXL3_angle_row(HXL3_subdiagram& system, HXL3_d_node& d, double angle)
    : HXL3_pair_row(system, d, 1), target_(constant(angle)), offset_(0.0) {}

bool HXL3_angle_row::evaluate(HXL3_equation* equations) const {
  // Brings the target into -180 to 180 degrees; its size is the angle that two directions can
  // enclose. A target of 270 degrees becomes -90, so 90 is asked for, and if it grows to 280, 80
  // is. That is why the derivative for the target changes its sign with `asked`.
  const double asked = std::remainder(target_.value() + offset_, 2.0 * pi);  // unsigned
  HXL3_dir_3d axis;
  const double sine = normalise(cross(first_->direction, second_->direction), axis);
  // A rotation about the first direction wouldn't change the angle, so that share of the stored
  // axis is removed.
  const HXL3_vec_3d opening = opening_ - dot(opening_, first_->direction) * first_->direction;
  // The cross product of parallel directions is about 0 and gives no reliable axis. They open
  // again about the axis of last time, if there is one, so that they don't jump into another
  // plane.
  if (HXL3_is_zero_angle(sine) && !HXL3_is_zero_angle(length(opening)))
    axis = unit(opening);
  else if (sine < HXL3_singular)  // a box opens about one of its edges
    axis = HXL3_half_turn_axis(*constraint().as_d_node()->g_node_1()->set_or_self(), first_->direction);
  // atan2 stays accurate near 0 and 180 degrees, where an arc cosine of the dot product would lose
  // digits.
  equations[0].residual = std::atan2(sine, dot(first_->direction, second_->direction)) - std::abs(asked);
  equations[0].turn_apart(first_, second_, axis);
  equations[0].change(target_, asked < 0.0 ? 1.0 : -1.0);
  return true;
}

HXL3_parallel_row::HXL3_parallel_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_parallel_row(system, d, HXL3_shall_be_opposite(d)) {}

HXL3_parallel_row::HXL3_parallel_row(HXL3_subdiagram& system, HXL3_d_node& d, bool is_opposite)
    : HXL3_pair_row(system, d, 2), is_opposite_(is_opposite) {}

bool HXL3_parallel_row::evaluate(HXL3_equation* equations) const {
  // A direction has two degrees of freedom, so its lean is stated along both axes across the first
  // one, relative to the sense chosen in the constructor.
  const HXL3_lean lean(second_->direction, oriented(is_opposite_, first_->direction));
  for (int i : {0, 1}) lean.state(equations[i], first_, first_->across[i], second_);
  return true;
}

bool HXL3_side_by_side_row::states(const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *d.g_node_1()->geometry, &g2 = *d.g_node_2()->geometry;
  const auto is_long = [](const HXL3_g_node* end) { return end->has_type(HXL3_axial_kinds); };
  const bool touch_along = d.is_dimension(HXL3_TANGENT) && is_long(d.g_node_1()) && is_long(d.g_node_2());
  // Coincident axes are excluded: without an offset there is no plane in which they could lean
  // towards each other.
  return (d.is_dimension(HXL3_DISTANCE) || touch_along) && g1.has_axis() && g2.has_axis() &&
         !HXL3_are_held_parallel(d) && HXL3_directions_parallel(g1, g2) &&
         length(HXL3_offset_between_axes(g1, g2)) > HXL3_linear_resolution();
}

HXL3_side_by_side_row::HXL3_side_by_side_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_pair_row(system, d, 1), is_opposite_(HXL3_shall_be_opposite(d)) {}

bool HXL3_side_by_side_row::evaluate(HXL3_equation* equations) const {
  const HXL3_dir_3d& axis = first_->direction;
  // Here and for coincident axes below, the equation is left as it was passed, and the row still
  // reports success.
  if (!parallel(axis, second_->direction)) return true;
  const HXL3_vec_3d way = second_->point - first_->point, across = way - dot(way, axis) * axis;
  if (length(across) == 0.0) return true;
  // The lean counts along the line between the axes, that is, in their common plane. A lean out of
  // that plane makes them skew, and this row leaves it free.
  HXL3_lean(second_->direction, oriented(is_opposite_, axis))
      .state(equations[0], first_, unit(across), second_);
  return true;
}

HXL3_planar_angle_row::HXL3_planar_angle_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& axis,
                                             bool lie_across)
    : HXL3_pair_row(system, d, lie_across ? 3 : 1),
      axis_(end(axis)),
      target_(target_value(d)),
      offset_(angle_offset(d)),
      is_axis_reversed_(HXL3_directions_opposed(*axis.geometry, *d.angle_axis()->geometry)) {}

bool HXL3_planar_angle_row::evaluate(HXL3_equation* equations) const {
  const HXL3_dir_3d &from = first_->direction, &to = second_->direction;
  // Parallel geometry may point against the axis of the dimension. Reversing it keeps the sign of
  // the target valid.
  const HXL3_dir_3d axis = oriented(is_axis_reversed_, axis_->direction);
  const HXL3_vec_3d normal = cross(from, to);
  const double sine = dot(normal, axis), cosine = dot(from, to);
  // This is 1 if both ends are perpendicular to the axis, and less otherwise. The derivatives are
  // divided by it.
  const double size = sine * sine + cosine * cosine;
  if (size < HXL3_singular * HXL3_singular) return false;  // one of them is the axis

  const double target = target_.value() + offset_;
  equations[0].change(target_, -1.0);
  const double whole_sine = std::copysign(length(normal), sine);
  // Near 0 and 180 degrees the normal vanishes and can't serve as an axis of rotation, so such
  // targets are measured about the given axis.
  if (equation_count() == 1 && !HXL3_is_zero_angle(std::sin(target)) &&
      std::abs(whole_sine) > HXL3_negligible) {
    // If the ends aren't perpendicular to the axis, the angle between them counts, as in
    // HXL3_d_node::measure. The axis only determines its sign.
    equations[0].residual = std::remainder(std::atan2(whole_sine, cosine) - target, 2.0 * pi);
    // Dividing by the signed sine gives a unit vector that is reversed for negative angles, so
    // that turning about it increases the signed angle.
    equations[0].turn_apart(first_, second_, normal / whole_sine);
    return true;
  }
  // The derivative of atan2(s, c) is (c ds - s dc) / (s² + c²). The last two arguments are the
  // gradients of sine and cosine with respect to d; the cross product with d converts them to the
  // effect of a rotation.
  const auto turn = [&](const HXL3_row_end& end, const HXL3_dir_3d& d, const HXL3_vec_3d& sine_change,
                        const HXL3_vec_3d& cosine_change) {
    equations[0].turn(end, cross(d, cosine * sine_change - sine * cosine_change) / size);
  };
  turn(first_, from, cross(to, axis), to);
  turn(second_, to, cross(axis, from), from);
  turn(axis_, axis, normal, {});
  // Goes the shorter way round: from 170 degrees to a target of -170 the difference is 340, which
  // becomes -20.
  equations[0].residual = std::remainder(std::atan2(sine, cosine) - target, 2.0 * pi);
  if (equation_count() == 1) return true;
  const auto lie_across = [&](HXL3_equation& equation, const HXL3_row_end& end) {
    equation.residual = dot(end->direction, axis);
    equation.turn_apart(axis_, end, cross(end->direction, axis));
  };
  lie_across(equations[1], first_);
  lie_across(equations[2], second_);
  return true;
}
