#pragma once

// The shortest x with A x = -b, for a matrix given row by row. False, and x untouched, when rows depend on
// each other, as they always do when there are more of them than columns.
bool HXL3_solve_min_norm(int rows, int cols, const double* a, const double* b, double* x);
