#pragma once

#include <span>

class HXL3_normal_equations;
class HXL3_subdiagram;

// The Euclidean norm of the residuals of all goals; infinite where they aren't defined.
double HXL3_distance_to_goals(HXL3_subdiagram& system);

// Newton's method to a state near by in which the equations hold and all goals are reached. Its steps have
// the least norm, by the weights of the normal equations. Marked unknowns are held. False if it doesn't
// converge quickly: then nothing has moved.
bool HXL3_reach_goals(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                      std::span<const char> held = {});
// The same by continuation, in 2 to 8 steps, where the path to the goals is curved. It only begins where a
// linear system would come closer to the goals, by rotations of at most a radian. Geared bodies may rotate
// farther, because their equations are linear.
bool HXL3_reach_goals_in_steps(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                               std::span<const char> held = {}, bool are_geared = false);

enum class HXL3_goal_step {
  closer,
  blocked,   // the equations leave no motion towards the goals
  diverged,  // or it leads no closer
};
// One step towards the goals, in which no body moves farther than the given length. The equations hold in the
// end. Unless it leads closer, nothing has moved. Marked unknowns are held.
HXL3_goal_step HXL3_step_towards_goals(HXL3_subdiagram& system, HXL3_normal_equations& normal, double longest,
                                       std::span<const char> held = {});
