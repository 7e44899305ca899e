#pragma once

#include <optional>
#include <span>
#include <vector>

#include "nodes/node_lists.h"
#include "preproc/common_plane.h"
#include "preproc/implied.h"
#include "preproc/symmetry_bonds.h"

// What constraints imply together is found out once, by who asks first: mostly that is the order, and then
// the verdicts read it. It counts until the graph is prepared anew, or bodies are left without places: then
// some constraints don't hold, and nothing follows from these.
class HXL3_preproc {
 public:
  HXL3_common_planes planes;

  // Constraints that say again what others of these say, whatever else is asked: copies, and what is seen in
  // a mirror.
  HXL3_implied find_repeated(std::span<HXL3_v_node* const> constraints);
  // Those that follow from several others.
  HXL3_implied find_implied(const HXL3_linked_bodies& linked);
  const HXL3_symmetry_bonds& symmetry_bonds();

 private:
  enum class answer : char { none, says_something, is_implied };
  using answers = std::vector<answer>;  // by the numbers of the constraints
  static HXL3_implied look_up(answers& known, const auto& constraints, auto find_anew);

  answers repeated_, implied_;
  std::optional<HXL3_symmetry_bonds> symmetry_bonds_;
};

// That of the current system.
inline HXL3_preproc& HXL3_current_preproc() { return *HXL3_current_graph().preproc; }
// Some constraints no longer count: what others have told together with these is found out anew.
void HXL3_restart_preproc();
