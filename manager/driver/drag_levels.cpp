/*
 * Spreads levels outward from a node through dimensions, equations and sets: level_from() takes
 * steps from a queue, and each node that accepts a level queues its own neighbours by
 * spread_level(). The levels end up in the tags, and next to them a measure of the distance from
 * the origin of the walk. The other functions flip geometry for a drag and back, carry a transform
 * on to connected nodes, and descend through the trees of split copies.
 */
#include "driver/drag_levels.h"

#include <algorithm>

#include "decompose/set_g_node.h"
#include "model/measure.h"
#include "nodes/e_node.h"
#include "nodes/r_node.h"
#include "nodes/star_nodes.h"
#include "nodes/variable_g_node.h"
#include "search/reached_nodes.h"

// --- Levelling ---

bool HXL3_levelling::take(step& next) {
  if (ahead_.empty()) return false;
  next = ahead_.front();
  ahead_.pop_front();
  return true;
}

// Tags have to be -1 on nodes not reached yet. They are not reset here, so the lower tags of an
// earlier walk would stop this one.
void HXL3_basic_g_node::level_from(int level, HXL3_basic_g_node* origin) {
  HXL3_levelling walk;
  walk.reach_beside(*this, level, origin);
  for (HXL3_levelling::step next; walk.take(next);) {
    HXL3_basic_g_node& node = *next.node;
    // A node with tag 3 that is reached again at level 2 takes the 2 and spreads it anew. Reached
    // at 3 or more it is skipped, which also ends the walk in cycles.
    if (node.tag != -1 && next.level >= node.tag) continue;
    node.tag = next.level;
    node.spread_level(walk, next.origin);
  }
}

namespace {

// Places on curves and surfaces have no simple distance.
double distance_from(HXL3_basic_g_node* origin, const HXL3_g_node& node) {
  const HXL3_g_node* start = origin->as_any_g_node();
  double distance = 0.0;
  // An origin that is no such geometry leaves the distance at 0 too.
  if (!start || start->n_parameters() > 0 || node.n_parameters() > 0) return distance;
  HXL3_distance_between(*start->geometry, *node.geometry, distance);
  return distance;
}

}  // namespace

void HXL3_g_node::spread_level(HXL3_levelling& walk, HXL3_basic_g_node* origin) {
  measure = distance_from(origin, *this);
  for (const HXL3_h_node& half : h_nodes) {
    HXL3_d_node& d = half.d_node();
    // A star's dimension leads to the star and both its arms, each one level on, instead of to the
    // partner of this half.
    if (HXL3_star_node* star = d.star_node()) {
      for (HXL3_g_node* next : {static_cast<HXL3_g_node*>(star), star->arm1_g_node(), star->arm2_g_node()})
        if (next != this) walk.reach_next(*next, tag, origin);
      continue;
    }
    // The variable shares the level of this node, and the other end is one further: from tag 2
    // they are reached at 2 and 3.
    if (HXL3_variable_g_node* variable = d.variable_node()) walk.reach_beside(*variable, tag, origin);
    walk.reach_next(*half.partner()->owner(), tag, origin);
  }
}

// Members are as far away as their set, and measured from themselves.
void HXL3_set_g_node::spread_level(HXL3_levelling& walk, HXL3_basic_g_node*) {
  for (const HXL3_si_node& entry : member_list) walk.reach_beside(entry.member, tag, &entry.member);
}

void HXL3_variable_g_node::spread_level(HXL3_levelling& walk, HXL3_basic_g_node* origin) {
  // A variable has no place to measure from, so the origin is only passed on.
  measure = 2.0;
  // Equations get no tag. The walk goes straight across them to their other variables, one level
  // on.
  for (const HXL3_cf_node& link : links)
    if (const HXL3_e_node* equation = link.partner.as_e_node())
      for (const HXL3_cf_node* term : equation->links())
        if (&term->variable() != this) walk.reach_next(term->variable(), tag, origin);
  if (const HXL3_d_node* dimension = main_dimension()) {
    walk.reach_next(*dimension->g_node_1(), tag, origin);
    walk.reach_next(*dimension->g_node_2(), tag, origin);
  }
  if (const HXL3_r_node* radius = main_radius()) walk.reach_next(radius->g_node(), tag, origin);
}

void HXL3_set_g_node::set_tag(int value) {
  tag = value;
  for (const HXL3_si_node& entry : member_list) entry.member.set_tag(value);
}

void HXL3_tag_dragged_nodes(std::span<HXL3_g_node* const> nodes) {
  if (nodes.empty()) return;
  int highest = 0;
  // Only the list that holds the first node is searched for the highest tag.
  for (const HXL3_node& node : *nodes[0]->list())
    highest = std::max(highest, static_cast<const HXL3_basic_g_node&>(node).tag);
  // Without a tag above 0 nothing has been levelled beyond the start, and the tags stay as they
  // are.
  if (highest < 1) return;
  // With 4 as the highest tag, three nodes get 7, 6 and 5, all above the rest.
  int next_tag = highest + static_cast<int>(nodes.size());
  for (HXL3_g_node* node : nodes) node->set_tag(next_tag--);
}

// --- Drags ---

void HXL3_flip_for_drag(HXL3_g_node& node) {
  switch (node.raw_level) {
    case HXL3_level::free: node.raw_level = HXL3_level::dragged; break;
    case HXL3_level::dragged: node.raw_level = HXL3_level::free; break;
    case HXL3_level::fixed: node.raw_level = HXL3_level::dragged_fixed; break;
    case HXL3_level::dragged_fixed: break;
  }
  node.freedoms = -node.freedoms;
}

void HXL3_restore_after_drag(HXL3_g_node& node) {
  if (node.raw_level == HXL3_level::dragged) node.raw_level = HXL3_level::free;
  // The absolute value makes this harmless for a node that was not flipped, or on a second call.
  node.freedoms = std::abs(node.freedoms);
}

bool HXL3_propagate_transform_to_connected(HXL3_g_node& node, const HXL3_transform_3d& transform) {
  if (node.split_parent() && !node.is_solved_state()) return false;
  const auto crosses = [](const HXL3_h_node& half) {
    // A dimension used up from both ends no longer carries the motion across.
    const bool is_used_up =
        half.state() == HXL3_h_state::used && half.partner()->state() == HXL3_h_state::used;
    return !is_used_up && half.d_node().makes_identical_free();
  };
  // The conditions decide what is moved, not how far the walk goes, which depends on crosses
  // alone.
  for (HXL3_g_node& reached : HXL3_reached_nodes(node, crosses))
    if (!reached.is_in_rigid_set() && reached.is_solved_state() && reached.level() != HXL3_level::fixed)
      reached.geometry->apply_change(transform, nullptr);
  // The answers of the copies are dropped: one that isn't solved ends its own branch, and the
  // result here stays true.
  for (HXL3_g_node* child : node.children) HXL3_propagate_transform_to_connected(*child, transform);
  return true;
}

bool HXL3_has_bad_status(const HXL3_g_node& node) {
  const HXL3_g_node_status status = node.status.current;
  // The comparison rests on the order of the status values, so a new one between these two would
  // count as bad.
  if (status == HXL3_G_UNKNOWN || (status >= HXL3_G_OVER_DEFINED && status <= HXL3_G_NOT_CHANGED))
    return true;
  for (const HXL3_h_node& half : node.h_nodes) {
    const HXL3_d_node_status of_dimension = half.d_node().reported.current;
    if (of_dimension == HXL3_D_NOT_SOLVED ||
        (of_dimension >= HXL3_D_OVER_DEFINED && of_dimension <= HXL3_D_NOT_CHANGED))
      return true;
  }
  const HXL3_set_g_node* set = node.rigid_set();
  return set && HXL3_has_bad_status(*set);
}

// --- Dependences ---

bool HXL3_dependants_settled(const HXL3_g_node& node) {
  // A node without children is settled, and that ends the recursion.
  return std::ranges::all_of(node.children, [](const HXL3_g_node* child) {
    return (child->is_first_of_dependence() || child->solve_state == HXL3_solve_state::solved) &&
           HXL3_dependants_settled(*child);
  });
}

bool HXL3_node_dependants_settled(HXL3_basic_g_node& node) {
  const HXL3_g_node* g = node.as_basic_g_node()->as_g_node();
  return g && (g->is_first_of_dependence() || g->solve_state == HXL3_solve_state::solved) &&
         HXL3_dependants_settled(*g);
}

void HXL3_collect_dependence_heads(HXL3_g_node& node, HXL3_g_node_list& list) {
  // The descent stops at the first head on each branch, so copies below it stay in their lists.
  if (node.is_first_of_dependence()) return node.move_to_list(&list);
  for (HXL3_g_node* child : node.children) HXL3_collect_dependence_heads(*child, list);
}
