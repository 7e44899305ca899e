/*
 * Finds triples of geometries that touch each other in one point, and states extra equations for
 * them. Each tangency among the constraints is extended by the other tangencies of a round end,
 * triples that can't meet are dropped early, and the rest are sorted so that duplicates fall
 * together. Only then is the contact itself measured, and `state` can add the rows for it.
 */
#include "numeric/common_contact.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "foundation/thresholds.h"
#include "nodes/dimensions/d_node.h"
#include "numeric/rows/special_rows.h"
#include "numeric/subdiagram.h"

using kind = HXL3_g_node_type;

namespace {

using three = std::array<HXL3_g_node*, 3>;
struct touching {
  three nodes;
  HXL3_d_node* asked;
};

bool is_round(const HXL3_g_node* node) { return node->type == kind::circle || node->type == kind::sphere; }
bool is_tangency(const HXL3_d_node& d) { return d.is_dimension(HXL3_TANGENT) && !d.is_set_aside(); }

HXL3_d_node* find_tangency(const HXL3_g_node& round, const HXL3_g_node& other) {
  for (const HXL3_h_node& half : round.h_nodes)
    if (half.partner()->owner() == &other && is_tangency(half.d_node())) return &half.d_node();
  return nullptr;
}

// Mostly the contacts are apart, as those of balls on a table.
bool may_meet(const three& all) {
  // Two circles of radius 1 on the line y = 0 with centres (0, 1) and (2, 1) are rejected, since
  // `way` runs along the line. With centres (0, 1) and (0, -1) it is perpendicular to the line,
  // and they pass.
  const auto& [first, second, third] = all;
  const HXL3_vec_3d centre = first->geometry->position(), way = second->geometry->position() - centre;
  const double least = HXL3_nearly_parallel * length(way);
  switch (third->type) {
    case kind::line: return std::abs(dot(way, third->geometry->direction())) <= least;
    case kind::plane: return length(cross(way, third->geometry->direction())) <= least;
    case kind::circle:
    case kind::sphere: {
      const HXL3_vec_3d other = third->geometry->position() - centre;
      return length(cross(way, other)) <= least * length(other);
    }
    default: return true;
  }
}

// With each geometry that touches both ends. A plane may touch thousands.
void look_around(HXL3_d_node& tangency, std::vector<touching>& found) {
  auto [one, other] = tangency.ends();
  if (!is_round(one)) std::swap(one, other);
  if (!is_round(one)) return;
  for (const HXL3_h_node& half : one->h_nodes) {
    if (!is_tangency(half.d_node())) continue;
    three all{one, other, half.partner()->owner()};
    // The second place needs a centre as well: when the other end is a line or plane, the new
    // partner has to supply it.
    if (!is_round(other)) std::swap(all[1], all[2]);
    // The half node of the tangency itself leads back to the other end, which makes no triple.
    if (all[1] == all[2] || all[1]->type != one->type || !may_meet(all)) continue;
    // Round ones come first, then lower numbers, so a triple has the same key from whichever of
    // its tangencies it was reached.
    std::ranges::sort(all, {}, [](auto* node) { return std::pair(!is_round(node), node->number); });
    found.push_back({all, &tangency});
  }
}

// None where they don't all touch each other, or in several points. Circles that aren't in one plane touch
// beside the line between their centres.
std::optional<HXL3_common_contact> find_contact(const touching& all) {
  const auto& [first, second, third] = all.nodes;
  HXL3_d_node* const by[] = {find_tangency(*first, *third), find_tangency(*first, *second),
                             find_tangency(*second, *third)};
  // `look_around` has only followed the tangencies of one end, so the one between the other two
  // may still be absent here.
  if (std::ranges::any_of(by, [](const HXL3_d_node* d) { return !d || !d->is_satisfied(); })) return {};
  const HXL3_vec_3d centre = first->geometry->position(),
                    way = unit_or(second->geometry->position() - centre, {}),
                    there =
                        is_round(third) ? third->geometry->position() : by[0]->help_point_position(*first);
  const double off = length(cross(way, there - centre));
  if (off > HXL3_nearly_parallel * distance(there, centre)) return {};
  return HXL3_common_contact{all.nodes, all.asked, by[0], off};
}

}  // namespace

bool HXL3_common_contact::is_exact() const { return HXL3_is_zero_length(off); }

void HXL3_common_contact::state(HXL3_subdiagram& system) const {
  const auto& [first, second, third] = nodes;
  // When the third has no parameters, a single row states the contact; otherwise each of the two
  // round ones gets its own row with the third.
  if (third->n_parameters() == 0) {
    system.add_row<HXL3_singular_tangent_row>(
        *asked, HXL3_singular_tangent_row::assign_roles(*contact, *second), first->type == kind::sphere);
    return;
  }
  for (HXL3_g_node* round : {first, second})
    system.add_row<HXL3_singular_surface_tangent_row>(*asked, *round, *third, *contact);
}

std::vector<HXL3_common_contact> HXL3_find_common_contacts(std::span<HXL3_v_node* const> constraints) {
  std::vector<touching> all;
  for (HXL3_v_node* each : constraints)
    if (HXL3_d_node* d = each->as_d_node(); d && is_tangency(*d)) look_around(*d, all);
  const auto numbers = [](const touching& each) {
    return std::array{each.nodes[0]->number, each.nodes[1]->number, each.nodes[2]->number};
  };
  // Stable sorting keeps the triple from the earliest constraint in front of its duplicates, so
  // that constraint remains as `asked`.
  std::ranges::stable_sort(all, {}, numbers);
  const auto again = std::ranges::unique(all, {}, numbers);
  all.erase(again.begin(), again.end());
  std::vector<HXL3_common_contact> found;
  for (const touching& each : all)
    if (const auto contact = find_contact(each)) found.push_back(*contact);
  return found;
}
