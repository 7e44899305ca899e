#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "nodes/node_lists.h"
#include "preproc/common_plane.h"
#include "preproc/implied.h"
#include "preproc/symmetry_bonds.h"

// Constraints that follow from others, and symmetry bonds. Each result is found at the first call and stored,
// until the graph changes or a constraint in conflict is set aside.
class HXL3_preproc {
 public:
  HXL3_common_planes planes;

  // Duplicates, and symmetries that follow from others.
  HXL3_implied find_repeated(std::span<HXL3_v_node* const> constraints);
  // Constraints that follow from several others of different kinds.
  HXL3_implied find_implied(const HXL3_linked_bodies& linked);
  // After bodies have moved: of two lines that have been one, each has its own contacts again.
  void find_implied_anew() { std::ranges::replace(implied_, answer::is_implied, answer::unknown); }
  const HXL3_symmetry_bonds& symmetry_bonds();

 private:
  enum class answer : char { unknown, is_needed, is_implied };
  using answers = std::vector<answer>;  // by the numbers of the constraints
  static HXL3_implied look_up(answers& known, const auto& constraints, auto find);

  answers repeated_, implied_;
  std::optional<HXL3_symmetry_bonds> symmetry_bonds_;
};

// That of the current system.
inline HXL3_preproc& HXL3_current_preproc() { return *HXL3_current_graph().preproc; }
// Discards all results, after constraints have been set aside: they no longer imply others.
void HXL3_restart_preproc();
