#pragma once

#include <memory>
#include <optional>

#include "foundation/undoable.h"
#include "values/help_point.h"

// The position of a help point: a point, and up to two parameters. What isn't used for the kind of geometry
// is 0.
struct HXL3_stored_place {
  HXL3_vec_3d point;
  double u = 0.0;
  double v = 0.0;

  friend HXL3_stored_place operator+(const HXL3_stored_place& a, const HXL3_stored_place& b) {
    return {a.point + b.point, a.u + b.u, a.v + b.v};
  }
  friend HXL3_stored_place operator-(const HXL3_stored_place& a) { return {-a.point, -a.u, -a.v}; }
};

// The help point of a dimension on one of its geometries, stored between evaluations.
//
// It consists of a base, which agrees with the application, and a change by the solver. The change can be
// undone together with the motion of the geometry. Functions named set_… replace the base, functions named
// move_… the change. Whether a point or parameters are stored depends on the kind of geometry, as for
// HXL3_help_point. A stored point refers to the geometry without the motion by the solver.
class HXL3_dd_help_point {
 public:
  explicit HXL3_dd_help_point(const HXL3_geometry& geometry) : geometry_(&geometry) {}

  bool has_parameter() const;  // of a curve or sweep; the angle on a circle is internal
  bool has_uv() const;

  HXL3_vec_3d position() const { return position_of(current()); }
  double parameter() const { return current().u; }
  HXL3_surface_parameters uv_parameters() const { return {current().u, current().v}; }
  void copy_to_help_point(HXL3_help_point& target) const;

  // Whether the application specifies the help point by a point or by parameters. For a sweep it specifies
  // both.
  bool is_specified_by_point() const;
  bool is_specified_by_parameters() const;
  HXL3_vec_3d reported_point() const { return base_.point; }
  bool has_moved() const;  // whether the parameters differ from the base

  const HXL3_stored_place& base() const { return base_; }
  bool has_base(const HXL3_stored_place& place) const;  // apart from rounding errors
  void set_base_point(const HXL3_vec_3d& point);
  void set_base_parameter(double t);
  void set_base_uv_parameters(double u, double v);
  void set_base_from_help_point(const HXL3_help_point& place);
  void rebase();  // makes the present position the base
  // Starts at a better parameter than the application's one. It is reported to the application, and the old
  // one is ignored until the application changes it.
  void start_at(const HXL3_help_point& place);
  void set_application_parameter(double t);

  // Move the help point, unless its parameters are fixed. The position refers to the present position of
  // `on`, which is the geometry or a copy of it. Without `on`, it refers to the geometry without its motion.
  void move_to_point(const HXL3_vec_3d& point, const HXL3_geometry* on = nullptr);
  void move_to_help_point(const HXL3_help_point& place, const HXL3_geometry* on = nullptr);
  void move_parameter_to(double t);
  void move_uv_to(double u, double v);

  const HXL3_stored_place& current_change() const { return change_.current(); }
  void set_change(const HXL3_stored_place& change) { change_.set(change); }
  void reset() { change_.reset(); }
  void set_undo_change();
  void undo() { change_.undo(); }
  void merge() { change_.merge(); }
  void commit() { change_.commit(); }

  // its parameters, by a parameter node; a point on a sweep can still move along its ruling
  bool is_fixed = false;

 private:
  HXL3_stored_place current() const { return base_ + change_.current(); }
  HXL3_vec_3d position_of(const HXL3_stored_place& place) const;

  const HXL3_geometry* geometry_;
  HXL3_stored_place base_;  // includes the last reported point, even if parameters determine the position
  std::optional<double> replaced_parameter_;  // the application's one, before start_at()
  HXL3_undoable<HXL3_stored_place> change_;
};

// Null for kinds of geometry without help points.
std::unique_ptr<HXL3_dd_help_point> HXL3_make_dd_help_point(const HXL3_geometry& geometry);
