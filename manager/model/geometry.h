#pragma once

#include "foundation/heap_optional.h"
#include "foundation/undoable_transform.h"
#include "interface/enumerations.h"
#include "values/evaluation.h"
#include "values/g_node_type.h"
#include "values/ray_3d.h"

class HXL3_bounding_box;
class HXL3_help_point;
class HXL3_parameter_interval;

// The data that define a geometry; each kind uses some of them. For curves and surfaces that the application
// evaluates, only the direction of a sweep is used.
struct HXL3_geometry_data {
  HXL3_vec_3d point;      // or the centre
  HXL3_dir_3d direction;  // or the axis, or the normal
  // Perpendicular to the direction: the major axis of an ellipse. For other kinds the manager chooses it, as
  // the direction from which angles are measured, such as the parameter of a circle.
  HXL3_dir_3d reference = HXL3_dir_3d::x_axis();
  double radius = 1.0;  // of a cone: at `point`; of a torus or ellipse: the major radius
  double minor_radius = 0.0;
  double sin_alpha = 0.0;  // of half the opening angle of a cone
  double cos_alpha = 0.0;
  HXL3_dof freedoms = HXL3_DOF_GEOMETRIES_ONLY;  // of a rigid set

  HXL3_geometry_data() = default;
  explicit HXL3_geometry_data(const HXL3_ray_3d& axis, double r = 1.0);
  void move(const HXL3_transform_3d& motion);
};

// A geometry of the model: either an object of the application, or an internal one.
//
// It consists of source data, which agree with the application, and a change by the solver: a rigid motion
// and a change of the radius, which can be undone. All getters return the changed geometry, except for those
// named source_…, which return the source data.
//
// This class is used for all kinds that are defined by their data. Evaluated kinds are in
// evaluated_geometry.h.
class HXL3_geometry : public HXL3_undoable_transform {
 public:
  HXL3_geometry() = default;
  HXL3_geometry(void* app_pointer, HXL3_g_node_type kind);
  // Creates an internal geometry.
  HXL3_geometry(HXL3_g_node_type kind, const HXL3_geometry_data& data);

  // --- What it is ---

  // The solving kind determines the equations: a torus or cone is solved as a parametric surface, an ellipse
  // as a parametric curve. The declared kind is that of the application.
  HXL3_g_node_type solving_kind() const { return solving_kind_; }
  HXL3_g_node_type declared_kind() const { return declared_kind_; }
  HXL3_g_node_type centre_kind() const;          // line for a circle or cylinder, point for a sphere
  HXL3_g_node_type surface_centre_kind() const;  // the same, except for a circle
  bool has_direction() const { return has_axis() || is_plane() || is(HXL3_g_node_type::sweep_surface); }
  bool has_axis() const {
    return is(HXL3_g_node_type::line, HXL3_g_node_type::circle, HXL3_g_node_type::cylinder);
  }
  bool has_radius() const {
    return is(HXL3_g_node_type::circle, HXL3_g_node_type::cylinder, HXL3_g_node_type::sphere);
  }
  // Ellipses, tori and cones, which are solved as curves and surfaces, have both.
  bool has_declared_direction() const { return has_direction() || solving_kind_ != declared_kind_; }
  bool has_declared_radius() const { return has_radius() || solving_kind_ != declared_kind_; }
  bool is_plane() const { return is(HXL3_g_node_type::plane); }
  bool is_curve() const {
    return is(HXL3_g_node_type::line, HXL3_g_node_type::circle, HXL3_g_node_type::parametric_curve,
              HXL3_g_node_type::spline_curve);
  }
  bool is_surface() const {
    return is(HXL3_g_node_type::plane, HXL3_g_node_type::cylinder, HXL3_g_node_type::sphere,
              HXL3_g_node_type::sweep_surface, HXL3_g_node_type::parametric_surface);
  }

  int n_dof() const;
  int n_position_dof() const;
  int n_rotation_dof() const;
  // The number of parameters of a point on it.
  int n_parameters() const {
    if (is(HXL3_g_node_type::parametric_surface)) return 2;
    return is(HXL3_g_node_type::parametric_curve, HXL3_g_node_type::spline_curve,
              HXL3_g_node_type::sweep_surface);
  }

  void* app_pointer() const { return app_pointer_; }

  // --- Exchange with the application ---

  // Queries the application's data again. Returns whether they differ from the result of the last evaluation.
  virtual bool update_cache();
  // Reports the motion and the new radius to the application, and adds them to the source data.
  virtual void output_to_application();
  // Makes the present position the start of the evaluation, and reverses that. Not for splines.
  void start_from_here();
  void start_from(const HXL3_geometry_data& source, const HXL3_geometry_change& since);
  // A direction that the application gives now, where the solver has moved it.
  HXL3_dir_3d from_application(const HXL3_dir_3d& direction) const {
    const HXL3_dir_3d start = start_motion_ ? start_motion_->apply_to_direction(direction) : direction;
    return current_transform().apply_to_direction(start);
  }
  void put_source_at(const HXL3_vec_3d& point) { data_.point = point; }  // of an internal point
  void report_status(HXL3_g_node_status previous, HXL3_g_node_status current) const;
  void report_underdefined_status(int previous, int current) const;

  // --- Position, for any kind (geometry_by_kind.cpp) ---

  HXL3_vec_3d position() const;   // point or centre; start of a curve
  HXL3_dir_3d direction() const;  // axis, normal or direction; the z axis for kinds without a direction
  HXL3_dir_3d reference_direction() const;  // see HXL3_geometry_data
  HXL3_dir_3d surface_normal(const HXL3_help_point& where) const;
  // The origin for evaluated geometry, which has no closed form.
  HXL3_vec_3d closest_point_to(const HXL3_vec_3d& point, bool to_centre = false) const;
  // returns false if there is no tangent
  bool tangent_at(HXL3_dir_3d& tangent, const HXL3_help_point& where) const;
  void bounding_box(HXL3_bounding_box& box) const;  // extends the box by this geometry
  // the same, but only by the base circle of a cone, which is as long as the model size
  void add_to_size(HXL3_bounding_box& box) const;

  // --- Dimensions. The radius of kinds without a radius is 1 ---

  double radius() const { return source_data().radius + current_value(); }
  double radius_or_none() const { return has_radius() ? radius() : 0.0; }
  void move_radius_to(double new_radius) { add_to_value(new_radius - radius()); }
  double major_radius() const { return source_data().radius; }
  double minor_radius() const { return source_data().minor_radius; }
  double cone_sin_alpha() const { return source_data().sin_alpha; }
  double cone_cos_alpha() const { return source_data().cos_alpha; }
  // From the apex to the circle that defines the cone.
  double cone_height() const { return major_radius() * cone_cos_alpha() / cone_sin_alpha(); }
  bool dof_of_set_is_6() const { return source_data().freedoms == HXL3_DOF_ALL; }

  // --- Curves, the profiles of sweeps, and surfaces, by parameter ---

  HXL3_curve_evaluation evaluate(double t, HXL3_discontinuity_side side = HXL3_DS_UPPER) const;
  HXL3_surface_evaluation evaluate_surface(double u, double v, HXL3_discontinuity_side side_u = HXL3_DS_UPPER,
                                           HXL3_discontinuity_side side_v = HXL3_DS_UPPER) const;
  // The parameters of the closest point, for kinds with a closed form: circles, ellipses, tori and cones. The
  // parameter of a curve is u.
  HXL3_surface_parameters parameters_of_point(const HXL3_vec_3d& point) const;
  double normalise_parameter(double t) const;  // wraps or clamps it to the range of a curve

  virtual HXL3_parameter_range parameter_limits() const;
  virtual void parametric_surface_limits(HXL3_parameter_range&, HXL3_parameter_range&) const {}

  virtual void read_discontinuities() {}
  virtual const HXL3_parameter_interval* discontinuity_record() const { return nullptr; }
  virtual const HXL3_parameter_interval* discontinuity_record_u() const { return nullptr; }
  virtual const HXL3_parameter_interval* discontinuity_record_v() const { return nullptr; }
  // The fraction of the step at which it reaches the next discontinuity; 2 if it doesn't reach one.
  double curve_step_to_discontinuity(double t, double step, HXL3_discontinuity_side side) const;
  double surface_step_to_discontinuity(double u, double v, double du, double dv,
                                       HXL3_discontinuity_side side_u, HXL3_discontinuity_side side_v) const;

  // --- Source data, without the change by the solver ---

  const HXL3_geometry_data& source_data() const { return master()->data_; }
  virtual HXL3_curve_evaluation source_curve(double, HXL3_discontinuity_side) const { return {}; }
  virtual HXL3_surface_evaluation source_surface(double, double, HXL3_discontinuity_side,
                                                 HXL3_discontinuity_side) const {
    return {};
  }
  virtual HXL3_surface_parameters source_parameters(const HXL3_vec_3d&) const { return {}; }

  // --- Copies ---

  // The original of a copy (copy_geometry.h), or the geometry itself.
  HXL3_geometry* master() { return master_ ? master_ : this; }
  const HXL3_geometry* master() const { return master_ ? master_ : this; }
  bool is_copy() const { return master_ != nullptr; }

 private:
  void set_kind(HXL3_g_node_type kind);
  void move_data(const HXL3_transform_3d& motion);
  bool is(auto... kinds) const { return ((HXL3_kind_bit(kinds) | ...) & HXL3_kind_bit(solving_kind_)) != 0; }

  // Frequently read members come first.
  HXL3_g_node_type solving_kind_ = HXL3_g_node_type::none;
  HXL3_g_node_type declared_kind_ = HXL3_g_node_type::none;
  bool was_read_ = false;  // the data have been queried from the application
  void* app_pointer_ = nullptr;

 protected:
  HXL3_geometry* master_ = nullptr;
  HXL3_geometry_data data_;  // source data

 private:
  // For evaluated geometry: the motion from the application's position to the start of the evaluation
  // (start_from_here).
  HXL3_heap_optional<HXL3_transform_3d> start_motion_;
};

// Writes the closest points of two geometries or of their centres. Returns false if they aren't unique, or
// have no closed form.
bool HXL3_closest_points(HXL3_vec_3d& on_a, HXL3_vec_3d& on_b, const HXL3_geometry& a, const HXL3_geometry& b,
                         bool centre_of_a = false, bool centre_of_b = false);
