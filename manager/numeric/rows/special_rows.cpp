#include "numeric/rows/special_rows.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "model/relations.h"
#include "nodes/dimensions/d_node.h"

using kind = HXL3_g_node_type;

// --- Distances along a direction ---

HXL3_distance_along_row::HXL3_distance_along_row(HXL3_equation_system& system, HXL3_d_node& d,
                                                 HXL3_g_node& from, HXL3_g_node& third)
    : HXL3_matrix_row(system, d, 1),
      from_(end(from)),
      to_(end(*d.other_end(&from))),
      third_(end(third)),
      asked_(asked_distance(d)),
      is_in_plane_(third.geometry->is_plane()) {
  const HXL3_vec_3d way = to_->point - from_->point;
  if (dot(is_zero(way) ? d.way_apart_from(from) : way, direction()) < 0.0) sign_ = -1.0;
}

HXL3_vec_3d HXL3_distance_along_row::direction() const {
  return is_in_plane_ ? cross(from_->direction, third_->direction) : HXL3_vec_3d(third_->direction);
}

bool HXL3_distance_along_row::evaluate(HXL3_equation* equations) const {
  const HXL3_vec_3d offset = sign_ * (to_->point - from_->point), along = sign_ * direction();
  const double sign = asked_.value() < 0.0 ? -1.0 : 1.0;  // it is a distance all the same
  equations[0].residual = dot(offset, direction()) - sign * asked_.value();
  equations[0].push(to_, to_->point, along);
  equations[0].push(from_, from_->point, -along);
  asked_.change(equations[0], -sign);
  if (is_in_plane_) {
    equations[0].turn(from_, cross(from_->direction, cross(third_->direction, offset)));
    equations[0].turn(third_, cross(third_->direction, cross(offset, from_->direction)));
  } else {
    equations[0].turn(third_, cross(third_->direction, offset));
  }
  return true;
}

namespace {

const HXL3_g_node* plane_under(const HXL3_h_node& half) {
  const HXL3_g_node* other = half.d_node().other_end(half.owner());
  return half.d_node().is_coincident() && other->geometry->is_plane() ? other : nullptr;
}

bool lies_in(const HXL3_g_node& g, const HXL3_g_node& plane) {
  if (g.level_not_0() && plane.level_not_0()) return HXL3_lies_on(*g.geometry, false, *plane.geometry, false);
  for (const HXL3_h_node& half : g.h_nodes)
    if (plane_under(half) == &plane) return true;
  return false;
}

HXL3_vec_3d way_between(const HXL3_ray_3d& first, bool is_first_line, const HXL3_ray_3d& second,
                        bool is_second_line) {
  const HXL3_vec_3d offset = second.point - first.point;
  if (is_first_line) return offset - dot(offset, first.direction) * first.direction;
  return is_second_line ? offset - dot(offset, second.direction) * second.direction : offset;
}

// One of them may lie inside of the other, unless they are of one size.
std::array<double, 2> signs_of_radii(double apart, double r1, double r2) {
  if (apart > std::max(r1, r2) || HXL3_equal_lengths(r1, r2)) return {1.0, 1.0};
  return r1 < r2 ? std::array{-1.0, 1.0} : std::array{1.0, -1.0};
}

}  // namespace

bool HXL3_flat_tangency_row::states(const HXL3_d_node& d) {
  const HXL3_g_node *end1 = d.given_g_node_1(), *end2 = d.given_g_node_2();
  const auto is_circle = [](const HXL3_g_node* end) { return end->type == kind::circle; };
  const auto is_flat = [&](const HXL3_g_node* end) { return is_circle(end) || end->type == kind::line; };
  if (!d.is_dimension(HXL3_TANGENT) || !is_flat(end1) || !is_flat(end2)) return false;
  const auto lies_in_plane_with = [](const HXL3_g_node& circle, const HXL3_g_node& other) {
    for (const HXL3_h_node& half : circle.h_nodes)
      if (const HXL3_g_node* plane = plane_under(half); plane && lies_in(other, *plane)) return true;
    return false;
  };
  return (is_circle(end1) && lies_in_plane_with(*end1, *end2)) ||
         (is_circle(end2) && lies_in_plane_with(*end2, *end1));
}

double HXL3_flat_tangency_row::asked_apart(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  const auto is_line = [](const HXL3_geometry& g) { return g.solving_kind() == kind::line; };
  const double apart = length(way_between(HXL3_ray_3d(g1), is_line(g1), HXL3_ray_3d(g2), is_line(g2)));
  const double r1 = g1.radius_or_none(), r2 = g2.radius_or_none();
  const auto [sign1, sign2] = signs_of_radii(apart, r1, r2);
  return sign1 * r1 + sign2 * r2;
}

HXL3_flat_tangency_row::HXL3_flat_tangency_row(HXL3_equation_system& system, HXL3_d_node& d)
    : HXL3_matrix_row(system, d, 1),
      first_(end(*d.g_node_1())),
      second_(end(*d.g_node_2())),
      radius1_(radius(first_)),
      radius2_(radius(second_)),
      signs_(signs_of_radii(length(way()), radius1_.value(), radius2_.value())) {}

HXL3_vec_3d HXL3_flat_tangency_row::way() const {
  return way_between({first_->point, first_->direction}, first_->kind() == kind::line,
                     {second_->point, second_->direction}, second_->kind() == kind::line);
}

bool HXL3_flat_tangency_row::evaluate(HXL3_equation* equations) const {
  HXL3_dir_3d apart;
  equations[0].residual =
      normalise(way(), apart) - signs_[0] * radius1_.value() - signs_[1] * radius2_.value();
  // Along a line it is felt where the circle is.
  equations[0].push_apart(first_, second_, (second_->kind() == kind::line ? first_ : second_)->point, apart);
  equations[0].change(radius1_, -signs_[0]);
  equations[0].change(radius2_, -signs_[1]);
  return true;
}

// --- Contacts that are known ---

namespace {

const HXL3_dir_3d& frame_axis(const HXL3_geometry_eval_cache& geometry, int i) {
  return i < 2 ? geometry.across[i] : geometry.direction;
}

}  // namespace

HXL3_singular_tangent_row::roles HXL3_singular_tangent_row::assign_roles(const HXL3_d_node& d,
                                                                         HXL3_g_node& third) {
  const auto [end1, end2] = d.ends();
  roles ends{&third, end1, end2};
  if (!d.is_dimension(HXL3_TANGENT)) {
    const kind contact_kind =
        end1->type == kind::point || end2->type == kind::point ? kind::point : kind::line;
    ends = end1->type == contact_kind ? roles{end1, end2, &third} : roles{end2, end1, &third};
  }
  // The simpler one tells its tangents, but a plane has no more than a normal.
  if ((ends.tangent->type > ends.normal->type) !=
      (std::min(ends.tangent->type, ends.normal->type) == kind::plane))
    std::swap(ends.tangent, ends.normal);
  return ends;
}

HXL3_singular_tangent_row::HXL3_singular_tangent_row(HXL3_equation_system& system, HXL3_d_node& d,
                                                     HXL3_g_node& third, bool has_second_equation)
    : HXL3_singular_tangent_row(system, d, assign_roles(d, third), has_second_equation) {}

HXL3_singular_tangent_row::HXL3_singular_tangent_row(HXL3_equation_system& system, HXL3_d_node& d,
                                                     const roles& ends, bool has_second_equation)
    : HXL3_matrix_row(system, d, has_second_equation ? 2 : 1),
      contact_(end(*ends.contact)),
      tangent_(end(*ends.tangent)),
      normal_(end(*ends.normal)) {
  const HXL3_vec_3d spoke = contact_->point - tangent_->point;
  const auto steepness = [&](int i) { return std::abs(dot(spoke, frame_axis(*tangent_, i))); };
  for (int i : {0, 1})
    if (steepness(i) > steepness(steepest_)) steepest_ = i;
  if (!normal_->geometry().is_plane() && length(spoke) > 0.0) scale_ = 1.0 / length(spoke);
}

HXL3_singular_tangent_row::tangent_axis HXL3_singular_tangent_row::axis(int equation) const {
  switch (tangent_->kind()) {
    case kind::line: return {tangent_->direction, false};
    case kind::sphere: return {frame_axis(*tangent_, (steepest_ + 1 + equation) % 3), true};
    default: return {tangent_->direction, equation == 0};
  }
}

bool HXL3_singular_tangent_row::evaluate(HXL3_equation* equations) const {
  const HXL3_vec_3d spoke = contact_->point - tangent_->point, arm = contact_->point - normal_->point;
  const HXL3_dir_3d& across = normal_->direction;
  const bool is_plane = normal_->geometry().is_plane(), is_cylinder = normal_->kind() == kind::cylinder;
  const HXL3_vec_3d normal = is_plane      ? HXL3_vec_3d(across)
                             : is_cylinder ? arm - dot(arm, across) * across
                                           : arm;

  for (int i = 0; i < equation_count(); ++i) {
    HXL3_equation& equation = equations[i];
    const auto [direction, runs_around] = axis(i);
    const double scale = runs_around ? scale_ : 1.0;
    const HXL3_vec_3d tangent = scale * (runs_around ? cross(direction, spoke) : HXL3_vec_3d(direction));
    equation.residual = dot(normal, tangent);

    // By the tangent.
    const HXL3_vec_3d by_spoke = runs_around ? scale * cross(normal, direction) : HXL3_vec_3d();
    const HXL3_vec_3d by_direction = runs_around ? scale * cross(spoke, normal) : normal;
    equation.push(contact_, contact_->point, by_spoke);
    equation.push(tangent_, tangent_->point, -by_spoke);
    equation.turn(tangent_, cross(direction, by_direction));

    // By the normal.
    if (is_plane) {
      equation.turn(normal_, cross(across, tangent));
      continue;
    }
    const double lean = is_cylinder ? dot(tangent, across) : 0.0;
    const HXL3_vec_3d by_arm = tangent - lean * across;
    equation.push(contact_, contact_->point, by_arm);
    equation.push(normal_, normal_->point, -by_arm);
    if (is_cylinder) equation.turn(normal_, -cross(across, dot(arm, across) * tangent + lean * arm));
  }
  return true;
}

HXL3_singular_surface_tangent_row::HXL3_singular_surface_tangent_row(HXL3_equation_system& system,
                                                                     HXL3_d_node& d, HXL3_g_node& sphere,
                                                                     HXL3_g_node& surface,
                                                                     HXL3_d_node& on_surface)
    : HXL3_matrix_row(system, d, 2), sphere_(end(sphere)), surface_(place(on_surface, surface)) {}

bool HXL3_singular_surface_tangent_row::evaluate(HXL3_equation* equations) const {
  const HXL3_located_place contact(surface_);
  if (!contact.is_defined()) return false;
  const HXL3_vec_3d spoke = contact.point.now - sphere_->point;
  for (int i : {0, 1}) {
    const HXL3_vec_3d& tangent = contact.tangents[i].now;
    equations[i].residual = dot(spoke, tangent);
    equations[i].push(sphere_, sphere_->point, -tangent);
    contact.push(equations[i], tangent);
    contact.turn(equations[i], contact.tangents[i], spoke);
  }
  return true;
}
