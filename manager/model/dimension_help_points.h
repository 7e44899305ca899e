#pragma once

#include "model/dimension_data.h"
#include "values/closest_pair.h"

// The help points of a dimension: the two places that it is measured between, where its geometry is curved.
// They are where the dimension says, or else as near to each other as they can be.
//
// All functions take the geometries in the order of the dimension's ends, and the code that tells on which
// side of a round geometry its help point was.

// What one end of a dimension needs to say where it lies.
enum class HXL3_help_need : std::int32_t {
  nothing,
  boundary_point,  // on a circle, cylinder or sphere, unless it is measured to the centre
  parameters,      // on a curve or surface
  ruling_point,    // on a sweep: a parameter and a point
  contact_point,   // where a circle, cylinder or sphere touches the other end
};
HXL3_help_need HXL3_help_point_class(HXL3_g_node_type end, std::int32_t dimension_type,
                                     HXL3_g_node_type other_end);

// Whether the value depends on help points.
bool HXL3_dimension_uses_help_points(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                     const HXL3_geometry& g2);

// How the help points were placed: on the sides that the code tells, on those sides if the dimension is
// measured the other way round, or on others.
enum class HXL3_help_placement : std::int32_t { failed, contrary, reversed, agreed };

// Near the places that the dimension keeps, else the nearest pair of points; where there are none, they stay
// at the places from which they were looked for. The help points were made with the centre of their geometry
// where the dimension is measured to that.
HXL3_help_placement HXL3_dimension_place_help_points(const HXL3_dimension_data& dimension,
                                                     const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                     HXL3_position_code code, HXL3_help_point& place1,
                                                     HXL3_help_point& place2);
// The same, but on the opposite side of a round geometry when that is the one the code tells.
HXL3_help_placement HXL3_dimension_place_on_sides(const HXL3_dimension_data& dimension,
                                                  const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                  HXL3_position_code code, HXL3_help_point& place1,
                                                  HXL3_help_point& place2);
// On the sides where they lie the given distance apart. Answers the sign of the distance along the direction
// of measuring; 0, and leaves the help points, when there are none such.
int HXL3_dimension_help_points_for_value(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                         const HXL3_geometry& g2, HXL3_position_code code, double value,
                                         HXL3_help_point& place1, HXL3_help_point& place2);

// Where the dimension ends on the geometry as it now stands; false when it keeps no place there.
bool HXL3_help_point_location(const HXL3_geometry& g, const HXL3_dimension_data& dimension,
                              HXL3_help_point& place);

// --- With `expected`, the help points lie that far apart, if they can ---

void HXL3_update_help_points(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                             const HXL3_geometry& g2, HXL3_position_code code, HXL3_help_point& place1,
                             HXL3_help_point& place2, const double* expected = nullptr);
// The distance, negative against the direction of measuring, and the help points where they are wanted.
bool HXL3_dimension_measured_distance(const HXL3_dimension_data& dimension, double& value,
                                      const HXL3_geometry& g1, const HXL3_geometry& g2,
                                      HXL3_position_code code, const double* expected = nullptr,
                                      HXL3_help_point* place1 = nullptr, HXL3_help_point* place2 = nullptr);
// From centre to centre, whatever the dimension is measured to. Curves and surfaces that have none are
// measured at their help points.
bool HXL3_dimension_centre_distance(const HXL3_dimension_data& dimension, double& value,
                                    const HXL3_geometry& g1, const HXL3_geometry& g2);

// --- The places that the dimension keeps ---

void HXL3_initialise_help_points(HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                 const HXL3_geometry& g2);
// After solving has moved the geometry.
void HXL3_dimension_refresh_help_points(HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                        const HXL3_geometry& g2, HXL3_position_code code,
                                        const double* expected = nullptr);
