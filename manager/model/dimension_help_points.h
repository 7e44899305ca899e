#pragma once

#include "model/dimension_data.h"
#include "values/closest_pair.h"

// The help points of a dimension: the two points between which it is measured on round geometry, curves and
// surfaces. They are specified by the dimension, or are the closest points.
//
// All functions take the geometries in the order of the dimension's ends. The position code tells on which
// side of round geometry a help point lies.

// What defines the help point of one end.
enum class HXL3_help_need : std::int32_t {
  nothing,
  boundary_point,  // on a circle, cylinder or sphere that isn't measured to the centre
  parameters,      // on a curve or surface
  ruling_point,    // on a sweep: a parameter, and a point on the ruling
  contact_point,   // the contact of a circle, cylinder or sphere with the other end
};
HXL3_help_need HXL3_help_point_class(HXL3_g_node_type end, std::int32_t dimension_type,
                                     HXL3_g_node_type other_end);

// Whether the measured value depends on help points.
bool HXL3_dimension_uses_help_points(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                     const HXL3_geometry& g2);

// Where the help points were found: on the sides of the position code, on these sides if the direction of
// measuring is reversed, or on other sides.
enum class HXL3_help_placement : std::int32_t { failed, contrary, reversed, agreed };

// Finds help points near the stored ones. Without stored help points, they are the closest points. If the
// search fails, the help points are its start. An end that is measured to the centre needs a help point that
// was created with the centre.
HXL3_help_placement HXL3_dimension_place_help_points(const HXL3_dimension_data& dimension,
                                                     const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                     HXL3_position_code code, HXL3_help_point& place1,
                                                     HXL3_help_point& place2);
// The same, and moves stored help points to the opposite side of round geometry if the position code requires
// it.
HXL3_help_placement HXL3_dimension_place_on_sides(const HXL3_dimension_data& dimension,
                                                  const HXL3_geometry& g1, const HXL3_geometry& g2,
                                                  HXL3_position_code code, HXL3_help_point& place1,
                                                  HXL3_help_point& place2);
// Finds help points whose distance is the given value, on either side of round geometry. Returns the sign of
// the distance along the direction of measuring. Returns 0 and leaves the help points unchanged if there are
// none.
int HXL3_dimension_help_points_for_value(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                         const HXL3_geometry& g2, HXL3_position_code code, double value,
                                         HXL3_help_point& place1, HXL3_help_point& place2);

// The stored help point, on the present position of the geometry. Returns false if none is stored.
bool HXL3_help_point_location(const HXL3_geometry& g, const HXL3_dimension_data& dimension,
                              HXL3_help_point& place);

// --- With `expected`, the distance of the help points is this value, if possible ---

void HXL3_update_help_points(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                             const HXL3_geometry& g2, HXL3_position_code code, HXL3_help_point& place1,
                             HXL3_help_point& place2, const double* expected = nullptr);
// The distance, which is negative against the direction of measuring, and optionally the help points.
bool HXL3_dimension_measured_distance(const HXL3_dimension_data& dimension, double& value,
                                      const HXL3_geometry& g1, const HXL3_geometry& g2,
                                      HXL3_position_code code, const double* expected = nullptr,
                                      HXL3_help_point* place1 = nullptr, HXL3_help_point* place2 = nullptr);
// The distance between the centres, even if the dimension is measured to the boundary. Curves and surfaces
// without a centre are measured at their help points.
bool HXL3_dimension_centre_distance(const HXL3_dimension_data& dimension, double& value,
                                    const HXL3_geometry& g1, const HXL3_geometry& g2);

// --- Stored help points ---

void HXL3_initialise_help_points(HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                 const HXL3_geometry& g2);
// Called after the solver has moved the geometry.
void HXL3_dimension_refresh_help_points(HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                        const HXL3_geometry& g2, HXL3_position_code code,
                                        const double* expected = nullptr);
