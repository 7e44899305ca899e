#pragma once

#include <cstddef>
#include <functional>
#include <span>

class HXL3_random;
class HXL3_v_node;
struct HXL3_linked_bodies;

enum class HXL3_start {
  step,  // where the bodies were when the evaluation step began
  here,  // where they are now
};

// How much time a problem is worth before it counts as infeasible.
enum class HXL3_effort {
  descent,   // a descent from the start
  restarts,  // and the given number of restarts from elsewhere
  thorough,  // and as many restarts as are useful, which the search tells itself
};
// Most problems that have a solution are solved after so many.
inline constexpr std::size_t HXL3_usual_restarts = 10;

// Places are searched for several bodies at once, so that all constraints on them hold.
struct HXL3_joint_problem {
  const HXL3_linked_bodies& linked;  // the bodies and their constraints
  HXL3_start start = HXL3_start::here;
  bool may_flip_planes = false;  // also where they have their distance as drawn

  HXL3_effort effort = HXL3_effort::restarts;
  std::size_t restarts = HXL3_usual_restarts;
  // One body is placed after the other. Where that finds no solution, they stay where most constraints hold.
  bool is_incremental = false;

  // Else the bodies move as little as possible.
  bool is_any_enough = false;
  // Constraints that are no part of the problem. As long as they don't hold, the bodies will have to move
  // again, and any solution is enough.
  std::span<HXL3_v_node* const> others = {};

  // A proof that there is no solution. It is quicker than a search in vain.
  std::function<bool()> is_infeasible = {};

  // What a search solves by parts draws from one sequence of random numbers. Null: a new one.
  HXL3_random* random = nullptr;
};
