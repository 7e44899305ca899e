/*
 * Decides whether the constraints of a supposed image leave it no other place than that of the
 * mirrored original. The constraints are gathered first, without those that repeat others, until
 * no freedom is left; then they are tested for independence, and the solution they have at the
 * image is compared with the one at the mirrored original. Whether the direction is known has to
 * be said before the first constraint comes in, since it changes how freedoms are counted.
 */
#include "graph/preproc/symmetry/mirrored_place.h"

#include <algorithm>

#include "closed_forms/fixed_constraint_list.h"
#include "graph/resolve/graph_incidence.h"
#include "graph/resolve/independent_constraints.h"
#include "nodes/dimensions/d_node.h"

namespace {

// What lies on a line lies on all surfaces that hold the line.
bool follows_from(const HXL3_h_node& a, const HXL3_h_node& b) {
  HXL3_g_node &to_a = *a.partner()->owner(), &to_b = *b.partner()->owner();
  const bool is_angular = a.d_node().is_angle_like();
  if (is_angular != b.d_node().is_angle_like()) return false;
  if (is_angular) return to_a.is_parallel(to_b);
  return HXL3_g_node::same_centre(to_a, to_b) || HXL3_implied_to_lie_on({to_a}, {to_b}) ||
         HXL3_implied_to_lie_on({to_b}, {to_a});
}

// Looks the same way as the image that it is compared with.
HXL3_geometry mirrored(const HXL3_geometry& g, const HXL3_pla_3d& mirror, const HXL3_geometry& image) {
  HXL3_ray_3d axis = HXL3_ray_3d(g).reflect(mirror);
  axis.direction = oriented_like(image.direction(), axis.direction);
  return {g.solving_kind(), HXL3_geometry_data(axis, g.radius())};
}

}  // namespace

int HXL3_mirrored_place::freedoms_left() const {
  // With a known direction both sides of the count leave out rotations: a line with 2 freedoms of
  // position is then full after constraints that take 2.
  int freedoms = knows_direction_ ? image_.geometry->n_position_dof() : image_.geometry->n_dof();
  for (const HXL3_h_node* half : constraints_) {
    const HXL3_d_node& d = half->d_node();
    freedoms -= knows_direction_ ? d.position_dof() : d.dof();
  }
  return freedoms;
}

void HXL3_mirrored_place::add(HXL3_h_node& half) {
  if (freedoms_left() <= 0) return;
  if (std::ranges::none_of(constraints_,
                           [&](const HXL3_h_node* other) { return follows_from(half, *other); }))
    constraints_.push_back(&half);
}

bool HXL3_mirrored_place::is_certain() const {
  if (freedoms_left() > 0) return false;
  HXL3_ptr_array<HXL3_h_node> constraints;
  for (HXL3_h_node* half : constraints_) constraints.append(half);
  // The count alone isn't enough, as constraints may add up to the right number and still say the
  // same thing twice.
  if (!HXL3_constraints_independent(image_, constraints, knows_direction_)) return false;

  const auto solution_at = [&](HXL3_geometry& place) {
    HXL3_fixed_constraint_list list(place, false);
    for (const HXL3_h_node* half : constraints_) {
      if (!list.collect(image_, *half)) return HXL3_freedom_status::unique(-1);
      // Redirected to the place under test, or both calls would judge the image where it stands
      // now.
      list[list.count() - 1].moving_geometry = &place;
    }
    if (knows_direction_) {
      // The known direction stands in as a constraint, which takes up the rotations that the
      // others weren't asked to hold.
      list.add(*image_.geometry, HXL3_PARALLEL);
      list[list.count() - 1].freedoms = image_.geometry->n_rotation_dof();
    }
    return list.freedom_status();
  };
  HXL3_geometry expected = mirrored(*original_.geometry, HXL3_pla_3d(*plane_.geometry), *image_.geometry);
  const HXL3_freedom_status there = solution_at(expected), here = solution_at(*image_.geometry);
  // A failed collection gives -1 at both places, and these would agree, so a negative code is
  // refused first.
  return here.code >= 0 && here.code == there.code && here.length == there.length;
}
