/*
 * States the equations for distances along a line or in a plane and for tangencies, most of them
 * with a known contact. Constructors settle what has to stay the same during the iterations, such
 * as a sign, the roles of the ends or a scale, from the geometry as it is at that moment. After
 * that, evaluate() works from the current positions and directions. It gives each residual
 * together with its derivatives, a push at a point for a translation and a turn for a rotation, so
 * a changed residual needs changed pushes and turns.
 */
#include "numeric/rows/special_rows.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "model/relations.h"
#include "nodes/dimensions/d_node.h"

using kind = HXL3_g_node_type;

// --- Distances along a direction ---

HXL3_distance_along_row::HXL3_distance_along_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& from,
                                                 HXL3_g_node& third)
    : HXL3_matrix_row(system, d, 1),
      from_(end(from)),
      to_(end(*d.other_end(&from))),
      third_(end(third)),
      target_(target_distance(d)),
      is_in_plane_(third.geometry->is_plane()) {
  // The sign is chosen once, so that the iterations can't flip the second end to the other side.
  // With `from` along x and the plane's normal along z, direction() is -y. A second end at y = 3
  // then gives -3, so sign_ becomes -1 and evaluate() measures +3.
  if (const std::optional<HXL3_pla_3d> wall = is_in_plane_ ? d.side_plane_through(from) : std::nullopt) {
    if (dot(wall->normal, direction()) < 0.0) sign_ = -1.0;
    return;
  }
  // Ends that coincide have no direction between them, so the dimension has to supply the side.
  const HXL3_vec_3d way = to_->point - from_->point;
  if (dot(is_zero(way) ? d.separation_direction(from) : way, direction()) < 0.0) sign_ = -1.0;
}

// In a plane, the result has unit length only while `from` is parallel to that plane.
HXL3_vec_3d HXL3_distance_along_row::direction() const {
  return is_in_plane_ ? cross(from_->direction, third_->direction) : HXL3_vec_3d(third_->direction);
}

bool HXL3_distance_along_row::evaluate(HXL3_equation* equations) const {
  const HXL3_vec_3d offset = sign_ * (to_->point - from_->point), along = sign_ * direction();
  const double sign = target_.value() < 0.0 ? -1.0 : 1.0;  // a negative distance means the same
  // The product is the absolute value of the target. For -5 the sign is -1 and the residual is the
  // distance minus 5, whose derivative by the target is +1, the -sign passed on below.
  equations[0].residual = dot(offset, direction()) - sign * target_.value();
  equations[0].push(to_, to_->point, along);
  equations[0].push(from_, from_->point, -along);
  target_.change(equations[0], -sign);
  if (is_in_plane_) {
    // Both directions enter the triple product offset · (from × third). Rotating it cyclically
    // isolates the one that turns, which gives its torque.
    equations[0].turn(from_, cross(from_->direction, cross(third_->direction, offset)));
    equations[0].turn(third_, cross(third_->direction, cross(offset, from_->direction)));
  } else {
    equations[0].turn(third_, cross(third_->direction, offset));
  }
  return true;
}

HXL3_circle_tangency_row::HXL3_circle_tangency_row(HXL3_subdiagram& system, HXL3_d_node& d)
    : HXL3_pair_row(system, d, 1), target_(target_distance(d)) {}

bool HXL3_circle_tangency_row::evaluate(HXL3_equation* equations) const {
  HXL3_dir_3d apart;
  // The unit vector left in `apart` is also the derivative of the distance by the second centre.
  equations[0].residual = normalise(second_->point - first_->point, apart) - target_.value();
  equations[0].push_apart(first_, second_, second_->point, apart);
  target_.change(equations[0], -1.0);
  return true;
}

// --- Contacts that are known ---

namespace {

const HXL3_dir_3d& frame_axis(const HXL3_geometry_eval_cache& geometry, int i) {
  return i < 2 ? geometry.across[i] : geometry.direction;
}

// The normal of round geometry is the vector from its centre or apex to the contact, less this multiple of
// the part along the axis.
double axial_share(const HXL3_geometry& g) {
  // At 45°, a contact at height 1 and radius 1 has a share of 2. The axial part becomes 1 - 2 = -1
  // and the radial part stays 1, which is perpendicular to the wall's direction (1, 1).
  if (g.declared_kind() == kind::cone) return 1.0 / (g.cone_cos_alpha() * g.cone_cos_alpha());
  // A share of 1 leaves only the radial part, and 0 keeps the whole vector from the centre.
  return g.solving_kind() == kind::cylinder ? 1.0 : 0.0;
}

}  // namespace

// For a tangency, `third` is the contact and the ends are the pair. Otherwise the dimension joins
// the contact to one of the pair, and `third` is the other one. The pair is then sorted by type,
// in reverse if the lower one is a plane: a plane and a sphere give the sphere as tangent and the
// plane as normal.
HXL3_singular_tangent_row::roles HXL3_singular_tangent_row::assign_roles(const HXL3_d_node& d,
                                                                         HXL3_g_node& third) {
  const auto [end1, end2] = d.ends();
  roles ends{&third, end1, end2};
  if (!d.is_dimension(HXL3_TANGENT)) {
    const kind contact_kind =
        end1->type == kind::point || end2->type == kind::point ? kind::point : kind::line;
    ends = end1->type == contact_kind ? roles{end1, end2, &third} : roles{end2, end1, &third};
  }
  // The simpler geometry gives the tangents. A plane always gives the normal.
  if ((ends.tangent->type > ends.normal->type) !=
      (std::min(ends.tangent->type, ends.normal->type) == kind::plane))
    std::swap(ends.tangent, ends.normal);
  return ends;
}

HXL3_singular_tangent_row::HXL3_singular_tangent_row(HXL3_subdiagram& system, HXL3_d_node& d,
                                                     HXL3_g_node& third, bool has_second_equation)
    : HXL3_singular_tangent_row(system, d, assign_roles(d, third), has_second_equation) {}

HXL3_singular_tangent_row::HXL3_singular_tangent_row(HXL3_subdiagram& system, HXL3_d_node& d,
                                                     const roles& ends, bool has_second_equation)
    : HXL3_matrix_row(system, d, has_second_equation ? 2 : 1),
      contact_(end(*ends.contact)),
      tangent_(end(*ends.tangent)),
      normal_(end(*ends.normal)) {
  const HXL3_vec_3d spoke = contact_->point - tangent_->point;
  const auto steepness = [&](int i) { return std::abs(dot(spoke, frame_axis(*tangent_, i))); };
  // Around the axis nearest to the spoke, the tangent would be a cross product of almost parallel
  // vectors and could vanish. So axis() leaves that axis out.
  for (int i : {0, 1})
    if (steepness(i) > steepness(steepest_)) steepest_ = i;
  // A round normal and a tangent around an axis both grow with the size, so their product is an
  // area. A plane's normal has unit length and needs no scale. As the scale stays constant, it
  // adds no derivative.
  if (!normal_->geometry().is_plane() && length(spoke) > 0.0) scale_ = 1.0 / length(spoke);
}

HXL3_singular_tangent_row::tangent_axis HXL3_singular_tangent_row::axis(int equation) const {
  switch (tangent_->kind()) {
    case kind::line: return {tangent_->direction, false};
    // With steepest_ 2 the equations take axes 0 and 1, with steepest_ 0 they take axes 1 and 2.
    case kind::sphere: return {frame_axis(*tangent_, (steepest_ + 1 + equation) % 3), true};
    default: return {tangent_->direction, equation == 0};
  }
}

bool HXL3_singular_tangent_row::evaluate(HXL3_equation* equations) const {
  const HXL3_vec_3d centre = normal_->apex_or_centre(), spoke = contact_->point - tangent_->point,
                    arm = contact_->point - centre;
  const HXL3_dir_3d& across = normal_->direction;
  const bool is_plane = normal_->geometry().is_plane();
  const double share = axial_share(normal_->geometry());
  const HXL3_vec_3d normal = is_plane ? HXL3_vec_3d(across) : arm - share * dot(arm, across) * across;

  for (int i = 0; i < equation_count(); ++i) {
    HXL3_equation& equation = equations[i];
    const auto [direction, runs_around] = axis(i);
    const double scale = runs_around ? scale_ : 1.0;
    const HXL3_vec_3d tangent = scale * (runs_around ? cross(direction, spoke) : HXL3_vec_3d(direction));
    equation.residual = dot(normal, tangent);

    // Derivatives of the tangent.
    const HXL3_vec_3d by_spoke = runs_around ? scale * cross(normal, direction) : HXL3_vec_3d();
    const HXL3_vec_3d by_direction = runs_around ? scale * cross(spoke, normal) : normal;
    equation.push(contact_, contact_->point, by_spoke);
    equation.push(tangent_, tangent_->point, -by_spoke);
    equation.turn(tangent_, cross(direction, by_direction));

    // Derivatives of the normal.
    if (is_plane) {
      // Moving a plane without turning it leaves its normal as it is, so it gets no push.
      equation.turn(normal_, cross(across, tangent));
      continue;
    }
    // Multiplied out, the residual is arm · tangent - share * (arm · across) * (tangent · across).
    // The terms below are its derivatives by the arm and by the axis. The contact is pushed a
    // second time because it moves the arm as well as the spoke.
    const double lean = share * dot(tangent, across);
    const HXL3_vec_3d by_arm = tangent - lean * across;
    equation.push(contact_, contact_->point, by_arm);
    equation.push(normal_, centre, -by_arm);
    equation.turn(normal_, -cross(across, share * dot(arm, across) * tangent + lean * arm));
  }
  return true;
}

HXL3_singular_surface_tangent_row::HXL3_singular_surface_tangent_row(HXL3_subdiagram& system, HXL3_d_node& d,
                                                                     HXL3_g_node& sphere,
                                                                     HXL3_g_node& surface,
                                                                     HXL3_d_node& on_surface)
    : HXL3_matrix_row(system, d, surface.geometry->is_surface() ? 2 : 1),
      sphere_(end(sphere)),
      surface_(place(on_surface, surface)) {}

// The spoke may have no part along a tangent, which puts the centre on the normal through the
// contact. The radius doesn't occur, so this says nothing about the distance.
bool HXL3_singular_surface_tangent_row::evaluate(HXL3_equation* equations) const {
  const HXL3_located_place contact(surface_);
  if (!contact.is_defined()) return false;
  const HXL3_vec_3d spoke = contact.point.now - sphere_->point;
  for (int i = 0; i < equation_count(); ++i) {
    const HXL3_vec_3d& tangent = contact.tangents[i].now;
    equations[i].residual = dot(spoke, tangent);
    equations[i].push(sphere_, sphere_->point, -tangent);
    contact.push(equations[i], tangent);
    contact.turn(equations[i], contact.tangents[i], spoke);
  }
  return true;
}
