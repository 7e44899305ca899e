/*
 * Finds symmetry constraints that follow from others between the same two bodies about the same
 * mirror. Within such a group, each pair of geometries is turned into features that the first body
 * shares with the reflected second one. A pair whose features are all implied by earlier ones is a
 * candidate; otherwise its features join the known ones.
 */
#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/rows/symmetry_row.h"
#include "preproc/implied.h"
#include "preproc/relative_placement.h"

namespace {

using shape = HXL3_feature::shape;

// Mirror images share all features, once one of them is reflected: in any plane, here that of y and z.
std::vector<HXL3_shared_feature> find_shared_features(const HXL3_geometry& first, const HXL3_geometry& second,
                                                      bool is_opposite) {
  using enum HXL3_g_node_type;
  // Two reflections in a row make a rigid motion, so a relative placement can describe how the
  // reflected body lies to the first one. The point (2, 3, 4) becomes (-2, 3, 4).
  const auto reflected = [](const HXL3_vec_3d& v) { return HXL3_vec_3d(-v.x, v.y, v.z); };
  const auto share = [&](shape kind) {
    HXL3_shared_feature found{{0, kind, first.position(), {}}, {1, kind, reflected(second.position()), {}}};
    if (kind != shape::point) {
      found.here.along = first.direction();
      found.there.along = oriented(is_opposite, HXL3_dir_3d(reflected(second.direction())));
    }
    return found;
  };
  switch (first.declared_kind()) {
    case point:
    case sphere: return {share(shape::point)};
    case line:
    case cylinder: return {share(shape::line)};
    case circle: return {share(shape::point), share(shape::line)};
    case plane: return {share(shape::plane)};
    default: return {};
  }
}

// Geometry of two bodies.
struct symmetric_pair {
  std::array<int, 3> of;  // the numbers of both bodies and of the mirror; all known geometry is one body
  const HXL3_d_node* by;
  HXL3_g_node *here, *there;
};

std::vector<symmetric_pair> find_pairs(std::span<HXL3_v_node* const> constraints) {
  constexpr int known = -1;
  const auto may_have_more = [](const HXL3_g_node* body) {
    return !body || body->type == HXL3_g_node_type::set;
  };
  std::vector<symmetric_pair> pairs;
  for (HXL3_v_node* v : constraints) {
    const HXL3_d_node* d = v->as_d_node();
    if (!d || !d->symmetry_plane()) continue;
    HXL3_g_node *here = d->g_node_1(), *there = d->g_node_2();
    const HXL3_g_node *first = HXL3_free_body_of(*here), *second = HXL3_free_body_of(*there);
    // Both ends on one body, or both on known geometry, leave no placement to be found.
    if (first == second || !may_have_more(first) || !may_have_more(second)) continue;
    int number = first ? first->number : known, other = second ? second->number : known;
    // Brings both orders of a pair into one group: bodies 7 and 4 are listed as 4 and 7, and the
    // geometries change places with them, so that here belongs to the same body throughout.
    if (other < number) {
      std::swap(number, other);
      std::swap(here, there);
    }
    pairs.push_back({{number, other, d->symmetry_plane()->number}, d, here, there});
  }
  // Within a group the constraint with the lower number goes first, and so is kept rather than a
  // later one that follows from it.
  std::ranges::sort(pairs, {},
                    [](const symmetric_pair& each) { return std::pair(each.of, each.by->number); });
  return pairs;
}

void find_redundant(std::span<const symmetric_pair> pairs, HXL3_implied& found) {
  HXL3_relative_placement placement;
  std::size_t count = 0;
  for (const auto& [of, by, here, there] : pairs) {
    const std::vector<HXL3_shared_feature> features =
        find_shared_features(*here->geometry, *there->geometry, HXL3_symmetry_row::shall_be_opposite(*by));
    const auto is_implied = [&placement](const auto& each) { return placement.implies(each); };
    // The test for empty is needed, as all of no features would count as implied.
    if (!features.empty() && std::ranges::all_of(features, is_implied)) {
      // The features hold places and directions but no radii, so sizes are compared apart.
      if (HXL3_have_one_size(*here, *there)) found.insert(by);
      continue;
    }
    for (const HXL3_shared_feature& each : features) placement.add(each);
    count += features.size();
    if (count > HXL3_few) return;  // they contradict each other, or are nearly in one place
  }
}

}  // namespace

HXL3_implied HXL3_find_repeated_symmetries(std::span<HXL3_v_node* const> constraints) {
  constexpr int enough = 3;  // points determine the placement. So few pairs are seldom redundant
  const std::vector<symmetric_pair> pairs = find_pairs(constraints);
  HXL3_implied found;
  for (auto first = pairs.begin(), next = first; first != pairs.end(); first = next) {
    next = std::find_if(first, pairs.end(),
                        [first](const symmetric_pair& each) { return each.of != first->of; });
    // A group has to have at least four pairs to be looked at.
    if (next - first > enough) find_redundant({first, next}, found);
  }
  return found;
}
