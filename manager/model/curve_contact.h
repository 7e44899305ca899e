#pragma once

#include "values/help_point.h"

// Walks from the places on two curves to where they touch: there they run the same way, and lie together. The
// nearest places won't do, since of curves that touch as good as exactly these are where they cross. False,
// and stays, when the curves don't touch around there.
bool HXL3_find_curve_contact(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                             HXL3_help_point& place2);

// The same from wherever the two run beside each other.
bool HXL3_find_any_curve_contact(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                                 HXL3_help_point& place2);

// Where two circles or ellipses touch once one of them is shifted, by the shortest way. False for others, and
// when they touch sooner if one turns a little until both lie in a plane.
bool HXL3_find_parallel_places(const HXL3_geometry& g1, HXL3_help_point& place1, const HXL3_geometry& g2,
                               HXL3_help_point& place2);
