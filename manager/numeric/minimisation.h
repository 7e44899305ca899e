#pragma once

class HXL3_equation_system;

// How long the distances are that a system minimises, taken together.
double HXL3_distance_left(HXL3_equation_system& system);

// Makes the distances that a system minimises as small as its equations allow, near the place where it is.
// There the equations must hold, and they do so again in the end.
void HXL3_minimise(HXL3_equation_system& system);
// The same where the distances pull at all that can move: in a few great steps, and roughly. False when these
// lead nowhere.
bool HXL3_approach_minimum(HXL3_equation_system& system);
// For little it doesn't go far: about as far as an arm of this length gives way when its end is to get nearer
// by as much.
void HXL3_minimise_nearby(HXL3_equation_system& system, double arm);
