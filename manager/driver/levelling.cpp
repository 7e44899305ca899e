/*
 * Gives the nodes that can be reached from a start node a level, the number of steps to them, and
 * keeps it in their tag. level_from takes the waiting steps out of HXL3_levelling one by one, and
 * the spread_level of each node it tags puts the neighbours into the same queue.
 * HXL3_tag_dragged_nodes counts on from these tags, so it has to come after.
 */
#include "driver/levelling.h"

#include <algorithm>
#include <ranges>

#include "model/measure.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"
#include "nodes/star_nodes.h"

bool HXL3_levelling::take(step& next) {
  if (ahead_.empty()) return false;
  next = ahead_.front();
  ahead_.pop_front();
  return true;
}

void HXL3_basic_g_node::level_from(int level, HXL3_basic_g_node* origin) {
  HXL3_levelling walk;
  walk.reach_beside(*this, level, origin);
  for (HXL3_levelling::step next; walk.take(next);) {
    HXL3_basic_g_node& node = *next.node;
    // A tag of -1 stands for a node not reached yet, so old tags have to be gone before a walk. A
    // node with tag 3 is passed over when it comes again at 3 or 4, but at 2 it is tagged and
    // spread anew, so that its neighbours can come down too.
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
  if (!start || start->n_parameters() > 0 || node.n_parameters() > 0) return distance;
  HXL3_distance_between(*start->geometry, *node.geometry, distance);
  return distance;
}

}  // namespace

void HXL3_g_node::spread_level(HXL3_levelling& walk, HXL3_basic_g_node* origin) {
  measure = distance_from(origin, *this);
  if (HXL3_set_g_node* set = rigid_set()) walk.reach_beside(*set, tag, origin);
  for (const HXL3_h_node& half : h_nodes) {
    HXL3_d_node& d = half.d_node();
    if (HXL3_star_node* star = d.star_node()) {
      // Whichever of the three this node is, the star's own or one of its arms, the other two are
      // one step on.
      for (HXL3_g_node* next : {static_cast<HXL3_g_node*>(star), star->arm1_g_node(), star->arm2_g_node()})
        if (next != this) walk.reach_next(*next, tag, origin);
      continue;
    }
    if (HXL3_variable_g_node* variable = d.variable_node()) walk.reach_beside(*variable, tag, origin);
    walk.reach_next(*half.partner()->owner(), tag, origin);
  }
}

// Members are as far away as their set, and measured from themselves.
void HXL3_set_g_node::spread_level(HXL3_levelling& walk, HXL3_basic_g_node*) {
  for (const HXL3_si_node& entry : member_list) walk.reach_beside(entry.member, tag, &entry.member);
}

void HXL3_variable_g_node::spread_level(HXL3_levelling& walk, HXL3_basic_g_node* origin) {
  measure = 2.0;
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
  for (const HXL3_node& node : *nodes[0]->list())
    highest = std::max(highest, static_cast<const HXL3_basic_g_node&>(node).tag);
  // With a highest tag of 4 and three nodes in no set, going backwards gives the last one 5, the
  // second 6 and the first 7. Two members of one set tag it twice, and the later, higher tag
  // stays.
  if (highest < 1) return;
  // A member moves its whole set, and the set stands as high as the first of its members.
  for (HXL3_g_node* node : nodes | std::views::reverse) node->set_or_self()->set_tag(++highest);
}
