/*
 * Decides whether a constraint adds anything to what the graph or the present geometry already
 * says. Two functions measure geometry as it stands. The search through the graph begins in
 * HXL3_implied_through_group: find_repetition grows the group of an end, and is_repeated looks
 * among the constraints leaving that group for an equivalent one. For a constraint cut by a split,
 * is_repeated calls find_repetition again on the other side, and one mark shared by the whole
 * recursion keeps it from running in circles.
 */
#include "graph/resolve/repeated_constraint.h"

#include <algorithm>
#include <numbers>
#include <vector>

#include "foundation/mark.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/renormalise_d_node.h"
#include "search/reached_nodes.h"
#include "search/trees.h"

bool HXL3_constraint_satisfied(const HXL3_g_node& a, const HXL3_g_node& b, const HXL3_d_node& d) {
  const HXL3_geometry &g1 = *a.geometry, &g2 = *b.geometry;
  switch (d.dimension_type()) {
    case HXL3_PERPENDICULAR: return HXL3_directions_perpendicular(g1, g2);
    case HXL3_PARALLEL: return HXL3_directions_parallel(g1, g2);
    case HXL3_ANGLE: return false;
    default: break;
  }
  // Other types than a distance leave `asked` at 0, so they count as satisfied when the two
  // geometries touch. A distance without a stated value is never satisfied.
  double asked = 0.0, measured;
  if (d.is_dimension(HXL3_DISTANCE) && !d.stated_value(asked)) return false;
  return HXL3_closest_distance(g1, g2, measured) && HXL3_equal_lengths(measured, asked);
}

bool HXL3_pairs_measure_alike(const HXL3_g_node& a1, const HXL3_g_node& b1, const HXL3_g_node& a2,
                              const HXL3_g_node& b2, HXL3_measured what) {
  double first = 0.0, second = 0.0;
  if (what != HXL3_measured::angle) {
    HXL3_distance_between(*a1.geometry, *b1.geometry, first);
    HXL3_distance_between(*a2.geometry, *b2.geometry, second);
    if (!HXL3_equal_lengths(first, second)) return false;
  }
  if (what == HXL3_measured::distance || !a1.geometry->has_direction() || !b1.geometry->has_direction())
    return true;

  const bool is_square = HXL3_directions_perpendicular(*a1.geometry, *b1.geometry);
  // Right angles are settled first: one square pair and one that is not differ, and two square
  // pairs agree without looking at which way the geometry faces.
  if (is_square != HXL3_directions_perpendicular(*a2.geometry, *b2.geometry)) return false;
  if (is_square) return true;
  const auto looks_the_same_way = [](const HXL3_g_node& a, const HXL3_g_node& b) {
    return a.geometry->geometry_mark() == b.geometry->geometry_mark();
  };
  HXL3_angle_between(*a1.geometry, *b1.geometry, first);
  HXL3_angle_between(*a2.geometry, *b2.geometry, second);
  // If just one end of the second pair faces the other way, its angle is the supplement. With 30
  // degrees in the first pair and 150 in the second, 180 - 150 gives 30 and the pairs agree. If
  // both ends are turned, the angle stays as it is.
  if (looks_the_same_way(a1, a2) != looks_the_same_way(b1, b2)) second = std::numbers::pi - second;
  return HXL3_is_zero_angle(first - second);
}

namespace {

// The constraints that leave the group of one end, or fixed geometry in it.
struct end_group {
  // Directions are shared by parallel geometry, everything else only by identical geometry. The
  // tree lives just in this constructor; what is needed later is copied out as pointers to graph
  // nodes.
  explicit end_group(const HXL3_h_node& half) {
    HXL3_g_node& start = *half.owner();
    if (half.d_node().is_purely_angular()) {
      HXL3_parallel_tree tree;
      grow(tree, start, HXL3_joins_parallel, [&](HXL3_g_node& node) { tree.add(node, start); });
    } else {
      HXL3_identity_tree tree;
      grow(tree, start, HXL3_joins_identical, [&](HXL3_g_node& node) { tree.add(node); });
    }
  }

  std::vector<HXL3_h_node*> leaving;
  const HXL3_g_node* fixed = nullptr;

 private:
  void grow(const HXL3_tree& tree, HXL3_g_node& start, auto joins, auto add) {
    for (HXL3_g_node& node : HXL3_reached_nodes(start, joins, HXL3_h_state::open)) {
      add(node);
      // The first known geometry ends the search, and `leaving` then stays empty. So callers must
      // look at `fixed` before they use `leaving`.
      if ((fixed = tree.known_node)) return;
    }
    for (HXL3_h_node* out : tree.open_list) leaving.push_back(out);
  }
};

bool is_repeated(const HXL3_h_node& half, const std::vector<HXL3_h_node*>& others, std::uint32_t mark);

HXL3_repetition find_repetition(HXL3_d_node& d, std::uint32_t mark) {
  const end_group first(d.h_node_1());
  if (!first.fixed)
    return is_repeated(d.h_node_1(), first.leaving, mark) ? HXL3_repetition::of_constraint
                                                          : HXL3_repetition::none;
  // The second group is grown only if the first one is held by fixed geometry. If both are, no
  // constraint is searched for: the fixed pair is measured against the ends of d instead.
  const end_group second(d.h_node_2());
  if (!second.fixed)
    return is_repeated(d.h_node_2(), second.leaving, mark) ? HXL3_repetition::of_constraint
                                                           : HXL3_repetition::none;
  const HXL3_measured what = d.is_purely_angular() ? HXL3_measured::angle : HXL3_measured::distance;
  return HXL3_pairs_measure_alike(*d.g_node_1(), *d.g_node_2(), *first.fixed, *second.fixed, what)
             ? HXL3_repetition::of_fixed_geometry
             : HXL3_repetition::none;
}

// A constraint that was cut in two by a split counts if it holds on the other side of the split.
bool is_repeated(const HXL3_h_node& half, const std::vector<HXL3_h_node*>& others, std::uint32_t mark) {
  std::vector<HXL3_d_node*> cut;
  for (const HXL3_h_node* other : others) {
    HXL3_d_node& d = other->d_node();
    // The constraint itself also leaves the group and must not be taken for its own repetition.
    if (&d == &half.d_node() || !other->is_equivalent(half)) continue;
    if (!d.is_logical() || !d.is_renormalised()) return true;
    cut.push_back(&d);
  }
  if (cut.empty()) return false;
  std::vector<HXL3_d_node*> visited = cut;
  visited.push_back(&half.d_node());
  // This constraint and the cut ones are marked while their other sides are searched. Otherwise
  // the search could return to one of them, and constraints could end up proving each other.
  for (HXL3_d_node* d : visited) d->set_mark(mark);
  const bool result = std::ranges::any_of(cut, [mark](HXL3_d_node* d) {
    HXL3_d_node& other_side = *d->next_renormalised();
    return other_side.is_within_set() ||
           (!other_side.is_marked(mark) && find_repetition(other_side, mark) != HXL3_repetition::none);
  });
  for (HXL3_d_node* d : visited) d->clear_mark(mark);
  return result;
}

}  // namespace

// The temporary mark lives until the end of the full expression, so it is held during the whole
// recursion.
HXL3_repetition HXL3_implied_through_group(HXL3_d_node& d) { return find_repetition(d, HXL3_mark()); }
