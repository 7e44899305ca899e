#pragma once

#include <functional>
#include <limits>
#include <span>
#include <vector>

class HXL3_normal_equations;
class HXL3_subdiagram;

// How long the distances are that a system minimises, taken together.
double HXL3_distance_to_goals(HXL3_subdiagram& system);

// Takes a system to a place close by where its equations hold, and the distances that it minimises vanish.
// What these leave open changes as little as it can, by its weights; some columns may be kept. False, and
// nothing has moved, when Newton's method doesn't lead there quickly.
bool HXL3_reach_goals(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                      std::span<const char> kept = {});
// The same, but where the way there bends, in short steps.
bool HXL3_reach_goals_in_steps(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                               std::span<const char> kept = {});

// Makes the distances that a system minimises as small as its equations allow, sliding on from where it is;
// some columns may be kept. There the equations must hold, and they do so again in the end. A long step could
// pass over to another valley. It ends where that is, or as soon as it mustn't go on.
void HXL3_minimise(HXL3_subdiagram& system, double longest_step = std::numeric_limits<double>::infinity(),
                   std::span<const char> kept = {}, const std::function<bool()>& goes_on = {});
// Takes a system some way to there, in one step, and back to where its equations hold. Where it is blocked or
// goes astray, nothing has moved.
enum class HXL3_goal_step { closer, blocked, diverged };
HXL3_goal_step HXL3_step_towards_goals(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                       double longest_way);
// How strongly the equations hold each column against the pull of these distances.
std::vector<double> HXL3_constraint_forces(HXL3_subdiagram& system);
