#include "resolve/symmetry_pairs.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "decompose/find_in_set.h"
#include "decompose/set_g_node.h"
#include "foundation/parameter.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/d_node.h"
#include "resolve/mirrored_pairs.h"
#include "search/reached_nodes.h"
#include "search/trees.h"

namespace {

using step = HXL3_mirror_step;
using counterparts = std::span<const HXL3_counterpart>;

HXL3_mirrored concern_of(const HXL3_d_node& d) {
  return d.is_angle_like() ? HXL3_mirrored::direction : HXL3_mirrored::centre;
}

bool are_ends_of(const HXL3_d_node& d, const HXL3_g_node& a, const HXL3_g_node& b) {
  return (&a == d.g_node_1() && &b == d.g_node_2()) || (&a == d.g_node_2() && &b == d.g_node_1());
}

// From both ends, as the symmetries of each lead to other pairs.
void visit_from_both_ends(HXL3_d_node& d, const HXL3_pair_visitor& visit) {
  HXL3_g_node &first = *d.g_node_1(), &second = *d.g_node_2();
  HXL3_visit_mirrored_pairs(first, second, concern_of(d), visit);
  HXL3_visit_mirrored_pairs(second, first, concern_of(d), visit);
}

}  // namespace

void HXL3_collect_symmetry_pair_constraints(HXL3_g_node& node, HXL3_g_node& other,
                                            HXL3_ptr_array<HXL3_d_node>& found) {
  constexpr HXL3_mirrored what = HXL3_mirrored::direction;
  HXL3_visit_mirrored_pairs(node, other, what, [&](HXL3_g_node& image, counterparts others) {
    for (const HXL3_counterpart& each : others)
      for (const HXL3_h_node* half : HXL3_edges_leaving(*each.node, what)) {
        HXL3_d_node& d = half->d_node();
        if (!d.is_symmetry() && d.is_logical() && d.is_angle_like() &&
            half->partner()->owner()->is_parallel(image))
          found.append(&d);
      }
    return step::go_on;
  });
}

// --- Images that are held as a constraint asks ---

namespace {

// Whether both are in one rigid set; then also how that holds them.
bool is_held_in_set(HXL3_g_node& node, const HXL3_counterpart& other, const HXL3_d_node& d, bool& as_asked) {
  if (!node.is_in_rigid_set()) return false;
  const HXL3_set_g_node& set = *node.rigid_set();
  const bool is_distance = d.type_class() == HXL3_DISTANCE_LIKE;
  const HXL3_g_node* member = is_distance ? HXL3_find_same_centre_member(set, *other.node)
                                          : HXL3_find_member_with_relation(set, *other.node);
  if (!member || !member->is_in_rigid_set()) return false;

  double asked = 0.0, measured = 0.0;
  d.stated_value(asked);
  if (is_distance) {
    as_asked = HXL3_closest_distance(*node.geometry, *member->geometry, measured) &&
               HXL3_equal_lengths(measured, std::abs(asked));
  } else {
    const double seen = other.sense > 0 ? asked : std::numbers::pi - asked;
    as_asked = HXL3_angle_between(*node.geometry, *member->geometry, measured) &&
               HXL3_is_zero_angle(measured - HXL3_unsigned_angle(seen));
  }
  return true;
}

}  // namespace

bool HXL3_rigid_by_symmetry(HXL3_d_node& d) {
  bool as_asked = false;
  visit_from_both_ends(d, [&](HXL3_g_node& image, counterparts others) {
    for (const HXL3_counterpart& each : others)
      if (!are_ends_of(d, image, *each.node) && is_held_in_set(image, each, d, as_asked))
        return as_asked ? step::finish : step::turn_back;
    return as_asked ? step::finish : step::go_on;
  });
  return as_asked;
}

bool HXL3_equivalent_by_symmetry(HXL3_d_node& d) {
  const bool by_direction = concern_of(d) == HXL3_mirrored::direction;
  const auto joins = by_direction ? HXL3_joins_parallel : HXL3_joins_identical;
  bool is_equivalent = false;
  // Also finds fixed geometry on the way.
  const auto reaches = [&](HXL3_g_node& from, const HXL3_g_node& goal, const HXL3_g_node*& fixed) {
    for (const HXL3_g_node& node : HXL3_reached_nodes(from, joins, HXL3_h_state::open)) {
      if (&node == &goal) return true;
      if (node.level() == HXL3_level::fixed) fixed = &node;
    }
    return false;
  };
  const auto coincide = [by_direction](const HXL3_g_node& a, const HXL3_g_node& b) {
    return by_direction
               ? a.is_parallel(b) && HXL3_directions_parallel(*a.geometry, *b.geometry)
               : HXL3_g_node::same_centre(a, b) && HXL3_lies_on(*a.geometry, true, *b.geometry, true);
  };
  visit_from_both_ends(d, [&](HXL3_g_node& image, counterparts others) {
    for (const HXL3_counterpart& each : others) {
      if (is_equivalent || are_ends_of(d, image, *each.node)) continue;
      const HXL3_g_node *fixed = nullptr, *other_fixed = nullptr;
      is_equivalent = reaches(image, *each.node, fixed) || reaches(*each.node, image, other_fixed);
      if (!is_equivalent && fixed && other_fixed && coincide(*fixed, *other_fixed)) return step::turn_back;
    }
    return is_equivalent ? step::finish : step::go_on;
  });
  return is_equivalent;
}
