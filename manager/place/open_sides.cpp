#include "place/open_sides.h"

#include "nodes/dimensions/d_node.h"
#include "numeric/rows/gap_row.h"

namespace {

// Of two planes the first one tells also for the other.
HXL3_side& side_of_plane(const HXL3_d_node& d) {
  HXL3_half_space_pair& sides = d.dimension_data()->half_space_pair;
  return d.given_g_node_1()->geometry->is_plane() ? sides.end1 : sides.end2;
}

}  // namespace

bool HXL3_has_open_side(const HXL3_d_node* d) {
  double value = 0.0;
  if (!d->is_dimension(HXL3_DISTANCE) || HXL3_gap_row::states(*d) ||
      !(d->given_g_node_1()->geometry->is_plane() || d->given_g_node_2()->geometry->is_plane()) ||
      !d->stated_value(value) || HXL3_is_zero_length(value))
    return false;
  const HXL3_side side = side_of_plane(*d);
  return side == HXL3_side::none || HXL3_is_assumed(side);
}

void HXL3_assume_open_sides(std::span<HXL3_d_node* const> constraints) {
  for (HXL3_d_node* d : constraints)
    if (HXL3_has_open_side(d)) side_of_plane(*d) = HXL3_side::assumed_positive;
}
