#include "place/open_sides.h"

#include "linked/kept_sides.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/rows/gap_row.h"

namespace {

// Of two planes the first one tells also for the other.
HXL3_side& side_of_plane(const HXL3_d_node& d) {
  HXL3_half_space_pair& sides = d.dimension_data()->half_space_pair;
  return d.g_node_1()->geometry->is_plane() ? sides.end1 : sides.end2;
}

// One of two planes that leaned to each other has turned since, and now they look the other way at each
// other: on the sides as drawn they would have no place.
bool has_other_sides_by_now(const HXL3_d_node& d) {
  const HXL3_g_node &end1 = *d.g_node_1(), &end2 = *d.g_node_2();
  if (!end1.geometry->is_plane() || !end2.geometry->is_plane() || d.dimension_data()->alignment() ||
      d.half_space_of(end1) || d.half_space_of(end2))
    return false;
  const auto [side1, side2] = d.dimension_data()->half_space_pair;
  return side1 != HXL3_side::none && side2 != HXL3_side::none && !HXL3_is_assumed(side1) &&
         (side1 == side2) != HXL3_directions_opposed(*end1.geometry, *end2.geometry);
}

// Whether it lies in the plane that it shall be away from, and nobody has told to which side it goes.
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
    if (has_other_sides_by_now(*d)) HXL3_read_sides(*d);
    if (has_open_side(d)) side_of_plane(*d) = HXL3_side::assumed_positive;
  }
}
