#include "numeric/common_contact.h"

#include <algorithm>
#include <utility>

#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/equation_system.h"
#include "numeric/rows/special_rows.h"

using kind = HXL3_g_node_type;

namespace {

bool is_round(const HXL3_g_node* node) { return node->type == kind::circle || node->type == kind::sphere; }

HXL3_d_node* find_tangency(const HXL3_g_node& round, const HXL3_g_node& other) {
  for (const HXL3_h_node& half : round.h_nodes)
    if (half.partner()->owner() == &other && half.d_node().is_dimension(HXL3_TANGENT)) return &half.d_node();
  return nullptr;
}

// The sine by which a place lies beside the line between two centres, as the first one sees it.
double turn_between(const HXL3_g_node& first, const HXL3_g_node& second, const HXL3_vec_3d& place) {
  const HXL3_vec_3d centre = first.geometry->position();
  return length(cross(unit_or(second.geometry->position() - centre, {}), unit_or(place - centre, {})));
}

}  // namespace

bool HXL3_common_contact::is_exact() const { return HXL3_is_zero_length(off); }

void HXL3_common_contact::state(HXL3_equation_system& system) const {
  const auto& [first, second, third] = nodes;
  if (third->n_parameters() == 0) {
    system.add_row<HXL3_singular_tangent_row>(*by, *second, first->type == kind::sphere);
    return;
  }
  for (HXL3_g_node* round : {first, second})
    system.add_row<HXL3_singular_surface_tangent_row>(*by, *round, *third, *by);
}

void HXL3_find_common_contacts(const HXL3_d_node& tangency, std::vector<HXL3_common_contact>& found) {
  auto [one, other] = tangency.ends();
  if (!is_round(one)) std::swap(one, other);  // what is flat may touch thousands
  if (!tangency.is_dimension(HXL3_TANGENT) || !is_round(one)) return;
  for (const HXL3_h_node& half : one->h_nodes) {
    if (!half.d_node().is_dimension(HXL3_TANGENT)) continue;
    auto [second, third] = std::pair(other, half.partner()->owner());
    if (!is_round(second)) std::swap(second, third);
    if (second == third || second->type != one->type) continue;
    const bool are_all_round = is_round(third);  // mostly side by side
    if (are_all_round && turn_between(*one, *second, third->geometry->position()) > HXL3_hardly_crossing)
      continue;
    std::array nodes{one, second, third};
    std::ranges::sort(nodes, {}, [](auto* node) { return std::pair(!is_round(node), node->number); });
    if (std::ranges::count(found, nodes, &HXL3_common_contact::nodes) > 0) continue;
    HXL3_d_node* const by[] = {find_tangency(*nodes[0], *nodes[2]), find_tangency(*nodes[0], *nodes[1]),
                               find_tangency(*nodes[1], *nodes[2])};
    if (std::ranges::any_of(by, [](const HXL3_d_node* d) { return !d || !d->is_met_as_given(); })) continue;
    // Rims that lean to each other touch beside that line.
    const HXL3_vec_3d place =
        are_all_round ? nodes[2]->geometry->position() : by[0]->help_point_position(*nodes[0]);
    if (const double turn = turn_between(*nodes[0], *nodes[1], place); turn < HXL3_hardly_crossing)
      found.push_back({nodes, by[0], turn * distance(place, nodes[0]->geometry->position())});
  }
}

void HXL3_state_common_contacts(HXL3_equation_system& system, std::span<HXL3_v_node* const> constraints) {
  std::vector<HXL3_common_contact> contacts;
  for (HXL3_v_node* each : constraints)
    if (const HXL3_d_node* d = each->as_d_node()) HXL3_find_common_contacts(*d, contacts);
  for (const HXL3_common_contact& each : contacts)
    if (each.is_exact()) each.state(system);
}
