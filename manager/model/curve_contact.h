#pragma once

#include "values/help_point.h"

// Finds a contact of two curves: a common point with a common tangent. The iteration starts at the given help
// points. The closest points aren't sufficient, since two curves that touch within the tolerances may also
// intersect nearby. Returns false and leaves the help points unchanged if there is no contact near them.
bool HXL3_find_curve_contact(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                             HXL3_help_point& place2);

// The same, with starts at all places where the curves are close and nearly parallel.
bool HXL3_find_any_curve_contact(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                                 HXL3_help_point& place2);

// The points where two circles or ellipses touch after the shortest translation of one of them. If a small
// rotation into a common plane is shorter, the points where they touch then. Returns false for other
// geometry, and for parallel planes.
bool HXL3_find_parallel_places(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                               HXL3_help_point& place2);
