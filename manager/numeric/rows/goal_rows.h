#pragma once

#include "numeric/rows/matrix_row.h"
#include "values/ray_3d.h"

// What pulls at geometry from outside: a hand that drags it. It gets as near to that as the constraints
// allow.

// A point of a body to a place, both as at the start.
class HXL3_point_goal_row : public HXL3_matrix_row {
 public:
  HXL3_point_goal_row(HXL3_subdiagram& system, HXL3_g_node& body, const HXL3_vec_3d& point,
                      const HXL3_vec_3d& to)
      : HXL3_matrix_row(system, 3), body_(end(body)), point_(point), to_(to) {}
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end body_;
  const HXL3_vec_3d point_, to_;
};

// An arrow that turns with a body to another one, wherever they are. Their length counts, too.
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

// A point of a body to a ray.
class HXL3_point_to_ray_row : public HXL3_matrix_row {
 public:
  HXL3_point_to_ray_row(HXL3_subdiagram& system, HXL3_g_node& body, const HXL3_vec_3d& point,
                        const HXL3_ray_3d& ray);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end body_;
  const HXL3_vec_3d point_, on_ray_;
  HXL3_dir_3d across_[2];
};

// A line or circle to a ray, by the place where it comes nearest.
class HXL3_curve_to_ray_row final : public HXL3_matrix_row {
 public:
  HXL3_curve_to_ray_row(HXL3_subdiagram& system, HXL3_g_node& curve, const HXL3_ray_3d& ray)
      : HXL3_matrix_row(system, 1), curve_(end(curve)), ray_(ray) {}
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end curve_;
  const HXL3_ray_3d ray_;
};

// It has to stay there: what is minimised besides can't take it away.
template <typename Pull>
class HXL3_held_row final : public Pull {
 public:
  using Pull::Pull;
  bool is_goal() const override { return false; }
};
