#pragma once

#include <optional>
#include <span>
#include <vector>

#include "foundation/transform_3d.h"
#include "preproc/feature_relations.h"
#include "values/rigid_motion.h"

// A feature that two bodies share: in one place, with directions of the same sense, or only parallel.
struct HXL3_shared_feature {
  HXL3_feature here, there;
  bool is_coincident = true;

  HXL3_shared_feature inverse() const { return {there, here, is_coincident}; }
};

// Several shared features determine how two bodies are placed relative to each other, and with that further
// ones: plates on two pins share all axes that they have there.
class HXL3_relative_placement {
 public:
  void add(const HXL3_shared_feature& known);
  bool implies(const HXL3_shared_feature& asked) const;

 private:
  // Of the second body, as the first one sees it.
  struct placement {
    HXL3_rotation rotation;
    HXL3_translation translation;
  };
  void find_placements() const;
  std::optional<placement> find_placement(const HXL3_rotation& rotation,
                                          std::span<const HXL3_direction_pair> directions) const;
  static bool satisfies(const placement& as, const HXL3_shared_feature& asked);

  std::vector<HXL3_shared_feature> known_;     // all seen from the same body
  mutable std::vector<placement> placements_;  // samples, if the bodies can rotate about an axis
  mutable bool are_found_ = false;
  mutable double reach_ = 0.0;  // the distance from known features up to which the rotation is exact enough
};
