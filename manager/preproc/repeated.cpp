/*
 * Finds dimensions that state again what an earlier one between the same two nodes states. Sorting
 * by the numbers of both nodes brings the candidates together, and each one is then compared with
 * those before it in its group. Constraints that are no dimensions are passed over.
 */
#include "preproc/repeated.h"

#include <algorithm>
#include <tuple>
#include <utility>
#include <vector>

#include "model/dimension_data.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"

namespace {

// What is driven or measured at places of its own may change without the other one.
bool asks_by_itself(const HXL3_d_node& d) {
  const HXL3_dimension_data* data = d.dimension_data();
  // Without dimension data there is nothing to compare, so such a node is never told.
  return data && !d.variable_link && !d.angle_axis() && !d.symmetry_plane() && !data->has_parameter_nodes &&
         data->n_help_points() == 0;
}

bool ask_the_same(const HXL3_d_node& a, const HXL3_d_node& b) {
  // The order of the ends counts: the same dimension with its nodes exchanged isn't recognized.
  if (a.g_node_1() != b.g_node_1() || a.g_node_2() != b.g_node_2() ||
      a.dimension_type() != b.dimension_type() || !asks_by_itself(a) || !asks_by_itself(b))
    return false;
  const HXL3_dimension_data &data_a = *a.dimension_data(), &data_b = *b.dimension_data();
  const auto end_alike = [&](const HXL3_g_node* end) {
    const HXL3_geometry& g = *end->geometry;
    return data_a.half_space(g) == data_b.half_space(g) && data_a.help_status(g) == data_b.help_status(g);
  };
  const auto sides = [](const HXL3_dimension_data& data) {
    return std::tuple(data.alignment(), data.surface_orientation(), data.half_space_pair,
                      data.alignment_value, data.flat_side, data.position_code);
  };
  return data_a.value() == data_b.value() && sides(data_a) == sides(data_b) && end_alike(a.g_node_1()) &&
         end_alike(a.g_node_2());
}

}  // namespace

std::unordered_set<const HXL3_v_node*> HXL3_find_repeated(std::span<HXL3_v_node* const> constraints) {
  using between = std::pair<std::pair<int, int>, const HXL3_d_node*>;
  std::vector<between> sorted;
  sorted.reserve(constraints.size());
  for (HXL3_v_node* v : constraints)
    if (const HXL3_d_node* d = v->as_d_node())
      sorted.push_back({{d->g_node_1()->number, d->g_node_2()->number}, d});
  // Has to be stable, since of those alike the one that comes first in the input stays.
  std::ranges::stable_sort(sorted, {}, &between::first);
  std::unordered_set<const HXL3_v_node*> repeated;
  for (auto first = sorted.begin(), next = first; next != sorted.end(); ++next) {
    if (next->first != first->first) first = next;
    const auto asks_again = [next](const between& before) {
      return ask_the_same(*before.second, *next->second);
    };
    // The range is empty for the first of a group. Of three alike, the second and the third are
    // told.
    if (std::any_of(first, next, asks_again)) repeated.insert(next->second);
  }
  return repeated;
}
