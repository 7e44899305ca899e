#pragma once

#include <memory_resource>
#include <optional>
#include <span>
#include <vector>

#include "closed_forms/branch_record.h"
#include "values/direction_cone.h"
#include "values/rigid_motion.h"

class HXL3_g_node;

// A direction of the body shall lie on a cone, as an angle asks.
struct HXL3_cone_condition {
  HXL3_direction_cone cone;
  HXL3_dir_3d from;                          // the direction of the body
  std::optional<HXL3_dir_3d> solution = {};  // of two, where the angle has a sense of rotation
};

// The conditions on the rotation of a body. It is determined by two pairs of directions, by one pair and a
// cone, or by cones for two directions.
class HXL3_orientation {
 public:
  // A single geometry has one direction, or none.
  HXL3_orientation(HXL3_g_node& body, int direction_count, std::pmr::memory_resource& memory)
      : body_(body),
        direction_count_(direction_count),
        pairs_(&memory),
        cones_(&memory),
        is_determined_(direction_count == 0) {}
  // A copy to which more is added. Without a branch record, the nearest solution counts.
  HXL3_orientation(const HXL3_orientation& known, HXL3_branch_record* branches)
      : body_(known.body_),
        direction_count_(known.direction_count_),
        branches_(branches),
        pairs_(known.pairs_, known.pairs_.get_allocator()),
        cones_(known.cones_, known.cones_.get_allocator()),
        is_determined_(known.is_determined_),
        rotation_(known.rotation_) {}

  void reserve(std::size_t pairs) { pairs_.reserve(pairs); }
  void add(const HXL3_direction_pair& pair);
  void add(const HXL3_cone_condition& condition) { cones_.push_back(condition); }

  // Three faces that were drawn as a mirror image can't all keep their sense. The faces with the smallest
  // rotations keep it. Returns false if the pairs contradict each other with any senses.
  bool choose_senses();
  // Adds the directions that cones determine. A loose direction rotates as little as possible. Returns false
  // if the body would rotate far for a small error: then nothing is added.
  bool intersect_cones(bool may_have_freedom);

  const HXL3_direction_pair* axis() const { return pairs_.empty() ? nullptr : &pairs_.front(); }
  std::span<const HXL3_direction_pair> pairs() const { return pairs_; }
  std::span<const HXL3_cone_condition> cones() const { return cones_; }
  bool makes_parallel(const HXL3_dir_3d& own, const HXL3_dir_3d& known) const;
  bool have_cones_crossing_axes() const;
  bool is_determined() const { return is_determined_; }
  HXL3_rotation rotation() const { return rotation_ ? *rotation_ : find_rotation(pairs_); }
  bool is_satisfied_by(const HXL3_rotation& rotation) const;
  bool takes_other_branch() const { return branches_ && branches_->takes_other(); }

 private:
  bool turns_far_from(const HXL3_rotation& start) const;
  std::optional<HXL3_dir_3d> find_direction(const HXL3_cone_condition& of, bool may_have_freedom) const;
  HXL3_rotation find_rotation(std::span<const HXL3_direction_pair> pairs) const;

  HXL3_g_node& body_;
  const int direction_count_;
  HXL3_branch_record* const branches_ = nullptr;
  std::pmr::vector<HXL3_direction_pair> pairs_;
  std::pmr::vector<HXL3_cone_condition> cones_;
  bool is_determined_;
  std::optional<HXL3_rotation> rotation_;  // that satisfies all pairs
};
