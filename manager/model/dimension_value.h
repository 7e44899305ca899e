#pragma once

#include "model/dimension_data.h"

// The distance that a dimension requires between its geometries, and the freedoms that it removes.

// The required distance between centres or axes, for a dimension that is measured between boundaries: the sum
// of its value and the radii, each with a factor.
struct HXL3_required_distance {
  double target = 0.0;
  double radius1 = 0.0;
  double radius2 = 0.0;

  double value(double target_value, double r1, double r2) const {
    return target * target_value + radius1 * r1 + radius2 * r2;
  }
};
// `code` is the relative position of the ends. With `circle_as_centre`, the radius of a circle doesn't count.
HXL3_required_distance HXL3_dimension_required_distance(const HXL3_dimension_data& dimension,
                                                        const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                        HXL3_position_code code, bool circle_as_centre);
// The same as a number, also for angles.
double HXL3_dimension_required_value(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                     const HXL3_geometry& g2, HXL3_position_code code, bool circle_as_centre);

// Whether the dimension is a tangency of circles and lines in a common plane. Then only its flat side counts,
// not the position code.
inline bool HXL3_touch_on_flat_side(const HXL3_dimension_data& dimension) {
  return dimension.type() == HXL3_TANGENT && dimension.flat_side != HXL3_flat_side::none;
}

// The relative position of two geometries whose distance is measured at their boundaries.
HXL3_position_code HXL3_dimension_position_code(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                                const HXL3_geometry& g2);

// The relative position that the requested distance and sides allow. If there are several, the one closest to
// the present.
HXL3_position_code HXL3_dimension_requested_position(const HXL3_dimension_data& dimension,
                                                     const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                     HXL3_position_code present);

// The number of degrees of freedom that the dimension removes.
int HXL3_dimension_n_dof(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                         const HXL3_geometry& g2);
