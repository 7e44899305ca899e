#pragma once

#include <array>
#include <span>

#include "numeric/subdiagram.h"
#include "place/place_body.h"

// The subdiagram of one body, while all others stay where they are.
class HXL3_local_subdiagram {
 public:
  // Squared: what directions only say because they aren't in place yet is less.
  static constexpr double in_place = 1e-3;
  static constexpr int most_columns = 12;  // of a body, or a circle with its radius

  // The radii that are asked of it count as well. The size is that of the model.
  HXL3_local_subdiagram(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size);

  // Several that move as one, as the first one does then.
  HXL3_local_subdiagram(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints,
                        double size);

  // Takes it to the only place that it has near by.
  HXL3_placed place();
  // One that may be loose goes no further than it has to.
  HXL3_placed place_loose();

  // To a place that may be far.
  bool descend();

  // Of the freedoms, how many the constraints leave it where it is. About as many as where it belongs.
  int freedoms_left(double least_share = in_place);
  // Whether they also ask for a radius that it may choose.
  bool has_to_grow();

 private:
  void read_kinds(bool is_radius_open);
  bool move_least();
  std::array<bool, most_columns> find_taken(double least_share) const;

  HXL3_subdiagram system_;
  std::array<HXL3_unknown_kind, most_columns> kinds_{};
};

// How many freedoms constraints leave a body while the others stay. Its radius is one, too, if it can change.
int HXL3_freedoms_left(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size,
                       double least_share = HXL3_local_subdiagram::in_place);
