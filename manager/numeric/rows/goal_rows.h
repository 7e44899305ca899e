#pragma once

#include <array>

#include "numeric/rows/matrix_row.h"
#include "values/ray_3d.h"

// Goals, such as the place of the hand in a drag. Bodies come as near to them as the constraints allow.

// A point of a body to a point or ray in space, both at the start.
class HXL3_point_goal_row : public HXL3_matrix_row {
 public:
  HXL3_point_goal_row(HXL3_subdiagram& system, HXL3_g_node& body, const HXL3_vec_3d& point,
                      const HXL3_vec_3d& to, double weight = 1.0);
  HXL3_point_goal_row(HXL3_subdiagram& system, HXL3_g_node& body, const HXL3_vec_3d& point,
                      const HXL3_ray_3d& to);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end body_;
  const HXL3_vec_3d point_, to_;
  const double weight_ = 1.0;
  std::array<HXL3_dir_3d, 3> axes_;  // along which they are compared
};

// A vector that turns with the body to another vector. The longer it is, the more the rotation counts.
class HXL3_arrow_goal_row : public HXL3_matrix_row {
 public:
  HXL3_arrow_goal_row(HXL3_subdiagram& system, HXL3_g_node& body, const HXL3_vec_3d& arrow,
                      const HXL3_vec_3d& to)
      : HXL3_matrix_row(system, 3), body_(end(body)), arrow_(arrow), to_(to) {}
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end body_;
  const HXL3_vec_3d arrow_, to_;
};

// The offset between two points or centres, as at the start.
class HXL3_offset_goal_row : public HXL3_matrix_row {
 public:
  HXL3_offset_goal_row(HXL3_subdiagram& system, HXL3_g_node& from, HXL3_g_node& to, double weight)
      : HXL3_matrix_row(system, 3),
        from_(end(from)),
        to_(end(to)),
        offset_(to_->point - from_->point),
        weight_(weight) {}
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end from_, to_;
  const HXL3_vec_3d offset_;
  const double weight_;
};

// The distance of a point or centre from a line, as at the start, and on the same side of it.
class HXL3_clearance_goal_row : public HXL3_matrix_row {
 public:
  HXL3_clearance_goal_row(HXL3_subdiagram& system, HXL3_g_node& line, HXL3_g_node& point, double weight);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end line_, point_;
  std::array<double, 2> offset_;  // across the line, in its frame
  const double weight_;
};

// The point of a line or circle that is nearest to a ray.
class HXL3_curve_to_ray_row final : public HXL3_matrix_row {
 public:
  HXL3_curve_to_ray_row(HXL3_subdiagram& system, HXL3_g_node& curve, const HXL3_ray_3d& ray)
      : HXL3_matrix_row(system, 1), curve_(end(curve)), ray_(ray) {}
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end curve_;
  const HXL3_ray_3d ray_;
};

// A goal that is already reached, and has to stay so.
template <typename Goal>
class HXL3_held_row final : public Goal {
 public:
  using Goal::Goal;
  bool is_goal() const override { return false; }
};
