#pragma once

class HXL3_equation_system;

// Makes the distances that a system minimises as small as its equations allow, near the place where it is.
// There the equations must hold, and they do so again in the end.
void HXL3_minimise(HXL3_equation_system& system);
// The same in a few great steps, and roughly. False where it hasn't got there, as when long distances remain.
bool HXL3_approach_minimum(HXL3_equation_system& system);
