#pragma once

#include <vector>

#include "preproc/feature_relations.h"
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
    return may_be ? find(body) : -1;
  }
  const HXL3_dir_3d* on(int body) const {
    const int number = number_of(body);
    return number < 0 ? nullptr : &places_[number].along;
  }
  // False when the body has another direction of this class.
  bool add(int body, const HXL3_dir_3d& along);

 private:
  int find(int body) const;

  std::vector<place> places_;
};

// All parallel classes. Where two bodies share two directions, they also share the perpendicular to both.
class HXL3_parallel_registry {
 public:
  // False when the relations contradict each other.
  bool find(const std::vector<HXL3_feature_relation>& relations);

  const std::vector<HXL3_parallel_class>& all() const { return all_; }
  std::size_t number_of(const HXL3_feature& end);  // among all; it needn't be shared

 private:
  void read_classes();
  bool share_perpendicular(const HXL3_parallel_class& first, const HXL3_parallel_class& second);

  HXL3_relation_classes known_;
  std::vector<HXL3_parallel_class> all_;
  bool is_feasible_ = true;
};
