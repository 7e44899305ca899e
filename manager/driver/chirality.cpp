#include "driver/chirality.h"

#include <cmath>

#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "foundation/undoable.h"
#include "model/measure.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "numeric/bodies/mobility.h"
#include "numeric/bodies/outward_order.h"
#include "resolve_single/fixed_constraint_list.h"

// Constraints often leave a few places for a geometry, which are mirror images of each other. The resolution
// has noted how many two-way choices it met, and the application can have them taken the other way.

namespace {

using pair_of_ends = std::array<HXL3_g_node*, 2>;

// A known geometry may have copies that have to be placed.
HXL3_g_node* first_with_choice(HXL3_g_node& g) {
  if (g.freedom_status.n_free_bits() > 0) return &g;
  for (HXL3_g_node* copy : g.children)
    if (HXL3_g_node* found = first_with_choice(*copy)) return found;
  return nullptr;
}

// Constraints that say how the two stand to each other now.
void state_relation(HXL3_g_node& a, HXL3_g_node& b, HXL3_node_lists& lists) {
  const HXL3_geometry &g1 = *a.geometry, &g2 = *b.geometry;
  double angle = 0.0, distance = 0.0;
  if (HXL3_angle_between(g1, g2, angle)) {
    if (HXL3_is_zero_angle(std::sin(angle)))
      HXL3_make_d_node(a, b, HXL3_PARALLEL, lists.d_nodes);
    else
      HXL3_make_d_node_valued(a, b, HXL3_ANGLE, angle, lists.d_nodes);
  }
  if (!HXL3_closest_distance(g1, g2, distance, true, true)) return;
  if (HXL3_is_zero_length(distance))
    HXL3_make_d_node(a, b, HXL3_COINCIDENT, lists.d_nodes);
  else
    HXL3_make_d_node_valued(a, b, HXL3_DISTANCE, distance, lists.d_nodes);
}

// Whether constraints hold the ends of each pair where they are towards each other: then it takes nothing
// from the model to say so.
bool are_held_together(const std::vector<pair_of_ends>& pairs, const HXL3_node_lists& lists) {
  const HXL3_phase_scope with_changes(1);
  HXL3_node_lists relations;
  for (const auto& [a, b] : pairs) state_relation(*a, *b, relations);
  bool are_held = true;
  for (HXL3_linked_nodes& linked : HXL3_find_linked_nodes(lists)) {
    const auto takes_part = [&linked](HXL3_d_node& d) {
      const std::vector<HXL3_g_node*> bodies = HXL3_free_bodies_at(d);
      return !bodies.empty() && std::ranges::find(linked.nodes, bodies.front()) != linked.nodes.end();
    };
    std::vector<HXL3_v_node*> more;
    for (HXL3_d_node& d : relations.d_nodes)
      if (takes_part(d)) more.push_back(&d);
    if (more.empty()) continue;
    const int left = HXL3_mobility(linked).freedoms_left();
    linked.constraints.insert(linked.constraints.end(), more.begin(), more.end());
    are_held &= HXL3_mobility(linked).freedoms_left() == left;
  }
  for (HXL3_d_node& d : relations.d_nodes) d.set_quiet();
  relations.d_nodes.destroy_nodes();
  return are_held;
}

// Whether what these constraints lead to can't move against each other. Parallels don't choose a place.
bool are_neighbours_held(std::span<const HXL3_h_node* const> halves, const HXL3_node_lists& lists) {
  std::vector<pair_of_ends> doubtful;
  for (std::size_t i = 0; i < halves.size(); ++i)
    for (std::size_t j = i + 1; j < halves.size(); ++j) {
      HXL3_g_node &a = *halves[i]->partner()->given_g_node(), &b = *halves[j]->partner()->given_g_node();
      const bool is_by_direction =
          halves[i]->d_node().is_dimension(HXL3_PARALLEL) || halves[j]->d_node().is_dimension(HXL3_PARALLEL);
      if (!is_by_direction && &a != &b && !(a.level_not_0() && b.level_not_0()) && !a.same_rigid_set(b))
        doubtful.push_back({&a, &b});
    }
  return doubtful.empty() || are_held_together(doubtful, lists);
}

// The other place is sure to do as well when the constraints leave nothing else open, and what they lead to
// can't move against each other.
bool has_other_place(HXL3_g_node& g, const HXL3_node_lists& lists) {
  if (g.chirality_answer != 0) return g.chirality_answer == HXL3_CHIRALITY_CHANGEABLE;
  std::vector<const HXL3_h_node*> halves;
  int taken = 0;
  bool is_by_angles = true;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(g)) {
    const HXL3_d_node& d = half.d_node();
    taken += d.dof();
    is_by_angles &= d.is_dimension(HXL3_PARALLEL) || d.is_purely_angular();
    halves.push_back(&half);
  }
  if (taken != (is_by_angles ? 2 : g.geometry->n_dof())) return false;
  const bool is_held = are_neighbours_held(halves, lists);
  g.chirality_answer = is_held ? HXL3_CHIRALITY_CHANGEABLE : HXL3_CHIRALITY_NOT_CHANGEABLE;
  return is_held;
}

// The place after the present one, or after the chosen one, of a geometry that these constraints hold to its
// neighbours. None where they say more than it takes, or the neighbours can move.
std::optional<HXL3_chosen_place> next_place(HXL3_g_node& g, std::span<HXL3_d_node* const> holding,
                                            const HXL3_chosen_place* chosen, const HXL3_node_lists& lists) {
  const HXL3_phase_scope with_changes(1);
  HXL3_fixed_constraint_list constraints(*g.geometry, g.radius_entries.is_empty());
  std::vector<const HXL3_h_node*> halves;
  int taken = 0;
  for (const HXL3_h_node& half : g.h_nodes) {
    const HXL3_d_node& d = half.d_node();
    if (std::ranges::find(holding, &d) == holding.end()) continue;
    if (!constraints.collect(g, half)) return {};
    taken += d.dof();
    halves.push_back(&half);
  }
  if (taken != g.geometry->n_dof()) return {};
  HXL3_freedom_status status = chosen ? chosen->status : constraints.freedom_status();
  if (status.code < 0 || status.n_free_bits() == 0 || !are_neighbours_held(halves, lists)) return {};

  status.next_choice();
  constraints.choose(status);
  const HXL3_transform_3d present = g.geometry->current_transform();
  const bool is_placed = constraints.solve() == HXL3_closed_form::placed;
  const HXL3_transform_3d motion = g.geometry->current_transform() * present.inverse();
  g.geometry->set_transform(present);
  if (!is_placed) return {};
  return HXL3_chosen_place{&g, status, motion};
}

// To be called before each change of place, with the next of so many places.
void count_change(HXL3_round_of_places& round, HXL3_chosen_place& next, int n_placements) {
  const HXL3_phase_scope with_changes(1);
  const HXL3_geometry& g = *next.node->geometry;
  if (round.node != next.node || round.changes == 0) {
    round = {next.node, 0, next.status, g.position(), g.has_direction() ? g.direction() : HXL3_dir_3d()};
    for (int i = 1; i < n_placements; ++i) round.status.next_choice();  // that before the next one
  }
  if (++round.changes < n_placements) return;
  round.changes = 0;
  next.status = round.status;
  next.motion = g.has_direction()
                    ? HXL3_transform_3d::align(g.position(), g.direction(), round.position, round.direction)
                    : HXL3_transform_3d::translation_between(g.position(), round.position);
}

}  // namespace

void HXL3_note_mirror_solutions(const HXL3_node_lists& lists) {
  for (HXL3_basic_g_node& node : lists.resolved_g_nodes) {
    HXL3_g_node* g = node.as_g_node();
    if (!g || g->freedom_status.n_free_bits() == 0) continue;
    HXL3_fixed_constraint_list constraints(*g->geometry, g->radius_entries.is_empty());
    bool are_all = true;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(*g)) are_all &= constraints.collect(*g, half);
    const HXL3_freedom_status present = constraints.freedom_status();
    if (are_all && present.length == g->freedom_status.length) g->freedom_status = present;
  }
}

HXL3_chirality_status HXL3_idimension_system::chirality(HXL3_g_node* node, int* n_placements, int* placement,
                                                        bool change) {
  if (!node || !n_placements || !placement) return HXL3_NOT_EVALUATED;
  *n_placements = *placement = 0;
  if (!is_computed()) return HXL3_NOT_EVALUATED;
  if (const auto holding = outward_order_->held_by(*node); !holding.empty()) {
    const bool is_chosen = chosen_place_ && chosen_place_->node == node;
    auto next = next_place(*node, holding, is_chosen ? &*chosen_place_ : nullptr, node_lists);
    *n_placements = next ? 1 << next->status.n_free_bits() : 1;
    *placement = 1;
    if (!next) return HXL3_CHIRALITY_NOT_CHANGEABLE;
    if (change) {
      count_change(round_of_places_, *next, *n_placements);
      chosen_place_ = next;
    }
    const int number = next->status.choice_index();
    *placement = 1 + (change ? number : (number + *n_placements - 1) % *n_placements);
    return HXL3_CHIRALITY_CHANGEABLE;
  }
  if (node->level_not_0())
    if (HXL3_g_node* copy = first_with_choice(*node)) node = copy;

  *n_placements = *placement = 1;
  HXL3_freedom_status& chosen = node->freedom_status;
  if (chosen.code < 0 || chosen.n_free_bits() == 0 || !has_other_place(*node, node_lists))
    return HXL3_CHIRALITY_NOT_CHANGEABLE;
  *n_placements = 1 << chosen.n_free_bits();
  if (change) {
    node_lists.changes.lose_sight();
    is_place_chosen_ = true;
  }
  *placement = change ? chosen.next_choice() : chosen.choice_index() + 1;
  return HXL3_CHIRALITY_CHANGEABLE;
}
