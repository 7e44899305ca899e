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

// What defines a geometry in space; each kind has its share of it. Curves and surfaces that are known by
// evaluation only have nothing of it, except the direction of a sweep.
struct HXL3_geometry_data {
  HXL3_vec_3d point;      // or the centre
  HXL3_dir_3d direction;  // or the axis, or the normal
  // Across the direction: the longer axis of an ellipse; else where angles start, which the manager chooses.
  // The parameter of a circle counts from there.
  HXL3_dir_3d reference = HXL3_dir_3d::x_axis();
  double radius = 1.0;  // a cone's at its point; of a torus or an ellipse the major one
  double minor_radius = 0.0;
  double sin_alpha = 0.0;  // of half the opening angle of a cone
  double cos_alpha = 0.0;
  HXL3_dof freedoms = HXL3_DOF_GEOMETRIES_ONLY;  // of a rigid set

  HXL3_geometry_data() = default;
  explicit HXL3_geometry_data(const HXL3_ray_3d& axis, double r = 1.0);
  void move(const HXL3_transform_3d& motion);
};

// One geometry of a model: an object of the application, known by its pointer, or one that the manager made
// itself.
//
// While the solver works, the source of a geometry isn't touched. What solving did is the rigid motion and
// the change of radius in the base, which can be undone; every getter answers with both applied. The
// operations named source_... are what a kind has to tell, as its source has it and without them.
//
// This class serves all kinds that their data define. Those that are evaluated are in evaluated_geometry.h.
class HXL3_geometry : public HXL3_undoable_transform {
 public:
  HXL3_geometry() = default;
  HXL3_geometry(void* app_pointer, HXL3_g_node_type kind);
  // One that the manager makes up: its data are its source.
  HXL3_geometry(HXL3_g_node_type kind, const HXL3_geometry_data& data);

  // --- What it is ---

  // A torus or a cone is solved as a parametric surface, an ellipse as a parametric curve: the solving kind
  // drives the solver, the declared kind tells them apart.
  HXL3_g_node_type solving_kind() const { return solving_kind_; }
  HXL3_g_node_type declared_kind() const { return declared_kind_; }
  HXL3_g_node_type centre_kind() const;  // a circle or cylinder counts as its axis, a sphere as its centre
  HXL3_g_node_type surface_centre_kind() const;  // the same, but a circle stays a circle
  bool has_direction() const { return has_axis() || is_plane() || is(HXL3_g_node_type::sweep_surface); }
  bool has_axis() const {
    return is(HXL3_g_node_type::line, HXL3_g_node_type::circle, HXL3_g_node_type::cylinder);
  }
  bool has_radius() const {
    return is(HXL3_g_node_type::circle, HXL3_g_node_type::cylinder, HXL3_g_node_type::sphere);
  }
  // Also the kinds that are solved by evaluation.
  bool has_declared_radius() const {
    return has_radius() || declared_kind_ == HXL3_g_node_type::ellipse ||
           declared_kind_ == HXL3_g_node_type::torus || declared_kind_ == HXL3_g_node_type::cone;
  }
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
  // Of a place on it.
  int n_parameters() const {
    if (is(HXL3_g_node_type::parametric_surface)) return 2;
    return is(HXL3_g_node_type::parametric_curve, HXL3_g_node_type::spline_curve,
              HXL3_g_node_type::sweep_surface);
  }

  void* app_pointer() const { return app_pointer_; }

  // --- Exchange with the source ---

  // Reads the application's data again. True when they aren't as the last evaluation has left them.
  virtual bool update_cache();
  // Hands the motion and the new radius back. From then on the source has the geometry where it is.
  virtual void output_to_application();
  // What solving has found becomes where it starts from, and the other way round. Not for splines.
  void start_from_here();
  void start_from(const HXL3_geometry_data& source, const HXL3_geometry_change& since);
  void put_source_at(const HXL3_vec_3d& point) { data_.point = point; }  // of one that the manager made up
  void report_status(HXL3_g_node_status previous, HXL3_g_node_status current) const;
  void report_underdefined_status(int previous, int current) const;

  // --- Where it is, for any kind (geometry_by_kind.cpp) ---

  HXL3_vec_3d position() const;             // the point or centre; the start of a curve
  HXL3_dir_3d direction() const;            // its axis, normal or direction; the z axis for kinds without one
  HXL3_dir_3d reference_direction() const;  // across it, see HXL3_geometry_data
  HXL3_dir_3d surface_normal(const HXL3_help_point& where) const;
  // Of what is known by evaluation it is the origin: there is no closed form.
  HXL3_vec_3d closest_point_to(const HXL3_vec_3d& point, bool to_centre = false) const;
  bool tangent_at(HXL3_dir_3d& tangent, const HXL3_help_point& where) const;  // false when there is none
  void bounding_box(HXL3_bounding_box& box) const;  // grows the box by this geometry
  void add_to_size(HXL3_bounding_box& box) const;   // the same, but a cone isn't as long as the model may be

  // --- Its sizes; 1 is the radius of a kind without one ---

  double radius() const { return source_data().radius + current_value(); }
  double radius_or_none() const { return has_radius() ? radius() : 0.0; }
  void move_radius_to(double new_radius) { add_to_value(new_radius - radius()); }
  double major_radius() const { return source_data().radius; }
  double minor_radius() const { return source_data().minor_radius; }
  double cone_sin_alpha() const { return source_data().sin_alpha; }
  double cone_cos_alpha() const { return source_data().cos_alpha; }
  bool dof_of_set_is_6() const { return source_data().freedoms == HXL3_DOF_ALL; }

  // --- Curves, the profiles of sweeps, and surfaces, by parameter ---

  HXL3_curve_evaluation evaluate(double t, HXL3_discontinuity_side side = HXL3_DS_UPPER) const;
  HXL3_surface_evaluation evaluate_surface(double u, double v, HXL3_discontinuity_side side_u = HXL3_DS_UPPER,
                                           HXL3_discontinuity_side side_v = HXL3_DS_UPPER) const;
  // Of the nearest place, where there is a closed form: on circles, ellipses, tori and cones. A curve's
  // parameter is u.
  HXL3_surface_parameters parameters_of_point(const HXL3_vec_3d& point) const;
  double normalise_parameter(double t) const;  // into the range of a curve

  virtual HXL3_parameter_range parameter_limits() const;
  virtual void parametric_surface_limits(HXL3_parameter_range&, HXL3_parameter_range&) const {}

  virtual void read_discontinuities() {}
  virtual const HXL3_parameter_interval* discontinuity_record() const { return nullptr; }
  virtual const HXL3_parameter_interval* discontinuity_record_u() const { return nullptr; }
  virtual const HXL3_parameter_interval* discontinuity_record_v() const { return nullptr; }
  // The fraction of the step that reaches the next discontinuity; 2 when the step crosses none.
  double curve_step_to_discontinuity(double t, double step, HXL3_discontinuity_side side) const;
  double surface_step_to_discontinuity(double u, double v, double du, double dv,
                                       HXL3_discontinuity_side side_u, HXL3_discontinuity_side side_v) const;

  // --- What the source says, without what solving changed ---

  const HXL3_geometry_data& source_data() const { return master()->data_; }
  virtual HXL3_curve_evaluation source_curve(double, HXL3_discontinuity_side) const { return {}; }
  virtual HXL3_surface_evaluation source_surface(double, double, HXL3_discontinuity_side,
                                                 HXL3_discontinuity_side) const {
    return {};
  }
  virtual HXL3_surface_parameters source_parameters(const HXL3_vec_3d&) const { return {}; }

  // --- Copies ---

  // That a copy stands for (copy_geometry.h), else the geometry itself.
  HXL3_geometry* master() { return master_ ? master_ : this; }
  const HXL3_geometry* master() const { return master_ ? master_ : this; }
  bool is_copy() const { return master_ != nullptr; }

 private:
  void set_kind(HXL3_g_node_type kind);
  void move_data(const HXL3_transform_3d& motion);
  bool is(auto... kinds) const { return ((HXL3_kind_bit(kinds) | ...) & HXL3_kind_bit(solving_kind_)) != 0; }

  // What is read most often stands together.
  HXL3_g_node_type solving_kind_ = HXL3_g_node_type::none;
  HXL3_g_node_type declared_kind_ = HXL3_g_node_type::none;
  bool was_read_ = false;  // the application was asked for the data
  void* app_pointer_ = nullptr;

 protected:
  HXL3_geometry* master_ = nullptr;
  HXL3_geometry_data data_;  // as the source has them

 private:
  // From where the application has what is known by evaluation to where that starts.
  HXL3_heap_optional<HXL3_transform_3d> led_;
};

// Of the geometries themselves or of their centres. False when there are others as near, or no closed form.
bool HXL3_closest_points(HXL3_vec_3d& on_a, HXL3_vec_3d& on_b, const HXL3_geometry& a, const HXL3_geometry& b,
                         bool centre_of_a = false, bool centre_of_b = false);
