#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "linked/linked_bodies.h"
#include "linked/linked_nodes.h"
#include "order/variable_propagation.h"

struct HXL3_resolution_statistics;

enum class HXL3_step_kind : std::uint8_t {
  determined,  // earlier steps and known geometry leave the bodies no freedom
  dependent,   // the body can move, and restricts no earlier body: it has a place wherever these go
  coupled,     // the bodies can move, and restrict earlier bodies of their block
};

// One step of a construction plan: it places a body, or several simultaneously, while all earlier ones stay.
// Steps that follow each other can be seen as one. It is a view, and lasts until the plan changes.
struct HXL3_construction_step {
  int number;  // in the order of the plan
  int end;     // the number of the next step
  HXL3_step_kind kind;
  int block;  // of underdetermined bodies: the first step of their biconnected component
  std::span<HXL3_g_node* const> bodies;
  std::span<HXL3_d_node* const> constraints;  // between these bodies, and to what is known by then

  bool is_determined() const { return kind == HXL3_step_kind::determined; }
  bool includes(int step) const { return number <= step && step < end; }
};

// A construction plan: in which order the bodies of a model are placed, and against which constraints.
// Determined steps come first, from known geometry outwards, then underdetermined ones, block by block.
//
// The plan is only a value, and solves nothing. planning.h makes it, and plan_execution.h follows changes by
// it.
class HXL3_construction_plan {
 public:
  static constexpr int none = -1;

  // --- Its steps ---

  int step_count() const { return static_cast<int>(steps_.size()); }
  std::size_t body_count() const { return bodies_.size(); }
  HXL3_construction_step step(int number) const { return steps(number, number + 1); }
  HXL3_construction_step steps(int first, int end) const;  // as one; there is at least one
  HXL3_construction_step block_at(int step) const;  // all steps of its block, or a determined one alone
  int step_of(const HXL3_g_node& body) const;       // none where no step places it
  HXL3_construction_step step_placing(const HXL3_g_node& body) const;  // or one without bodies
  int index_of(const HXL3_g_node& body) const;                         // in the list of all bodies
  const HXL3_linked_variables* variables_of(const HXL3_construction_step& step) const;  // solved for with it
  HXL3_linked_bodies linked_in(const HXL3_construction_step& steps) const;

  // --- Its bodies ---

  bool contains(const HXL3_g_node& body) const { return index_of(body) != none; }
  bool determines(const HXL3_g_node& body) const;
  bool determines(HXL3_basic_g_node& node) const;  // also a variable that equations determine
  bool has_underdetermined_steps() const;

  // All nodes and constraints on which the freedoms of a body depend. None for a body without a step.
  std::optional<HXL3_linked_nodes> mobility_scope_of(const HXL3_g_node& body) const;
  // The bodies whose freedoms may have changed because some have moved: all later bodies that depend on the
  // moved ones, and the bodies that place these. None if the plan can't tell, as for closed loops.
  using body_set = std::unordered_set<const HXL3_g_node*>;
  std::optional<body_set> find_changed_mobility(std::span<HXL3_g_node* const> moved) const;

  // Sets the solve state of the bodies. Their mobility has to be found again.
  void mark_placed(std::span<HXL3_g_node* const> bodies) const;
  void mark_all_placed() const { mark_placed(bodies_); }
  void add_to(HXL3_resolution_statistics& statistics) const;

  // --- While the graph changes ---

  // These bodies lose their steps, and so do all bodies that depend on them.
  void invalidate(std::span<HXL3_g_node* const> bodies);
  void invalidate_around(HXL3_d_node& d);  // the body that the constraint places, or may place now
  std::vector<HXL3_g_node*> invalid_bodies() const;
  // Lost steps stay in the lists, and a new plan has none. This bounds the lists: an extended plan takes as
  // long as a new one.
  bool has_many_lost_steps() const { return invalid_count_ > 1000; }
  void erase(const HXL3_g_node& body);  // a node without constraints, before it ends

  // --- While it is made ---

  void clear();
  void begin_step(HXL3_step_kind kind, int block);
  void add(HXL3_g_node& body);  // to the last step
  void add(HXL3_d_node& constraint) {
    constraints_.push_back(&constraint);
    ++steps_.back().constraints.end;
  }
  void add(HXL3_linked_variables variables) { variables_[step_count() - 1] = std::move(variables); }
  void remove_last_step();
  void end_invalid() { invalid_.clear(); }  // all have new steps

  bool is_complete = false;  // all bodies of the model have their places by it
  // No later step restricts an earlier body outside its block.
  bool is_mobility_local = false;
  // One of hundreds of coupled bodies that had no simultaneous solution after a change: the next plan doesn't
  // try to solve them from the same places again.
  const HXL3_g_node* unsolved = nullptr;

 private:
  struct range {
    std::uint32_t first, end;
  };
  struct record {
    HXL3_step_kind kind;
    int block;
    range bodies, constraints;
  };

  std::vector<record> steps_;
  std::vector<HXL3_g_node*> bodies_;  // of one step after the other; null if the body has lost its step
  std::vector<int> step_at_;          // the step of each of these bodies
  std::vector<HXL3_d_node*> constraints_;
  std::unordered_map<int, HXL3_linked_variables> variables_;  // by the step that solves for them
  std::vector<HXL3_g_node*> invalid_;  // bodies without a step; with duplicates, and some that have one again
  std::size_t invalid_count_ = 0;      // of all bodies that have lost a step
};
