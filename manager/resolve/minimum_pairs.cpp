/*
 * Picks the minimum distances that tie a rigid set to sets which have their place, and looks for a
 * motion that closes the first of them. The constructor gathers the pairs and brings undefined
 * geometry to where its set puts it, which has to happen before find_motion hands that geometry to
 * the search for a placing transform.
 */
#include "resolve/minimum_pairs.h"

#include <algorithm>
#include <array>

#include "foundation/undoable.h"
#include "nodes/dimensions/minimum_d_node.h"
#include "nodes/set_g_node.h"
#include "resolve/split_marker_g_node.h"

namespace {

// A set without markers counts as having its place, since the test over an empty list is true.
bool has_place(const HXL3_set_g_node& set) {
  return std::ranges::all_of(set.markers, &HXL3_split_marker_g_node::is_defined);
}

void follow_set(HXL3_g_node& member) {
  if (!member.is_defined()) member.geometry->set_transform(member.rigid_set()->member_transform(member));
}

}  // namespace

// Those that join two sets stand first.
HXL3_minimum_pairs::HXL3_minimum_pairs(HXL3_set_g_node& set, std::size_t most) {
  if (HXL3_current_globals().undo_phase == 2 || set.level() == HXL3_level::fixed) return;
  for (HXL3_smd_node& entry : HXL3_live_entries(set.dimension_list)) {
    HXL3_minimum_d_node& d = entry.dimension;
    if (!d.joins_two_sets()) break;
    const bool is_first = d.g_node_1()->rigid_set() == &set;
    HXL3_g_node &own = is_first ? *d.g_node_1() : *d.g_node_2(), &other = *d.other_end(&own);
    if (pairs_.size() < most && has_place(*other.rigid_set()))
      pairs_.push_back({&d, &own, &other});
    else
      d.set_min_status(HXL3_MIN_D_IGNORED);
  }
  for (const pair& each : pairs_) {
    follow_set(*each.other);
    follow_set(*each.own);
  }
}

bool HXL3_minimum_pairs::find_motion(HXL3_transform_3d& motion,
                                     const std::vector<HXL3_placing_pair>& held) const {
  // Tries run from the strictest demand to the weakest: pairs are dropped from the end, and for
  // the same number in use, fewer must close. Two pairs give (used, closed) as (2,1), (2,0) and
  // (1,0), so at least one pair in use may stay apart. Without pairs the result is false, whatever
  // is held.
  for (std::size_t used = pairs_.size(); used > 0; --used)
    for (std::size_t closed = used; closed-- > 0;) {
      // Fresh for each try, so that a failed one leaves no flag behind for the statuses.
      std::array<bool, 3> is_apart{};
      std::vector<HXL3_placing_pair> placing = held;
      for (std::size_t i = 0; i < used; ++i)
        placing.push_back({pairs_[i].own->geometry.get(), pairs_[i].other->geometry.get(), false,
                           i < closed ? nullptr : &is_apart[i]});
      if (!HXL3_find_placing_transform(motion, placing)) continue;
      for (std::size_t i = 0; i < pairs_.size(); ++i)
        pairs_[i].dimension->set_min_status(i >= used     ? HXL3_MIN_D_IGNORED
                                            : is_apart[i] ? HXL3_MIN_D_MINIMISED
                                                          : HXL3_MIN_D_SOLVED);
      return true;
    }
  for (const pair& each : pairs_) each.dimension->set_min_status(HXL3_MIN_D_IGNORED);
  return false;
}
