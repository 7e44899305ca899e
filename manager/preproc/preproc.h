#pragma once

#include <optional>
#include <span>
#include <vector>

#include "nodes/node_lists.h"
#include "preproc/common_plane.h"
#include "preproc/implied.h"
#include "preproc/symmetry_bonds.h"

// What constraints imply together. Each answer is found once, for whoever asks first, and counts until the
// graph is prepared anew, or constraints are left out since they can't hold.
class HXL3_preproc {
 public:
  HXL3_common_planes planes;

  // Duplicates, and symmetries that follow from others.
  HXL3_implied find_repeated(std::span<HXL3_v_node* const> constraints);
  // Constraints that follow from several others of different kinds.
  HXL3_implied find_implied(const HXL3_linked_bodies& linked);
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
// Some constraints no longer count, so what follows from them doesn't either.
void HXL3_restart_preproc();
