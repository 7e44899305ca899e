#pragma once

#include <array>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "foundation/vec_3d.h"

class HXL3_d_node;
class HXL3_r_node;
struct HXL3_linked_bodies;

using HXL3_ranges = std::vector<std::pair<double, double>>;  // each from its least to its most

// A point, line or plane on a body. Round geometry counts as its axis or centre.
struct HXL3_feature {
  enum class shape { point, line, plane };

  int body;  // by its number; 0 is all known geometry, which is one body
  shape kind;
  HXL3_vec_3d at;  // from the origin of the body
  HXL3_dir_3d along;
  HXL3_vec_3d origin = {};
  double side = 0.0;  // of a plane, on which the other feature has to be: 1 where its normal points, or -1
};

// What a constraint asks of two features on different bodies, wherever these are. The features may lie on
// either side of each other, unless a side is asked for.
struct HXL3_feature_relation {
  using shape = HXL3_feature::shape;
  using end = HXL3_feature;

  HXL3_feature ends[2];
  std::optional<double> angle;      // between both lines or normals, in either sense
  std::optional<double> gap;        // the least distance
  double sense = 0.0;               // 1 where planes have the same normal, -1 where opposite ones; 0: either
  HXL3_d_node* by = nullptr;        // null when it follows from others
  bool holds = false;               // where the bodies are
  std::optional<double> most = {};  // where only an upper bound of the gap is known
  HXL3_r_node* radii[2] = {};       // stated ones of its ends, on which it depends
  HXL3_ranges left = {};            // of the gap along one direction, where that is known along the others
  std::array<HXL3_d_node*, 3> follows_from = {};

  bool has(shape kind) const { return ends[0].kind == kind || ends[1].kind == kind; }
  bool is_all(shape kind) const { return ends[0].kind == kind && ends[1].kind == kind; }
  const HXL3_feature* end_on(int body) const {
    return ends[0].body == body ? &ends[0] : ends[1].body == body ? &ends[1] : nullptr;
  }
  const HXL3_feature& other_than(const HXL3_feature& one) const {
    return &one == &ends[0] ? ends[1] : ends[0];
  }
};

// --- Geometry of features. Only rounding is allowed for, however coarse the resolution is ---

double HXL3_line_angle(const HXL3_dir_3d& a, const HXL3_dir_3d& b);  // in either sense
bool HXL3_are_parallel(const HXL3_dir_3d& a, const HXL3_dir_3d& b);
bool HXL3_are_perpendicular(const HXL3_dir_3d& a, const HXL3_dir_3d& b);
// Between two features of one body. None where it isn't the same from all of the first.
std::optional<double> HXL3_constant_distance(const HXL3_feature& from, const HXL3_feature& to);
bool HXL3_are_one_feature(const HXL3_feature& a, const HXL3_feature& b);  // of one body

// --- Relations that constraints state ---

// Between the linked bodies and known geometry. If bodies may flip, parallel planes needn't keep the sense
// with which they were drawn.
std::vector<HXL3_feature_relation> HXL3_find_feature_relations(const HXL3_linked_bodies& linked,
                                                               bool may_flip = false);
// Calls the function for each relation, without finding out whether it holds. Contacts are included even if
// neither their angle nor their gap is known.
void HXL3_for_each_feature_relation(const HXL3_linked_bodies& linked,
                                    const std::function<void(const HXL3_feature_relation&)>& step);
// Of one constraint, however coarse the resolution is. Features are seen from the origin of space, on bodies
// that have the numbers of their nodes.
std::optional<HXL3_feature_relation> HXL3_find_feature_relation(HXL3_d_node& d);

// Adds relations that follow from several of these: see the list of rules there.
void HXL3_add_derived_relations(std::vector<HXL3_feature_relation>& relations);
