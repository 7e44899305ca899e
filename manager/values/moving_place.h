#pragma once

#include <array>
#include <vector>

#include "foundation/transform_3d.h"
#include "values/geo_3d.h"

class HXL3_parameter_interval;

// A value as a place that moves with up to two parameters, and slides freely along up to two directions: a
// plane is a point that slides along two, a sweep a curve that slides along one. Lines, planes, cylinders and
// sweeps have no ends.
//
// A round value is taken by its core or by its boundary: those that are apart are as far apart as their
// cores, but for the radii.
class HXL3_moving_place {
 public:
  enum class taken_by { core, boundary };

  // A parameter between two corners.
  struct piece {
    double low, high;
    bool is_closed;  // it leads on round the curve

    HXL3_discontinuity_side side(double t) const {
      return !is_closed && t >= high ? HXL3_DS_LOWER : HXL3_DS_UPPER;
    }
  };
  using parameters = std::array<double, 2>;
  using pieces_at = std::array<const piece*, 2>;

  HXL3_moving_place(const HXL3_geo_3d& value, taken_by how);
  HXL3_moving_place(const HXL3_moving_place&) = delete;
  HXL3_moving_place& operator=(const HXL3_moving_place&) = delete;

  const HXL3_geo_3d& value() const { return value_; }
  bool is_cone() const { return form_ == form::cone; }
  int count() const { return count_; }       // of parameters
  double radius() const { return radius_; }  // of the boundary about the core
  const std::vector<piece>& pieces_of(int parameter) const { return pieces_[parameter]; }
  const piece& piece_at(int parameter, double t) const;
  // The one that follows a piece, also from the end of what is closed to its start; null at an end.
  const piece* next_piece(int parameter, const piece& on, bool is_upwards) const;
  bool is_end(const parameters& at) const;  // where it doesn't go on
  HXL3_surface_evaluation evaluate(const parameters& at, const pieces_at& on = {}) const {
    return moved(evaluate_at_start(at, on));
  }

  // A circle or ellipse: its centre, where it lies farthest ahead in a direction, and how far from the
  // centre. On a circle that is also the place next to what lies there.
  bool is_round() const { return form_ == form::round; }
  bool is_circle() const { return is_round() && value_.g_type() != HXL3_g_node_type::ellipse; }
  HXL3_vec_3d centre() const { return motion_.apply_to_point(centre_); }
  double parameter_towards(const HXL3_vec_3d& direction) const;
  double reach_along(const HXL3_dir_3d& direction) const;

  // By its shape alone, which may change; nothing for what has none.
  HXL3_vec_3d point_of_shape(const parameters& at) const;
  parameters parameters_on_cone(const HXL3_vec_3d& point) const;
  parameters foot_on_cone(const HXL3_vec_3d& point) const;  // where its normal leads to the point
  // Of a surface that isn't a plane, where it has been found: outwards from what is round. At the apex of a
  // cone it runs back along the axis.
  HXL3_vec_3d normal(const HXL3_vec_3d& point, const parameters& at) const;

  // --- Where it has moved since ---

  void move(const HXL3_transform_3d& motion) { motion_ = motion; }
  const HXL3_transform_3d& motion() const { return motion_; }
  // Answers whether its places aren't where they were.
  bool change_radius(double radius);
  int slide_count() const { return slide_count_; }
  bool is_tube() const {  // endless, and closed around what is in it
    return slide_count_ == 1 && (value_.cyl() || (value_.swp() && leads_round_[0]));
  }
  HXL3_vec_3d slide(int i) const { return motion_.rotation * slides_[i]; }
  HXL3_surface_evaluation evaluate_at_start(const parameters& at, const pieces_at& on) const;
  HXL3_surface_evaluation moved(const HXL3_surface_evaluation& from_start) const;

 private:
  enum class form { fixed, round, ball, cone, evaluated };

  void add_slide(const HXL3_dir_3d& direction) { slides_[slide_count_++] = direction; }
  void run(const HXL3_parameter_range& range, const HXL3_parameter_interval* corners = nullptr);
  void run_round(double radius);

  HXL3_geo_3d value_;
  form form_ = form::fixed;
  // What is round runs about the centre, from the first spoke over the second one. The pole of a ball is as
  // far off as they are; the axis of a cone has length 1.
  HXL3_vec_3d centre_, first_spoke_, second_spoke_, pole_;
  double slope_ = 0.0;  // of a cone, by which its radius grows
  int count_ = 0;
  double radius_ = 0.0;
  int slide_count_ = 0;
  std::array<HXL3_dir_3d, 2> slides_;
  std::array<std::vector<piece>, 2> pieces_;
  std::array<bool, 2> leads_round_{};
  HXL3_transform_3d motion_;
};

// The directions along which one of two places slides. What lies along them between the two doesn't count.
class HXL3_free_directions {
 public:
  // With `lie_along`, what slides next to a plane lies along it, or will.
  HXL3_free_directions(const HXL3_moving_place& first, const HXL3_moving_place& second,
                       bool lie_along = false);

  int count() const { return count_; }
  const HXL3_vec_3d& operator[](int i) const { return basis_[i]; }  // at right angles to each other
  HXL3_vec_3d across(HXL3_vec_3d v) const {
    for (int i = 0; i < count_; ++i) v -= dot(v, basis_[i]) * basis_[i];
    return v;
  }
  // Slides both places to where nothing of the way between them lies along these directions.
  void settle(HXL3_vec_3d& first, HXL3_vec_3d& second) const;

 private:
  void add(const HXL3_vec_3d& direction, bool is_of_first);

  int count_ = 0;
  std::array<HXL3_vec_3d, 3> directions_, basis_;
  std::array<bool, 3> is_of_first_{};
};
