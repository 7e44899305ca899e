#pragma once

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "engine/elements/element.h"
#include "engine/host.h"
#include "engine/package/conflicts.h"
#include "engine/package/package_solver.h"
#include "foundation/transform_3d.h"

class pending_motions;

struct eng_s::package_data {
  type_HXL kind = NEANT;
  std::vector<eng_n*> elements;
  std::vector<eng_c*> constraints;
  std::vector<eng_n*> owned;  // elements with this package as their owner, listed or not

  std::unique_ptr<package_solver> solver;  // from the first constraint on
  bool is_busy = false;                    // it is evaluated or moved, and a callback may be running
  bool is_being_solved = false;            // the packages below have been solved
  int version = -1;                        // see set_version
  bool is_up_to_date = true;               // since the last solve
  int n_steps = 0;                         // of a sequential package

  conflict_list conflicts;  // after the last solve
  // The solve has just ended: active dimensions that aren't in conflict are known to be satisfied.
  bool is_checked = false;
  std::vector<std::pair<eng_n*, HXL3_transform_3d>> last_motions;  // of its elements, by a solve
  bool has_lost_constraint = false;                                // that took part in the last solve
  int solved_at = 0;                                               // the latest change of a constraint then
  pending_motions* pending = nullptr;                              // of the present evaluation
  int n_drag_steps = 0;                                            // solves of the present drag
  bool is_in_drag = false;  // its fixed elements are known to the solver

  int largest_number = 0;   // of the elements below
  eng_pl* plane = nullptr;  // stored for the host
};

// The tables themselves; the members of eng_s return copies for the host.
inline const std::vector<eng_n*>& elements_of(eng_s* package) { return package->as_package->elements; }
inline const std::vector<eng_c*>& constraints_of(eng_s* package) { return package->as_package->constraints; }
std::vector<eng_d*> dimensions_of(eng_s* package);
// The elements were moved by something other than a solve: its motions can't be undone any more.
void invalidate_last_solve(eng_s* package);
std::vector<eng_d*> unsatisfied_dimensions(eng_s* package);    // of this package, unless released
void add_leaves(eng_s* package, std::vector<eng_n*>& leaves);  // all elements below that aren't packages

// An element and all elements below it, each package after its elements. `is_entered` tells which packages
// are searched. Works without recursion.
template <typename Condition = decltype(is_package)>
std::vector<eng_n*> with_all_below(eng_n* element, const Condition& is_entered = is_package) {
  std::vector<eng_n*> found, open{element};
  while (!open.empty()) {
    eng_n* const next = found.emplace_back(open.back());
    open.pop_back();
    if (!is_entered(next)) continue;
    const std::vector<eng_n*>& elements = elements_of(static_cast<eng_s*>(next));
    open.insert(open.end(), elements.begin(), elements.end());
  }
  std::ranges::reverse(found);
  return found;
}

// Whether the element is the other one, or lies below it in any package that lists it, not only its owners.
bool is_below(eng_n* element, const eng_n* other);
// Throws a ZYRInputError when a callback tries to modify a package that is being evaluated.
void throw_if_busy(eng_s* package);
void set_owner(eng_n* element, eng_s* owner);             // null: none
void list(eng_s* package, eng_n* element, int position);  // inserts at a position from 1, or appends
eng_s* package_of(const std::vector<eng_n*>& elements);   // a new one for the host; null without elements
