#include "preproc/repeated_symmetries.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "foundation/thresholds.h"
#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/rows/symmetry_row.h"
#include "preproc/common_places.h"

namespace {

using shape = HXL3_certain_tie::shape;

// Two bodies that are images of each other have all in common, once one of them is seen in a mirror: any will
// do.
std::vector<HXL3_common_place> find_common_places(const HXL3_geometry& first, const HXL3_geometry& second,
                                                  bool is_opposite) {
  using enum HXL3_g_node_type;
  const auto seen_in_mirror = [](const HXL3_vec_3d& v) { return HXL3_vec_3d(-v.x, v.y, v.z); };
  const auto at = [&](shape is) {
    HXL3_common_place found{{0, is, first.position(), {}}, {1, is, seen_in_mirror(second.position()), {}}};
    if (is != shape::point) {
      found.here.along = first.direction();
      found.there.along = oriented(is_opposite, HXL3_dir_3d(seen_in_mirror(second.direction())));
    }
    return found;
  };
  switch (first.declared_kind()) {
    case point:
    case sphere: return {at(shape::point)};
    case line:
    case cylinder: return {at(shape::line)};
    case circle: return {at(shape::point), at(shape::line)};
    case plane: return {at(shape::plane)};
    default: return {};
  }
}

// Of two bodies in one mirror.
struct symmetric_pair {
  std::array<int, 3> of;  // their numbers and that of the mirror; all that stands is one body
  const HXL3_d_node* by;
  HXL3_g_node *here, *there;
};

std::vector<symmetric_pair> find_pairs(std::span<HXL3_v_node* const> constraints) {
  constexpr int standing = -1;
  const auto may_have_more = [](const HXL3_g_node* body) {
    return !body || body->type == HXL3_g_node_type::set;
  };
  std::vector<symmetric_pair> pairs;
  for (HXL3_v_node* v : constraints) {
    const HXL3_d_node* d = v->as_d_node();
    if (!d || !d->symmetry_plane()) continue;
    HXL3_g_node *here = d->g_node_1(), *there = d->g_node_2();
    const HXL3_g_node *first = HXL3_free_body_of(*here), *second = HXL3_free_body_of(*there);
    if (first == second || !may_have_more(first) || !may_have_more(second)) continue;
    int number = first ? first->number : standing, other = second ? second->number : standing;
    if (other < number) {
      std::swap(number, other);
      std::swap(here, there);
    }
    pairs.push_back({{number, other, d->symmetry_plane()->number}, d, here, there});
  }
  std::ranges::sort(pairs, {},
                    [](const symmetric_pair& each) { return std::pair(each.of, each.by->number); });
  return pairs;
}

void find_further(std::span<const symmetric_pair> pairs, HXL3_implied& found) {
  HXL3_common_places common;
  std::size_t count = 0;
  for (const auto& [of, by, here, there] : pairs) {
    const std::vector<HXL3_common_place> places =
        find_common_places(*here->geometry, *there->geometry, HXL3_symmetry_row::shall_be_opposite(*by));
    const auto is_told = [&common](const HXL3_common_place& each) { return common.tell(each); };
    if (!places.empty() && std::ranges::all_of(places, is_told)) {
      if (HXL3_have_one_size(*here, *there)) found.insert(by);
      continue;
    }
    for (const HXL3_common_place& each : places) common.add(each);
    count += places.size();
    if (count > HXL3_few) return;  // they contradict each other, or nearly lie together
  }
}

}  // namespace

HXL3_implied HXL3_find_repeated_symmetries(std::span<HXL3_v_node* const> constraints) {
  constexpr int enough = 3;  // to tell all: so many seldom say anything again
  const std::vector<symmetric_pair> pairs = find_pairs(constraints);
  HXL3_implied found;
  for (auto first = pairs.begin(), next = first; first != pairs.end(); first = next) {
    next = std::find_if(first, pairs.end(),
                        [first](const symmetric_pair& each) { return each.of != first->of; });
    if (next - first > enough) find_further({first, next}, found);
  }
  return found;
}
