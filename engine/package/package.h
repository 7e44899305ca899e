#pragma once

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

#include "engine/elements/element.h"
#include "engine/host.h"
#include "engine/package/contradictions.h"
#include "engine/package/package_solver.h"
#include "foundation/transform_3d.h"

class untold_motions;

struct eng_s::package_data {
  type_HXL kind = NEANT;
  std::vector<eng_n*> elements;
  std::vector<eng_c*> constraints;
  std::vector<eng_n*> owned;  // elements that have it as their owner, listed or not

  std::unique_ptr<package_solver> solver;  // from the first constraint on
  bool is_at_work = false;                 // it is solved or moved, and the host may have been called
  bool is_being_solved = false;            // those below it are done
  int version = -1;                        // see set_version
  bool is_up_to_date = true;               // since the last solve
  int n_steps = 0;                         // of a sequential package

  finding contradicting;    // each other, after the last solve, and all that doesn't hold
  bool is_checked = false;  // that solve has just ended: what is active and isn't told there holds
  std::vector<std::pair<eng_n*, HXL3_transform_3d>> last_motions;  // of its elements, by a solve
  bool has_lost_constraint = false;                                // that took part in the last solve
  int solved_at = 0;                                               // after so many changes of constraints
  untold_motions* untold = nullptr;                                // of the present evaluation
  int n_drag_steps = 0;                                            // solves of the present drag
  bool is_in_drag = false;                                         // its solver has been told what stays

  int largest_number = 0;   // of the elements below
  eng_pl* plane = nullptr;  // kept for the host
};

// The tables themselves, where the members of eng_s answer copies for the host.
inline const std::vector<eng_n*>& elements_of(eng_s* package) { return package->as_package->elements; }
inline const std::vector<eng_c*>& constraints_of(eng_s* package) { return package->as_package->constraints; }
std::vector<eng_d*> dimensions_of(eng_s* package);
void note_moved_otherwise(eng_s* package);  // than by a solve: its last motions can't be taken back
std::vector<eng_d*> failing_dimensions(eng_s* package);        // its own that are asked and don't hold
void add_leaves(eng_s* package, std::vector<eng_n*>& leaves);  // all that isn't a package itself

// An element and all that is in it, each package behind its elements. Some packages may count as one element.
// However deep they are nested, this takes no more of the stack.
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

// For what would change it: that isn't for functions of the host which are called meanwhile.
void refuse_while_at_work(eng_s* package);
void set_owner(eng_n* element, eng_s* owner);             // null: none
void list(eng_s* package, eng_n* element, int position);  // in its table, from 1; else at the end
eng_s* package_of(const std::vector<eng_n*>& elements);   // a new one for the host; null without elements
