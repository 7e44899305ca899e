#pragma once

#include "foundation/stack.h"

class HXL3_g_node;
class HXL3_h_node;

// What lies on what, whether it is known where the geometries are or only what their constraints say.

// One of two geometries; by its centre, a circle or cylinder stands for its axis and a sphere for its centre.
struct HXL3_incidence_end {
  HXL3_g_node& node;
  bool by_centre = true;
};

// Whether the constraint puts one end onto the other: centres onto centres, or boundaries onto boundaries.
bool HXL3_constraint_joins(const HXL3_h_node& half, bool by_centre, bool other_by_centre);
bool HXL3_implied_to_lie_on(HXL3_incidence_end a, HXL3_incidence_end b);

// Whether three axes, to which the constraints lead, all lie in one surface.
bool HXL3_three_axes_on_surface(const HXL3_ptr_array<HXL3_h_node>& constraints);
