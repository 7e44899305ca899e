#include "decompose/pair_ties.h"
#include "decompose/split_g_node.h"
#include "decompose/split_marker_g_node.h"
#include "model/relations.h"
#include "nodes/renormalise_d_node.h"
#include "resolve/implied_link.h"
#include "resolve/set_boundary.h"
#include "resolve/take_out.h"

// A rigid set is taken out of the graph by cutting it loose. The members that are held from outside leave the
// set, and are placed by their constraints like any other geometry; dimensions between them see to it that
// the set will fit. It goes along with copies of these members, and is moved to where they meet the
// originals.

namespace {

class cutting {
 public:
  cutting(HXL3_set_g_node& set, const HXL3_set_boundary& boundary, HXL3_resolution& resolution)
      : set_(set), boundary_(boundary), resolution_(resolution) {}

  void run() {
    for (const HXL3_boundary_member& m : boundary_.members) cut_off(*m.node, m.only_direction);
    if (!copies_.empty())
      marker_ = new HXL3_split_marker_g_node(leading_copies(), {.split_copies = copies_, .owner_set = &set_},
                                             resolution_.resolved);
    for (HXL3_g_node& held : HXL3_members_to_place(set_)) held_.push_back(&held);
    for (HXL3_g_node* held : held_) resolution_.take_out_placed(*held);
    tie_members();
    for (const HXL3_boundary_member& m : boundary_.members)
      m.node->requeue_with_relatives(resolution_.unknown);
  }

 private:
  // The copy takes the place of the member in the set. What held them there is true of any place.
  void cut_off(HXL3_g_node& node, bool only_direction) {
    for (HXL3_h_node& half : HXL3_removable(HXL3_open_h_nodes(node)))
      if (half.d_node().common_rigid_set()) half.d_node().mark_used_and_solved();
    HXL3_g_node& copy = HXL3_make_split_g_node(node, resolution_.unknown, only_direction);
    node.set_entry->loose = true;
    copy.set_entry->loose = false;
    copies_.push_back(&copy);
  }

  std::vector<HXL3_split_end> leading_copies() const {
    std::vector<HXL3_split_end> ends;
    for (std::size_t i = 0; i < copies_.size(); ++i)
      if (is_leader(i)) ends.push_back({copies_[i]});
    return ends;
  }
  bool is_leader(std::size_t i) const { return boundary_.members[i].leader == static_cast<int>(i); }

  void tie_members() {
    for (std::size_t i = 0; i < copies_.size(); ++i)
      for (std::size_t j = 0; j < i; ++j)
        if (is_leader(j) && (is_leader(i) || boundary_.members[i].leader == static_cast<int>(j))) tie(j, i);
  }

  // Of parallel leaders, the first one has the angles to all others.
  bool has_angles_of_its_own(std::size_t i) const {
    const HXL3_geometry& g = *boundary_.members[i].node->geometry;
    for (std::size_t j = 0; j < i; ++j) {
      const HXL3_geometry& other = *boundary_.members[j].node->geometry;
      if (is_leader(j) && g.has_direction() && other.has_direction() && HXL3_directions_parallel(g, other))
        return false;
    }
    return true;
  }

  void tie(std::size_t i, std::size_t j) {
    const bool have_angles = has_angles_of_its_own(i) && has_angles_of_its_own(j);
    const HXL3_boundary_member &a = boundary_.members[i], &b = boundary_.members[j];
    for (const HXL3_pair_tie& each :
         HXL3_ties_between(*a.node->geometry, *b.node->geometry, a.only_direction || b.only_direction)) {
      const bool is_angle = HXL3_dimension_type_class(each.type) == HXL3_ANGLE_LIKE;
      if (is_angle && each.type != HXL3_PARALLEL && !have_angles) continue;
      auto& outside = HXL3_make_renormalise_d_node(*a.node, *b.node, resolution_.dimensions, each.type);
      if (HXL3_link_is_implied(outside, set_)) {
        outside.set_quiet();
        outside.destroy();
        continue;
      }
      auto& inside =
          HXL3_make_renormalise_d_node(*copies_[i], *copies_[j], resolution_.dimensions, each.type);
      outside.join_ring(inside);
      inside.mark_used_and_solved();
      outside.marker = inside.marker = marker_;
    }
  }

  HXL3_set_g_node& set_;
  const HXL3_set_boundary& boundary_;
  HXL3_resolution& resolution_;
  HXL3_split_marker_g_node* marker_ = nullptr;
  std::vector<HXL3_g_node*> copies_, held_;
};

}  // namespace

HXL3_resolvability HXL3_set_g_node::mark_resolved(bool nearest_first) {
  resolution_code = HXL3_set_boundary(*this).code;
  if (resolution_code == HXL3_resolution_code::not_now) return HXL3_resolvability::not_now;
  if (resolution_code == HXL3_resolution_code::whole) return HXL3_resolvability::now;
  measure = nearest_first ? 0.0 : 3.0 + 1.0 / static_cast<int>(resolution_code);
  return HXL3_resolvability::after_others;
}

bool HXL3_set_g_node::try_resolve(HXL3_g_node_list& resolved, HXL3_g_node_list& unknown,
                                  HXL3_node_list* dimensions, int& freedoms_left) {
  freedoms_left = 0;
  if (is_solved_state()) return true;
  const HXL3_set_boundary boundary(*this);
  if (boundary.code == HXL3_resolution_code::not_now) return false;
  HXL3_resolution resolution{resolved, unknown, *dimensions, freedoms_left};
  cutting(*this, boundary, resolution).run();
  solve_state = HXL3_solve_state::solved;
  move_to_list(&resolved);
  return true;
}
