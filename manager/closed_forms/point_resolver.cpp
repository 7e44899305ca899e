#include "closed_forms/point_resolver.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "closed_forms/branch_record.h"
#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/approach.h"
#include "values/turn_and_shift.h"

using kind = HXL3_g_node_type;

HXL3_point_resolver::HXL3_point_resolver(HXL3_g_node& body)
    : body_(&body), start_(body.geometry->position()), at_(start_) {}

std::optional<HXL3_point_resolver> HXL3_point_resolver::read(HXL3_g_node& body,
                                                             std::span<HXL3_d_node* const> constraints) {
  if (body.type != kind::point) return {};
  HXL3_point_resolver point(body);
  point.surfaces_.reserve(constraints.size());
  for (const HXL3_d_node* d : constraints)
    if (!point.add(*d)) return {};
  return point;
}

std::optional<HXL3_dir_3d> HXL3_point_resolver::held_along(const HXL3_g_node& point, const HXL3_d_node& by) {
  const bool is_distance = by.is_dimension(HXL3_DISTANCE);
  const HXL3_g_node& other = by.g_node_1() == &point ? *by.g_node_2() : *by.g_node_1();
  const HXL3_geometry& g = *other.geometry;
  if (g.is_plane() && (is_distance || by.is_dimension(HXL3_COINCIDENT))) return g.direction();
  HXL3_dir_3d along;
  if (!is_distance || other.type != kind::point || by.dof() != 1 ||
      normalise(g.position() - point.geometry->position(), along) < HXL3_hardly_any)
    return {};
  return along;
}

bool HXL3_point_resolver::add(const HXL3_d_node& d) {
  const bool is_second = d.g_node_2() == body_;
  const HXL3_g_node& known = *(is_second ? d.g_node_1() : d.g_node_2());
  double distance = 0.0;
  if (d.is_dimension(HXL3_DISTANCE))
    d.stated_value(distance);
  else if (!d.is_dimension(HXL3_COINCIDENT) && !d.is_dimension(HXL3_CONCENTRIC))
    return false;
  const HXL3_geometry& g = *known.geometry;
  const auto lies_on = [&](const auto& core) {
    surfaces_.push_back(HXL3_offset_surface::from(core, g.radius()));
    return d.is_dimension(HXL3_COINCIDENT);
  };
  switch (g.solving_kind()) {
    case kind::point: surfaces_.push_back(HXL3_offset_surface::from(g.position(), distance)); break;
    case kind::line: {
      const std::optional<HXL3_pla_3d> wall = d.wall_on(known);
      surfaces_.push_back(wall ? HXL3_offset_surface::from(*wall, distance)
                               : HXL3_offset_surface::from(HXL3_ray_3d(g), distance));
      break;
    }
    case kind::plane:
      surfaces_.push_back(HXL3_offset_surface::from(HXL3_pla_3d(g), d.side_ahead_of(known) * distance));
      break;
    case kind::circle: surfaces_.push_back(HXL3_offset_surface::from(HXL3_pla_3d(g), 0.0)); [[fallthrough]];
    case kind::sphere: return lies_on(g.position());
    case kind::cylinder: return lies_on(HXL3_ray_3d(g));
    default: return false;
  }
  surfaces_.back().way_apart = d.way_apart_from(known);
  return true;
}

std::span<const HXL3_point_resolver::equation> HXL3_point_resolver::evaluate() {
  equations_.clear();
  equations_.reserve(3 * surfaces_.size());
  for (const HXL3_offset_surface& each : surfaces_) add_equations_of(each);
  return equations_;
}

void HXL3_point_resolver::add_equations_of(const HXL3_offset_surface& held) {
  if (!held.is_line() && !held.is_point()) {
    const auto [distance, away] = held.from_core(at_);
    equations_.push_back({distance - held.distance, away});
    return;
  }
  const HXL3_dir_3d along = held.is_line() ? held.core.direction : HXL3_dir_3d::z_axis();
  HXL3_dir_3d e1, e2;
  complete_frame(along, e1, e2);
  const HXL3_vec_3d offset = at_ - held.core.point;
  for (const HXL3_dir_3d& axis : {e1, e2}) equations_.push_back({dot(offset, axis), axis});
  if (held.is_point()) equations_.push_back({dot(offset, along), along});
}

// The nearest place on planes, spheres and cylinders side by side, or where a line runs through a cylinder,
// however far that is. None where others take part.
std::optional<HXL3_vec_3d> HXL3_point_resolver::meet(HXL3_branch_record* branches) {
  HXL3_shift shift(HXL3_hardly_crossing);
  std::optional<HXL3_dir_3d> axis;  // of the cylinders
  bool are_side_by_side = true;
  for (const HXL3_offset_surface& each : surfaces_) {
    const HXL3_dir_3d& direction = each.core.direction;
    if (each.shape == HXL3_offset_surface::form::plane) {
      shift.go_to({kind::plane, direction, each.plane().point - at_});
    } else if (each.is_line()) {
      shift.go_to({kind::line, direction, each.core.point - at_});
    } else if (each.shape == HXL3_offset_surface::form::cylinder) {
      are_side_by_side &= !axis || parallel(*axis, direction);
      axis = direction;
    }
  }
  if (!axis) return meet_round(shift, {}, branches);
  const HXL3_vec_3d slide = shift.free_part(*axis);
  const bool slides = HXL3_is_zero_angle(length(*axis - slide)),
             is_barred = HXL3_is_zero_angle(length(slide));
  const auto is_sphere = [](const auto& each) { return each.shape == HXL3_offset_surface::form::sphere; };
  if (!are_side_by_side || (slides ? std::ranges::any_of(surfaces_, is_sphere) : !is_barred))
    return meet_on_line(shift, branches);
  if (slides) shift.go_to({kind::plane, *axis, {}});
  return meet_round(shift, axis, branches);
}

std::optional<HXL3_vec_3d> HXL3_point_resolver::meet_on_line(const HXL3_shift& shift,
                                                             HXL3_branch_record* branches) const {
  const std::optional<HXL3_dir_3d> line = shift.last_free_way();
  const auto is_round = [](const HXL3_offset_surface& each) {
    return each.shape != HXL3_offset_surface::form::plane && !each.is_line();
  };
  if (!line || std::ranges::count_if(surfaces_, is_round) != 1) return {};
  const HXL3_offset_surface& cylinder = *std::ranges::find_if(surfaces_, is_round);
  const HXL3_dir_3d& axis = cylinder.core.direction;
  const auto across = [&axis](const HXL3_vec_3d& way) { return way - dot(way, axis) * axis; };
  const HXL3_vec_3d there = at_ + shift.way(), from = across(there - cylinder.core.point),
                    along = across(*line);
  const double size = dot(along, along), middle = -dot(from, along) / size,
               squares = (cylinder.distance * cylinder.distance - dot(from, from)) / size + middle * middle;
  if (squares <= HXL3_linear_resolution() * cylinder.distance) return {};
  const bool is_other = branches && branches->takes_other();
  return there + (middle + ((middle > 0.0) != is_other ? -1.0 : 1.0) * std::sqrt(squares)) * *line;
}

// Spheres meet in a plane. Seen along an axis, at a given height, they are circles like cylinders, and so do
// these.
std::optional<HXL3_vec_3d> HXL3_point_resolver::meet_round(HXL3_shift& shift,
                                                           const std::optional<HXL3_dir_3d>& axis,
                                                           HXL3_branch_record* branches) {
  const auto across = [&](const HXL3_vec_3d& way) { return axis ? way - dot(way, *axis) * *axis : way; };
  struct ball {
    HXL3_vec_3d centre;
    double squared_radius;
  };
  std::optional<ball> first;
  for (const HXL3_offset_surface& each : surfaces_) {
    if (each.shape == HXL3_offset_surface::form::plane || each.is_line()) continue;
    ball next{each.core.point, each.distance * each.distance};
    if (axis && each.shape == HXL3_offset_surface::form::sphere) {
      const double height = dot(at_ + shift.way() - next.centre, *axis);
      next.squared_radius -= height * height;
      if (next.squared_radius < 0.0) return {};
    }
    if (!first) {
      first = next;
      continue;
    }
    HXL3_dir_3d between;
    const double apart = normalise(across(next.centre - first->centre), between);
    if (HXL3_is_zero_length(apart)) continue;
    const double squares = first->squared_radius - next.squared_radius;
    const HXL3_vec_3d on_plane = first->centre + 0.5 * (apart + squares / apart) * between;
    shift.go_to({kind::plane, between, on_plane - at_});
  }
  const HXL3_vec_3d there = at_ + shift.way();
  if (!first) return there;
  HXL3_dir_3d along;
  const HXL3_vec_3d offset = across(there - first->centre), free = shift.free_part(offset);
  const bool is_halfway = HXL3_is_zero_length(normalise(free, along));
  const HXL3_vec_3d foot = there - free;
  const double radius = std::sqrt(first->squared_radius), held = length(offset - free), depth = radius - held;
  const bool is_at_depth = std::abs(depth) > HXL3_linear_resolution();
  if (is_halfway) {
    // One place is as near as the other, unless it has come there from one of them.
    const std::optional<HXL3_dir_3d> free_way = shift.any_free_way();
    const auto has_come = [](const HXL3_offset_surface& each) { return !is_zero(each.way_apart); };
    if (!is_at_depth || !free_way || (!branches && std::ranges::any_of(surfaces_, has_come))) return there;
    along = *free_way;
  }
  if (is_at_depth) {
    const double way = std::sqrt(std::max(depth, 0.0) * (radius + held));
    return foot + (branches && branches->takes_other() ? -way : way) * along;
  }
  // They touch, which holds it in one place.
  surfaces_.push_back(axis ? HXL3_offset_surface::from(HXL3_ray_3d(foot, *axis), 0.0)
                           : HXL3_offset_surface::from(foot, 0.0));
  return foot;
}

HXL3_placed HXL3_point_resolver::place(bool may_be_loose, HXL3_branch_record* branches) {
  const std::optional<HXL3_vec_3d> met = meet(branches);
  if (!met && branches) branches->miss_some();
  at_ = met.value_or(at_);
  proposal next;
  const auto propose = [&] { return length((next = propose_step()).step); };
  const auto judge = [&](double way, bool is_shorter) {
    // Before it is in place, some that say the same seem to hold it.
    if (!next.is_held && !may_be_loose) return HXL3_approached::blocked;
    const bool is_there = next.error <= 1.0 && (!is_shorter || way <= 1e-3 * HXL3_linear_resolution());
    return is_there ? HXL3_approached::there : HXL3_approached::not_yet;
  };
  switch (HXL3_approach(propose, judge, [&] { return at_ += next.step, true; })) {
    case HXL3_approached::blocked: return HXL3_placed::loose;
    case HXL3_approached::there: break;
    default: return HXL3_placed::lost;
  }
  body_->geometry->apply_current(HXL3_transform_3d::translation_between(start_, at_));
  return HXL3_placed::there;
}

HXL3_point_resolver::proposal HXL3_point_resolver::propose_step() {
  HXL3_shift shift(HXL3_hardly_crossing);
  HXL3_vec_3d pull;
  std::array<HXL3_vec_3d, 3> rows;  // of the normal matrix
  double greatest = 0.0;
  for (const auto& [residual, gradient] : evaluate()) {
    greatest = std::max(greatest, std::abs(residual));
    shift.go_to({kind::plane, gradient, -residual * gradient});
    pull -= residual * gradient;
    rows[0] += gradient.x * gradient, rows[1] += gradient.y * gradient, rows[2] += gradient.z * gradient;
  }
  const double error = greatest / HXL3_linear_resolution();
  if (!shift.is_held()) return {shift.way(), error, false};
  // The inverse, times the determinant.
  const HXL3_vec_3d x = cross(rows[1], rows[2]), y = cross(rows[2], rows[0]), z = cross(rows[0], rows[1]);
  return {(pull.x * x + pull.y * y + pull.z * z) / dot(rows[0], x), error, true};
}
