#pragma once

class HXL3_joint_solver;

// Looks for a solution near the start, on the sides on which all was drawn. Where there is none, the sides
// are read anew from where their directions alone lead.
bool HXL3_descend_from_start(HXL3_joint_solver& solver);

// Axes that lean only a little cross far away, so their distance pulls them the wrong way. The next descents
// take them as parallel.
void HXL3_take_leaning_as_parallel(HXL3_joint_solver& solver);
