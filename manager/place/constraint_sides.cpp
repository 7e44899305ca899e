/*
 * Tells from a constraint and the kinds of its ends whether it has several branches of solutions,
 * and how to shift a body towards another one. That shift is a start for solving, so it needn't
 * meet the constraint itself.
 */
#include "place/constraint_sides.h"

#include <algorithm>
#include <utility>

#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"

bool HXL3_has_sides(const HXL3_d_node& d) {
  if (d.is_dimension(HXL3_SYMMETRIC)) return d.g_node_1()->geometry->has_direction();
  return d.is_dimension(HXL3_TANGENT) || (d.is_dimension(HXL3_DISTANCE) && !HXL3_is_about_points(d));
}

bool HXL3_have_sides(std::span<HXL3_d_node* const> constraints) {
  return !std::ranges::all_of(constraints, [](const HXL3_d_node* d) { return HXL3_is_about_points(*d); });
}

HXL3_vec_3d HXL3_translation_across(const HXL3_d_node& d, HXL3_g_node& body) {
  const HXL3_geometry *own = d.g_node_1()->geometry.get(), *other = d.g_node_2()->geometry.get();
  if (HXL3_free_body_of(*d.g_node_1()) != &body) std::swap(own, other);
  const HXL3_vec_3d gap = own->is_plane() ? other->position() - own->closest_point_to(other->position(), true)
                                          : other->closest_point_to(own->position(), true) - own->position();
  const double radii = own->radius_or_none() + other->radius_or_none();
  // The gap leads from the body to the other end, so twice the gap mirrors it: from 3 in front of
  // a plane to 3 behind.
  if (own->is_plane() || other->is_plane() || radii == 0.0) return 2.0 * gap;
  // With radii 1 and 3, a gap of 2 is less than 4, so the body moves 8 away, to a gap of 10. From
  // a gap of 4 or more it moves onto the other centre or axis.
  return length(gap) < radii ? -2.0 * radii * unit_or(gap, HXL3_dir_3d::x_axis()) : gap;
}

bool HXL3_may_be_parallel(const HXL3_d_node& d) {
  using enum HXL3_g_node_type;
  constexpr std::uint32_t straight = HXL3_axial_kinds | HXL3_kind_bit(sweep_surface),
                          beside_circle = HXL3_axial_kinds | HXL3_kind_bit(plane);
  const HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
  if (!d.is_dimension(HXL3_TANGENT) && !d.is_dimension(HXL3_DISTANCE)) return false;
  return (end1.has_type(straight) && end2.has_type(straight)) ||
         (end1.type == circle && end2.has_type(beside_circle)) ||
         (end1.has_type(beside_circle) && end2.type == circle);
}
