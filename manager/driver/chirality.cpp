#include "driver/chirality.h"

#include <array>
#include <cmath>
#include <iterator>
#include <map>
#include <numbers>

#include "closed_forms/closed_form.h"
#include "driver/dimension_system.h"
#include "driver/idimension_system.h"
#include "foundation/random.h"
#include "linked/mobility.h"
#include "linked/trial.h"
#include "model/copy_geometry.h"
#include "model/measure.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/each_node.h"
#include "order/outward_order.h"
#include "place/single_body.h"

// Constraints often leave a few places for a geometry, which are mirror images of each other. The application
// can have it taken to another one.

namespace {

using kind = HXL3_g_node_type;
using pair_of_ends = std::array<HXL3_g_node*, 2>;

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
  relations.d_nodes.destroy_nodes();
  return are_held;
}

// Whether what these constraints lead to can't move against each other. Parallels don't choose a place.
bool are_neighbours_held(std::span<const HXL3_h_node* const> halves, const HXL3_node_lists& lists) {
  std::vector<pair_of_ends> doubtful;
  for (std::size_t i = 0; i < halves.size(); ++i)
    for (std::size_t j = i + 1; j < halves.size(); ++j) {
      HXL3_g_node &a = *halves[i]->partner()->owner(), &b = *halves[j]->partner()->owner();
      const bool is_by_direction =
          halves[i]->d_node().is_dimension(HXL3_PARALLEL) || halves[j]->d_node().is_dimension(HXL3_PARALLEL);
      if (!is_by_direction && &a != &b && !(a.is_fixed() && b.is_fixed()) && !a.same_rigid_set(b))
        doubtful.push_back({&a, &b});
    }
  return doubtful.empty() || are_held_together(doubtful, lists);
}

// By which the application finds its places again: how it looks, and where it comes nearest to the origin.
// Where it is along itself doesn't matter.
struct look {
  std::array<HXL3_vec_3d, 2> seen;

  explicit look(const HXL3_geometry& g)
      : seen{g.has_direction() ? g.direction() : HXL3_vec_3d(), nearest_to({}, g)} {}
  static HXL3_vec_3d nearest_to(const HXL3_vec_3d& point, const HXL3_geometry& g) {
    if (g.is_plane()) return HXL3_pla_3d(g).project(point);
    const bool is_endless = g.has_axis() && g.solving_kind() != kind::circle;
    return is_endless ? HXL3_ray_3d(g).project(point) : g.position();
  }
  bool operator<(const look& other) const {
    for (const int i : {0, 1})
      for (double HXL3_vec_3d::*const axis : {&HXL3_vec_3d::x, &HXL3_vec_3d::y, &HXL3_vec_3d::z})
        if (const double further = other.seen[i].*axis - seen[i].*axis; !HXL3_is_zero_length(further))
          return further > 0.0;
    return false;
  }
};

// Whether it keeps the centre on a plane or a ball. All of these together leave two places at most, since
// balls meet in planes.
bool holds_centre(const HXL3_d_node* d) {
  return std::ranges::none_of(d->ends(), [d](const HXL3_g_node* end) {
    const bool is_rim = end->type == kind::circle && d->depends_on(*end) && !d->common_plane();
    return is_rim || end->has_type(HXL3_axial_kinds) || end->n_parameters() > 0;
  });
}

// All places of a geometry that these constraints hold to its neighbours. None where there is no other, or it
// or the neighbours can move.
std::optional<HXL3_mirror_places> find_places(HXL3_g_node& g, std::span<HXL3_d_node* const> holding,
                                              const HXL3_node_lists& lists) {
  constexpr std::size_t most_in_vain = 10;  // starts for each place that is found
  constexpr std::size_t most_places = 16;   // with more it can move, though its equations don't tell it here
  std::vector<const HXL3_h_node*> halves;
  for (const HXL3_h_node& half : g.h_nodes) {
    if (std::ranges::find(holding, &half.d_node()) == holding.end()) continue;
    if (half.d_node().is_dimension(HXL3_SYMMETRIC)) return {};  // nothing has a second mirror image
    halves.push_back(&half);
  }
  const HXL3_linked_bodies alone{{&g}, {holding.begin(), holding.end()}};
  if (halves.empty() ||  // as of a rigid set
      !are_neighbours_held(halves, lists) ||
      HXL3_mobility({{&g}, {holding.begin(), holding.end()}}).freedoms_taken() < g.geometry->n_dof())
    return {};

  HXL3_geometry& geometry = *g.geometry;
  const HXL3_vec_3d from = geometry.position();
  const HXL3_dir_3d along = geometry.direction();
  const double size = alone.size();
  HXL3_random random;
  const auto any_way = [&random] {
    return HXL3_vec_3d(random.uniform() - 0.5, random.uniform() - 0.5, random.uniform() - 0.5);
  };
  // They part the places from each other: it starts on either side of one.
  std::vector<HXL3_vec_3d> neighbours;
  for (const HXL3_h_node* half : halves)
    neighbours.push_back(half->d_node().help_point_position(*half->partner()->owner()));
  HXL3_vec_3d aside;
  const look first(geometry);
  std::map<look, HXL3_transform_3d> found{{first, {}}};
  const bool are_two = std::ranges::all_of(holding, holds_centre);
  for (std::size_t i = 0; i < most_in_vain * found.size() && !(are_two && found.size() == 2); ++i) {
    if (found.size() > most_places) return {};
    const HXL3_trial elsewhere(alone);
    aside = i % 2 == 0 ? 2.0 * size * any_way() : -aside;
    const HXL3_vec_3d& about = neighbours[i / 2 % neighbours.size()];
    geometry.apply_current(HXL3_transform_3d::align(from, along, about + aside, unit(any_way())));
    // A line may pass another one on either side.
    for (HXL3_d_node* d : holding)
      if (d->g_node_1()->type == kind::line && d->g_node_2()->type == kind::line) d->update_record();
    const auto is_met = [&holding] { return std::ranges::all_of(holding, &HXL3_d_node::is_met_as_given); };
    if (HXL3_place_in_closed_form(g, holding, false) != HXL3_placed::there &&
        (!HXL3_single_body(g, holding, size).descend() || !is_met()))
      continue;
    const HXL3_vec_3d to = look::nearest_to(from, geometry);
    const HXL3_geometry_change there = geometry.current_change();
    // It turns over only where it has to.
    if (dot(geometry.direction(), along) < 0.0) {
      geometry.apply_current(HXL3_transform_3d::align(to, geometry.direction(), to, -geometry.direction()));
      if (!is_met()) geometry.set_change(there);
    }
    found.emplace(look(geometry), HXL3_transform_3d::align(from, along, to, geometry.direction()));
  }
  if (found.size() == 1) return {};
  HXL3_mirror_places places{&g, {}};
  for (const auto& [place, motion] : found) places.motions.push_back(motion);
  places.present = places.chosen = static_cast<int>(std::distance(found.begin(), found.find(first)));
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
        find_places(*node, outward_order_.held_by(*node), node_lists_);
    if (!found) return HXL3_CHIRALITY_NOT_CHANGEABLE;
    known = mirror_places.insert(known, *found);
  }
  if (change) known->choose_next();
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
