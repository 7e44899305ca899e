#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "linked/certain_ties.h"

// One on each of several bodies, all parallel wherever these are.
class HXL3_shared_direction {
 public:
  const HXL3_dir_3d* on(int body) const {
    return body < std::ssize(along_) && along_[body] ? &*along_[body] : nullptr;
  }
  // False when it is known there, and another one.
  bool add(int body, const HXL3_dir_3d& along);
  bool add(const HXL3_shared_direction& other);
  int body_count() const { return static_cast<int>(along_.size()); }

 private:
  std::vector<std::optional<HXL3_dir_3d>> along_;
};

// Faces and axes that have to be parallel share a direction, and with two of these, bodies share a third one
// that is square to both.
class HXL3_shared_directions {
 public:
  // False when they can't be as the ties ask, and then nothing can.
  bool find(const std::vector<HXL3_certain_tie>& ties);
  // Also when the second one lies like that.
  bool share(int body1, const HXL3_dir_3d& along1, int body2, const HXL3_dir_3d& along2);

  // What else they share may not be known, but that few things are possible. Looks at each of these until one
  // is accepted.
  using acceptance = std::function<bool(const HXL3_shared_directions&)>;
  bool any_way(const std::vector<HXL3_certain_tie>& ties, const acceptance& accept) const {
    return any_way(ties, accept, 1);
  }
  // Whether there are few.
  bool has_ways(const std::vector<HXL3_certain_tie>& ties) const { return find_choice(ties).has_value(); }

  const std::vector<HXL3_shared_direction>& all() const { return all_; }
  std::size_t number_of(const HXL3_certain_tie::end& end);  // among all; it needn't be shared

 private:
  bool find_across();
  bool share_across(std::size_t i, std::size_t k);
  bool share_two(int body1, int body2) const;

  // A direction on a body, and one on another that may be parallel to it.
  struct way {
    int first;
    HXL3_dir_3d along;
    int second;
    HXL3_dir_3d other_along;
  };
  using choice = std::vector<way>;  // of which one has to be
  std::optional<choice> find_choice(const std::vector<HXL3_certain_tie>& ties) const;
  bool any_way(const std::vector<HXL3_certain_tie>& ties, const acceptance& accept,
               std::size_t ways_before) const;
  std::size_t count_known() const;  // how they run on the bodies

  std::vector<HXL3_shared_direction> all_;
  bool has_changed_ = false;
};
