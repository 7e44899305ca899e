#pragma once

#include <span>
#include <vector>

class HXL3_v_node;
struct HXL3_linked_nodes;

// An unsatisfied constraint, while all others of its connected component are satisfied.
struct HXL3_conflict_problem {
  HXL3_v_node& unsatisfied;
  const HXL3_linked_nodes& component;
  bool is_one_of_many = false;  // many are unsatisfied: then a long search for each would take too long
  // Sets for which no search has found a solution from where they were drawn.
  std::span<const std::vector<HXL3_v_node*>> infeasible = {};
};

struct HXL3_minimal_conflict {
  std::vector<HXL3_v_node*> constraints;
  bool is_proven = false;

  explicit operator bool() const { return !constraints.empty(); }
};

// Finds the minimal conflict set around the unsatisfied constraint. Empty if there is a solution: then the
// bodies are moved there. conflict_search.cpp lists the strategies.
HXL3_minimal_conflict HXL3_find_minimal_conflict(const HXL3_conflict_problem& problem);

// The same by proofs alone, which need no search. The block is the biconnected component around the
// constraint.
std::vector<HXL3_v_node*> HXL3_prove_conflict(HXL3_v_node& unsatisfied, const HXL3_linked_nodes& block);
