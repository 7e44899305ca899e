#pragma once

#include <memory>
#include <optional>

#include "foundation/undoable.h"
#include "values/help_point.h"

// A place on a geometry as three numbers and two; what isn't stored for the kind of geometry stays 0.
struct HXL3_stored_place {
  HXL3_vec_3d point;
  double u = 0.0;
  double v = 0.0;

  friend HXL3_stored_place operator+(const HXL3_stored_place& a, const HXL3_stored_place& b) {
    return {a.point + b.point, a.u + b.u, a.v + b.v};
  }
  friend HXL3_stored_place operator-(const HXL3_stored_place& a) { return {-a.point, -a.u, -a.v}; }
};

// Where a dimension ends on one of its geometries, kept from one evaluation to the next.
//
// It has a base, last agreed with the application, and a change that solving adds to it and that can be
// undone together with the motion of the geometry. To set is to replace the base, to move is to change. What
// is stored depends on the geometry as for HXL3_help_point. A stored point lies on the geometry as its source
// has it, without what solving did.
class HXL3_dd_help_point {
 public:
  explicit HXL3_dd_help_point(const HXL3_geometry& geometry) : geometry_(&geometry) {}

  bool has_parameter() const;  // of a curve or sweep; the angle on a circle is nobody else's affair
  bool has_uv() const;

  HXL3_vec_3d position() const { return position_of(current()); }
  double parameter() const { return current().u; }
  HXL3_surface_parameters uv_parameters() const { return {current().u, current().v}; }
  void copy_to_help_point(HXL3_help_point& target) const;

  // How the application knows the place. It knows a sweep's by both.
  bool is_told_by_point() const;
  bool is_told_by_parameters() const;
  HXL3_vec_3d reported_point() const { return base_.point; }
  bool has_moved() const;  // by its parameters, from the base

  const HXL3_stored_place& base() const { return base_; }
  bool has_base(const HXL3_stored_place& place) const;  // up to rounding
  void set_base_point(const HXL3_vec_3d& point);
  void set_base_parameter(double t);
  void set_base_uv_parameters(double u, double v);
  void set_base_from_help_point(const HXL3_help_point& place);
  void rebase();  // takes the present place as the base
  // On a curve, better than where the application begins. It is told so, and until then goes on with its own.
  void begin_at(const HXL3_help_point& place);
  void hear_parameter(double t);

  // A fixed parameter stays what it is. The place is `on` the geometry, or a copy of it, as that now stands;
  // else it is where the source of the geometry will have it.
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

  bool is_fixed = false;  // its parameters, by a parameter node; along a ruling it stays free

 private:
  HXL3_stored_place current() const { return base_ + change_.current(); }
  HXL3_vec_3d position_of(const HXL3_stored_place& place) const;

  const HXL3_geometry* geometry_;
  HXL3_stored_place base_;  // with the point that was last agreed, also where parameters determine the place
  std::optional<double> bettered_;  // parameter of the application
  HXL3_undoable<HXL3_stored_place> change_;
};

// None for a kind of geometry that has no places.
std::unique_ptr<HXL3_dd_help_point> HXL3_make_dd_help_point(const HXL3_geometry& geometry);
