#pragma once

// A package as its solver knows it: the nodes of its elements and constraints.
//
// The solver moves bodies. A body is a direct element of the package: a package, a composite or a single
// element. When a constraint is attached, both of its ends get a node. An end that is part of a body is a
// member of the rigid set of this body. Unused nodes are erased, except those of bodies: a body that has lost
// all constraints must not count as new when the next one is added.
//
// The solver keeps its model between solves. Each solve requests the state that it needs, and only the
// differences are applied. So a drag step continues from the model that the step before has left.

#include <array>
#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

#include "engine/host.h"
#include "facade/solver.h"

// The body to which an element belongs in the solver of the package; null when the element is itself a body.
eng_n* body_of(eng_s* package, eng_n* element);
// The bodies that a constraint joins, or fixes.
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

  void attach(eng_c& constraint);      // adds the nodes of its ends
  void activate(eng_c& constraint);    // adds its own node, or fixes its element
  void deactivate(eng_c& constraint);  // undoes this
  void detach(eng_c& constraint);      // also releases the nodes of its ends
  // Constraints of later steps of a sequential package are only attached (with_dimension false).
  void update(eng_c& constraint, bool is_added, bool with_dimension);

  bool has_evaluated_values = true;  // no value has been added since the last evaluation

  // --- Elements ---

  g_node* node_of(eng_n* element) const;     // null when it has none
  g_node* require_node(eng_n* element);      // adds a node that remains until the element is removed
  g_node* add_dragged_node(eng_n* element);  // adds a node that remains until end_drag()
  void end_drag();
  void remove(eng_n* element);  // from the package, or because it is deleted

  void set_fixed(eng_n* element, bool is_fixed);
  void fix_only(const std::vector<eng_n*>& elements);
  bool is_fixed(eng_n* element) const;

  void update_bodies();  // elements may have changed their owner

  // Motions since the last evaluation: of elements, by solves of the packages below, and of the package as a
  // whole.
  void record_motion(eng_n* element, double (*matrix)[4]);
  const double* motion_of(eng_n* element) const;  // null: none
  void clear_inner_motions() {
    std::erase_if(motions_, [this](auto& each) { return each.first != &package_; });
  }
  void clear_own_motion() { motions_.erase(&package_); }

 private:
  struct node_entry {
    g_node* node = nullptr;
    eng_n* body = nullptr;        // in whose rigid set the node is
    std::vector<eng_n*> members;  // whose nodes are in its own rigid set
    int n_users = 0;              // constraints that end on it, and other users
    bool is_fixed = false;
    bool is_required = false;  // also without a constraint
  };
  void set_fixed(node_entry& entry, bool is_fixed);
  node_entry& add_user(eng_n* element);  // the first user adds the node
  void remove_user(eng_n* element);
  void erase(eng_n* element);
  void update_body(eng_n* element, node_entry& entry);

  eng_s& package_;
  std::unique_ptr<ZYRDimensionSystem3> solver_;
  // In the order in which the elements were created: the result must not depend on their addresses.
  struct older {
    bool operator()(const eng_n* a, const eng_n* b) const;
  };
  std::map<eng_n*, node_entry, older> entries_;
  std::set<eng_n*, older> dragged_;
  std::unordered_map<eng_n*, std::array<double, 16>> motions_;
};
