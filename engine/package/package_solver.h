#pragma once

// A package as its solver knows it.
//
// The solver moves bodies: what lies right below the package, be it a package, a composite or a single
// element. Each constraint that enters gets nodes for its ends. An end that is part of a body lies in the
// rigid set of that body. Nodes that nobody uses any more are erased, but for those of bodies: who has lost
// its mates isn't new beside the part that takes their place.
//
// The solver isn't tidied up after a solve. Each solve says what it needs, and only what differs is changed:
// so the steps of a drag find the model as they have left it, and go on from there.

#include <array>
#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

#include "engine/host.h"
#include "facade/solver.h"

// In whose rigid set an element lies in the solver of a package; null when it moves by itself.
eng_n* body_of(eng_s* package, eng_n* element);
// What the constraint holds there, be it bodies or single elements.
std::vector<eng_n*> bodies_at(eng_s* package, eng_c* constraint);

class package_solver {
 public:
  explicit package_solver(eng_s& package);  // chosen by the version of the package, and the settings
  ~package_solver();
  package_solver(const package_solver&) = delete;
  package_solver& operator=(const package_solver&) = delete;

  ZYRDimensionSystem3* operator->() const { return solver_.get(); }
  ZYRDimensionSystem3* get() const { return solver_.get(); }
  bool is_built_in() const { return solver_->solver_kind() == 1; }

  // --- Constraints ---

  void enter(eng_c& constraint);       // gives its ends nodes
  void activate(eng_c& constraint);    // gives it a node of its own, or holds what it fixes
  void deactivate(eng_c& constraint);  // takes that back
  void leave(eng_c& constraint);
  // Wholly, or as steps to come have it: only its ends are in the solver.
  void enter_or_leave(eng_c& constraint, bool enters, bool is_whole);

  bool has_evaluated_values = true;  // of all that have one

  // --- Elements ---

  g_node* node_of(eng_n* element) const;  // null when it has none
  g_node* need_node(eng_n* element);      // makes it; it stays until the element leaves
  g_node* grasp(eng_n* element);          // makes it for the time of a drag, until let_go()
  void let_go();
  void forget(eng_n* element);  // it leaves the package, or ends

  // What is held stays where it is.
  void hold(eng_n* element, bool is_held);
  void hold_only(const std::vector<eng_n*>& elements);
  bool holds(eng_n* element) const;

  void update_bodies();  // elements may have changed their owner

  // What solves of packages below have moved, until this one has been solved; and how the package itself has
  // been moved since the last evaluation.
  void note_motion(eng_n* element, double (*matrix)[4]);
  const double* motion_of(eng_n* element) const;  // since then; null: none
  void forget_motions() {
    std::erase_if(motions_, [this](auto& each) { return each.first != &package_; });
  }
  void forget_own_motion() { motions_.erase(&package_); }

 private:
  struct entry {
    g_node* node = nullptr;
    eng_n* body = nullptr;  // in whose set it lies
    int users = 0;          // constraints that end on it
    bool is_held = false;
    bool is_kept = false;  // needed without a constraint
  };
  void hold(entry& its, bool is_held);
  entry& use(eng_n* element);  // makes its node for the first user
  void release(eng_n* element);
  void erase(eng_n* element);
  void put_into_body(eng_n* element, entry& its);

  eng_s& package_;
  std::unique_ptr<ZYRDimensionSystem3> solver_;
  // What is asked of the solver comes in the order in which elements were made, wherever they lie in memory.
  struct older {
    bool operator()(const eng_n* a, const eng_n* b) const;
  };
  std::map<eng_n*, entry, older> entries_;
  std::set<eng_n*, older> grasped_;
  std::unordered_map<eng_n*, std::array<double, 16>> motions_;
};
