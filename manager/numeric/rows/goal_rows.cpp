/*
 * Measures how far bodies are from where a goal wants them, and states the derivatives as forces
 * or torques. Constructors take the ends and note what is to be kept from the start; evaluate then
 * reads the present places through these ends. Goals that compare vectors have one equation for
 * each axis, the others a single one along the direction of the distance. None passes a constraint
 * to the base class, which makes them goals unless HXL3_held_row says otherwise.
 */
#include "numeric/rows/goal_rows.h"

#include <array>
#include <cmath>

#include "values/cir_3d.h"

namespace {

const std::array<HXL3_dir_3d, 3> world_axes{HXL3_dir_3d::x_axis(), HXL3_dir_3d::y_axis(),
                                            HXL3_dir_3d::z_axis()};

}  // namespace

HXL3_point_goal_row::HXL3_point_goal_row(HXL3_subdiagram& system, HXL3_g_node& body, const HXL3_vec_3d& point,
                                         const HXL3_vec_3d& to, double weight)
    : HXL3_matrix_row(system, 3),
      body_(end(body)),
      point_(point),
      to_(to),
      weight_(weight),
      axes_(world_axes) {}

// Only the two axes across the ray are compared, so the point may slide along it freely. The third
// axis isn't set, and the two equations never reach it.
HXL3_point_goal_row::HXL3_point_goal_row(HXL3_subdiagram& system, HXL3_g_node& body, const HXL3_vec_3d& point,
                                         const HXL3_ray_3d& to)
    : HXL3_matrix_row(system, 2), body_(end(body)), point_(point), to_(to.point) {
  complete_frame(to.direction, axes_[0], axes_[1]);
}

bool HXL3_point_goal_row::evaluate(HXL3_equation* equations) const {
  const HXL3_vec_3d now = body_.body().move_point(point_);
  for (int i = 0; i < equation_count(); ++i) {
    // The weight scales residual and derivative alike: with weight 2 and a point 3 too far along
    // x, the residual is 6 and the force (2, 0, 0).
    const HXL3_vec_3d force = weight_ * axes_[i];
    equations[i].residual = dot(now - to_, force);
    equations[i].push(body_, now, force);
  }
  return true;
}

bool HXL3_arrow_goal_row::evaluate(HXL3_equation* equations) const {
  const HXL3_vec_3d now = body_.body().turn_vector(arrow_);
  for (int i = 0; i < 3; ++i) {
    equations[i].residual = dot(now - to_, world_axes[i]);
    // A small rotation w changes the vector by w × now. Its component along an axis is w · (now ×
    // axis), which gives this torque.
    equations[i].turn(body_, cross(now, world_axes[i]));
  }
  return true;
}

bool HXL3_offset_goal_row::evaluate(HXL3_equation* equations) const {
  const HXL3_vec_3d change = to_->point - from_->point - offset_;
  for (int i = 0; i < 3; ++i) {
    const HXL3_vec_3d force = weight_ * world_axes[i];
    equations[i].residual = dot(change, force);
    // Each force acts at its own point, so push_apart doesn't fit: the offset is held in world
    // axes, and turning both ends as one changes it.
    equations[i].push(to_, to_->point, force);
    equations[i].push(from_, from_->point, -force);
  }
  return true;
}

HXL3_clearance_goal_row::HXL3_clearance_goal_row(HXL3_subdiagram& system, HXL3_g_node& line,
                                                 HXL3_g_node& point, double weight)
    : HXL3_matrix_row(system, 1), line_(end(line)), point_(end(point)), weight_(weight) {
  // Stored in the frame of the line, so the wanted side turns with the line.
  const HXL3_vec_3d offset = point_->point - line_->point;
  for (int i = 0; i < 2; ++i) offset_[i] = dot(offset, line_->across[i]);
}

bool HXL3_clearance_goal_row::evaluate(HXL3_equation* equations) const {
  const double clearance = std::hypot(offset_[0], offset_[1]);
  // With offsets 3 and 4 the clearance is 5 and the direction (0.6, 0.8). A point at (3, 5) gives
  // 5.8 - 5 = 0.8, but one at (-3, -4) gives -10, so the opposite side doesn't count as reached.
  const HXL3_vec_3d away = (offset_[0] * line_->across[0] + offset_[1] * line_->across[1]) / clearance;
  equations[0].residual = weight_ * (dot(point_->point - line_->point, away) - clearance);
  equations[0].push_apart(line_, point_, point_->point, weight_ * away);
  return true;
}

// The nearest point slides along the curve when that moves, but to first order this doesn't change the
// distance.
bool HXL3_curve_to_ray_row::evaluate(HXL3_equation* equations) const {
  const HXL3_ray_3d axis(curve_->point, curve_->direction);
  HXL3_vec_3d place = axis.point, on_ray;
  if (curve_->kind() == HXL3_g_node_type::circle)
    place = HXL3_cir_3d(axis, curve_->radius).closest_to_line(ray_);
  else
    axis.closest_points(place, on_ray, ray_);
  HXL3_dir_3d away;
  // The residual is the distance from the place to its projection on the ray, for lines and
  // circles alike.
  equations[0].residual = normalise(place - ray_.project(place), away);
  equations[0].push(curve_, place, away);
  return true;
}
