#pragma once

#include <deque>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "driver/driver_part.h"
#include "foundation/undoable_transform.h"
#include "linked/linked_bodies.h"

// The motions of the last evaluations. When the application takes changes back, the bodies that moved for
// them return: from elsewhere, the same constraints may lead to another solution.
class HXL3_motion_history : HXL3_driver_part {
 public:
  explicit HXL3_motion_history(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  void forget() { steps_.clear(); }
  void forget(const HXL3_g_node& erased);
  void transform(const HXL3_transform_3d& motion);  // the application has moved the whole model
  // After an evaluation, which may have found a new plan of placement.
  void record(const std::vector<HXL3_g_node*>& bodies, bool has_new_plan);

  // Moves bodies back to earlier places where all constraints are satisfied. Of several such places, those
  // that fewest bodies have left are taken. Returns the moved bodies. None if there are no such places; then
  // nothing moves.
  std::optional<HXL3_linked_bodies> go_back(const HXL3_changes& changes);
  // Whether the present evaluation has gone back, and whether to before the present plan was found. The plan
  // may not be valid there.
  bool has_gone_back() const { return has_gone_back_; }
  bool has_left_plan() const { return has_left_plan_; }

 private:
  using step = std::vector<std::pair<HXL3_g_node*, HXL3_geometry_change>>;  // by the numbers of the bodies

  static step::const_iterator find(const HXL3_g_node& body, const step& in);  // the end if it stayed
  static const HXL3_geometry_change* motion_of(const HXL3_g_node* body, const step& in);  // null if it stayed
  // After how many steps back the changed constraints are satisfied. Only their ends are tried.
  std::vector<std::size_t> find_step_counts(const std::vector<HXL3_v_node*>& changed) const;
  // Takes back all motions of the last steps, unless constraints would be unsatisfied.
  std::optional<HXL3_linked_bodies> try_to_take_back(std::size_t n_steps,
                                                     const std::vector<HXL3_e_node*>& equations) const;
  void take_back(const step& last, std::span<HXL3_g_node* const> bodies) const;
  void return_to_start(std::span<HXL3_g_node* const> bodies) const;
  std::size_t count_displaced(std::size_t n_steps) const;  // bodies that were elsewhere before these steps
  void measure_variables(const HXL3_linked_bodies& moved) const;
  HXL3_linked_bodies moved_in_last(std::size_t count, std::vector<HXL3_e_node*> equations) const;

  std::deque<step> steps_;     // the last one first
  std::size_t n_by_plan_ = 0;  // of these, since the plan was found
  bool has_gone_back_ = false, has_left_plan_ = false;
};
