#pragma once

#include "model/dimension_data.h"

// What a dimension means for the two geometries that it joins.

// The distance that must hold between centres and axes, for what is asked between boundaries: a sum of the
// asked value and the radii, each with its factor.
struct HXL3_required_distance {
  double asked = 0.0;
  double radius1 = 0.0;
  double radius2 = 0.0;

  double value(double asked_value, double r1, double r2) const {
    return asked * asked_value + radius1 * r1 + radius2 * r2;
  }
};
// `code` tells how the ends lie. `circle_as_centre`: a circle's radius doesn't enter.
HXL3_required_distance HXL3_dimension_required_distance(const HXL3_dimension_data& dimension,
                                                        const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                        HXL3_position_code code, bool circle_as_centre);
// The same as a number, and for angles too.
double HXL3_dimension_required_value(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                     const HXL3_geometry& g2, HXL3_position_code code, bool circle_as_centre);

// Of circles and lines that touch in one plane, the side there tells how they lie, and nothing else is asked.
inline bool HXL3_touch_on_flat_side(const HXL3_dimension_data& dimension) {
  return dimension.type() == HXL3_TANGENT && dimension.flat_side != HXL3_flat_side::none;
}

// How two geometries lie that are measured at their boundaries.
HXL3_position_code HXL3_dimension_position_code(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                                const HXL3_geometry& g2);

// The same, as it must be for the distance and the sides that are asked for. Of the positions that have them
// it is the one nearest to the present.
HXL3_position_code HXL3_dimension_asked_position(const HXL3_dimension_data& dimension,
                                                 const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                 HXL3_position_code present);

// The number of freedoms that the dimension takes.
int HXL3_dimension_n_dof(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                         const HXL3_geometry& g2);
