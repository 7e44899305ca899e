#pragma once

#include <optional>
#include <span>
#include <vector>

#include "driver/driver_part.h"
#include "driver/recorded_motions.h"
#include "linked/linked_bodies.h"

// The motions of the last evaluations and drags. When the application takes changes back, the bodies that
// moved for them return: from elsewhere, the same constraints may lead to another solution. Motions for other
// changes remain.
class HXL3_motion_history : HXL3_driver_part {
 public:
  explicit HXL3_motion_history(HXL3_idimension_system& system) : HXL3_driver_part(system) {}

  void forget() { motions_.clear(); }
  void forget(const HXL3_g_node& erased) { motions_.forget(erased); }
  void transform(const HXL3_transform_3d& motion) { motions_.transform(motion); }  // of the whole model
  // After an evaluation, which may have found a new plan of placement.
  void record(const std::vector<HXL3_g_node*>& bodies, bool has_new_plan);
  void record_drag(const std::vector<HXL3_g_node*>& bodies);  // when it ends

  // Moves bodies back to earlier places where all constraints are satisfied. Of several such places, those
  // that fewest bodies have left are taken. Returns the moved bodies. None if there are no such places; then
  // nothing moves.
  std::optional<HXL3_linked_bodies> go_back(const HXL3_changes& changes);
  std::optional<HXL3_linked_bodies> go_back(const std::vector<HXL3_v_node*>& changed);
  // Whether the present evaluation has gone back, and whether to before the present plan was found. The plan
  // may not be valid there.
  bool has_gone_back() const { return taken_back_.has_value(); }
  bool has_left_plan() const { return has_left_plan_; }

 private:
  using steps_back = HXL3_recorded_motions::steps_back;

  void add(HXL3_recorded_motions::step last);
  // After which the changed constraints are satisfied. Only their ends are tried.
  std::vector<steps_back> find_steps_back(const std::vector<HXL3_v_node*>& changed) const;
  // Moves all bodies back, unless constraints would be unsatisfied. Returns the bodies.
  std::optional<HXL3_linked_bodies> try_to_take_back(const steps_back& steps,
                                                     const std::vector<HXL3_e_node*>& equations) const;
  void take_back(const steps_back& steps, std::span<HXL3_g_node* const> bodies) const;
  void return_to_start(std::span<HXL3_g_node* const> bodies) const;
  HXL3_linked_bodies moved_in(const steps_back& steps, std::vector<HXL3_e_node*> equations) const;
  void measure_variables(const HXL3_linked_bodies& moved) const;

  HXL3_recorded_motions motions_;
  std::size_t n_by_plan_ = 0;  // steps since the plan was found
  std::optional<steps_back> taken_back_;
  bool has_left_plan_ = false;
};
