#pragma once

#include "values/help_point.h"

class HXL3_dd_help_point;
class HXL3_geometry;

// The places at which a dimension may end on an ellipse, a torus or a cone, of which the application says
// nothing. The dimension has the given value; its other end has a place already where it is evaluated, too.

// Whether the point lies straight across from the place, or nearly so: then the dimension still ends there.
bool HXL3_lies_across(const HXL3_geometry& g, const HXL3_dd_help_point& place, const HXL3_vec_3d& point);

// The first one: where the dimension nearly has its value, or else where the two are nearest to each other.
// Without any it is the hint, a point of the other geometry. With a side, 1 or -1, the other is a plane, and
// what counts is what will be nearest when the geometry lies on that side of it.
HXL3_vec_3d HXL3_find_first_contact(const HXL3_geometry& g, const HXL3_geometry& other, bool to_centre,
                                    const HXL3_vec_3d& hint, double value, int side = 0);
