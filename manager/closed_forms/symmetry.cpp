/*
 * Turns a symmetry into conditions on the one body that still moves: a pair of directions to align
 * and an incidence to meet. HXL3_read_symmetry finds which of the three geometries belongs to the
 * body. For either image, HXL3_conditions_of_image reflects the other one; for the plane,
 * find_mirror computes the mirror between both. HXL3_go_to_image applies the same conditions to a
 * geometry at once, first the rotation and then the translation.
 */
#include "closed_forms/symmetry.h"

#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/rows/symmetry_row.h"
#include "values/pla_3d.h"

namespace {

using kind = HXL3_g_node_type;

// A circle counts as a point although it has an axis: its centre is what has to meet the image,
// and its direction goes into the direction pair.
kind locus_of(const HXL3_geometry& g) {
  return g.is_plane()                                       ? kind::plane
         : g.has_axis() && g.solving_kind() != kind::circle ? kind::line
                                                            : kind::point;
}

// The plane that bisects the angle between two directions, or else the distance between two positions.
std::optional<HXL3_pla_3d> find_mirror(const HXL3_geometry& g1, const HXL3_geometry& g2, bool is_opposite) {
  const kind locus = locus_of(g1);
  const HXL3_dir_3d direction1 = g1.direction(), direction2 = oriented(is_opposite, g2.direction());
  const HXL3_vec_3d difference = direction1 - direction2;
  // A plane across d1 - d2 reflects the unit direction d1 to d2, so the difference can serve as
  // normal. Between nearly equal directions it vanishes, and the offset of the positions has to
  // replace it.
  const bool is_angle = locus != kind::point && !HXL3_is_zero_angle(length(difference));
  HXL3_vec_3d position1 = g1.position(), position2 = g2.position();
  if (locus == kind::line) HXL3_ray_3d(g1).closest_points(position1, position2, HXL3_ray_3d(g2));
  if (!is_angle && (locus == kind::plane || is_zero(position2 - position1))) return {};
  const HXL3_dir_3d normal = unit(is_angle ? difference : position2 - position1);
  if (locus != kind::plane) return HXL3_pla_3d(0.5 * (position1 + position2), normal);
  // All points that have the same height over both planes.
  const double height = (dot(position1, direction1) - dot(position2, direction2)) / length(difference);
  // For planes at z = 2 facing z and at z = 6 facing -z, the height is (2 + 6) / 2 = 4, which is
  // halfway.
  return HXL3_pla_3d(height * normal, normal);
}

}  // namespace

HXL3_symmetry_conditions HXL3_conditions_of_image(const HXL3_geometry& moving, const HXL3_geometry& original,
                                                  const HXL3_pla_3d& mirror, bool is_opposite) {
  HXL3_symmetry_conditions found;
  const HXL3_dir_3d direction = oriented(is_opposite, reflect(original.direction(), mirror));
  if (moving.has_direction()) found.directions = HXL3_direction_pair{moving.direction(), direction};
  found.incidence = {.locus = locus_of(moving),
                     .direction = direction,
                     .own = moving.position(),
                     .known = reflect(original.position(), mirror)};
  return found;
}

void HXL3_go_to_image(HXL3_g_node& body, const HXL3_g_node& original, const HXL3_g_node& mirror) {
  HXL3_geometry& own = *body.geometry;
  const auto [directions, incidence] =
      HXL3_conditions_of_image(own, *original.geometry, HXL3_pla_3d(*mirror.geometry));
  if (directions) {
    const auto& [from, to, may_be_opposite] = *directions;
    const HXL3_direction_pair nearest{from, oriented(dot(from, to) < 0.0, to)};
    HXL3_transform_3d rotation{HXL3_find_rotation({&nearest, 1}), {}};
    // The rotation keeps the own position in place, so the incidence computed before it still
    // gives the right translation below.
    rotation.place_point(incidence.own, incidence.own);
    own.apply_current(rotation);
  }
  own.apply_current(HXL3_transform_3d::translation_by(incidence.shortest_translation()));
  if (HXL3_may_have_any_radius(body)) own.move_radius_to(original.geometry->radius());
}

std::optional<HXL3_symmetry_conditions> HXL3_read_symmetry(const HXL3_d_node& symmetry,
                                                           const HXL3_g_node& body) {
  const auto is_own = [&body](HXL3_g_node* g) { return g->set_or_self() == &body; };
  HXL3_g_node *first = symmetry.g_node_1(), *second = symmetry.g_node_2(), *plane = symmetry.symmetry_plane();
  // The sum counts how many of the three are on the body; with two or more, no geometry would be
  // left that is known.
  if (is_own(first) + is_own(second) + is_own(plane) != 1 || first->n_parameters() > 0) return {};
  const HXL3_geometry &g1 = *first->geometry, &g2 = *second->geometry, &mirror = *plane->geometry;
  const bool is_opposite = HXL3_symmetry_row::shall_be_opposite(symmetry);
  if (is_own(first)) return HXL3_conditions_of_image(g1, g2, HXL3_pla_3d(mirror), is_opposite);
  if (is_own(second)) return HXL3_conditions_of_image(g2, g1, HXL3_pla_3d(mirror), is_opposite);

  const std::optional<HXL3_pla_3d> found = find_mirror(g1, g2, is_opposite);
  if (!found) return {};
  // The sign of the found normal depends on the order of the two geometries, so the sense nearer
  // to the present one is taken.
  const HXL3_dir_3d now = mirror.direction();
  return HXL3_symmetry_conditions{
      HXL3_direction_pair{now, oriented(dot(found->normal, now) < 0.0, found->normal)},
      {.locus = kind::plane,
       .direction = now,
       .is_locus_on_body = true,
       .own = mirror.position(),
       .known = found->point}};
}
