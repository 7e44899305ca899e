#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "judge/conditions.h"

class HXL3_basic_g_node;
class HXL3_v_node;
struct HXL3_linked_nodes;

// Why constraints can't all hold.
enum class HXL3_blame {
  none,
  one_too_many,  // over-constrained: some are redundant, whatever their values
  value,         // with another value all could hold
};

// Constraints that have no common solution.
struct HXL3_conflict {
  // A minimal conflict set, found in a connected component.
  HXL3_conflict(std::vector<HXL3_v_node*> minimal, const HXL3_linked_nodes& component);

  // The minimal conflict set: without any one of these constraints, the rest has a solution. After them, all
  // their duplicates, and the constraints that the application has grouped with them.
  std::vector<HXL3_v_node*> constraints;
  std::size_t minimal_size;
  bool is_proven = true;  // otherwise, searches have found no solution

  // The culprit, with its duplicates and its group. The bodies are placed without these constraints.
  std::vector<HXL3_v_node*> set_aside;
  void set_aside_with(HXL3_v_node& culprit);
  // Found when earlier culprits were tried again. It keeps its culprit, or the search might never end.
  bool is_final = false;

  // Reported to the application.
  HXL3_blame reason = HXL3_blame::value;
  HXL3_basic_g_node* geometry = nullptr;  // gets the status of the conflict
  void find_reason();
  bool is_reason_valid() const;  // the application may have made a value rigid since
  void find_geometry();

  // None in the evaluation that finds it.
  std::optional<HXL3_conditions> conditions;
  bool is_new() const { return !conditions; }

 private:
  HXL3_blame present_reason() const;

  bool is_over_constrained_ = false;  // whatever the values are
};

// The group of constraints that the application shows as one, or null.
void* HXL3_group_of(HXL3_v_node& v);
HXL3_linked_nodes HXL3_with_nodes(std::vector<HXL3_v_node*> constraints);  // with all nodes that these join
