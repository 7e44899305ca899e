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
  // Steps to take back, from `begin` to before `end`. Later ones remain, and may have moved what the bodies
  // were joined to. So the bodies return relative to that.
  struct steps_back {
    std::size_t begin, end;
    const HXL3_g_node* relative_to = nullptr;  // null for fixed geometry
  };

  std::size_t count() const { return steps_.size(); }
  void clear() { steps_.clear(); }
  void add(step last);
  void forget(const HXL3_g_node& erased);
  void transform(const HXL3_transform_3d& motion);  // the whole model has moved

  bool has_moved(const HXL3_g_node& body, std::size_t in_step) const;
  std::vector<HXL3_g_node*> moved_in(const steps_back& steps) const;  // by their numbers
  HXL3_geometry_change motion_back(const steps_back& steps, const HXL3_g_node& body) const;
  std::size_t count_displaced(const steps_back& steps) const;  // bodies that are elsewhere then
  bool are_taken_back_by(const steps_back& steps, const step& last) const;
  // As if these steps had never been.
  void take_out(const steps_back& steps);

 private:
  HXL3_geometry_change motion_in(const HXL3_g_node& body, std::size_t begin, std::size_t end) const;
  HXL3_transform_3d motion_of_reference(const steps_back& steps, std::size_t since) const;

  std::deque<step> steps_;  // each by the numbers of the bodies
};
