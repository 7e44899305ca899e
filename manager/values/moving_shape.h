#pragma once

#include <array>
#include <vector>

#include "foundation/transform_3d.h"
#include "values/geo_3d.h"

class HXL3_parameter_interval;

// A value with a rigid motion, parametrised for the search of closest points. A point of the shape depends on
// up to two parameters, and can be translated freely along up to two extrusion directions: a plane is a point
// extruded along two directions, a sweep surface a curve extruded along one. Extrusions are infinite.
//
// Cylinders, spheres and tori are represented by their boundary, or by their core (the axis, the centre, the
// circle of centres) and a radius. The distance between disjoint boundaries is that of the cores less both
// radii.
class HXL3_moving_shape {
 public:
  enum class representation { core, boundary };

  // The range of a parameter between two discontinuities of the derivatives.
  struct interval {
    double low, high;
    bool is_periodic;  // its ends are the same point, and smooth

    HXL3_discontinuity_side side(double t) const {
      return !is_periodic && t >= high ? HXL3_DS_LOWER : HXL3_DS_UPPER;
    }
  };
  using parameters = std::array<double, 2>;
  using interval_pair = std::array<const interval*, 2>;

  HXL3_moving_shape(const HXL3_geo_3d& value, representation by);
  HXL3_moving_shape(const HXL3_moving_shape&) = delete;
  HXL3_moving_shape& operator=(const HXL3_moving_shape&) = delete;

  const HXL3_geo_3d& value() const { return value_; }
  bool is_cone() const { return form_ == form::cone; }
  int parameter_count() const { return parameter_count_; }
  double radius() const { return radius_; }  // of the boundary about the core
  const std::vector<interval>& intervals_of(int parameter) const { return intervals_[parameter]; }
  const interval& interval_at(int parameter, double t) const;
  // The neighbour of an interval, also across the seam of a closed curve. Null at an end.
  const interval* next_interval(int parameter, const interval& on, bool is_upwards) const;
  bool is_at_end(const parameters& at) const;  // of a curve, or at an edge of a surface
  HXL3_surface_evaluation evaluate(const parameters& at, const interval_pair& on = {}) const {
    return moved(evaluate_unmoved(at, on));
  }

  // --- Circles and ellipses ---

  bool is_ellipse() const { return form_ == form::ellipse; }  // or a circle
  bool is_circle() const { return is_ellipse() && value_.g_type() != HXL3_g_node_type::ellipse; }
  HXL3_vec_3d centre() const { return motion_.apply_to_point(centre_); }
  // The point that lies farthest in a direction, and its distance from the centre along that direction. On a
  // circle this is also the point closest to anything in that direction.
  double support_parameter(const HXL3_vec_3d& direction) const;
  double support_distance(const HXL3_dir_3d& direction) const;

  // A point of an evaluated curve or surface before the motion. It tells whether the shape has been deformed.
  // The origin for other values.
  HXL3_vec_3d unmoved_point(const parameters& at) const;
  parameters parameters_on_cone(const HXL3_vec_3d& point) const;
  parameters foot_on_cone(const HXL3_vec_3d& point) const;  // of the perpendicular from the point
  // The normal of a surface other than a plane, outwards on a cylinder, sphere or torus. At the apex of a
  // cone it points back along the axis.
  HXL3_vec_3d normal(const HXL3_vec_3d& point, const parameters& at) const;

  // --- Motion ---

  void move(const HXL3_transform_3d& motion) { motion_ = motion; }
  const HXL3_transform_3d& motion() const { return motion_; }
  bool change_radius(double radius);  // returns whether points with given parameters have moved
  int extrusion_count() const { return extrusion_count_; }
  HXL3_vec_3d extrusion(int i) const { return motion_.rotation * extrusions_[i]; }
  bool is_tube() const {  // an infinite cylinder or sweep surface with a closed profile
    return extrusion_count_ == 1 && (value_.cyl() || (value_.swp() && is_periodic_[0]));
  }
  HXL3_surface_evaluation evaluate_unmoved(const parameters& at, const interval_pair& on) const;
  HXL3_surface_evaluation moved(const HXL3_surface_evaluation& unmoved) const;

 private:
  enum class form { point, ellipse, sphere, cone, evaluated };

  void add_extrusion(const HXL3_dir_3d& direction) { extrusions_[extrusion_count_++] = direction; }
  void add_parameter(const HXL3_parameter_range& range,
                     const HXL3_parameter_interval* discontinuities = nullptr);
  void set_semi_axes(double radius);

  HXL3_geo_3d value_;
  form form_ = form::point;
  // An ellipse runs about its centre from the first semi-axis to the second. A sphere has three of equal
  // length; the third one of a cone is a unit vector along its axis.
  HXL3_vec_3d centre_, semi_axis1_, semi_axis2_, semi_axis3_;
  double radius_slope_ = 0.0;  // of a cone: growth of its radius along the axis
  int parameter_count_ = 0;
  double radius_ = 0.0;
  int extrusion_count_ = 0;
  std::array<HXL3_dir_3d, 2> extrusions_;
  std::array<std::vector<interval>, 2> intervals_;
  std::array<bool, 2> is_periodic_{};
  HXL3_transform_3d motion_;
};

// The extrusion directions of two shapes. The offset between two points of them can be made zero along these
// directions, so only its perpendicular part is a distance.
class HXL3_free_directions {
 public:
  // With `assume_parallel`, an extrusion beside a plane counts as parallel to it. Otherwise any angle between
  // them, however small, makes the two intersect far away.
  HXL3_free_directions(const HXL3_moving_shape& first, const HXL3_moving_shape& second,
                       bool assume_parallel = false);

  int count() const { return count_; }
  const HXL3_vec_3d& operator[](int i) const { return basis_[i]; }  // orthonormal
  HXL3_vec_3d perpendicular_part(HXL3_vec_3d v) const {
    for (int i = 0; i < count_; ++i) v -= dot(v, basis_[i]) * basis_[i];
    return v;
  }
  // Translates both points along their own extrusions until their offset is perpendicular to all of these.
  void align(HXL3_vec_3d& first, HXL3_vec_3d& second) const;

 private:
  void add(const HXL3_vec_3d& direction, bool is_of_first);

  int count_ = 0;
  std::array<HXL3_vec_3d, 3> directions_, basis_;
  std::array<bool, 3> is_of_first_{};
};
