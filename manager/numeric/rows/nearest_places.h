#pragma once

class HXL3_d_node;
class HXL3_equation_system;
struct HXL3_row_place;

// A distance to a curve or surface runs straight to it, and so it does where the geometry comes nearest as
// well as where it is further off than beside. What begins as the nearest place stays so: once the other end
// has gone further off than the geometry is bent, it isn't any more, and the distance goes on to the place
// that is.

// Whether they are nearer to each other than to the places beside them. False between planes and surfaces,
// where this isn't told.
bool HXL3_are_nearest(const HXL3_row_place& first, const HXL3_row_place& second);
// False when they are already. Else the dimension ends where its geometries come nearest now.
bool HXL3_go_to_nearest(HXL3_equation_system& system, HXL3_d_node& d, const HXL3_row_place& first,
                        const HXL3_row_place& second);
