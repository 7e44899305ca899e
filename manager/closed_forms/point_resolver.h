#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "closed_forms/placed.h"
#include "values/offset_surface.h"
#include "values/rigid_motion.h"

class HXL3_branch_record;
class HXL3_d_node;
class HXL3_g_node;

// Finds the point where planes, cylinders and spheres intersect, also lines and points: the nearest to the
// start.
class HXL3_point_resolver {
 public:
  struct equation {
    double residual;
    HXL3_dir_3d gradient;
  };

  // The loci on which constraints hold a point. None if a constraint defines no such locus.
  static std::optional<HXL3_point_resolver> read(const HXL3_g_node& point,
                                                 std::span<HXL3_d_node* const> constraints);
  // The gradient of a distance from another point, or from a plane. None for other constraints, and between
  // coincident points.
  static std::optional<HXL3_dir_3d> held_along(const HXL3_g_node& point, const HXL3_d_node& by);
  HXL3_point_resolver(std::vector<HXL3_offset_surface> loci, const HXL3_vec_3d& start)
      : loci_(std::move(loci)), point_(start) {}

  const HXL3_vec_3d& point() const { return point_; }
  std::span<const equation> evaluate();  // at the point
  // `loose` if it isn't the only solution near by. A point that may have freedom takes the nearest one.
  HXL3_placed find(bool may_have_freedom, HXL3_branch_record* branches = nullptr);

 private:
  // By Gauss and Newton's method, the shortest where fewer than three equations are independent.
  struct step {
    HXL3_vec_3d translation;
    double error;  // in resolutions
    bool is_determined;
  };
  step find_step();
  std::optional<HXL3_vec_3d> find_in_closed_form(HXL3_branch_record* branches);
  std::optional<HXL3_vec_3d> intersect_line(const HXL3_translation& onto_line,
                                            HXL3_branch_record* branches) const;
  std::optional<HXL3_vec_3d> intersect_spheres(HXL3_translation& onto_flat,
                                               const std::optional<HXL3_dir_3d>& axis,
                                               HXL3_branch_record* branches);
  void add_equations_of(const HXL3_offset_surface& locus);

  std::vector<HXL3_offset_surface> loci_;
  HXL3_vec_3d point_;
  std::vector<equation> equations_;
};

// A plane, line or point, seen from another point.
inline HXL3_flat_locus HXL3_flat_locus_from(const HXL3_vec_3d& point, const HXL3_offset_surface& locus) {
  using enum HXL3_offset_surface::form;
  using kind = HXL3_g_node_type;
  if (locus.shape == plane) return {kind::plane, locus.core.direction, locus.plane().point - point};
  return {locus.shape == cylinder ? kind::line : kind::point, locus.core.direction, locus.core.point - point};
}
