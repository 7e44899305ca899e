#pragma once

#include <optional>
#include <span>
#include <vector>

#include "foundation/transform_3d.h"
#include "preproc/certain_ties.h"
#include "values/turn_and_shift.h"

// A place of one body and what lies there on another. They look the same way.
struct HXL3_common_place {
  HXL3_certain_tie::end here, there;
  bool is_place = true;  // else only their directions are parallel

  HXL3_common_place seen_back() const { return {there, here, is_place}; }
};

// What two bodies have in common, wherever they go. Several places may tell others: plates on two pins share
// all axes that they have there.
class HXL3_common_places {
 public:
  void add(const HXL3_common_place& known);
  bool tell(const HXL3_common_place& asked) const;

 private:
  // The second body as the first one sees it. Where it can turn about an axis, some of its places tell all.
  struct placement {
    HXL3_rotation turn;
    HXL3_translation shift;
  };
  void place() const;
  std::optional<placement> find_placement(const HXL3_rotation& turn,
                                          std::span<const HXL3_direction_pair> all) const;
  static bool meets(const placement& as, const HXL3_common_place& asked);

  std::vector<HXL3_common_place> known_;       // all seen from the same one
  mutable std::vector<placement> placements_;  // none where they don't tell how it is turned
  mutable bool is_placed_ = false;             // once somebody has asked
  mutable double reach_ = 0.0;                 // as far from its places it is surely turned as they tell
};
