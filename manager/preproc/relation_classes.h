#pragma once

#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "preproc/relative_placement.h"

// Equivalence classes of features on all bodies: parallel directions, parallel planes with their distances,
// and lines or points in one place. All of these relations are transitive, so each class is a tree, whose
// root stands for it (union-find).
class HXL3_relation_classes {
 public:
  bool add(const HXL3_shared_feature& known);  // true when it joins two classes
  bool implies(const HXL3_shared_feature& asked);
  // On the first body, a direction that both share and that is perpendicular to both features: these can only
  // differ by a rotation about it.
  std::optional<HXL3_dir_3d> find_common_normal(const HXL3_feature& here, const HXL3_feature& there);
  // This feature and its images on other bodies. Only the feature itself if it has many images: then all
  // pairs of images would take too long.
  std::vector<HXL3_feature> find_images(const HXL3_feature& of, bool is_coincident);
  std::optional<HXL3_feature> find_image_on(int body, const HXL3_feature& of, bool is_coincident);
  // All parallel classes, in the order in which they were found.
  std::vector<std::vector<const HXL3_feature*>> find_parallel();

 private:
  enum class relation { parallel, height, line, point };
  // Takes a coordinate along the direction of one member to that of another one.
  struct transition {
    double sense = 1.0, offset = 0.0;

    double operator()(double coordinate) const { return sense * coordinate + offset; }
    transition after(const transition& first) const { return {sense * first.sense, (*this)(first.offset)}; }
    transition inverse() const { return {sense, -sense * offset}; }
  };
  struct member {
    relation of;
    HXL3_feature feature;
    int parent;  // itself, where it is the root
    int last;    // of its class, where it is the root
    int next = none, count = 1;
    transition to_parent = {};
  };
  static constexpr int none = -1;
  struct pair {
    int first, second;
    transition to_first;
  };

  static relation relation_of(const HXL3_feature& feature, bool is_coincident);
  int find_member(relation of, const HXL3_feature& feature);
  pair read(const HXL3_shared_feature& shared);
  std::pair<int, transition> find_root(int of);
  HXL3_feature find_image(relation asked, const HXL3_feature& of, int own, int other);

  std::vector<member> members_;
  // By their distance from the origin of their body.
  std::map<std::pair<relation, int>, std::vector<std::pair<double, int>>> on_bodies_;
};
