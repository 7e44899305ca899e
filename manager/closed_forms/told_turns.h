#pragma once

#include <cstddef>
#include <memory_resource>
#include <optional>
#include <span>
#include <vector>

#include "closed_forms/branch_record.h"
#include "values/leaning_direction.h"
#include "values/turn_and_shift.h"

// How a body is turned, as far as that is told. Some of its directions get to known ones. Of others is only
// told how far they lead along something: two such leans tell a direction, and one does where the body has
// only an axis left to turn about.
class HXL3_told_turns {
 public:
  struct lean : HXL3_told_reach {
    HXL3_dir_3d from;                       // the direction of the body
    std::optional<HXL3_dir_3d> meant = {};  // of the two that it leaves; else the nearer one
  };

  // A single geometry has only one direction, or none.
  HXL3_told_turns(int directions, std::pmr::memory_resource& memory, HXL3_branch_record* branches)
      : directions_(directions),
        branches_(branches),
        turns_(&memory),
        leans_(&memory),
        is_complete_(directions == 0) {}

  void reserve(std::size_t turns) { turns_.reserve(turns); }
  void add(const HXL3_direction_pair& turn);
  void add(const lean& told) { leans_.push_back(told); }
  // Three faces that were drawn like a mirror image can't all look the way that they did. Those keep it that
  // are nearest to it. False when some contradict each other all the same.
  bool settle_senses();
  // As far as they tell a direction. Where there is a choice, one that may be loose turns as little as it
  // can. False where it would turn far for it though little is missing: then it doesn't follow.
  bool follow_leans(bool may_be_loose);

  const HXL3_direction_pair* axis() const { return turns_.empty() ? nullptr : &turns_.front(); }
  bool has_leans() const { return !leans_.empty(); }
  std::span<const HXL3_direction_pair> turns() const { return turns_; }
  std::span<const lean> leans() const { return leans_; }
  bool tell_parallel(const HXL3_dir_3d& own, const HXL3_dir_3d& known) const;
  bool cross() const;                                // the leans, so that they tell of more than one way
  bool is_complete() const { return is_complete_; }  // no turn is left that would change anything
  HXL3_rotation rotation() const { return settled_ ? *settled_ : HXL3_find_rotation(turns_); }
  bool are_met_by(const HXL3_rotation& turn) const;
  bool takes_other_way() const { return branches_ && branches_->takes_other(); }

 private:
  bool lead_far_from(const HXL3_rotation& turn) const;
  std::optional<HXL3_dir_3d> find_direction(const lean& of, bool may_be_loose) const;

  const int directions_;
  HXL3_branch_record* const branches_;  // none where only the nearest place counts
  std::pmr::vector<HXL3_direction_pair> turns_;
  std::pmr::vector<lean> leans_;
  bool is_complete_;
  std::optional<HXL3_rotation> settled_;  // leads all of them there
};
