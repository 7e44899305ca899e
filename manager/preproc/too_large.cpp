/*
 * Finds distances that can't be met because one geometry would have to lie deeper inside the other
 * than their sizes allow. Each end is turned into a shape with its asked, own or zero radius, and
 * the bounding radii of both give the greatest depth that is possible. If this falls short of the
 * distance, the answer names the distance and the asked radii that stand in the way.
 */
#include "preproc/too_large.h"

#include <algorithm>
#include <cmath>

#include "linked/linked_bodies.h"
#include "model/nearest_ends.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"
#include "preproc/offset_network.h"
#include "values/bounding_radii.h"

namespace {

// One end, with the radius that it is asked to have.
struct sized_end {
  HXL3_g_node& node;
  HXL3_geo_3d value;
  HXL3_r_node* radius;  // none where it has its own, or may have any

  sized_end(HXL3_g_node& of, const HXL3_d_node& d, const HXL3_linked_bodies& linked)
      : node(of),
        value(HXL3_new_geo_3d(*of.geometry, d.dimension_data()->is_to_centre(*of.geometry))),
        radius(of.radius_free() ? linked.radius_asked_of(of) : nullptr) {}

  // Such a radius is neither given nor asked for, so it can't be what makes the distance
  // impossible.
  bool may_grow() const { return node.radius_free() && !radius; }
  bool is_hollow() const { return value.sph() || value.cyl() || value.g_type() == HXL3_g_node_type::torus; }
  HXL3_bounding_radii extent() const {
    return extent_with(radius ? radius->required_value() : node.geometry->radius_or_none());
  }
  // A free radius shrinks to 0 here even if one is asked for: the best case for fitting inside the
  // other.
  HXL3_bounding_radii least_extent() const { return node.radius_free() ? extent_with(0.0) : extent(); }

 private:
  HXL3_bounding_radii extent_with(double its_radius) const {
    HXL3_moving_shape place(value, HXL3_moving_shape::representation::core);
    place.change_radius(its_radius);
    return HXL3_find_bounding_radii(place);
  }
};

// Only where all of the one has to lie inside, not just its end.
bool asks_for_depth(const HXL3_d_node& d, const HXL3_required_sides& sides) {
  // The caller has made sure that there is dimension data. A negative side stands for inside.
  const HXL3_dimension_data& data = *d.dimension_data();
  return std::ranges::min(sides) < 0 && !d.variable_link && !data.surface_orientation() &&
         !HXL3_is_zero_length(data.value()) &&
         HXL3_is_between_closest_points(data, *d.g_node_1()->geometry, *d.g_node_2()->geometry);
}

}  // namespace

std::vector<HXL3_v_node*> HXL3_find_too_large(HXL3_d_node& d, const HXL3_linked_bodies& linked) {
  if (!d.is_dimension(HXL3_DISTANCE) || !d.dimension_data()) return {};
  HXL3_g_node &g1 = *d.g_node_1(), &g2 = *d.g_node_2();
  const HXL3_required_sides sides = HXL3_requested_sides(*d.dimension_data(), *g1.geometry, *g2.geometry);
  if (!asks_for_depth(d, sides) || g1.can_bend() || g2.can_bend()) return {};
  const sized_end ends[] = {{g1, d, linked}, {g2, d, linked}};
  // Slightly less than what is asked, so that a depth that is short by rounding still passes.
  const double asked = std::abs(d.dimension_data()->value()), enough = asked - HXL3_near_length(asked);
  for (const int i : {0, 1}) {
    const sized_end &round = ends[i], &other = ends[1 - i];
    if (sides[i] >= 0 || !round.is_hollow()) continue;
    const HXL3_bounding_radii room = round.extent();
    const double most = HXL3_max_containment_depth(room, other.least_extent());
    if (std::isinf(most)) return {&d};  // what is endless fits with no radius
    // Comes after the test for endless geometry, which a larger radius wouldn't help.
    if (round.may_grow()) continue;
    std::vector<HXL3_v_node*> few{&d};
    if (round.radius) few.push_back(round.radius);
    if (most < enough) return few;
    // Up to here the other end counted with its least extent. Say 8 is asked, and there is room
    // for 10 that way but for 6 with the radius it is asked to have: 10 passes and 6 doesn't, so
    // that radius joins the answer.
    if (!other.radius || HXL3_max_containment_depth(room, other.extent()) >= enough) continue;
    few.push_back(other.radius);
    return few;
  }
  return {};
}
