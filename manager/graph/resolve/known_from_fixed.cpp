/*
 * Finds out whether constraints that lead to fixed geometry give a node its place, or at least its
 * direction. find_out and derive call each other along the open constraints, and found_ keeps the
 * answer for each node. do_settle tests a node by solving it from two starts. Geometry that
 * settles stays where it was solved, so that nodes farther on are solved against it, until the
 * destructor puts it back.
 */
#include "graph/resolve/known_from_fixed.h"

#include <algorithm>
#include <cmath>
#include <ranges>

#include "closed_forms/fixed_constraint_list.h"
#include "model/relations.h"
#include "nodes/dimensions/d_node.h"
#include "search/trees.h"

HXL3_constraints_to_fixed_propagation::~HXL3_constraints_to_fixed_propagation() {
  // The latest move is undone first, so geometry noted twice would end at its earliest transform.
  for (const auto& [geometry, motion] : std::views::reverse(moved_)) geometry->set_transform(motion);
}

HXL3_constraints_to_fixed_propagation::known HXL3_constraints_to_fixed_propagation::find_out(
    HXL3_g_node& node) {
  if (node.level() == HXL3_level::fixed) return known::place;
  // What is known is known from near by; a whole model isn't searched for it.
  constexpr std::size_t most_nodes = 50;
  if (found_.size() >= most_nodes) return found_.contains(&node) ? found_[&node] : known::nothing;
  // The entry is made before derive runs, and this ends loops: a node reached again by way of its
  // own constraints reads as nothing known.
  const auto [entry, is_new] = found_.emplace(&node, known::nothing);
  if (!is_new) return entry->second;
  return found_[&node] = derive(node);
}

HXL3_constraints_to_fixed_propagation::known HXL3_constraints_to_fixed_propagation::derive(
    HXL3_g_node& node) {
  std::vector<HXL3_h_node*> all, angular;
  const auto take = [&](HXL3_h_node& half) {
    const HXL3_d_node& d = half.d_node();
    HXL3_g_node& far = *half.partner()->owner();
    const bool is_left_out = left_out_ && HXL3_g_node::same_centre(far, *left_out_);
    if (!half.partner()->is_open() || !d.is_logical() || d.is_star() || d.is_renormalised() || is_left_out)
      return;
    const known far_end = find_out(far);
    if (far_end == known::nothing || (far_end == known::direction && !d.is_purely_angular())) return;
    all.push_back(&half);
    if (d.is_purely_angular()) angular.push_back(&half);
  };
  for (HXL3_h_node& half : HXL3_open_h_nodes(node)) take(half);

  if (do_settle(known::place, node, all)) return known::place;
  const bool is_directed = node.geometry->has_direction() && do_settle(known::direction, node, angular);
  return is_directed ? known::direction : known::nothing;
}

namespace {

// A small motion off any special position, about the given point. It lies between what the resolution can
// tell from nothing and what could change the side of anything.
HXL3_transform_3d slight_motion(const HXL3_vec_3d& about) {
  const double root = std::sqrt(HXL3_angular_resolution()), length = HXL3_linear_resolution() / root;
  const HXL3_dir_3d axis = unit(HXL3_vec_3d(1.987654321, 1.546789324, 1.876445677));
  // With an angular resolution of 1e-10 the root is 1e-5, and 3.2 times that is 3.2e-5, so the
  // floor of 1e-4 applies.
  const double angle = std::max(1e-4, 3.2 * root);
  HXL3_transform_3d motion{HXL3_rotation_from_axis_angle(axis, std::sin(angle), std::cos(angle)), {}};
  motion.place_point(about, about + length * HXL3_vec_3d(2.46913578, 0.38174291, -0.64692378));
  return motion;
}

}  // namespace

// They do if the geometry comes to the same place, or direction, from another start.
bool HXL3_constraints_to_fixed_propagation::do_settle(known what, HXL3_g_node& node,
                                                      const std::vector<HXL3_h_node*>& constraints) {
  HXL3_geometry& geometry = *node.geometry;
  const bool is_place = what == known::place;
  // The radius isn't part of the place and isn't counted. If the constraints take fewer freedoms
  // than there are, no solve is tried.
  int freedoms = is_place ? geometry.n_dof() - geometry.has_radius() : geometry.n_rotation_dof();
  for (const HXL3_h_node* half : constraints) freedoms -= half->d_node().dof();
  if (freedoms > 0) return false;

  HXL3_fixed_constraint_list list(geometry, false);
  for (const HXL3_h_node* half : constraints)
    if (!list.collect(node, *half)) return false;
  const HXL3_transform_3d start = geometry.current_transform();
  const auto comes_back = [&] {
    const HXL3_geometry first(geometry.solving_kind(),
                              HXL3_geometry_data(HXL3_ray_3d(geometry), geometry.radius()));
    geometry.apply_current(slight_motion(geometry.position()));
    return list.solve() == HXL3_closed_form::placed &&
           (!geometry.has_direction() || HXL3_directions_parallel(first, geometry)) &&
           (!is_place || HXL3_lies_on(first, true, geometry, true));
  };
  // One solve isn't enough: geometry with a freedom left can be placed too, but where depends on
  // the start, and after a nudge it may end up elsewhere. The start is noted for the destructor on
  // success and restored at once on failure.
  const bool is_settled = list.solve() == HXL3_closed_form::placed && comes_back();
  if (is_settled)
    moved_.emplace_back(&geometry, start);
  else
    geometry.set_transform(start);
  return is_settled;
}
