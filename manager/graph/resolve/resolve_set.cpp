#include <algorithm>

#include "foundation/timer.h"
#include "graph/resolve/set_boundary.h"
#include "graph/resolve/split_marker_g_node.h"
#include "graph/resolve/take_out.h"
#include "model/relations.h"
#include "nodes/dimensions/renormalise_d_node.h"
#include "nodes/relation_classes.h"
#include "nodes/split_g_node.h"
#include "place/iterate_set.h"

// A rigid set is taken out of the graph by cutting it loose. The members that are held from outside leave the
// set, and are placed by their constraints like any other geometry; dimensions between them see to it that
// the set will fit. It goes along with copies of these members, and is moved to where they meet the
// originals.

namespace {

class cutting {
 public:
  cutting(HXL3_set_g_node& set, const HXL3_set_boundary& boundary, const std::vector<HXL3_boundary_tie>& ties,
          HXL3_resolution& resolution)
      : set_(set), boundary_(boundary), ties_(ties), resolution_(resolution) {}

  void run() {
    for (const HXL3_boundary_member& m : boundary_.members) cut_off(*m.node, m.only_direction);
    if (!copies_.empty())
      marker_ = new HXL3_split_marker_g_node(leading_copies(), {.split_copies = copies_, .owner_set = &set_},
                                             resolution_.resolved);
    for (HXL3_g_node& held : HXL3_members_to_place(set_)) held_.push_back(&held);
    for (HXL3_g_node* held : held_) resolution_.take_out_placed(*held);
    for (const HXL3_boundary_tie& each : ties_) tie(each);
    for (const HXL3_boundary_member& m : boundary_.members)
      m.node->requeue_with_relatives(resolution_.unknown);
  }

 private:
  // The copy takes the place of the member in the set.
  void cut_off(HXL3_g_node& node, bool only_direction) {
    HXL3_split_g_node& copy = HXL3_make_split_g_node(node, resolution_.unknown, only_direction);
    copy.take_place_in_set();
    copies_.push_back(&copy);
  }

  std::vector<HXL3_split_end> leading_copies() const {
    std::vector<HXL3_split_end> ends;
    for (std::size_t i = 0; i < copies_.size(); ++i)
      if (boundary_.is_leader(static_cast<int>(i))) ends.push_back({copies_[i]});
    return ends;
  }
  void tie(const HXL3_boundary_tie& made) {
    marker_->tie({copies_[made.first]}, {copies_[made.second]}, made.type, resolution_.dimensions)
        .mark_used_and_solved();
  }

  HXL3_set_g_node& set_;
  const HXL3_set_boundary& boundary_;
  const std::vector<HXL3_boundary_tie>& ties_;
  HXL3_resolution& resolution_;
  HXL3_split_marker_g_node* marker_ = nullptr;
  std::vector<HXL3_g_node*> copies_, held_;
};

// What is said of members among themselves is true wherever the set will be.
void settle_inner_constraints(HXL3_set_g_node& set) {
  for (HXL3_g_node& m : HXL3_members_to_place(set))
    for (HXL3_h_node& half : HXL3_removable(m.h_nodes))
      if (half.state() != HXL3_h_state::used && half.d_node().common_rigid_set())
        half.d_node().mark_used_and_solved();
}

// Members that are parallel stay so, and what they are tied to is parallel as well.
void unite_parallels(const std::vector<HXL3_boundary_member>& members) {
  for (const HXL3_boundary_member& a : members)
    for (const HXL3_boundary_member& b : members) {
      if (&a == &b) break;
      if (HXL3_directions_parallel(*a.node->geometry, *b.node->geometry))
        HXL3_unite_parallels(*a.node, *b.node);
    }
}

// All constraints on its members place the set, which is solved as a whole.
void take_out_whole(HXL3_set_g_node& set, HXL3_resolution& resolution) {
  std::vector<HXL3_g_node*> members, ends;
  for (HXL3_g_node& m : HXL3_members_to_place(set)) {
    members.push_back(&m);
    for (const HXL3_h_node& half : HXL3_open_h_nodes(m)) ends.push_back(half.partner()->owner());
  }
  for (HXL3_g_node* m : members) resolution.take_out_placed(*m);
  for (HXL3_g_node* end : ends) end->requeue_with_relatives(resolution.unknown);
}

}  // namespace

// What hangs on one body can be placed after that, whatever the constraints between the two are. Any other
// set waits until there is nothing else to take out, for it may come to hang on one, too.
HXL3_resolvability HXL3_set_g_node::mark_resolved(bool nearest_first) {
  const HXL3_timer timer("HXL3_set_g_node::mark_resolved");
  const HXL3_set_boundary boundary(*this);
  resolution_code = boundary.code;
  if (resolution_code == HXL3_resolution_code::whole) return HXL3_resolvability::now;
  measure = nearest_first ? 0.0 : 3.0 + 1.0 / static_cast<int>(resolution_code);
  if (boundary.leads_to_one_body) return HXL3_resolvability::after_others;
  return resolution_code == HXL3_resolution_code::not_now ? HXL3_resolvability::not_now
                                                          : HXL3_resolvability::last;
}

bool HXL3_set_g_node::try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown,
                                  HXL3_node_list& dimensions) {
  if (is_taken_out()) return true;
  const HXL3_set_boundary boundary(*this);
  const bool is_tried = resolution_code == HXL3_resolution_code::by_iteration;
  resolution_code = boundary.code;
  if (boundary.code == HXL3_resolution_code::not_now && !boundary.leads_to_one_body && !is_tried)
    return false;

  HXL3_resolution resolution{resolved, unknown, dimensions};
  settle_inner_constraints(*this);
  unite_parallels(boundary.members);
  const bool can_be_cut = !is_tried && boundary.code != HXL3_resolution_code::not_now;
  std::vector<HXL3_boundary_tie> ties;
  if (can_be_cut) ties = boundary.find_ties(dimensions);
  const bool is_cut = can_be_cut && (!boundary.leads_to_one_body || HXL3_can_go_one_by_one(boundary, ties));
  if (is_cut) {
    cutting(*this, boundary, ties, resolution).run();
  } else {
    resolution_code = HXL3_resolution_code::by_iteration;
    take_out_whole(*this, resolution);
  }
  solve_state = HXL3_solve_state::solved;
  move_to_list(&resolved);
  return true;
}

bool HXL3_set_g_node::compute_position(bool) {
  if (resolution_code != HXL3_resolution_code::by_iteration)
    return true;  // a marker places what was cut loose
  return HXL3_place_set_by_iteration(*this);
}
