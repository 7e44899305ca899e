/*
 * Thins out the symmetries between two rigid bodies where more are stated than it takes to place
 * one from the other. They are grouped by pair of bodies and plane. In a group, points are taken
 * in turn for as long as they still take freedom from a body; once none is left, the other
 * symmetries are settled if they measure the same in both bodies.
 */
#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>

#include "decompose/set_g_node.h"
#include "model/locus.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/star_nodes.h"
#include "preproc/symmetry/symmetries.h"
#include "search/dependencies.h"

namespace {

// A symmetry as two bodies know it: a member of each.
struct member_pair {
  HXL3_symmetry_star* symmetry;
  HXL3_g_node* first;
  HXL3_g_node* second;
};

// Compares two members of one body with their images in the other. If just one of the distances
// can be measured, they differ; if neither can, the directions decide. Cosines are compared
// without their sign, so 0.5 and -0.5 agree.
bool same_measures(const HXL3_geometry& a, const HXL3_geometry& b, const HXL3_geometry& image_a,
                   const HXL3_geometry& image_b) {
  double distance = 0.0, of_images = 0.0;
  const bool is_measured = HXL3_closest_distance(a, b, distance);
  if (is_measured != HXL3_closest_distance(image_a, image_b, of_images)) return false;
  if (is_measured && !HXL3_equal_lengths(distance, of_images)) return false;
  return !a.has_direction() || !b.has_direction() ||
         HXL3_is_zero_angle(std::abs(HXL3_direction_cosine(a, b)) -
                            std::abs(HXL3_direction_cosine(image_a, image_b)));
}

// Three points say where a body is; axes and planes could also be turned round. What is known holds its body
// in any case. Where the bodies disagree, all stay, to be reported.
void release_excess(std::vector<member_pair>& pairs) {
  // Their points are then used before others. The order is otherwise kept, so the choice follows
  // the order of the model.
  std::ranges::stable_partition(
      pairs, [](const member_pair& pair) { return pair.first->level_not_0() || pair.second->level_not_0(); });
  HXL3_locus left;
  std::vector<member_pair> used, excess;
  for (const member_pair& pair : pairs) {
    // A pair that takes no freedom is excess. This includes pairs whose centre isn't a point, as
    // they never reduce the locus.
    const int before = left.freedoms_left();
    if (pair.first->geometry->centre_kind() == HXL3_g_node_type::point) left.reduce(*pair.first->geometry);
    (left.freedoms_left() < before ? used : excess).push_back(pair);
  }
  // As long as the points leave the body some freedom, nothing is shown to be superfluous, and the
  // whole group stays.
  if (left.freedoms_left() > 0) return;

  for (const member_pair& pair : excess) {
    const bool agrees = std::ranges::all_of(used, [&](const member_pair& other) {
      return same_measures(*pair.first->geometry, *other.first->geometry, *pair.second->geometry,
                           *other.second->geometry);
    });
    if (!agrees) continue;
    for (const member_pair& other : used)
      HXL3_record_dependency(*other.symmetry->arm_1, *pair.symmetry->arm_1);
    HXL3_settle_symmetry(*pair.symmetry);
  }
}

}  // namespace

void HXL3_release_excess_between_bodies(const HXL3_symmetries& symmetries) {
  std::vector<std::vector<member_pair>> groups;  // in the order of the model
  std::map<std::tuple<HXL3_set_g_node*, HXL3_set_g_node*, HXL3_g_node*>, std::size_t> numbers;
  for (HXL3_symmetry_star* symmetry : symmetries) {
    auto [first, second, plane] = symmetry->original_g_nodes();
    if (!first->is_in_rigid_set() || !second->is_in_rigid_set() || first->same_rigid_set(*second)) continue;
    // A symmetry may name the two bodies the other way round. The swap puts members of the same
    // body first throughout a group, which the comparison of measures relies on.
    if (numbers.contains({second->rigid_set(), first->rigid_set(), plane})) std::swap(first, second);
    // The size is the index of the group that is added next, if the key is new.
    const auto [known, is_new] =
        numbers.try_emplace({first->rigid_set(), second->rigid_set(), plane}, groups.size());
    if (is_new) groups.emplace_back();
    groups[known->second].push_back({symmetry, first, second});
  }
  for (std::vector<member_pair>& group : groups) release_excess(group);
}
