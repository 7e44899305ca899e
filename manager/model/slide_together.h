#pragma once

#include "values/help_point.h"

// A distance is measured where it is stationary. On curves and surfaces that wind, that may be a saddle: then
// other places nearby are nearer to each other, though the equations hold.

// Slides the places down to the nearest ones around them. Round geometry counts by its axis or centre.
void HXL3_slide_together(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                         HXL3_help_point& place2);
