#pragma once

class HXL3_dimension_data;
class HXL3_geometry;
class HXL3_help_point;

// A distance is measured where it is stationary. On curves and surfaces that wind, that may be a saddle: then
// other places nearby are nearer to each other, though the equations hold.

// Slides the places down to the nearest ones around them. Round geometry counts by its axis or centre.
void HXL3_slide_together(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                         HXL3_help_point& place2);

// Whether the dimension is a distance from the boundary of a curve or surface, and no places nearby are
// nearer than its own.
bool HXL3_has_nearest_places(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                             const HXL3_geometry& g2);
// Otherwise slides them there, and moves one of the geometries to and fro until they are as far apart as is
// asked. False when they are the nearest.
bool HXL3_move_to_nearest_places(HXL3_dimension_data& dimension, HXL3_geometry& g1, HXL3_geometry& g2,
                                 bool moves_first);
