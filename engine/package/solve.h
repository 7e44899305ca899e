#pragma once

// The stages of a solve. Start reading at eng_s::solve in solve.cpp.

#include <utility>
#include <vector>

#include "engine/host.h"
#include "engine/host/engine_values.h"
#include "engine/package/package.h"
#include "foundation/transform_3d.h"

// Changes a value until this object is destroyed.
template <class Value>
class scoped_value {
 public:
  scoped_value(Value& place, Value value) : place_(place), before_(std::exchange(place, value)) {}
  ~scoped_value() { place_ = before_; }
  scoped_value(const scoped_value&) = delete;
  scoped_value& operator=(const scoped_value&) = delete;

  const Value& before() const { return before_; }

 private:
  Value& place_;
  Value before_;
};

// --- solve.cpp: the packages in their order ---

// Solves the packages below and then this one. Returns whether the packages above must not be solved. Adds
// the leaf elements below to the list; the list is empty when a package below has stopped the solve.
bool solve_with_all_below(eng_s* package, std::vector<eng_n*>& leaves);

// Tells the solver which elements are fixed: those that the host has fixed, and the given ones.
void update_fixed_elements(eng_s* package, std::vector<eng_n*> fixed);

// --- evaluation.cpp: one evaluation by the solver ---

// While this object exists, the solver of the package is working: its callbacks are about this package. The
// host may query the package meanwhile, but not solve it again.
class current_evaluation {
 public:
  // Motions are applied to the elements, or stored until the drag step has succeeded.
  enum class motions { applied, stored };

  explicit current_evaluation(eng_s* package, motions received = motions::applied)
      : received_(received),
        present_(present, this),
        package_(PAQUET_EVALUE, package),
        is_busy_(package->as_package->is_busy, true) {
    if (is_busy_.before()) throw ZYRInputError();
    pending_error::discard();
  }
  void receive(eng_n* element, double (*motion)[4]);

  static inline current_evaluation* present = nullptr;

 private:
  const motions received_;
  scoped_value<current_evaluation*> present_;
  scoped_value<eng_s*> package_;
  scoped_value<bool> is_busy_;
};

// Motions that the solver has found and the elements have made. The host is told when they are final; until
// then they can be undone.
class pending_motions {
 public:
  explicit pending_motions(eng_s* package) : in_package_(package->as_package->pending, this) {}
  ~pending_motions() { undo(); }
  void add(eng_n* element, const HXL3_transform_3d& motion);
  void undo();
  void report();
  const auto& all() const { return list_; }

 private:
  std::vector<std::pair<eng_n*, HXL3_transform_3d>> list_;
  scoped_value<pending_motions*> in_package_;
};

struct evaluation_result {
  conflict_list conflicts;          // by the statuses of the solver
  std::vector<eng_d*> unsatisfied;  // by the engine's own check
};
evaluation_result evaluate_and_check(eng_s* package);
std::vector<eng_d*> find_unsatisfied(eng_s* package);  // of the active constraints

// --- analysis.cpp ---

// The conflicts of the last evaluation. An alternative back-end may repeat the evaluation in relaxation mode,
// which may move elements.
conflict_list find_conflicts(eng_s* package);

// --- undo_last_solve.cpp ---

// Whether the package should return to where it was before its last solve: a constraint that took part in
// that solve was removed, and a package above that constrains the moved elements has conflicts since then.
bool may_undo_last_solve(eng_s* package);
// Returns whether the package has returned there. It doesn't when constraints would be unsatisfied.
bool undo_last_solve(eng_s* package);

// --- contact_reversal.cpp ---

// Cylinders and spheres touch from inside or outside, as they were drawn. Restores the drawn side of reversed
// contacts when a changed value may allow it again, and returns these contacts.
std::vector<eng_d*> restore_drawn_contacts(eng_s* package);
// Reverses contacts whose side the host hasn't specified, if that satisfies more constraints. `restored` are
// the contacts that were restored before the evaluation. They are reversed again if that satisfies as many.
void reverse_contacts(eng_s* package, pending_motions& motions, evaluation_result& result,
                      const std::vector<eng_d*>& restored);

// --- drag.cpp ---

void check_clashes_at_start(eng_s* package);
bool drag_step(eng_s* package);  // returns whether the packages above must not be solved
