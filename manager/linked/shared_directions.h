#pragma once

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
  bool add(int body, HXL3_dir_3d along);  // a copy: it may be one of its own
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

  const std::vector<HXL3_shared_direction>& all() const { return all_; }
  std::size_t number_of(const HXL3_certain_tie::end& end);  // among all; it needn't be shared

 private:
  bool share(int body1, const HXL3_dir_3d& along1, int body2, const HXL3_dir_3d& along2);
  bool find_across();
  bool share_across(std::size_t i, std::size_t k);

  std::vector<HXL3_shared_direction> all_;
  bool has_changed_ = false;
};
