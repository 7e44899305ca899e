/*
 * Decides to which side of a plane a distance leads when no side is told for it. The bodies are
 * placed for trial by the constraints that are clear, the sides of the others are read from where
 * this leads, and the answers are stored in the constraints as assumed sides. Afterwards the
 * bodies are put back, so that the chosen sides are what remains.
 */
#include "numeric/bodies/open_sides.h"

#include <algorithm>
#include <vector>

#include "nodes/dimensions/d_node.h"
#include "numeric/bodies/kept_places.h"
#include "numeric/bodies/kept_sides.h"
#include "numeric/bodies/place_group.h"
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

void HXL3_choose_open_sides(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints) {
  if (std::ranges::none_of(constraints, HXL3_has_open_side)) return;
  HXL3_linked_bodies known{{bodies.begin(), bodies.end()}, {constraints.begin(), constraints.end()}};
  const HXL3_kept_places start(known);
  const double size = known.size();
  known.constraints.clear();
  std::vector<HXL3_d_node*> open;
  for (HXL3_d_node* d : constraints) (HXL3_has_open_side(d) ? open : known.constraints).push_back(d);
  // As the predicate of erase_if it also does the work: the old side is cleared and read again
  // from where the bodies stand now, and a constraint that gets one joins the known ones.
  const auto is_told = [&known](HXL3_d_node* d) {
    HXL3_side& side = side_of_plane(*d);
    side = HXL3_side::none;
    HXL3_read_sides(*d);
    if (side == HXL3_side::none) return false;
    side = HXL3_is_positive(side) ? HXL3_side::assumed_positive : HXL3_side::assumed_negative;
    known.constraints.push_back(d);
    return true;
  };
  constexpr int most = 6;  // so many leave a body no freedom to go to either side
  // A side is assumed just in a round that tells none, and for the front constraint alone, so that
  // this guess can tell others in the next round.
  for (int i = 0; i < most && !open.empty(); ++i) {
    if (!known.constraints.empty()) HXL3_place_group(known, size, true);
    if (std::erase_if(open, is_told) > 0) continue;
    side_of_plane(*open.front()) = HXL3_side::assumed_positive;
    known.constraints.push_back(open.front());
    open.erase(open.begin());
  }
  for (HXL3_d_node* d : open) side_of_plane(*d) = HXL3_side::assumed_positive;
  start.put_back();
  for (HXL3_g_node* body : bodies)
    if (HXL3_set_g_node* set = body->as_set_g_node()) set->rebase_free_members();
}
