#include <algorithm>
#include <array>
#include <vector>

#include "foundation/timer.h"
#include "graph/preproc/preproc.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/equal_size.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "nodes/star_nodes.h"

// Of several constraints that say the same, the passes keep the first that they meet, and what is placed
// first decides where the rest goes. So the lists are brought into an order that follows from the model
// itself, and not from how it was built.

namespace {

// What a node is sorted by. The smaller number stands in front, or else the larger measure; when even these
// don't tell two nodes apart, the older one.
struct sort_key {
  HXL3_basic_g_node* node;
  std::array<int, 8> numbers{};  // the kind of node comes first
  double size = 0.0;
  HXL3_vec_3d direction{};
  HXL3_vec_3d position{};
};

sort_key key_of_set(HXL3_set_g_node& set) {
  return {&set,
          {0, set.dof_count(), set.member_list.live_count, set.collect_leaving_half_edges(),
           set.count_members_with_outside_dimensions(), static_cast<int>(set.level())},
          0.0,
          set.mean_direction(),
          -set.centroid()};
}

sort_key key_of_geometry(HXL3_g_node& g) {
  const HXL3_geometry& geometry = *g.geometry;
  return {&g,
          {2, g.is_auxiliary(), static_cast<int>(g.level()), -static_cast<int>(geometry.centre_kind()),
           -static_cast<int>(g.type), g.h_count, g.set_aside_h_nodes.count(), g.h_nodes.count()},
          geometry.has_radius() ? geometry.radius() : 0.0,
          geometry.has_direction() ? geometry.direction() : HXL3_vec_3d(),
          geometry.position()};
}

sort_key key_of_variable(HXL3_variable_g_node& variable) {
  const int use = variable.is_angle() ? 0 : !variable.main_node() ? 1 : variable.main_dimension() ? 2 : 3;
  return {&variable, {4, variable.links.count(), use}, -variable.value()};
}

// By what it ties together, which has been sorted before.
sort_key key_of_star(HXL3_star_node& star) {
  return {&star,
          {5, star.pair_total(), star.pair_translations(), star.arm1_g_node()->sequence_number,
           star.arm2_g_node()->sequence_number, star.plane_g_node()->sequence_number}};
}

sort_key key_of(HXL3_basic_g_node& node) {
  if (HXL3_set_g_node* set = node.as_set_g_node()) return key_of_set(*set);
  if (HXL3_equal_size* group = node.as_equal_size())
    return {&node, {3, group->member_count()}, -group->value};
  if (HXL3_variable_g_node* variable = node.as_variable_g_node()) return key_of_variable(*variable);
  return key_of_geometry(*node.as_any_g_node());
}

int compare_measures(double a, double b, double resolution) {
  return (b > a + resolution) - (a > b + resolution);
}

int compare_vectors(const HXL3_vec_3d& a, const HXL3_vec_3d& b, double resolution) {
  if (const int order = compare_measures(a.x, b.x, resolution)) return order;
  if (const int order = compare_measures(a.y, b.y, resolution)) return order;
  return compare_measures(a.z, b.z, resolution);
}

int compare(const sort_key* a, const sort_key* b) {
  if (a->numbers != b->numbers) return a->numbers > b->numbers ? 1 : -1;
  const HXL3_globals& settings = HXL3_current_globals();
  if (const int order = compare_measures(a->size, b->size, settings.linear_resolution)) return order;
  if (const int order = compare_vectors(a->direction, b->direction, settings.angular_resolution))
    return order;
  if (const int order = compare_vectors(a->position, b->position, settings.linear_resolution)) return order;
  return (a->node->number > b->node->number) - (a->node->number < b->node->number);
}

// Brings these nodes to the back of their list.
void sort(const std::vector<sort_key>& keys) {
  std::vector<const sort_key*> sorted;
  for (const sort_key& key : keys) sorted.push_back(&key);
  std::ranges::stable_sort(sorted, [](const sort_key* a, const sort_key* b) { return compare(a, b) < 0; });
  for (const sort_key* key : sorted) key->node->move_to_back();
}

void number(const HXL3_node_list& nodes) {
  int count = 0;
  for (HXL3_node& node : nodes) node.sequence_number = ++count;
}

// Geometry without constraints stays in front, as it is.
void sort_g_nodes(const HXL3_g_node_list& nodes) {
  std::vector<sort_key> keys;
  std::vector<HXL3_star_node*> stars;
  for (HXL3_basic_g_node& node : nodes) {
    HXL3_g_node* g = node.as_g_node();
    if (HXL3_star_node* star = g ? g->as_star_node() : nullptr)
      stars.push_back(star);
    else if (!g || g->h_count > 0)
      keys.push_back(key_of(node));
  }
  sort(keys);
  number(nodes);

  keys.clear();
  for (HXL3_star_node* star : stars) keys.push_back(key_of_star(*star));
  sort(keys);
  number(nodes);
}

// What the application asks for goes before what the manager has made.
std::array<int, 4> key_of_dimension(const HXL3_d_node& d) {
  const auto [first, last] = std::minmax(d.g_node_1()->sequence_number, d.g_node_2()->sequence_number);
  return {d.is_internal(), -d.dimension_type(), last, first};
}

void sort_d_nodes(HXL3_typed_list<HXL3_d_node>& nodes) {
  std::vector<std::pair<std::array<int, 4>, HXL3_d_node*>> keys;
  for (HXL3_d_node& d : nodes)
    if (!d.between_known) keys.emplace_back(key_of_dimension(d), &d);
  std::ranges::stable_sort(keys, {}, [](const auto& entry) { return entry.first; });

  // The halves on each node follow: what comes to the front last stands first.
  for (auto entry = keys.rbegin(); entry != keys.rend(); ++entry) {
    HXL3_d_node& d = *entry->second;
    d.move_to_front();
    for (HXL3_h_node* half : {&d.h_node_1(), &d.h_node_2()})
      if (half->is_open()) half->move_to_front();
  }
  number(nodes);
}

}  // namespace

void HXL3_preproc::sort_lists() {
  const HXL3_timer timer("HXL3_preproc::sort_lists");
  sort_g_nodes(node_lists.unknown_g_nodes);
  sort_d_nodes(node_lists.d_nodes);
}
