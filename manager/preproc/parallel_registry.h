#pragma once

#include <vector>

#include "preproc/certain_ties.h"
#include "preproc/relation_classes.h"

// A class of parallel directions: one on each of several bodies, wherever these are.
class HXL3_parallel_class {
 public:
  struct place {
    int body;
    HXL3_dir_3d along;
  };

  const std::vector<place>& places() const { return places_; }  // in the order of the bodies
  int number_of(int body) const {                               // among these, or -1
    const bool may_be = !places_.empty() && places_.front().body <= body && body <= places_.back().body;
    return may_be ? find(body) : -1;  // mostly it is far from those few that share a direction
  }
  const HXL3_dir_3d* on(int body) const {
    const int number = number_of(body);
    return number < 0 ? nullptr : &places_[number].along;
  }
  // False when it is known there, and another one.
  bool add(int body, const HXL3_dir_3d& along);

 private:
  int find(int body) const;

  std::vector<place> places_;
};

// All parallel classes. Faces and axes that have to be parallel are in one, and bodies that two classes have
// in common are in a third one, perpendicular to both.
class HXL3_parallel_registry {
 public:
  // False when they can't be as the ties ask, and then nothing can.
  bool find(const std::vector<HXL3_certain_tie>& ties);

  const std::vector<HXL3_parallel_class>& all() const { return all_; }
  std::size_t number_of(const HXL3_certain_tie::end& end);  // among all; it needn't be shared

 private:
  void read();
  bool share_across(std::size_t i, std::size_t k);

  HXL3_relation_classes known_;
  std::vector<HXL3_parallel_class> all_;
  bool can_be_ = true;
};
