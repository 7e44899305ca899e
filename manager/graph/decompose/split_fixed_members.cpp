#include <vector>

#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/node_lists.h"
#include "nodes/set_g_node.h"
#include "nodes/split_g_node.h"

// A free set may only move about its fixed members. Constraints say so, like all that holds sets: it keeps
// copies of these members, which must coincide with the originals.

namespace {

void tie_to_parent(HXL3_g_node& member, HXL3_g_node& copy) {
  HXL3_node_list& dimensions = HXL3_current_graph().d_nodes;
  const bool shares_centre =
      member.type == HXL3_g_node_type::cylinder || member.type == HXL3_g_node_type::sphere;
  HXL3_make_d_node(member, copy, shares_centre ? HXL3_CONCENTRIC : HXL3_COINCIDENT, dimensions);
  if (member.geometry->has_direction()) HXL3_make_d_node(member, copy, HXL3_PARALLEL, dimensions);
}

}  // namespace

void HXL3_set_g_node::split_fixed_members(HXL3_g_node_list& list) {
  std::vector<HXL3_g_node*> fixed;
  for (HXL3_g_node& member : HXL3_members_to_place(*this))
    if (member.level() == HXL3_level::fixed) fixed.push_back(&member);

  std::vector<HXL3_h_node*> inner;
  for (HXL3_g_node* member : fixed)
    for (HXL3_h_node& half : HXL3_open_h_nodes(*member))
      if (half.d_node().is_within_set()) inner.push_back(&half);
  for (HXL3_g_node* member : fixed) {
    HXL3_split_g_node& copy = HXL3_make_split_g_node(*member, list);
    copy.take_place_in_set();
    tie_to_parent(*member, copy);
  }
  for (HXL3_h_node* half : inner) {
    if (half->partner()->owner()->is_in_rigid_set())
      half->move_to_g_node(*half->owner()->children.front());
    else
      half->d_node().make_pending();
  }
}
