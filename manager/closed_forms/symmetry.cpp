#include "closed_forms/symmetry.h"

#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/rows/symmetry_row.h"
#include "values/pla_3d.h"

namespace {

using kind = HXL3_g_node_type;

kind place_kind(const HXL3_geometry& g) {
  return g.is_plane()                                       ? kind::plane
         : g.has_axis() && g.solving_kind() != kind::circle ? kind::line
                                                            : kind::point;
}

// Halfway between the places, or else between the directions.
std::optional<HXL3_pla_3d> find_mirror(const HXL3_geometry& g1, const HXL3_geometry& g2, bool is_opposite) {
  const kind on = place_kind(g1);
  const HXL3_dir_3d direction1 = g1.direction(), direction2 = oriented(is_opposite, g2.direction());
  const HXL3_vec_3d leaning = direction1 - direction2;
  const bool do_lean = on != kind::point && !HXL3_is_zero_angle(length(leaning));
  HXL3_vec_3d place1 = g1.position(), place2 = g2.position();
  if (on == kind::line) HXL3_ray_3d(g1).closest_points(place1, place2, HXL3_ray_3d(g2));
  if (!do_lean && (on == kind::plane || is_zero(place2 - place1))) return {};
  const HXL3_dir_3d normal = unit(do_lean ? leaning : place2 - place1);
  if (on != kind::plane) return HXL3_pla_3d(0.5 * (place1 + place2), normal);
  // All that is as far ahead of the one plane as of the other.
  const double ahead = (dot(place1, direction1) - dot(place2, direction2)) / length(leaning);
  return HXL3_pla_3d(ahead * normal, normal);
}

}  // namespace

HXL3_told_by_symmetry HXL3_tell_image(const HXL3_geometry& moving, const HXL3_geometry& original,
                                      const HXL3_pla_3d& mirror, bool is_opposite) {
  HXL3_told_by_symmetry told;
  const HXL3_dir_3d direction = oriented(is_opposite, reflect(original.direction(), mirror));
  if (moving.has_direction()) told.turn = HXL3_direction_pair{moving.direction(), direction};
  told.place = {.place = {place_kind(moving), direction, {}},
                .from = moving.position(),
                .to = reflect(original.position(), mirror)};
  return told;
}

void HXL3_go_to_image(HXL3_g_node& body, const HXL3_g_node& original, const HXL3_g_node& mirror) {
  HXL3_geometry& own = *body.geometry;
  const auto [turn, there] = HXL3_tell_image(own, *original.geometry, HXL3_pla_3d(*mirror.geometry));
  if (turn) {
    const HXL3_direction_pair nearest{turn->from, oriented(dot(turn->from, turn->to) < 0.0, turn->to)};
    HXL3_transform_3d motion{HXL3_find_rotation({&nearest, 1}), {}};
    motion.place_point(there.from, there.from);
    own.apply_current(motion);
  }
  own.apply_current(HXL3_transform_3d::translation_by(there.shift()));
  if (HXL3_may_have_any_radius(body)) own.move_radius_to(original.geometry->radius());
}

std::optional<HXL3_told_by_symmetry> HXL3_read_symmetry(const HXL3_d_node& symmetry,
                                                        const HXL3_g_node& body) {
  const auto is_own = [&body](HXL3_g_node* g) { return g->set_or_self() == &body; };
  HXL3_g_node *first = symmetry.g_node_1(), *second = symmetry.g_node_2(), *plane = symmetry.symmetry_plane();
  if (is_own(first) + is_own(second) + is_own(plane) != 1 || first->n_parameters() > 0) return {};
  const HXL3_geometry &g1 = *first->geometry, &g2 = *second->geometry, &mirror = *plane->geometry;
  const bool is_opposite = HXL3_symmetry_row::shall_be_opposite(symmetry);
  if (is_own(first)) return HXL3_tell_image(g1, g2, HXL3_pla_3d(mirror), is_opposite);
  if (is_own(second)) return HXL3_tell_image(g2, g1, HXL3_pla_3d(mirror), is_opposite);

  const std::optional<HXL3_pla_3d> found = find_mirror(g1, g2, is_opposite);
  if (!found) return {};
  const HXL3_dir_3d now = mirror.direction();
  return HXL3_told_by_symmetry{
      HXL3_direction_pair{now, oriented(dot(found->normal, now) < 0.0, found->normal)},
      {.place = {kind::plane, now, {}}, .turns = true, .from = mirror.position(), .to = found->point}};
}
