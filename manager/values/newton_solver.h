#pragma once

#include "values/newton_data.h"

// Newton's method from the start towards a root, inside the bounds of the unknowns. Every step is halved
// until it lowers the residual.
//
// True when the result is a root or acceptable. Otherwise it is the last place reached, or with one unknown
// the bound at which the search stopped: of use if the data has a flagged status. Untouched when the start
// can't be evaluated.
bool HXL3_solve_nr1(double& result, HXL3_nr1_data& data, double start);
bool HXL3_solve_nr2(HXL3_nr2_data::vector& result, HXL3_nr2_data& data, const HXL3_nr2_data::vector& start);
bool HXL3_solve_nr3(HXL3_nr3_data::vector& result, HXL3_nr3_data& data, const HXL3_nr3_data::vector& start);
bool HXL3_solve_nr4(HXL3_nr4_data::vector& result, HXL3_nr4_data& data, const HXL3_nr4_data::vector& start);
