#include "place/open_sides.h"

#include "linked/kept_sides.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/rows/gap_row.h"

namespace {

// Of two planes, the first one has the side.
HXL3_side& side_of_plane(const HXL3_d_node& d) {
  HXL3_half_space_pair& sides = d.dimension_data()->half_space_pair;
  return d.g_node_1()->geometry->is_plane() ? sides.end1 : sides.end2;
}

// Two planes that weren't parallel may have turned since then, so that their sides contradict each other.
bool has_contradictory_sides(const HXL3_d_node& d) {
  const HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
  if (!end1.geometry->is_plane() || !end2.geometry->is_plane() || d.dimension_data()->alignment() ||
      d.half_space_of(end1) || d.half_space_of(end2))
    return false;
  const auto [side1, side2] = d.dimension_data()->half_space_pair;
  return side1 != HXL3_side::none && side2 != HXL3_side::none && !HXL3_is_assumed(side1) &&
         (side1 == side2) != HXL3_directions_opposed(*end1.geometry, *end2.geometry);
}

// Whether one end lies in a plane at a distance from the other, and no side is chosen.
bool has_open_side(const HXL3_d_node* d) {
  double value = 0.0;
  if (!(d->g_node_1()->geometry->is_plane() || d->g_node_2()->geometry->is_plane()) ||
      !d->stated_value(value) || HXL3_is_zero_length(value))
    return false;
  const HXL3_side side = side_of_plane(*d);
  return (side == HXL3_side::none || HXL3_is_assumed(side)) && !HXL3_gap_row::states(*d);
}

}  // namespace

void HXL3_assume_open_sides(std::span<HXL3_d_node* const> constraints) {
  for (HXL3_d_node* d : constraints) {
    if (!d->is_dimension(HXL3_DISTANCE)) continue;
    if (has_contradictory_sides(*d)) HXL3_read_sides(*d);
    if (has_open_side(d)) side_of_plane(*d) = HXL3_side::assumed_positive;
  }
}
