#pragma once

#include <utility>
#include <vector>

#include "nodes/g_node.h"
#include "nodes/node_lists.h"

// The motion of the geometry within its rigid set since the last evaluation, caused by the application's own
// solves. Null if it hasn't moved there.
inline const HXL3_transform_3d* HXL3_motion_within_set(HXL3_g_node& g) {
  const auto& all = HXL3_current_graph().motions_within_sets;
  const auto found = all.find(&g);
  return found == all.end() ? nullptr : &found->second;
}

// Temporarily returns all geometry that has moved within its rigid set to where it was before.
class HXL3_undo_set_motions {
 public:
  HXL3_undo_set_motions() {
    for (const auto& [g, motion] : HXL3_current_graph().motions_within_sets) take_back(*g, motion);
  }
  ~HXL3_undo_set_motions() {
    for (const auto& [g, change] : kept_) g->geometry->set_change(change);
  }
  HXL3_undo_set_motions(const HXL3_undo_set_motions&) = delete;
  HXL3_undo_set_motions& operator=(const HXL3_undo_set_motions&) = delete;

 private:
  void take_back(HXL3_g_node& g, const HXL3_transform_3d& motion) {
    kept_.emplace_back(&g, g.geometry->current_change());
    g.geometry->apply_current(motion.inverse());
  }
  std::vector<std::pair<HXL3_g_node*, HXL3_geometry_change>> kept_;
};
