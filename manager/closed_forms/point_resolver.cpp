/*
 * Turns the constraints on a point into loci and looks for the point where these intersect. read()
 * builds the loci, and find() first tries a closed form: flat loci are gathered into one
 * translation, and round ones are then intersected with what that leaves free. Its result, or the
 * unchanged start if there is none, is where Newton's iteration begins, which checks it against
 * the equations of all loci. Everything works on the shared point_ and loci_, and evaluate()
 * describes the point as it is at the time of the call.
 */
#include "closed_forms/point_resolver.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "closed_forms/branch_record.h"
#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/newton_iteration.h"

namespace {

using kind = HXL3_g_node_type;
using form = HXL3_offset_surface::form;

// Points aren't excluded, unlike lines: a point passes as a sphere of radius zero and goes to
// intersect_spheres(), not to the flat loci.
bool is_round(const HXL3_offset_surface& each) { return each.shape != form::plane && !each.is_line(); }

// Returns false if the constraint defines no such locus.
bool add_locus(const HXL3_d_node& d, const HXL3_g_node& known, std::vector<HXL3_offset_surface>& loci) {
  // Stays zero for coincident and concentric constraints, so that the locus is then the point,
  // line or plane itself.
  double distance = 0.0;
  if (d.is_dimension(HXL3_DISTANCE))
    d.stated_value(distance);
  else if (!d.is_dimension(HXL3_COINCIDENT) && !d.is_dimension(HXL3_CONCENTRIC))
    return false;
  const HXL3_geometry& g = *known.geometry;
  // Returns false for distances and concentricity, which makes read() give up although a locus has
  // been added. These cases return directly, without a separation direction.
  const auto add_surface = [&](const auto& core) {
    loci.push_back(HXL3_offset_surface::from(core, g.radius()));
    return d.is_dimension(HXL3_COINCIDENT);
  };
  switch (g.solving_kind()) {
    case kind::point: loci.push_back(HXL3_offset_surface::from(g.position(), distance)); break;
    case kind::line: {
      // With a side plane the locus is a plane at this distance, otherwise a cylinder around the
      // line.
      const std::optional<HXL3_pla_3d> wall = d.side_plane_through(known);
      loci.push_back(wall ? HXL3_offset_surface::from(*wall, distance)
                          : HXL3_offset_surface::from(HXL3_ray_3d(g), distance));
      break;
    }
    case kind::plane:
      loci.push_back(HXL3_offset_surface::from(HXL3_pla_3d(g), d.side_of_other_end(known) * distance));
      break;
    // A circle is where its plane intersects a sphere.
    case kind::circle: loci.push_back(HXL3_offset_surface::from(HXL3_pla_3d(g), 0.0)); [[fallthrough]];
    case kind::sphere: return add_surface(g.position());
    case kind::cylinder: return add_surface(HXL3_ray_3d(g));
    default: return false;
  }
  // Only points, lines and planes get here, each having just added one locus, so back() is the one
  // that belongs to this constraint.
  loci.back().separation_direction = d.separation_direction(known);
  return true;
}

}  // namespace

std::optional<HXL3_point_resolver> HXL3_point_resolver::read(const HXL3_g_node& point,
                                                             std::span<HXL3_d_node* const> constraints) {
  if (point.type != kind::point) return {};
  std::vector<HXL3_offset_surface> loci;
  loci.reserve(constraints.size());
  // The point may be either node of a constraint; the other one is taken as known. A single
  // constraint without a locus voids the whole result.
  for (const HXL3_d_node* d : constraints)
    if (!add_locus(*d, *(d->g_node_2() == &point ? d->g_node_1() : d->g_node_2()), loci)) return {};
  return HXL3_point_resolver(std::move(loci), point.geometry->position());
}

std::optional<HXL3_dir_3d> HXL3_point_resolver::held_along(const HXL3_g_node& point, const HXL3_d_node& by) {
  const bool is_distance = by.is_dimension(HXL3_DISTANCE);
  const HXL3_g_node& other = by.g_node_1() == &point ? *by.g_node_2() : *by.g_node_1();
  const HXL3_geometry& g = *other.geometry;
  if (g.is_plane() && (is_distance || by.is_dimension(HXL3_COINCIDENT))) return g.direction();
  HXL3_dir_3d along;
  // The gradient is the unit vector between the points. If they nearly coincide it has no
  // meaningful direction, so none is returned.
  if (!is_distance || other.type != kind::point || by.dof() != 1 ||
      normalise(g.position() - point.geometry->position(), along) < HXL3_negligible)
    return {};
  return along;
}

// The result refers to equations_, so the next call overwrites it.
std::span<const HXL3_point_resolver::equation> HXL3_point_resolver::evaluate() {
  equations_.clear();
  // A plane, cylinder or sphere gives one equation, a line two and a point three.
  equations_.reserve(3 * loci_.size());
  for (const HXL3_offset_surface& each : loci_) add_equations_of(each);
  return equations_;
}

void HXL3_point_resolver::add_equations_of(const HXL3_offset_surface& locus) {
  if (!locus.is_line() && !locus.is_point()) {
    const auto [distance, away] = locus.from_core(point_);
    equations_.push_back({distance - locus.distance, away});
    return;
  }
  // The distance from a line or point has no gradient at the core itself. Offsets along fixed axes
  // are used instead, which are linear and vanish together there. For a point any frame will do,
  // hence the z axis.
  const HXL3_dir_3d along = locus.is_line() ? locus.core.direction : HXL3_dir_3d::z_axis();
  HXL3_dir_3d e1, e2;
  complete_frame(along, e1, e2);
  const HXL3_vec_3d offset = point_ - locus.core.point;
  for (const HXL3_dir_3d& axis : {e1, e2}) equations_.push_back({dot(offset, axis), axis});
  if (locus.is_point()) equations_.push_back({dot(offset, along), along});
}

// First, planes and lines are intersected. Their intersection is then intersected with spheres, or with
// parallel cylinders, which are circles in the plane across their axis. A line can also be intersected with
// one cylinder.
std::optional<HXL3_vec_3d> HXL3_point_resolver::find_in_closed_form(HXL3_branch_record* branches) {
  HXL3_translation onto_flat(HXL3_nearly_parallel);
  std::optional<HXL3_dir_3d> axis;  // of the cylinders
  bool are_parallel = true;
  for (const HXL3_offset_surface& each : loci_) {
    if (!is_round(each)) {
      onto_flat.move_onto(HXL3_flat_locus_from(point_, each));
    } else if (each.shape == form::cylinder) {
      are_parallel &= !axis || parallel(*axis, each.core.direction);
      axis = each.core.direction;
    }
  }
  if (!axis) return intersect_spheres(onto_flat, {}, branches);
  const HXL3_vec_3d free_part = onto_flat.free_part(*axis);
  // Both are false if the flat loci cross the axis at an angle. What they leave free then cuts the
  // cylinder obliquely, not in a circle.
  const bool is_axis_free = HXL3_is_zero_angle(length(*axis - free_part)),
             is_height_known = HXL3_is_zero_angle(length(free_part));
  const auto is_sphere = [](const HXL3_offset_surface& each) { return each.shape == form::sphere; };
  // Cylinders that aren't parallel, or a sphere at an unknown height, also go this way.
  // intersect_line() then counts more than one round locus and returns none, which leaves the work
  // to the iteration.
  if (!are_parallel || (is_axis_free ? std::ranges::any_of(loci_, is_sphere) : !is_height_known))
    return intersect_line(onto_flat, branches);
  // Nothing determines the height along the axis, so a plane through the start keeps it as it is.
  if (is_axis_free) onto_flat.move_onto({kind::plane, *axis, {}});
  return intersect_spheres(onto_flat, axis, branches);
}

// The intersection of the planes is a line, which intersects the only cylinder in two points.
std::optional<HXL3_vec_3d> HXL3_point_resolver::intersect_line(const HXL3_translation& onto_line,
                                                               HXL3_branch_record* branches) const {
  const std::optional<HXL3_dir_3d> line = onto_line.last_free_direction();
  if (!line || std::ranges::count_if(loci_, is_round) != 1) return {};
  const HXL3_offset_surface& cylinder = *std::ranges::find_if(loci_, is_round);
  const HXL3_dir_3d& axis = cylinder.core.direction;
  const auto project = [&axis](const HXL3_vec_3d& v) { return v - dot(v, axis) * axis; };
  // Across the axis the cylinder is a circle. The line isn't parallel to the axis here, as the
  // caller handles a free axis elsewhere, so a below isn't zero.
  const HXL3_vec_3d on_line = point_ + onto_line.vector(), from = project(on_line - cylinder.core.point),
                    along = project(*line);
  // |from + t * along| = radius
  const double a = dot(along, along), middle = -dot(from, along) / a,
               squares = (cylinder.distance * cylinder.distance - dot(from, from)) / a + middle * middle;
  // The line misses the cylinder or barely touches it, where the two solutions can't be told
  // apart.
  if (squares <= HXL3_linear_resolution() * cylinder.distance) return {};
  const bool is_other = branches && branches->takes_other();
  // The root nearer to zero is the shorter way. With radius 5, from = (8, 3) and along = (1, 0),
  // middle is -8 and squares is 16: the roots are -4 and -12, and -4 is taken unless the other
  // branch is wanted.
  return on_line + (middle + ((middle > 0.0) != is_other ? -1.0 : 1.0) * std::sqrt(squares)) * *line;
}

// Two spheres intersect in a plane, so that all but one sphere become planes. Along an axis, at a known
// height, spheres and cylinders are circles, for which the same is true.
std::optional<HXL3_vec_3d> HXL3_point_resolver::intersect_spheres(HXL3_translation& onto_flat,
                                                                  const std::optional<HXL3_dir_3d>& axis,
                                                                  HXL3_branch_record* branches) {
  const auto project = [&](const HXL3_vec_3d& v) { return axis ? v - dot(v, *axis) * *axis : v; };
  struct sphere {
    HXL3_vec_3d centre;
    double squared_radius;
  };
  std::optional<sphere> first;
  for (const HXL3_offset_surface& each : loci_) {
    if (!is_round(each)) continue;
    sphere next{each.core.point, each.distance * each.distance};
    if (axis && each.shape == form::sphere) {
      // A sphere of radius 5 whose centre is 3 away along the axis is a circle of radius 4 at this
      // height. Planes added later are parallel to the axis and don't change the height.
      const double height = dot(point_ + onto_flat.vector() - next.centre, *axis);
      next.squared_radius -= height * height;
      if (next.squared_radius < 0.0) return {};
    }
    if (!first) {
      first = next;
      continue;
    }
    HXL3_dir_3d between;
    const double apart = normalise(project(next.centre - first->centre), between);
    // Concentric surfaces define no plane between them. The first one stands for both here, but
    // find() still checks the equations of each.
    if (HXL3_is_zero_length(apart)) continue;
    const double squares = first->squared_radius - next.squared_radius;
    // With radii 5 and 3 and centres 4 apart, the plane is 0.5 * (4 + 16 / 4) = 4 from the first
    // centre.
    const HXL3_vec_3d on_plane = first->centre + 0.5 * (apart + squares / apart) * between;
    onto_flat.move_onto({kind::plane, between, on_plane - point_});
  }
  const HXL3_vec_3d there = point_ + onto_flat.vector();
  if (!first) return there;

  // The planes intersect the last sphere in a circle or in two points, about their foot from its centre.
  HXL3_dir_3d outward;
  const HXL3_vec_3d offset = project(there - first->centre), free = onto_flat.free_part(offset);
  const bool is_at_foot = HXL3_is_zero_length(normalise(free, outward));
  const HXL3_vec_3d foot = there - free;
  const double radius = std::sqrt(first->squared_radius), height = length(offset - free),
               depth = radius - height;
  // Also true if the planes clearly miss the sphere: depth is then negative, half_chord becomes
  // zero and the foot is returned for the iteration to judge.
  const bool do_intersect = std::abs(depth) > HXL3_linear_resolution();
  if (is_at_foot) {
    // All solutions are equally near. The point may have come from one of them.
    const std::optional<HXL3_dir_3d> free_direction = onto_flat.any_free_direction();
    const auto has_come = [](const HXL3_offset_surface& each) { return !is_zero(each.separation_direction); };
    // Without a direction to leave the foot in, or without a record while a locus has a separation
    // direction, the point stays at the foot.
    if (!do_intersect || !free_direction || (!branches && std::ranges::any_of(loci_, has_come))) return there;
    outward = *free_direction;
  }
  if (do_intersect) {
    // Equals the root of radius² - height², as for radius 5 and height 3: 2 * 8 = 16, so 4.
    // Outward points to the side of the start, hence the positive sign leads to the nearer
    // solution.
    const double half_chord = std::sqrt(std::max(depth, 0.0) * (radius + height));
    return foot + (branches && branches->takes_other() ? -half_chord : half_chord) * outward;
  }
  // They touch in one point.
  loci_.push_back(axis ? HXL3_offset_surface::from(HXL3_ray_3d(foot, *axis), 0.0)
                       : HXL3_offset_surface::from(foot, 0.0));
  // Where surfaces touch, their gradients are parallel and the equations dependent. The locus just
  // added stays in loci_ and supplies the missing ones, without which find() could report the
  // point as loose.
  return foot;
}

HXL3_placed HXL3_point_resolver::find(bool may_have_freedom, HXL3_branch_record* branches) {
  const std::optional<HXL3_vec_3d> found = find_in_closed_form(branches);
  if (!found && branches) branches->miss_some();
  point_ = found.value_or(point_);
  step next;
  const auto propose = [&] { return length((next = find_step()).translation); };
  const auto judge = [&](double step_length, bool is_shorter) {
    // Dependent equations may seem independent before the point is at the solution.
    if (!next.is_determined && !may_have_freedom) return HXL3_newton_end::blocked;
    // While steps still get shorter, a small error isn't enough: the iteration goes on until the
    // step is negligible too.
    const bool is_there =
        next.error <= 1.0 && (!is_shorter || step_length <= 1e-3 * HXL3_linear_resolution());
    return is_there ? HXL3_newton_end::converged : HXL3_newton_end::running;
  };
  switch (HXL3_iterate_newton(propose, judge, [&] { return point_ += next.translation, true; })) {
    case HXL3_newton_end::blocked: return HXL3_placed::loose;
    case HXL3_newton_end::converged: return HXL3_placed::there;
    default: return HXL3_placed::lost;
  }
}

HXL3_point_resolver::step HXL3_point_resolver::find_step() {
  HXL3_translation shortest(HXL3_nearly_parallel);
  HXL3_vec_3d right_side;
  std::array<HXL3_vec_3d, 3> normal_matrix;
  double greatest = 0.0;
  for (const auto& [residual, gradient] : evaluate()) {
    greatest = std::max(greatest, std::abs(residual));
    // Each equation is linearised as a plane across its gradient: a residual of 2 puts it 2 back
    // along the gradient.
    shortest.move_onto({kind::plane, gradient, -residual * gradient});
    right_side -= residual * gradient;
    normal_matrix[0] += gradient.x * gradient, normal_matrix[1] += gradient.y * gradient;
    normal_matrix[2] += gradient.z * gradient;
  }
  const double error = greatest / HXL3_linear_resolution();
  // With fewer than three independent gradients the matrix is singular, and the division below
  // would fail. The error is that of the point before this step.
  if (!shortest.is_determined()) return {shortest.vector(), error, false};
  // Cramer's rule
  const auto& [row_x, row_y, row_z] = normal_matrix;
  // These cross products, divided by the determinant, are the columns of the inverse matrix. With
  // more than three equations the result is their least-squares solution.
  const HXL3_vec_3d x = cross(row_y, row_z), y = cross(row_z, row_x), z = cross(row_x, row_y);
  return {(right_side.x * x + right_side.y * y + right_side.z * z) / dot(row_x, x), error, true};
}
