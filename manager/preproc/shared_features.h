#pragma once

#include <map>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "preproc/implied.h"
#include "preproc/relation_classes.h"

// The parallel plane on which the other feature lies: on the side that is asked for, or else where it is.
// None where it is on neither side.
std::optional<HXL3_feature> HXL3_find_offset_plane(const HXL3_feature_relation& of, int plane);

// Which features bodies share, as constraints state it one after the other, and what follows from that.
class HXL3_shared_features {
 public:
  explicit HXL3_shared_features(const HXL3_linked_bodies& linked);

  void add(const HXL3_shared_feature& shared);
  // By transitivity, or by the relative placement of two bodies.
  bool implies(const HXL3_shared_feature& asked);

  // --- Shared features that a relation states together with known ones. None where these don't suffice ---

  std::optional<HXL3_shared_feature> find_plane_through_line(const HXL3_feature_relation& line_and_plane);
  std::optional<HXL3_shared_feature> find_rotated_direction(const HXL3_feature_relation& angle);
  std::optional<HXL3_shared_feature> find_planes_through_lines(const HXL3_feature_relation& lines);

  // --- Relations that are no shared features ---

  void add_relation(const HXL3_feature_relation& of);
  bool is_repeated(const HXL3_feature_relation& of, const HXL3_implied& left_out);

 private:
  std::optional<HXL3_dir_3d> find_normal(const HXL3_feature& line, const HXL3_feature& plane);
  bool are_shared_or_one(const HXL3_shared_feature& of);
  bool have_equal_radii(HXL3_g_node& a, HXL3_g_node& b) const;
  const HXL3_g_node* radius_root_of(const HXL3_g_node* round) const;
  bool coincide(const HXL3_feature& a, HXL3_g_node& on_a, const HXL3_feature& b, HXL3_g_node& on_b);
  bool touch_alike(const HXL3_feature& a, HXL3_g_node& on_a, const HXL3_feature& b, HXL3_g_node& on_b,
                   const HXL3_g_node& other);
  bool repeats(const HXL3_feature_relation& asked, const HXL3_feature_relation& known);
  bool any_image(const HXL3_shared_feature& of, auto test);

  HXL3_relation_classes classes_;
  std::vector<char> may_choose_normal_;                                     // of each body: see find_normal
  std::unordered_map<const HXL3_g_node*, const HXL3_g_node*> equal_radii_;  // each leads on to another one
  std::map<std::pair<int, int>, HXL3_relative_placement> placements_;       // by both bodies
  std::map<std::pair<int, int>, std::vector<HXL3_feature_relation>> relations_;
};
