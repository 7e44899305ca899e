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

// How much time a search may take before a problem counts as infeasible.
enum class HXL3_effort {
  descent,   // a descent from the start
  restarts,  // and the given number of restarts from elsewhere
  thorough,  // and as many restarts as are useful for the problem (joint_search.cpp)
};
// Most problems that have a solution are solved after so many.
inline constexpr std::size_t HXL3_usual_restarts = 10;

// Several bodies that have to be placed so that all constraints on them are satisfied.
struct HXL3_joint_problem {
  const HXL3_linked_bodies& linked;  // the bodies and their constraints
  HXL3_start start = HXL3_start::here;
  bool may_flip_planes = false;  // also where they have their distance as drawn

  HXL3_effort effort = HXL3_effort::restarts;
  std::size_t restarts = HXL3_usual_restarts;
  // One body is placed after the other. Without a solution, the bodies stay where most constraints hold.
  bool is_incremental = false;

  // Any solution is accepted. Else the bodies move as little as possible.
  bool is_any_enough = false;
  // Constraints outside of the problem. While one of them is unsatisfied, the bodies will have to move again,
  // and any solution is accepted.
  std::span<HXL3_v_node* const> others = {};

  // Tries to prove that there is no solution, which takes less time than a search in vain.
  std::function<bool()> is_infeasible = {};

  // The smaller problems of an incremental search share one sequence of random numbers. Null: a new one.
  HXL3_random* random = nullptr;
};
