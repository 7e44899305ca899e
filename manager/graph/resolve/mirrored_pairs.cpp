/*
 * Walks from a pair of geometries to the pairs that symmetries make of it. The walk shows a node
 * and its counterparts to the visitor, then crosses a star arm to the node on the far side and
 * takes along the images that the counterparts have in the same plane. It goes depth first, passes
 * over a star in which no counterpart has an image, and ends as soon as the visitor answers false.
 */
#include "graph/resolve/mirrored_pairs.h"

#include "foundation/mark.h"
#include "nodes/star_nodes.h"
#include "search/edge_collectors.h"

namespace {

using counterparts = std::vector<HXL3_g_node*>;

class mirror_walk {
 public:
  mirror_walk(HXL3_mirrored what, const HXL3_pair_visitor& visit)
      : what_(what), by_direction_(what == HXL3_mirrored::direction), visit_(visit) {}
  ~mirror_walk() {
    // The marks sit on the nodes, so they must go however the walk ended.
    for (HXL3_g_node* node : visited_) node->clear_mark(mark_);
  }
  mirror_walk(const mirror_walk&) = delete;
  mirror_walk& operator=(const mirror_walk&) = delete;

  // False when the visitor has finished.
  bool run(HXL3_g_node& node, const counterparts& others, const HXL3_h_node* arrival = nullptr) {
    // A node is shown once, with the counterparts it is first reached with. This also ends cycles
    // of symmetries.
    if (node.is_marked(mark_)) return true;
    node.set_mark(mark_);
    visited_.push_back(&node);
    if (!visit_(node, others)) return false;
    for (HXL3_h_node* half : mirroring(node)) {
      if (half == arrival) continue;
      HXL3_star_node& star = *half->d_node().star_node();
      const HXL3_d_node& far_arm = *star.other_arm(&half->d_node() == star.arm_1 ? star.arm_1 : star.arm_2);
      const counterparts images = images_of(others, star);
      // The far half edge is passed as the arrival, so that the next node doesn't go straight back
      // through this star.
      if (!images.empty() && !run(*far_arm.g_node_1(), images, &far_arm.h_node_1())) return false;
    }
    return true;
  }

 private:
  // The arms by which symmetries hold the node.
  std::vector<HXL3_h_node*> mirroring(HXL3_g_node& node) const {
    std::vector<HXL3_h_node*> arms = HXL3_edges_leaving(node, what_);
    // Purely positional arms say nothing of directions, and purely angular ones nothing of
    // centres.
    std::erase_if(arms, [this](const HXL3_h_node* half) {
      const HXL3_d_node& d = half->d_node();
      return !d.is_dimension(HXL3_STAR_ARM) ||
             (by_direction_ ? d.is_purely_positional() : d.is_purely_angular());
    });
    return arms;
  }

  bool is_same_mirror(const HXL3_g_node& a, const HXL3_g_node& b) const {
    return by_direction_ ? a.is_parallel(b) : HXL3_g_node::same_centre(a, b);
  }

  counterparts images_of(const counterparts& nodes, const HXL3_star_node& star) const {
    HXL3_g_node& plane = *star.plane_g_node();
    counterparts images;
    for (HXL3_g_node* node : nodes) {
      for (const HXL3_h_node* half : mirroring(*node)) {
        HXL3_star_node& other = *half->d_node().star_node();
        // The image comes by way of another star whose plane is the same, or merely parallel if
        // directions are asked for.
        if (&other == &star || !is_same_mirror(*other.plane_g_node(), plane)) continue;
        images.push_back(other.other_arm_g_node(half->owner()));
      }
      // A counterpart that lies in the plane is its own image and needs no star.
      const int own = by_direction_ ? node->is_direction_incident(plane) : node->is_incident(plane);
      if (own != 0) images.push_back(node);
    }
    return images;
  }

  const HXL3_mirrored what_;
  const bool by_direction_;
  const HXL3_pair_visitor& visit_;
  const HXL3_mark mark_;
  std::vector<HXL3_g_node*> visited_;
};

}  // namespace

std::vector<HXL3_h_node*> HXL3_edges_leaving(HXL3_g_node& node, HXL3_mirrored what) {
  HXL3_half_edges leaving;
  if (what == HXL3_mirrored::direction)
    HXL3_collect_edges_across_parallels(node, leaving);
  else
    HXL3_collect_edges_across_identities(node, leaving);
  std::vector<HXL3_h_node*> halves;
  for (HXL3_h_node* half : leaving) halves.push_back(half);
  return halves;
}

void HXL3_visit_mirrored_pairs(HXL3_g_node& node, HXL3_g_node& other, HXL3_mirrored what,
                               const HXL3_pair_visitor& visit) {
  mirror_walk(what, visit).run(node, {&other});
}
