#pragma once

#include <cstddef>
#include <deque>
#include <span>
#include <utility>
#include <vector>

#include "foundation/undoable_transform.h"

class HXL3_g_node;

// The motions of all bodies in the last steps, which are evaluations and drags. Steps are counted backwards:
// step 0 is the last one.
class HXL3_recorded_motions {
 public:
  using step = std::vector<std::pair<HXL3_g_node*, HXL3_geometry_change>>;  // each body once
  // Steps that are taken back, from `begin` to before `end`. Later motions remain. They may have moved what
  // the bodies were joined to, so the way back is as seen from there.
  struct way_back {
    std::size_t begin, end;
    const HXL3_g_node* seen_from = nullptr;  // null for fixed geometry
  };

  std::size_t count() const { return steps_.size(); }
  void clear() { steps_.clear(); }
  void add(step last);
  void forget(const HXL3_g_node& erased);
  void transform(const HXL3_transform_3d& motion);  // the whole model has moved

  bool has_moved(const HXL3_g_node& body, std::size_t in_step) const;
  std::vector<HXL3_g_node*> moved_in(const way_back& way) const;  // by their numbers
  HXL3_geometry_change motion_on(const way_back& way, const HXL3_g_node& body) const;
  std::size_t count_displaced(const way_back& way) const;  // bodies that it moves
  bool leads_along(const way_back& way, const step& last) const;
  // As if these steps had never been.
  void take_out(const way_back& way);

 private:
  HXL3_geometry_change motion_in(const HXL3_g_node& body, std::size_t begin, std::size_t end) const;
  HXL3_transform_3d motion_of_view(const way_back& way, std::size_t since) const;

  std::deque<step> steps_;  // each by the numbers of the bodies
};
