#include "driver/chirality.h"

#include <cmath>

#include "driver/idimension_system.h"
#include "linked/mobility.h"
#include "model/measure.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/each_node.h"
#include "order/construction_plan.h"
#include "place/mirror_images.h"

// Constraints often leave geometry a few places, which are mirror images of each other: the branches of one
// solution. The application can choose another one.

namespace {

struct pair_of_ends {
  HXL3_g_node &a, &b;
  bool is_by_angles;  // so only their directions matter
};

// Constraints that hold the two where they are relative to each other now.
void state_relation(const pair_of_ends& pair, HXL3_node_lists& lists) {
  const auto& [a, b, is_by_angles] = pair;
  const HXL3_geometry &g1 = *a.geometry, &g2 = *b.geometry;
  double angle = 0.0, distance = 0.0;
  if (HXL3_angle_between(g1, g2, angle)) {
    if (HXL3_is_zero_angle(std::sin(angle)))
      HXL3_make_d_node(a, b, HXL3_PARALLEL, lists.d_nodes);
    else
      HXL3_make_d_node_valued(a, b, HXL3_ANGLE, angle, lists.d_nodes);
  }
  if (is_by_angles || !HXL3_closest_distance(g1, g2, distance, true, true)) return;
  if (HXL3_is_zero_length(distance))
    HXL3_make_d_node(a, b, HXL3_COINCIDENT, lists.d_nodes);
  else
    HXL3_make_d_node_valued(a, b, HXL3_DISTANCE, distance, lists.d_nodes);
}

// Whether the ends of each pair have no freedom relative to each other: then constraints that hold them there
// take no freedom from the model.
bool are_held_together(const std::vector<pair_of_ends>& pairs, const HXL3_node_lists& lists) {
  HXL3_node_lists relations;
  for (const pair_of_ends& pair : pairs) state_relation(pair, relations);
  bool are_held = true;
  for (HXL3_linked_nodes& linked : HXL3_find_connected_components(lists)) {
    const auto takes_part = [&linked](HXL3_d_node& d) {
      const HXL3_bodies_there bodies = HXL3_free_bodies_at(d);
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
  relations.d_nodes.destroy_nodes();
  return are_held;
}

// Whether the neighbours at the other ends of these half-edges have no freedom relative to each other. That
// of a parallel may have some: it doesn't choose a place.
bool are_neighbours_held(std::span<const HXL3_h_node* const> half_edges, const HXL3_node_lists& lists) {
  std::vector<pair_of_ends> doubtful;
  for (std::size_t i = 0; i < half_edges.size(); ++i)
    for (std::size_t j = i + 1; j < half_edges.size(); ++j) {
      HXL3_g_node &a = *half_edges[i]->partner()->owner(), &b = *half_edges[j]->partner()->owner();
      const HXL3_d_node &first = half_edges[i]->d_node(), &second = half_edges[j]->d_node();
      const bool is_by_direction = first.is_dimension(HXL3_PARALLEL) || second.is_dimension(HXL3_PARALLEL);
      if (!is_by_direction && &a != &b && !(a.is_fixed() && b.is_fixed()) && !a.same_rigid_set(b))
        doubtful.push_back({a, b, first.is_angle_like() && second.is_angle_like()});
    }
  return doubtful.empty() || are_held_together(doubtful, lists);
}

// Geometry that is held by angles alone has a few directions, wherever it lies.
int freedoms_to_take(const HXL3_g_node& g, std::span<HXL3_d_node* const> holding) {
  return std::ranges::all_of(holding, &HXL3_d_node::is_angle_like) ? g.geometry->n_rotation_dof()
                                                                   : g.geometry->n_dof();
}

// All places of a geometry that these constraints hold to its neighbours. None where there is only one, or
// where it or the neighbours can move.
std::optional<HXL3_mirror_places> find_places(HXL3_g_node& g, std::span<HXL3_d_node* const> holding,
                                              const HXL3_node_lists& lists) {
  std::vector<const HXL3_h_node*> half_edges;
  for (const HXL3_h_node& half_edge : g.h_nodes) {
    if (std::ranges::find(holding, &half_edge.d_node()) == holding.end()) continue;
    if (half_edge.d_node().is_dimension(HXL3_SYMMETRIC)) return {};  // there is only one mirror image
    half_edges.push_back(&half_edge);
  }
  if (half_edges.empty() ||  // as a rigid set has none
      !are_neighbours_held(half_edges, lists) ||
      HXL3_mobility({{&g}, {holding.begin(), holding.end()}}).freedoms_taken() < freedoms_to_take(g, holding))
    return {};

  HXL3_mirror_places places{&g, HXL3_find_mirror_images(g, holding)};
  if (places.count() < 2) return {};
  const auto is_here = [](const HXL3_transform_3d& motion) { return motion.is_identity(HXL3_strict); };
  places.present = places.chosen =
      static_cast<int>(std::ranges::find_if(places.motions, is_here) - places.motions.begin());
  return places;
}

}  // namespace

HXL3_chirality_status HXL3_chirality::answer(HXL3_g_node* node, int* n_placements, int* placement,
                                             bool change) {
  if (!node || !n_placements || !placement) return HXL3_NOT_EVALUATED;
  *n_placements = *placement = 0;
  if (!system_.is_computed()) return HXL3_NOT_EVALUATED;
  *n_placements = *placement = 1;
  auto known = std::ranges::find(mirror_places, node, &HXL3_mirror_places::node);
  if (known == mirror_places.end()) {
    if (node->is_fixed()) return HXL3_CHIRALITY_NOT_CHANGEABLE;
    const std::optional<HXL3_mirror_places> found =
        find_places(*node, plan_.step_placing(*node).constraints, node_lists_);
    if (!found) return HXL3_CHIRALITY_NOT_CHANGEABLE;
    known = mirror_places.insert(known, *found);
  }
  if (change) known->next_choice();
  *n_placements = known->count();
  *placement = known->number();
  return HXL3_CHIRALITY_CHANGEABLE;
}

HXL3_chirality_status HXL3_chirality::enquire(HXL3_g_node* node, int* n_placements, int* placement) {
  return answer(node, n_placements, placement, false);
}
HXL3_chirality_status HXL3_chirality::change(HXL3_g_node* node, int* n_placements, int* placement) {
  return answer(node, n_placements, placement, true);
}

bool HXL3_chirality::has_chosen() const {
  return std::ranges::any_of(mirror_places, &HXL3_mirror_places::is_to_move);
}

std::vector<HXL3_g_node*> HXL3_chirality::go_to_chosen(const preparation& prepare, bool is_all_that_changes) {
  std::vector<HXL3_mirror_places> chosen = std::exchange(mirror_places, {});
  std::erase_if(chosen, [](const HXL3_mirror_places& each) { return !each.is_to_move(); });
  std::vector<HXL3_g_node*> moved;
  for (HXL3_mirror_places& each : chosen) {
    prepare(*each.node);
    each.node->geometry->apply_current(each.motion());
    each.present = each.chosen;
    moved.push_back(each.node);
  }
  if (is_all_that_changes && chosen.size() == 1) mirror_places = chosen;  // else there may be others now
  return moved;
}
