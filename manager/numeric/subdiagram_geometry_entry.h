#pragma once

#include "numeric/body.h"
#include "numeric/geometry_eval_cache.h"
#include "numeric/scalar_unknown.h"

class HXL3_basic_g_node;

// A node in a subdiagram: geometry, a rigid set or a member of one, a variable, or a group of equal sizes.
class HXL3_subdiagram_geometry_entry {
 public:
  explicit HXL3_subdiagram_geometry_entry(HXL3_basic_g_node& g_node);

  // Gives the body the degrees of freedom of this kind: its own, or that of a rigid set.
  void free_body(double length_per_radian, HXL3_g_node_type kind);

  // Since the start. The geometry itself stays where it was.
  HXL3_geometry_change change() const {
    return {carrier->body.place().motion(),
            place.geometry().has_radius() ? number.value - number.start : 0.0};
  }

  HXL3_basic_g_node& node;
  // The entry of the body that it moves with: its rigid set, or itself.
  HXL3_subdiagram_geometry_entry* carrier = this;
  HXL3_scalar_unknown number;  // the radius, or the value of a variable
  HXL3_body body;
  HXL3_geometry_eval_cache place;  // empty for a variable
};
