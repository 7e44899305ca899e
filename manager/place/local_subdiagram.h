#pragma once

#include <array>
#include <span>

#include "numeric/subdiagram.h"
#include "place/place_body.h"

// The subdiagram of one body, while all other bodies stay.
class HXL3_local_subdiagram {
 public:
  // Pivots, as shares of their diagonal entries. Before a body is in place, dependent directions seem to
  // determine it by less than this.
  static constexpr double in_place = 1e-3;
  static constexpr int most_unknowns = 12;  // a body, or a circle with its radius, and places on curves

  // With the constraints on its radius. The size is that of the model.
  HXL3_local_subdiagram(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size);

  // Several bodies that move as one: the first is the leader.
  HXL3_local_subdiagram(std::span<HXL3_g_node* const> bodies, std::span<HXL3_d_node* const> constraints,
                        double size);

  // Moves the body to the only solution near by, or a loose body to the nearest one.
  HXL3_placed place();
  HXL3_placed place_loose();
  // Moves the body to a solution that may be distant.
  bool descend();

  // The degrees of freedom that the constraints leave it in its present place. These are mostly as many as at
  // the solution.
  int freedoms_left(double least_pivot = in_place);
  // Whether the constraints on the place determine a free radius.
  bool has_to_grow();

 private:
  void read_kinds(bool is_radius_free);
  bool move_least();
  std::array<bool, most_unknowns> find_determined(double least_pivot) const;

  HXL3_subdiagram system_;
  std::array<HXL3_unknown_kind, most_unknowns> kinds_{};
};

// The degrees of freedom that constraints leave a body while all other bodies stay. A free radius counts as
// one.
int HXL3_freedoms_left(HXL3_g_node& body, std::span<HXL3_d_node* const> constraints, double size,
                       double least_pivot = HXL3_local_subdiagram::in_place);
